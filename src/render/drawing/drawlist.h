// render/drawing/drawlist.h
//
// Draw lists. A model is not drawn when it is met: its batches are collected, and drawn later, the opaque ones grouped
// by effect and roughly from the front, the blended ones from the back.
//
//     drawlist_Reset(SceneDrawList);                       // each frame, with the view already set
//     render_SetSceneLights(SceneLighting::kNormal);
//     light_SelectForBox(at - reach, at + reach);          // each model
//     drawlist_DrawModel(level, 0, SceneDrawList, {&world, 1}, nullptr, 0);
//     drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
#pragma once

#include <array>
#include <span>
#include <vector>

#include "core/types.h"
#include "render/lights/lights.h"

class GTexture;
struct GpmLodState;
struct GpmRModel;
struct GpmStrip;

// The flags of drawlist_DrawModel. A draw state may hold the first three as well.
inline constexpr uint32_t kDrawClipped = 0x001;       // cut off at the water; skinned models are left out
inline constexpr uint32_t kDrawShadow = 0x002;        // the silhouette
inline constexpr uint32_t kDrawOpaqueShadow = 0x004;  // that of a rigid model's opaque batches
inline constexpr uint32_t kDrawFirstPassOnly = 0x008;
inline constexpr uint32_t kDrawDepthAlways = 0x010;
inline constexpr uint32_t kDrawUnderWater =
    0x020;  // its blended batches count as near, a rigid one's if they are in it
inline constexpr uint32_t kDrawRoomsIndoors = 0x040;  // indoor light for every sub-object but the first
inline constexpr uint32_t kDrawIndoors = 0x080;
inline constexpr uint32_t kDrawNoGlow = 0x100;
inline constexpr uint32_t kDrawLikeTerrain = 0x200;  // with the texture of the ground under it

inline constexpr int kMaxItemLights = 3;

// The texture of the ground at some place.
struct GroundTile {
    GTexture* texture = nullptr;  // its colour; with pixel shaders its alpha is the sunlight there
    Mat4 matrix = kMat4Identity;  // from a point of the world, in the device's axes, to the texture's coordinates
};

// What a caller sets round a group of models.
struct DrawState {
    float brightness = 1;  // scales the sun
    float blend = 0;       // how much of the outdoor light reaches what is indoors
    uint32_t flags = 0;
    GTexture* override_texture = nullptr;  // for the stages that take one
};

// One batch of one model instance.
struct DrawItem {
    const GpmStrip* batch;
    const GpmLodState* device_state;
    GTexture* override_texture;
    uint32_t key;           // the smaller is drawn first
    uint32_t group;         // likewise, among equal keys
    uint32_t matrix_index;  // its sub-object's; of a skinned model, the first bone's
    float brightness, blend;
    std::array<int32_t, 4> register_values;  // of its material's registers, as they stood when it was added
    std::array<LightHandle, kMaxItemLights> lights;
    uint16_t caller_word;  // for whoever looks at the list
    uint8_t light_count;
    uint8_t technique;  // an FxType
    bool skinned : 1, indoors : 1, first_pass_only : 1, depth_always : 1;
};

using DrawItems = std::vector<DrawItem>;

// Light is half-bright: 0.5 shows a texture as it is.
struct LightEnv {
    bool sun_on = false;
    Vec4 sun_color = {};
    Vec3 sun_direction = {};      // the way its light travels
    Vec4 upper = {}, lower = {};  // from the sky, and from the ground
    Vec4 indoor_lower = {}, indoor_upper = {};
};

struct DrawCounters {
    uint32_t draw_calls = 0, items = 0, primitives = 0, vertices = 0, effect_begins = 0, flushes = 0;
};

struct DrawList {
    DrawItems opaque, blended_far, blended_near, glow;
    std::vector<Mat4> matrices;
    std::vector<DrawState> states = {DrawState()};  // a stack, never empty

    LightEnv light_env;
    Mat4 clip_matrix = kMat4Identity;  // from the world to the coordinates of the clip texture
    Vec4 projector_plane = {};         // the depth plane of the projector light that was drawn last
    GroundTile (*ground_tile)(int row, int column) = nullptr;  // finds it for kDrawLikeTerrain, in whole metres

    // The same for all lists of the game.
    float far_distance = 0;  // blended batches from this depth on are far
    int pass_limit = 4;      // further passes of a technique are not drawn
    bool mirrored = false;   // culling is reversed
    bool draws_skinned = true;
    bool draws_segmented = true;

    DrawCounters counters, saved_counters;

    DrawState& Top() { return states.back(); }
};

// The list of the world, the sky, the HUD and the menus.
inline DrawList SceneDrawList;

inline void drawlist_Init(DrawList& list) { list = {}; }
void drawlist_Reserve(DrawList& list);  // room for a usual frame
void drawlist_Free(DrawList& list);     // gives the room back; the settings stay

// Forgets the items, the counters and the pushed states.
void drawlist_Reset(DrawList& list);

// At the end of a frame: keeps the counters for the debug pages, and resets the graphics library's state cache.
void drawlist_SaveState(DrawList& list);

// Null means no light at all.
void drawlist_SetLightEnv(DrawList& list, const LightEnv* env);

// Pushes a copy of the top state, for the caller to change, and to pop when its models are added.
DrawState& drawlist_PushTop(DrawList& list);
void drawlist_Pop(DrawList& list);

// Adds a level of a model with the matrices that modelgpm_CalcSubObjMatrices (render/models/sub_objects.h) makes of
// `inputs` and `instance`, the selected world lights, the top state and the control registers as they are now. Its
// model and textures must last until the flush. A null level adds nothing.
void drawlist_DrawModel(GpmRModel* level, uint16_t caller_word, DrawList& list, std::span<const Mat4> inputs,
                        const Mat4* instance, uint32_t flags);

enum class FlushKind { kAllButGlow = 0, kOpaque = 1, kBlendedFar = 2, kBlendedNear = 3, kGlow = 4 };

// Sorts, draws and empties item lists. Afterwards the graphics library's state cache is reset, and no light is on.
void drawlist_Flush(FlushKind kind, DrawList& list);

// The two halves of a flush.
void drawlist_SortByDepth(std::span<DrawItem> items);
void drawlist_DrawSorted(DrawList& list, std::span<const DrawItem> items);

// For the bloom: flushes the scene's batches that glow.
void drawlist_FlushSceneGlow();
