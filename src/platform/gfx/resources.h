// platform/gfx/resources.h
//
// What a device creates: buffers, textures, surfaces, shaders, vertex declarations and queries.
// The creator holds a Ref; the device is handed plain pointers and holds none, so an object that dies
// while it is bound is simply unbound. An object may outlive its device: it then does nothing.
#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/gfx/states.h"

namespace gfx {

class Backend;
class Device;
class Texture;
struct ShaderCode;

template <class T>
using Ref = std::shared_ptr<T>;

// weak_from_this() is for those who remember an object that somebody else owns.
class Resource : public std::enable_shared_from_this<Resource> {
public:
    enum class Type : uint8_t { Buffer, Surface, Texture, Shader, Declaration, Query, SightQuery };

    Resource(const Resource&) = delete;
    Resource& operator=(const Resource&) = delete;
    virtual ~Resource() = default;

    Type GetType() const { return type_; }
    Pool GetPool() const { return pool_; }

    uintptr_t handle = 0;  // the back end's name for the object; 0 when it has none

protected:
    Resource(Device& device, Type type, Pool pool, size_t bytes);
    Backend* GetBackend() const;  // null once the device is gone
    void Retire();                // for destructors: leaves the device while the object is still whole

    Device* device_;

private:
    friend class Device;
    Type type_;
    Pool pool_;
    size_t bytes_;
};

// Vertices, or 16-bit indices.
class Buffer : public Resource {
public:
    Buffer(Device& device, size_t bytes, uint32_t usage, Pool pool);
    ~Buffer() override;

    // The bytes of a range, to be read or written until Unlock. A size of 0 means "to the end".
    // Null when the range does not lie within the buffer. Locks may nest.
    void* Lock(size_t offset, size_t size, uint32_t lock_flags = 0);
    // Who locked more than he wrote says how much: only the first bytes of the range travel to the card.
    void Unlock(size_t bytes_written = SIZE_MAX);

    size_t Size() const { return size_; }
    uint32_t Usage() const { return usage_; }
    std::span<const uint8_t> Bytes() const { return {bytes_.get(), size_}; }

private:
    struct Free {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };
    // From calloc: the zeros of a large pool that is never filled cost nothing.
    std::unique_ptr<uint8_t[], Free> bytes_;
    size_t size_;
    uint32_t usage_;
    int lock_count_ = 0;
    size_t written_begin_ = 0, written_end_ = 0;  // what the open locks may have changed
    uint32_t shared_flags_ = 0;                   // those that all of them had
};

class VertexBuffer : public Buffer {
public:
    using Buffer::Buffer;
};

class IndexBuffer : public Buffer {
public:
    using Buffer::Buffer;
};

struct SurfaceDesc {
    int width = 0, height = 0;
    int depth = 1;  // layers, in a level of a volume texture
    Format format = Format::Unknown;
    uint32_t usage = 0;
    int samples = 0;  // 0 without multisampling
};

struct LockedPixels {
    uint8_t* bits = nullptr;  // in the surface's own format; null when the lock failed
    int pitch = 0;            // bytes from row to row; layers follow one another without a gap
};

// A rectangle of pixels: a level of a texture (owned by it), or a colour or depth surface of its own.
class Surface : public Resource {
public:
    struct Place {
        Texture* texture = nullptr;
        int level = 0, face = 0;
    };
    Surface(Device& device, const SurfaceDesc& desc, Pool pool, Place place);
    ~Surface() override;

    const SurfaceDesc& Desc() const { return desc_; }
    int Width() const { return desc_.width; }
    int Height() const { return desc_.height; }
    const Place& GetPlace() const { return place_; }

    // Any colour surface can be read, the back buffer too; all but multisampled ones can be written.
    // Who overwrites everything passes kLockDiscard and saves the read-back.
    LockedPixels Lock(uint32_t lock_flags = 0);
    void Unlock();

    // All pixels, top row first and layer after layer, converted from or to the surface's format.
    // WriteArgb is false when there are too few pixels; ReadArgb is empty for a depth surface.
    bool WriteArgb(std::span<const Argb> pixels);
    std::vector<Argb> ReadArgb();

    size_t PixelCount() const { return static_cast<size_t>(desc_.width) * desc_.height * desc_.depth; }

private:
    size_t Bytes() const;
    bool IsOnCard() const;

    SurfaceDesc desc_;
    Place place_;
    // The contents, or, for a surface on the card, their copy during a lock.
    std::unique_ptr<uint8_t[]> pixels_;
    bool locked_ = false, locked_for_writing_ = false;
};

inline constexpr int kCubeFaceCount = 6;  // +X, -X, +Y, -Y, +Z, -Z

class Texture : public Resource {
public:
    Texture(Device& device, TextureKind kind, const SurfaceDesc& top, int levels, Pool pool);
    ~Texture() override;

    TextureKind Kind() const { return kind_; }
    const SurfaceDesc& Desc() const { return surfaces_.front()->Desc(); }  // of level 0
    int Width() const { return Desc().width; }
    int Height() const { return Desc().height; }
    int LevelCount() const { return level_count_; }

    // Null when there is no such level or face. The surface lives as long as the texture.
    Surface* Level(int level, int face = 0) const;
    std::span<const std::unique_ptr<Surface>> Surfaces() const { return surfaces_; }  // all levels of all faces

private:
    TextureKind kind_;
    int level_count_;
    std::vector<std::unique_ptr<Surface>> surfaces_;
};

enum class ShaderKind : uint8_t { Vertex, Pixel };

class Shader : public Resource {
public:
    Shader(Device& device, std::shared_ptr<const ShaderCode> code);
    ~Shader() override;

    ShaderKind Kind() const;
    bool DeclaresInput(DeclUsage usage) const;  // of a vertex shader
    const std::shared_ptr<const ShaderCode>& Code() const { return code_; }

private:
    std::shared_ptr<const ShaderCode> code_;
};

class VertexDeclaration : public Resource {
public:
    VertexDeclaration(Device& device, std::span<const VertexElement> elements);
    ~VertexDeclaration() override;

    std::span<const VertexElement> Elements() const { return elements_; }

private:
    std::vector<VertexElement> elements_;
};

// Tells when the card has done everything that was asked of it before Issue. Belongs to the default pool.
class EventQuery : public Resource {
public:
    explicit EventQuery(Device& device);
    ~EventQuery() override;

    void Issue();
    // Flushes, and waits for a millisecond at most: who asks in a loop leaves the core to others. True when never
    // issued.
    bool IsDone();
};

// Tells whether anything that was drawn between Begin and End is on the target, or hidden by what was there. One at a
// time can be open.
class SightQuery : public Resource {
public:
    explicit SightQuery(Device& device);
    ~SightQuery() override;

    void Begin();
    void End();
    // Nothing for as long as the card has not drawn it. To be asked only after End.
    std::optional<bool> WasSeen();
};

}  // namespace gfx
