// render/models/gpm_hull_reader.cpp
//
// A model's collision hull and its occluders. Each keeps all of its tables in one block of memory.
#include "render/models/gpm_reading.h"

namespace {

// Reads the hull and occluder tables of a model file into blocks that the model owns. For each
// block the room of all tables is added up first, then the tables are cut from it in turn; plain
// records are copied, while volumes, parts and occluders are built from their file records. These
// hold counts, not positions, so each takes its run from what the ones before it left, and file
// order must be kept. Indices are checked as the records are built, and the hull's footprints are
// derived last, from its finished parts and box.
constexpr GpmFootprint kNoFootprint = {0x40000000, -0x40000000, 0x40000000, -0x40000000};
constexpr int32_t kFootprintMargin = kFixOne / 8;
constexpr size_t kMaxRooms = 32;  // a building's rooms are the bits of one word

// Cuts a block into tables, front to back.
class BlockCutter {
public:
    template <class Record>
    static size_t RoomFor(size_t count) {
        // Rounds up to 16 bytes, so that each table starts at a multiple of 16 from the block's
        // start: three records of 12 bytes take 48, not 36.
        return (count * sizeof(Record) + kTableAlignment - 1) / kTableAlignment * kTableAlignment;
    }

    explicit BlockCutter(MemBytes& block) : next_(block.data()) {}

    template <class Record>
    std::span<Record> Cut(size_t count) {
        // Nothing checks the end of the block, so the cuts must add up to what was allocated. The
        // records are not initialised either; the caller has to fill each one.
        return {reinterpret_cast<Record*>(std::exchange(next_, next_ + RoomFor<Record>(count))), count};
    }

    template <class Record>
    std::span<Record> Copy(GpmFileTable<Record> table) {
        const std::span<Record> records = Cut<Record>(table.size());
        table.CopyTo(records);
        return records;
    }

private:
    static constexpr size_t kTableAlignment = 16;

