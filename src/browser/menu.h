// browser/menu.h
//
// The browser. It owns the screens that are built from pages, knows the current one and the way back, hands it the
// mouse and the keys, draws it, and tells the game what happens. It knows nothing of the game.
//
// The game makes one browser, and its pages register what they want to hear:
//     _GameMenu* menu = mnu_Create(width, height, "3", 0);
//     menu->AddHandler({}, {}, kAllEvents, OnBrowserEvent, 0);                              // host events
//     menu->AddHandler("OPTIONS", "ACCEPT", WndMask(kWndActivate), OnAccept, 0);            // a window of a page
//     menu->LoadPage("main.mnu", "STARTUP");
//     menu->SetScreen("STARTUP");
// and later, since a page may lack any window or give it another class:
//     if (auto* list = menu->Find<_ListWnd>("OPTIONS", "SIZES")) list->SelectItem(0);
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "browser/http/cache.h"
#include "browser/http/server_stream.h"
#include "browser/web_text.h"
#include "browser/window.h"
#include "tarn/ping_manager.h"

// What happens, for the handlers that name neither a screen nor a window. They come as WndCodes with a HostMsg.
enum HostEvent : uint32_t {
    kScreenBuilt = 3,      // name: the screen, as in the next three
    kScreenDestroyed = 4,  // with the browser
    kScreenEntered = 5,
    kScreenLeft = 6,
    kJoinTitle = 7,       // text: a page's title with join parameters
    kFetchFailed = 8,     // value: 1
    kJoinRecord = 9,      // from: the server table; value: the server's ServerRecord::id
    kAppMessage = 10,     // text
    kRestartTitle = 11,   // text: a page's title
    kLanJoin = 12,        // from: the list; text: the session's name; id: its id
    kLanSearch = 13,      // nothing
    kWindowChanged = 14,  // from, name: the window; text: its screen; value: 1 made, 0 about to be deleted
};
struct HostMsg : WndMsg {
    std::string_view text;
    intptr_t value = 0;
    std::string_view id;
};
inline constexpr uint32_t kAllEvents = 0xFFFFFFFF;

// The name is null (no value) for any.
using OptionalName = std::optional<std::string_view>;

struct MarkupTree;

class _GameMenu {
public:
    _GameMenu(int width, int height, std::string_view game_version, uint32_t flags);
    ~_GameMenu();
    _GameMenu(const _GameMenu&) = delete;
    _GameMenu& operator=(const _GameMenu&) = delete;

    // Pages and screens. A page that has not changed since the screen was built is not built again, and its windows
    // keep their state. False, without any change, for a page that is missing, empty or broken.
    bool LoadPage(std::string_view file, std::string_view screen = {});
    bool LoadPageText(std::string_view text, std::string_view screen = {}, PageOrigin origin = PageOrigin::kLocal);
    bool LoadDefines(std::string_view file);  // %NAME% in the pages loaded from then on, which are built anew

    bool SetScreen(std::string_view name, bool push = false);  // false when there is none of that name
    void LeaveScreen();                                        // no screen is current then
    std::string_view GetScreenName() const;                    // empty without one
    std::optional<int> GetScreenMusicVar() const;

    // Windows. Without a screen's name the current one is meant.
    _Window* FindWindow(OptionalName screen, std::string_view window);
    template <class Wnd>
    Wnd* Find(OptionalName screen, std::string_view window) {
        return dynamic_cast<Wnd*>(FindWindow(screen, window));
    }
    void DeleteWindow(OptionalName screen, std::string_view window);
    // Builds the first WINDOW of the text under the parent.
    bool ReplaceWindow(std::string_view markup, std::string_view screen, std::string_view parent, PageOrigin origin);

    // The way back. A mark ends what PopScreen can reach.
    void PushHistory(std::string_view screen);
    void PushHistoryMark();
    void PopScreen(bool go = true);
    void PopToHistoryMark(bool go = true);
    void ClearHistory();
    void EnableHistory(bool enabled) { history_enabled_ = enabled; }

    // Variables that pages share, without regard to case.
    void SetVariable(std::string_view name, std::optional<std::string_view> value);
    std::optional<std::string> GetVariable(std::string_view name) const;

    // Handlers reach the windows that are there and those that are made later. Without a window's name every window of
    // the screen is meant, without a screen's name every screen; with neither, the handler hears the host events.
    // Adding one again changes its mask.
    void AddHandler(OptionalName screen, OptionalName window, uint32_t mask, WndHandler handler, intptr_t context = 0);
    void InstallHandlers();
    void RaiseEvent(HostEvent event, const HostMsg& message = {});
    void Broadcast(MenuNotice notice, const MenuNoticeData& data = {});

    bool AddHotkey(std::string_view screen, WndHotkey key, _Window* window);
    void ClearHotkeys(std::string_view screen);
    bool RebuildHotkeys(std::string_view screen);
    bool PressHotkey(WndHotkey key);  // clicks the first active window that has it

    // Each frame, and for each message of the window's procedure (platform/message.h).
    void OnMouse(uint32_t message, int wheel = 0);  // the wheel: 1 forward, -1 back
    void OnKey(uint32_t message, uint32_t key, uint32_t key_data);
    int Update();  // answers the pointer's picture, 0 for none
    void Draw();

