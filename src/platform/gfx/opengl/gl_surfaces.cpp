// platform/gfx/opengl/gl_surfaces.cpp
#include "platform/gfx/opengl/gl_surfaces.h"

#include <algorithm>

namespace gfx {
namespace {

// Gives the device's textures and surfaces their OpenGL objects and moves pixels in and out of
// them. Create allocates storage without pixels and puts a GlImage behind each surface's handle;
// WritePixels marks it as filled, and Fill writes zeros into what is still unfilled before it is
// bound, drawn into or read. Framebuffers are cached by the addresses of their GlImages, so their
// entries have to go before such an image is freed. The active unit, the draw framebuffer and the
// stages' textures and samplers are mirrored in members to spare repeated calls, which holds only
// while they are changed through this class.
struct GlFormat {
    Format format;
    GLenum internal, layout;
    GLint swizzle[4];
    GLenum type = GL_UNSIGNED_BYTE;
};

// The swizzle makes up for channels that OpenGL stores elsewhere: an A8 texel of 0x80 lies in red
// and is read as (0, 0, 0, 0x80). A format needs its row here before FormatOf is asked for it, as
// the result of the search is dereferenced unchecked.
constexpr GlFormat kFormats[] = {
    {Format::A8R8G8B8, GL_RGBA8, GL_BGRA, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
    {Format::X8R8G8B8, GL_RGBA8, GL_BGRA, {GL_RED, GL_GREEN, GL_BLUE, GL_ONE}},
    {Format::A8, GL_R8, GL_RED, {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED}},
    {Format::L8, GL_R8, GL_RED, {GL_RED, GL_RED, GL_RED, GL_ONE}},
    {Format::A8L8, GL_RG8, GL_RG, {GL_RED, GL_RED, GL_RED, GL_GREEN}},
    {Format::Dxt1, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, GL_RGBA, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
    {Format::Dxt3, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, GL_RGBA, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
    {Format::Dxt5, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, GL_RGBA, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
    {Format::V8U8, GL_RG8_SNORM, GL_RG, {GL_RED, GL_GREEN, GL_ONE, GL_ONE}, GL_BYTE},
};

// Indexed by the value of TextureKind, so the order has to follow its enumerators.
constexpr GLenum kTextureTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_3D};

const GlFormat& FormatOf(Format format) { return *std::ranges::find(kFormats, format, &GlFormat::format); }
GLenum TargetOf(TextureKind kind) { return kTextureTargets[static_cast<int>(kind)]; }
GLenum TargetOf(const Texture& texture) { return TargetOf(texture.Kind()); }
// A cube is bound as a whole, while the image calls name one face; hence this target can differ
// from GlImage::target.
GLenum BindTargetOf(const Surface& surface) {
    return surface.GetPlace().texture ? TargetOf(*surface.GetPlace().texture) : GL_TEXTURE_2D;
}
// Valid from Create to Destroy. Only a surface's handle is a pointer; a texture's handle holds its
// OpenGL name.
GlImage& ImageOf(const Surface& surface) { return *reinterpret_cast<GlImage*>(surface.handle); }

// A texture's handle is its name, and this bit for as long as some of its levels may never have been filled.
constexpr uintptr_t kMayHaveUnfilledLevels = uintptr_t{1} << 32;

// Errors are asked for only where storage is made: asking stalls drivers that work on a thread of their own.
template <class Make>
bool Succeeds(Make make) {
    // Clears an error left by earlier calls, which would otherwise be blamed on make().
    glGetError();
    make();
    return glGetError() == GL_NO_ERROR;
}

// Works on the texture bound to the active unit, as MakeTexture leaves it. Layout and type must be
// valid even though no pixels are passed, which is why the compressed formats have them too.
void AllocateLevel(const GlImage& image, const SurfaceDesc& desc) {
    const GlFormat& format = FormatOf(desc.format);
    if (image.target == GL_TEXTURE_3D) {
        glTexImage3D(image.target, image.level, format.internal, desc.width, desc.height, desc.depth, 0, format.layout,
                     format.type, nullptr);
    } else {
        glTexImage2D(image.target, image.level, format.internal, desc.width, desc.height, 0, format.layout, format.type,
                     nullptr);
    }
}

// Uses the read binding, so that building a framebuffer leaves the one being drawn into alone.
void Attach(GLenum attachment, const GlImage& image) {
    if (image.target == GL_RENDERBUFFER) {
        glFramebufferRenderbuffer(GL_READ_FRAMEBUFFER, attachment, GL_RENDERBUFFER, image.name);
    } else {
        glFramebufferTexture2D(GL_READ_FRAMEBUFFER, attachment, image.target, image.name, image.level);
    }
}

// OpenGL wants the same number of samples in all attachments. The depth surface may be larger:
// 1024x768 fits a target of 800x600, 640x480 does not.
bool Fits(const Surface& depth, const Surface& target) {
    return depth.Desc().samples == target.Desc().samples && depth.Width() >= target.Width() &&
           depth.Height() >= target.Height();
}

// The first number is never 0.
SamplerKey KeyOfSampler(const DeviceState& state, int stage) {
    // The bias takes 32 bits and the anisotropy 8; six fields of 3 bits and the final 1 bring the
    // key to 59 of 64 bits. The limits keep a large value from spilling into its neighbour.
    uint64_t key =
        uint64_t{state.Get(stage, SS::MipLodBias)} << 8 | std::min(state.Get(stage, SS::MaxAnisotropy), 0xFFu);
    for (const SS field : {SS::AddressU, SS::AddressV, SS::AddressW, SS::MagFilter, SS::MinFilter, SS::MipFilter})
        key = key << 3 | std::min(state.Get(stage, field), 7u);
    // The lowest bit sets every key apart from the zeros that bound_samplers_ starts with, so the
    // first BindSampler of a stage is not skipped.
    return {key << 1 | 1, state.Get(stage, SS::BorderColor)};
}

// The result is cached under KeyOfSampler, so each state read here must be part of that key;
// otherwise two different settings would share one sampler.
GLuint MakeSampler(const DeviceState& state, int stage, int max_anisotropy) {
    const auto filter = [&](SS field) { return static_cast<Filter>(state.Get(stage, field)); };
    const auto wrap = [&](SS field) {
        const Address address = static_cast<Address>(state.Get(stage, field));
        return address == Address::Wrap     ? GL_REPEAT
               : address == Address::Mirror ? GL_MIRRORED_REPEAT
               : address == Address::Border ? GL_CLAMP_TO_BORDER
                                            : GL_CLAMP_TO_EDGE;
    };
    // By the filter within a level (point or not), then by the one between levels (none, point, linear).
    constexpr GLint kMinFilters[2][3] = {{GL_NEAREST, GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR},
                                         {GL_LINEAR, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR}};
    GLuint sampler;
    glGenSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, wrap(SS::AddressU));
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, wrap(SS::AddressV));
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_R, wrap(SS::AddressW));
    const ColorF border = ToColorF(state.Get(stage, SS::BorderColor));
    // Reads four floats from border.r on, so the members of ColorF must lie in the order r, g, b,
    // a.
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, &border.r);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER,
                        filter(SS::MagFilter) >= Filter::Linear ? GL_LINEAR : GL_NEAREST);
    // A linear filter within the level and a MipFilter of 1 pick kMinFilters[1][1],
    // GL_LINEAR_MIPMAP_NEAREST. Larger values of MipFilter count as 2.
    glSamplerParameteri(
        sampler, GL_TEXTURE_MIN_FILTER,
        kMinFilters[filter(SS::MinFilter) >= Filter::Linear][std::min(state.Get(stage, SS::MipFilter), 2u)]);
    // The state holds the bits of a float. Converted as a number, a bias of 0.5 (0x3F000000) would
    // become 1056964608.
    glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(state.Get(stage, SS::MipLodBias)));
    // The test for more than 1 also keeps the clamp's bounds in order. A state of 0 is raised to
    // 1, the least that OpenGL accepts.
    if (filter(SS::MinFilter) == Filter::Anisotropic && max_anisotropy > 1)
        glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            std::clamp<uint32_t>(state.Get(stage, SS::MaxAnisotropy), 1, max_anisotropy));
    return sampler;
}

}  // namespace

