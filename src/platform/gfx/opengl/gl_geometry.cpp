// platform/gfx/opengl/gl_geometry.cpp
#include "platform/gfx/opengl/gl_geometry.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/gfx/opengl/glsl.h"
#include "platform/gfx/vertex_layout.h"

namespace gfx {
namespace {

constexpr size_t kLeastRingSize = 1 << 20;

// A buffer's handle is its name, and this bit until it is first used. Some drivers fill new storage with zeros, and of
// the large blocks that are made in advance many stay empty.
constexpr uintptr_t kHasNoStorage = uintptr_t{1} << 32;

GLenum GlMode(Prim prim) {
    constexpr GLenum kModes[] = {GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    return kModes[static_cast<int>(prim) - static_cast<int>(Prim::LineList)];
}

GLenum GlUsage(const Buffer& buffer) { return buffer.Usage() & kUsageDynamic ? GL_STREAM_DRAW : GL_STATIC_DRAW; }

const void* AsOffset(size_t bytes) { return reinterpret_cast<const void*>(bytes); }

void DescribeElement(const VertexElement& element, uint32_t stride, size_t offset) {
    const int location = AttributeLocation(element.usage, element.usage_index);
    if (location < 0) return;
    const bool color = element.type == DeclType::Color;
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, color ? GL_BGRA : FloatCount(element.type), color ? GL_UNSIGNED_BYTE : GL_FLOAT,
                          color, stride, AsOffset(offset + element.offset));
}

bool IsScreenLine(const VertexLayout& layout, const DrawCall& call) {
    return layout.pre_transformed && call.prim < Prim::TriangleList;
}

// OpenGL leaves out a line's last pixel, and is undecided where a line runs midway between two. So the line is made
// one pixel longer, and moved up and left by a hair.
void AdjustLine(uint8_t* start_position, uint8_t* end_position) {
    constexpr float kHair = 1.0f / 256;
    std::array<float, 2> start, end;
    std::memcpy(&start, start_position, sizeof start);
    std::memcpy(&end, end_position, sizeof end);
    const float dx = end[0] - start[0], dy = end[1] - start[1];
    const float steps = std::max(std::abs(dx), std::abs(dy));
    end = {end[0] + (steps > 0 ? dx / steps : 1) - kHair, end[1] + (steps > 0 ? dy / steps : 0) - kHair};
    start = {start[0] - kHair, start[1] - kHair};
    std::memcpy(start_position, &start, sizeof start);
    std::memcpy(end_position, &end, sizeof end);
}

}  // namespace

GlGeometry::GlGeometry() {
    glGenBuffers(1, &vertex_ring_.buffer);
    glGenBuffers(1, &index_ring_.buffer);
    // A vertex without a diffuse colour is white; all else that it lacks is (0, 0, 0, 1).
    glVertexAttrib4f(AttributeLocation(DeclUsage::Color, 0), 1, 1, 1, 1);
}

GlGeometry::~GlGeometry() {
    for (const auto& [key, array] : arrays_) glDeleteVertexArrays(1, &array.name);
    glDeleteBuffers(1, &vertex_ring_.buffer);
    glDeleteBuffers(1, &index_ring_.buffer);
}

void GlGeometry::Create(Buffer& buffer) {
    GLuint name;
    glGenBuffers(1, &name);
    buffer.handle = name | kHasNoStorage;
}

void GlGeometry::Create(VertexDeclaration& declaration) {
    declaration.handle = reinterpret_cast<uintptr_t>(&Intern(declaration.Elements()));
}

void GlGeometry::Destroy(Buffer& buffer) {
    const GLuint name = static_cast<GLuint>(buffer.handle);
    // A vertex array keeps a buffer's storage alive, and knows it by a name that will be given out again.
    std::erase_if(arrays_, [name](const auto& entry) {
        const auto& [key, array] = entry;
        if (key.buffer != name && array.indices != name) return false;
        glDeleteVertexArrays(1, &array.name);
        return true;
    });
    bound_array_ = nullptr;
    if (bound_buffer_ == name) bound_buffer_ = 0;
    glDeleteBuffers(1, &name);
}

GLuint GlGeometry::WithStorage(Buffer& buffer) {
    const GLuint name = static_cast<GLuint>(buffer.handle);
    if (buffer.handle & kHasNoStorage) {
        buffer.handle = name;
        BindBuffer(name);
        glBufferData(GL_ARRAY_BUFFER, buffer.Size(), nullptr, GlUsage(buffer));
    }
    return name;
}

void GlGeometry::Upload(Buffer& buffer, size_t begin, size_t end, bool discard_the_rest) {
    BindBuffer(WithStorage(buffer));
    if (discard_the_rest && (buffer.Usage() & kUsageDynamic))
        glBufferData(GL_ARRAY_BUFFER, buffer.Size(), nullptr, GlUsage(buffer));
    glBufferSubData(GL_ARRAY_BUFFER, begin, end - begin, buffer.Bytes().data() + begin);
}

const VertexLayout& GlGeometry::Intern(std::span<const VertexElement> elements) {
    for (const VertexLayout& known : layouts_)
        if (std::ranges::equal(known.elements, elements)) return known;
    VertexLayout layout = {{elements.begin(), elements.end()}};
    for (const VertexElement& element : elements) {
        if (AttributeLocation(element.usage, element.usage_index) < 0) continue;
        if (element.usage == DeclUsage::PositionT && element.type == DeclType::Float4) layout.pre_transformed = true;
        if (element.usage == DeclUsage::Color) layout.has_color[element.usage_index] = true;
        if (element.usage == DeclUsage::TexCoord) layout.set_sizes[element.usage_index] = FloatCount(element.type);
    }
    return layouts_.emplace_back(std::move(layout));
}

const VertexLayout& GlGeometry::LayoutOf(const DeviceState& state) {
    if (state.declaration) return *reinterpret_cast<const VertexLayout*>(state.declaration->handle);
    const VertexLayout*& layout = layouts_by_code_[state.vertex_format];
    if (!layout) layout = &Intern(DecodeVertexFormat(state.vertex_format));
    return *layout;
}

void GlGeometry::Draw(const DeviceState& state, const VertexLayout& layout, const DrawCall& call) {
    if (IsScreenLine(layout, call)) return DrawScreenLines(layout, call);
    if (call.from_memory) return DrawFromMemory(layout, call);
    BindArray({&layout, WithStorage(*state.stream), call.stride, state.stream_offset % call.stride});
    if (call.indices) BindIndices(WithStorage(*state.indices));
    waiting_.mode = GlMode(call.prim);
    waiting_.stream = state.stream, waiting_.stream_offset = state.stream_offset, waiting_.stride = call.stride;
    waiting_.indices = call.indices ? state.indices : nullptr;
    waiting_.counts.push_back(call.count);
    waiting_.index_offsets.push_back(AsOffset(call.first_index * sizeof(uint16_t)));
    waiting_.first_vertices.push_back(call.first_vertex + state.stream_offset / call.stride);
}

bool GlGeometry::CanJoin(const DeviceState& state, const VertexLayout& layout, const DrawCall& call) const {
    return WaitingDraws() > 0 && !call.from_memory && !IsScreenLine(layout, call) &&
           GlMode(call.prim) == waiting_.mode && state.stream == waiting_.stream &&
           state.stream_offset == waiting_.stream_offset && call.stride == waiting_.stride &&
           (call.indices ? state.indices : nullptr) == waiting_.indices;
}

void GlGeometry::FinishDraws() {
    auto& [mode, stream, indices, stream_offset, stride, counts, index_offsets, first_vertices] = waiting_;
    if (counts.empty()) return;
    const auto number = static_cast<GLsizei>(counts.size());
    if (!indices) {
        glMultiDrawArrays(mode, first_vertices.data(), counts.data(), number);
    } else if (number == 1) {
        glDrawElementsBaseVertex(mode, counts[0], GL_UNSIGNED_SHORT, index_offsets[0], first_vertices[0]);
    } else {
        glMultiDrawElementsBaseVertex(mode, counts.data(), GL_UNSIGNED_SHORT, index_offsets.data(), number,
                                      first_vertices.data());
    }
    counts.clear(), index_offsets.clear(), first_vertices.clear();
}

void GlGeometry::DrawFromMemory(const VertexLayout& layout, const DrawCall& call) {
    const int first_vertex = Append(vertex_ring_, call.vertices, call.stride) / call.stride;
    BindArray({&layout, vertex_ring_.buffer, call.stride, 0});
    if (!call.indices) return glDrawArrays(GlMode(call.prim), first_vertex, call.count);
    const std::span index_bytes(reinterpret_cast<const uint8_t*>(call.indices), call.count * sizeof(uint16_t));
    const size_t index_offset = Append(index_ring_, index_bytes, sizeof(uint32_t));
    BindIndices(index_ring_.buffer);
    glDrawElementsBaseVertex(GlMode(call.prim), call.count, GL_UNSIGNED_SHORT, AsOffset(index_offset), first_vertex);
}

void GlGeometry::BindIndices(GLuint indices) {
    if (bound_array_->indices != indices) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, bound_array_->indices = indices);
}

