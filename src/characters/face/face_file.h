// characters/face/face_file.h
//
// A face as its ".GRM" file describes it: a flat picture, a mesh of triangles over it, two eyes, and gestures that
// move the mesh's named vertices. All places run from 0 to 1 across the picture.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "glib/points.h"

inline constexpr size_t kMaxGestureParameters = 32;
inline constexpr size_t kMaxFaceLinks = 63;  // vertices of further names do not move

// A vertex and a parameter are linked when they have the same name. `link` numbers the names; 0 is none.
struct GrmVertex {
    GPointF at = {};
    std::string name;
    uint8_t link = 0;
};

struct GrmParameter {
    std::string name;
    GPointF offset = {};  // when the gesture is fully on
    uint8_t link = 0;
};

struct GrmGesture {
    std::string name;  // of a face state
    std::vector<GrmParameter> parameters;
};

struct GrmFace {
    std::string picture, eye_picture, eye_mask;
    std::vector<GrmVertex> vertices;
    std::vector<std::array<int32_t, 3>> triangles;
    std::vector<GrmGesture> gestures;

    std::array<GPointF, 2> eye_centres = {{{0.35f, 0.5f}, {0.65f, 0.5f}}};
    GPointF eye_size = {0.04f, 0.06f};    // from the centre to the edge
    GPointF eye_limits = {0.03f, 0.01f};  // only kept
};

// Nothing when the file is missing. Lines that make no sense are passed over, and so are triangles with a corner
// that the mesh does not have.
std::optional<GrmFace> grm_Load(std::string_view file);

// The text of its file, and the same written below a line that says when and by whom. False when that fails.
std::string grm_Format(const GrmFace& face);
bool grm_Save(const GrmFace& face, std::string_view path);

// Null when the face has none of that name.
const GrmGesture* grm_FindGesture(const GrmFace& face, std::string_view name);

// Where a vertex stands on the way from one gesture (0) to another (1). A null gesture moves nothing.
GPointF grm_MovedVertex(const GrmVertex& vertex, const GrmGesture* from, const GrmGesture* to, float progress);
