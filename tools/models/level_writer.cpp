// tools/models/level_writer.cpp
//
// A level of detail: its pieces become batches, one for each part and material. A skinned model keeps all of its
// batches with its first part, and starts another one only when the bones of a material no longer fit into a palette.
#include <bit>
#include <map>
#include <set>
#include <stdexcept>

#include "code/classtables.h"
#include "tools/models/file_tables.h"

namespace models {
namespace {

// Turns the pieces of one level into a single chunk of bytes. Pieces are grouped by part, blending
// and material into batches, and the triangles of each batch then go into vertex and index tables
// that the whole level shares. That walk over the parts must finish before the chunks are built,
// because it fills the tables and settles whether vertices carry tangent frames. Vertices are held
// in the skinned form and cut down to the rigid one only on writing. Bones are looked up twice,
// once to gather a batch's set and once for each vertex, and both must agree.
constexpr size_t kMostBatchIndices = 0xFFFF;

// Within this distance of a joint a vertex follows both of its bones alike; at twice the distance, only its own.
constexpr float kJointRadius = 0.085f;

// Only a draft: it points at pieces of the level, which must stay in place until AddBatch has read
// them. The order of `bones` matters, because a bone's place in the set becomes its slot in the
// palette.
struct Batch {
    uint32_t material;
    std::vector<const Piece*> pieces;
    std::set<int> bones;
};

// Relief is for the finest level: from afar nobody sees it, and everybody waits for it.
Paint PaintFor(const Level& level, Paint paint) {
    // This runs before the material is looked up, so coarser levels end up without relief and
    // their vertices without tangent frames.
    if (level.index > 0 && (paint.finish == Finish::kRelief || paint.finish == Finish::kPolished))
        paint.finish = Finish::kLit;
    return paint;
}

// The second bone of a vertex and its weight; the piece's own part takes the rest.
struct Blend {
    int other_bone;
    float share;
};

// The joints of a part are its own pivot and those of its children.
Blend BlendAt(const ModelPlan& plan, int part, Vec3 position) {
    // With no joint near, the second bone is the part itself with no weight, so callers need no
    // special case.
    Blend strongest = {part, 0};
    // Part 0 is passed over as a joint: its pivot joins it to no parent.
    for (int joint = 1; joint < std::ssize(plan.parts); ++joint) {
        const Part& child = plan.parts[joint];
        if (joint != part && child.parent != part) continue;
        // At 0.085 m or nearer the share is 0.5; at 0.1275 m it is 0.5 * (2 - 1.5) = 0.25; from
        // 0.17 m on it is zero or less and loses to the starting value.
        const float share = 0.5f * std::min(2 - Length(position - child.pivot) / kJointRadius, 1.0f);
        // At its own pivot a part blends with its parent, at a child's pivot with that child. Only
        // the strongest joint counts, and the first one wins a tie.
        if (share > strongest.share) strongest = {joint == part ? child.parent : joint, share};
    }
    return strongest;
}

// Asks BlendAt the same question as VertexOf does later, so each bone a vertex names is already in
// its batch's set. If the two came to differ, the slot lookup there would miss.
std::set<int> BonesOf(const ModelPlan& plan, const Piece& piece) {
    std::set<int> bones = {piece.part};
    for (const Triangle& triangle : piece.mesh.triangles) {
        for (const Corner& corner : triangle) bones.insert(BlendAt(plan, piece.part, corner.position).other_bone);
    }
    return bones;
}

// The first batch that fits takes the piece, so a piece with few bones can still join an early
// batch after a later one was opened. A piece is never divided between batches.
void AddToBatches(std::vector<Batch>& batches, const Piece& piece, uint32_t material, const std::set<int>& bones) {
    for (Batch& batch : batches) {
        std::set<int> together = batch.bones;
        together.insert(bones.begin(), bones.end());
        // The limit is on the union: bones that both sides share count once.
        if (batch.material != material || together.size() > kGpmPaletteBones) continue;
        batch.pieces.push_back(&piece);
        batch.bones = together;
        return;
    }
    batches.push_back({material, {&piece}, bones});
}

// Whatever the part doesn't name stays zero, and a kind of zero means no such movement; Write
// relies on that to tell whether anything moves.
gpmfile::SubObjectAnim AnimRecord(const Part& part, int number, SharedTables& shared) {
    gpmfile::SubObjectAnim anim = {.reversed = 1,  // a wheel rolls first and is steered afterwards
                                   .parent = static_cast<uint8_t>(part.parent),
                                   .source = static_cast<uint8_t>(number)};
    // Degrees are passed on as a fraction of a full turn, so 90 becomes 0.25 before the conversion
    // to fixed point.
    const auto turn = [&](GpmController& controller, std::string_view name, float degrees) {
        if (name.empty()) return;
        anim.rotation_kind = gpmfile::kRotateByAngles;
        controller = {kGpmSourceRegister, shared.RegisterOf(name), 0, 0,
                      static_cast<int16_t>(ToFix(degrees / 360, kGpmFullTurn))};
    };
    turn(anim.rotation[0], part.steered_by, -part.steer_degrees);  // the device's axes turn the other way
    turn(anim.rotation[1], part.rolled_by, part.roll_degrees);
    // Has to come after the turns, since it replaces the kind that they may have set.
    if (part.faces_camera) anim.rotation_kind = gpmfile::kRotateToCamera;
    if (!part.lowered_by.empty()) {
        anim.slide_kind = gpmfile::kSlideAlongY;
        anim.slide = {kGpmSourceRegister, shared.RegisterOf(part.lowered_by), 0, 0,
                      static_cast<int16_t>(ToFix(-part.drop, kGpmUnit))};
    }

    const auto grow = [&](GpmController& controller, std::string_view name) {
        if (name.empty()) return;
        anim.scale_kind = gpmfile::kScalePerAxis;
        controller = {kGpmSourceRegister, shared.RegisterOf(name), 0, 0, kGpmUnit};
    };
    // Scales 0 and 2 read the same register, so the part spreads evenly on those two axes while
    // axis 1 follows its own.
    grow(anim.scale[0], part.spread_by);
    grow(anim.scale[1], part.raised_by);
    grow(anim.scale[2], part.spread_by);
    return anim;
}

// Good for one call of Write, which appends to the tables and never clears them. The plan, the
// level and the shared tables are held by reference and must outlive it.
class LevelWriter {
public:
    LevelWriter(const ModelPlan& plan, const Level& level, SharedTables& shared)
        : plan_(plan), level_(level), shared_(shared) {}

