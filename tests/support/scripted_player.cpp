// tests/support/scripted_player.cpp
#include "tests/support/scripted_player.h"

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <set>

#include "browser/controls/list.h"
#include "browser/controls/table.h"
#include "cine/cinematics.h"
#include "cine/player.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/seats/gunner.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "glib/glib.h"
#include "loop/mission_start.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "menus/menu_states.h"
#include "platform/crash.h"
#include "platform/gfx/device.h"
#include "session/game_loop.h"
#include "session/input/mouse.h"
#include "session/session.h"
#include "settings/mission_list.h"
#include "settings/profile.h"
#include "tests/support/stepped_program.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/weapon_choice.h"

namespace {

struct ButtonMessages {
    uint32_t bit;
    PlMessageId down, up;
};

constexpr ButtonMessages kButtons[] = {{kMouseWordLeft, PlMessageId::kLeftDown, PlMessageId::kLeftUp},
                                       {kMouseWordRight, PlMessageId::kRightDown, PlMessageId::kRightUp},
                                       {kMouseWordMiddle, PlMessageId::kMiddleDown, PlMessageId::kMiddleUp}};

const char* PictureFolder() { return std::getenv("GALESWORN_PICTURES"); }

// 0 for a key that types nothing.
char CharacterOf(int key) {
    if (key == kKeyBackquote) return '`';
    if (key == kKeyBackslash) return '\\';
    const bool as_it_is = key == kKeyEnter || key == kKeyEscape || key == kKeyBackspace || key == kKeyTab ||
                          key == kKeySpace || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
    return as_it_is ? str_LowerChar(static_cast<char>(key)) : '\0';
}

// How far one count of the mouse turns the view, as he has learnt it.
double TurnOfACount() {
    const bool magnified = player_GetWeaponZoom() || player_GetScopeZoom();
    const int zoom = magnified ? player_GetZoomLevel() : 1;
    return profile_Active().controls.mouse_sensitivity / 4.0 * 0x10000 / zoom;
}

// A link to a freed record names a stranger when its slot is used again.
void ExpectNoStaleLinks() {
    for (const PoolId pool : kAllPools) {
        const size_t words = dcb_Pool(pool).stride / sizeof(void*);
        for (const DCB& object : dcb_Objects(pool)) {
            const std::span links(reinterpret_cast<const DCB* const*>(&object), words);
            for (size_t word = 0; word < words; ++word) {
                if (!dcb_IsValidPointer(links[word]) || links[word]->type_index != 0) continue;
                ADD_FAILURE() << (object.def ? object.def->name.view() : "?") << ": stale link at byte "
                              << word * sizeof(void*);
            }
        }
    }
}

}  // namespace

ScriptedPlayer::ScriptedPlayer(const PlayOptions& options) : options_(options) {
    setenv("SDL_VIDEODRIVER", options.opengl || PictureFolder() ? "offscreen" : "dummy", 1);
    if (!options.display.empty()) {
        setenv("SDL_VIDEODRIVER", "x11", 1);
        setenv("DISPLAY", options.display.c_str(), 1);
    }
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    if (!options.films) std::filesystem::remove("prolog.bik");
    setenv("XDG_RUNTIME_DIR", folder_.Path().c_str(), 1);
}

ScriptedPlayer::~ScriptedPlayer() {
    if (!program_) return;
    CloseWindow();
    EXPECT_TRUE(WaitUntil([&] { return HasEnded(); }, Seconds(10), 8)) << "the program does not end";
}

void ScriptedPlayer::Launch() {
    if (program_) return;
    program_ = std::make_unique<SteppedProgram>("/MANY /w /D " + options_.switches, options_.ticks_per_frame * kTickMs,
                                                options_.clock);
    program_->Run(0);
    pl_SetFaultHandler(nullptr);                             // a crash is the sanitizer's or the debugger's to explain
    WaitUntil([&] { return IsInMenu() || IsInMission(); });  // a server goes on by itself
}

bool ScriptedPlayer::StartMission(const std::string& file) {
    if (!ChooseMission(file) || !WaitForMission()) return false;
    Wait(4);  // he comes to stand
    return true;
}

