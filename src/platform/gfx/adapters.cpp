// platform/gfx/adapters.cpp
#include "platform/gfx/adapters.h"

#include "platform/gfx/opengl/gl_backend.h"
#include "platform/gfx/opengl/gl_context.h"

namespace gfx {
namespace {

// Open copies both globals into what it returns, so changing them later does not touch adapters
// that are already open.
BackendChoice g_choice = BackendChoice::Automatic;
AdapterProfile g_null_profile;

}  // namespace

void ChooseBackend(BackendChoice choice) { g_choice = choice; }

void SetNullAdapterProfile(const AdapterProfile& profile) { g_null_profile = profile; }

std::unique_ptr<Adapters> Adapters::Open() {
    auto adapters = std::make_unique<Adapters>();
    // The flag is true only when OpenGL was chosen outright. Under Automatic a null context is no
    // failure: Draws() is then false and the null profile is used.
    if (g_choice != BackendChoice::Null) adapters->context_ = GlContext::Open(g_choice == BackendChoice::OpenGL);
    if (g_choice == BackendChoice::OpenGL && !adapters->context_) return nullptr;
    adapters->profile_ = adapters->context_ ? adapters->context_->Describe() : g_null_profile;
    return adapters;
}

bool Adapters::DisplayOk(Format adapter, Format back_buffer) const {
    return adapter == Format::X8R8G8B8 && IsTargetFormat(back_buffer);
}

bool Adapters::FormatOk(uint32_t usage, ResourceType type, Format format) const {
    // Depth is tested first, so a usage with both bits set is judged as depth-stencil alone.
    if (usage & kUsageDepthStencil) return type == ResourceType::Surface && IsDepthFormat(format);
    if (usage & kUsageRenderTarget) return type != ResourceType::VolumeTexture && IsTargetFormat(format);
    // compression_pays only shapes this answer. Device::MakeTexture looks at compressed_textures
    // alone, so a format denied here can still be created.
    if (IsCompressed(format))
        return profile_.caps.compressed_textures && profile_.caps.compression_pays &&
               (type == ResourceType::Texture || type == ResourceType::CubeTexture);
    return IsColorFormat(format);
}

bool Adapters::DepthOk(Format color, Format depth) const { return IsTargetFormat(color) && IsDepthFormat(depth); }

int Adapters::MultisampleLevels(Format format, int samples) const {
    // With max_samples at 4, counts 2 and 4 give 1, while 3 (no power of two) and 8 (too many)
    // give 0.
    return (IsTargetFormat(format) || IsDepthFormat(format)) && OffersSamples(profile_, samples) ? 1 : 0;
}

std::unique_ptr<Device> Adapters::CreateDevice(const PresentParams& params) {
    std::unique_ptr<Backend> backend =
        context_ ? MakeGlBackend(context_, profile_) : std::make_unique<Backend>(profile_);
    if (!backend || !profile_.makes_devices) return nullptr;
    auto device = std::make_unique<Device>(std::move(backend));
    // A new device has no surfaces until Reset makes them. If that fails, the device is destroyed
    // here.
    return device->Reset(params) ? std::move(device) : nullptr;
}

}  // namespace gfx
