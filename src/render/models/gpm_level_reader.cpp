// render/models/gpm_level_reader.cpp
#include "core/math/math.h"
#include "render/models/gpm_reading.h"

namespace {

// Turns one level's chunk into a GpmRModel. ReadTables first gathers bounded views of the chunks,
// AllocTables then makes room for them together, and after that the batches, sub-objects and
// animation records are converted one by one. The order counts: a batch is checked against the
// indices already copied, and a sub-object takes runs of finished strips. Faults go into the
// GpmReading that the functions share, and conversion carries on after one, so a returned level is
// good only if file.Ok() still holds.
constexpr size_t kVertexTableHeader = 12;

// Shared by the models read in one process, so the numbering runs on from level to level; after
// 65535 comes 0.
uint16_t g_batches_read = 0;  // it may wrap

// A level's chunks, each within its bounds but not yet checked against the others.
struct LevelTables {
    gpmfile::Level header;
    GpmVertexLayout layout;
    GpmFileTable<uint8_t> vertex_bytes;
    GpmFileTable<uint16_t> indices;
    // Raw bytes, because the record is a Batch in a segmented model and a SkinBatch in a skinned
    // one; batch_size is the step between them.
    ByteSpan batches;
    size_t batch_size;
    GpmFileTable<gpmfile::SubObject> sub_objects;
    GpmFileTable<gpmfile::SubObjectAnim> anims;  // empty when nothing moves
};

// Tests the raw numbers, so a record with an unknown kind still counts as animated although
// KindWithin turns that kind into kNone.
bool IsAnimated(const gpmfile::SubObjectAnim& record) {
    return record.scale_kind != 0 || record.rotation_kind != 0 || record.slide_kind != 0;
}

GpmVertexLayout ReadLayout(GpmReading& file, const ChunkNode* chunk, bool skinned) {
    ByteReader in(file.Payload(chunk, "VERT"));
    const uint32_t count = in.U32();
    in.Skip(4);
    const uint32_t format = in.U32();
    // An empty vertex table may carry either format, since there is nothing in it to misread.
    if (count > 0 && ((format & gpmfile::kVertexSkinned) != 0) != skinned) {
        file.Fail("VERT: format 0x%X in a %s model", format, skinned ? "skinned" : "segmented");
    }
    return {skinned, (format & gpmfile::kVertexTangentFrame) != 0};
}

GpmFileTable<gpmfile::SubObjectAnim> ReadAnimTable(GpmReading& file, const ChunkNode* chunk, size_t sub_objects) {
    if (!chunk_FindChild(chunk, chunk_Tag("PANM"))) return {};
    const auto table = file.Table<gpmfile::SubObjectAnim>(chunk, "PANM");
    if (table.size() != sub_objects) file.Fail("PANM: %zu records for %zu sub-objects", table.size(), sub_objects);
    // One moving record keeps the whole table, so that record i still belongs to sub-object i. If
    // none moves, the level gets no table.
    for (size_t i = 0; i < table.size(); ++i) {
        if (IsAnimated(table[i])) return table;
    }
    return {};
}

LevelTables ReadTables(GpmReading& file, const ChunkNode* chunk, bool skinned) {
    LevelTables tables;
    tables.header = file.Single<gpmfile::Level>(chunk, "RMDL");
    tables.layout = ReadLayout(file, chunk, skinned);
    // The stride comes from the layout, so ReadLayout has to run first. The header here is the
    // three words that ReadLayout goes through, and the result counts bytes, not vertices.
    tables.vertex_bytes = {file.Records(chunk, "VERT", tables.layout.Stride(), kVertexTableHeader)};
    tables.indices = file.Table<uint16_t>(chunk, "INDX");
    tables.batch_size = skinned ? sizeof(gpmfile::SkinBatch) : sizeof(gpmfile::Batch);
    tables.batches = file.Records(chunk, "STRP", tables.batch_size);
    tables.sub_objects = file.Table<gpmfile::SubObject>(chunk, "ROBJ");
    if (tables.header.sub_object_count != tables.sub_objects.size()) {
        file.Fail("RMDL: %u sub-objects, ROBJ has %zu", tables.header.sub_object_count, tables.sub_objects.size());
    }
    tables.anims = ReadAnimTable(file, chunk, tables.sub_objects.size());
    return tables;
}

// They refer to one another, so one that finds no room takes the others with it.
bool AllocTables(GpmRModel& level, const LevelTables& tables) {
    bool all = true;
    const auto alloc = [&]<class Record>(MemArray<Record>& table, size_t count, const char* name) {
        table = gpm_AllocTable<Record>(count, name);
        // A single short table marks the whole set as failed. A count of 0 matches an empty table,
        // so an empty chunk is no failure.
        all = all && table.size() == count;
    };
    alloc(level.vertex_data, tables.vertex_bytes.size(), "GPM RModel Vert");
    alloc(level.indices, tables.indices.size(), "GPM RModel Index");
    alloc(level.strips, tables.batches.size() / tables.batch_size, "GPM RModel Strip");
    alloc(level.sub_objects, tables.sub_objects.size(), "GPM RModel SubObj");
    alloc(level.anims, tables.anims.size(), "GPM RModel SubObjAnim");
    return all;
}

// Five triangles take 7 indices as a strip and 15 as a list. Zero is handled first, as the strip
// formula would give 2 for it.
uint32_t IndicesUsedBy(const gpmfile::Batch& batch) {
    if (batch.primitive_count == 0) return 0;
    return batch.is_strip ? batch.primitive_count + 2u : batch.primitive_count * 3u;
}

void CheckGeometry(GpmReading& file, const GpmRModel& level, const gpmfile::Batch& batch) {
    const uint32_t used = IndicesUsedBy(batch);
    // Checks the last index used: a batch that starts at 100 and uses 15 needs index 114. The sum
    // is in 64 bits so that a huge first_index cannot wrap into range, and a batch that uses none
    // returns before the subtraction.
    if (used == 0 || !file.CheckIndex("STRP: index", uint64_t{batch.first_index} + used - 1, level.indices.size()))
        return;

    // Relies on the check above, since subspan does not test its range.
    const uint32_t highest = std::ranges::max(std::span(level.indices).subspan(batch.first_index, used));
    // Takes the larger of what the indices touch and what the batch declares. With a highest index
    // of 40, 30 declared vertices and base_vertex 200, the reach is 41 and vertex 240 must exist.
    const uint32_t reach = std::max(highest + 1, batch.vertex_count);
    file.CheckIndex("STRP: vertex", uint64_t{batch.base_vertex} + reach - 1, level.vertex_count);
}

void ReadPalette(GpmReading& file, const GpmRModel& level, const gpmfile::SkinBatch& record, GpmStrip& strip) {
    // Must come before the copy, because strip.palette has room for just kGpmPaletteBones entries.
    if (record.palette_size > kGpmPaletteBones) return file.Fail("STRP: a palette of %d bones", record.palette_size);
    strip.palette_size = record.palette_size;
    for (int i = 0; i < record.palette_size; ++i) {
        strip.palette[i] = record.palette[i];
        file.CheckIndex("STRP: bone", record.palette[i], level.sub_objects.size());
    }
}

GpmStrip ReadStrip(GpmReading& file, const GpmRModel& level, ByteSpan record) {
    // Both kinds of record begin with the fields of Batch, so this read serves skinned models too.
    const auto batch = ByteReader(record).Read<gpmfile::Batch>();
    CheckGeometry(file, level, batch);
    // The index count is the smaller of the file's and the one that CheckGeometry tested: a list
    // of 5 triangles that claims 20 indices gets 15.
    GpmStrip strip = {.primitive = batch.is_strip ? gfx::Prim::TriangleStrip : gfx::Prim::TriangleList,
                      .first_index = batch.first_index,
                      .index_count = static_cast<uint16_t>(std::min<uint32_t>(batch.index_count, IndicesUsedBy(batch))),
                      .primitive_count = batch.primitive_count,
                      .base_vertex = batch.base_vertex,
                      .vertex_count = batch.vertex_count,
                      .number = g_batches_read++};

    MemArray<GpmMaterial>& materials = level.model->materials;
    // The strip points into the model's table, so materials must be read before levels and the
    // table must not move afterwards. In a model without materials the number is ignored and the
    // pointer stays null.
    if (!materials.empty() && file.CheckIndex("STRP: material", batch.material, materials.size())) {
        strip.material = &materials[batch.material];
    }
    if (level.layout.skinned) {
        ReadPalette(file, level, ByteReader(record).Read<gpmfile::SkinBatch>(), strip);
    } else {
        strip.centre = (batch.min + batch.max) * 0.5f;
    }
    return strip;
}

void ReadSubObjects(GpmReading& file, GpmRModel& level, const LevelTables& tables) {
    std::span<const GpmStrip> strips_left = level.strips;
    for (size_t i = 0; GpmSubObject & sub_object : level.sub_objects) {
        const gpmfile::SubObject record = tables.sub_objects[i++];
        // Braced initialisers run in order, so the opaque run is taken before the blended one.
        // With counts 3 and 2, then 4 opaque in the next sub-object, the strips are 0 to 2, 3 to 4
        // and 5 to 8.
        sub_object = {.opaque = file.TakeRun("ROBJ: batches", strips_left, record.opaque_batches),
                      .blended = file.TakeRun("ROBJ: batches", strips_left, record.blended_batches),
                      // Only skeletons read the parent, so other models may have anything there.
                      .parent = record.parent < level.sub_objects.size() ? static_cast<int>(record.parent) : 0,
                      .pivot = record.pivot,
                      .value = math_Trunc(record.value)};
        // The inner copy returns where it stopped, and the outer one goes on from there. It
        // follows the assignment above, which would otherwise clear the words again.
        std::ranges::copy(record.spare2, std::ranges::copy(record.spare, sub_object.spare).out);
    }
}

// Maps a number outside first to last to kNone. For rotation, 1 and 5 become kNone while 2 to 4
// are kept.
template <class Kind>
Kind KindWithin(uint8_t number, Kind first, Kind last) {
    return Kind{number} >= first && Kind{number} <= last ? Kind{number} : Kind::kNone;
}

// Fields that the record's kinds do not use may hold anything, and are left at zero.
GpmSubObjAnim ReadAnim(GpmReading& file, const GpmRModel& level, const gpmfile::SubObjectAnim& record) {
    GpmSubObjAnim anim = {
        .animated = IsAnimated(record),
        .scale_kind = KindWithin(record.scale_kind, GpmScaleKind::kUniform, GpmScaleKind::kPerAxis),
        .rotation_kind = KindWithin(record.rotation_kind, GpmRotationKind::kAngles, GpmRotationKind::kUprightToCamera),
        .slide_kind = KindWithin(record.slide_kind, GpmSlideKind::kAlongX, GpmSlideKind::kAlongZ),
        .source = record.source};
    file.CheckIndex("PANM: source", anim.source, level.sub_objects.size());

    const bool by_angles = anim.rotation_kind == GpmRotationKind::kAngles;
    // A part that turns to the camera keeps parent 0, and its record's parent is not checked.
    if (by_angles || anim.rotation_kind == GpmRotationKind::kNone) {
        anim.parent = record.parent;
        file.CheckIndex("PANM: parent", anim.parent, level.sub_objects.size());
    }
    if (by_angles) {
        anim.reversed = record.reversed != 0;
        // Zero and negative numbers both mean no matrix, so matrix 0 cannot be chosen here.
        anim.free_matrix = std::max<int>(record.free_matrix, 0);
        if (anim.free_matrix > 0) file.CheckIndex("PANM: matrix", anim.free_matrix, level.matrices.size());
        for (int i = 0; i < 3; ++i) anim.rotation[i] = file.WithGlobalRegister(record.rotation[i]);
    }
    // Gives 3 for per-axis scaling, 1 for uniform, where the comparison converts to 1, and 0 for
    // none.
    const int scales = anim.scale_kind == GpmScaleKind::kPerAxis ? 3 : anim.scale_kind == GpmScaleKind::kUniform;
    for (int i = 0; i < scales; ++i) anim.scale[i] = file.WithGlobalRegister(record.scale[i]);
    if (anim.slide_kind != GpmSlideKind::kNone) anim.slide = file.WithGlobalRegister(record.slide);
    return anim;
}

}  // namespace

