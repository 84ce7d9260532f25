// terrain/sky/sky_dome.cpp
//
// The dome has two forms. The plain one is two cloud pictures in the cloud colour. The advanced one is a gradient that
// brightens towards the sun, then the discs, then clouds that the main light shines through.
#include "core/error_log.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "picture/scene/player_view.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/model_textures.h"
#include "render/view.h"
#include "terrain/ring_mesh.h"
#include "terrain/shader_texts.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/local_player.h"

namespace {

struct DomeVertex {
    Vec3 position, normal;
    float u0, v0, u1, v1;
};
static_assert(sizeof(DomeVertex) == 40);

// A cap of this sphere, cut off at this rim and stretched to the sky's height.
constexpr float kSphereRadius = 3072, kRimRadius = 1024;
constexpr int kRings = 21;

RingMesh g_dome(kRings, gfx::kVertexXyz | gfx::kVertexNormal | gfx::VertexSets(2), sizeof(DomeVertex));

struct SkyDome {
    GTex2D *first_clouds = nullptr, *second_clouds = nullptr;
    GMaterial *sky_material = nullptr, *cloud_material = nullptr;
    gfx::Ref<gfx::Shader> gradient_shader, cloud_shader;
};
SkyDome g_sky;

// The two pictures' product, squared in alpha, says how thick the cloud is. Thick parts take the vertices' diffuse
// colour and thin ones their specular.
constexpr GStageSetup kLitClouds = {
    .stage_count = 3,
    .blend = BlendWith(gfx::Blend::SrcAlpha, gfx::Blend::InvSrcAlpha),
    .stages = {{.alpha = Combine(gfx::TexOp::SelectArg2, gfx::kArgDiffuse, gfx::kArgTexture),
                .color = Combine(gfx::TexOp::SelectArg2, gfx::kArgDiffuse, gfx::kArgTexture)},
               {.alpha = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgCurrent),
                .color = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgCurrent)},
               {.alpha = Combine(gfx::TexOp::Modulate2x, gfx::kArgCurrent, gfx::kArgCurrent),
                .color = CombineLerp(gfx::kArgCurrent, gfx::kArgDiffuse, gfx::kArgSpecular)}},
};

// The vertex shaders' registers, from 0 on.
struct DomeConstants {
    Mat4 world_view_projection, world;  // transposed
    Vec4 eye;
    Vec4 fog;  // the distance at which it is complete, 0, 1, 0
    Vec4 numbers;
    Vec4 sky_base, sky_bright_less_base;
    Vec4 light_direction;
    Vec4 light_in_view;
    Vec4 sky_highlight;
    Mat4 first_scroll, second_scroll;
    Vec4 cloud_base, cloud_highlight_less_base, cloud_edge, cloud_highlight;
};
constexpr int kDomeRegisters = 28;
static_assert(sizeof(DomeConstants) == kDomeRegisters * sizeof(Vec4));

DomeVertex VertexOnRing(int ring, float sine, float cosine) {
    const auto sphere_height = [](float out) { return std::sqrt(kSphereRadius * kSphereRadius - out * out); };
    const float stretch = math_FixToFloat(EnvDef.sky_height.current) / (kSphereRadius - sphere_height(kRimRadius));
    const float out = static_cast<float>(ring) * (kRimRadius / (kRings - 1));
    const Vec3 p = {sine * out, (sphere_height(out) - sphere_height(kRimRadius)) * stretch, cosine * out};
    const Vec3 normal = stretch == 0 ? Vec3{0, 1, 0} : vec_Normalize({p.x, p.y / (stretch * stretch), p.z});

    constexpr float kFirstScale = 0.003125f, kSecondScale = 0.00146484375f;
    return {p, normal, p.x * kFirstScale, p.z * kFirstScale, p.x * kSecondScale, p.z * kSecondScale};
}