    Bytes Write() {
        std::vector<gpmfile::SubObject> sub_objects;
        std::vector<gpmfile::SubObjectAnim> anims;
        for (int number = 0; const Part& part : plan_.parts) {
            // The record holds only the number of batches in each run, not where it starts, so the
            // order counts: opaque before blended, part after part. Braced initialisers are
            // evaluated from left to right, which keeps it so.
            sub_objects.push_back({.opaque_batches = AddRun(number, false),
                                   .blended_batches = AddRun(number, true),
                                   .parent = static_cast<uint32_t>(part.parent),
                                   .pivot = ToDevice(part.pivot)});
            anims.push_back(AnimRecord(part, number++, shared_));
        }

        const gpmfile::Level header = {MakeRenderTag(plan_.render_tag), level_.switch_size,
                                       static_cast<uint32_t>(sub_objects.size())};
        // The vertex chunk can only be made now: tangent frames are worked out from the finished
        // indices and batches.
        std::vector<Bytes> chunks = {RecordChunk("RMDL", header), VertexChunk(), TableChunk("INDX", indices_),
                                     BatchChunk(), TableChunk("ROBJ", sub_objects)};
        const auto moves = [](const auto& anim) { return anim.rotation_kind || anim.scale_kind || anim.slide_kind; };
        // One moving part is enough to write the records of all parts, so that they stay in step
        // with the sub-objects; a level that stands still does without the table.
        if (std::ranges::any_of(anims, moves)) {
            chunks.push_back(TableChunk("PANM", anims));
        }
        return ListChunk("RLOD", chunks);
    }

private:
    using VertexKey = std::array<uint8_t, sizeof(GpmSkinVertex)>;

