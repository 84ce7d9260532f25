// glib/buffers.h
//
// Vertex and index buffers (16 bits an index) that come back by themselves after a device reset, though empty.
// Dynamic ones are rings for what is built anew every frame; static ones are filled once by their owner.
// The owner keeps the object, usually as a static; it cannot be copied or moved.
//
//     if (const GLockedRun run = vertices.Lock(4)) {
//         BuildQuad(run.As<Vertex>());
//         vertices.Unlock();
//         device.SetStream(vertices.Native(), 0, sizeof(Vertex));
//         device.Draw(gfx::Prim::TriangleStrip, run.first, 2);
//     }
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "glib/object.h"
#include "glib/result.h"

namespace gfx {
class Buffer;
class IndexBuffer;
class VertexBuffer;
}  // namespace gfx

// Elements of a dynamic buffer, to be written until it is unlocked. False when the lock failed.
struct GLockedRun {
    void* data = nullptr;
    uint32_t first = 0;  // the first vertex or index of the draw
    uint32_t count = 0;

    explicit operator bool() const { return data != nullptr; }
    template <class Element>
    std::span<Element> As() const {
        return {static_cast<Element*>(data), count};
    }
};

// What the four classes share. Every Init first releases what the buffer held, and logs a failure.
class GBuffer {
public:
    GBuffer(const GBuffer&) = delete;
    GBuffer& operator=(const GBuffer&) = delete;

    // Gives the device's buffer back for good. GERR_FAIL when there was none.
    GResult Release();

    bool Exists() const { return buffer_ != nullptr; }
    uint32_t Size() const { return size_; }  // bytes

protected:
    enum class Class { DynamicVertices, DynamicIndices, StaticVertices, StaticIndices };

    explicit GBuffer(Class buffer_class);
    ~GBuffer();

    GResult Create(uint64_t size);
    void* LockBytes(uint32_t offset, uint32_t length, uint32_t lock_flags);
    GResult UnlockBytes(uint32_t written);
    gfx::VertexBuffer* AsVertices() const;
    gfx::IndexBuffer* AsIndices() const;

    static void DropAll(Class buffer_class);
    static void RestoreAll(Class buffer_class);
    static void RewindAll();

    uint32_t stride_ = 1;        // of a dynamic buffer's elements
    bool discard_next_ = false;  // a dynamic buffer's next lock starts over
    bool software_ = false;      // a static buffer lies in system memory
    bool rewritten_ = false;     // a static buffer's owner said that it changes often
    bool locked_ = false;

private:
    bool HoldsVertices() const;
    bool IsDynamic() const;
    bool MakeOnDevice(const char* operation);
    void LogFailure(const char* operation) const;
    GMemoryUse MemoryUse() const;

    Class class_;
    std::shared_ptr<gfx::Buffer> buffer_;
    uint32_t size_ = 0;
    bool created_ = false;  // to be made again after a reset
    GBuffer* older_ = nullptr;
};

class GDynamicBuffer : public GBuffer {
public:
    // The next `count` elements. The first lock of a frame, and one that no longer fits, start over at 0.
    // Fails while the buffer is locked, and for more than its capacity.
    GLockedRun Lock(uint32_t count);
    // All that is left; when that is less than 16 elements, the whole buffer.
    GLockedRun LockRemaining();

    GResult Unlock();
    // The next lock goes on right after the elements that were used.
    GResult UnlockUsed(uint32_t used);

    // Copies finished elements in, and answers where they begin. Nothing when Lock would fail.
    template <class Element>
    std::optional<int> Append(std::span<const Element> elements) {
        const GLockedRun run = Lock(static_cast<uint32_t>(elements.size()));
        if (!run) return std::nullopt;
        std::ranges::copy(elements, run.As<Element>().begin());
        Unlock();
        return static_cast<int>(run.first);
    }

    uint32_t Capacity() const { return Size() / stride_; }

    // A frame begins: every dynamic buffer starts over at its next lock.
    static void DiscardAll() { RewindAll(); }

protected:
    using GBuffer::GBuffer;
    GResult InitRing(uint32_t stride, uint32_t capacity);

private:
    GLockedRun Reserve(uint32_t needed, bool take_all);

    uint32_t next_ = 0;
    uint32_t reserved_ = 0;
};

class GDynamicVB : public GDynamicBuffer {
public:
    GDynamicVB() : GDynamicBuffer(Class::DynamicVertices) {}

    // Whoever draws sets the vertex format.
    GResult Init(uint32_t stride, uint32_t capacity) { return InitRing(stride, capacity); }
    gfx::VertexBuffer* Native() const { return AsVertices(); }

    static void PreResetCB() { DropAll(Class::DynamicVertices); }
    static void PostResetCB() { RestoreAll(Class::DynamicVertices); }
};

class GDynamicIB : public GDynamicBuffer {
public:
    GDynamicIB() : GDynamicBuffer(Class::DynamicIndices) {}

    GResult Init(uint32_t capacity) { return InitRing(sizeof(uint16_t), capacity); }
    gfx::IndexBuffer* Native() const { return AsIndices(); }

    static void PreResetCB() { DropAll(Class::DynamicIndices); }
    static void PostResetCB() { RestoreAll(Class::DynamicIndices); }
};

struct GStaticOptions {
    bool software = false;  // in system memory, for vertices that the processor transforms
    bool dynamic = false;   // parts are rewritten often; only some adapters care
};

class GStaticBuffer : public GBuffer {
public:
    GResult Init(uint32_t size, GStaticOptions options = {});

    // In bytes; a length of 0 reaches to the end. Null while it is locked, and for a range that leaves the buffer.
    void* Lock(uint32_t offset, uint32_t length);
    GResult Unlock();

protected:
    using GBuffer::GBuffer;

private:
    uint32_t locked_length_ = 0;
};

class GStaticVB : public GStaticBuffer {
public:
    GStaticVB() : GStaticBuffer(Class::StaticVertices) {}
    gfx::VertexBuffer* Native() const { return AsVertices(); }

    static void PreResetCB() { DropAll(Class::StaticVertices); }
    static void PostResetCB() { RestoreAll(Class::StaticVertices); }
};

class GStaticIB : public GStaticBuffer {
public:
    GStaticIB() : GStaticBuffer(Class::StaticIndices) {}
    gfx::IndexBuffer* Native() const { return AsIndices(); }

    static void PreResetCB() { DropAll(Class::StaticIndices); }
    static void PostResetCB() { RestoreAll(Class::StaticIndices); }
};