// The clouds pass over a moving camera at a twelfth of its speed, on purpose. The sums wrap after a whole number of
// pictures.
Mat4 CloudScroll(int layer) {
    const float per_unit = layer == 0 ? 0x1p-28f : 0x1p-29f;
    Mat4 scroll = kMat4Identity;
    scroll.m[2][0] =
        static_cast<float>(static_cast<uint32_t>(SceneCamera.position.y + EnvDef.cloud_offsets[2 * layer + 1])) *
        -per_unit;
    scroll.m[2][1] =
        static_cast<float>(static_cast<uint32_t>(SceneCamera.position.x + EnvDef.cloud_offsets[2 * layer])) * per_unit;
    return scroll;
}

Vec4 Less(Vec4 a, Vec4 b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }

Vec4 WithOne(Vec3 v) { return {v.x, v.y, v.z, 1}; }

DomeConstants ConstantsFor(const Mat4& world, bool monochrome) {
    const auto sky = [=](const EnvColor& color) {
        return monochrome ? Vec4{1, 1, 1, 1} : sky_ColorToFloat4(color.output);
    };
    const auto cloud = [=](const EnvColor& color) {
        return monochrome ? Vec4{0.9f, 0.9f, 0.9f, 1} : sky_ColorToFloat4(color.output);
    };
    return {
        .world_view_projection = math_Mat4TransposeF(math_Mat4MulF(world, RenderContext.view_projection)),
        .world = math_Mat4TransposeF(world),
        .eye = WithOne(math_VecToD3D(SceneCamera.position)),
        .fog = {0.9f * math_FixToFloat(EnvDef.fog_distance.current), 0, 1, 0},
        .numbers = {0, 0.5f, 1, 0.25f},
        .sky_base = sky(EnvDef.sky_base),
        .sky_bright_less_base = Less(sky(EnvDef.sky_bright), sky(EnvDef.sky_base)),
        .sky_highlight = sky(EnvDef.sky_highlight),
        .first_scroll = TexTransforms[kMatrixA],
        .second_scroll = TexTransforms[kMatrixB],
        .cloud_base = cloud(EnvDef.cloud_base),
        .cloud_highlight_less_base = Less(cloud(EnvDef.cloud_highlight), cloud(EnvDef.cloud_base)),
        .cloud_edge = cloud(EnvDef.cloud_edge),
        .cloud_highlight = cloud(EnvDef.cloud_highlight),
    };
}

void DrawShadedPass(const GMaterial* material, gfx::Shader* shader, uint32_t flags, DomeConstants constants,
                    Vec3 light) {
    // Not divided by w: behind the camera that would put a second highlight opposite the light.
    light = vec_Normalize(light);
    const Vec3 far_point = math_VecToD3D(SceneCamera.position) + light * 2000;
    constants.light_direction = WithOne(light);
    constants.light_in_view = WithOne(vec_Normalize(mtx_TransformPoint(RenderContext.view_projection, far_point)));

    gfx::Device& device = *GLib::GetDevice();
    GLib::SelectMaterial(material, flags);
    GLib::SetFogMode(kFogNoRange);
    device.SetVertexConstants(0, reinterpret_cast<const float*>(&constants), kDomeRegisters);
    device.SetVertexShader(shader);
    g_dome.Draw();
    device.SetVertexShader(nullptr);
    GLib::SetFogMode(kFogNear);
}

void DrawAdvanced(const Mat4& world, uint32_t flags, bool monochrome) {
    const DomeConstants constants = ConstantsFor(world, monochrome);
    DrawShadedPass(g_sky.sky_material, g_sky.gradient_shader.get(), flags, constants, env_SunDirectionF());
    sky_DrawSunMoon(false);
    if (g_sky.cloud_material)
        DrawShadedPass(g_sky.cloud_material, g_sky.cloud_shader.get(), flags, constants, env_LightDirection());
}

void DrawPlain(uint32_t flags) {
    gfx::Device& device = *GLib::GetDevice();
    device.SetMaterial({.diffuse = {0, 0, 0, 1}, .ambient = gfx::ToColorF(EnvDef.cloud.output)});
    device.SetRenderState(gfx::RS::Ambient, 0xFFFFFF);
    GLib::SelectMaterial(g_sky.sky_material, flags);
    GLib::SetFogMode(kFogNear);
    g_dome.Draw();
    sky_DrawSunMoon(false);
}

