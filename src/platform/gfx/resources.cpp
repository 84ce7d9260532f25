// platform/gfx/resources.cpp
#include "platform/gfx/resources.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "platform/gfx/backend.h"
#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/note_call.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace gfx {
namespace {

constexpr int kDepthBytesPerPixel = 4;

// This is the size for the books, with all samples; a sample count of 0 counts as one. A depth
// surface of 100 x 50 with 4 samples comes to 80000 bytes.
size_t SurfaceBytes(const SurfaceDesc& desc) {
    const size_t layer = IsDepthFormat(desc.format) ? size_t(desc.width) * desc.height * kDepthBytesPerPixel
                                                    : BytesPerImage(desc.format, desc.width, desc.height);
    return layer * desc.depth * std::max(desc.samples, 1);
}

// Depth shrinks along with the sides, and none falls below 1: level 3 of 16 x 4 x 1 is 2 x 1 x 1.
SurfaceDesc LevelDesc(SurfaceDesc top, int level) {
    for (int* side : {&top.width, &top.height, &top.depth}) *side = std::max(*side >> level, 1);
    return top;
}

int FaceCount(TextureKind kind) { return kind == TextureKind::Cube ? kCubeFaceCount : 1; }

size_t TextureBytes(TextureKind kind, const SurfaceDesc& top, int levels) {
    size_t bytes = 0;
    for (int level = 0; level < levels; ++level) bytes += SurfaceBytes(LevelDesc(top, level));
    return bytes * FaceCount(kind);
}

}  // namespace

Resource::Resource(Device& device, Type type, Pool pool, size_t bytes)
    : device_(&device), type_(type), pool_(pool), bytes_(bytes) {}

Backend* Resource::GetBackend() const { return device_ ? device_->backend_.get() : nullptr; }

void Resource::Retire() {
    if (device_) device_->Forget(*this);
}

// At least one byte is requested, because calloc may answer null for zero bytes, which would pass
// for a lack of memory.
Buffer::Buffer(Device& device, size_t bytes, uint32_t usage, Pool pool)
    : Resource(device, Type::Buffer, pool, bytes),
      bytes_(static_cast<uint8_t*>(std::calloc(std::max<size_t>(bytes, 1), 1))),
      size_(bytes),
      usage_(usage) {
    if (!bytes_) throw std::bad_alloc();
}

Buffer::~Buffer() { Retire(); }

void* Buffer::Lock(size_t offset, size_t size, uint32_t lock_flags) {
    if (device_) NoteCall(device_->log_, CallKind::LockBuffer, this, offset, size, lock_flags);
    // Written as a subtraction because offset + size could overflow.
    if (offset > Size() || size > Size() - offset) return nullptr;
    // The outermost lock starts with an empty range and all flags set, so that the min, max and
    // "and" below take over the values of the first writing lock unchanged.
    if (lock_count_++ == 0) {
        written_begin_ = Size();
        written_end_ = 0;
        shared_flags_ = ~0u;
    }
    if (!(lock_flags & kLockReadOnly)) {
        // Nested locks are merged into one range that includes any gap: 0 to 16 and 64 to 80
        // become 0 to 80.
        written_begin_ = std::min(written_begin_, offset);
        written_end_ = std::max(written_end_, size ? offset + size : Size());
        shared_flags_ &= lock_flags;
    }
    return bytes_.get() + offset;
}

void Buffer::Unlock(size_t bytes_written) {
    // Only the last Unlock uploads, and only its count matters; those of inner ones are ignored.
    // After nothing but read-only locks the range is still empty.
    if (lock_count_ == 0 || --lock_count_ > 0 || written_begin_ >= written_end_) return;
    // The count starts at the beginning of the merged range: 30 bytes of 100 to 200 end at 130.
    // Taking the minimum first keeps the default of SIZE_MAX from overflowing the sum.
    const size_t end = written_begin_ + std::min(bytes_written, written_end_ - written_begin_);
    // A promise holds only if every writing lock made it. If both were made, not overwriting wins
    // over discarding.
    const Overwrites overwrites = shared_flags_ & kLockNoOverwrite ? Overwrites::Nothing
                                  : shared_flags_ & kLockDiscard   ? Overwrites::Everything
                                                                   : Overwrites::ItsRange;
    if (handle) GetBackend()->UploadBuffer(*this, written_begin_, end, overwrites);
}

Surface::Surface(Device& device, const SurfaceDesc& desc, Pool pool, Place place)
    : Resource(device, Type::Surface, pool, SurfaceBytes(desc)), desc_(desc), place_(place) {}

Surface::~Surface() { Retire(); }

bool Surface::IsOnCard() const { return handle != 0; }

// Unlike SurfaceBytes this leaves out the samples, as a lock shows one value per pixel.
size_t Surface::Bytes() const { return BytesPerImage(desc_.format, desc_.width, desc_.height) * desc_.depth; }

