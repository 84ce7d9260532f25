// platform/gfx/opengl/gl_backend.cpp
#include "platform/gfx/opengl/gl_backend.h"

#include <thread>
#include <utility>

#include "platform/gfx/frame_pacer.h"
#include "platform/gfx/opengl/gl_context.h"
#include "platform/gfx/opengl/gl_pipeline.h"
#include "platform/gfx/opengl/gl_surfaces.h"
#include "platform/gfx/opengl/gl_uniforms.h"

namespace gfx {
namespace {

// One triangle over the whole viewport, with the picture's first row at the top of the window.
constexpr char kGammaVertexText[] = R"(#version 330 core
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    place = vec2(corner.x, 1.0 - corner.y);
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}
)";

constexpr char kGammaFragmentText[] = R"(#version 330 core
uniform sampler2D u_picture, u_ramp;
in vec2 place;
out vec4 result;
float Ramp(float level) { return texelFetch(u_ramp, ivec2(level * 255.0 + 0.5, 0), 0).r; }
void main() {
    vec3 color = texture(u_picture, place).rgb;
    result = vec4(Ramp(color.r), Ramp(color.g), Ramp(color.b), 1.0);
}
)";

constexpr std::array<uint16_t, 256> kEvenRamp = [] {
    std::array<uint16_t, 256> ramp;
    for (size_t level = 0; level < ramp.size(); ++level) ramp[level] = level * 257;
    return ramp;
}();

// A driver may wait with drawing until it is told to, or the frame is complete. Told in between, the software OpenGL's
// cores draw while the rest of the frame is still being handed over: a quarter less time for a view of the island.
constexpr int kPrimitivesBetweenFlushes = 20'000;

// Between its uses a query's handle is this; after Issue, the fence.
constexpr uintptr_t kNoFence = 1;

// Of what is drawn into now.
bool HasSamples() {
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    return samples > 0;
}

class GlBackend final : public Backend {
public:
    GlBackend(std::shared_ptr<GlContext> context, const AdapterProfile& profile);
    ~GlBackend() override;

    bool Create(Resource& resource) override;
    void Destroy(Resource& resource) override;

    void UploadBuffer(Buffer& buffer, size_t begin, size_t end, Overwrites overwrites) override {
        if (overwrites != Overwrites::Nothing) FinishDraws();
        geometry_.Upload(buffer, begin, end, overwrites == Overwrites::Everything);
    }
    void ReadPixels(Surface& surface, std::span<uint8_t> pixels) override;
    void WritePixels(Surface& surface, std::span<const uint8_t> pixels) override {
        FinishDraws();
        surfaces_.WritePixels(surface, pixels);
    }
    void Stretch(Surface& from, Surface& to, Filter filter) override;

    void IssueQuery(EventQuery& query) override;
    bool IsQueryDone(EventQuery& query) override;
    void BeginSightQuery(SightQuery& query) override {
        FinishDraws();
        glBeginQuery(GL_ANY_SAMPLES_PASSED, static_cast<GLuint>(query.handle));
    }
    void EndSightQuery() override {
        FinishDraws();
        glEndQuery(GL_ANY_SAMPLES_PASSED);
    }
    std::optional<bool> WasSeen(SightQuery& query) override;

    void Clear(const DeviceState& state, const Rect& area, uint32_t flags, Argb color, float z,
               uint32_t stencil) override;
    void Draw(const DeviceState& state, uint32_t changed, const DrawCall& call, DeviceStats& stats) override;

    void Present(Surface& picture, const PresentParams& params) override;
    void SetGammaRamp(std::span<const uint16_t, 256> ramp) override;

    void LinkPrograms(std::string_view list, DeviceStats& stats) override {
        FinishDraws();
        programs_.LinkList(list, stats);
    }
    void OnShaderCreated(const Shader& shader, DeviceStats& stats) override {
        FinishDraws();
        programs_.AddShader(shader.Code(), stats);
    }

private:
    bool Joins(const DeviceState& state, uint32_t changed, const DrawCall& call) const;
    bool SamplesOther(const DeviceState& state) const;
    void FinishDraws();
    void ApplyChanges(const DeviceState& state, uint32_t changed, DeviceStats& stats);
    void BeginCopy();
    void DrawThroughRamp(const GlImage& picture, const Rect& area);
    static void DeleteFence(Resource& query);