GTex2D* LoadClouds(const char* picture) {
    GTex2D* clouds = mdltex_LoadVariant(picture, picture, 0, kTexNoEffect);
    if (!clouds && *picture) sys_ReportError("clouds \"%s\" cannot be read", picture);
    return clouds;
}

void CreatePlainMaterial() {
    if (!g_sky.first_clouds) return;
    constexpr uint32_t kFlags = kMatTinted | kMatFog;
    g_sky.sky_material = g_sky.second_clouds
                             ? GLib::CreateMaterial2(g_sky.first_clouds, g_sky.second_clouds, kFlags, kSecondMultiply)
                             : GLib::CreateMaterialStaged(g_sky.first_clouds, kFlags);
    g_sky.sky_material->SetLighting(true);
    g_sky.sky_material->SetStageModes(0, GTexGen::OwnSet2D, kMatrixA);
    g_sky.sky_material->SetStageModes(1, GTexGen::OwnSet2D, kMatrixB);
}

void CreateAdvancedMaterials(gfx::Device& device) {
    g_sky.sky_material = GLib::CreateMaterialStaged(nullptr, kMatColorDiffuse | kMatFog);
    g_sky.sky_material->SetLightingPacked(nullptr);
    // Without a picture the clouds would be one solid sheet.
    if (g_sky.first_clouds)
        g_sky.cloud_material = GLib::CreateCustomMaterial(g_sky.first_clouds, g_sky.second_clouds, kLitClouds, kMatFog);
    g_sky.gradient_shader = device.CreateShader(kSkyVertexShader1);
    g_sky.cloud_shader = device.CreateShader(kSkyVertexShader2);
}

}  // namespace

void sky_Draw(SkyPass pass) {
    if (!g_sky.sky_material) return;
    const FixVec3 eye = SceneCamera.position;
    const Mat4 world = mat4_Translation(math_VecToD3D({eye.x, eye.y, eye.z / 2}));  // climbing brings the clouds nearer
    render_SetWorldMatrix(world);
    TexTransforms[kMatrixA] = CloudScroll(0);
    TexTransforms[kMatrixB] = CloudScroll(1);

    const uint32_t flags = pass.depth_test ? kMatNoDepthWrite : kMatNoDepth;
    if (g_sky.gradient_shader) {
        DrawAdvanced(world, flags, pass.monochrome);
    } else {
        DrawPlain(flags);
    }
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid));
}

void sky_DrawFromFrame(SkyPass pass) {
    GLib::SetFogColor(pass.monochrome ? kHeatSightFog : EnvDef.sky_fog.output);
    sky_Draw(pass);
    GLib::SetFogColor(EnvDef.fog.output);
    render_DefaultStates();
}

Vec4 sky_ColorToFloat4(Argb color) {
    const gfx::ColorF half = gfx::ToColorF(color);
    const Vec3 rgb = Vec3{half.r, half.g, half.b} * 2;
    if (!SceneView.night_vision) return WithOne(rgb);
    return WithOne((rgb * kNvgLightShare + Vec3{kNvgGlow, kNvgGlow, kNvgGlow}) * player_NvgStrength());
}

void sky_CreateDomeBuffers() {
    g_dome.Create();
    sky_BuildDome();
}

void sky_BuildDome() { g_dome.Fill(VertexOnRing); }

void sky_ReleaseDomeBuffers() { g_dome.Release(); }

void sky_CreateShaders() {
    sky_Release();
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    g_sky.first_clouds = LoadClouds(EnvDef.sky_map1);
    g_sky.second_clouds = LoadClouds(EnvDef.sky_map2);
    if (EnvDef.advanced_clouds) {
        CreateAdvancedMaterials(*device);
    } else {
        CreatePlainMaterial();
    }
}

void sky_Release() {
    for (GMaterial* material : {g_sky.cloud_material, g_sky.sky_material}) GLib::FreeMaterial(material);
    for (GTex2D* texture : {g_sky.first_clouds, g_sky.second_clouds}) GLib::FreeTexture(texture);
    g_sky = {};
}
