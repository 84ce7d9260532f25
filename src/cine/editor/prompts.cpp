// cine/editor/prompts.cpp
//
// What the edit mode asks: for each field of a new event in turn, or for one field of the selected event. Answers are
// typed on the game's text line, or picked in the view and confirmed with Enter.
#include <algorithm>
#include <optional>
#include <utility>

#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "session/input/text_entry.h"

namespace {

constexpr int kLineSize = 100;
constexpr char kInformationId[] = "STRINFORMATION";

// A teletype that is made here belongs to the mission's briefing, which begins then.
constexpr int32_t kFirstInformation = 465;
constexpr int32_t kShortestTeletype = 62;

constexpr int32_t kHalfCircle = 180;  // no picture shows that much

std::string InformationId(int32_t number) { return text_Format("%s%.3d", {kInformationId, number}); }

int32_t InformationNumber(std::string_view id) { return parse_Int(str_PrefixNoCase(id, kInformationId).value_or("")); }

CineAnswer AnswerOf(CinePrompt prompt, std::string_view line) {
    const int32_t number = parse_Int(line);
    switch (prompt) {
        case CinePrompt::kInformation: return {.text = InformationId(number), .value = number};
        case CinePrompt::kCamera:
        case CinePrompt::kFromCamera:
        case CinePrompt::kToCamera: return {.value = cine_ValidCamera(number)};
        case CinePrompt::kFov: return {.value = number > 0 && number < kHalfCircle ? number * kFixOne : kCineFov};
        case CinePrompt::kCurveParameter: return {.real = static_cast<float>(parse_Real(line))};
        default: return {.text = std::string(line), .value = number};
    }
}

// Fields

void SetImageField(CineImageFade& event, CinePrompt prompt, const CineAnswer& answer) {
    if (prompt == CinePrompt::kImageFile) event.file = answer.text;
    if (prompt == CinePrompt::kFade) event.fade = static_cast<CineFade>(answer.value);
    if (prompt == CinePrompt::kPause) event.pause = answer.value;
}

void SetCameraField(CineCameraPath& path, CinePrompt prompt, const CineAnswer& answer) {
    switch (prompt) {
        case CinePrompt::kCamera: path.camera = answer.value; break;
        case CinePrompt::kBeginKey: path.begin.at = answer.key; break;
        case CinePrompt::kEndKey: path.end.at = answer.key; break;
        case CinePrompt::kFov: path.fov = answer.value; break;
        case CinePrompt::kCurve: path.curve = static_cast<CineCurve>(answer.value); break;
        case CinePrompt::kCurveParameter: path.curve_parameter = answer.real; break;
        default: break;
    }
}

void SetField(CineEvent& event, CinePrompt prompt, const CineAnswer& answer) {
    switch (event.GetType()) {
        case CineEventType::kImageFade: return SetImageField(static_cast<CineImageFade&>(event), prompt, answer);
        case CineEventType::kLetterbox:
            static_cast<CineLetterbox&>(event).fade = static_cast<CineFade>(answer.value);
            break;
        case CineEventType::kMoveCamera:
            return SetCameraField(static_cast<CineMoveCamera&>(event).path, prompt, answer);
        case CineEventType::kEditFade: {
            auto& fade = static_cast<CineEditFade&>(event);
            (prompt == CinePrompt::kFromCamera ? fade.from_camera : fade.to_camera) = answer.value;
            break;
        }
        case CineEventType::kTeletype: static_cast<CineTeletype&>(event).SetText(answer.text); break;
        default: break;
    }
}

CineAnswer CameraField(const CineCameraPath& path, CinePrompt prompt) {
    switch (prompt) {
        case CinePrompt::kCamera: return {.value = path.camera};
        case CinePrompt::kFov: return {.value = path.fov};
        case CinePrompt::kCurve: return {.value = static_cast<int32_t>(path.curve)};
        default: return {.real = path.curve_parameter};
    }
}

CineAnswer ImageField(const CineImageFade& event, CinePrompt prompt) {
    if (prompt == CinePrompt::kImageFile) return {.text = std::string(event.file.view())};
    return {.value = prompt == CinePrompt::kPause ? event.pause : static_cast<int32_t>(event.fade)};
}

// The same as SetField takes.
CineAnswer FieldOf(const CineEvent& event, CinePrompt prompt) {
    switch (event.GetType()) {
        case CineEventType::kImageFade: return ImageField(static_cast<const CineImageFade&>(event), prompt);
        case CineEventType::kLetterbox:
            return {.value = static_cast<int32_t>(static_cast<const CineLetterbox&>(event).fade)};
        case CineEventType::kMoveCamera: return CameraField(static_cast<const CineMoveCamera&>(event).path, prompt);
        case CineEventType::kEditFade: {
            const auto& fade = static_cast<const CineEditFade&>(event);
            return {.value = prompt == CinePrompt::kFromCamera ? fade.from_camera : fade.to_camera};
        }
        case CineEventType::kTeletype:
            return {.value = InformationNumber(static_cast<const CineTeletype&>(event).text_id)};
        default: return {};
    }
}

// What the line to type into begins with.
std::string Typed(CinePrompt prompt, const CineAnswer& answer) {
    if (prompt == CinePrompt::kImageFile) return answer.text;
    if (prompt == CinePrompt::kCurveParameter) return text_Format("%1.3f", {answer.real});
    return std::to_string(prompt == CinePrompt::kFov ? answer.value >> 16 : answer.value);
}

// New events

// Of a text fade these questions ask nothing, so only the window makes one.
void MakeEvent() {
    CineEditor.asking = false;
    const CineEventType made = *std::exchange(CineEditor.new_type, std::nullopt);
    if (made == CineEventType::kTextFade) return;
    CineEvent& event = cine_NewDefaultEvent(made);
    if (event.GetType() == CineEventType::kTeletype)
        event.span = {std::max(event.span.start, kFirstInformation), kShortestTeletype};
    const CineEventTypeRow& type = cine_TypeRow(event.GetType());
    for (int i = 0; i < type.prompt_count; ++i) SetField(event, type.prompts[i], CineEditor.answers[i]);
    cine_ShowChanged(event);
}

// The camera stands where the author has flown it: it begins and ends there.
void AnswerWithThisPlace() {
    for (int i = 0; i < 3; ++i) CineEditor.answers[CineEditor.prompt++].key = CineEditor.camera;
}

CinePrompt OpenPrompt() {
    const CineEvent* event = cine_SelectedEvent();
    const CineEventType type = CineEditor.new_type ? *CineEditor.new_type : event->GetType();
    return cine_TypeRow(type).prompts[CineEditor.new_type ? CineEditor.prompt : CineEditor.field];
}

void TakeAnswer(const CineAnswer& answer) {
    CineEvent* event = cine_SelectedEvent();
    if (CineEditor.new_type) {
        CineEditor.answers[CineEditor.prompt++] = answer;
    } else if (event) {
        SetField(*event, OpenPrompt(), answer);
        cine_ShowChanged(*event);
    }
    cine_EndPrompt();
}

// Escape takes the question back, and with it the new event. The window may have deleted the selected one meanwhile.
void cine_PromptAnswer(const char* line) {
    if (!CineEditor.prompt_open) return;
    const CineEvent* event = CineEditor.new_type ? nullptr : cine_SelectedEvent();
    const bool only_looked = line && event && line == Typed(OpenPrompt(), FieldOf(*event, OpenPrompt()));
    if (line && !only_looked && (CineEditor.new_type || event)) return TakeAnswer(AnswerOf(OpenPrompt(), line));
    CineEditor.new_type.reset();
    CineEditor.asking = false;
    cine_EndPrompt();
}

void Ask(CinePrompt prompt, std::string_view initial) {
    const std::string label = std::string("Input ") + cine_PromptRow(prompt).name;
    input_BeginTextEntry(kLineSize, label, initial, cine_PromptAnswer, kNoEntryId);
    CineEditor.prompt_open = true;
}

void Pick(CinePick pick) {
    CineEditor.pick = pick;
    CineEditor.prompt_open = true;
    // A fade is picked with the pointer; a camera is turned by the mouse itself.
    cine_FreeMouse(pick == CinePick::kFade);
}

CinePick PickFor(CinePrompt prompt) {
    if (prompt == CinePrompt::kFade) return CinePick::kFade;
    if (prompt == CinePrompt::kBeginKey) return CinePick::kBeginKey;
    return prompt == CinePrompt::kEndKey ? CinePick::kEndKey : CinePick::kBothKeys;
}

}  // namespace

