// session/screens/loading_screen.cpp
#include "session/screens/loading_screen.h"

#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/state.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "glib/images/image.h"
#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "glib/materials/material_flags.h"
#include "glib/text/font.h"
#include "glib/text/text_wrap.h"
#include "glib/textures/texture.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/screens/game_fonts.h"
#include "session/session_info.h"

namespace {

constexpr GPoint kPromptAt = {512, 730};
constexpr Argb kPromptColors[] = {0xFFFF8080, 0xFFFFFFFF};
constexpr uint32_t kBlinkMs = 512;
constexpr GSize kArrowDesignScreen = {800, 600};

constexpr GPoint kErrorsAt = {8, 172};
constexpr int kErrorLineHeight = 24;
constexpr Argb kErrorColor = 0xFFFFFF7F;
constexpr uint32_t kErrorPauses = 10, kErrorPauseMs = 500;

bool g_own_picture = false;
bool g_errors_shown = false;

// A font that writes into the picture, for as long as it lives.
class PictureFont {
public:
    PictureFont(std::string_view file, int tab_width, PffImage& picture) : font_(GLib::CreateFont()) {
        font_->keep_pixels = true;
        font_->target = {picture.pixels, picture.width};
        loaded_ = GLib::InitFontFromFile(*font_, DeCompressBFC(file_Load(file))) == GERR_OK;
        if (tab_width != 0) font_->SetTabWidth(tab_width);
    }
    PictureFont(const PictureFont&) = delete;
    PictureFont& operator=(const PictureFont&) = delete;
    ~PictureFont() { GLib::FreeFont(font_); }

    bool IsLoaded() const { return loaded_; }
    void Write(const gfx::Rect& area, WrapAlign align, std::string_view text) const {
        font_DrawWrapped(font_, {area, align}, text);
    }

private:
    GFont* font_;
    bool loaded_ = false;
};

void WriteSessionTexts(PffImage& picture) {
    const PictureFont small("Arials18.fnt", 120, picture), large("Arial22.fnt", 0, picture);
    if (!small.IsLoaded() || !large.IsLoaded()) return;

    const LoadingTexts texts = load_GetGameTypeText(true);
    const gfx::Rect head = {21, 29, g_own_picture ? 661 : 782, 500};
    large.Write(head, WrapAlign::kLeft, texts.server);
    large.Write(head, WrapAlign::kCentre, texts.mission);
    large.Write(head, WrapAlign::kRight, texts.game_type);

    if (SessionInfo.custom_text.empty()) return;
    const int top = g_own_picture ? 517 : 530;
    const char* heading = text_GetAlt("LoadingText", "LT_SERVERMSG", "Message from Game Server");
    small.Write({17, top, 661, 530}, WrapAlign::kLeft, text_Format("<c80E0FF>%s:\r\n<cFFFFFF>", {heading}));
    small.Write({17, top + 14, 661, 560}, WrapAlign::kLeft, SessionInfo.custom_text);
}

// A whole frame: the picture, and what `draw` puts over it.
void ShowPicture(auto draw) {
    if (GLib::CheckDevice() != GERR_OK || GLib::BeginScene() != GERR_OK) return;
    GLib::SetClearColor(0);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    vid_DrawLoadScreenImage();
    draw();
    GLib::EndScene();
    GLib::Present();
}

GImage* LoadArrow() {
    PffImage picture;
    ImportTGAFromPff32(picture, "newarow1.tga");  // without it there is no arrow
    GImage* arrow = GImage::Create();
    arrow->UploadPixels(picture.pixels, {picture.width, picture.height},
                        {kMatTintedBlended | kMatNoDepth, kTexOneLevel});
    arrow->SetLabel(":newarow1.tga");
    return arrow;
}

void DrawPrompt(const GImage& arrow) {
    font_DrawCentreScaled(GameFonts.title, kPromptAt, kPromptColors[pl_Ticks() / kBlinkMs % 2],
                          text_Get("LoadingText", "LT_Continue"));
    const int width = arrow.Size().width * HudScreen.width / kArrowDesignScreen.width;
    const int height = arrow.Size().height * HudScreen.height / kArrowDesignScreen.height;
    arrow.Draw({MouseState.x, MouseState.y, MouseState.x + width, MouseState.y + height}, kNeutralTint);
}

// A quick click is over again by the time that the buttons are looked at.
bool g_clicked = false;

void NoteClick(MouseEvent) {
    g_clicked |= (MouseState.buttons & (kMouseWordLeft | kMouseWordRight | kMouseWordMiddle)) != 0;
}

}  // namespace

LoadingTexts load_GetGameTypeText(bool coloured) {
    const auto tagged = [&](std::string_view text) {
        return (coloured && !text.empty() ? "<cFFFFFF>" : "") + std::string(text);
    };
    return {tagged(SessionInfo.server_name), tagged(SessionInfo.mission_name),
            tagged(game_GameTypeName(NetGame.game_type, GameTypeForm::kForLoadingScreen))};
}

void load_DrawLoadingScreen() {
    const std::string own = sys_ChangeExt(FileExt("pcx"), GameRecord.mission_file);
    g_own_picture = file_Exists(own);
    g_errors_shown = false;

    PffImage picture;
    if (ImportPCXFromPff32(picture, g_own_picture ? own : "loadscrn.pcx") != ImportResult::kOk) return;
    if (NetGame.networked) WriteSessionTexts(picture);
    vid_CreateLoadScreen(picture);
}

bool load_HasOwnPicture() { return g_own_picture; }

void load_WaitForContinue() {
    key_ClearEvents();
    g_clicked = false;
    Mouse_SetCallback(NoteClick);
    Mouse_Unclip();
    GImage* arrow = LoadArrow();
    if (NetGame.has_local_player) sfx_PlayUI(sfx_FindSound("START_MISSION"));

    while (!sys_QuitFlag && !g_clicked && !key_GetEvent()) {
        ShowPicture([&] { DrawPrompt(*arrow); });
        pl_Sleep(kTickMs);
        sys_PumpMessages();
    }
    ShowPicture([] {});
    GImage::Destroy(arrow);
    Mouse_SetCallback(nullptr);
}

bool load_ShowErrors() {
    if (!sys_FormatErrors(0)) return false;
    for (int index = 0; const std::optional<std::string> line = sys_FormatErrors(index); ++index) {
        GLib::Log(*line);
        sys_ReportError("%s", line->substr(0, line->find('\n')).c_str());
    }
    ShowPicture([] {
        for (int index = 0; const std::optional<std::string> line = sys_FormatErrors(index); ++index)
            font_DrawLeftScaled(GameFonts.bold, {kErrorsAt.x, kErrorsAt.y + kErrorLineHeight * index}, kErrorColor,
                                *line);
    });
    for (uint32_t pause = 0; pause < kErrorPauses && !sys_QuitFlag; ++pause) {
        sys_PumpMessages();
        pl_Sleep(kErrorPauseMs);
    }
    sys_ClearErrors();
    g_errors_shown = true;
    return true;
}

bool load_ErrorsWereShown() { return g_errors_shown; }
