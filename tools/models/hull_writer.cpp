// tools/models/hull_writer.cpp
//
// What a model is to the game and not to the eye: its collision hull and its occluders.
#include <stdexcept>

#include "tools/models/file_tables.h"

namespace models {
namespace {

struct HullTables {
    std::vector<GpmCVertex> vertices;
    std::vector<GpmCNormal> normals;
    std::vector<GpmCFace> faces;
    std::vector<GpmCPlane> planes;
    std::vector<gpmfile::Volume> volumes;
};

template <class Record>
uint32_t Count(const std::vector<Record>& table) {
    return static_cast<uint32_t>(table.size());
}

template <class Record>
uint32_t Append(std::vector<Record>& table, const std::vector<Record>& more) {
    table.insert(table.end(), more.begin(), more.end());
    return Count(more);
}

int16_t ToShort(float value, int one) { return static_cast<int16_t>(ToFix(value, one)); }

GpmCNormal NormalRecord(Vec3 n) {
    const float x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
    const GpmProjection projection = z >= x && z >= y ? GpmProjection::kXY
                                     : y >= x         ? GpmProjection::kXZ
                                                      : GpmProjection::kYZ;
    return {ToShort(n.x, kGpmCNormalOne), ToShort(n.y, kGpmCNormalOne), ToShort(n.z, kGpmCNormalOne), projection};
}

Plane PlaneOf(const Triangle& triangle) {
    const Vec3 normal = FaceNormal(triangle);
    return {normal.x, normal.y, normal.z, -vec_Dot(normal, triangle[0].position)};
}

// The place of a triangle's plane among those of its shape, which rounding must not count twice.
size_t InternPlane(std::vector<Plane>& planes, const Triangle& triangle) {
    const Plane plane = PlaneOf(triangle);
    for (size_t i = 0; i < planes.size(); ++i) {
        const Plane& other = planes[i];
        const float likeness = plane.a * other.a + plane.b * other.b + plane.c * other.c;
        if (likeness > 0.9999f && std::abs(plane.d - other.d) < 0.005f) return i;
    }
    planes.push_back(plane);
    return planes.size() - 1;
}

// Planes and boxes are taken from the points as the file will hold them.
Mesh OnHullGrid(const Mesh& mesh) {
    const auto snap = [](float metres) { return std::round(metres * kGpmCVertexOne) / kGpmCVertexOne; };
    return mesh.WithEachCorner([&](Corner& c) {
        c.position = {snap(c.position.x), snap(c.position.y), snap(c.position.z)};
    });
}

void AddFaces(HullTables& part, const Screen& screen) {
    for (const Triangle& triangle : OnHullGrid(screen.shape).triangles) {
        GpmCFace face = {.normal = static_cast<uint16_t>(Intern(part.normals, NormalRecord(FaceNormal(triangle)))),
                         .distance = ToFix(PlaneOf(triangle).d),
                         .box = ToFix(Mesh{{triangle}}.Extent()),
                         .surface = screen.surface};
        for (int i = 0; i < 3; ++i) {
            const Vec3 p = triangle[i].position;
            const GpmCVertex vertex = {ToShort(p.x, kGpmCVertexOne), ToShort(p.y, kGpmCVertexOne),
                                       ToShort(p.z, kGpmCVertexOne)};
            face.vertices[i] = static_cast<uint16_t>(Intern(part.vertices, vertex));
        }
        part.faces.push_back(face);
    }
}

void AddVolume(HullTables& part, const Volume& volume) {
    std::vector<Plane> sides;
    for (const Triangle& triangle : volume.shape.triangles) InternPlane(sides, triangle);
    for (const Plane& side : sides) {
        const GpmCNormal n = NormalRecord({side.a, side.b, side.c});
        part.planes.push_back({.x = n.x, .y = n.y, .z = n.z, .distance = ToFix(side.d)});
    }
    part.volumes.push_back(
        {static_cast<uint32_t>(volume.kind), volume.flags, ToFix(volume.shape.Extent()), Count(sides)});
}

// Adds a part's records to the hull's, and its shapes to `whole`.
gpmfile::HullObject AddObject(HullTables& hull, Mesh& whole, const ModelPlan& plan, int number) {
    const Part& part = plan.parts[number];
    HullTables own;
    Mesh shapes = part.hit_radius > 0 ? plan.levels.at(0).OfPart(number) : Mesh{};
    for (const Screen& screen : plan.screens) {
        if (screen.part != number) continue;
        AddFaces(own, screen);
        shapes += OnHullGrid(screen.shape);
    }
    for (const Volume& volume : plan.volumes) {
        if (volume.part != number) continue;
        AddVolume(own, volume);
        shapes += volume.shape;
    }
    whole += shapes;

    const Vec3 centre = part.hit_radius > 0 ? part.hit_centre : shapes.Extent().Centre();
    Append(hull.planes, own.planes);
    return {.vertices = Append(hull.vertices, own.vertices),
            .faces = Append(hull.faces, own.faces),
            .normals = Append(hull.normals, own.normals),
            .volumes = Append(hull.volumes, own.volumes),
            .parent = static_cast<uint32_t>(part.parent),
            .pivot = ToFix(part.pivot),
            .box = ToFix(shapes.Extent()),
            .centre = ToFix(centre),
            .radius = ToFix(part.hit_radius > 0 ? part.hit_radius : shapes.Reach(centre))};
}

struct OccluderTables {
    std::vector<Vec3> vertices;
    std::vector<Plane> planes;
    std::vector<GpmOccluderFace> faces;
};

OccluderTables TablesOf(const Mesh& device_shape) {
    OccluderTables tables;
    for (const Triangle& triangle : device_shape.triangles) {
        GpmOccluderFace face = {.plane = static_cast<uint8_t>(InternPlane(tables.planes, triangle))};
        for (int i = 0; i < 3; ++i) {
            face.vertices[i] = static_cast<uint8_t>(Intern(tables.vertices, triangle[i].position));
        }
        for (int i = 0; i < 3; ++i) face.edges[i] = gpm_MakeEdge(face.vertices[i], face.vertices[(i + 1) % 3]);
        tables.faces.push_back(face);
    }
    if (tables.vertices.size() > kGpmMaxEdgeVertex) throw std::runtime_error("an occluder has too many vertices");
    return tables;
}

}  // namespace

Bytes HullChunk(const ModelPlan& plan) {
    const bool has_bones = std::ranges::any_of(plan.parts, [](const Part& part) { return part.hit_radius > 0; });
    const bool has_hull = has_bones || !plan.volumes.empty() || !plan.screens.empty();

    HullTables hull;
    Mesh whole = has_hull ? Mesh{} : plan.levels.at(0).Whole();
    std::vector<gpmfile::HullObject> objects;
    for (int part = 0; has_hull && part < std::ssize(plan.parts); ++part) {
        objects.push_back(AddObject(hull, whole, plan, part));
    }

    std::vector<FixVec3> offsets;
    for (const Vec3 offset : plan.offsets) offsets.push_back(ToFix(offset));

    const gpmfile::Hull header = {.box = ToFix(plan.body_box.value_or(whole.Extent())),
                                  .vertices = Count(hull.vertices),
                                  .normals = Count(hull.normals),
                                  .faces = Count(hull.faces),
                                  .objects = Count(objects),
                                  .translations = Count(offsets),
                                  .planes = Count(hull.planes),
                                  .volumes = Count(hull.volumes)};
    return ListChunk("CDTA",
                     {RecordChunk("CMDL", header), TableChunk("CVRT", hull.vertices), TableChunk("CNRM", hull.normals),
                      TableChunk("CFAC", hull.faces), TableChunk("BPLN", hull.planes), TableChunk("BVOL", hull.volumes),
                      TableChunk("COBJ", objects), TableChunk("CXLT", offsets)});
}

Bytes OccluderChunk(const ModelPlan& plan) {
    OccluderTables all;
    std::vector<gpmfile::Occluder> records;
    for (const Occluder& occluder : plan.occluders) {
        const Mesh shape =
            occluder.shape.WithEachCorner([](Corner& c) { c.position = ToDevice(c.position); }).InsideOut();
        const OccluderTables own = TablesOf(shape);
        const Vec3 centre = shape.Extent().Centre();
        records.push_back({.kind = occluder.kind,
                           .room_a = occluder.room_a,
                           .room_b = occluder.room_b,
                           .centre = centre,
                           .radius = shape.Reach(centre),
                           .weight = 1,
                           .vertices = Append(all.vertices, own.vertices),
                           .planes = Append(all.planes, own.planes),
                           .faces = Append(all.faces, own.faces)});
    }
    return ListChunk("OCCL", {TableChunk("OVRT", all.vertices), TableChunk("OPLN", all.planes),
                              TableChunk("OFAC", all.faces), TableChunk("OOBJ", records)});
}

}  // namespace models