bool ScriptedPlayer::ChooseMission(const std::string& file) {
    Launch();
    if (!WaitUntil([&] { return IsInMenu(); }, Seconds(1))) return false;
    const auto is_shown = [](const char* screen) { return str_EqualNoCase(Menu.browser->GetScreenName(), screen); };
    if (is_shown("VH_MULTI_PLAYER")) ClickWindow("BACK");
    if (is_shown("STARTUP")) ClickWindow("SP");
    const MissionInfo* mission = missionlist_Find(file);
    const _ListWnd* list = nullptr;
    WaitUntil([&] { return (list = menu_Find<_ListWnd>({}, "IA_LIST")) != nullptr; }, Seconds(1));
    for (int item = 0; mission && list && item < list->GetItemCount(); ++item) {
        if (list->GetItemValue(item) != mission - missionlist_Entries().data()) continue;
        return ClickWindow("IA_LIST", item) && ClickWindow("ACCEPT") &&
               WaitUntil([&] { return !IsInMenu(); }, Seconds(1));
    }
    return false;
}

bool ScriptedPlayer::ClickWindow(const std::string& name, int item) {
    Launch();
    const auto find = [&] { return menu_Find<_Window>({}, name); };
    return WaitUntil([&] { return find() != nullptr; }, Seconds(1)) && ClickWindow(*find(), item);
}

bool ScriptedPlayer::ClickWindow(_Window& window, int item) {
    if (!WaitUntil([&] { return window.IsActive(); }, Seconds(1))) return false;
    Wait(1);  // a menu that has just opened puts the mouse in the middle
    WndRect place = window.ScreenRect();
    if (auto* list = dynamic_cast<_ListWnd*>(&window); list && item >= 0) {
        list->ScrollTo(item);
        place = list->PlaceOfItem(item);
    }
    ClickPlace(place);
    return true;
}

bool ScriptedPlayer::ClickCell(const std::string& table, int row, int column) {
    const auto* window = menu_Find<_TableWnd>({}, table);
    if (!window || !window->GetCell(row, column) || !WaitUntil([&] { return window->IsActive(); }, Seconds(1)))
        return false;
    Wait(1);
    ClickPlace(window->PlaceOfCell(row, column));
    return true;
}

void ScriptedPlayer::ClickPlace(const WndRect& place) {
    const WndRect pixels = Menu.browser->ScaleRect(place);
    const PlPoint middle = {(pixels.left + pixels.right) / 2, (pixels.top + pixels.bottom) / 2};
    // After a mission its last move of the pointer may still be on its way.
    for (int tries = 0; tries < 5 && (MouseState.x != middle.x || MouseState.y != middle.y); ++tries) {
        PointAt(middle);
        Wait(2);
    }
    Click();
}

void ScriptedPlayer::WhileLoading(std::function<void()> act) {
    Launch();
    program_->on_clock_read = [act, before = std::optional<uint64_t>()]() mutable {
        const bool loading = state_Current == &kGameLoopState && !game_MissionStarted;
        if (!loading || !act) return;
        const uint64_t pictures = GLib::GetDevice()->Stats().presents;
        if (!before) before = pictures;
        if (pictures > *before) std::exchange(act, nullptr)();
    };
}

bool ScriptedPlayer::WaitForMission() {
    for (int presses = 0; presses < Seconds(10) && !IsInMission() && !IsInMenu() && !HasEnded(); ++presses)
        Press(kKeyShift);
    if (!options_.opening) cine_Clear();
    return IsInMission();
}

bool ScriptedPlayer::RestartMission() {
    Press(kKeyPause);
    const uint32_t ticks_before = SessionClock.all_ticks;
    Press('R');
    return IsInMission() && SessionClock.all_ticks < ticks_before;
}

bool ScriptedPlayer::LeaveMission() {
    Press(kKeyPause);
    Press('Y');
    return WaitUntil([&] { return IsInMenu(); }, Seconds(1));
}

bool ScriptedPlayer::LeaveSummary(const std::string& picture) {
    if (!WaitUntil([] { return CinePlayer.summary.built; }, Seconds(10), 8)) return false;
    Wait(Seconds(14));
    Picture(picture);
    Press(kKeyEscape);
    return WaitUntil([&] { return IsInMenu(); }, Seconds(1));
}

bool ScriptedPlayer::IsInMenu() const {
    return state_Current == &kMainMenuState && Menu.browser && !Menu.browser->GetScreenName().empty();
}
bool ScriptedPlayer::IsInMission() const { return state_Current == &kGameLoopState && game_MissionStarted; }
bool ScriptedPlayer::HasEnded() const { return program_ && program_->HasEnded(); }