    std::shared_ptr<GlContext> context_;  // first: the others need it to the last
    GlSurfaces surfaces_;
    GlGeometry geometry_;
    GlPrograms programs_;
    GlUniforms uniforms_;
    GlPipeline pipeline_;
    FramePacer pacer_;

    GLuint gamma_program_ = 0, gamma_ramp_ = 0;
    // It has them where the driver was told to smooth the edges of all programs. Such a window takes no copy of another
    // size, on some drivers none at all, so the picture is always drawn into it.
    const bool window_has_samples_ = HasSamples();
    bool uses_ramp_ = false;  // or else the picture is copied, which the software OpenGL does in half the time

    // Those of the last draw.
    const VertexLayout* layout_ = nullptr;
    VertexPath path_ = VertexPath::World;
    GlProgram* program_ = nullptr;
    uint8_t sampled_stages_ = 0;
    std::array<TextureKind, kStageCount> sampled_kinds_ = {};
    std::array<const Texture*, kStageCount> sampled_textures_ = {};
    uint32_t disturbed_ = kChangedAll;  // groups that clears and copies have changed behind the device's back

    int waiting_primitives_ = 0;  // handed over since the driver was last told to begin
};

GlBackend::GlBackend(std::shared_ptr<GlContext> context, const AdapterProfile& profile)
    : Backend(profile), context_(std::move(context)), surfaces_(profile.caps.max_anisotropy) {
    context_->serves_a_device = true;
    glDisable(GL_DITHER);
    if (window_has_samples_) SetGammaRamp(kEvenRamp);
}

GlBackend::~GlBackend() {
    glDeleteProgram(gamma_program_);
    glDeleteTextures(1, &gamma_ramp_);
    context_->serves_a_device = false;
}

bool GlBackend::Create(Resource& resource) {
    FinishDraws();
    switch (resource.GetType()) {
        case Resource::Type::Texture: return surfaces_.Create(static_cast<Texture&>(resource));
        case Resource::Type::Surface: return surfaces_.Create(static_cast<Surface&>(resource));
        case Resource::Type::Buffer: geometry_.Create(static_cast<Buffer&>(resource)); break;
        case Resource::Type::Declaration: geometry_.Create(static_cast<VertexDeclaration&>(resource)); break;
        case Resource::Type::Query: resource.handle = kNoFence; break;
        case Resource::Type::SightQuery: {
            GLuint name;
            glGenQueries(1, &name);
            resource.handle = name;
            break;
        }
        case Resource::Type::Shader: break;
    }
    return true;
}

void GlBackend::Destroy(Resource& resource) {
    FinishDraws();
    switch (resource.GetType()) {
        case Resource::Type::Texture: return surfaces_.Destroy(static_cast<Texture&>(resource));
        case Resource::Type::Surface: return surfaces_.Destroy(static_cast<Surface&>(resource));
        case Resource::Type::Buffer: return geometry_.Destroy(static_cast<Buffer&>(resource));
        case Resource::Type::Query: return DeleteFence(resource);
        case Resource::Type::SightQuery: {
            const auto name = static_cast<GLuint>(resource.handle);
            return glDeleteQueries(1, &name);
        }
        case Resource::Type::Declaration:
        case Resource::Type::Shader: break;
    }
}

void GlBackend::BeginCopy() {
    pipeline_.PassEverything();
    disturbed_ |= GlPipeline::kDisturbed | kChangedTarget;
}

void GlBackend::ReadPixels(Surface& surface, std::span<uint8_t> pixels) {
    FinishDraws();
    if (surface.Desc().samples > 0) BeginCopy();
    surfaces_.ReadPixels(surface, pixels);
}

void GlBackend::Stretch(Surface& from, Surface& to, Filter filter) {
    FinishDraws();
    BeginCopy();
    const GlImage& picture = surfaces_.Resolved(from);
    surfaces_.BindTarget(to, nullptr);
    surfaces_.Blit(picture, {0, 0, to.Width(), to.Height()}, filter);
    if (from.Desc().format == Format::X8R8G8B8 && to.Desc().format != Format::X8R8G8B8) pipeline_.MakeOpaque();
}

