// browser/window.h
//
// The base of everything on a page: texts, buttons, lists and plain panels are windows in a tree. The browser
// (browser/menu.h) hands the trees of the current screen the mouse and the keys, updates them once a frame and draws
// them. Places are page units, 800 by 600 on every display, and count from the parent's corner.
//
// A window may be deleted from within its own message, so nobody deletes one directly: wnd_Delete takes it out of its
// tree at once, after which it hears nothing more, and frees it when no message is under way.
//
// A class of its own overrides what it needs and calls the base for the rest:
//     bool _LampWnd::ParseElement(const MarkupNode& element) {   // the WINDOW element
//         if (!_Window::ParseElement(element)) return false;
//         ...
//     }
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "browser/appearance.h"
#include "browser/window_action.h"
#include "browser/window_messages.h"

class _GameMenu;
struct WndFrame;  // the border of DRAW_FRAME, in window_frame.cpp

// What the browser tells all windows of a screen. The record belongs to the code.
enum class MenuNotice {
    kServerData = 1,   // ServerNotice
    kPingArrived,      // nothing
    kJoinServer,       // ServerNotice
    kServersRead = 6,  // ServerNotice
    kServersCleared,   // nothing
    kLanCleared,       // nothing
    kJoinLan,          // LanNotice
    kSearchLan,        // nothing
};
struct MenuNoticeData {
    const _WindowAction* action = nullptr;  // of kJoinServer and kJoinLan
};

struct WndHotkey {
    int key = 0;
    bool is_virtual = false;  // a virtual key, else a character
    bool operator==(const WndHotkey&) const = default;
};

class _Window {
public:
    _Window();
    virtual ~_Window();
    _Window(const _Window&) = delete;
    _Window& operator=(const _Window&) = delete;

    // Joins the parent (or none), reads the WINDOW element (or none) and says that it is there.
    virtual void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element);
    // False when the element is broken; what stands behind the fault stays unread.
    virtual bool ParseElement(const MarkupNode& element);

    // Messages. Send is how a window speaks: its own HandleMessage first, which passes the message up to the parents,
    // then the listeners.
    virtual void Send(WndCode code, const WndMsg& message);
    virtual void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message);
    virtual void OnMouse(WndCode code, const MouseMsg& message);
    virtual void Notify(MenuNotice notice, const MenuNoticeData& data);
    virtual void AddListener(uint32_t mask, WndHandler handler, intptr_t context);
    void AddListenerDeep(uint32_t mask, WndHandler handler, intptr_t context);
    void ClearListeners();
    void ClearListenersDeep();
    void SendActivate();  // as a click does
    void Click();         // the next update takes it for clicked

    // A key that nobody types or presses, for the window under the mouse. False when nothing there scrolls by it.
    virtual bool ScrollByKey(int key) { return parent_ && parent_->ScrollByKey(key); }

    // Once a frame.
    virtual void Update();
    virtual void Draw();

    // What forms and menu variables see.
    virtual bool IsGlobalVar() const { return global_var_; }
    virtual void SetValue(std::optional<std::string_view>) {}
    virtual std::optional<std::string> GetValue() const { return {}; }
    virtual void AppendFormData(int form, std::string& body, bool deep) const;

    // Place and size.
    const WndRect& GetRect() const { return rect_; }
    void SetRect(const WndRect& rect) { rect_ = rect; }
    void MoveTo(GPoint corner);
    int Width() const { return rect_.right - rect_.left; }
    int Height() const { return rect_.bottom - rect_.top; }
    WndRect ScreenRect() const { return ToScreenRect({0, 0, Width(), Height()}); }  // its own, from the page's corner
    WndRect ToScreenRect(const WndRect& inside) const;  // of a rectangle that counts from this window's corner
    GPoint ScreenToClient(GPoint at) const;
    WndRect ToPixels(const WndRect& on_screen) const;  // page units to pixels
    bool HitTest(GPoint on_screen, bool with_children) const;
    void SetClipRect(const std::optional<WndRect>& on_screen) { clip_ = on_screen; }

    // Shown and enabled. A shown MODAL window is the only one that can be worked.
    bool Show(bool visible = true);    // answers what it was
    bool Enable(bool enabled = true);  // with all its children; answers what it was
    bool IsVisible() const { return visible_; }
    bool IsEnabled() const { return enabled_; }
    bool IsActive() const;  // can be worked just now
    bool IsMouseOver() const { return state_ == WndState::kMouseOver || state_ == WndState::kSelected; }
    void SetState(WndState state) { state_ = state; }  // until the next update
    WndState GetState() const { return state_; }
    void BringToFront();

    // The one that hears all keys; the one that hears all of the mouse; and one that also hears it.
    virtual void SetFocus();
    bool HasFocus() const;
    void SetCapture();
    bool HasCapture() const;
    void SetMouseWatcher();
    static void KillFocus();
    static void EndModal();  // ends the capture
    static void EndPress();  // whatever lies under the mouse now is not what the held button has pressed
    static _Window* GetMouseWatcher();
    static void ClearMouseWatcher();
    static void ClearOverlay();

    // The tree.
    _Window* GetParent() const { return parent_; }
    const std::vector<_Window*>& GetChildren() const { return children_; }
    void AddChild(_Window* child);
    bool RemoveChild(_Window* child);  // false when it is none
    void SetParent(_Window* parent);
    _Window* FindChild(std::string_view name);  // itself first, then depth first; without regard to case
    bool DeleteChild(std::string_view name);    // itself too; false when it is missing or a part of its parent
    void SetOwnedByParent(bool owned) { owned_by_parent_ = owned; }  // false for a member of its parent's object

    // What it has, or else its nearest parent.
    _GameMenu* GetMenu() const;
    std::string_view GetScreenName() const;
    std::string_view GetTextResource() const;
    int GetCursor() const;
    int GetFont() const;                  // of the font cache; 0 for none
    const TextColors& GetColors() const;  // of the window that GetFont is from

    void SetMenu(_GameMenu* menu);  // with the whole tree, and the scale
    void SetScale(float x, float y);
    void SetScreenName(std::string_view name) { screen_name_ = name; }

    const std::string& GetName() const { return name_; }
    const std::string& GetPrivateData() const { return private_data_; }
    int GetForm() const { return form_; }
    void AddAction(_WindowAction action);                                      // runs before those that are there
    const std::vector<_WindowAction>& GetActions() const { return actions_; }  // in the order in which they run
    PageOrigin GetOrigin() const { return origin_; }
    void SetOrigin(PageOrigin origin) { origin_ = origin; }  // before Create; children take the parent's

    // Loads one picture for each of those states. False when it can't be loaded.
    bool SetAppearanceImage(std::initializer_list<WndState> states, std::string_view file, uint32_t render_flags);
    void CopySounds(const _Window& from) { sounds_ = from.sounds_; }

    // The screen's table of hot keys takes them when it is built again (_GameMenu::RebuildHotkeys).
    virtual void RegisterHotkeys();
    void AddHotkey(WndHotkey key) { hotkeys_.push_back(key); }
    void RemoveHotkey(WndHotkey key) { std::erase(hotkeys_, key); }
    void ClearHotkeys() { hotkeys_.clear(); }

