// effects/particles/definitions.h
//
// Particle effects are data. A TableDef is a curve over a life, a ParticleDef describes one emitter and what it emits,
// and an EffectDef names the emitters that start together. Members are named after their keys in the ".ptl" files:
// times are seconds, angles degrees, lengths metres in the device's axes (y is up), and an "_adj" is how far a value
// may stray to either side.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/flag_set.h"
#include "core/types.h"

struct PtlTexRef;

// Longer names are cut.
inline constexpr size_t kMaxDefName = 63, kMaxDefFileName = 259, kMaxCollideSoundName = 31, kMaxTextureName = 323;

inline constexpr int kMaxGraphics = 4, kMaxFlipFrames = 16, kCollideSounds = 20;
inline constexpr size_t kMaxEffectParts = 32;

enum class PtlFlag : uint32_t {
    kNoVisNoUpdate = 1 << 0,  // stands still while it is not seen
    kInitialYClip = 1 << 1,   // particles die below the emitter
    kNeverAge = 1 << 2,
    kTopAlign = 1 << 3,   // the picture points along the motion
    kOnMyDeath = 1 << 4,  // the child emits once, as a particle dies
    kUseParentScale = 1 << 5,
    kUseParentColor = 1 << 6,
    kUseParentAlpha = 1 << 7,
    kYawAndPitch = 1 << 8,  // the picture does not face the camera
    kGlobalWind = 1 << 10,
    kFocalWind = 1 << 11,   // blown about by rotors
    kEmitVector = 1 << 16,  // emits along the effect's direction, not upwards
    kForeverEmit = 1 << 18,
    kPositionRelative = 1 << 19,  // particles move with the emitter
    kUseParentRotations = 1 << 20,
    kGfxFlipRand = 1 << 21,  // animations start at any frame
    kControlledAlignment = 1 << 22,
    kSignedRotations = 1 << 23,  // no random signs
    kOneFrame = 1 << 24,
    kBurstDistribute = 1 << 25,  // a burst is spread evenly around the axis
    kAmbientColor = 1 << 26,
    kBelowWater = 1 << 27,
    kAboveWater = 1 << 28,
};

enum class PtlMove : uint32_t { kNormal = 1, kGravitate = 2, kOrbit = 4, kWander = 8, kBubble = 16 };

struct PtlWord {
    std::string_view word;
    uint32_t bit;
};

// clang-format off
inline constexpr PtlWord kPtlFlagWords[] = {
    {"NOVISNOUPDATE", 1 << 0},       {"INITIALYCLIP", 1 << 1},          {"NEVERAGE", 1 << 2},
    {"TOPALIGN", 1 << 3},            {"ONMYDEATH", 1 << 4},             {"USEPARENTSCALE", 1 << 5},
    {"USEPARENTCOLOR", 1 << 6},      {"USEPARENTALPHA", 1 << 7},        {"YAWANDPITCH", 1 << 8},
    {"HAZE", 1 << 9},                {"GLOBALWIND", 1 << 10},           {"FOCALWIND", 1 << 11},
    {"FOCALWINDFORCEAGING", 1 << 12}, {"COLLIDEBOUNCE", 1 << 13},       {"COLLIDESLIDE", 1 << 14},
    {"COLLIDEKILL", 1 << 15},        {"EMITVECTOR", 1 << 16},           {"POSITIONINTERPOLATE", 1 << 17},
    {"FOREVEREMIT", 1 << 18},        {"POSITIONRELATIVE", 1 << 19},     {"USEPARENTROTATIONS", 1 << 20},
    {"GFXFLIPRAND", 1 << 21},        {"CONTROLEDALLIGNMENT", 1 << 22},  {"SIGNEDROTATIONS", 1 << 23},
    {"ONEFRAME", 1 << 24},           {"BURSTDISTRIBUTE", 1 << 25},      {"AMBIENTCOLOR", 1 << 26},
    {"BELOWH20", 1 << 27},           {"ABOVEH20", 1 << 28},
};
inline constexpr PtlWord kPtlMoveWords[] = {
    {"NORMAL", 1}, {"GRAVITATE", 2}, {"WANDER", 8}, {"BUBBLE", 16}, {"ORBIT", 4},
};
// clang-format on