PersonDcb& ScriptedPlayer::Soldier() const {
    PersonDcb* soldier = AsPerson(LocalPlayer.dcb);
    if (!soldier) throw std::runtime_error("the player has no soldier");
    return *soldier;
}

void ScriptedPlayer::Wait(int ticks) {
    Launch();
    for (int left = ticks; company && left > 0; left -= 2) {
        const int step = std::min(left, 2);
        company->BeginTicks(step);
        program_->Run(step * kTickMs);
        company->EndTicks();
    }
    if (!company) program_->Run(ticks * kTickMs);
    moved_ = {};
    if ((ticks_to_search_ -= ticks) > 0) return;
    ticks_to_search_ = kTicksPerSecond;
    ExpectNoStaleLinks();
}

bool ScriptedPlayer::WaitUntil(const std::function<bool()>& condition, int most_ticks, int step) {
    for (int waited = 0; !condition(); waited += step) {
        if (waited >= most_ticks || HasEnded()) return false;
        Wait(step);
    }
    return true;
}

void ScriptedPlayer::PostKey(int key, char character) {
    Launch();
    pl_PostMessage({PlMessageId::kKeyDown, static_cast<uintptr_t>(key), kKeyDetailOnce});
    if (character != '\0') pl_PostMessage({PlMessageId::kChar, static_cast<uint8_t>(character), kKeyDetailOnce});
}

void ScriptedPlayer::Hold(int key) { PostKey(key, CharacterOf(key)); }

void ScriptedPlayer::Release(int key) {
    pl_PostMessage({PlMessageId::kKeyUp, static_cast<uintptr_t>(key), kKeyDetailOnce | kKeyDetailWasDown});
}

void ScriptedPlayer::Press(int key, int modifier) {
    if (modifier != kKeyNone) Hold(modifier);
    Hold(key);
    Wait(2);
    Release(key);
    if (modifier != kKeyNone) Release(modifier);
    Wait(2);
}

void ScriptedPlayer::Type(const std::string& text) {
    for (const char character : text) {
        const int key = std::isalnum(static_cast<uint8_t>(character)) ? str_UpperChar(character) : int{kKeyAngle};
        PostKey(key, character);
        Release(key);
        Wait(1);
    }
}

void ScriptedPlayer::TypeLine(const std::string& text) {
    Type(text);
    Press(kKeyEnter);
}

void ScriptedPlayer::PostMouse(PlMessageId id, int wheel) {
    Launch();
    const int x = MouseState.x + moved_.x, y = MouseState.y + moved_.y;
    pl_PostMessage({id, held_ | static_cast<uint32_t>(wheel) << 16, y * 0x10000 | (x & 0xFFFF)});
}

void ScriptedPlayer::MoveMouse(int dx, int dy) {
    moved_ = {moved_.x + dx, moved_.y + dy};
    PostMouse(PlMessageId::kMouseMove);
}

void ScriptedPlayer::PointAt(PlPoint pixel) {
    MoveMouse(pixel.x - MouseState.x - moved_.x, pixel.y - MouseState.y - moved_.y);
}

void ScriptedPlayer::Hold(Button button) {
    held_ |= kButtons[static_cast<int>(button)].bit;
    PostMouse(kButtons[static_cast<int>(button)].down);
}

void ScriptedPlayer::Release(Button button) {
    held_ &= ~kButtons[static_cast<int>(button)].bit;
    PostMouse(kButtons[static_cast<int>(button)].up);
}

void ScriptedPlayer::Click(Button button) {
    Hold(button);
    Wait(2);
    Release(button);
    Wait(2);
}

void ScriptedPlayer::TurnWheel(int notches) { PostMouse(PlMessageId::kMouseWheel, notches * kWheelNotch); }

void ScriptedPlayer::SetFocus(bool focused) {
    if (!focused) held_ = 0;
    pl_PostMessage({PlMessageId::kActivateApp, focused});
    pl_PostMessage({PlMessageId::kActivate, focused});
    pl_PostMessage({focused ? PlMessageId::kSetFocus : PlMessageId::kKillFocus});
}

void ScriptedPlayer::CloseWindow() { pl_PostMessage({PlMessageId::kClose}); }