    uint8_t* next_;
};

template <class... Record>
size_t RoomForCopies(const GpmFileTable<Record>&... tables) {
    return (BlockCutter::RoomFor<Record>(tables.size()) + ...);
}

// Collision

template <class Record>
GpmFileTable<Record> HullTable(GpmReading& file, ChunkTag tag, uint32_t promised) {
    const auto table = file.Table<Record>(file.Branch("CDTA"), tag);
    // The header's count is only compared. Sizes used later come from the table itself, so the
    // allocation and the cuts agree with each other.
    if (table.size() != promised) file.Fail("%s: %zu records, CMDL says %u", tag, table.size(), promised);
    return table;
}

GpmVolumeKind VolumeKindOf(uint32_t number) {
    // Numbers 2, 3, 15 and those above 19 become kPlain. 14 passes through unchanged, although the
    // enumeration has no name for it.
    const bool is_known = number <= 19 && number != 2 && number != 3 && number != 15;
    return is_known ? GpmVolumeKind{number} : GpmVolumeKind::kPlain;
}

void CheckFaces(GpmReading& file, const GpmCObject& object) {
    for (const GpmCFace& face : object.faces) {
        // The indices count within the part, so they are held against its own spans, which must be
        // set before this runs. The highest of the three stands for all.
        file.CheckIndex("CFAC: vertex", std::ranges::max(face.vertices), object.vertices.size());
        file.CheckIndex("CFAC: normal", face.normal, object.normals.size());
    }
}

int FirstVehicleSolid(std::span<const GpmCVolume> volumes) {
    const auto first = std::ranges::find(volumes, GpmVolumeKind::kVehicleSolid, &GpmCVolume::kind);
    return first == volumes.end() ? -1 : static_cast<int>(first - volumes.begin());
}

void ReadVolumes(GpmReading& file, GpmFileTable<gpmfile::Volume> table, std::span<const GpmCPlane> planes,
                 std::span<GpmCVolume> volumes) {
    for (size_t i = 0; GpmCVolume & volume : volumes) {
        const gpmfile::Volume record = table[i++];
        // With 6 and 4 planes, the first two volumes get planes 0 to 5 and 6 to 9. A wrong count
        // would shift the planes of every volume after it.
        volume = {VolumeKindOf(record.kind), record.flags, record.box,
                  file.TakeRun("BVOL: planes", planes, record.planes)};
    }
}

void ReadObjects(GpmReading& file, GpmFileTable<gpmfile::HullObject> table, const GpmCModel& hull,
                 std::span<GpmCObject> objects) {
    // What no part has taken yet. It starts as the whole tables and shrinks from part to part,
    // while the hull's own spans stay complete.
    GpmCObject left = {
        .vertices = hull.vertices, .faces = hull.faces, .normals = hull.normals, .volumes = hull.volumes};
    for (size_t i = 0; GpmCObject & object : objects) {
        const gpmfile::HullObject record = table[i++];
        object = {.file_word = record.file_word,
                  .vertices = file.TakeRun("COBJ: vertices", left.vertices, record.vertices),
                  .faces = file.TakeRun("COBJ: faces", left.faces, record.faces),
                  .normals = file.TakeRun("COBJ: normals", left.normals, record.normals),
                  .volumes = file.TakeRun("COBJ: volumes", left.volumes, record.volumes),
                  // Only skeletons read the parent, so other models may have anything there.
                  .parent = record.parent < objects.size() ? static_cast<int>(record.parent) : 0,
                  .pivot = record.pivot,
                  .box = record.box,
                  .centre = record.centre,
                  .radius = record.radius};
        // Must follow the assignment above, which sets the spare words and the first vehicle solid
        // to zero.
        std::ranges::copy(record.spare, object.spare);
        object.first_vehicle_solid = FirstVehicleSolid(object.volumes);
        CheckFaces(file, object);
    }
}

void Cover(GpmFootprint& print, FixVec3 min, FixVec3 max) {
    // Only x and y count; z is ignored. The print can grow but not shrink.
    print = {std::min(print.min_x, min.x), std::max(print.max_x, max.x), std::min(print.min_y, min.y),
             std::max(print.max_y, max.y)};
}

GpmFootprint FootprintBelow(const GpmCModel& hull, int32_t z) {
    // Its minima lie above its maxima, so the first volume covered replaces them all. If no volume
    // qualifies, it comes back unchanged and the caller can recognise it.
    GpmFootprint print = kNoFootprint;
    for (const GpmCObject& object : hull.objects) {
        for (const GpmCVolume& volume : object.volumes) {
            // Only the bottom of the volume is compared with z, but its whole extent is covered,
            // including whatever rises above z.
            if (volume.kind == GpmVolumeKind::kSolid && volume.box.min.z < z)
                Cover(print, volume.box.min, volume.box.max);
        }
    }
    return print;
}

void FindFootprints(GpmCModel& hull) {
    const int32_t height = hull.box.max.z - hull.box.min.z;
    // In a hull from 0 to 8 m, the limits are 4 m and 1 m. A solid that begins at 0.5 m counts for
    // both footprints, one that begins at 3 m only for the upper.
    hull.upper_footprint = FootprintBelow(hull, hull.box.min.z + (height >> 1));
    hull.lower_footprint = FootprintBelow(hull, hull.box.min.z + (height >> 3));
    if (hull.upper_footprint == kNoFootprint) Cover(hull.upper_footprint, hull.box.min, hull.box.max);

    // Whatever stands on a point still needs something to rest on. Its extent along y counts for x, too, on purpose.
    const int32_t least = ((hull.upper_footprint.max_y - hull.upper_footprint.min_y) >> 2) + kFootprintMargin;
    // Covers a square about the model's origin, which also fills a lower footprint that found no
    // volume. A body 4 m long in y gives 1 m + 1/8 m to each side.
    Cover(hull.lower_footprint, {-least, -least, 0}, {least, least, 0});
}

void ReadHullTables(GpmReading& file, const gpmfile::Hull& header, GpmCModel& hull) {
    const auto vertices = HullTable<GpmCVertex>(file, "CVRT", header.vertices);
    const auto normals = HullTable<GpmCNormal>(file, "CNRM", header.normals);
    const auto faces = HullTable<GpmCFace>(file, "CFAC", header.faces);
    const auto objects = HullTable<gpmfile::HullObject>(file, "COBJ", header.objects);
    const auto translations = HullTable<FixVec3>(file, "CXLT", header.translations);
    const auto planes = HullTable<GpmCPlane>(file, "BPLN", header.planes);
    const auto volumes = HullTable<gpmfile::Volume>(file, "BVOL", header.volumes);
    // Every table cut below must be counted here. The order may differ, because each is rounded up
    // on its own.
    hull.block = gpm_AllocTable<uint8_t>(RoomForCopies(vertices, normals, faces, translations, planes) +
                                             BlockCutter::RoomFor<GpmCObject>(objects.size()) +
                                             BlockCutter::RoomFor<GpmCVolume>(volumes.size()),
                                         "GPM CModel");
    // The spans then stay empty, and FindFootprints falls back on the box.
    if (!hull.block) return;

    BlockCutter block(hull.block);
    const std::span own_vertices = block.Copy(vertices);
    hull.normals = block.Copy(normals);
    hull.faces = block.Copy(faces);
    const std::span own_objects = block.Cut<GpmCObject>(objects.size());
    hull.translations = block.Copy(translations);
    const std::span own_planes = block.Copy(planes);
    const std::span own_volumes = block.Cut<GpmCVolume>(volumes.size());
    // The hull shows its tables as read-only, so the writable spans are kept apart for the filling
    // that follows.
    hull.vertices = own_vertices;
    hull.objects = own_objects;
    hull.planes = own_planes;
    hull.volumes = own_volumes;

    for (GpmCVertex& vertex : own_vertices) vertex.spare = 0;
    // Only the second spare byte is cleared; the first keeps what the file holds.
    for (GpmCPlane& plane : own_planes) plane.spare[1] = 0;
    // Volumes come before parts: ReadObjects searches their kinds for the first vehicle solid, and
    // until now that memory has not been filled.
    ReadVolumes(file, volumes, hull.planes, own_volumes);
    ReadObjects(file, objects, hull, own_objects);
}

// Occluders

void CheckOccluder(GpmReading& file, const GpmOccluder& occluder) {
    for (const GpmOccluderFace& face : occluder.faces) {
        int highest = std::ranges::max(face.vertices);
        // Edges name vertices too, so one maximum covers three corners and six edge ends. Edge
        // 0x8503 names 3 and 5, its top bit being the direction.
        for (const uint16_t edge : face.edges) highest = std::max({highest, gpm_EdgeFirst(edge), gpm_EdgeSecond(edge)});
        file.CheckIndex("OFAC: vertex", highest, occluder.vertices.size());
        file.CheckIndex("OFAC: plane", face.plane, occluder.planes.size());
    }
    // The room numbers matter only for portals; other kinds leave here with theirs unchecked.
    if (occluder.kind != GpmOccluderKind::kExteriorPortal && occluder.kind != GpmOccluderKind::kInteriorPortal) return;
    if (occluder.faces.empty()) file.Fail("OOBJ: a portal without a face");
    file.CheckIndex("OOBJ: room", std::max(occluder.room_a, occluder.room_b), kMaxRooms);
}

}  // namespace

