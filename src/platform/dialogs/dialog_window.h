// platform/dialogs/dialog_window.h
//
// A dialog on the screen, for the other files of platform/: it takes its events and draws itself frame by frame, so it
// can live in a loop of its own or beside the game. The game's OpenGL context stays the current one.
#pragma once

#include <cstdint>
#include <memory>

class PlDialog;
struct ImFont;
struct ImGuiContext;
struct SDL_Renderer;
struct SDL_Texture;
struct SDL_Window;
union SDL_Event;

inline constexpr int kPixelsPerDialogUnit = 2;

class PlDialogWindow {
public:
    // Null when the machine gives no window.
    static std::unique_ptr<PlDialogWindow> Open(PlDialog& dialog);
    PlDialogWindow(const PlDialogWindow&) = delete;
    PlDialogWindow& operator=(const PlDialogWindow&) = delete;
    ~PlDialogWindow();

    // False for an event that is not this window's.
    bool Take(const SDL_Event& event);

    // Draws the controls, then tells the dialog what the events since the last frame did to them.
    void Frame();

    uint32_t Id() const;

private:
    explicit PlDialogWindow(PlDialog& dialog) : dialog_(dialog) {}
    void LoadFonts();
    void Present();

    PlDialog& dialog_;
    SDL_Window* window_ = nullptr;
    SDL_Renderer* renderer_ = nullptr;
    SDL_Texture* glyphs_ = nullptr;
    ImGuiContext* context_ = nullptr;
    ImFont* bold_font_ = nullptr;
    uint32_t last_frame_tick_ = 0;
};
