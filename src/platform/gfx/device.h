// platform/gfx/device.h
//
// The graphics device, through which the whole game draws: a pipeline of states, texture stages and
// shaders. Adapters (adapters.h) makes one, over OpenGL or over nothing.
//
// Set states, then draw. Setting is cheap: it only notes the value, and a draw sends what has changed.
// Everything is drawn into a back buffer of the device's own, which Present scales into the window.
// A state, stage or register out of range is ignored. Creation answers null when it fails.
#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>

#include "core/types.h"
#include "platform/gfx/resources.h"

namespace gfx {

struct PresentParams {
    int width = 640, height = 480;
    Format color = Format::X8R8G8B8;
    Format depth = Format::D24S8;
    int samples = 0;  // 0 without multisampling
    int quality = 0;
    bool windowed = true;   // the window itself is shaped through platform/window.h
    int interval = 0;       // 0 never waits; n waits for n refreshes of the display, or ...
    bool at_60_hz = false;  // ... for n sixtieths of a second, whatever the display's rate
};

enum class DeviceStatus { Ok, Lost, NotReset };

struct LightSlot {
    Light light;
    bool enabled = false;
};

// Everything that a draw depends on, as last set.
struct DeviceState {
    std::array<uint32_t, kRenderStateCount> render = {};
    std::array<std::array<uint32_t, kStageStateCount>, kStageCount> stages = {};
    std::array<std::array<uint32_t, kSamplerStateCount>, kStageCount> samplers = {};
    std::array<Texture*, kStageCount> textures = {};

    Mat4 world, view, projection;
    std::array<Mat4, kStageCount> texture_transforms;
    Viewport viewport;
    Material material;
    std::map<int, LightSlot> lights;
    std::vector<int> enabled_lights;  // slots, ascending

    Shader* vertex_shader = nullptr;
    Shader* pixel_shader = nullptr;
    float vertex_constants[kVertexConstantCount][4] = {};
    float pixel_constants[kPixelConstantCount][4] = {};

    uint32_t vertex_format = 0;  // counts while there is no declaration
    VertexDeclaration* declaration = nullptr;
    VertexBuffer* stream = nullptr;
    uint32_t stream_offset = 0, stream_stride = 0;
    IndexBuffer* indices = nullptr;

    Surface* target = nullptr;
    Surface* depth = nullptr;

    uint32_t Get(RS state) const { return render[static_cast<uint32_t>(state)]; }
    uint32_t Get(int stage, TS state) const { return stages[stage][static_cast<uint32_t>(state)]; }
    uint32_t Get(int stage, SS state) const { return samplers[stage][static_cast<uint32_t>(state)]; }
    float GetFloat(RS state) const { return std::bit_cast<float>(Get(state)); }
};

// Counted since the device was made.
struct DeviceStats {
    uint64_t draws = 0, primitives = 0, presents = 0;
    uint64_t refused_draws = 0;  // outside their buffers, without a layout, or on a lost device
    int programs_linked = 0;
    int programs_linked_late = 0;  // of these, by a draw: each was a hitch, and belongs into the program list
};

class CallLog;
struct DrawCall;

class Device {
public:
    explicit Device(std::unique_ptr<Backend> backend);  // of no use until its first Reset
    ~Device();

    // The frame.

    DeviceStatus TestStatus() const { return status_; }
    // New back buffer, all states back to their start values. False while the device is lost, and while
    // default-pool objects live (the status is then NotReset).
    bool Reset(const PresentParams& params);
    const PresentParams& Params() const { return params_; }

    // Marks only: draws outside a scene work, and scenes may nest. False on a device that is not Ok.
    bool BeginScene();
    bool EndScene();
    bool Present();
    // Shows a picture over the whole window, past the back buffer, which keeps its contents.
    bool PresentPicture(std::span<const Argb> pixels, int width, int height);
    void SetGammaRamp(std::span<const uint16_t, 256> ramp);  // acts when presenting, on all three channels

    // Clears the viewport, or its parts within the rectangles, whatever the write masks say.
    void Clear(uint32_t clear_flags, Argb color, float z = 1.0f, uint32_t stencil = 0,
               std::span<const Rect> rects = {});

    // States.

    const DeviceState& State() const { return state_; }

    void SetRenderState(RS state, StateValue value);
    uint32_t GetRenderState(RS state) const;
    void SetStage(int stage, TS state, StateValue value);
    void SetSampler(int stage, SS state, StateValue value);
    // A stage without a texture gives white to stage operations and opaque black to pixel shaders.
    void SetTexture(int stage, Texture* texture);

    void SetViewport(const Viewport& viewport);
    const Viewport& GetViewport() const { return state_.viewport; }
    void SetTransform(Xf which, const Mat4& matrix);
    const Mat4& GetTransform(Xf which) const;
    void SetMaterial(const Material& material);
    void SetLight(int slot, const Light& light);
    void EnableLight(int slot, bool enabled);

    // Null selects the fixed path. Constants are four floats to a register.
    void SetVertexShader(Shader* shader);
    void SetPixelShader(Shader* shader);
    void SetVertexConstants(int first_register, const float* values, int register_count);
    void SetPixelConstants(int first_register, const float* values, int register_count);