// One move of the hand. True when he is as near as the mouse can bring him already.
bool ScriptedPlayer::TurnTowards(int32_t yaw, int32_t pitch) {
    const auto counts = [](int32_t turn) { return static_cast<int>(std::lround(-turn / TurnOfACount())); };
    const int dx = counts(yaw - Soldier().loc.yaw), dy = counts(pitch - Soldier().loc.pitch);
    if (dx == 0 && dy == 0) return true;
    MoveMouse(dx, profile_Active().controls.invert_mouse ? -dy : dy);
    Wait(1);  // the movement is handed on in two ticks
    Wait(1);
    return false;
}

bool ScriptedPlayer::Face(int32_t yaw, int32_t pitch) {
    for (int moves = 0; moves < 8 && IsInMission(); ++moves) {
        if (TurnTowards(yaw, pitch)) return true;
    }
    return false;
}

bool ScriptedPlayer::AimAt(FixVec3 point) {
    if (!IsInMission()) return false;
    const FixVec3 line = point - objwpn_GunnerView(Soldier()).pos;
    return Face(math_Bearing(line), math_Elevation(line));
}

bool ScriptedPlayer::WalkTo(FixVec3 point, double within_metres, int most_ticks) {
    const auto can_walk = [&] { return IsInMission() && !Soldier().flags.Has(DcbFlag::kDead); };
    const auto way = [&] { return point - Soldier().loc.pos; };
    const auto has_arrived = [&] { return math_FlatLength(way()) <= within_metres * kFixOne; };
    if (can_walk()) Face(math_Bearing(way()));
    Hold('W');
    for (const uint64_t end = state_Totals.ticks + most_ticks;
         can_walk() && !has_arrived() && state_Totals.ticks < end;) {
        const bool far = math_FlatLength(way()) > (within_metres + 5) * kFixOne;
        TurnTowards(math_Bearing(way()), 0);
        Wait(far ? 24 : 2);
    }
    Release('W');
    Wait(1);
    return can_walk() && has_arrived();
}

bool ScriptedPlayer::ShootDead(DCB& target, int most_ticks) {
    const auto is_dead = [&] { return target.hit_points <= 0 || target.flags.Has(DcbFlag::kDead); };
    for (const uint64_t end = state_Totals.ticks + most_ticks; IsInMission() && state_Totals.ticks < end;) {
        if (is_dead()) return true;
        AimAt(dcb_IsPerson(target) ? target.loc.pos + math_Scale(target.view_offset, kFixOne / 2)
                                   : dcb_GetCentre(target));
        Click();
        Wait(12);
    }
    return false;
}

bool ScriptedPlayer::Take(const std::string& name) {
    const WeaponDef* weapon = wpn_FindByName(name);
    if (player_HeldWeapon() != weapon) Press('0' + weapon->category);
    Wait(Seconds(2));
    return player_HeldWeapon() == weapon;
}

const _ListWnd* ScriptedPlayer::OpenMotorPool(FixVec3 place) {
    if (!WalkTo(place, 0.6)) return nullptr;
    Wait(Seconds(1));
    Press('G');
    const auto offers = [] {
        const _ListWnd* list = menu_IsOpenInGame() ? menu_ListOf({}, "ITEM_LIST") : nullptr;
        return list && list->GetItemCount() > 0 ? list : nullptr;
    };
    WaitUntil(offers, Seconds(4));
    return offers();
}

DCB* ScriptedPlayer::CallVehicle(int entry) {
    const auto vehicles = [] {
        std::set<DCB*> all;
        for (VehicleDcb& thing : dcb_Vehicles()) {
            if (thing.def && dcb_IsVehicle(thing)) all.insert(&thing);
        }
        return all;
    };
    const std::set<DCB*> before = vehicles();
    if (!ClickWindow("ITEM_LIST", entry) || !ClickWindow("ACCEPT")) return nullptr;
    DCB* come = nullptr;
    const auto has_come = [&] {
        for (DCB* vehicle : vehicles()) come = before.contains(vehicle) ? come : vehicle;
        return come != nullptr;
    };
    WaitUntil(has_come, Seconds(4));
    return come;
}

void ScriptedPlayer::Picture(const std::string& name) {
    if (!PictureFolder()) return;
    std::filesystem::create_directories(PictureFolder());
    EXPECT_EQ(GLib::TakeSnapshot((std::string(PictureFolder()) + '/' + name + ".png").c_str(), GPictureFile::Png),
              GERR_OK);
}
