// platform/gfx/device.cpp
//
// The life of the device and of its objects. The setters are in device_states.cpp, the draws in device_draw.cpp.
#include "platform/gfx/device.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "platform/gfx/backend.h"
#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/note_call.h"

namespace gfx {
namespace {

constexpr int kMaxSide = 16384;  // a back end may stop earlier
constexpr int kMaxVolumeSide = 2048;
constexpr size_t kMaxObjectBytes = size_t{1} << 29;

// The sides are checked before they are multiplied, which keeps the product within a 64-bit
// size_t. Each pixel counts as one Argb whatever the format, and smaller levels and samples are
// not counted. With an Argb of 4 bytes, 16384 x 8192 is exactly 2^29 and passes; 16384 x 16384 is
// refused although each side is allowed.
bool IsSoundSize(const SurfaceDesc& desc) {
    const int limit = desc.depth > 1 ? kMaxVolumeSide : kMaxSide;
    for (const int side : {desc.width, desc.height, desc.depth})
        if (side <= 0 || side > limit) return false;
    return static_cast<size_t>(desc.width) * desc.height * desc.depth * sizeof(Argb) <= kMaxObjectBytes;
}

bool IsRenderTarget(const Surface* surface) { return surface && (surface->Desc().usage & kUsageRenderTarget); }

// Make keeps these objects from the back end, so Backend::Create never gives them a handle.
bool IsKeptInMemory(const Resource& resource) {
    const bool has_pixels =
        resource.GetType() == Resource::Type::Surface || resource.GetType() == Resource::Type::Texture;
    return has_pixels && resource.GetPool() == Pool::System;
}

std::span<const std::unique_ptr<Surface>> LevelsOf(const Resource& resource) {
    if (resource.GetType() != Resource::Type::Texture) return {};
    return static_cast<const Texture&>(resource).Surfaces();
}

}  // namespace

Device::Device(std::unique_ptr<Backend> backend) : backend_(std::move(backend)) { ResetStates(); }

Device::~Device() {
    // Dropping the log first keeps the teardown out of the record. Forget erases from live_, which
    // would invalidate an iterator held across the call, so the loop starts from begin() each
    // time.
    log_ = nullptr;
    while (!live_.empty()) Forget(**live_.begin());
}

bool Device::Reset(const PresentParams& params) {
    NoteCall(log_, CallKind::Reset, nullptr, params.width, params.height, params.samples, params.windowed);
    if (status_ == DeviceStatus::Lost) return false;
    // Set before the checks below, so that any failure from here on leaves the device unusable
    // until a later Reset succeeds.
    status_ = DeviceStatus::NotReset;
    // This return comes before the parameters and the main surfaces are touched, so the old ones
    // are still there.
    if (OwnsDefaultPoolObjects()) return false;
    params_ = params;
    const bool created = CreateMainSurfaces();
    ResetStates();
    if (created) status_ = DeviceStatus::Ok;
    return created;
}

bool Device::OwnsDefaultPoolObjects() const {
    return std::ranges::any_of(live_, [this](const Resource* object) {
        // The device's own two surfaces are in the default pool and in live_ as well. Without
        // these exceptions every Reset after the first would fail.
        return object->GetPool() == Pool::Default && object != BackBuffer() && object != MainDepth();
    });
}

bool Device::CreateMainSurfaces() {
    CallLog* const log = std::exchange(log_, nullptr);  // they are no business of the caller's
    // The old pair is let go before the new one is made, so after a failure the device may have
    // one surface or none, but not the old ones.
    back_buffer_.reset();
    main_depth_.reset();
    back_buffer_ = CreateColorSurface(params_.width, params_.height, params_.color, params_.samples);
    main_depth_ = CreateDepthSurface(params_.width, params_.height, params_.depth, params_.samples);
    log_ = log;
    return back_buffer_ && main_depth_;
}

bool Device::BeginScene() {
    NoteCall(log_, CallKind::BeginScene);
    return status_ == DeviceStatus::Ok;
}

bool Device::EndScene() {
    NoteCall(log_, CallKind::EndScene);
    return status_ == DeviceStatus::Ok;
}

bool Device::Present() {
    NoteCall(log_, CallKind::Present);
    if (status_ != DeviceStatus::Ok) return false;
    // The status is Ok only while both main surfaces exist: Reset and ProvokeStatus see to that.
    // The dereference relies on it.
    backend_->Present(*back_buffer_, params_);
    ++stats_.presents;
    return true;
}

bool Device::PresentPicture(std::span<const Argb> pixels, int width, int height) {
    NoteCall(log_, CallKind::PresentPicture, nullptr, width, height);
    if (status_ != DeviceStatus::Ok) return false;
    // The picture is an ordinary object that lives for this call. It passes through Make, so it is
    // logged as a Create and can be hit by a provoked failure.
    const Ref<Surface> picture = CreateColorSurface(width, height, Format::X8R8G8B8);
    if (!picture || !picture->WriteArgb(pixels)) return false;
    backend_->Present(*picture, params_);
    ++stats_.presents;
    return true;
}

void Device::SetGammaRamp(std::span<const uint16_t, 256> ramp) {
    // A Call has room for four arguments, so the log gets four samples of the ramp; the back end
    // gets all 256 entries.
    NoteCall(log_, CallKind::SetGammaRamp, nullptr, ramp[0], ramp[64], ramp[128], ramp[255]);
    backend_->SetGammaRamp(ramp);
}

template <class T, class... Args>
Ref<T> Device::Make(Args&&... args) {
    // After ProvokeCreationFailures(2, 1) the first object is made and the counter drops to 0. The
    // next two calls find it at 0 and -1 and return null. Then provoked_failures_ is 0 and
    // creation is normal again.
    if (provoked_failures_ > 0 && successes_before_failure_-- <= 0) {
        --provoked_failures_;
        return nullptr;
    }
    Ref<T> object = std::make_shared<T>(*this, std::forward<Args>(args)...);
    // live_ holds plain pointers and owns nothing; an entry leaves it in Forget. The creation is
    // noted before the back end is asked, so the log also shows objects that it then refuses.
    live_.insert(object.get());
    NoteCall(log_, CallKind::Create, object.get(), object->GetType(), object->GetPool());
    return IsKeptInMemory(*object) || backend_->Create(*object) ? object : nullptr;
}

// Unbinds an object, takes it from the back end and cuts it loose: it no longer knows the device.
void Device::Forget(Resource& resource) {
    // Levels go first: each may be bound as target or depth and have a handle of its own.
    for (const auto& level : LevelsOf(resource)) Forget(*level);
    // The state holds plain pointers, so a slot left alone would dangle once the object is gone. A
    // hit marks every group as changed, and the next draw sends the whole state anew.
    const auto unbind = [&](auto*& slot, std::remove_reference_t<decltype(slot)> instead = nullptr) {
        if (slot != &resource) return;
        slot = instead;
        changed_ = kChangedAll;
    };
    for (Texture*& texture : state_.textures) unbind(texture);
    unbind(state_.vertex_shader);
    unbind(state_.pixel_shader);
    unbind(state_.declaration);
    unbind(state_.stream);
    unbind(state_.indices);
    unbind(state_.target, BackBuffer());
    unbind(state_.depth);
    // Only an object still in live_ is noted, so forgetting it twice gives one Release.
    if (live_.erase(&resource)) NoteCall(log_, CallKind::Release, &resource, resource.GetType(), resource.GetPool());
    if (resource.handle) backend_->Destroy(resource);
    resource.handle = 0;
    // A Ref may outlive the device, and the object must then not reach back to it.
    resource.device_ = nullptr;
}

Ref<VertexBuffer> Device::CreateVertexBuffer(size_t bytes, uint32_t usage, Pool pool) {
    // Refused sizes never get to Make, so they are not logged and use up no provoked failure.
    return bytes > 0 && bytes <= kMaxObjectBytes ? Make<VertexBuffer>(bytes, usage, pool) : nullptr;
}

Ref<IndexBuffer> Device::CreateIndexBuffer(size_t bytes, uint32_t usage, Pool pool) {
    return bytes > 0 && bytes <= kMaxObjectBytes ? Make<IndexBuffer>(bytes, usage, pool) : nullptr;
}

Ref<Texture> Device::MakeTexture(TextureKind kind, const SurfaceDesc& top, int levels, Pool pool) {
    const bool compressed = IsCompressed(top.format) && backend_->Profile().caps.compressed_textures;
    if (!IsSoundSize(top) || levels < 0) return nullptr;
    // Compressed formats need the adapter's support and are never given to volumes, which agrees
    // with Adapters::FormatOk.
    if (!IsColorFormat(top.format) && (!compressed || kind == TextureKind::Volume)) return nullptr;
    if ((top.usage & kUsageRenderTarget) && (!IsTargetFormat(top.format) || pool != Pool::Default)) return nullptr;
    // The longest side decides: 640 x 480 has bit_width(640) = 10 levels, from 640 down to 1. A
    // request for 12 is cut to 10, and 0 also gives 10.
    const int all_levels = std::bit_width(static_cast<unsigned>(std::max({top.width, top.height, top.depth})));
    return Make<Texture>(kind, top, levels == 0 ? all_levels : std::min(levels, all_levels), pool);
}

Ref<Texture> Device::CreateTexture(int width, int height, int levels, uint32_t usage, Format format, Pool pool) {
    return MakeTexture(TextureKind::Flat, {width, height, 1, format, usage}, levels, pool);
}

Ref<Texture> Device::CreateCube(int side, int levels, uint32_t usage, Format format, Pool pool) {
    return MakeTexture(TextureKind::Cube, {side, side, 1, format, usage}, levels, pool);
}

Ref<Texture> Device::CreateVolume(int width, int height, int depth, int levels, Format format, Pool pool) {
    return MakeTexture(TextureKind::Volume, {width, height, depth, format}, levels, pool);
}

Ref<Surface> Device::MakeSurface(const SurfaceDesc& desc, Pool pool) {
    // A count of 1 is refused, since OffersSamples starts at 2; no multisampling is written as 0.
    const bool samples_offered = desc.samples == 0 || OffersSamples(backend_->Profile(), desc.samples);
    return IsSoundSize(desc) && samples_offered ? Make<Surface>(desc, pool, Surface::Place{}) : nullptr;
}

Ref<Surface> Device::CreateColorSurface(int width, int height, Format format, int samples) {
    if (!IsTargetFormat(format)) return nullptr;
    // In the default pool, so a caller who still holds such a surface makes Reset fail.
    return MakeSurface({width, height, 1, format, kUsageRenderTarget, samples}, Pool::Default);
}

Ref<Surface> Device::CreateDepthSurface(int width, int height, Format format, int samples) {
    if (!IsDepthFormat(format)) return nullptr;
    return MakeSurface({width, height, 1, format, kUsageDepthStencil, samples}, Pool::Default);
}

Ref<Shader> Device::CreateShader(std::string_view text, std::string* error) {
    Assembled assembled = AssembleShader(text);
    // Written on success too, which clears a message left from an earlier text.
    if (error) *error = assembled.error;
    if (!assembled.error.empty()) return nullptr;
    return CreateShader(std::make_shared<const ShaderCode>(std::move(assembled.code)));
}

Ref<Shader> Device::CreateShader(std::shared_ptr<const ShaderCode> code) {
    Ref<Shader> shader = Make<Shader>(std::move(code));
    // Called only once the shader exists, as the back end may now link listed programs that waited
    // for it. The statistics go along so that those are counted.
    if (shader) backend_->OnShaderCreated(*shader, stats_);
    return shader;
}

Ref<VertexDeclaration> Device::CreateDeclaration(std::span<const VertexElement> elements) {
    return elements.empty() ? nullptr : Make<VertexDeclaration>(elements);
}

Ref<EventQuery> Device::CreateEventQuery() { return Make<EventQuery>(); }

Ref<SightQuery> Device::CreateSightQuery() { return Make<SightQuery>(); }

bool Device::Stretch(Surface* from, Surface* to, Filter filter) {
    NoteCall(log_, CallKind::Stretch, to, filter);
    if (status_ != DeviceStatus::Ok || !IsRenderTarget(from) || !IsRenderTarget(to)) return false;
    if (from == to || to->Desc().samples > 0) return false;
    // Without handles there is nothing to copy, yet the answer is still true: it tells that the
    // request was valid, not that pixels moved.
    if (from->handle && to->handle) backend_->Stretch(*from, *to, filter);
    return true;
}

void Device::LinkPrograms(std::string_view list) { backend_->LinkPrograms(list, stats_); }

uint32_t Device::AvailableTextureMemory() const {
    // Cards page what does not fit, so there is always some.
    constexpr size_t kLeast = 1 << 20;
    const size_t all = backend_->Profile().id.video_memory;
    // The inner minimum caps what counts as used, so the subtraction cannot wrap. With 1024 MB in
    // all and 1100 MB live, 1023 MB are taken off and 1 MB is reported. A card with less than 1 MB
    // always reports all of it.
    return all - std::min(LiveObjectBytes(), all - std::min(all, kLeast));
}

// Each main surface is subtracted only if it exists, because a failed Reset can leave either one
// missing.
int Device::LiveObjectCount() const { return std::ssize(live_) - (back_buffer_ != nullptr) - (main_depth_ != nullptr); }

size_t Device::LiveObjectBytes() const {
    size_t bytes = 0;
    for (const Resource* object : live_)
        if (object != BackBuffer() && object != MainDepth()) bytes += object->bytes_;
    return bytes;
}

void Device::ProvokeStatus(DeviceStatus status) {
    // Ok is ignored while a main surface is missing, since Present would dereference a null back
    // buffer.
    if (status != DeviceStatus::Ok || (back_buffer_ && main_depth_)) status_ = status;
}

void Device::ProvokeCreationFailures(int failures, int successes) {
    // Both counters are replaced, not added to, so zero failures calls off what was still pending.
    provoked_failures_ = failures;
    successes_before_failure_ = successes;
}

}  // namespace gfx