    // The layout of the vertices: the later of these two calls holds.
    void SetVertexFormat(uint32_t code);
    void SetDeclaration(VertexDeclaration* declaration);
    void SetStream(VertexBuffer* buffer, uint32_t offset, uint32_t stride);
    void SetIndices(IndexBuffer* buffer);

    // Drawing. Counts are of primitives. False, with nothing drawn, when the range leaves a buffer.

    bool Draw(Prim prim, int first_vertex, int prim_count);
    bool DrawIndexed(Prim prim, int base_vertex, int min_index, int vertex_count, int first_index, int prim_count);
    // From the caller's memory; the stream and the indices stay as they are.
    bool DrawUp(Prim prim, int prim_count, const void* vertices, uint32_t stride);
    bool DrawIndexedUp(Prim prim, int vertex_count, int prim_count, const uint16_t* indices, const void* vertices,
                       uint32_t stride);

    // Objects. A level count of 0 means all levels down to 1 x 1. New pixels are 0.

    Ref<VertexBuffer> CreateVertexBuffer(size_t bytes, uint32_t usage, Pool pool);
    Ref<IndexBuffer> CreateIndexBuffer(size_t bytes, uint32_t usage, Pool pool);
    Ref<Texture> CreateTexture(int width, int height, int levels, uint32_t usage, Format format, Pool pool);
    Ref<Texture> CreateCube(int side, int levels, uint32_t usage, Format format, Pool pool);
    Ref<Texture> CreateVolume(int width, int height, int depth, int levels, Format format, Pool pool);
    Ref<Surface> CreateColorSurface(int width, int height, Format format, int samples = 0);
    Ref<Surface> CreateDepthSurface(int width, int height, Format format, int samples = 0);
    // Assembles a text of any version up to 2.0. `error` gets the line and what is wrong with it.
    Ref<Shader> CreateShader(std::string_view text, std::string* error = nullptr);
    Ref<Shader> CreateShader(std::shared_ptr<const ShaderCode> code);
    Ref<VertexDeclaration> CreateDeclaration(std::span<const VertexElement> elements);
    Ref<EventQuery> CreateEventQuery();
    Ref<SightQuery> CreateSightQuery();

    // Targets and copies.

    // Also sets the viewport to the whole target. False for what is no render target.
    bool SetTarget(Surface* surface);
    // Null for none. It may be larger than the target; one with another sample count is not used.
    bool SetDepth(Surface* surface);
    Surface* GetTarget() const { return state_.target; }
    Surface* GetDepth() const { return state_.depth; }
    // The device's own two surfaces. The pointers hold until the next Reset.
    Surface* BackBuffer() const { return back_buffer_.get(); }
    Surface* MainDepth() const { return main_depth_.get(); }

    // Scales one whole render target, multisampled or not, into another that is not multisampled.
    bool Stretch(Surface* from, Surface* to, Filter filter);

    // Programs. Each combination of layout, stages and shaders needs one, and linking it takes milliseconds.

    // Links the programs of a list, one key to a line (data/packed/programs.txt says how it is kept up). Those that
    // need a shader which does not exist yet are linked when it is created.
    void LinkPrograms(std::string_view list);

    // Book-keeping, and handles for tests.

    const DeviceStats& Stats() const { return stats_; }
    uint32_t AvailableTextureMemory() const;  // bytes
    int LiveObjectCount() const;              // without the device's own surfaces
    size_t LiveObjectBytes() const;

    // OpenGL never loses a device. This lets the game's recovery be tried: Lost, later NotReset, then Reset.
    void ProvokeStatus(DeviceStatus status);
    // After `successes` more objects, the next `failures` cannot be created, as on a card that is full.
    void ProvokeCreationFailures(int failures, int successes = 0);
    // Every call from now on is appended to the log (call_log.h); null stops that.
    void Record(CallLog* log) { log_ = log; }

private:
    friend class Resource;
    friend class Buffer;

    void ResetStates();
    bool CreateMainSurfaces();
    bool OwnsDefaultPoolObjects() const;
    void Forget(Resource& resource);
    template <class T, class... Args>
    Ref<T> Make(Args&&... args);
    template <class T>
    void Change(T& field, const T& value, uint32_t groups);
    void RecordDraw(const DrawCall& call);
    Ref<Texture> MakeTexture(TextureKind kind, const SurfaceDesc& top, int levels, Pool pool);
    Ref<Surface> MakeSurface(const SurfaceDesc& desc, Pool pool);
    bool Submit(const DrawCall& call, bool within_buffers);

    std::unique_ptr<Backend> backend_;
    PresentParams params_;
    DeviceStatus status_ = DeviceStatus::NotReset;
    DeviceState state_;
    uint32_t changed_ = 0;  // groups of state that the back end has not seen yet
    DeviceStats stats_;
    uint32_t vertex_size_ = 0;  // of the layout that is set
    CallLog* log_ = nullptr;
    int successes_before_failure_ = 0, provoked_failures_ = 0;
    std::unordered_set<Resource*> live_;
    Ref<Surface> back_buffer_, main_depth_;
};

}  // namespace gfx
