// render/models/gpm_reader.cpp
//
// The order of the reading, and the model's small tables. Materials, levels and hulls have files of their own.
#include "render/models/gpm_reader.h"

#include "glib/device/caps.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_reading.h"

namespace {

// Reads a model file as a fixed sequence of steps that share one GpmReading, which carries the
// chunk tree, the registers and any fault. A step runs only while no fault is recorded. Later
// steps lean on earlier ones: batches point at materials, animations are checked against the
// matrices, and points and lights against the finest level. Render paths come last, when the
// strips know their materials. After a fault the model may be partly filled.
constexpr uint8_t kShortLightFlags = 0x7, kLightFlags = 0xF;

void ReadHeader(GpmReading& file, GpmModel& model) {
    const auto header = file.Single<gpmfile::Header>(file.Root(), "GHDR");
    if (header.kind != gpmfile::kSegmented && header.kind != gpmfile::kSkinned) file.Fail("GHDR: kind %u", header.kind);
    if (header.level_count < 1 || header.level_count > kGpmMaxLevels) file.Fail("GHDR: %u levels", header.level_count);
    // Leaves before anything is stored, so level_count cannot exceed the size of the arrays that
    // it indexes.
    if (!file.Ok()) return;

    gpm_CopyName(model.name, header.name);
    model.kind = header.kind == gpmfile::kSkinned ? GpmModelKind::kSkinned : GpmModelKind::kSegmented;
    model.level_count = static_cast<int>(header.level_count);
    model.radius = header.radius;
}

void ReadRegisters(GpmReading& file, GpmModel& model) {
    const auto table = file.OptionalTable<gpmfile::Register>(file.Root(), "CTRL");
    model.registers = gpm_AllocTable<GpmCtrlReg>(table.size(), "GPM CtrlReg");
    for (size_t i = 0; i < table.size(); ++i) {
        GpmCtrlReg named = {};
        gpm_CopyName(named.name, table[i].name);
        named.number = anim_DriverByName(named.name);
        // Done even if the model's own table found no room, since controllers are translated
        // through file and not through model.registers. It follows the table's order, and this
        // step must come before any that reads controllers.
        file.AddRegister(named.number);
        if (model.registers) model.registers[i] = named;
    }
}

void ReadMatrices(GpmReading& file, GpmModel& model) {
    const auto table = file.OptionalTable<Mat4>(file.Root(), "MTRX");
    model.matrices = gpm_AllocTable<Mat4>(table.size(), "GPM RMatrix");
    table.CopyTo(model.matrices);
}

void ReadLevels(GpmReading& file, GpmModel& model) {
    int slot = 0;
    for (const ChunkNode* chunk = file.Branch("RDTA")->first_child; chunk; chunk = chunk->next_sibling) {
        // Skips other kinds of chunk, and levels beyond the number that the header gave.
        if (chunk->tag != chunk_Tag("RLOD") || slot == model.level_count) continue;
        model.levels[slot] = modelgpm_ReadRModel(file, chunk, model, slot);
        if (const GpmRModel* level = model.levels[slot].get()) {
            model.render_tags[slot] = level->render_tag;
            // Whole pixels become 16.16: 200 is stored as 13107200.
            model.switch_sizes[slot] = level->switch_size << 16;
            model.total_vertices += level->vertex_count;
            model.total_indices += static_cast<uint32_t>(level->indices.size());
        }
        // Advances even when the level came back null, so later levels keep their places and their
        // device states.
        ++slot;
    }
}

// Points and lights ride on the sub-objects of the finest level.
void CheckCarrier(GpmReading& file, const GpmModel& model, const char* what, uint32_t sub_object) {
    // The parameter is unsigned, so a negative number from the file turns into a huge one and
    // fails the check: -2 becomes 4294967294.
    if (model.levels[0]) file.CheckIndex(what, sub_object, model.levels[0]->sub_objects.size());
}

void ReadUserpoints(GpmReading& file, GpmModel& model) {
    const auto table = file.OptionalTable<gpmfile::Userpoint>(file.Root(), "USRP");
    model.userpoints = gpm_AllocTable<GpmUserpoint>(table.size(), "GPM Userpt");
    for (size_t i = 0; GpmUserpoint & point : model.userpoints) {
        const gpmfile::Userpoint record = table[i++];
        point = {record.position, record.direction, record.sub_object, record.flags};
        gpm_CopyName(point.name, record.name);
        // The value -1 means no sub-object and has to be let through before the check, which would
        // refuse it.
        if (point.sub_object != kGpmNoSubObject) CheckCarrier(file, model, "USRP: sub-object", point.sub_object);
    }
}

GpmLight ReadLight(GpmReading& file, ByteSpan record) {
    const auto start = ByteReader(record).Read<gpmfile::ShortLight>();
    GpmLight light = {.position = start.position,
                      .radius = start.radius,
                      .value = start.value,
                      .color = file.WithGlobalRegister(start.color),
                      .kind = start.kind,
                      .flags = static_cast<uint8_t>(start.flags & kShortLightFlags)};
    // A short record ends here: it keeps three flag bits, and its sub-object, direction and matrix
    // stay zero.
    if (record.size() == sizeof(gpmfile::ShortLight)) return light;

    const auto whole = ByteReader(record).Read<gpmfile::Light>();
    // The full record also allows the fourth flag bit, so the flags are taken again from the
    // unmasked value.
    light.flags = start.flags & kLightFlags;
    light.sub_object = start.sub_object;
    light.direction = whole.direction;
    light.spare = whole.spare;
    light.matrix = whole.matrix;
    return light;
}

void ReadLights(GpmReading& file, GpmModel& model) {
    ByteReader header(file.Payload(file.Root(), "LGHT"));
    if (header.Left() == 0) return;
    header.Skip(4);
    // The size is a divisor two lines below, so a 0 in the file is raised to 1.
    const size_t record_size = std::max(header.U32(), 1u);
    const ByteSpan records = file.Records(file.Root(), "LGHT", record_size);
    model.lights = gpm_AllocTable<GpmLight>(records.size() / record_size, "GPM Lights");
    if (record_size != sizeof(gpmfile::Light) && record_size != sizeof(gpmfile::ShortLight)) return;

    for (ByteReader in(records); GpmLight & light : model.lights) {
        light = ReadLight(file, in.Take(record_size));
        // Sub-object 0 is also what a short record leaves behind, so it passes unchecked.
        if (light.sub_object != 0) CheckCarrier(file, model, "LGHT: sub-object", light.sub_object);
    }
}

bool DrawsWithEffects(const GpmRModel& level) {
    const auto needs_effects = [](const GpmStrip& strip) { return strip.material && strip.material->needs_effects; };
    // Goes by the runs of the sub-objects, so a strip that no run includes has no say. Strips
    // without a material are passed over.
    return std::ranges::any_of(level.sub_objects, [&](const GpmSubObject& part) {
        return std::ranges::any_of(part.opaque, needs_effects) || std::ranges::any_of(part.blended, needs_effects);
    });
}

void ChooseRenderPaths(GpmModel& model) {
    using enum GpmRenderPath;
    const GDisplayCaps caps = GLib::GetDisplayCaps();
    const bool effects = caps.Has(kCapsHardwareTransform), vertex_shaders = caps.Has(kCapsVertexShaders);
    const auto uses_effects = [](const auto& level) { return level && DrawsWithEffects(*level); };
    // A segmented model needs effects only if the card transforms vertices; a skinned one does on
    // any card. Empty levels are skipped.
    model.needs_effects = model.IsSkinned() || (effects && std::ranges::any_of(model.levels, uses_effects));

    // Skinned models need vertex shaders to go to the hardware, segmented ones just hardware
    // transform.
    const bool in_hardware = model.IsSkinned() ? vertex_shaders : effects;
    model.primary_path = model.secondary_path = in_hardware ? kHardware : kSoftware;
    // The card transforms but runs no vertex shaders: techniques that have one draw from system memory.
    if (in_hardware && !vertex_shaders) model.secondary_path = model.needs_effects ? kSoftware : kNone;
}

const char* FaultOf(ChunkResult result) {
    if (result == ChunkResult::kMissing) return "no such file";
    // Any result other than the two named gets the last text, so callers must deal with kOk first.
    return result == ChunkResult::kWrongTag ? "not a model file" : "its chunks do not add up";
}

}  // namespace

GpmReadResult modelgpm_ReadFile(std::string_view path, GpmModel& model) {
    ChunkFile tree;
    const ChunkResult result = chunk_ReadFile(path, tree, chunk_Tag(gpmfile::kMagic));
    if (result != ChunkResult::kOk) return {FaultOf(result)};

    // Reads out of tree, which therefore has to outlive it.
    GpmReading file(tree.root);
    // The version is the low 16 bits of the word: 0x00021008 would give 0x1008. Failing here makes
    // the loop below skip its steps.
    if (const auto version = static_cast<uint16_t>(tree.file_word); version < gpmfile::kOldestVersion) {
        file.Fail("version 0x%04X is too old", version);
    }
    for (const auto read : {ReadHeader, ReadRegisters, modelgpm_ReadMaterials, ReadMatrices, modelgpm_ReadCollision,
                            ReadLevels, ReadUserpoints, modelgpm_ReadOccluders, ReadLights}) {
        if (file.Ok()) read(file, model);
    }
    if (file.Ok()) ChooseRenderPaths(model);
    return {file.Fault()};
}