GlSurfaces::GlSurfaces(int max_anisotropy) : max_anisotropy_(max_anisotropy) {
    // Rows are packed without gaps. With OpenGL's default of 4, a row of three L8 pixels would be
    // taken for 4 bytes.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    // Brings OpenGL in line with active_unit_, which starts at 0, before MakeFlatTexture first
    // goes through Activate.
    glActiveTexture(GL_TEXTURE0);
    constexpr Argb kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;
    white_ = MakeFlatTexture(1, 1, Format::A8R8G8B8, &kWhite);
    black_ = MakeFlatTexture(1, 1, Format::A8R8G8B8, &kBlack);
}

GlSurfaces::~GlSurfaces() {
    // resolved_.name is 0 if nothing was ever resolved; OpenGL ignores that name.
    for (const GLuint texture : {white_, black_, resolved_.name}) glDeleteTextures(1, &texture);
    for (const auto& [images, framebuffer] : framebuffers_) glDeleteFramebuffers(1, &framebuffer);
    for (const auto& [key, sampler] : samplers_) glDeleteSamplers(1, &sampler);
}

// Leaves the texture bound to the work unit, where the callers go on to allocate its levels.
GLuint GlSurfaces::MakeTexture(GLenum target, Format format, int levels) {
    GLuint name;
    glGenTextures(1, &name);
    BindForWork(target, name);
    // A texture of 4 levels gets 3 here. With OpenGL's default of 1000 it would count as
    // incomplete when its chain stops early.
    glTexParameteri(target, GL_TEXTURE_MAX_LEVEL, levels - 1);
    glTexParameteriv(target, GL_TEXTURE_SWIZZLE_RGBA, FormatOf(format).swizzle);
    return name;
}

