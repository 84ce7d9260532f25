// cine/editor/event_dialogs.cpp
#include "cine/editor/event_dialogs.h"

#include <algorithm>

#include "cine/editor/camera_dialog.h"
#include "cine/editor/event_types.h"
#include "cine/editor/fields.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "core/math/math.h"

namespace {

using enum PlControlKind;

// The text fields of all dialogs that give a place or a size.
std::string ShowPixels(float length) { return std::to_string(math_Trunc(length)); }
float ReadPixels(int id, PlDialog& dialog) { return static_cast<float>(cine_ReadNumber(id, dialog)); }

CineFade ReadFade(int id, PlDialog& dialog) { return static_cast<CineFade>(cine_GetComboValue(id, dialog)); }

// Image fade

enum ImageField { kPause = 1214, kFile = 1225, kImageFadeType, kUseFile = 1250, kUseColor, kRed, kGreen, kBlue };
constexpr Argb kColorBehindFile = 0xFF303060;

constexpr auto kImageRows = cine_WithTimes(212, {
                                                    {0, kLabel, "Pause", 8, 60, 50, 8},
                                                    {kPause, kTextField, "", 62, 58, 56, 12},
                                                    {0, kLabel, "Fade Type", 8, 78, 50, 8},
                                                    {kImageFadeType, kDropDown, "", 62, 76, 80, 12},
                                                    {kUseFile, kRadioButton, "Use Image File", 8, 96, 90, 12},
                                                    {kUseColor, kRadioButton, "Use Solid Color", 8, 112, 90, 12},
                                                    {kFile, kTextField, "", 102, 96, 102, 12},
                                                    {0, kLabel, "R", 102, 114, 8, 8},
                                                    {kRed, kTextField, "", 110, 112, 24, 12},
                                                    {0, kLabel, "G", 137, 114, 8, 8},
                                                    {kGreen, kTextField, "", 145, 112, 24, 12},
                                                    {0, kLabel, "B", 172, 114, 8, 8},
                                                    {kBlue, kTextField, "", 180, 112, 24, 12},
                                                });

void ShowImageSource(PlDialog& dialog, const CineImageFade& event, CineFadeSource source) {
    const bool file = source == CineFadeSource::kImage;
    dialog.CheckRadio(file ? kUseFile : kUseColor);
    dialog.Control(kFile).text = file ? event.file.view() : "";
    dialog.Control(kFile).enabled = file;
    for (const auto& [field, shift] : {std::pair(kRed, 16), {kGreen, 8}, {kBlue, 0}}) {
        dialog.Control(field).text = file ? "" : std::to_string(event.color >> shift & 255);
        dialog.Control(field).enabled = !file;
    }
}

void LoadImage(PlDialog& dialog, CineEvent& edited) {
    const auto& event = static_cast<CineImageFade&>(edited);
    dialog.Control(kPause).text = cine_ShowTicks(event.pause);
    cine_FillCombo(kImageFadeType, CineFadeTypeNames, dialog, static_cast<int32_t>(event.fade));
    ShowImageSource(dialog, event, event.source);
}

void ReactOnImage(PlDialog& dialog, CineEvent& edited, PlDialogEvent what) {
    const auto& event = static_cast<CineImageFade&>(edited);
    if (what.Clicked(kUseFile)) ShowImageSource(dialog, event, CineFadeSource::kImage);
    if (what.Clicked(kUseColor)) ShowImageSource(dialog, event, CineFadeSource::kColor);
}

bool StoreImage(PlDialog& dialog, CineEvent& edited) {
    auto& event = static_cast<CineImageFade&>(edited);
    const auto channel = [&](int field) { return static_cast<Argb>(cine_ReadNumber(field, dialog)) & 255; };
    event.fade = ReadFade(kImageFadeType, dialog);
    event.pause = cine_ReadTicks(dialog.Control(kPause).text);
    const bool file = dialog.Control(kUseFile).checked;
    event.source = file ? CineFadeSource::kImage : CineFadeSource::kColor;
    event.file = dialog.Control(kFile).text;
    event.color = file ? kColorBehindFile : 0xFF000000 | channel(kRed) << 16 | channel(kGreen) << 8 | channel(kBlue);
    return true;
}

// Letterbox

constexpr int kBarsFadeType = 1224;

constexpr auto kLetterboxRows = cine_WithTimes(187, {
                                                        {0, kLabel, "Fade Type", 8, 60, 50, 8},
                                                        {kBarsFadeType, kDropDown, "", 62, 58, 80, 12},
                                                    });

void LoadLetterbox(PlDialog& dialog, CineEvent& event) {
    const CineFade fade = static_cast<CineLetterbox&>(event).fade;
    cine_FillCombo(kBarsFadeType, CineFadeTypeNames, dialog, static_cast<int32_t>(fade));
}

bool StoreLetterbox(PlDialog& dialog, CineEvent& event) {
    static_cast<CineLetterbox&>(event).fade = ReadFade(kBarsFadeType, dialog);
    return true;
}

// Camera cross-fade

enum CrossFadeField { kToCamera = 1215, kFromCamera = 1218 };

constexpr auto kCrossFadeRows = cine_WithTimes(186, {
                                                        {0, kLabel, "Start Camera", 8, 60, 52, 8},
                                                        {kFromCamera, kDropDown, "", 62, 58, 40, 12},
                                                        {0, kLabel, "End Camera", 8, 78, 52, 8},
                                                        {kToCamera, kDropDown, "", 62, 76, 40, 12},
                                                    });

void LoadCrossFade(PlDialog& dialog, CineEvent& edited) {
    const auto& event = static_cast<CineEditFade&>(edited);
    cine_FillCombo(kFromCamera, CineCameraNames, dialog, event.from_camera);
    cine_FillCombo(kToCamera, CineCameraNames, dialog, event.to_camera);
}

bool StoreCrossFade(PlDialog& dialog, CineEvent& edited) {
    auto& event = static_cast<CineEditFade&>(edited);
    event.from_camera = cine_ValidCamera(cine_GetComboValue(kFromCamera, dialog));
    event.to_camera = cine_ValidCamera(cine_GetComboValue(kToCamera, dialog));
    return true;
}

// Teletype

enum TeletypeField { kTypedId = 1228, kTypedX = 1253, kTypedY };

constexpr auto kTeletypeRows = cine_WithTimes(187, {
                                                       {0, kLabel, "Textool String ID:", 8, 60, 80, 8},
                                                       {kTypedId, kTextField, "", 8, 70, 171, 12},
                                                       {0, kLabel, "X", 8, 92, 10, 8},
                                                       {kTypedX, kTextField, "", 18, 90, 40, 12},
                                                       {0, kLabel, "Y", 68, 92, 10, 8},
                                                       {kTypedY, kTextField, "", 78, 90, 40, 12},
                                                   });

void LoadTeletype(PlDialog& dialog, CineEvent& edited) {
    const auto& event = static_cast<CineTeletype&>(edited);
    dialog.Control(kTypedId).text = event.text_id.view();
    dialog.Control(kTypedX).text = ShowPixels(event.at.x);
    dialog.Control(kTypedY).text = ShowPixels(event.at.y);
}

bool StoreTeletype(PlDialog& dialog, CineEvent& edited) {
    auto& event = static_cast<CineTeletype&>(edited);
    event.at = {ReadPixels(kTypedX, dialog), ReadPixels(kTypedY, dialog)};
    event.SetText(dialog.Control(kTypedId).text);
    return true;
}

// Text fade

enum TextField {
    kTextFadeIn = 1214,
    kTextFadeOut,
    kTextWidth = 1256,
    kTextHeight,
    kTextId = 1259,
    kTextY,
    kTextX,
    kTextFont = 1263,
};

constexpr auto kTextRows = cine_WithTimes(187, {
                                                   {0, kLabel, "Fade In", 8, 60, 40, 8},
                                                   {kTextFadeIn, kTextField, "", 44, 58, 44, 12},
                                                   {0, kLabel, "Fade Out", 96, 60, 40, 8},
                                                   {kTextFadeOut, kTextField, "", 134, 58, 44, 12},
                                                   {0, kLabel, "X", 8, 78, 40, 8},
                                                   {kTextX, kTextField, "", 44, 76, 44, 12},
                                                   {0, kLabel, "Y", 96, 78, 40, 8},
                                                   {kTextY, kTextField, "", 134, 76, 44, 12},
                                                   {0, kLabel, "Width", 8, 96, 40, 8},
                                                   {kTextWidth, kTextField, "", 44, 94, 44, 12},
                                                   {0, kLabel, "Height", 96, 96, 40, 8},
                                                   {kTextHeight, kTextField, "", 134, 94, 44, 12},
                                                   {0, kLabel, "Font", 8, 114, 40, 8},
                                                   {kTextFont, kDropDown, "", 44, 112, 90, 12},
                                                   {0, kLabel, "Textool String ID:", 8, 132, 80, 8},
                                                   {kTextId, kTextField, "", 8, 142, 171, 12},
                                                   {kCineRenderInFront, kCheckBox, "Render In Front", 8, 160, 100, 12},
                                               });

void LoadText(PlDialog& dialog, CineEvent& edited) {
    const auto& event = static_cast<CineTextFade&>(edited);
    dialog.Control(kTextFadeIn).text = cine_ShowTicks(event.fade_in);
    dialog.Control(kTextFadeOut).text = cine_ShowTicks(event.fade_out);
    dialog.Control(kTextX).text = ShowPixels(event.at.x);
    dialog.Control(kTextY).text = ShowPixels(event.at.y);
    dialog.Control(kTextWidth).text = ShowPixels(event.size.x);
    dialog.Control(kTextHeight).text = ShowPixels(event.size.y);
    cine_FillCombo(kTextFont, CineFontNames, dialog, event.font);
    dialog.Control(kTextId).text = event.text_id.view();
}

bool StoreText(PlDialog& dialog, CineEvent& edited) {
    auto& event = static_cast<CineTextFade&>(edited);
    event.fade_in = cine_ReadTicks(dialog.Control(kTextFadeIn).text);
    event.fade_out = cine_ReadTicks(dialog.Control(kTextFadeOut).text);
    event.at = {ReadPixels(kTextX, dialog), ReadPixels(kTextY, dialog)};
    event.size = {ReadPixels(kTextWidth, dialog), ReadPixels(kTextHeight, dialog)};
    event.font = cine_GetComboValue(kTextFont, dialog);
    event.SetText(dialog.Control(kTextId).text);
    return true;
}

// Chapter mark: nothing but its times.

constexpr auto kChapterRows = cine_WithTimes(187, {{0, kLabel, "", 8, 60, 10, 8}});

void LoadChapter(PlDialog& dialog, CineEvent&) {
    dialog.Control(kCineDuration).enabled = dialog.Control(kCineEndFrame).enabled = false;
}

struct EventDialog {
    CineEventType type;
    PlDialogLayout layout;
    void (*load)(PlDialog&, CineEvent&);
    bool (*store)(PlDialog&, CineEvent&);  // false keeps the dialog open
    void (*react)(PlDialog&, CineEvent&, PlDialogEvent) = [](PlDialog&, CineEvent&, PlDialogEvent) {};
};

const EventDialog kDialogs[] = {
    {CineEventType::kImageFade, {"Edit Image Fade", 212, 132, kImageRows}, LoadImage, StoreImage, ReactOnImage},
    {CineEventType::kLetterbox, {"Edit Letterbox Fade", 187, 80, kLetterboxRows}, LoadLetterbox, StoreLetterbox},
    {CineEventType::kMoveCamera, kCineCameraDialog, cine_LoadCamera, cine_StoreCamera, cine_ReactOnCamera},
    {CineEventType::kEditFade, {"Edit Fade", 186, 96, kCrossFadeRows}, LoadCrossFade, StoreCrossFade},
    {CineEventType::kTeletype, {"Edit Teletype", 187, 110, kTeletypeRows}, LoadTeletype, StoreTeletype},
    {CineEventType::kChapterMarker,
     {"Edit Chapter Marker", 187, 60, kChapterRows},
     LoadChapter,
     [](PlDialog&, CineEvent&) { return true; }},
    {CineEventType::kTextFade, {"Edit TextFade", 187, 180, kTextRows}, LoadText, StoreText},
};

// Insert

constexpr int kTypeList = 1231;

constexpr PlControlRow kInsertRows[] = {
    {0, kLabel, "Select the type of Event you want to insert:", 8, 6, 170, 8},
    {kTypeList, kListBox, "", 8, 18, 110, 86},
    {kPlOk, kDefaultButton, "OK", 128, 18, 50, 14},
    {kPlCancel, kButton, "Cancel", 128, 36, 50, 14},
};

void ListTypes(PlControl& list) {
    for (int type = 1; type <= kInsertedTypes; ++type) list.items.push_back({CineEventTypes[type - 1].name, type});
    list.SortItems();
}

void MakeAndEdit(CineEventType type) {
    CineEvent& event = cine_NewDefaultEvent(type);
    if (!cine_EditEvent(event)) cine_Unlink(event);
}

}  // namespace