void GlBackend::DeleteFence(Resource& query) {
    if (query.handle != kNoFence) glDeleteSync(reinterpret_cast<GLsync>(std::exchange(query.handle, kNoFence)));
}

void GlBackend::IssueQuery(EventQuery& query) {
    FinishDraws();
    DeleteFence(query);
    if (const GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0))
        query.handle = reinterpret_cast<uintptr_t>(fence);
}

bool GlBackend::IsQueryDone(EventQuery& query) {
    constexpr GLuint64 kPatience = 1'000'000;  // nanoseconds
    return query.handle == kNoFence || glClientWaitSync(reinterpret_cast<GLsync>(query.handle),
                                                        GL_SYNC_FLUSH_COMMANDS_BIT, kPatience) != GL_TIMEOUT_EXPIRED;
}

std::optional<bool> GlBackend::WasSeen(SightQuery& query) {
    const auto name = static_cast<GLuint>(query.handle);
    GLuint is_known = GL_FALSE, seen = GL_TRUE;
    glGetQueryObjectuiv(name, GL_QUERY_RESULT_AVAILABLE, &is_known);
    if (!is_known) return std::nullopt;
    glGetQueryObjectuiv(name, GL_QUERY_RESULT, &seen);
    return seen != GL_FALSE;
}

void GlBackend::Clear(const DeviceState& state, const Rect& area, uint32_t flags, Argb color, float z,
                      uint32_t stencil) {
    FinishDraws();
    surfaces_.BindTarget(*state.target, state.depth);
    pipeline_.Clear(area, flags, color, z, stencil);
    disturbed_ |= GlPipeline::kDisturbed | kChangedTarget;
}

void GlBackend::Draw(const DeviceState& state, uint32_t changed, const DrawCall& call, DeviceStats& stats) {
    waiting_primitives_ += call.prim_count;
    if (Joins(state, changed, call)) {
        --stats.draws;  // one with the draw before
        uniforms_.AddDraw(*program_, state);
        disturbed_ |= changed;  // the program still has what the first of them was sent
    } else {
        FinishDraws();
        changed |= std::exchange(disturbed_, 0);
        if (changed) ApplyChanges(state, changed, stats);
    }
    if (program_->name) geometry_.Draw(state, *layout_, call);
}

// Draws that follow one another and differ only in their triangles go to the card in one call. A program that tells
// them apart lets each have its own place in the world, or its own constants.
bool GlBackend::Joins(const DeviceState& state, uint32_t changed, const DrawCall& call) const {
    if (program_ && program_->TellsDrawsApart()) {
        if (geometry_.WaitingDraws() == kDrawsPerCall) return false;
        changed &= ~(kChangedWorld | kChangedVertexConstants);
    }
    // An effect may set a stage's texture twice for each draw, and ends with the same.
    if (changed == kChangedTextures && !SamplesOther(state)) changed = 0;
    return !changed && geometry_.CanJoin(state, *layout_, call);
}

bool GlBackend::SamplesOther(const DeviceState& state) const {
    for (int stage = 0; sampled_stages_ >> stage; ++stage)
        if (sampled_stages_ >> stage & 1 && state.textures[stage] != sampled_textures_[stage]) return true;
    return false;
}

// To be called before anything else happens in OpenGL.
void GlBackend::FinishDraws() {
    if (geometry_.WaitingDraws() > 1) uniforms_.SendFurtherDraws(*program_);
    geometry_.FinishDraws();
    if (waiting_primitives_ < kPrimitivesBetweenFlushes) return;
    waiting_primitives_ = 0;
    glFlush();
}

