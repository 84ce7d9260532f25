// platform/gfx/opengl/gl_geometry.h
//
// Vertices and indices in OpenGL: the buffers, the vertex arrays that describe them, and the draw calls themselves.
#pragma once

#include <epoxy/gl.h>

#include <deque>
#include <unordered_map>

#include "platform/gfx/backend.h"

namespace gfx {

// Equal lists of elements are one and the same layout, whether they come from a code or from a declaration.
struct VertexLayout {
    std::vector<VertexElement> elements;
    bool pre_transformed = false;
    std::array<bool, 2> has_color = {};           // diffuse, specular
    std::array<int, kStageCount> set_sizes = {};  // floats in each coordinate set; 0 for one that is not there
};

class GlGeometry {
public:
    GlGeometry();
    ~GlGeometry();

    void Create(Buffer& buffer);
    void Create(VertexDeclaration& declaration);
    void Destroy(Buffer& buffer);
    void Upload(Buffer& buffer, size_t begin, size_t end, bool discard_the_rest);

    const VertexLayout& LayoutOf(const DeviceState& state);

    // What is drawn from buffers waits for more of its kind, to go to the card in one call. So until FinishDraws
    // nothing may change but what the program tells apart by a draw's number.
    void Draw(const DeviceState& state, const VertexLayout& layout, const DrawCall& call);
    void FinishDraws();
    int WaitingDraws() const { return static_cast<int>(waiting_.counts.size()); }
    // Whether a draw is of the kind of those that wait. Its layout must be.
    bool CanJoin(const DeviceState& state, const VertexLayout& layout, const DrawCall& call) const;
    // Three vertices without any elements, for a program that makes them up.
    void DrawBareTriangle();

private:
    // A buffer for what is drawn from the caller's memory: filled front to back, and replaced when it is full.
    struct Ring {
        GLuint buffer = 0;
        size_t size = 0, used = 0;
    };
    struct ArrayKey {
        const VertexLayout* layout;
        GLuint buffer;
        uint32_t stride;
        size_t offset;  // less than the stride: whole vertices are added to the indices instead
        bool operator==(const ArrayKey&) const = default;
    };
    struct ArrayKeyHash {
        size_t operator()(const ArrayKey& key) const {
            return reinterpret_cast<size_t>(key.layout) ^ key.buffer * 31 ^ key.offset << 20;
        }
    };
    struct VertexArray {
        GLuint name = 0;
        GLuint indices = 0;
    };

    // What waiting draws have in common, and where the triangles of each are.
    struct DrawsOfOneKind {
        GLenum mode = 0;
        const Buffer *stream = nullptr, *indices = nullptr;  // no indices: the vertices as they come
        uint32_t stream_offset = 0, stride = 0;
        std::vector<GLsizei> counts;
        std::vector<const void*> index_offsets;
        std::vector<GLint> first_vertices;
    };

    const VertexLayout& Intern(std::span<const VertexElement> elements);
    GLuint WithStorage(Buffer& buffer);
    size_t Append(Ring& ring, std::span<const uint8_t> bytes, size_t alignment);
    void BindBuffer(GLuint buffer);
    void BindArray(const ArrayKey& key);
    void DrawScreenLines(const VertexLayout& layout, const DrawCall& call);
    void DrawFromMemory(const VertexLayout& layout, const DrawCall& call);
    void BindIndices(GLuint indices);

    std::deque<VertexLayout> layouts_;
    std::unordered_map<uint32_t, const VertexLayout*> layouts_by_code_;
    std::unordered_map<ArrayKey, VertexArray, ArrayKeyHash> arrays_;
    Ring vertex_ring_, index_ring_;
    std::vector<uint8_t> line_vertices_;
    DrawsOfOneKind waiting_;

    // As OpenGL has them.
    GLuint bound_buffer_ = 0;
    ArrayKey bound_key_ = {};
    VertexArray* bound_array_ = nullptr;
};

}  // namespace gfx