enum class PtlBlend { kBlend, kAdditive, kPremult, kBump, kMod, kMod2x, kBumpAdd, kDistort };
inline constexpr std::string_view kPtlBlendWords[] = {"blend", "additive", "premult", "bump",
                                                      "mod",   "mod2x",    "bumpadd", "distort"};

constexpr bool ptl_IsBumped(PtlBlend blend) { return blend == PtlBlend::kBump || blend == PtlBlend::kBumpAdd; }

// What a definition's flags ask of its systems. Some ask for what none can do: those are never started.
enum class SystemClass { kNone, kPlain, kExtended, kTopAlign };

// Over a life. Colours take 256 as 1.0; sizes and rates take 128.
using PtlCurve = std::array<uint8_t, 256>;

inline constexpr uint32_t kCurveInverted = 1, kCurveReversed = 2;

struct BaseDef {
    std::string name;  // compared without regard to case
    std::string file;
};

struct TableDef : BaseDef {
    PtlCurve values = {};
    uint32_t modifiers = 0;  // not 0: derived from the table of the same name
};

struct FuncRef {
    std::string name;  // of a table; empty for none
    uint32_t modifiers = 0;
    const PtlCurve* values = nullptr;  // once resolved
};

// A graphic starts with its definition's look.
struct ParticleLook {
    float scale = 1, scale_adj = 0;
    float alpha = 1;
    std::array<Argb, 4> colors = {0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};  // a particle takes one of them
    FuncRef scale_func, alpha_func, red_func, green_func, blue_func;
};

struct ParticleGraphic : ParticleLook {
    std::string texture;
    PtlBlend blend = PtlBlend::kBlend;
    int32_t flip_frames = 1;
    int32_t flip_rate = 8;  // times four frames a second
    std::array<PtlTexRef*, kMaxFlipFrames> pages = {};
};

enum class EmitShape : int32_t { kPoint, kBox, kEllipsoid, kRing };

struct ParticleDef : BaseDef, ParticleLook {
    FlagSet<PtlFlag> flags = {};
    FlagSet<PtlMove> move = PtlMove::kNormal;
    bool enabled = true;

    std::array<ParticleGraphic, kMaxGraphics> graphics;  // a particle takes one of them
    int graphic_count = 1;
    float bump_scale = 0;

    // When it emits.
    float emit_dur = 10, emit_dur_adj = 0;
    float emit_rate = 2, emit_rate_adj = 0;  // bursts a second
    FuncRef emit_rate_func;
    float emit_delay = 0;
    int32_t emit_burst = 1;
    int32_t emit_maxoverride = 0;  // room for so many particles; 0 = worked out
    float age = 3, age_adj = 0;

    // Where.
    float y_offset = 0;
    float z_offset = 0;  // drawn so much nearer to the camera
    EmitShape emit_shape = EmitShape::kPoint;
    Vec3 emit_shape_size = {}, emit_shape_size_skip = {};  // the shape, and its hollow
    float spread = 10, spread_skip = 0;                    // likewise for the cone of directions

    // How its particles move and turn.
    float speed = 0, speed_adj = 0;
    float elastic = 0;             // nothing bounces
    float gravity = 50, drag = 0;  // per cent: of the earth's, and of the speed in a second
    Vec3 gravity_mask = {1, 1, 1};
    Vec3 orientation = {}, orientationadj = {};  // yaw, pitch and roll; the second only adds
    float yaw_rot = 0, yaw_rot_adj = 0, pitch_rot = 0, pitch_rot_adj = 0, roll_rot = 0, roll_rot_adj = 0;
    float orbitalspeed = 0, orbitalspeed_adj = 0;
    Vec3 orbital_axis = {};

    // Each of its particles is an emitter of the child.
    bool has_child = false;
    std::string child_id;

    std::array<std::string, kCollideSounds> collide_sound_names;  // no collision plays one

    // Found by the library.
    SystemClass system_class = SystemClass::kNone;
    ParticleDef* child = nullptr;
    bool tables_resolved = false;

    bool IsUsable() const { return (!has_child || child) && tables_resolved && system_class != SystemClass::kNone; }
};

struct EffectDef : BaseDef {
    std::vector<std::string> part_names;
    std::vector<ParticleDef*> parts;  // once resolved
    bool resolved = false;
};
