// render/models/gpm_model.h
//
// A loaded ".3DI" model: up to eight levels of detail, their materials, named points, a collision hull, occluders and
// lights. Models belong to the cache (render/models/model_cache.h), and are shared by every object that looks like
// them.
//
// What is drawn is in floats and the device's axes; what the game measures is 16.16 in the world's axes. The reader has
// checked every index in here against its table.
#pragma once

#include <array>
#include <span>
#include <string>

#include "core/memory/mem.h"
#include "platform/gfx/states.h"
#include "render/models/buffer_pool.h"
#include "render/models/draw_routines.h"
#include "render/models/gpm_collision.h"
#include "render/models/gpm_material.h"
#include "render/models/gpm_occluder.h"
#include "render/models/gpm_vertex.h"

namespace gfx {
class VertexDeclaration;
}

inline constexpr int kGpmMaxLevels = 8;

// Which buffer pools a model is drawn from.
enum class GpmRenderPath { kNone = 0, kSoftware = 1, kHardware = 2 };

// What a draw needs to reach a level's geometry. Nothing can be drawn while either buffer is null.
struct GpmBinding {
    GStaticVB* vertex_buffer = nullptr;
    GStaticIB* index_buffer = nullptr;
    uint32_t first_vertex = 0;
    uint32_t first_index = 0;
    uint32_t stride = 0;
    gfx::VertexDeclaration* declaration = nullptr;
    bool software = false;
};

// Filled by modelgpm_PrepareBuffers (render/models/model_buffers.h).
struct GpmLodState {
    GpmBinding primary, secondary;
};

// A batch: triangles of one material, drawn with one call.
struct GpmStrip {
    GpmMaterial* material;  // null in a model without materials, which is not drawn
    gfx::Prim primitive;    // a triangle list or a triangle strip
    uint32_t first_index;
    uint16_t index_count;  // as the file has it, but no more than its primitives use
    uint16_t primitive_count;
    uint32_t base_vertex;  // added to its indices
    uint32_t vertex_count;
    uint16_t number;  // counts all batches as they are read

    Vec3 centre;  // of its box; segmented models only

    uint8_t palette_size;  // skinned models only: the sub-objects that its blend indices stand for
    std::array<uint8_t, kGpmPaletteBones> palette;
};

// A rigid part of a segmented model, or a bone of a skinned one. Its vertices are in the model's frame.
struct GpmSubObject {
    std::span<const GpmStrip> opaque;   // its first run of batches
    std::span<const GpmStrip> blended;  // its second
    int parent;
    Vec3 pivot;
    uint32_t spare[6];
    int32_t value;  // like `spare` as the file has it
};

enum class GpmScaleKind : uint8_t { kNone, kUniform, kPerAxis };
enum class GpmRotationKind : uint8_t { kNone = 0, kAngles = 2, kFaceCamera = 3, kUprightToCamera = 4 };
enum class GpmSlideKind : uint8_t { kNone, kAlongX, kAlongY, kAlongZ };

// How controllers move one sub-object about its pivot.
struct GpmSubObjAnim {
    bool animated;
    GpmScaleKind scale_kind;
    GpmRotationKind rotation_kind;
    bool reversed;  // the angles apply last to first
    GpmSlideKind slide_kind;
    uint8_t parent;   // the sub-object that carries its pivot
    uint8_t source;   // the sub-object whose input matrix and pivot it takes
    int free_matrix;  // the model's matrix in whose frame the angles turn; 0 for none

    std::array<GpmController, 3> rotation;  // about Y, X and Z
    std::array<GpmController, 3> scale;     // a uniform scale has only the first
    GpmController slide;
};

// One level of detail. `model` and its room in the buffer pools come with MeshRecord.
struct GpmRModel : MeshRecord {
    RenderTag render_tag = 0;  // as the file has it
    int32_t switch_size = 0;   // pixels