    uint32_t AddRun(int sub_object, bool blended) {
        std::vector<Batch> run;
        for (const Piece& piece : level_.pieces) {
            // In a skinned model part 0 owns every piece, and the other parts get runs of length
            // zero.
            const int owner = plan_.skinned ? 0 : piece.part;
            if (owner != sub_object || piece.paint.IsBlended() != blended) continue;
            const Paint paint = PaintFor(level_, piece.paint);
            // One piece in relief gives frames to the whole level, because all its vertices share
            // one table and one format.
            needs_frames_ |= paint.finish == Finish::kRelief;
            AddToBatches(run, piece, shared_.MaterialOf(paint),
                         plan_.skinned ? BonesOf(plan_, piece) : std::set{piece.part});
        }
        // Batches are written only once the run is complete, since a later piece may still join an
        // earlier batch and the indices of a batch must lie together.
        for (const Batch& batch : run) AddBatch(batch);
        return static_cast<uint32_t>(run.size());
    }

    GpmSkinVertex VertexOf(const Corner& corner, int part, const std::set<int>& bones) const {
        // The share is at most 0.5, so a vertex's own bone weighs at least as much as the other,
        // and the two weights add up to 1.
        const Blend blend = plan_.skinned ? BlendAt(plan_, part, corner.position) : Blend{part, 0};
        const auto slot = [&](int bone) {
            return static_cast<uint8_t>(std::distance(bones.begin(), bones.find(bone)));
        };
        const GpmTexCoord uv = {corner.uv.u, corner.uv.v};
        return {ToDevice(corner.position),
                {1 - blend.share, blend.share, 0},
                {slot(part), slot(blend.other_bone), 0, 0},
                ToDevice(corner.normal),
                {uv, uv}};
    }

    void AddBatch(const Batch& batch) {
        // Indices count from the batch's own first vertex, so vertices are merged within a batch
        // but not between batches.
        const size_t first_index = indices_.size(), base_vertex = vertices_.size();
        std::map<VertexKey, uint16_t> known;
        Mesh whole;
        for (const Piece* piece : batch.pieces) {
            // The box is measured after the change to the device's axes; an axis that changes its
            // sign would otherwise leave min and max the wrong way round.
            whole += piece->mesh.WithEachCorner([](Corner& c) { c.position = ToDevice(c.position); });
            for (const Triangle& triangle : piece->mesh.triangles) {
                // Corners 1 and 2 change places, which reverses the anticlockwise order of the
                // mesh.
                for (const int corner : {0, 2, 1}) {
                    const GpmSkinVertex vertex = VertexOf(triangle[corner], piece->part, batch.bones);
                    // Vertices merge only when all their bytes agree, so a hard edge or a seam in
                    // the picture keeps its corners apart. The size of the map before insertion is
                    // the new vertex's number, which holds because each new key also appends one
                    // vertex.
                    const auto [place, is_new] = known.emplace(std::bit_cast<VertexKey>(vertex), known.size());
                    if (is_new) vertices_.push_back(vertex);
                    indices_.push_back(place->second);
                }
            }
        }

        const size_t index_count = indices_.size() - first_index;
        // 65535 indices make 21845 triangles. The check also covers the 16-bit vertex numbers, as
        // a batch can't have more different vertices than indices.
        if (index_count > kMostBatchIndices) throw std::runtime_error(plan_.name + ": too many triangles in one batch");
        gpmfile::SkinBatch record = {.batch = {.material = batch.material,
                                               .first_index = static_cast<uint32_t>(first_index),
                                               .index_count = static_cast<uint16_t>(index_count),
                                               .primitive_count = static_cast<uint16_t>(index_count / 3),
                                               .base_vertex = static_cast<uint32_t>(base_vertex),
                                               .vertex_count = static_cast<uint32_t>(known.size()),
                                               .min = whole.Extent().min,
                                               .max = whole.Extent().max}};
        // The set is walked in the same ascending order in which VertexOf counts its slots.
        for (const int bone : batch.bones) record.palette[record.palette_size++] = static_cast<uint8_t>(bone);
        batches_.push_back(record);
    }