void cine_StartNewEvent() {
    CineEditor.answers = {};
    CineEditor.prompt = 0;
    CineEditor.asking = true;
}

void cine_StepPrompts() {
    if (!CineEditor.new_type || !CineEditor.asking || CineEditor.prompt_open) return;
    const CineEventTypeRow& type = cine_TypeRow(*CineEditor.new_type);
    if (CineEditor.prompt >= type.prompt_count) return MakeEvent();

    const CinePrompt prompt = type.prompts[CineEditor.prompt];
    if (prompt == CinePrompt::kBeginKey) return AnswerWithThisPlace();
    if (cine_PromptRow(prompt).picked) return Pick(PickFor(prompt));
    Ask(prompt, cine_PromptRow(prompt).initial);
}

void cine_OpenField() {
    const CineEvent* event = cine_SelectedEvent();
    if (!event || cine_TypeRow(event->GetType()).prompt_count == 0) return;
    const CinePrompt prompt = OpenPrompt();
    if (!cine_PromptRow(prompt).picked) return Ask(prompt, Typed(prompt, FieldOf(*event, prompt)));
    if (prompt == CinePrompt::kFade) CineEditor.picked_fade = FieldOf(*event, prompt).value;
    Pick(PickFor(prompt));
}

void cine_ConfirmPick() {
    if (CineEditor.pick == CinePick::kFade) return TakeAnswer({.value = CineEditor.picked_fade});
    cine_EndPrompt();  // a dragged camera has moved already
}