std::unique_ptr<GpmRModel> modelgpm_ReadRModel(GpmReading& file, const ChunkNode* chunk, GpmModel& model, int slot) {
    const LevelTables tables = ReadTables(file, chunk, model.IsSkinned());
    auto level = std::make_unique<GpmRModel>();
    // Lack of room returns null without recording a fault, so the caller leaves this level empty
    // and goes on reading.
    if (!file.Ok() || !AllocTables(*level, tables)) return nullptr;

    level->model = &model;
    level->render_tag = tables.header.render_tag;
    level->switch_size = tables.header.switch_size;
    level->layout = tables.layout;
    // CheckGeometry, ReadSubObjects and ReadAnim measure against the fields and tables of the
    // level, so the counts, indices and matrices are set before the loops below.
    level->vertex_count = static_cast<uint32_t>(tables.vertex_bytes.size() / tables.layout.Stride());
    level->matrices = model.matrices;
    level->device_state = &model.device_states[slot];
    tables.vertex_bytes.CopyTo(level->vertex_data);
    tables.indices.CopyTo(level->indices);

    for (ByteReader in(tables.batches); GpmStrip & strip : level->strips) {
        strip = ReadStrip(file, *level, in.Take(tables.batch_size));
    }
    ReadSubObjects(file, *level, tables);
    for (size_t i = 0; GpmSubObjAnim & anim : level->anims) anim = ReadAnim(file, *level, tables.anims[i++]);
    return level;
}
