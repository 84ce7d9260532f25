// render/models/gpm_material_reader.cpp
#include "render/drawing/effect_library.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_reading.h"

namespace {

// By the number that the file gives them.
constexpr GpmStageKind kStageKinds[] = {
    GpmStageKind::kNone,    GpmStageKind::kDiffuse1, GpmStageKind::kDiffuse2,  GpmStageKind::kNormal1,
    GpmStageKind::kNormal2, GpmStageKind::kHorizon,  GpmStageKind::kOcclusion, GpmStageKind::kSpecularControl,
};

// The numbers of GpmTextureSource, which has gaps; a plain range test would let 3 or 9 through.
constexpr uint8_t kKnownSources[] = {0, 1, 2, 4, 5, 6, 7, 8, 16, 17, 18};

GpmStage StageOf(const gpmfile::Stage& record) {
    GpmStage stage = {.is_frame = (record.flags & gpmfile::kStageIsFrame) != 0,
                      .takes_override = (record.flags & gpmfile::kStageTakesOverride) != 0,
                      .frame = record.frame};
    gpm_CopyName(stage.name, record.name);
    // The file's numbers are positions in kStageKinds, not enum values: 3 gives kNormal1, whose
    // value is 8. A stage without an image name stays kNone whatever its number.
    if (stage.name[0] != '\0' && record.kind < std::size(kStageKinds)) stage.kind = kStageKinds[record.kind];
    // An unknown source keeps the default, kImage.
    if (std::ranges::count(kKnownSources, record.source)) stage.source = GpmTextureSource{record.source};
    return stage;
}

// Lets 0 to 2 through and turns larger numbers into kNone.
GpmColorSlot SlotOf(uint8_t number) {
    return GpmColorSlot{number} <= GpmColorSlot::kSelfLum ? GpmColorSlot{number} : GpmColorSlot::kNone;
}

// Decides both how ReadAnimation takes the shared period-or-register field and whether
// ListRegisters lists the register, so the two agree.
bool FramesFollowRegister(const GpmMaterial& material) {
    return material.frame_count > 0 && material.frame_source == GpmFrameSource::kRegister;
}

void ReadAnimation(GpmReading& file, const gpmfile::Material& record, GpmMaterial& material) {
    material.texture_u = file.WithGlobalRegister(record.texture_u);
    material.texture_v = file.WithGlobalRegister(record.texture_v);
    material.scalar = file.WithGlobalRegister(record.scalar);
    for (int i = 0; i < 2; ++i) {
        material.color_controllers[i] = file.WithGlobalRegister(record.color_controllers[i]);
        material.color_controller_slots[i] = SlotOf(record.color_controller_slots[i]);
        material.constant_colors[i] = record.constant_colors[i];
        material.constant_color_slots[i] = SlotOf(record.constant_color_slots[i]);
    }

    material.frame_count = record.frame_count;
    material.frame_source = GpmFrameSource{record.frame_source};
    if (FramesFollowRegister(material)) {
        material.frame_register = file.GlobalRegister(record.frame_period_or_register);
    } else if (record.frame_period_or_register > 0) {
        // A period of 0 is passed over, which leaves the default of 1 and keeps the field from
        // being zero.
        material.frame_period_ms = record.frame_period_or_register;
    }
}

// Must follow ReadAnimation, which sets the controllers. A register read twice takes two places.
// If all six readers use registers, the scalar's and the frame's find no room, so the order of the
// calls decides which are kept.
void ListRegisters(GpmMaterial& material) {
    size_t count = 0;
    const auto add = [&](bool is_read, uint8_t number) {
        if (is_read && count < material.registers.size()) material.registers[count++] = number;
    };
    const auto add_controller = [&](const auto& c) { add(c.source >= kGpmSourceRegister, c.index); };
    add_controller(material.texture_u);
    add_controller(material.texture_v);
    add_controller(material.color_controllers[0]);
    add_controller(material.color_controllers[1]);
    add_controller(material.scalar);
    add(FramesFollowRegister(material), material.frame_register);
}

void ReadMaterial(GpmReading& file, const gpmfile::Material& record, GpmMaterial& material) {
    // Tested before the copy below, because the material's array holds kGpmMaxStages stages and
    // transform does not check its room.
    if (record.stage_count > kGpmMaxStages) return file.Fail("MTRL: %u texture stages", record.stage_count);
    gpm_CopyName(material.name, record.name);
    material.stage_count = static_cast<int>(record.stage_count);
    std::transform(record.stages, record.stages + record.stage_count, material.stages.begin(), StageOf);

    material.alpha_test = record.render_bits & gpmfile::kAlphaTest;
    material.alpha_test_inverted = record.render_bits & gpmfile::kAlphaTestInverted;
    material.two_sided = record.render_bits & gpmfile::kTwoSided;
    material.alpha_reference = record.alpha_reference;

    ReadAnimation(file, record, material);
    ListRegisters(material);

    // The index serves only to look up the flag and is not stored; effect_index is left as it was.
    // ChooseRenderPaths reads the flag later, through the strips.
    const int effect = modelgpm_FindEffect(material);
    material.needs_effects = effect != kGpmNoEffect && fx_Effects()[effect].uses_vertex_shaders;
}

}  // namespace

void modelgpm_ReadMaterials(GpmReading& file, GpmModel& model) {
    const auto table = file.OptionalTable<gpmfile::Material>(file.Root(), "MTRL");
    model.materials = gpm_AllocTable<GpmMaterial>(table.size(), "GPM Material");
    // Runs over the allocated table, so if that found no room no record is read.
    for (size_t i = 0; GpmMaterial & material : model.materials) ReadMaterial(file, table[i++], material);
}
