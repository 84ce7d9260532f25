// session/position_history.cpp
#include "session/position_history.h"

#include <algorithm>
#include <string>
#include <vector>

#include "code/dcb.h"
#include "core/byte_reader.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "platform/files.h"
#include "server/players.h"
#include "session/game_record.h"

namespace {

constexpr size_t kBufferBytes = 1 << 20;
constexpr size_t kMostDefined = 128;  // further ones have positions, but no names
constexpr int kMostFiles = 10;        // besides the one without a number
constexpr uint32_t kFormatNumber = 2;
constexpr size_t kMissionNameBytes = 16;

// In the file they read backwards.
enum class Tag : uint32_t {
    kBegin = 0x4245474E,
    kDefinition = 0x50444546,
    kFrame = 0x46424547,
    kPosition = 0x50444154,
    kRespawn = 0x5042524B,
    kRemoval = 0x5052454D,
    kEnd = 0x2E454E44,
};

struct Recorder {
    PlFile file;
    std::vector<uint8_t> buffer;
    std::vector<int32_t> defined;  // the ids of those who have a name
};
Recorder g_recorder;

// A record begins with its tag, its length in 16 bits, and 16 unused ones.
class Record {
public:
    explicit Record(Tag tag) { Put(tag).Put(uint32_t{0}); }

    template <class Field>
    Record& Put(Field field) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&field);
        bytes_.insert(bytes_.end(), bytes, bytes + sizeof field);
        return *this;
    }

    // With zeros up to `size`.
    Record& PutText(std::string_view text, size_t size) {
        text = text.substr(0, size - 1);
        bytes_.insert(bytes_.end(), text.begin(), text.end());
        bytes_.resize(bytes_.size() + size - text.size());
        return *this;
    }

    const std::vector<uint8_t>& Finish() {
        const auto length = static_cast<uint16_t>(bytes_.size());
        std::memcpy(&bytes_[sizeof(Tag)], &length, sizeof length);
        return bytes_;
    }

private:
    std::vector<uint8_t> bytes_;
};

void Flush() {
    g_recorder.file.Write(g_recorder.buffer);
    g_recorder.buffer.clear();
}

void Append(Record& record) {
    if (!g_recorder.file) return;
    const std::vector<uint8_t>& bytes = record.Finish();
    if (g_recorder.buffer.size() + bytes.size() > kBufferBytes) Flush();
    g_recorder.buffer.insert(g_recorder.buffer.end(), bytes.begin(), bytes.end());
}

int32_t IdOf(const DCB& object) { return object.flags.Has(DcbFlag::kPlayer) ? object.net_id : object.ssn; }

bool IsDefined(const DCB& object) { return std::ranges::count(g_recorder.defined, IdOf(object)) > 0; }

// "x.sph", "x1.sph" and so on up to "x10.sph", then "x1.sph" again, whose old file goes.
std::string NextFreeName(std::string_view given) {
    std::string name = sys_ChangeExt(FileExt("sph"), given);
    while (pl_FileInfo(name)) {
        const std::string_view stem = std::string_view(name).substr(0, name.rfind('.'));
        const size_t digits = stem.find_last_not_of("0123456789") + 1;
        const int number = std::atoi(std::string(stem.substr(digits)).c_str()) + 1;
        const bool wrapped = number < 1 || number > kMostFiles;
        name = text_Format("%s%d.sph", {stem.substr(0, digits), wrapped ? 1 : number});
        if (wrapped && (!pl_FileInfo(name) || pl_Delete(name))) break;
        if (wrapped) return {};  // it cannot be replaced
    }
    return name;
}

}  // namespace

bool trackrec_Open(std::string_view given) {
    trackrec_Close();
    const std::string name = NextFreeName(given);
    g_recorder.file = pl_Open(name, PlMode::kCreate);
    if (!g_recorder.file) return false;
    g_recorder.buffer.reserve(kBufferBytes);
    Append(Record(Tag::kBegin).Put(kFormatNumber).PutText(GameRecord.mission_file, kMissionNameBytes));
    return true;
}

void trackrec_Close() {
    if (g_recorder.file) {
        Record end(Tag::kEnd);
        Append(end);
        Flush();
    }
    g_recorder = {};
}

void trackrec_AddPlayer(const DCB& soldier) {
    if (!g_recorder.file || IsDefined(soldier) || g_recorder.defined.size() == kMostDefined) return;
    g_recorder.defined.push_back(IdOf(soldier));
    const std::string name =
        soldier.flags.Has(DcbFlag::kPlayer) ? std::string(soldier.name.view()) : text_Format("#%d", {soldier.ssn});
    const size_t length = name.size() + 1;
    Append(Record(Tag::kDefinition)
               .Put(IdOf(soldier))
               .Put(int32_t{soldier.team})
               .Put(static_cast<uint32_t>(length))
               .PutText(name, length));
}

void trackrec_WriteValue(uint32_t frame) { Append(Record(Tag::kFrame).Put(frame)); }

// In the renderer's axes.
void trackrec_WritePosition(const DCB& soldier) {
    constexpr uint16_t kAims = 0x80;
    const bool aims = soldier.flags.Has(DcbFlag::kWeaponRaised) && server_FindPlayerByObject(soldier);
    const Placement& at = soldier.loc;
    Append(Record(Tag::kPosition)
               .Put(IdOf(soldier))
               .Put(-at.pos.y)
               .Put(at.pos.z)
               .Put(at.pos.x)
               .Put(at.yaw)
               .Put(at.roll)
               .Put(int32_t{0})
               .Put(soldier.flags.Bits())
               .Put(uint16_t{soldier.controlled != nullptr})
               .Put(aims ? kAims : uint16_t{0}));
}

void trackrec_WritePbrk(const DCB& soldier) {
    if (IsDefined(soldier)) Append(Record(Tag::kRespawn).Put(IdOf(soldier)));
}

void trackrec_WritePrem(const DCB& soldier) { Append(Record(Tag::kRemoval).Put(IdOf(soldier))); }
