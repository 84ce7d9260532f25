// tools/clips/clip.cpp
#include "tools/clips/clip.h"

#include <cmath>
#include <numbers>
#include <stdexcept>

#include "characters/animation/action_table.h"

namespace clips {
namespace {

constexpr uint32_t kRate = 31;
constexpr float kRootKeyPerMetreASecond = 2 / 62.5f;
constexpr float kEyeAboveKey = 0.125f;

// The file's axes are left, up and forward.
Vec3 InFileAxes(Vec3 v) { return {v.y, v.z, v.x}; }
Quat InFileAxes(Quat q) { return {q.y, q.z, q.x, q.w}; }

bool IsSame(Quat a, Quat b) { return std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w) > 1 - 1e-7f; }

// A key for every frame; but one for all the frames through which the bone keeps still.
BoneKeyIndex WriteKeys(ByteWriter& out, const Clip& clip, size_t bone) {
    const auto at = [&](size_t frame) { return InFileAxes(clip.frames[frame].bones[bone].turn.AsQuat()); };
    std::vector<Quat> rotations = {at(0)};
    std::vector<uint16_t> durations;
    for (size_t frame = 1; frame < clip.frames.size(); ++frame) {
        const size_t count = rotations.size();
        if (count >= 2 && IsSame(rotations[count - 2], at(frame)) && IsSame(rotations[count - 1], at(frame))) {
            ++durations.back();
            continue;
        }
        rotations.push_back(at(frame));
        durations.push_back(1);
    }

    BoneKeyIndex index = {.count = static_cast<uint16_t>(durations.size())};
    index.rotations_at = static_cast<uint32_t>(out.Size());
    for (const Quat& rotation : rotations) out.Write(rotation);
    index.durations_at = static_cast<uint32_t>(out.Size());
    for (const uint16_t duration : durations) out.U16(duration);
    out.Align(4);
    return index;
}

void WriteRows(ByteWriter& out, const Clip& clip) {
    for (size_t bone = 0; bone < clip.frames[0].bones.size(); ++bone) {
        BoneRow row = {.reference = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}};
        ("BONE" + std::to_string(bone)).copy(row.name, sizeof row.name - 1);
        out.Write(row);
    }
    if (!clip.has_positions) return;
    for (const ClipFrame& frame : clip.frames) {
        for (const Frame& bone : frame.bones) out.Write(InFileAxes(bone.origin));
    }
}

void WriteRootKeys(ByteWriter& out, const Clip& clip) {
    for (const ClipFrame& frame : clip.frames) {
        const Vec3 step = InFileAxes(frame.velocity) * kRootKeyPerMetreASecond;
        out.Write(RootKey{step.x, step.y, step.z, frame.height, frame.eye_height - kEyeAboveKey, frame.markers});
    }
}

}  // namespace

Clip Clip::Marked(AnimMarker marker, std::initializer_list<int> at_frames) const {
    Clip marked = *this;
    for (const int frame : at_frames) marked.frames.at(frame).markers.Set(marker);
    return marked;
}

Bytes EncodeClip(const Clip& clip) {
    FlagSet<TrackFlag> flags = {};
    flags.SetIf(clip.loops, TrackFlag::kLoop);
    flags.SetIf(clip.has_positions, TrackFlag::kHasPositions);
    const auto frames = static_cast<uint32_t>(clip.frames.size() - 1);
    BoneFileHeader header = {.rate = kRate,
                             .frames = frames,
                             .flags = static_cast<uint16_t>(flags.Bits()),
                             .bone_count = static_cast<uint32_t>(clip.frames[0].bones.size()),
                             .rows_at = sizeof header,
                             .event_count = 1,
                             .frames_per_root_key = 1,
                             .frames_per_event = frames,
                             .spare_table_at = sizeof header};
    ByteWriter out;
    const auto here = [&] { return static_cast<uint32_t>(out.Size()); };
    out.Zeros(sizeof header);
    WriteRows(out, clip);

    std::vector<BoneKeyIndex> index;
    for (size_t bone = 0; bone < header.bone_count; ++bone) index.push_back(WriteKeys(out, clip, bone));
    header.key_index_at = here();
    for (const BoneKeyIndex& row : index) out.Write(row);
    header.root_keys_at = here();
    WriteRootKeys(out, clip);
    header.events_at = here();
    out.Write(EventFrame{.ids_at = sizeof header});

    std::memcpy(out.bytes.data(), &header, sizeof header);
    return out.bytes;
}

MapWriter::MapWriter(GameFiles& game, std::string name, std::string file_prefix)
    : game_(game), name_(std::move(name)), prefix_(std::move(file_prefix)) {
    if (game_.packed.contains(name_)) throw std::runtime_error("two maps are called " + name_);
}

void MapWriter::Add(int32_t action, std::string_view clip_name, const Clip& clip, int count) {
    const Bytes bytes = EncodeClip(clip);
    auto file = std::ranges::find(game_.packed, bytes, [](const auto& entry) -> const Bytes& { return entry.second; });
    if (file == game_.packed.end()) {
        const std::string name = prefix_ + std::string(clip_name) + ".bad";
        if (game_.packed.contains(name)) throw std::runtime_error("two clips are called " + name);
        file = game_.packed.emplace(name, bytes).first;
    }

    Bytes& map = game_.packed[name_];
    for (int32_t id = action; id < action + count; ++id) {
        const Bytes line =
            WithCrLf("anim_" + std::string(action_table::kActions.names.at(id)) + " " + file->first + "\n");
        map.insert(map.end(), line.begin(), line.end());
    }
}

float Sine(float turns) { return std::sin(turns * 2 * std::numbers::pi_v<float>); }

}  // namespace clips
