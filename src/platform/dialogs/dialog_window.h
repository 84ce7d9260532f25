// platform/dialogs/dialog_window.h
//
// A dialog on the screen, for the other files of platform/: it takes its events and draws itself frame by frame, so it
// can live in a loop of its own or beside the game. The game's OpenGL context stays the current one.
#pragma once

#include <SDL_events.h>

#include <cstdint>
#include <deque>
#include <memory>

class PlDialog;
struct ImFont;
struct ImGuiContext;
struct SDL_Renderer;
struct SDL_Texture;
struct SDL_Window;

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

    // For whichever window it is meant for, of all that are open.
    static bool TakeForAny(const SDL_Event& event);

    // Draws the controls, then tells the dialog what the waiting events did to them. One press or release is seen in a
    // frame, or a quick click would be lost.
    void Frame();
    bool HasInput() const { return !waiting_.empty(); }

    uint32_t Id() const;

private:
    explicit PlDialogWindow(PlDialog& dialog) : dialog_(dialog) {}
    void LoadFonts();
    void TakeWaiting();
    void Apply(const SDL_Event& event);
    void Present();

    PlDialog& dialog_;
    std::deque<SDL_Event> waiting_;
    SDL_Window* window_ = nullptr;
    SDL_Renderer* renderer_ = nullptr;
    SDL_Texture* glyphs_ = nullptr;
    ImGuiContext* context_ = nullptr;
    ImFont* bold_font_ = nullptr;
    uint32_t last_frame_tick_ = 0;
    bool closes_ = false;  // by its close box
};
