// platform/dialogs/dialog_window.cpp
#include "platform/dialogs/dialog_window.h"

#include <SDL.h>
#include <imgui.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/code_page.h"
#include "platform/dialogs/dialog.h"
#include "platform/dialogs/dialog_controls.h"
#include "platform/dialogs/imgui_versions.h"
#include "platform/dialogs/side_window.h"
#include "platform/gl_context_keeper.h"
#include "platform/sdl_window.h"
#include "platform/typeface.h"
#include "platform/window.h"

namespace {

constexpr float kTextPixels = 8 * kPixelsPerDialogUnit;
constexpr ImWchar kGlyphRanges[] = {0x0020, 0x02DC, 0x2013, 0x2122, 0};  // holds the whole code page

constexpr std::pair<ImGuiKey, SDL_Scancode> kKeys[] = {
    {ImGuiKey_Tab, SDL_SCANCODE_TAB},
    {ImGuiKey_LeftArrow, SDL_SCANCODE_LEFT},
    {ImGuiKey_RightArrow, SDL_SCANCODE_RIGHT},
    {ImGuiKey_UpArrow, SDL_SCANCODE_UP},
    {ImGuiKey_DownArrow, SDL_SCANCODE_DOWN},
    {ImGuiKey_PageUp, SDL_SCANCODE_PAGEUP},
    {ImGuiKey_PageDown, SDL_SCANCODE_PAGEDOWN},
    {ImGuiKey_Home, SDL_SCANCODE_HOME},
    {ImGuiKey_End, SDL_SCANCODE_END},
    {ImGuiKey_Delete, SDL_SCANCODE_DELETE},
    {ImGuiKey_Backspace, SDL_SCANCODE_BACKSPACE},
    {ImGuiKey_Space, SDL_SCANCODE_SPACE},
    {ImGuiKey_Enter, SDL_SCANCODE_RETURN},
    {ImGuiKey_KeypadEnter, SDL_SCANCODE_KP_ENTER},
    {ImGuiKey_Escape, SDL_SCANCODE_ESCAPE},
    {ImGuiKey_A, SDL_SCANCODE_A},
    {ImGuiKey_C, SDL_SCANCODE_C},
    {ImGuiKey_V, SDL_SCANCODE_V},
    {ImGuiKey_X, SDL_SCANCODE_X},
    {ImGuiKey_Z, SDL_SCANCODE_Z},
};

std::vector<PlDialogWindow*> g_open;

uint32_t WindowOf(const SDL_Event& event) {
    switch (event.type) {
        case SDL_WINDOWEVENT: return event.window.windowID;
        case SDL_KEYDOWN:
        case SDL_KEYUP: return event.key.windowID;
        case SDL_TEXTINPUT: return event.text.windowID;
        case SDL_MOUSEMOTION: return event.motion.windowID;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: return event.button.windowID;
        case SDL_MOUSEWHEEL: return event.wheel.windowID;
        default: return 0;
    }
}

void TakeKey(const SDL_KeyboardEvent& event, ImGuiIO& io) {
    pl_SetModifiers(io, event.keysym.mod & KMOD_CTRL, event.keysym.mod & KMOD_SHIFT);
    for (const auto& [key, scancode] : kKeys)
        if (scancode == event.keysym.scancode) pl_SetKey(io, key, event.state == SDL_PRESSED);
}

ImFont* AddFont(ImFontAtlas& atlas, bool bold) {
    const std::optional<PlFaceFile> file = pl_FindFace({"Liberation Sans", bold});
    if (!file) return atlas.AddFontDefault();
    ImFontConfig config;
    config.FontNo = file->index;
    return atlas.AddFontFromFileTTF(file->path.c_str(), kTextPixels, &config, kGlyphRanges);
}

void DrawList(const ImDrawList& list, SDL_Renderer* renderer, SDL_Texture* glyphs) {
    const ImDrawVert* vertices = list.VtxBuffer.Data;
    constexpr int kStride = sizeof(ImDrawVert);
    for (const ImDrawCmd& command : list.CmdBuffer) {
        const ImVec4& box = command.ClipRect;
        const SDL_Rect clip = {int(box.x), int(box.y), int(box.z - box.x), int(box.w - box.y)};
        if (command.ElemCount == 0 || SDL_RectEmpty(&clip)) continue;
        SDL_RenderSetClipRect(renderer, &clip);
        SDL_RenderGeometryRaw(renderer, glyphs, &vertices->pos.x, kStride,
                              reinterpret_cast<const SDL_Color*>(&vertices->col), kStride, &vertices->uv.x, kStride,
                              list.VtxBuffer.Size, list.IdxBuffer.Data + command.IdxOffset, command.ElemCount,
                              sizeof(ImDrawIdx));
    }
}

}  // namespace

