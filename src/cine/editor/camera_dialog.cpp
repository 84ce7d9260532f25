// cine/editor/camera_dialog.cpp
#include "cine/editor/camera_dialog.h"

#include <cmath>
#include <string>

#include "cine/editor/editor.h"
#include "cine/editor/fields.h"
#include "cine/events/cameras.h"
#include "cine/script/writing.h"
#include "code/dcb.h"
#include "code/objects/frames.h"
#include "code/objects/search.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/text.h"
#include "platform/dialogs/box.h"

namespace {

using enum PlControlKind;

constexpr int kCameraNumber = 1219, kTimeCurve = 1234;

constexpr CineNamedValue CineCurveNames[] = {{"Linear", 0}, {"Ease Out", 2}, {"Ease In", 1}, {"S-curve", 3}};
constexpr CineNamedValue CinePositionModeNames[] = {{"Set", 0}, {"Relative", 1}, {"Attached", 2}};
constexpr CineNamedValue CineAngleModeNames[] = {{"Set", 0}, {"Linked", 1}, {"Target", 2}, {"Shaky", 3}};

// The controls of one end. Those of three numbers begin at the id that is given.
struct EndFields {
    const char* title;
    const char* name;  // in messages
    int use_position, position_type, position_object, offset;
    int use_facing, angle_type, angle_object, angle, angle_offset;
};

constexpr EndFields kBeginFields = {
    "Starting Orientation", "Starting", 1232, 1237, 1238, 1247, 1239, 1236, 1240, 1259, 1250};
constexpr EndFields kEndFields = {"Ending Orientation", "Ending", 1241, 1243, 1244, 1253, 1245, 1242, 1246, 1265, 1256};

constexpr int kRowsOfEnd = 26;

constexpr std::array<PlControlRow, kRowsOfEnd> RowsOf(const EndFields& f, int y) {
    return {{
        {0, kGroupBox, f.title, 6, y, 320, 92},
        {0, kLabel, "Position Type", 14, y + 13, 52, 8},
        {f.position_type, kDropDown, "", 66, y + 11, 60, 12},
        {0, kLabel, "Object SSN", 134, y + 13, 44, 8},
        {f.position_object, kTextField, "", 180, y + 11, 40, 12},
        {f.use_position, kButton, "Use Current Position", 230, y + 10, 88, 14},
        {0, kLabel, "Offset", 14, y + 30, 50, 8},
        {0, kLabel, "X", 66, y + 30, 8, 8},
        {f.offset, kTextField, "", 74, y + 28, 50, 12},
        {0, kLabel, "Y", 130, y + 30, 8, 8},
        {f.offset + 1, kTextField, "", 138, y + 28, 50, 12},
        {0, kLabel, "Z", 194, y + 30, 8, 8},
        {f.offset + 2, kTextField, "", 202, y + 28, 50, 12},
        {0, kLabel, "Angle Type", 14, y + 47, 52, 8},
        {f.angle_type, kDropDown, "", 66, y + 45, 60, 12},
        {0, kLabel, "Object SSN", 134, y + 47, 44, 8},
        {f.angle_object, kTextField, "", 180, y + 45, 40, 12},
        {f.use_facing, kButton, "Use Current Facing", 230, y + 44, 88, 14},
        {0, kLabel, "Angle   Y, P, R", 14, y + 64, 52, 8},
        {f.angle, kTextField, "", 74, y + 62, 50, 12},
        {f.angle + 1, kTextField, "", 138, y + 62, 50, 12},
        {f.angle + 2, kTextField, "", 202, y + 62, 50, 12},
        {0, kLabel, "Offset  Y, P, R", 14, y + 79, 52, 8},
        {f.angle_offset, kTextField, "", 74, y + 77, 50, 12},
        {f.angle_offset + 1, kTextField, "", 138, y + 77, 50, 12},
        {f.angle_offset + 2, kTextField, "", 202, y + 77, 50, 12},
    }};
}

constexpr auto AllRows() {
    constexpr auto kHead = cine_WithTimes(332, {
                                                   {0, kLabel, "Camera Number", 134, 8, 60, 8},
                                                   {kCameraNumber, kDropDown, "", 196, 6, 40, 12},
                                                   {0, kLabel, "Time Curve", 134, 24, 60, 8},
                                                   {kTimeCurve, kDropDown, "", 196, 22, 60, 12},
                                               });
    std::array<PlControlRow, kHead.size() + 2 * kRowsOfEnd> rows = {};
    size_t at = 0;
    for (const PlControlRow& row : kHead) rows[at++] = row;
    for (const PlControlRow& row : RowsOf(kBeginFields, 56)) rows[at++] = row;
    for (const PlControlRow& row : RowsOf(kEndFields, 154)) rows[at++] = row;
    return rows;
}

constexpr auto kRows = AllRows();

CineCameraPath& PathOf(CineEvent& event) { return static_cast<CineMoveCamera&>(event).path; }

// Three numbers in a row

std::string ShowLength(int32_t length) { return text_Format("%.3f", {length / double{kFixOne}}); }
std::string ShowAngle(int32_t angle) { return text_Format("%.1f", {cine_Degrees(angle)}); }

// Kept to 32 bits; a number that no place or angle can have reads as 0.
int32_t ReadScaled(PlDialog& dialog, int id, double scale) {
    const double value = parse_Real(dialog.Control(id).text) * scale;
    return std::abs(value) < 9e18 ? static_cast<int32_t>(static_cast<int64_t>(value)) : 0;
}

void ShowPoint(PlDialog& dialog, int id, FixVec3 point) {
    for (const int32_t length : {point.x, point.y, point.z}) dialog.Control(id++).text = ShowLength(length);
}

FixVec3 ReadPoint(PlDialog& dialog, int id) {
    const auto read = [&](int offset) { return ReadScaled(dialog, id + offset, kFixOne); };
    return {read(0), read(1), read(2)};
}

void ShowAngles(PlDialog& dialog, int id, const CineAngles& angles) {
    for (const int32_t angle : {angles.yaw, angles.pitch, angles.roll}) dialog.Control(id++).text = ShowAngle(angle);
}

CineAngles ReadAngles(PlDialog& dialog, int id) {
    constexpr double kAnglesPerDegree = 4294967296 / 360.0;
    const auto read = [&](int offset) { return ReadScaled(dialog, id + offset, kAnglesPerDegree); };
    return {read(0), read(1), read(2)};
}

void EnableRow(PlDialog& dialog, int id, bool enabled) {
    for (int field = id; field < id + 3; ++field) {
        dialog.Control(field).enabled = enabled;
        if (!enabled) dialog.Control(field).text.clear();
    }
}

void ShowObject(PlDialog& dialog, int id, bool enabled, int32_t key) {
    dialog.Control(id).enabled = enabled;
    dialog.Control(id).text = enabled ? cine_ShowNumber(key) : "";
}

CineAngles AnglesOf(const Placement& at) { return {at.yaw, at.pitch, at.roll}; }

// Groups

CinePositionMode PositionMode(PlDialog& dialog, const EndFields& fields) {
    return static_cast<CinePositionMode>(cine_GetComboValue(fields.position_type, dialog));
}

CineAngleMode AngleMode(PlDialog& dialog, const EndFields& fields) {
    return static_cast<CineAngleMode>(cine_GetComboValue(fields.angle_type, dialog));
}

bool NeedsObject(CineAngleMode mode) { return mode == CineAngleMode::kLinked || mode == CineAngleMode::kTarget; }

void ShowPositionGroup(PlDialog& dialog, const EndFields& fields, const CineCameraEnd& end) {
    const bool set = PositionMode(dialog, fields) == CinePositionMode::kSet;
    ShowObject(dialog, fields.position_object, !set, end.link.position_object.key);
    ShowPoint(dialog, fields.offset, set ? end.at.pos : end.link.offset);
}

void ShowAngleGroup(PlDialog& dialog, const EndFields& fields, const CineCameraEnd& end) {
    const CineAngleMode mode = AngleMode(dialog, fields);
    const bool object = NeedsObject(mode);
    ShowObject(dialog, fields.angle_object, object, end.link.angle_object.key);
    EnableRow(dialog, fields.angle, !object);
    EnableRow(dialog, fields.angle_offset, mode != CineAngleMode::kSet);
    if (!object) ShowAngles(dialog, fields.angle, mode == CineAngleMode::kSet ? AnglesOf(end.at) : end.link.base);
    if (mode != CineAngleMode::kSet) ShowAngles(dialog, fields.angle_offset, end.link.angles);
}

void Complain(const std::string& text) { pl_Box({.caption = "Error", .text = text, .kind = PlBoxKind::kError}); }

bool FindObject(PlDialog& dialog, int field, CineObjectRef& object, const EndFields& fields, const char* what) {
    object.Find(cine_ReadNumber(field, dialog));
    if (object.Get()) return true;
    Complain(std::string("The ") + fields.name + " " + what + " Object SSN is invalid");
    return false;
}

bool StorePosition(PlDialog& dialog, const EndFields& fields, CineCameraEnd& end) {
    end.link.position_mode = PositionMode(dialog, fields);
    const bool set = end.link.position_mode == CinePositionMode::kSet;
    if (!set && !FindObject(dialog, fields.position_object, end.link.position_object, fields, "Position")) return false;
    (set ? end.at.pos : end.link.offset) = ReadPoint(dialog, fields.offset);
    return true;
}

bool StoreAngles(PlDialog& dialog, const EndFields& fields, CineCameraEnd& end) {
    const CineAngleMode mode = end.link.angle_mode = AngleMode(dialog, fields);
    if (NeedsObject(mode) && !FindObject(dialog, fields.angle_object, end.link.angle_object, fields, "Angle"))
        return false;
    if (mode == CineAngleMode::kSet) {
        const CineAngles angles = ReadAngles(dialog, fields.angle);
        end.at = {end.at.pos, angles.yaw, angles.pitch, angles.roll};
        if (&fields == &kBeginFields) end.link.base = angles;
        return true;
    }
    if (mode == CineAngleMode::kShaky) end.link.base = ReadAngles(dialog, fields.angle);
    end.link.angles = ReadAngles(dialog, fields.angle_offset);
    return true;
}

// "Use Current ..." changes the shot at once, on purpose: the picture shows it, and "Cancel" does not take it back.

DCB* ObjectOf(PlDialog& dialog, int field) {
    DCB* object = dcb_FindByKey(cine_ReadNumber(field, dialog));
    if (!object)
        Complain(
            "An invalid Object SSN was entered!  If you feel you have received this message in error, please check the "
            "number and try again.");
    return object;
}

FixVec3 OffsetFrom(DCB& object, CinePositionMode mode, FixVec3 at) {
    if (mode == CinePositionMode::kRelative) return at - object.loc.pos;
    const FixVec3 seen = mtx_TransformPointFixed(math_MatTransposeInv(dcb_CurrentMatrix(object)), at);
    return {-seen.x, -seen.y, seen.z};
}

bool UseCurrentPosition(PlDialog& dialog, const EndFields& fields, CineCameraEnd& end) {
    end.at = CineEditor.camera;
    const CinePositionMode mode = PositionMode(dialog, fields);
    FixVec3 shown = end.at.pos;
    if (mode != CinePositionMode::kSet) {
        DCB* object = ObjectOf(dialog, fields.position_object);
        if (!object) return false;
        shown = end.link.offset = OffsetFrom(*object, mode, end.at.pos);
    }
    ShowPoint(dialog, fields.offset, shown);
    return true;
}

bool UseCurrentFacing(PlDialog& dialog, const EndFields& fields, CineCameraEnd& end) {
    end.at = CineEditor.camera;
    const CineAngleMode mode = AngleMode(dialog, fields);
    const CineAngles facing = AnglesOf(end.at);
    if (!NeedsObject(mode)) {
        if (mode == CineAngleMode::kShaky) end.link.base = facing;
        ShowAngles(dialog, fields.angle, facing);
        return true;
    }
    const DCB* object = ObjectOf(dialog, fields.angle_object);
    if (!object) return false;
    CineAngles from = AnglesOf(object->loc);
    if (mode == CineAngleMode::kTarget) {
        const FixVec3 eye = end.at.pos, target = object->loc.pos;
        from = {cine_YawTowards(eye, target), cine_PitchTowards(eye, target, facing.yaw), 0};
    }
    end.link.angles = {facing.yaw - from.yaw, facing.pitch - from.pitch, facing.roll - from.roll};
    ShowAngles(dialog, fields.angle_offset, end.link.angles);
    return true;
}

void ReactOnEnd(PlDialog& dialog, const EndFields& fields, CineCameraEnd& end, CineEvent& event, PlDialogEvent what) {
    if (what == PlDialogEvent{PlDialogEvent::kSelected, fields.position_type}) ShowPositionGroup(dialog, fields, end);
    if (what == PlDialogEvent{PlDialogEvent::kSelected, fields.angle_type}) ShowAngleGroup(dialog, fields, end);
    const bool changed = (what.Clicked(fields.use_position) && UseCurrentPosition(dialog, fields, end)) ||
                         (what.Clicked(fields.use_facing) && UseCurrentFacing(dialog, fields, end));
    if (changed) event.Update();
}

}  // namespace

