// glib/buffers.cpp
#include "glib/buffers.h"

#include <algorithm>

#include "glib/device/hardware.h"

namespace {

// With less than this left, a lock of the remainder starts over.
constexpr uint32_t kLeastRemainder = 16;

// By GBuffer::Class.
constexpr const char* kClassNames[] = {"GDynamicVB", "GDynamicIB", "GStaticVB", "GStaticIB"};

// A plain chain, because most buffers are statics, which join it before main and leave it afterwards.
constinit GBuffer* g_newest = nullptr;

const char* Truth(bool value) { return value ? "TRUE" : "FALSE"; }

// The same workaround clears static_buffers_allowed in GDisplayCaps. Here it decides both the
// usage in MakeOnDevice and the flags in GStaticBuffer::Lock, and the two must agree: Direct3D 9
// takes a no-overwrite lock only on a dynamic buffer.
bool StaticBuffersCanBeDynamic() { return Ghw::Hardware().workarounds.static_vb; }

}  // namespace

GBuffer::GBuffer(Class buffer_class) : class_(buffer_class), older_(g_newest) { g_newest = this; }

GBuffer::~GBuffer() {
    Release();
    // link is the pointer that leads to the current buffer, so the head and the middle of the
    // chain are unlinked alike. The walk has no end test; it relies on every buffer being in the
    // chain from its constructor on.
    GBuffer** link = &g_newest;
    while (*link != this) link = &(*link)->older_;
    *link = older_;
}

GResult GBuffer::Release() {
    // created_ decides here, not Exists(), because a buffer emptied by DropAll still counts as
    // memory in use.
    if (created_) GLib::SubMemoryUse(MemoryUse(), size_);
    const bool existed = Exists();
    buffer_.reset();
    created_ = locked_ = false;
    return existed ? GERR_OK : GERR_FAIL;
}

GResult GBuffer::Create(uint64_t size) {
    // A size beyond 32 bits becomes 0, which MakeOnDevice refuses. Otherwise 65537 elements of
    // 65536 bytes would wrap round to a buffer of 65536 bytes.
    size_ = size <= UINT32_MAX ? static_cast<uint32_t>(size) : 0;
    if (!MakeOnDevice("Init")) return GERR_FAIL;
    created_ = true;
    GLib::AddMemoryUse(MemoryUse(), size_);
    return GERR_OK;
}

void* GBuffer::LockBytes(uint32_t offset, uint32_t length, uint32_t lock_flags) {
    void* bytes = buffer_->Lock(offset, length, lock_flags);
    locked_ = bytes != nullptr;
    return bytes;
}

GResult GBuffer::UnlockBytes(uint32_t written) {
    if (!locked_) return GERR_FAIL;
    buffer_->Unlock(written);
    locked_ = false;
    return GERR_OK;
}

// The cast is unchecked; it holds because MakeOnDevice picks the kind of buffer by class_, which
// never changes.
gfx::VertexBuffer* GBuffer::AsVertices() const { return static_cast<gfx::VertexBuffer*>(buffer_.get()); }

gfx::IndexBuffer* GBuffer::AsIndices() const { return static_cast<gfx::IndexBuffer*>(buffer_.get()); }

// Keeps size_, created_ and the memory count, so that RestoreAll can make the same buffer again.
// Buffers in system memory are dropped too, and lose their contents like the rest.
void GBuffer::DropAll(Class buffer_class) {
    for (GBuffer* buffer = g_newest; buffer; buffer = buffer->older_) {
        if (buffer->class_ != buffer_class) continue;
        buffer->buffer_.reset();
        buffer->locked_ = false;
    }
}

void GBuffer::RestoreAll(Class buffer_class) {
    // When this fails, created_ stays true, and the next reset tries again.
    for (GBuffer* buffer = g_newest; buffer; buffer = buffer->older_)
        if (buffer->class_ == buffer_class && buffer->created_) buffer->MakeOnDevice("PostResetCB");
}

void GBuffer::RewindAll() {
    for (GBuffer* buffer = g_newest; buffer; buffer = buffer->older_) buffer->discard_next_ = true;
}

bool GBuffer::HoldsVertices() const { return class_ == Class::DynamicVertices || class_ == Class::StaticVertices; }

bool GBuffer::IsDynamic() const { return class_ == Class::DynamicVertices || class_ == Class::DynamicIndices; }