protected:
    // Reads an element into a window that is a member of this one, and that its own Create joins later. Meanwhile it
    // has this window's font and texts. An element that is this window's own may hold windows, which are not the
    // part's.
    enum class PartOf { kElementOfItsOwn, kThisElement };
    bool ReadPart(_Window& part, const MarkupNode& element, PartOf kind = PartOf::kElementOfItsOwn);

    // The steps of Draw, for a class that draws something of its own in between.
    bool BeginDraw();  // sets the clip; false when there is nothing to draw
    void EndDraw();    // takes the clip back
    void DrawFrame() const;
    void DrawLook(const WndLook& look, const WndRect& on_screen);
    void DrawOwnLook();  // the one of its state
    void DrawChildren();
    void FillRect(Argb color, const WndRect& on_screen) const;
    // Whose colour its text has.
    virtual WndState ShownState() const { return looks_[state_].defined ? state_ : WndState::kNormal; }

    bool IsOwn(const _Window& sender) const { return &sender == this; }
    float scale_x_ = 1, scale_y_ = 1;  // pixels in a page unit

    WndLooks looks_;
    WndState state_ = WndState::kNormal;

private:
    struct Listener {
        uint32_t mask;
        WndHandler handler;
        intptr_t context;
        bool operator==(const Listener&) const = default;
    };
    enum SoundEvent { kMouseIn, kMouseOut, kPicked };
    struct SoundSlot {
        std::string trigger;
        int sound = 0;  // of the sound cache
    };
    struct Pointing {  // what the mouse does to it in a frame
        bool over = false;
        bool activates = false;
        WndState state = WndState::kNormal;
    };

    void ReadAttributes(const MarkupNode& element);
    bool ReadSound(const MarkupNode& element);
    void RunActions();
    void RunTabActions();
    void RunAction(const _WindowAction& action);
    void Obey(const _WindowAction& action);  // of another window
    Pointing FindPointing();
    void PlaySounds(const Pointing& pointing);
    void PlaySoundOf(SoundEvent event) const;
    void DrawOutline(Argb color, const WndRect& on_screen) const;
    void ClaimOverlay();
    void CarryOutToFront();
    void LeaveRoles();
    void ForEachInTree(const std::function<void(_Window&)>& visit);
    void ForgetClicks();  // or what is shown again would take their end for a click
    const _Window& FontOwner() const;

    std::string name_;
    std::string screen_name_;
    std::string text_resource_;
    std::string private_data_;
    _GameMenu* menu_ = nullptr;
    _Window* parent_ = nullptr;
    std::vector<_Window*> children_;  // the last one is on top
    WndRect rect_ = {};
    std::optional<WndRect> clip_;
    PageOrigin origin_ = PageOrigin::kLocal;
    bool visible_ = true, enabled_ = true;
    bool global_var_ = false, modal_ = false, draws_frame_ = false;
    bool owned_by_parent_ = true;
    bool builds_windows_ = true;  // those of its element
    bool clicked_ = false;
    bool to_front_ = false;
    bool deleted_ = false;  // waits to be freed
    int form_ = 0;
    int font_ = 0;
    int cursor_ = 0;
    TextColors colors_;
    std::unique_ptr<WndFrame> frame_;
    std::array<SoundSlot, 3> sounds_;  // by SoundEvent
    bool mouse_is_over_ = false;
    std::optional<gfx::Viewport> viewport_before_;  // while it draws with a clip
    std::vector<Listener> listeners_;               // the newest first
    std::vector<_WindowAction> actions_;
    std::vector<WndHotkey> hotkeys_;

    friend class _GameMenu;
    friend void wnd_Delete(_Window* window);
};

// Takes the window and its children out of everything, and frees it as soon as no message is under way. A window that
// is a member of its parent is only taken out.
void wnd_Delete(_Window* window);

// Makes the window that a WINDOW element describes, of the class that its TYPE names. Null when the element has no
// TYPE or no children, or is nested deeper than 64 windows.
_Window* mnu_CreateWindow(const MarkupNode& element, _Window* parent, PageOrigin origin);