void GlGeometry::DrawScreenLines(const VertexLayout& layout, const DrawCall& call) {
    const size_t position = std::ranges::find(layout.elements, DeclUsage::PositionT, &VertexElement::usage)->offset;
    line_vertices_.resize(size_t{2} * call.prim_count * call.stride);
    for (int line = 0; line < call.prim_count; ++line) {
        const int first = call.prim == Prim::LineList ? 2 * line : line;
        uint8_t* const start = &line_vertices_[size_t{2} * line * call.stride];
        uint8_t* const end = std::ranges::copy(call.Vertex(first), start).out;
        std::ranges::copy(call.Vertex(first + 1), end);
        AdjustLine(start + position, end + position);
    }
    DrawFromMemory(layout, {Prim::LineList, call.prim_count, 2 * call.prim_count, line_vertices_, call.stride});
}

void GlGeometry::DrawBareTriangle() {
    BindArray({&Intern({}), vertex_ring_.buffer, 0, 0});
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// Answers where the bytes were put.
size_t GlGeometry::Append(Ring& ring, std::span<const uint8_t> bytes, size_t alignment) {
    BindBuffer(ring.buffer);
    size_t offset = (ring.used + alignment - 1) / alignment * alignment;
    if (offset + bytes.size() > ring.size) {
        ring.size = std::max(kLeastRingSize, bytes.size());
        glBufferData(GL_ARRAY_BUFFER, ring.size, nullptr, GL_STREAM_DRAW);
        offset = 0;
    }
    glBufferSubData(GL_ARRAY_BUFFER, offset, bytes.size(), bytes.data());
    ring.used = offset + bytes.size();
    return offset;
}

void GlGeometry::BindBuffer(GLuint buffer) {
    if (bound_buffer_ != buffer) glBindBuffer(GL_ARRAY_BUFFER, bound_buffer_ = buffer);
}

void GlGeometry::BindArray(const ArrayKey& key) {
    if (bound_array_ && bound_key_ == key) return;
    bound_key_ = key;
    bound_array_ = &arrays_[key];
    const bool is_new = bound_array_->name == 0;
    if (is_new) glGenVertexArrays(1, &bound_array_->name);
    glBindVertexArray(bound_array_->name);
    if (!is_new) return;
    BindBuffer(key.buffer);
    for (const VertexElement& element : key.layout->elements) DescribeElement(element, key.stride, key.offset);
}

}  // namespace gfx