std::unique_ptr<PlDialogWindow> PlDialogWindow::Open(PlDialog& dialog) {
    if (!pl_StartVideo()) return nullptr;
    const GlContextKeeper keeper;
    std::unique_ptr<PlDialogWindow> self(new PlDialogWindow(dialog));
    self->window_ = SDL_CreateWindow(pl_ToUtf8(dialog.caption).c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                     dialog.Layout().width * kPixelsPerDialogUnit,
                                     dialog.Layout().height * kPixelsPerDialogUnit, SDL_WINDOW_HIDDEN);
    if (self->window_) self->renderer_ = SDL_CreateRenderer(self->window_, -1, 0);
    if (!self->renderer_) return nullptr;
    pl_ShowSideWindow(self->window_);  // only now: for its renderer SDL may have destroyed it and made it anew

    self->context_ = ImGui::CreateContext();
    ImGui::SetCurrentContext(self->context_);
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    io.ConfigFlags |= ImGuiConfigFlags_NavEnableKeyboard;
    io.MouseDoubleClickTime = 0.5f;
    pl_NumberKeys(io);
    pl_SetDialogLook();
    self->LoadFonts();
    g_open.push_back(self.get());
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // a click that changes between the windows also does its work
    return self;
}

PlDialogWindow::~PlDialogWindow() {
    std::erase(g_open, this);
    if (g_open.empty()) SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "0");
    const GlContextKeeper keeper;
    if (context_) ImGui::DestroyContext(context_);
    if (renderer_) SDL_DestroyRenderer(renderer_);  // takes its textures along
    pl_CloseSideWindow(window_);
}

void PlDialogWindow::LoadFonts() {
    ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    pl_UseFreeType(atlas);
    AddFont(atlas, false);
    bold_font_ = AddFont(atlas, true);

    unsigned char* pixels = nullptr;
    int width = 0, height = 0;
    atlas.GetTexDataAsRGBA32(&pixels, &width, &height);
    glyphs_ = SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, width, height);
    SDL_UpdateTexture(glyphs_, nullptr, pixels, width * sizeof(uint32_t));
    SDL_SetTextureBlendMode(glyphs_, SDL_BLENDMODE_BLEND);
}

bool PlDialogWindow::Take(const SDL_Event& event) {
    if (WindowOf(event) != Id()) return false;
    waiting_.push_back(event);
    return true;
}

bool PlDialogWindow::TakeForAny(const SDL_Event& event) {
    return std::ranges::any_of(g_open, [&](PlDialogWindow* window) { return window->Take(event); });
}

void PlDialogWindow::TakeWaiting() {
    while (!waiting_.empty()) {
        const SDL_Event event = waiting_.front();
        waiting_.pop_front();
        Apply(event);
        if (event.type != SDL_MOUSEMOTION && event.type != SDL_WINDOWEVENT) return;
    }
}

void PlDialogWindow::Apply(const SDL_Event& event) {
    ImGuiIO& io = ImGui::GetIO();
    switch (event.type) {
        case SDL_KEYDOWN:
        case SDL_KEYUP: TakeKey(event.key, io); break;
        case SDL_TEXTINPUT: io.AddInputCharactersUTF8(event.text.text); break;
        case SDL_MOUSEMOTION: io.MousePos = ImVec2(event.motion.x, event.motion.y); break;
        case SDL_MOUSEWHEEL: io.MouseWheel += event.wheel.y; break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            io.MousePos = ImVec2(event.button.x, event.button.y);
            if (event.button.button == SDL_BUTTON_LEFT) io.MouseDown[0] = event.button.state == SDL_PRESSED;
            break;
        case SDL_WINDOWEVENT: closes_ |= event.window.event == SDL_WINDOWEVENT_CLOSE; break;
    }
}

void PlDialogWindow::Frame() {
    ImGui::SetCurrentContext(context_);
    ImGuiIO& io = ImGui::GetIO();
    TakeWaiting();
    const PlDialogLayout& layout = dialog_.Layout();
    io.DisplaySize = ImVec2(layout.width * kPixelsPerDialogUnit, layout.height * kPixelsPerDialogUnit);
    const uint32_t now = SDL_GetTicks();
    io.DeltaTime = std::clamp((now - std::exchange(last_frame_tick_, now)) / 1000.0f, 0.001f, 1.0f);

    ImGui::NewFrame();
    const PlDialogInput input = pl_DrawControls(dialog_.Controls(), bold_font_);
    ImGui::Render();
    Present();

    // Only now, for a handler may open a box or another dialog; what is let go meanwhile would stay down.
    if (input.enter || input.escape)
        for (const auto& [key, scancode] : kKeys) pl_SetKey(io, key, false);
    for (const PlDialogEvent& event : input.events) {
        if (event.kind == PlDialogEvent::kDoubleClicked) io.MouseDown[0] = false;
        dialog_.Notify(event);
    }
    // In newer versions of Dear ImGui the key clicks the button that has the focus.
    const bool clicked = std::ranges::count(input.events, PlDialogEvent::kClicked, &PlDialogEvent::kind) > 0;
    if (input.enter && !clicked) dialog_.ClickDefault();
    const bool closes = std::exchange(closes_, false);
    if (closes) dialog_.Notify({PlDialogEvent::kClosed});
    if (closes || input.escape) dialog_.Notify({PlDialogEvent::kClicked, kPlCancel});
}

void PlDialogWindow::Present() {
    const GlContextKeeper keeper;
    SDL_SetWindowTitle(window_, pl_ToUtf8(dialog_.caption).c_str());
    const ImDrawData& frame = *ImGui::GetDrawData();
    for (int i = 0; i < frame.CmdListsCount; ++i) DrawList(*frame.CmdLists[i], renderer_, glyphs_);
    SDL_RenderPresent(renderer_);
}

uint32_t PlDialogWindow::Id() const { return SDL_GetWindowID(window_); }