LockedPixels Surface::Lock(uint32_t lock_flags) {
    const bool writing = !(lock_flags & kLockReadOnly);
    // One lock at a time; unlike those of a buffer, they do not nest.
    if (locked_ || IsDepthFormat(desc_.format) || (writing && desc_.samples > 0)) return {};
    const bool overwritten = lock_flags & kLockDiscard;
    if (!pixels_)
        pixels_ =
            overwritten ? std::make_unique_for_overwrite<uint8_t[]>(Bytes()) : std::make_unique<uint8_t[]>(Bytes());
    // Needed for writing too: Unlock sends the whole surface back, and pixels that the caller left
    // alone must return unchanged. Whoever discards gets memory with undefined contents if it is
    // new, and has to fill all of it.
    if (IsOnCard() && !overwritten) GetBackend()->ReadPixels(*this, {pixels_.get(), Bytes()});
    locked_ = true;
    locked_for_writing_ = writing;
    return {pixels_.get(), static_cast<int>(BytesPerRow(desc_.format, desc_.width))};
}

void Surface::Unlock() {
    if (!locked_) return;
    locked_ = false;
    // Away from the card, pixels_ is the only copy of the contents and must stay. On the card it
    // was a loan for this lock and is dropped below.
    if (!IsOnCard()) return;
    if (locked_for_writing_) GetBackend()->WritePixels(*this, {pixels_.get(), Bytes()});
    pixels_ = nullptr;
}

bool Surface::WriteArgb(std::span<const Argb> pixels) {
    if (pixels.size() < PixelCount() || desc_.samples > 0 || locked_) return false;
    pixels = pixels.first(PixelCount());
    // Four-byte formats go to the card as they are, without a lock or a second buffer.
    if (IsOnCard() && BytesPerPixel(desc_.format) == sizeof(Argb)) {
        GetBackend()->WritePixels(*this, {reinterpret_cast<const uint8_t*>(pixels.data()), pixels.size_bytes()});
        return true;
    }
    const LockedPixels locked = Lock(kLockDiscard);
    // Depth formats pass the checks above and are refused here, by Lock.
    if (!locked.bits) return false;
    if (IsCompressed(desc_.format)) {
        std::ranges::copy(CompressPixels(pixels, desc_.width, desc_.format), locked.bits);
    } else {
        PackPixels(pixels, desc_.format, locked.bits);
    }
    Unlock();
    return true;
}

std::vector<Argb> Surface::ReadArgb() {
    // Read-only, so Unlock sends nothing back. The result is also empty while somebody else holds
    // a lock.
    const LockedPixels locked = Lock(kLockReadOnly);
    if (!locked.bits) return {};
    std::vector<Argb> pixels(PixelCount());
    if (IsCompressed(desc_.format)) {
        pixels = DecompressPixels({pixels_.get(), Bytes()}, desc_.width, desc_.height, desc_.format);
    } else {
        UnpackPixels(locked.bits, desc_.format, pixels);
    }
    Unlock();
    return pixels;
}

Texture::Texture(Device& device, TextureKind kind, const SurfaceDesc& top, int levels, Pool pool)
    : Resource(device, Type::Texture, pool, TextureBytes(kind, top, levels)), kind_(kind), level_count_(levels) {
    // All levels of one face stand together, then those of the next. Level computes its index from
    // this order: with three levels, level 1 of face 2 is surface 7.
    for (int face = 0; face < FaceCount(kind); ++face)
        for (int level = 0; level < levels; ++level)
            surfaces_.push_back(
                std::make_unique<Surface>(device, LevelDesc(top, level), pool, Surface::Place{this, level, face}));
}

Texture::~Texture() { Retire(); }

Surface* Texture::Level(int level, int face) const {
    if (level < 0 || level >= level_count_ || face < 0 || face >= FaceCount(kind_)) return nullptr;
    return surfaces_[face * level_count_ + level].get();
}

Shader::Shader(Device& device, std::shared_ptr<const ShaderCode> code)
    : Resource(device, Type::Shader, Pool::Managed, 0), code_(std::move(code)) {}

Shader::~Shader() { Retire(); }

ShaderKind Shader::Kind() const { return IsVertexModel(code_->model) ? ShaderKind::Vertex : ShaderKind::Pixel; }

bool Shader::DeclaresInput(DeclUsage usage) const {
    return std::ranges::any_of(code_->inputs, [usage](const ShaderInput& input) { return input.usage == usage; });
}

// The elements are copied, so the caller's array need not outlive the call.
VertexDeclaration::VertexDeclaration(Device& device, std::span<const VertexElement> elements)
    : Resource(device, Type::Declaration, Pool::Managed, 0), elements_(elements.begin(), elements.end()) {}

VertexDeclaration::~VertexDeclaration() { Retire(); }

EventQuery::EventQuery(Device& device) : Resource(device, Type::Query, Pool::Default, 0) {}

EventQuery::~EventQuery() { Retire(); }

void EventQuery::Issue() {
    if (device_) GetBackend()->IssueQuery(*this);
}

// Without a device the answer is true, so that a loop waiting for it comes to an end.
bool EventQuery::IsDone() { return !device_ || GetBackend()->IsQueryDone(*this); }

SightQuery::SightQuery(Device& device) : Resource(device, Type::SightQuery, Pool::Managed, 0) {}

SightQuery::~SightQuery() { Retire(); }

void SightQuery::Begin() {
    if (device_) GetBackend()->BeginSightQuery(*this);
}

void SightQuery::End() {
    if (device_) GetBackend()->EndSightQuery();
}

// Without a device the answer is "seen" at once; an empty one would keep the asker waiting for
// good.
std::optional<bool> SightQuery::WasSeen() { return device_ ? GetBackend()->WasSeen(*this) : true; }

}  // namespace gfx