    void SetCursor(int frame, std::string_view image, uint32_t render_flags);  // in place of the page's own
    void ResetCursor();
    void SetSoundLevel(uint8_t level) { sound_level_ = level; }
    uint8_t GetSoundLevel() const { return sound_level_; }
    const std::string& GetGameVersion() const { return game_version_; }
    uint32_t GetFlags() const { return flags_; }

    // Page units to pixels and back. Every page is 800 by 600.
    void SetResolution(int width, int height);
    WndRect ScaleRect(const WndRect& units) const;
    WndRect UnscaleRect(const WndRect& pixels) const;
    GPoint UnscalePoint(GPoint pixels) const;
    GPointF GetScale() const { return {scale_x_, scale_y_}; }

    // A text of a string file; the key itself when it is not there.
    std::string GetText(std::string_view string_file, std::string_view key) const;

    // The network.
    void OpenURL(std::string_view url, bool external = false, PageOrigin origin = PageOrigin::kLocal);
    void SubmitForm(std::string_view url, int form);
    // Reads a page-data file of the game and does what it says. The names in it are replaced by these texts.
    bool LoadDataFile(std::string_view file, std::span<const NamedValue> texts = {});
    void SetPendingBaseURL(std::string_view url) { pending_base_url_ = url; }
    const std::string& GetBaseURL() const { return base_url_; }
    void CancelRefresh() { refresh_url_.clear(); }
    void StopLoading();  // the player has left the page that asked
    void OnPageReply(std::string_view url, std::string_view reply);
    void AppMessage(std::string_view text);

    // Cookies of the base URL.
    std::optional<std::string> GetCookie(std::string_view name) const;
    std::vector<NamedValue> CollectCookies(std::string_view name_pattern) const;  // as in web_WildMatch
    void SetCookie(std::string_view name, std::string_view value);
    bool SaveCookies(std::string_view file) const;
    bool LoadCookies(std::string_view file);

    // The server list of the online service.
    void LoadServerList(std::string_view url, bool then_ping);
    void PingServers();
    const ServerList& GetServerList() const { return servers_; }
    void BroadcastServerData() { Broadcast(MenuNotice::kServerData); }

    // The games on the local network, for a page's LAN_LIST.
    void SetLanSessions(std::vector<LanSession> sessions);
    const std::vector<LanSession>& GetLanList() const { return lan_sessions_; }

private:
    struct Screen {
        std::string name;
        std::vector<_Window*> windows;  // the last one is on top
        std::vector<std::pair<WndHotkey, _Window*>> hotkeys;
        int music_var = 0;
        uint32_t page_crc = 0;
    };
    struct Handler {
        std::optional<std::string> screen, window;
        uint32_t mask;
        WndHandler handler;
        intptr_t context;
    };

    Screen* FindScreen(OptionalName name);
    std::unique_ptr<Screen> BuildScreen(const MarkupNode& element, PageOrigin origin);
    void Attach(_Window& window, std::string_view screen);
    std::optional<MarkupTree> ParsePage(std::string_view text, PageOrigin origin) const;
    static void Install(const Handler& handler, Screen& screen);
    void InstallHandlers(Screen& screen);
    void ForgetDeleted();  // from the screens and their hot keys
    void ForgetInput();    // whatever mouse and keys were about on the current screen
    void ApplyTemplate(std::string_view text, const std::vector<NamedValue>& values, PageOrigin origin);
    CacheWaiter BeginPage();
    void Refresh();
    void ReadServerList(ByteSpan received);
    void CollectPings();
    void UpdateWindows();

    GPoint MousePosition() const;                // page units
    bool IsHeldOn(const _Window& window) const;  // the left mouse button

    std::string game_version_;
    uint32_t flags_;  // MenuFlags
    float scale_x_, scale_y_;
    bool mouse_claimed_ = false;  // by a window, in this frame
    bool press_waits_ = false;    // for an update to see it: a click can be shorter than a frame
    bool screen_is_new_ = false;  // since the last press
    int window_cursor_ = 0;       // of the window under the mouse
    int custom_cursor_ = 0, custom_cursor_frame_ = 0;

    std::vector<std::unique_ptr<Screen>> screens_;  // the newest first: it hides older ones of its name
    Screen* current_ = nullptr;
    std::vector<Handler> handlers_;
    std::vector<std::optional<std::string>> history_;  // a mark has no name
    bool history_enabled_ = true;
    std::vector<std::pair<std::string, std::optional<std::string>>> variables_;
    std::vector<NamedValue> defines_;

    std::string base_url_, pending_base_url_;
    std::string refresh_url_;
    uint32_t refresh_tick_ = 0;
    int pages_in_flight_ = 0;
    uint32_t loads_stopped_ = 0;  // an answer counts only while this is what it was when the page was asked for
    std::string list_url_;
    uint8_t sound_level_ = 255;

    ServerList servers_;
    ServerStream server_stream_;
    bool ping_after_load_ = false;
    TarnPingManager pings_;
    std::vector<LanSession> lan_sessions_;

    friend class _Window;
    friend void wnd_Delete(_Window* window);
};

// Makes the browser and fills its caches. The game's version is what the server table compares servers with.
enum MenuFlags : uint32_t {
    kMenuSessionLog = 1,
    kMenuAnyServer = 2,  // the server table marks none as of another version, or as too hard for the player
};
_GameMenu* mnu_Create(int width, int height, std::string_view game_version, uint32_t flags);
void mnu_Destroy(_GameMenu* menu);

// Gives back fonts, pictures and texts when the game leaves its menus. They come back when they are next used.
void mnu_UpdateCaches();