// Whatever was picked, the mouse turns the camera afterwards. A typed answer leaves the mouse as it was.
void cine_EndPrompt() {
    if (CineEditor.pick == CinePick::kFade) cine_FreeMouse(false);
    CineEditor.prompt_open = false;
    CineEditor.pick = CinePick::kNone;
    CineEditor.dragging = false;
}

std::string cine_AnswerText(CinePrompt prompt, const CineAnswer& answer) {
    constexpr const char* kCurveNames[] = {"Linear", "SineWave", "SquareLaw", "Quadratic"};
    const int32_t value = answer.value;
    switch (prompt) {
        case CinePrompt::kImageFile: return "Image: " + answer.text;
        case CinePrompt::kFade: return value == 1 ? "Fade: Fade-in" : "Fade: Fadeout";
        case CinePrompt::kPause: return text_Format("Pause %.3d Ticks", {value});
        case CinePrompt::kInformation: return text_Format("Information STR#: %.3d", {value});
        case CinePrompt::kCamera: return text_Format("Camera %d", {value});
        case CinePrompt::kFromCamera: return text_Format("Start Camera %d", {value});
        case CinePrompt::kToCamera: return text_Format("End Camera %d", {value});
        case CinePrompt::kFov: return text_Format("FOV %d", {value >> 16});
        case CinePrompt::kCurve: return std::string("Time Curve: ") + kCurveNames[value >= 0 && value < 4 ? value : 0];
        case CinePrompt::kCurveParameter: return text_Format("Curve Parameter %1.3f", {answer.real});
        default: return "";  // a place is seen in the view
    }
}

std::string cine_FieldText(const CineEvent& event, CinePrompt prompt) {
    return cine_AnswerText(prompt, FieldOf(event, prompt));
}