void modelgpm_ReadCollision(GpmReading& file, GpmModel& model) {
    const auto header = file.Single<gpmfile::Hull>(file.Branch("CDTA"), "CMDL");
    // The box has to be in place before FindFootprints, which measures its height and uses it when
    // no solid volume is found.
    model.collision.box = header.box;
    std::ranges::copy(header.spare, model.collision.spare);
    ReadHullTables(file, header, model.collision);
    FindFootprints(model.collision);
}

void modelgpm_ReadOccluders(GpmReading& file, GpmModel& model) {
    const ChunkNode* branch = file.Branch("OCCL");
    const auto vertices = file.Table<Vec3>(branch, "OVRT");
    const auto planes = file.Table<Plane>(branch, "OPLN");
    const auto faces = file.Table<GpmOccluderFace>(branch, "OFAC");
    const auto records = file.Table<gpmfile::Occluder>(branch, "OOBJ");
    model.occluder_block = gpm_AllocTable<uint8_t>(
        BlockCutter::RoomFor<GpmOccluder>(records.size()) + RoomForCopies(vertices, planes, faces), "GPM Occ");
    if (!model.occluder_block) return;

    BlockCutter block(model.occluder_block);
    const std::span occluders = block.Cut<GpmOccluder>(records.size());
    // The initialisers run in the order written, so vertices, planes and faces follow the
    // occluders in the block. The spans then serve as the remainder from which each occluder takes
    // its run.
    GpmOccluder left = {.vertices = block.Copy(vertices), .planes = block.Copy(planes), .faces = block.Copy(faces)};
    for (size_t i = 0; GpmOccluder & occluder : occluders) {
        const gpmfile::Occluder record = records[i++];
        occluder = {.kind = record.kind,
                    .room_a = record.room_a,
                    .room_b = record.room_b,
                    .centre = record.centre,
                    .radius = record.radius,
                    .weight = record.weight,
                    .vertices = file.TakeRun("OOBJ: vertices", left.vertices, record.vertices),
                    .planes = file.TakeRun("OOBJ: planes", left.planes, record.planes),
                    .faces = file.TakeRun("OOBJ: faces", left.faces, record.faces)};
        CheckOccluder(file, occluder);
    }
    // Set last, when every occluder has been filled and checked.
    model.occluders = occluders;
}