// The storage is RGBA8 whatever the format, which only chooses the swizzle. Null pixels leave the
// contents undefined until Fill or WritePixels.
GLuint GlSurfaces::MakeFlatTexture(int width, int height, Format format, const void* pixels) {
    const GLuint name = MakeTexture(GL_TEXTURE_2D, format, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_BGRA, GL_UNSIGNED_BYTE, pixels);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, axis, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return name;
}

bool GlSurfaces::Create(Texture& texture) {
    return Succeeds([&] {
        const GLuint name = MakeTexture(TargetOf(texture), texture.Desc().format, texture.LevelCount());
        // The name has 32 bits, so the mark in bit 32 can't collide with it.
        texture.handle = name | kMayHaveUnfilledLevels;
        for (const auto& level : texture.Surfaces()) {
            const Surface::Place& place = level->GetPlace();
            // The six face targets are consecutive numbers: face 2 gives
            // GL_TEXTURE_CUBE_MAP_POSITIVE_Y.
            const GLenum target =
                texture.Kind() == TextureKind::Cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + place.face : TargetOf(texture);
            // The surface's handle owns this GlImage until Destroy(Surface&), but the name in it
            // belongs to the texture.
            level->handle =
                reinterpret_cast<uintptr_t>(new GlImage{name, target, place.level, level->Width(), level->Height()});
            AllocateLevel(ImageOf(*level), level->Desc());
        }
    });
}

bool GlSurfaces::Create(Surface& surface) {
    const SurfaceDesc& desc = surface.Desc();
    surface.handle = reinterpret_cast<uintptr_t>(new GlImage{.width = desc.width, .height = desc.height});
    GlImage& image = ImageOf(surface);
    return Succeeds([&] {
        // Plain colour becomes a texture, so that it can be read and written directly. Depth and
        // multisampled surfaces become renderbuffers.
        if (!IsDepthFormat(desc.format) && desc.samples == 0) {
            image.name = MakeFlatTexture(desc.width, desc.height, desc.format, nullptr);
            return;
        }
        // Attach and Destroy tell a renderbuffer from a texture by this target.
        image.target = GL_RENDERBUFFER;
        image.filled = true;  // nothing can be written into it but by drawing
        glGenRenderbuffers(1, &image.name);
        glBindRenderbuffer(GL_RENDERBUFFER, image.name);
        // With 0 samples this makes ordinary storage, so depth without multisampling needs no call
        // of its own. Each depth format gets stencil bits, as Framebuffer attaches both together.
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, desc.samples,
                                         IsDepthFormat(desc.format) ? GL_DEPTH24_STENCIL8 : GL_RGBA8, desc.width,
                                         desc.height);
    });
}

// The cast drops the mark in bit 32: 0x100000007 becomes the name 7.
void GlSurfaces::Destroy(Texture& texture) { DeleteTexture(static_cast<GLuint>(texture.handle)); }

