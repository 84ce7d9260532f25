// render/models/gpm_format.h
//
// The ".3DI" file, for its reader and its writer: a chunk file (core/files/chunk.h) with the tag "3DI3" and this tree.
//
//     GHDR                                        the header
//     MTRL USRP CTRL MTRX                         materials, user points, registers, free matrices; all optional
//     RDTA: RLOD: RMDL VERT INDX STRP ROBJ PANM   one RLOD for each level of detail; PANM is optional
//     CDTA: CMDL CVRT CNRM CFAC BPLN BVOL COBJ CXLT   the collision hull
//     OCCL: OVRT OPLN OFAC OOBJ                   occluders and portals
//     LGHT                                        lights
//
// All leaves but GHDR, RMDL and CMDL are tables: a count, a word, and the records. Records that are the same in
// memory are in render/models/gpm_vertex.h, render/models/gpm_controller.h and render/models/gpm_hull_records.h.
#pragma once

#include "render/models/gpm_controller.h"
#include "render/models/gpm_hull_records.h"
#include "render/models/gpm_vertex.h"

namespace gpmfile {

inline constexpr char kMagic[] = "3DI3";
inline constexpr uint16_t kOldestVersion = 0x0103;

inline constexpr uint32_t kSegmented = 1;
inline constexpr uint32_t kSkinned = 2;

struct Header {  // GHDR
    char name[16];
    uint32_t kind;
    uint32_t level_count;
    int32_t radius;
};
static_assert(sizeof(Header) == 28);

inline constexpr uint8_t kStageDiffuse = 1, kStageNormals = 3, kStageSpecularControl = 7;
inline constexpr uint8_t kStageIsFrame = 0x1;
inline constexpr uint8_t kStageTakesOverride = 0x2;

struct Stage {
    char name[16];
    uint8_t kind;
    uint8_t source;
    uint8_t flags;
    uint8_t frame;
};

inline constexpr uint8_t kAlphaTest = 0x1;
inline constexpr uint8_t kAlphaTestInverted = 0x2;
inline constexpr uint8_t kTwoSided = 0x4;

struct Material {  // MTRL
    char name[32];
    uint32_t stage_count;
    Stage stages[24];
    GpmController scalar;
    GpmColorController color_controllers[2];
    GpmController texture_u, texture_v;
    Argb constant_colors[2];
    uint8_t color_controller_slots[2];
    uint8_t constant_color_slots[2];
    uint8_t render_bits;
    uint8_t alpha_reference;
    uint8_t unused[2];
    uint8_t frame_count;
    uint8_t frame_source;
    uint16_t frame_period_or_register;
};
static_assert(sizeof(Material) == 584);

struct Userpoint {  // USRP
    FixVec3 position;
    FixVec3 direction;
    int32_t sub_object;
    uint8_t flags;
    uint8_t unused[3];
    char name[16];
};
static_assert(sizeof(Userpoint) == 48);

struct Register {  // CTRL
    char name[24];
};

struct Level {  // RMDL
    uint32_t render_tag;
    int32_t switch_size;
    uint32_t sub_object_count;
};
static_assert(sizeof(Level) == 12);

// VERT has a third word before its records, which says how they are laid out.
inline constexpr uint32_t kVertexTangentFrame = 0x04 | 0x10;  // either bit
inline constexpr uint32_t kVertexSkinned = 0x40;

struct Batch {  // STRP of a segmented model
    uint32_t material;
    uint32_t first_index;
    uint16_t index_count;
    uint16_t primitive_count;
    uint32_t is_strip;
    uint32_t base_vertex;
    uint32_t vertex_count;
    Vec3 min, max;
};
static_assert(sizeof(Batch) == 48);

struct SkinBatch {  // STRP of a skinned one
    Batch batch;
    uint8_t palette[kGpmPaletteBones];
    uint8_t palette_size;
    uint8_t unused[3];
};
static_assert(sizeof(SkinBatch) == 68);

struct SubObject {  // ROBJ
    uint32_t opaque_batches;
    uint32_t blended_batches;
    uint32_t spare[3];
    uint32_t parent;
    Vec3 pivot;
    uint32_t spare2[3];
    float value;
};
static_assert(sizeof(SubObject) == 52);

inline constexpr uint8_t kScalePerAxis = 2;
inline constexpr uint8_t kRotateByAngles = 2;
inline constexpr uint8_t kRotateToCamera = 3;
inline constexpr uint8_t kSlideAlongY = 2;

struct SubObjectAnim {  // PANM
    uint8_t scale_kind;
    uint8_t rotation_kind;
    uint8_t reversed;
    uint8_t slide_kind;
    uint8_t parent;
    uint8_t source;
    int8_t free_matrix;
    uint8_t unused[5];
    GpmController rotation[3];
    GpmController scale[3];
    GpmController slide;
};
static_assert(sizeof(SubObjectAnim) == 68);

struct Hull {  // CMDL
    GpmBox box;
    int32_t spare[3];
    uint32_t vertices, normals, faces, objects, translations, planes, volumes;  // how many
};
static_assert(sizeof(Hull) == 64);

struct Volume {  // BVOL
    uint32_t kind;
    uint32_t flags;
    GpmBox box;
    uint32_t planes;
};
static_assert(sizeof(Volume) == 36);

struct HullObject {  // COBJ
    uint32_t file_word;
    uint32_t vertices, faces, normals, volumes;  // how many
    int32_t spare[3];
    uint32_t parent;
    FixVec3 pivot;
    GpmBox box;
    FixVec3 centre;
    int32_t radius;
};
static_assert(sizeof(HullObject) == 88);

struct Occluder {  // OOBJ
    GpmOccluderKind kind;
    uint8_t room_a, room_b;
    uint8_t unused;
    Vec3 centre;
    float radius;
    float weight;
    uint32_t vertices, planes, faces;  // how many
};
static_assert(sizeof(Occluder) == 36);

// The second word of LGHT is the size of its records: one of these two.
struct ShortLight {
    FixVec3 position;
    float radius;
    uint32_t value;
    GpmColorController color;
    uint8_t kind;
    uint8_t flags;
    uint8_t unused;
    uint8_t sub_object;  // only as the start of a Light
};
static_assert(sizeof(ShortLight) == 36);

struct Light {
    ShortLight start;
    FixVec3 direction;
    uint32_t spare;
    Mat4 matrix;
};
static_assert(sizeof(Light) == 116);

}  // namespace gpmfile