void GlBackend::ApplyChanges(const DeviceState& state, uint32_t changed, DeviceStats& stats) {
    if (changed & kChangedTarget) surfaces_.BindTarget(*state.target, state.depth);
    if (changed & kChangedLayout) layout_ = &geometry_.LayoutOf(state);
    pipeline_.Apply(state, changed, layout_->pre_transformed);

    const VertexPath path = PathOfState(state, layout_->pre_transformed);
    if (changed & (kChangedProgram | kChangedLayout) || path != path_) {
        path_ = path;
        const ProgramKey key = KeyOfState(state, layout_->pre_transformed);
        program_ = &programs_.Find(key, state.Get(RS::AlphaTestEnable), stats);
        programs_.Use(*program_);
        // Only the stages that a program reads are kept up to date.
        if (key.sampled_stages & ~sampled_stages_) changed |= kChangedSamplers;
        changed |= kChangedTextures;
        sampled_stages_ = key.sampled_stages;
        sampled_kinds_ = key.kinds;
    }
    for (int stage = 0; sampled_stages_ >> stage; ++stage) {
        if (!(sampled_stages_ >> stage & 1)) continue;
        if (changed & kChangedTextures) surfaces_.BindTexture(stage, sampled_kinds_[stage], state);
        sampled_textures_[stage] = state.textures[stage];
        if (changed & kChangedSamplers) surfaces_.BindSampler(stage, state);
    }

    uniforms_.NoteChanges(changed);
    if (program_->name) uniforms_.Send(*program_, state, *layout_);
}

void GlBackend::Present(Surface& picture, const PresentParams& params) {
    context_->MakeCurrent();
    FinishDraws();
    BeginCopy();
    const GlImage& image = surfaces_.Resolved(picture);
    const PlSize size = {image.width, image.height}, window = context_->WindowSize();
    const PlArea fit = pl_FitPicture(size, window);
    // The window's rows count from the bottom.
    const int top = window.height - fit.origin.y;
    const Rect area = {fit.origin.x, top - fit.size.height, fit.origin.x + fit.size.width, top};

    surfaces_.BindWindow();
    if (fit.size != window) {
        pipeline_.Clear({0, 0, window.width, window.height}, kClearTarget, 0xFF000000, 0, 0);
        pipeline_.PassEverything();
    }
    if (uses_ramp_) {
        DrawThroughRamp(image, area);
    } else {
        surfaces_.Blit(image, {area.left, area.bottom, area.right, area.top},
                       fit.size == size ? Filter::Point : Filter::Linear);
    }

    const bool paced = params.at_60_hz && params.interval > 0;
    if (paced) std::this_thread::sleep_until(pacer_.Next(FramePacer::Clock::now(), params.interval));
    context_->SwapBuffers(paced ? 1 : params.interval);
}

void GlBackend::DrawThroughRamp(const GlImage& picture, const Rect& area) {
    pipeline_.SetViewport(area);
    programs_.Use(gamma_program_);
    disturbed_ |= kChangedProgram;
    surfaces_.BindForWork(GL_TEXTURE_2D, picture.name);
    surfaces_.BindForWork(GL_TEXTURE_2D, gamma_ramp_, GlSurfaces::kSecondWorkUnit);
    geometry_.DrawBareTriangle();
}

void GlBackend::SetGammaRamp(std::span<const uint16_t, 256> ramp) {
    FinishDraws();
    // A ramp whose high bytes count up changes nothing that a window of 8 bits could show.
    uses_ramp_ = window_has_samples_;
    for (size_t level = 0; level < ramp.size(); ++level) uses_ramp_ |= size_t{ramp[level]} >> 8 != level;
    if (!uses_ramp_) return;

    if (!gamma_program_) gamma_program_ = LinkGlsl(kGammaVertexText, kGammaFragmentText, "gamma");
    uses_ramp_ = gamma_program_ != 0;
    if (!uses_ramp_) return;
    programs_.Use(gamma_program_);
    disturbed_ |= kChangedProgram;
    glUniform1i(glGetUniformLocation(gamma_program_, "u_picture"), GlSurfaces::kWorkUnit);
    glUniform1i(glGetUniformLocation(gamma_program_, "u_ramp"), GlSurfaces::kSecondWorkUnit);

    if (!gamma_ramp_) glGenTextures(1, &gamma_ramp_);
    surfaces_.BindForWork(GL_TEXTURE_2D, gamma_ramp_, GlSurfaces::kSecondWorkUnit);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_R16, ramp.size(), 1, 0, GL_RED, GL_UNSIGNED_SHORT, ramp.data());
}

}  // namespace

std::unique_ptr<Backend> MakeGlBackend(std::shared_ptr<GlContext> context, const AdapterProfile& profile) {
    if (context->serves_a_device) return nullptr;
    context->MakeCurrent();
    return std::make_unique<GlBackend>(std::move(context), profile);
}

}  // namespace gfx