    GpmVertexLayout layout;  // of vertex_data; skinned when its model is
    uint32_t vertex_count = 0;
    MemBytes vertex_data;
    MemArray<uint16_t> indices;

    MemArray<GpmStrip> strips;
    MemArray<GpmSubObject> sub_objects;
    MemArray<GpmSubObjAnim> anims;   // one for each sub-object, or none when nothing moves
    std::span<const Mat4> matrices;  // the model's

    GpmLodState* device_state = nullptr;

    // What a vertex has in every layout.
    GpmVertex Vertex(uint32_t index) const;
};

inline constexpr int kGpmNoSubObject = -1;

// A named place: a seat, a muzzle, an exhaust.
struct GpmUserpoint {
    FixVec3 position;
    FixVec3 direction;
    int32_t sub_object;  // of the finest level, or kGpmNoSubObject
    uint8_t flags;
    char name[16];
};

struct GpmCtrlReg {
    char name[24];
    int number;  // in ControlRegisters (render/models/control_drivers.h)
};

// GpmLight::flags
inline constexpr uint8_t kGpmLightNoCorona = 0x1, kGpmLightSparesTerrain = 0x2, kGpmLightSparesModels = 0x4;

// A lamp that every object with this model carries. The game uses its place, radius, colour, flags and sub-object; the
// rest is as the file has it.
struct GpmLight {
    FixVec3 position;
    float radius;  // metres
    uint32_t value;
    GpmColorController color;
    uint8_t kind;
    uint8_t flags;
    int sub_object;  // that carries it; in a building, the room that it lights
    FixVec3 direction;
    uint32_t spare;
    Mat4 matrix;
};

enum class GpmModelKind { kSegmented = 1, kSkinned = 3 };

// Its parts point at one another, so it stays where it is.
struct GpmModel {
    GpmModel() = default;
    GpmModel(const GpmModel&) = delete;
    GpmModel& operator=(const GpmModel&) = delete;

    char name[16] = {};
    GpmModelKind kind = GpmModelKind::kSegmented;
    int32_t radius = 0;  // about its origin

    // By level, the finest first. A level below level_count is null when the file promised more than it held.
    int level_count = 0;
    std::array<std::unique_ptr<GpmRModel>, kGpmMaxLevels> levels;
    std::array<int32_t, kGpmMaxLevels> switch_sizes = {};  // 16.16 pixels of radius, above which the level is chosen
    std::array<RenderTag, kGpmMaxLevels> render_tags = {};

    // The object classes set these, by the tags, when they take the model into use.
    std::array<DrawFn, kGpmMaxLevels> draw_routines = {};
    PoseFn pose_routine = nullptr;
    PoseFn hull_pose_routine = nullptr;  // for the parts of the collision hull

    MemArray<GpmMaterial> materials;
    MemArray<GpmUserpoint> userpoints;
    MemArray<GpmLight> lights;
    MemArray<GpmCtrlReg> registers;
    MemArray<Mat4> matrices;
    GpmCModel collision;
    std::span<const GpmOccluder> occluders;
    MemBytes occluder_block;  // holds them and their tables

    uint32_t total_vertices = 0;  // of all levels
    uint32_t total_indices = 0;
    bool needs_effects = false;  // it is skinned, or a batch has a material that does

    GpmRenderPath primary_path = GpmRenderPath::kNone;
    GpmRenderPath secondary_path = GpmRenderPath::kNone;
    std::array<GpmLodState, kGpmMaxLevels> device_states;
    bool materials_bound = false;

    // The cache's own.
    std::string file_name;
    uint32_t load_tag = 0;  // these two say how its user wanted it; drawing does not ask
    uint32_t load_mask = 0;
    uint32_t size_word = 0;      // bytes of geometry
    uint32_t textures_word = 0;  // its loader's, until the materials are bound again; the video list adds the two
    bool excluded_from_vid_list = false;

    bool IsSkinned() const { return kind == GpmModelKind::kSkinned; }
    bool HasMaterials() const { return !materials.empty(); }
};
