// platform/gfx/states.h
//
// The vocabulary of the graphics device: states and their values, formats, vertex layouts, lights.
// The numbers are fixed: material records, particle definitions and effect files store them.
// Vectors are rows (v * M), the frame is left-handed, and row 0 of every picture is its top.
#pragma once

#include <bit>
#include <cstdint>
#include <type_traits>

#include "core/types.h"

namespace gfx {

using ::Argb;

inline constexpr int kStageCount = 8;
inline constexpr int kMaxActiveLights = 8;  // further enabled lights are left out, highest slots first
inline constexpr int kVertexConstantCount = 256;
inline constexpr int kPixelConstantCount = 224;

// The word that a state holds: made from one of the enums below, an integer, a bool or a float (its bits).
struct StateValue {
    template <class T>
    requires std::is_enum_v<T> || std::is_integral_v<T>
    constexpr StateValue(T value) : word(static_cast<uint32_t>(value)) {}
    constexpr StateValue(float value) : word(std::bit_cast<uint32_t>(value)) {}
    uint32_t word;
};

// Render states. Numbers below kRenderStateCount that are not named here are kept and have no effect.
enum class RS : uint32_t {
    ZEnable = 7,
    FillMode = 8,   // Fill
    ShadeMode = 9,  // no effect: colours are always interpolated
    ZWriteEnable = 14,
    AlphaTestEnable = 15,
    SrcBlend = 19,      // Blend
    DestBlend = 20,     // Blend
    CullMode = 22,      // Cull
    ZFunc = 23,         // Compare
    AlphaRef = 24,      // 0 to 255
    AlphaFunc = 25,     // Compare
    DitherEnable = 26,  // no effect
    AlphaBlendEnable = 27,
    FogEnable = 28,
    SpecularEnable = 29,
    FogColor = 34,      // Argb
    FogTableMode = 35,  // Fog; computed like vertex fog, and takes its place
    FogStart = 36,      // float
    FogEnd = 37,        // float
    FogDensity = 38,    // float
    RangeFogEnable = 48,
    StencilEnable = 52,
    StencilFail = 53,   // StencilOp
    StencilZFail = 54,  // StencilOp
    StencilPass = 55,   // StencilOp
    StencilFunc = 56,   // Compare
    StencilRef = 57,
    StencilMask = 58,
    StencilWriteMask = 59,
    TextureFactor = 60,  // Argb
    Clipping = 136,      // no effect
    Lighting = 137,
    Ambient = 139,        // Argb
    FogVertexMode = 140,  // Fog
    ColorVertex = 141,
    LocalViewer = 142,             // no effect
    NormalizeNormals = 143,        // no effect: normals are always normalised
    DiffuseMaterialSource = 145,   // ColorSource
    SpecularMaterialSource = 146,  // no effect: lights have no highlights
    AmbientMaterialSource = 147,   // ColorSource
    EmissiveMaterialSource = 148,  // ColorSource
    MultisampleAntialias = 161,    // no effect
    ColorWriteEnable = 168,        // kWrite... bits
    BlendOp = 171,                 // BlendOp
};
inline constexpr uint32_t kRenderStateCount = 210;

enum class Compare : uint32_t { Never = 1, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
enum class Blend : uint32_t {
    Zero = 1,
    One,
    SrcColor,
    InvSrcColor,
    SrcAlpha,
    InvSrcAlpha,
    DestAlpha,
    InvDestAlpha,
    DestColor,
    InvDestColor,
    SrcAlphaSat
};
enum class BlendOp : uint32_t { Add = 1, Subtract, RevSubtract, Min, Max };
enum class Cull : uint32_t { None = 1, Cw, Ccw };  // which turn, as seen on the screen, is dropped
enum class Fill : uint32_t { Wireframe = 2, Solid };
enum class Fog : uint32_t { None, Exp, Exp2, Linear };
enum class StencilOp : uint32_t { Keep = 1, Zero, Replace, IncrSat, DecrSat, Invert, Incr, Decr };
// The device's material, the vertex's diffuse or its specular colour.
enum class ColorSource : uint32_t { Material, Color1, Color2 };

inline constexpr uint32_t kWriteRed = 1, kWriteGreen = 2, kWriteBlue = 4, kWriteAlpha = 8;
inline constexpr uint32_t kWriteRgb = 7, kWriteRgba = 15;

// Texture-stage states.
enum class TS : uint32_t {
    ColorOp = 1,    // TexOp
    ColorArg1 = 2,  // kArg...
    ColorArg2 = 3,
    AlphaOp = 4,  // TexOp
    AlphaArg1 = 5,
    AlphaArg2 = 6,
    BumpEnvMat00 = 7,  // float; row 0 takes the first component of the offset
    BumpEnvMat01 = 8,
    BumpEnvMat10 = 9,
    BumpEnvMat11 = 10,
    TexCoordIndex = 11,          // a coordinate set, or one of kCoord...
    BumpEnvLScale = 22,          // float
    BumpEnvLOffset = 23,         // float
    TextureTransformFlags = 24,  // kTransform...
    ColorArg0 = 26,
    AlphaArg0 = 27,
    ResultArg = 28,  // kArgCurrent or kArgTemp
};
inline constexpr uint32_t kStageStateCount = 33;

enum class TexOp : uint32_t {
    Disable = 1,  // as a colour operation it ends the chain; as an alpha operation it hands alpha on
    SelectArg1 = 2,
    SelectArg2 = 3,
    Modulate = 4,
    Modulate2x = 5,
    Modulate4x = 6,
    Add = 7,
    AddSigned = 8,
    AddSigned2x = 9,
    Subtract = 10,
    AddSmooth = 11,
    BlendDiffuseAlpha = 12,    // from argument 2 to argument 1, by the alpha of the vertex,
    BlendTextureAlpha = 13,    // of the texture,
    BlendFactorAlpha = 14,     // of the texture factor,
    BlendTextureAlphaPM = 15,  // of the texture, whose colour is multiplied by it already,
    BlendCurrentAlpha = 16,    // of what the stages before have made
    ModulateAlphaAddColor = 18,
    ModulateColorAddAlpha = 19,
    ModulateInvAlphaAddColor = 20,
    ModulateInvColorAddAlpha = 21,
    BumpEnvMap = 22,  // the texture moves the next stage's coordinates, and the colour is handed on
    BumpEnvMapLuminance = 23,
    DotProduct3 = 24,
    MultiplyAdd = 25,  // arg0 + arg1 * arg2
    Lerp = 26,         // arg0 * arg1 + (1 - arg0) * arg2
};

// A stage argument is one source, to which one modifier may be added.
inline constexpr uint32_t kArgDiffuse = 0, kArgCurrent = 1, kArgTexture = 2, kArgFactor = 3, kArgSpecular = 4,
                          kArgTemp = 5;
inline constexpr uint32_t kArgSourceMask = 0x0F, kArgComplement = 0x10, kArgAlphaReplicate = 0x20;

inline constexpr uint32_t kCoordCameraNormal = 0x10000, kCoordCameraPosition = 0x20000,
                          kCoordCameraReflection = 0x30000;
inline constexpr uint32_t kTransformOff = 0, kTransformCount2 = 2, kTransformCount3 = 3, kTransformCount4 = 4;
inline constexpr uint32_t kTransformProjected = 0x100;  // added to a count: divide by the last coordinate

// Sampler states.
enum class SS : uint32_t {
    AddressU = 1,  // Address
    AddressV = 2,
    AddressW = 3,
    BorderColor = 4,
    MagFilter = 5,  // Filter
    MinFilter = 6,
    MipFilter = 7,
    MipLodBias = 8,   // float
    MaxMipLevel = 9,  // no effect
    MaxAnisotropy = 10,
};
inline constexpr uint32_t kSamplerStateCount = 14;

enum class Address : uint32_t { Wrap = 1, Mirror, Clamp, Border };
enum class Filter : uint32_t { None, Point, Linear, Anisotropic };

enum class Xf : uint32_t { View = 2, Projection = 3, Texture0 = 16, World = 256 };
constexpr Xf TextureXf(int stage) { return static_cast<Xf>(static_cast<int>(Xf::Texture0) + stage); }

enum class Prim : uint32_t { LineList = 2, LineStrip, TriangleList, TriangleStrip, TriangleFan };

// How many primitives so many vertices or indices make. Not positive when they are too few for one.
constexpr int PrimitiveCount(Prim prim, size_t corners) {
    const int count = static_cast<int>(corners);
    switch (prim) {
        case Prim::LineList: return count / 2;
        case Prim::LineStrip: return count - 1;
        case Prim::TriangleList: return count / 3;
        case Prim::TriangleStrip:
        case Prim::TriangleFan: return count - 2;
    }
    return 0;
}

// Only the colour formats of IsColorFormat, Dxt1, Dxt3 and Dxt5 where the card knows them, D24S8 and D24X8 can be
// created; the others have names so that files and logs can speak of them.
enum class Format : uint32_t {
    Unknown = 0,
    R8G8B8 = 20,
    A8R8G8B8 = 21,
    X8R8G8B8 = 22,  // alpha reads as 1
    R5G6B5 = 23,
    X1R5G5B5 = 24,
    A1R5G5B5 = 25,
    A4R4G4B4 = 26,
    A8 = 28,  // colour reads as 0
    X4R4G4B4 = 30,
    G16R16 = 34,
    L8 = 50,
    A8L8 = 51,
    V8U8 = 60,  // two signed numbers, for relief
    D32 = 71,
    D15S1 = 73,
    D24S8 = 75,
    D24X8 = 77,
    D24X4S4 = 79,
    D16 = 80,
    R16F = 111,
    G16R16F = 112,
    A16B16G16R16F = 113,
    R32F = 114,
    G32R32F = 115,
    A32B32G32R32F = 116,
    Dxt1 = 0x31545844,
    Dxt2 = 0x32545844,  // like the next, with its colours multiplied by alpha
    Dxt3 = 0x33545844,
    Dxt4 = 0x34545844,  // likewise
    Dxt5 = 0x35545844,
};

enum class TextureKind : uint8_t { Flat, Cube, Volume };

// Bytes of one pixel; 0 for a format that the device does not keep colours in.
constexpr int BytesPerPixel(Format format) {
    if (format == Format::A8R8G8B8 || format == Format::X8R8G8B8) return 4;
    if (format == Format::A8L8 || format == Format::V8U8) return 2;
    return format == Format::A8 || format == Format::L8 ? 1 : 0;
}
constexpr bool IsColorFormat(Format format) { return BytesPerPixel(format) != 0; }
constexpr bool IsTargetFormat(Format format) { return BytesPerPixel(format) == 4; }

// Compressed formats keep blocks of 4 x 4 pixels; a smaller side fills one all the same. 0 for the others.
inline constexpr int kBlockSide = 4;
constexpr int BytesPerBlock(Format format) {
    return format == Format::Dxt1 ? 8 : format == Format::Dxt3 || format == Format::Dxt5 ? 16 : 0;
}
constexpr bool IsCompressed(Format format) { return BytesPerBlock(format) != 0; }
constexpr size_t BytesPerRow(Format format, int width) {  // of pixels, or of blocks
    return IsCompressed(format) ? size_t(width + kBlockSide - 1) / kBlockSide * BytesPerBlock(format)
                                : size_t(width) * BytesPerPixel(format);
}
constexpr size_t BytesPerImage(Format format, int width, int height) {
    return BytesPerRow(format, width) * (IsCompressed(format) ? (height + kBlockSide - 1) / kBlockSide : height);
}

constexpr bool IsDepthFormat(Format format) { return format == Format::D24S8 || format == Format::D24X8; }

// Default-pool objects must all be gone before a reset; the others live through it. System textures are
// never sampled: they hold pixels on their way to or from the card.
enum class Pool : uint32_t { Default, Managed, System };

inline constexpr uint32_t kUsageRenderTarget = 0x1, kUsageDepthStencil = 0x2, kUsageWriteOnly = 0x8;
inline constexpr uint32_t kUsageSoftwareProcessing = 0x10, kUsageDynamic = 0x200;

// kLockDiscard gives up the whole old contents, unless kLockNoOverwrite is set too.
inline constexpr uint32_t kLockReadOnly = 0x10, kLockNoSysLock = 0x800, kLockNoOverwrite = 0x1000,
                          kLockDiscard = 0x2000;

inline constexpr uint32_t kClearTarget = 1, kClearDepth = 2, kClearStencil = 4;

// Vertex format codes. A vertex holds, in this order: position, normal, diffuse, specular, coordinate sets.
inline constexpr uint32_t kVertexXyz = 0x002;
// Pre-transformed: target pixels (centres at whole numbers), depth, 1/w.
inline constexpr uint32_t kVertexXyzRhw = 0x004;
inline constexpr uint32_t kVertexNormal = 0x010, kVertexDiffuse = 0x040, kVertexSpecular = 0x080;
constexpr uint32_t VertexSets(int count) { return static_cast<uint32_t>(count) << 8; }  // of two floats each, unless:
constexpr uint32_t VertexSetOf3(int set) { return 1u << (16 + 2 * set); }

// Color is an Argb, read as (r, g, b, a) in 0..1.
enum class DeclType : uint8_t { Float1, Float2, Float3, Float4, Color };
enum class DeclUsage : uint8_t {
    Position = 0,
    BlendWeight = 1,
    BlendIndices = 2,
    Normal = 3,
    TexCoord = 5,
    Tangent = 6,
    Binormal = 7,
    PositionT = 9,  // pre-transformed
    Color = 10,     // index 0 diffuse, 1 specular
};

struct VertexElement {
    uint16_t offset;
    DeclType type;
    DeclUsage usage;
    uint8_t usage_index = 0;
    bool operator==(const VertexElement&) const = default;
};

struct Rect {
    int left, top, right, bottom;  // right and bottom lie outside
    bool operator==(const Rect&) const = default;
};

// For pre-transformed vertices only the rectangle counts, as a clip window.
struct Viewport {
    int x = 0, y = 0, width = 0, height = 0;
    float min_z = 0, max_z = 1;
    bool operator==(const Viewport&) const = default;
};

struct ColorF {
    float r = 0, g = 0, b = 0, a = 0;
    bool operator==(const ColorF&) const = default;
};

constexpr ColorF ToColorF(Argb color) {
    const auto channel = [color](int shift) { return static_cast<float>((color >> shift) & 0xFF) / 255.0f; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

struct Material {
    ColorF diffuse, ambient, emissive;
    bool operator==(const Material&) const = default;
};

enum class LightType : uint32_t { Point = 1, Directional = 3 };

// In world space. Colours may exceed 1 or be negative: only the sum over all lights is clamped.
struct Light {
    LightType type = LightType::Directional;
    ColorF diffuse, ambient;
    float position[3] = {};
    float direction[3] = {0, 0, 1};  // the way the light travels
    float range = 0;
    float attenuation[3] = {};  // a point light is divided by [0] + [1] d + [2] d^2
    bool operator==(const Light&) const = default;
};

}  // namespace gfx
