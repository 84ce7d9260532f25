// render/models/controllers.cpp
#include "render/models/controllers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "render/models/control_drivers.h"
#include "render/models/waveforms.h"

namespace {

// Turns a controller's source, index and rate into the value it has at the moment. Sources below
// 16 are inactive and give a fixed default; active ones mostly blend start into end by a progress
// taken from a waveform or a control register. Colours and plain values read the shared clock
// themselves, while a texture matrix uses the time its caller passes and finds one linear rule for
// each coordinate.
constexpr uint8_t kFirstActiveSource = 16;
constexpr uint8_t kSecondColorRegisterSource = kGpmSourceRegister + 1;
constexpr float kPeriod = 65536;  // of a phase
constexpr float kFullTurn = 2 * std::numbers::pi_v<float>;

// Sources of texture controllers. From kFirstShapedSource on, each sixteen waveforms drive one kind of motion, and from
// kGpmSourceRegister on each single source does.
constexpr uint8_t kScrollForward = 16, kScrollBack = 17, kSpinForward = 32, kSpinBack = 33, kFirstShapedSource = 48;
enum class TextureMotion { kPlace, kSlide, kShear, kStretch, kTurn };

// Rate times time counts in 1/65536 of a cycle, and each step of the index shifts it by 1/256
// cycle. Rate 256 at time 128, half a second, gives 32768: half a cycle.
uint32_t Phase(uint8_t index, uint16_t rate, uint32_t time) { return (rate * time + index * 256u) & 0xFFFF; }

float Wave(uint8_t source, uint32_t phase) { return wave_Lookup(source, wave_SharedTables(), phase); }
float RegisterFraction(uint8_t index) { return static_cast<float>(ControlRegisters[index].value) / kFixOne; }

// How far an active controller has got from its start (0) to its end (1).
float Progress(uint8_t source, uint8_t index, uint16_t rate) {
    if (source == kGpmSourceConstant) return 0;
    if (source == kGpmSourceRegister) return RegisterFraction(index);
    return Wave(source, Phase(index, rate, modelgpm_ControllerTime())) / kFixOne;
}

float Between(int start, int end, float progress) { return start + (end - start) * progress; }

float CurrentValue(const GpmController& controller) {
    return Between(controller.start, controller.end, Progress(controller.source, controller.index, controller.rate));
}

// One animated coordinate: own x itself + other x the other coordinate + offset.
struct CoordinateRule {
    float own = 0, other = 0, offset = 0;
};

// `sense` is 1 for u and -1 for v.
CoordinateRule TurnAboutCentre(float radians, float sense) {
    const float cosine = std::cos(radians), sine = sense * std::sin(radians);
    // The offset keeps (0.5, 0.5) in place. With opposite senses, a quarter turn takes u to v and
    // v to 1 - u; equal senses would not give a rotation.
    return {cosine, sine, 0.5f - (cosine + sine) / 2};
}

CoordinateRule RuleOf(TextureMotion motion, float value, float sense) {
    switch (motion) {
        case TextureMotion::kPlace: return {.offset = value};
        case TextureMotion::kSlide: return {.own = 1, .offset = value};
        case TextureMotion::kShear: return {.own = 1, .other = value};
        case TextureMotion::kStretch: return {.own = value};
        case TextureMotion::kTurn: return TurnAboutCentre(value * kFullTurn, sense);
    }
    return {};
}

CoordinateRule RuleOf(const GpmController& controller, uint32_t time, float sense) {
    const uint8_t source = controller.source;
    const uint32_t phase = Phase(controller.index, controller.rate, time);
    if (source < kFirstActiveSource) return {.own = 1};
    if (source == kScrollForward) return {.own = 1, .offset = phase / kPeriod};
    if (source == kScrollBack) return {.own = 1, .offset = -(phase / kPeriod)};
    if (source == kSpinForward) return TurnAboutCentre(phase / kPeriod * kFullTurn, sense);
    if (source == kSpinBack) return TurnAboutCentre(phase / kPeriod * kFullTurn, -sense);
    // Unused sources make the coordinate 0 everywhere. Source 112 is caught here because the
    // division below would make it a turn.
    if (source < kFirstShapedSource || source == kGpmSourceRegister - 1) return {};

    const bool by_register = source >= kGpmSourceRegister;
    // Source 70 gives (70 - 48) / 16 = 1, a slide by waveform; source 116 gives 3, a stretch by
    // register. From 118 on the number lies past kTurn, and RuleOf answers with zeros.
    const int motion = by_register ? source - kGpmSourceRegister : (source - kFirstShapedSource) / 16;
    const float progress = by_register ? RegisterFraction(controller.index) : Wave(source, phase) / 65535;
    return RuleOf(TextureMotion{motion}, Between(controller.start, controller.end, progress) / kGpmUnit, sense);
}

}  // namespace

Vec4 modelgpm_EvalColorCtrl(const GpmColorController& controller) {
    if (controller.source < kFirstActiveSource) return {};
    // Progress knows a single register source, so the second is mapped to it; otherwise it would
    // be looked up as a waveform.
    const uint8_t source = controller.source == kSecondColorRegisterSource ? kGpmSourceRegister : controller.source;
    const float progress = Progress(source, controller.index, controller.rate);
    const auto channel = [&](int shift) {
        // Channels are blended one by one, since blending the packed word would carry between
        // them. From 0x00 to 0x80, halfway is 64 / 255, about 0.25.
        return Between(controller.start >> shift & 0xFF, controller.end >> shift & 0xFF, progress) / 255;
    };
    return {channel(16), channel(8), channel(0), 0};
}

Argb modelgpm_GetControllerRGB(const GpmColorController& controller) {
    const Vec4 color = modelgpm_EvalColorCtrl(controller);
    return color_FromFloatRGB(color.x, color.y, color.z);
}

float modelgpm_EvalScalarCtrl(const GpmController& controller) {
    return controller.source < kFirstActiveSource ? 1 : CurrentValue(controller) / 255;
}

float modelgpm_EvalValueCtrl(const GpmController& controller) {
    // A start value of 256, the unit scale, comes out as 65536, which is 1 in 16.16.
    return controller.source < kFirstActiveSource ? 0 : CurrentValue(controller) * 256;
}

Mat4 modelgpm_CalcTexMatrix(const GpmController& u, uint32_t time, const GpmController& v) {
    const CoordinateRule new_u = RuleOf(u, time, 1), new_v = RuleOf(v, time, -1);
    // Laid out for a row vector: each column holds one new coordinate, so the offsets stand in the
    // third row and are multiplied by the 1 of (u, v, 1).
    return {{{new_u.own, new_v.other, 0, 0},
             {new_u.other, new_v.own, 0, 0},
             {new_u.offset, new_v.offset, 1, 0},
             {0, 0, 0, 1}}};
}

Argb color_FromFloatRGB(float red, float green, float blue) {
    // The test also turns NaN into 0. The product is cut off, not rounded: 0.5 gives 127.
    const auto byte = [](float channel) { return channel > 0 ? static_cast<Argb>(std::min(channel, 1.0f) * 255) : 0; };
    return byte(red) << 16 | byte(green) << 8 | byte(blue);
}