    Bytes VertexChunk() const {
        if (plan_.skinned) return VertexTable(vertices_, gpmfile::kVertexSkinned);
        std::vector<GpmVertex> rigid;
        // The order is kept, so the tangent frames, which are worked out from `vertices_`, still
        // match by index.
        for (const GpmSkinVertex& v : vertices_) rigid.push_back({v.position, v.normal, {v.uv[0], v.uv[1]}});
        return VertexTable(rigid, 0);
    }

    template <class Vertex>
    Bytes VertexTable(const std::vector<Vertex>& vertices, uint32_t format) const {
        if (!needs_frames_) return TableChunk("VERT", vertices, format);
        struct FramedVertex {
            Vertex vertex;
            GpmTangentFrame frame;
        };
        const std::vector<GpmTangentFrame> frames = TangentFrames();
        std::vector<FramedVertex> framed;
        for (size_t i = 0; i < vertices.size(); ++i) framed.push_back({vertices[i], frames[i]});
        return TableChunk("VERT", framed, format | gpmfile::kVertexTangentFrame);
    }

    // Which way the picture's columns and rows run at each vertex.
    std::vector<GpmTangentFrame> TangentFrames() const {
        std::vector<GpmTangentFrame> frames(vertices_.size());
        for (const gpmfile::SkinBatch& record : batches_) {
            const gpmfile::Batch& batch = record.batch;
            for (uint32_t i = 0; i + 2 < batch.index_count; i += 3) {
                const uint16_t* const corners = &indices_[batch.first_index + i];
                const auto at = [&](int n) -> const GpmSkinVertex& {
                    return vertices_[batch.base_vertex + corners[n]];
                };
                const Vec3 a = at(1).position - at(0).position, b = at(2).position - at(0).position;
                const float au = at(1).uv[0].u - at(0).uv[0].u, av = at(1).uv[0].v - at(0).uv[0].v;
                const float bu = at(2).uv[0].u - at(0).uv[0].u, bv = at(2).uv[0].v - at(0).uv[0].v;
                // Only the sign of the picture's area is used, not a division by it: a mirrored
                // picture still gets the right direction, large triangles weigh more, and a
                // triangle without any picture area does no harm.
                const float side = au * bv - bu * av < 0 ? -1.0f : 1.0f;
                for (int n = 0; n < 3; ++n) {
                    GpmTangentFrame& frame = frames[batch.base_vertex + corners[n]];
                    // With a running along u and b along v (au = bv = 1, av = bu = 0) this adds a
                    // to the tangent and b to the binormal.
                    frame.tangent += (a * bv - b * av) * side;
                    frame.binormal += (b * au - a * bu) * side;
                }
            }
        }
        for (size_t i = 0; i < frames.size(); ++i) {
            const Vec3 normal = vertices_[i].normal;
            // Each axis is made square to the normal, but not to the other one, so a slanted
            // picture keeps its slant.
            for (Vec3* axis : {&frames[i].tangent, &frames[i].binormal}) {
                *axis = *axis - normal * vec_Dot(*axis, normal);
                // A plain colour has no columns: any way along the surface will do.
                if (Length(*axis) < 1e-6f) *axis = vec_Cross(normal, Vec3{normal.y, normal.z, -normal.x});
                *axis = Unit(*axis);
            }
        }
        return frames;
    }

    Bytes BatchChunk() const {
        // Skinned records carry their palette; rigid ones are written without it.
        if (plan_.skinned) return TableChunk("STRP", batches_);
        std::vector<gpmfile::Batch> rigid;
        for (const gpmfile::SkinBatch& record : batches_) rigid.push_back(record.batch);
        return TableChunk("STRP", rigid);
    }

    const ModelPlan& plan_;
    const Level& level_;
    SharedTables& shared_;
    bool needs_frames_ = false;

    // In the skinned form, of which the rigid one is a part.
    std::vector<GpmSkinVertex> vertices_;
    std::vector<gpmfile::SkinBatch> batches_;
    std::vector<uint16_t> indices_;
};

}  // namespace

Bytes LevelChunk(const ModelPlan& plan, const Level& level, SharedTables& shared) {
    return LevelWriter(plan, level, shared).Write();
}

}  // namespace models
