// cine/script/reader.cpp
#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/markers.h"
#include "cine/events/texts.h"
#include "cine/fonts.h"
#include "cine/player.h"
#include "cine/script/flag_names.h"
#include "cine/script/script.h"
#include "core/error_log.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "session/game_record.h"

namespace {

constexpr int32_t kAnglesPerDegree = 11930465;
struct Named {
    std::string_view word;
    int32_t value;
};

constexpr Named kFades[] = {{"FADEIN", 1}, {"FADEOUT", 2}, {"FADESTAY", 3}};
constexpr Named kSources[] = {{"IMAGE", 0}, {"RGB", 1}};
constexpr Named kCameras[] = {{"CAMERA0", 0}, {"CAMERA1", 1}, {"CAMERA2", 2}, {"CAMERA3", 3}};

using enum CineEventType;
constexpr CineEventType kNoType = {};
constexpr auto kUnknownType = static_cast<CineEventType>(-1);  // of a block whose name says nothing

constexpr std::pair<std::string_view, CineEventType> kBlocks[] = {
    {"CHAPTERMARKER", kChapterMarker}, {"EDITFADE", kEditFade},     {"IMAGEFADE", kImageFade},
    {"LETTERBOX", kLetterbox},         {"MOVECAMERA", kMoveCamera}, {"MOVEOBJECT", kMoveObject},
    {"TELETYPE", kTeletype},           {"TEXTFADE", kTextFade},     {"SUBIMAGEFADE", kSubImageFade},
    {"SOUNDMARKER", kSoundMarker},
};

// What the lines since BEGIN have said. It outlives the block and the file: scripts rely on what was said before.
struct PendingBlock {
    CineEventType type = kNoType;
    CineSpan span;
    FlagSet<CineEventFlag> flags = {};
    std::string text;
    int32_t a = 0, b = 0, c = 0;
    Argb color = 0;
    float curve_parameter = 0;
    GPointF point = {}, size = {};
    CineCameraEnd begin, end;
    gfx::Rect area = {};
    int32_t object_key = 0;
};

PendingBlock g_pending;
bool g_all_understood = true;

void Report(const ParseTokens& line, int index, std::string_view problem) {
    line.Report(index, problem);
    g_all_understood = false;
}

// Values

void ReadNamed(const ParseTokens& line, std::span<const Named> names, int32_t& value) {
    const auto name = std::ranges::find_if(names, [&](const Named& row) { return line.Is(1, row.word); });
    if (name == names.end()) return Report(line, 1, "no such value");
    value = name->value;
}

int32_t Length(const ParseTokens& line, int index) {
    return static_cast<int32_t>(static_cast<int64_t>(std::clamp(line.Real(index) * kFixOne, -9e18, 9e18)));
}

FixVec3 Point(const ParseTokens& line, int index) {
    return {Length(line, index), Length(line, index + 1), Length(line, index + 2)};
}

// Whole degrees, on purpose. The two ways to say an angle beyond half a turn must come out alike.
int32_t Angle(const ParseTokens& line, int index) {
    const int32_t degrees = line.Int(index) % 360;
    return (degrees > 180 ? degrees - 360 : degrees) * kAnglesPerDegree;
}

CineAngles Angles(const ParseTokens& line, int index) {
    return {Angle(line, index), Angle(line, index + 1), Angle(line, index + 2)};
}

Placement Place(const ParseTokens& line) {
    const CineAngles angles = Angles(line, 4);
    return {Point(line, 1), angles.yaw, angles.pitch, angles.roll};
}

CineObjectLink Link(const ParseTokens& line) {
    CineObjectLink link;
    link.position_mode = static_cast<CinePositionMode>(line.Int(1));
    link.position_object.Find(line.Int(2));
    link.offset = Point(line, 3);
    link.angle_mode = static_cast<CineAngleMode>(line.Int(6));
    link.angle_object.Find(line.Int(7));
    link.angles = Angles(line, 8);
    link.base = Angles(line, 11);
    return link;
}

GPointF ScreenPoint(const ParseTokens& line) {
    return {static_cast<float>(line.Int(1)), static_cast<float>(line.Int(2))};
}

// Keys

using Read = void (*)(PendingBlock&, const ParseTokens&);

constexpr Read kText = [](PendingBlock& p, const ParseTokens& t) { p.text = t.Word(1); };
constexpr Read kFade = [](PendingBlock& p, const ParseTokens& t) { ReadNamed(t, kFades, p.a); };
constexpr Read kCamera = [](PendingBlock& p, const ParseTokens& t) { ReadNamed(t, kCameras, p.a); };
constexpr Read kNumberA = [](PendingBlock& p, const ParseTokens& t) { p.a = t.Int(1); };
constexpr Read kNumberB = [](PendingBlock& p, const ParseTokens& t) { p.b = t.Int(1); };
constexpr Read kNumberC = [](PendingBlock& p, const ParseTokens& t) { p.c = t.Int(1); };
constexpr Read kPoint = [](PendingBlock& p, const ParseTokens& t) { p.point = ScreenPoint(t); };

void ReadColor(PendingBlock& pending, const ParseTokens& line) {
    const auto channel = [&](int index) { return static_cast<Argb>(line.Int(index)) & 255; };
    pending.color = 0xFF000000 | channel(1) << 16 | channel(2) << 8 | channel(3);
}

// FOV and curve count only when their lines come after this one, on purpose.
void ReadCameraEnd(PendingBlock& pending, const ParseTokens& line) {
    pending.end.at = Place(line);
    pending.c = kCineFov;
    pending.b = 0;
    pending.curve_parameter = 0;
}

void ReadArea(PendingBlock& pending, const ParseTokens& line) {
    pending.area = {line.Int(1), line.Int(2), line.Int(3), line.Int(4)};
}

struct BlockKey {
    CineEventType type;
    std::string_view word;
    Read read;
};

constexpr BlockKey kKeys[] = {
    {kImageFade, "FILENAME", kText},
    {kImageFade, "FADETYPE", kFade},
    {kImageFade, "FADESOURCE", [](PendingBlock& p, const ParseTokens& t) { ReadNamed(t, kSources, p.c); }},
    {kImageFade, "RGB", ReadColor},
    {kImageFade, "PAUSETICKS", kNumberB},
    {kLetterbox, "FADETYPE", kFade},
    {kMoveCamera, "CINDEX", kCamera},
    {kMoveCamera, "CINDEX_BEGIN", kCamera},
    {kMoveCamera, "CBEGIN", [](PendingBlock& p, const ParseTokens& t) { p.begin.at = Place(t); }},
    {kMoveCamera, "CEND", ReadCameraEnd},
    {kMoveCamera, "CBEGIN_COM", [](PendingBlock& p, const ParseTokens& t) { p.begin.link = Link(t); }},
    {kMoveCamera, "CEND_COM", [](PendingBlock& p, const ParseTokens& t) { p.end.link = Link(t); }},
    {kMoveCamera, "FOV", kNumberC},
    {kMoveCamera, "CURVE_TYPE", kNumberB},
    {kMoveCamera, "CURVE_PARAM", [](PendingBlock& p, const ParseTokens& t) { p.curve_parameter = t.Float(1); }},
    {kEditFade, "CINDEX", kCamera},
    {kEditFade, "CINDEX_BEGIN", kCamera},
    {kEditFade, "CINDEX_END", [](PendingBlock& p, const ParseTokens& t) { ReadNamed(t, kCameras, p.c); }},
    {kTeletype, "TTID", kText},
    {kTeletype, "TEXT_POINT", kPoint},
    {kTeletype, "FONTINDEX", kNumberA},
    {kTextFade, "TTID", kText},
    {kTextFade, "TEXT_POINT", kPoint},
    {kTextFade, "TEXT_DIMENSION", [](PendingBlock& p, const ParseTokens& t) { p.size = ScreenPoint(t); }},
    {kTextFade, "FONTINDEX", kNumberA},
    {kTextFade, "FADEIN_TICKS", kNumberC},
    {kTextFade, "FADEOUT_TICKS", kNumberB},
    {kSubImageFade, "FILENAME", kText},
    {kSubImageFade, "IMAGE_RECT", ReadArea},
    {kSubImageFade, "FADEIN_TICKS", kNumberC},
    {kSubImageFade, "FADEOUT_TICKS", kNumberB},
    {kSubImageFade, "PAUSETICKS", kNumberA},
    {kMoveObject, "OBJECT_SSN", [](PendingBlock& p, const ParseTokens& t) { p.object_key = t.Int(1); }},
    {kMoveObject, "OBJECT_BEGIN", [](PendingBlock& p, const ParseTokens& t) { p.begin.at = Place(t); }},
    {kMoveObject, "OBJECT_END", [](PendingBlock& p, const ParseTokens& t) { p.end.at = Place(t); }},
};

// Blocks

void BuildImageFade(const PendingBlock& p) {
    auto& event = cine_New<CineImageFade>(p.span);
    event.file = p.text;
    event.fade = static_cast<CineFade>(p.a);
    event.pause = p.b;
    event.source = static_cast<CineFadeSource>(p.c);
    event.color = p.color;
}

void BuildCamera(const PendingBlock& p) {
    const CineCameraPath path = {.camera = cine_ValidCamera(p.a),
                                 .begin = p.begin,
                                 .end = p.end,
                                 .fov = p.c,
                                 .curve = static_cast<CineCurve>(p.b),
                                 .curve_parameter = p.curve_parameter};
    if (CineEditor.open) {
        cine_NewMoveCamera(p.span, path);
    } else {
        cine_NewPlayCamera({p.span.start - kCameraLead, p.span.duration}, path);
    }
}

void BuildEditFade(const PendingBlock& p) {
    auto& event = cine_New<CineEditFade>(p.span);
    event.from_camera = cine_ValidCamera(p.a);
    event.to_camera = cine_ValidCamera(p.c);
}

void BuildTeletype(const PendingBlock& p) {
    auto& event = cine_New<CineTeletype>(p.span);
    event.SetText(p.text);
    event.at = p.point;
    event.font = std::max(cine_ValidFont(p.a), 0);
}

void BuildTextFade(const PendingBlock& p) {
    auto& event = cine_New<CineTextFade>(p.span);
    event.SetText(p.text);
    event.at = p.point;
    event.size = p.size;
    event.font = cine_ValidFont(p.a);
    event.fade_in = p.c;
    event.fade_out = p.b;
    event.flags = p.flags;
}

void BuildSubImageFade(const PendingBlock& p) {
    auto& event = cine_New<CineSubImageFade>(p.span);
    event.file = p.text;
    event.area = p.area;
    event.fade_in = p.c;
    event.fade_out = p.b;
    event.pause = p.a;
}

void BuildMoveObject(const PendingBlock& p) {
    auto& event = cine_New<CineMoveObject>(p.span);
    event.object_key = p.object_key;
    event.from = p.begin.at;
    event.to = p.end.at;
}

// False for what a game does not play.
bool Build(const PendingBlock& pending) {
    switch (pending.type) {
        case kImageFade: return BuildImageFade(pending), true;
        case kLetterbox: cine_New<CineLetterbox>(pending.span).fade = static_cast<CineFade>(pending.a); return true;
        case kMoveCamera: return BuildCamera(pending), true;
        case kEditFade: return BuildEditFade(pending), true;
        case kTeletype: return BuildTeletype(pending), true;
        case kChapterMarker: return cine_New<CineChapterMarker>({pending.span.start, kChapterTicks}), true;
        case kTextFade: return BuildTextFade(pending), true;
        default: break;
    }
    if (!CineEditor.open) return false;
    switch (pending.type) {
        case kSubImageFade: return BuildSubImageFade(pending), true;
        case kSoundMarker: return cine_New<CineSoundMarker>(pending.span), true;
        case kMoveObject: return BuildMoveObject(pending), true;
        default: return false;
    }
}

void BeginBlock(const ParseTokens& line) {
    if (g_pending.type != kNoType) Report(line, 0, "the block before this one has no END, and is passed over");
    const auto block = std::ranges::find_if(kBlocks, [&](const auto& row) { return line.Is(1, row.first); });
    g_pending.type = block == std::end(kBlocks) ? kUnknownType : block->second;
    if (g_pending.type == kUnknownType) Report(line, 1, "no such block");
    if (g_pending.type == kMoveCamera) g_pending.begin.link = g_pending.end.link = {};
}

// False where the reading ends. In a game it does so on purpose at a block that it does not play, and at one that
// nobody knows: scripts may keep there what a game shall not show. The editor reads on, or saving would drop the rest.
bool EndBlock(const ParseTokens& line) {
    if (g_pending.type == kNoType) Report(line, 0, "there is no block to end");
    const bool goes_on = Build(g_pending) || CineEditor.open;
    if (!goes_on) Report(line, 0, "a game does not play such a block, nor what comes after it");
    g_pending.span = {};
    g_pending.flags = {};
    g_pending.type = kNoType;
    return goes_on;
}

template <class Flag>
void AddFlags(const ParseTokens& line, std::span<const CineFlagName<Flag>> names, FlagSet<Flag>& flags) {
    for (int word = 1; line.Has(word); ++word) {
        const auto name = std::ranges::find_if(names, [&](const auto& row) { return line.Is(word, row.text); });
        name == names.end() ? Report(line, word, "no such flag") : flags.Set(name->flag);
    }
}

// The lines that any place may have.
constexpr std::pair<std::string_view, void (*)(const ParseTokens&)> kCommonKeys[] = {
    {"BACKUP_DIR", [](const ParseTokens& t) { CinePlayer.backup_folder = t.Word(1); }},
    {"EDITOR_FLAGS",
     [](const ParseTokens& t) { AddFlags<CineEditorFlag>(t, CineEditorFlagNames, CinePlayer.editor_flags); }},
    {"PRIMARYCAMERA_INDEX", [](const ParseTokens& t) { ReadNamed(t, kCameras, CinePlayer.primary_camera); }},
    {"BEGIN", BeginBlock},
    {"TICKS_START", [](const ParseTokens& t) { g_pending.span.start = t.Int(1); }},
    {"TICKS_DURATION", [](const ParseTokens& t) { g_pending.span.duration = t.Int(1); }},
    {"FLAGS", [](const ParseTokens& t) { AddFlags<CineEventFlag>(t, CineEventFlagNames, g_pending.flags); }},
};

int cine_ReadLine(const ParseTokens* line, int) {
    constexpr int kStop = 1;
    if (!line) return 0;
    if (line->Is(0, "END")) return EndBlock(*line) ? 0 : kStop;
    for (const auto& [word, read] : kCommonKeys) {
        if (line->Is(0, word)) return read(*line), 0;
    }
    for (const BlockKey& key : kKeys) {
        if (key.type == g_pending.type && line->Is(0, key.word)) return key.read(g_pending, *line), 0;
    }
    if (g_pending.type != kUnknownType) Report(*line, 0, "no such key here");
    return 0;
}

}  // namespace

bool cine_Load(std::string_view file) {
    const std::string name = file.empty() ? sys_ChangeExt(FileExt("cin"), GameRecord.mission_file) : std::string(file);
    g_all_understood = true;
    ParseASCIIFile(name, cine_ReadLine, kTextSeed);
    if (std::exchange(g_pending.type, kNoType) != kNoType) {
        sys_ReportError("%s: its last block has no END, and is passed over", name.c_str());
        g_all_understood = false;
    }

    CinePlayer.camera = CinePlayer.primary_camera;
    if (CinePlayer.editor_flags.Has(CineEditorFlag::kUseSystemEvents)) cine_RenewSystemEvents();
    cine_RefreshFov();
    cine_PrepareAll();
    return g_all_understood;
}