void GlSurfaces::Destroy(Surface& surface) {
    const std::unique_ptr<GlImage> image(&ImageOf(surface));
    // Has to happen while the GlImage is alive: a new one at the same address would otherwise find
    // the old framebuffer in the cache.
    if (surface.Desc().usage & (kUsageRenderTarget | kUsageDepthStencil)) ForgetFramebuffers(*image);
    if (image->target == GL_RENDERBUFFER) {
        glDeleteRenderbuffers(1, &image->name);
    } else if (!surface.GetPlace().texture) {
        // A level of a texture leaves the name alone, since the other levels share it and
        // Destroy(Texture&) deletes it.
        DeleteTexture(image->name);
    }
}

// OpenGL unbinds a deleted texture from the units of the current context; the zeros in
// bound_textures_ follow that.
void GlSurfaces::DeleteTexture(GLuint name) {
    glDeleteTextures(1, &name);
    std::ranges::replace(bound_textures_, name, 0u);  // the name will be given out again
}

// The span must hold the whole image, as its size is not passed on. For a multisampled surface,
// Resolved changes the draw framebuffer, so the target has to be bound again afterwards.
void GlSurfaces::ReadPixels(Surface& surface, std::span<uint8_t> pixels) {
    const GlImage& image = Resolved(surface);
    BindForWork(BindTargetOf(surface), image.name);
    const GlFormat& format = FormatOf(surface.Desc().format);
    if (IsCompressed(format.format)) return glGetCompressedTexImage(image.target, image.level, pixels.data());
    glGetTexImage(image.target, image.level, format.layout, format.type, pixels.data());
}

void GlSurfaces::WritePixels(Surface& surface, std::span<const uint8_t> pixels) {
    const SurfaceDesc& desc = surface.Desc();
    const GlFormat& format = FormatOf(desc.format);
    GlImage& image = ImageOf(surface);
    // The pixels replace the entire image, so nothing needs to be zeroed first.
    image.filled = true;
    BindForWork(BindTargetOf(surface), image.name);
    if (IsCompressed(desc.format)) {
        glCompressedTexSubImage2D(image.target, image.level, 0, 0, desc.width, desc.height, format.internal,
                                  pixels.size(), pixels.data());
    } else if (image.target == GL_TEXTURE_3D) {
        glTexSubImage3D(image.target, image.level, 0, 0, 0, desc.width, desc.height, desc.depth, format.layout,
                        format.type, pixels.data());
    } else {
        glTexSubImage2D(image.target, image.level, 0, 0, desc.width, desc.height, format.layout, format.type,
                        pixels.data());
    }
}

// New storage holds whatever was there before. Nearly all is written before it is used, so only the rest gets zeros.
void GlSurfaces::Fill(Surface& surface) {
    if (!ImageOf(surface).filled)
        WritePixels(surface,
                    std::vector<uint8_t>(BytesPerImage(surface.Desc().format, surface.Width(), surface.Height()) *
                                         surface.Desc().depth));
}

void GlSurfaces::BindTexture(int stage, TextureKind kind, const DeviceState& state) {
    Texture* const texture =
        state.textures[stage] && state.textures[stage]->Kind() == kind ? state.textures[stage] : nullptr;
    // Runs once per texture, since the mark is then cleared. The zeros go through the work unit
    // and leave the stages' bindings alone.
    if (texture && (texture->handle & kMayHaveUnfilledLevels)) {
        for (const auto& level : texture->Surfaces()) Fill(*level);
        texture->handle &= ~kMayHaveUnfilledLevels;
    }
    const GLuint name = texture ? static_cast<GLuint>(texture->handle) : state.pixel_shader ? black_ : white_;
    // A missing cube or volume is never skipped: bound_textures_ then holds only the name of
    // white_ or black_, which doesn't tell whether an older cube is still bound to the same unit.
    if (bound_textures_[stage] == name && (texture || kind == TextureKind::Flat)) return;
    bound_textures_[stage] = name;
    Activate(stage);
    glBindTexture(texture ? TargetOf(*texture) : GL_TEXTURE_2D, name);
    // OpenGL reads black from a cube or a volume that is not there.
    if (!texture && kind != TextureKind::Flat) glBindTexture(TargetOf(kind), 0);
}