bool GBuffer::MakeOnDevice(const char* operation) {
    uint32_t usage = gfx::kUsageWriteOnly;
    if (software_) usage |= gfx::kUsageSoftwareProcessing;
    if (IsDynamic() || (rewritten_ && StaticBuffersCanBeDynamic())) usage |= gfx::kUsageDynamic;
    const gfx::Pool pool = software_ ? gfx::Pool::System : gfx::Pool::Default;

    if (gfx::Device* device = GLib::GetDevice(); device && size_ > 0) {
        if (HoldsVertices())
            buffer_ = device->CreateVertexBuffer(size_, usage, pool);
        else
            buffer_ = device->CreateIndexBuffer(size_, usage, pool);
    }
    if (!buffer_) LogFailure(operation);
    return Exists();
}

void GBuffer::LogFailure(const char* operation) const {
    const char* name = kClassNames[static_cast<size_t>(class_)];
    if (class_ == Class::DynamicVertices) {
        Ghw::Printf("%s::%s() failed!  (%u,%u)  [%08x]\n", name, operation, size_ / stride_, stride_, GERR_FAIL);
    } else if (class_ == Class::DynamicIndices) {
        Ghw::Printf("%s::%s() failed!  (%u)  [%08x]\n", name, operation, size_ / stride_, GERR_FAIL);
    } else {
        Ghw::Printf("%s::%s() failed!  (%u,%s,%s)  [%08x]\n", name, operation, size_, Truth(software_),
                    Truth(rewritten_), GERR_FAIL);
    }
}

// Must answer the same when memory is added and when it is subtracted, so software_ may change
// only after Release, as in GStaticBuffer::Init.
GMemoryUse GBuffer::MemoryUse() const {
    if (software_) return HoldsVertices() ? GMemoryUse::SystemVertexBuffers : GMemoryUse::SystemIndexBuffers;
    return HoldsVertices() ? GMemoryUse::VertexBuffers : GMemoryUse::IndexBuffers;
}

GResult GDynamicBuffer::InitRing(uint32_t stride, uint32_t capacity) {
    Release();
    stride_ = std::max(stride, 1u);
    discard_next_ = true;
    return Create(uint64_t{stride} * capacity);
}

// A count above the capacity is refused here, because Reserve would start over and still run past
// the end.
GLockedRun GDynamicBuffer::Lock(uint32_t count) { return count <= Capacity() ? Reserve(count, false) : GLockedRun{}; }

GLockedRun GDynamicBuffer::LockRemaining() { return Reserve(kLeastRemainder, true); }

GLockedRun GDynamicBuffer::Reserve(uint32_t needed, bool take_all) {
    if (locked_ || !Exists()) return {};
    // discard_next_ is tested first: after a new InitRing, next_ may lie beyond a smaller
    // capacity, and the subtraction would wrap. With a capacity of 100 and next_ at 90, Lock(8)
    // fits at 90, but LockRemaining wants 16 and starts over, taking all 100.
    const bool starts_over = discard_next_ || needed > Capacity() - next_;
    if (starts_over) next_ = 0;
    discard_next_ = false;

    reserved_ = take_all ? Capacity() - next_ : needed;
    // No-overwrite promises the device that elements already handed out stay untouched; a discard
    // gives fresh memory while earlier draws finish with the old.
    const uint32_t lock_flags = gfx::kLockNoSysLock | (starts_over ? gfx::kLockDiscard : gfx::kLockNoOverwrite);
    void* data = LockBytes(next_ * stride_, reserved_ * stride_, lock_flags);
    if (!data) return {};
    next_ += reserved_;
    return {data, next_ - reserved_, reserved_};
}

GResult GDynamicBuffer::Unlock() { return UnlockUsed(reserved_); }

GResult GDynamicBuffer::UnlockUsed(uint32_t used) {
    used = std::min(used, reserved_);
    // Reserve moved next_ past the whole run, so the unused tail is given back: of 100 reserved
    // from 0 and 30 used, next_ returns from 100 to 30.
    if (locked_) next_ -= reserved_ - used;
    return UnlockBytes(used * stride_);
}

GResult GStaticBuffer::Init(uint32_t size, GStaticOptions options) {
    Release();
    software_ = options.software;
    rewritten_ = options.dynamic;
    return Create(size);
}

void* GStaticBuffer::Lock(uint32_t offset, uint32_t length) {
    // The sum is made in 64 bits, so a large offset and length cannot wrap round and pass.
    if (locked_ || !Exists() || uint64_t{offset} + length > Size()) return nullptr;
    locked_length_ = length != 0 ? length : Size() - offset;
    return LockBytes(offset, length, rewritten_ && StaticBuffersCanBeDynamic() ? gfx::kLockNoOverwrite : 0);
}

GResult GStaticBuffer::Unlock() { return UnlockBytes(locked_length_); }