bool cine_EditEvent(CineEvent& event) {
    const auto form = std::ranges::find(kDialogs, event.GetType(), &EventDialog::type);
    if (form == std::end(kDialogs)) return false;
    const auto hear = [&](PlDialog& dialog, PlDialogEvent what) {
        if (what.kind == PlDialogEvent::kOpened) {
            cine_LoadTiming(dialog, event);
            return form->load(dialog, event);
        }
        cine_TimeFieldChanged(what, dialog);
        if (what.Clicked(kPlCancel)) return dialog.End(0);
        if (!what.Clicked(kPlOk)) return form->react(dialog, event, what);
        cine_StoreTiming(event, dialog);
        if (form->store(dialog, event)) dialog.End(1);
    };
    if (pl_RunDialog(form->layout, hear) == 0) return false;
    cine_ShowChanged(event);
    return true;
}

void cine_InsertEvent() {
    pl_RunDialog({"Insert Event", 186, 111, kInsertRows}, [](PlDialog& dialog, PlDialogEvent event) {
        PlControl& list = dialog.Control(kTypeList);
        if (event.kind == PlDialogEvent::kOpened) return ListTypes(list);
        if (event.Clicked(kPlCancel)) return dialog.End(0);
        const bool chosen = event.Clicked(kPlOk) || event.kind == PlDialogEvent::kDoubleClicked;
        if (!chosen || !list.SelectedValue()) return;
        MakeAndEdit(static_cast<CineEventType>(*list.SelectedValue()));
        dialog.End(1);
    });
}
