// tools/models/model_writer.cpp
//
// The model file as a whole, with its header, materials, points and lights.
#include <stdexcept>

#include "render/models/gpm_material.h"
#include "render/models/gpm_model.h"
#include "tools/models/file_tables.h"

namespace models {
namespace {

constexpr Argb kBlack = 0xFF000000, kFullWhite = 0xFFFFFFFF;
constexpr uint8_t kCutOutAlpha = 112;  // a little under half, or leaves thin out in the smaller mip levels
constexpr Argb kMirroredShare = 0xFF484C50;
constexpr uint8_t kSelfLumSlot = static_cast<uint8_t>(GpmColorSlot::kSelfLum);
constexpr std::string_view kSkyIntensityRegister = "UPL_INTENSITY";

std::string_view EffectName(Finish finish, bool skinned) {
    if (skinned) return finish == Finish::kRelief ? "SKIN_RELIEF_OP" : "SKIN_ST_OP";
    if (finish == Finish::kRelief) return "RELIEF_OP";
    if (finish == Finish::kPolished) return "MIRROR_OP";
    if (finish == Finish::kClear) return "FF_ST_AB";
    if (finish == Finish::kSelfLit || !SwitchOf(finish).empty()) return "FF_ST_OP_LUM";
    return finish == Finish::kSkyGlow ? "FF_ST_AD_LUM" : "FF_ST_OP";
}

// The same picture serves for all: its alpha is the relief, and says what shines.
void AddRelief(gpmfile::Material& material) {
    material.stages[1] = material.stages[2] = material.stages[0];
    material.stages[1].kind = gpmfile::kStageNormals;
    material.stages[1].source = static_cast<uint8_t>(GpmTextureSource::kNormalsFromAlpha);
    material.stages[2].kind = gpmfile::kStageSpecularControl;
    material.stage_count = 3;
}

void GlowBy(std::string_view register_name, gpmfile::Material& material, SharedTables& shared) {
    material.color_controllers[0] = {kGpmSourceRegister, shared.RegisterOf(register_name), 0, kBlack, kFullWhite};
    material.color_controller_slots[0] = kSelfLumSlot;
}

gpmfile::Material MaterialRecord(const Paint& paint, bool skinned, SharedTables& shared) {
    gpmfile::Material material = {.stage_count = 1};
    SetName(material.name, EffectName(paint.finish, skinned));
    SetName(material.stages[0].name, paint.texture);
    material.stages[0].kind = gpmfile::kStageDiffuse;

    switch (paint.finish) {
        case Finish::kLit:
        case Finish::kClear: break;
        case Finish::kFace: material.stages[0].flags = gpmfile::kStageTakesOverride; break;
        case Finish::kCutOut:
            material.render_bits = gpmfile::kAlphaTest | gpmfile::kTwoSided;
            material.alpha_reference = kCutOutAlpha;
            break;
        case Finish::kSelfLit:
            material.constant_colors[0] = kFullWhite;
            material.constant_color_slots[0] = kSelfLumSlot;
            break;
        case Finish::kStreetLamp:
        case Finish::kRoomLamp: GlowBy(SwitchOf(paint.finish), material, shared); break;
        case Finish::kSkyGlow:
            material.render_bits = gpmfile::kTwoSided;
            GlowBy(kSkyIntensityRegister, material, shared);
            break;
        case Finish::kRelief: AddRelief(material); break;
        case Finish::kPolished:
            material.constant_colors[0] = kMirroredShare;
            material.constant_color_slots[0] = static_cast<uint8_t>(GpmColorSlot::kReflect);
            break;
    }
    return material;
}

Bytes HeaderChunk(const ModelPlan& plan) {
    gpmfile::Header header = {.kind = plan.skinned ? gpmfile::kSkinned : gpmfile::kSegmented,
                              .level_count = static_cast<uint32_t>(plan.levels.size())};
    SetName(header.name, plan.name);
    for (const Level& level : plan.levels) header.radius = std::max(header.radius, ToFix(level.Whole().Reach({})));
    return RecordChunk("GHDR", header);
}

Bytes PointChunk(const ModelPlan& plan) {
    std::vector<gpmfile::Userpoint> records;
    for (const Point& point : plan.points) {
        records.push_back({ToFix(point.position), ToFix(Unit(point.direction)), point.part});
        SetName(records.back().name, point.name);
    }
    return TableChunk("USRP", records);
}

GpmColorController LampColor(const Lamp& lamp, SharedTables& shared) {
    if (lamp.switched_by.empty()) return {kGpmSourceConstant, 0, 0, lamp.color, lamp.color};
    return {kGpmSourceRegister, shared.RegisterOf(lamp.switched_by), 0, kBlack, lamp.color};
}

Bytes LightChunk(const ModelPlan& plan, SharedTables& shared) {
    std::vector<gpmfile::Light> records;
    for (const Lamp& lamp : plan.lamps) {
        records.push_back({.start = {.position = ToFix(lamp.position),
                                     .radius = lamp.radius,
                                     .color = LampColor(lamp, shared),
                                     .flags = lamp.corona ? uint8_t{0} : kGpmLightNoCorona,
                                     .sub_object = static_cast<uint8_t>(lamp.part)},
                           .direction = {0, 0, -kFixOne},
                           .matrix = kMat4Identity});
    }
    return TableChunk("LGHT", records);
}

}  // namespace

void SetName(std::span<char> field, std::string_view name) {
    if (name.size() >= field.size()) throw std::runtime_error("too long a name for a model file: " + std::string(name));
    name.copy(field.data(), name.size());
}

uint32_t SharedTables::MaterialOf(const Paint& paint) {
    for (uint32_t i = 0; i < materials.size(); ++i) {
        if (materials[i].SharesMaterialWith(paint)) return i;
    }
    materials.push_back(paint);
    return static_cast<uint32_t>(materials.size()) - 1;
}

uint8_t SharedTables::RegisterOf(std::string_view name) {
    gpmfile::Register record = {};
    SetName(record.name, name);
    return static_cast<uint8_t>(Intern(registers, record));
}

Bytes WriteModel(const ModelPlan& plan) {
    SharedTables shared;
    std::vector<Bytes> levels;
    for (const Level& level : plan.levels) levels.push_back(LevelChunk(plan, level, shared));
    std::vector<gpmfile::Material> materials;
    for (const Paint& paint : shared.materials) materials.push_back(MaterialRecord(paint, plan.skinned, shared));

    const Bytes lights = LightChunk(plan, shared);

    std::vector<Bytes> chunks = {HeaderChunk(plan), TableChunk("MTRL", materials)};
    if (!plan.points.empty()) chunks.push_back(PointChunk(plan));
    if (!shared.registers.empty()) chunks.push_back(TableChunk("CTRL", shared.registers));
    chunks.insert(chunks.end(), {ListChunk("RDTA", levels), HullChunk(plan), OccluderChunk(plan), lights});
    return EncodeChunkFile(gpmfile::kMagic, gpmfile::kOldestVersion, chunks);
}

}  // namespace models