const PlDialogLayout kCineCameraDialog = {"Edit Move Camera", 332, 254, kRows};

void cine_LoadCamera(PlDialog& dialog, CineEvent& event) {
    const CineCameraPath& path = PathOf(event);
    cine_FillCombo(kCameraNumber, CineCameraNames, dialog, path.camera);
    cine_FillCombo(kTimeCurve, CineCurveNames, dialog, static_cast<int32_t>(path.curve));
    for (const auto& [fields, end] : {std::pair(&kBeginFields, &path.begin), {&kEndFields, &path.end}}) {
        const CineObjectLink& link = end->link;
        cine_FillCombo(fields->position_type, CinePositionModeNames, dialog, static_cast<int32_t>(link.position_mode));
        cine_FillCombo(fields->angle_type, CineAngleModeNames, dialog, static_cast<int32_t>(link.angle_mode));
        ShowPositionGroup(dialog, *fields, *end);
        ShowAngleGroup(dialog, *fields, *end);
    }
}

void cine_ReactOnCamera(PlDialog& dialog, CineEvent& event, PlDialogEvent what) {
    ReactOnEnd(dialog, kBeginFields, PathOf(event).begin, event, what);
    ReactOnEnd(dialog, kEndFields, PathOf(event).end, event, what);
}

bool cine_StoreCamera(PlDialog& dialog, CineEvent& event) {
    CineCameraPath& path = PathOf(event);
    path.camera = cine_ValidCamera(cine_GetComboValue(kCameraNumber, dialog));
    path.curve = static_cast<CineCurve>(cine_GetComboValue(kTimeCurve, dialog));
    return StorePosition(dialog, kBeginFields, path.begin) && StoreAngles(dialog, kBeginFields, path.begin) &&
           StorePosition(dialog, kEndFields, path.end) && StoreAngles(dialog, kEndFields, path.end);
}