void GlSurfaces::BindSampler(int stage, const DeviceState& state) {
    const SamplerKey key = KeyOfSampler(state, stage);
    if (bound_samplers_[stage] == key) return;
    bound_samplers_[stage] = key;
    // A new key gets a 0 here, which the next line replaces. Samplers stay until the destructor.
    GLuint& sampler = samplers_[key];
    if (!sampler) sampler = MakeSampler(state, stage, max_anisotropy_);
    glBindSampler(stage, sampler);
}

void GlSurfaces::BindTarget(Surface& target, Surface* depth) {
    // Must come before drawing, which does not set `filled`: a later Fill would otherwise wipe the
    // picture with zeros.
    Fill(target);
    BindForDrawing(Framebuffer(ImageOf(target), depth && Fits(*depth, target) ? &ImageOf(*depth) : nullptr));
}

const GlImage& GlSurfaces::Resolved(Surface& surface) {
    Fill(surface);
    const GlImage& image = ImageOf(surface);
    if (surface.Desc().samples == 0) return image;
    // One texture serves all multisampled surfaces, so the result holds only until the next one is
    // resolved.
    if (resolved_.width != image.width || resolved_.height != image.height) {
        // resolved_ keeps its address when its texture is replaced, so a cached framebuffer would
        // go on pointing at the deleted one.
        ForgetFramebuffers(resolved_);
        DeleteTexture(resolved_.name);
        resolved_ = {MakeFlatTexture(image.width, image.height, Format::A8R8G8B8, nullptr), GL_TEXTURE_2D, 0,
                     image.width, image.height};
    }
    BindForDrawing(Framebuffer(resolved_, nullptr));
    // OpenGL resolves samples only between rectangles of equal size, hence the whole image and a
    // texture of the same size.
    Blit(image, {0, 0, image.width, image.height}, Filter::Point);
    return resolved_;
}

void GlSurfaces::Blit(const GlImage& from, const Rect& to, Filter filter) {
    // Bound each time, as the read binding is not mirrored and Framebuffer binds only what it has
    // just made.
    glBindFramebuffer(GL_READ_FRAMEBUFFER, Framebuffer(from, nullptr));
    glBlitFramebuffer(0, 0, from.width, from.height, to.left, to.top, to.right, to.bottom, GL_COLOR_BUFFER_BIT,
                      filter >= Filter::Linear ? GL_LINEAR : GL_NEAREST);
}

// Units from kWorkUnit on are not recorded in bound_textures_. Binding to a stage's unit here
// would make BindTexture skip a call that is needed.
void GlSurfaces::BindForWork(GLenum target, GLuint name, int unit) {
    Activate(unit);
    glBindTexture(target, name);
}

GLuint GlSurfaces::Framebuffer(const GlImage& color, const GlImage* depth) {
    // Keyed by address, so both images must stay where they are until ForgetFramebuffers. Without
    // a depth image the second half is null, which makes an entry of its own.
    GLuint& framebuffer = framebuffers_[{&color, depth}];
    if (framebuffer) return framebuffer;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    Attach(GL_COLOR_ATTACHMENT0, color);
    if (depth) Attach(GL_DEPTH_STENCIL_ATTACHMENT, *depth);
    return framebuffer;
}

void GlSurfaces::ForgetFramebuffers(const GlImage& image) {
    std::erase_if(framebuffers_, [&](const auto& entry) {
        const auto& [images, framebuffer] = entry;
        if (images.first != &image && images.second != &image) return false;
        glDeleteFramebuffers(1, &framebuffer);
        // Deleting the bound framebuffer puts OpenGL back to 0; the mirror has to follow, or a
        // reused name would look as if it were bound already.
        if (draw_framebuffer_ == framebuffer) draw_framebuffer_ = 0;
        return true;
    });
}

void GlSurfaces::BindForDrawing(GLuint framebuffer) {
    if (draw_framebuffer_ != framebuffer) glBindFramebuffer(GL_DRAW_FRAMEBUFFER, draw_framebuffer_ = framebuffer);
}

void GlSurfaces::Activate(int unit) {
    if (active_unit_ != unit) glActiveTexture(GL_TEXTURE0 + (active_unit_ = unit));
}

}  // namespace gfx
