// settings/profile.cpp
#include "settings/profile.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "code/avatars/avatars.h"
#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/expansion.h"
#include "core/files/file_copy.h"
#include "core/switches.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "platform/files.h"
#include "platform/joystick.h"
#include "platform/machine.h"
#include "session/game_text.h"
#include "session/input/bindings.h"
#include "session/input/joystick.h"
#include "session/screens/key_help.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/weapon_list.h"
#include "weapons/local_player.h"

namespace {

// Keeps the profiles and their loadouts in memory and moves them to and from two files as raw
// images of the records, each behind a 16-byte header. profile_Load first fills the records with
// defaults and then lays the files over them, so a refused file still leaves complete records; the
// profiles are then made sound. profile_Save writes both files behind the shared g_header. The
// other functions work on the active profile, which GameCfg.player_index picks anew at each call.
constexpr char kProfileFile[] = "player.sav";
constexpr char kLoadoutFile[] = "weapon.sav";
constexpr size_t kTrailerBytes = 8;  // after the profiles; never read

// Single bytes throughout, so there is no padding and the struct can be copied to and from the
// file as it is. The defaults also serve as the pattern that ReadRecords compares a file with.
struct FileHeader {
    std::array<char, 4> mark = {'F', 'P', 'B', 'C'};
    std::array<char, 4> version = kProfileVersion;
    uint8_t flag = 0;
    std::array<uint8_t, 6> spare = {};
    uint8_t counter = 0;
};
static_assert(sizeof(FileHeader) == 16);

FileHeader g_header;  // its flag and counter are handed on from file to file

// Everybody carries the three grenades as well, and what his class is issued.
struct DefaultKit {
    const char* weapons[2];  // by side
};
// Row 0 belongs to kClassMedic and the last row to kClassEngineer; profile_ClassKit takes the
// class less kClassMedic as the row, so the order must follow the class numbers.
constexpr DefaultKit kClassKits[] = {
    {"WPN_M4AUTO WPN_colt45 WPN_DESIGNATOR", "WPN_AK47AUTO WPN_colt45 WPN_DESIGNATOR"},
    {"WPN_SR25 WPN_M9Beretta WPN_CLAYMORE", "WPN_DRAGUNOV WPN_357 WPN_CLAYMORE"},
    {"WPN_M60 WPN_RemmingtonSG WPN_DESIGNATOR", "WPN_PKM WPN_RemmingtonSG WPN_DESIGNATOR"},
    {"WPN_M4AUTO WPN_colt45 WPN_SATCHEL_CHARGE", "WPN_AK47AUTO WPN_colt45 WPN_SATCHEL_CHARGE"},
    {"WPN_M16BURST WPN_colt45 WPN_AT4", "WPN_AK74AUTO WPN_357 WPN_RPG"},
};

// A medic of side 0 gets WPN_M4AUTO, WPN_colt45 and WPN_DESIGNATOR, then the three grenades, then
// WPN_KNIFE and WPN_MEDPACK: eight items, written as one text.
LoadoutText Kit(std::string_view weapons, size_t side, int char_class) {
    std::vector<LoadoutItem> items;
    for (const std::string& name : str_SplitArgs(weapons)) items.push_back({name});
    for (const char* grenade : {"WPN_GRENADEFB", "WPN_GRENADEHE", "WPN_GRENADESM"}) items.push_back({grenade});
    std::ranges::copy(wpndef_StandardIssue(side, char_class), std::back_inserter(items));
    return loadout_Write(items);
}

// Without a combo for a side, its nationality, division and avatar stay 0. Lists outside medic to
// engineer stay cleared, since ListOf never leads to them.
void ResetLoadouts(ProfileLoadouts& loadouts) {
    loadouts = {};
    loadouts.start = profile_DefaultLoadout();
    for (size_t side = 0; side < loadouts.sides.size(); ++side) {
        SideLoadouts& half = loadouts.sides[side];
        half.char_class = kClassRifleman;
        if (const ComboObj* combo = combo_FirstForSide(static_cast<Alignment>(side))) {
            half.nationality = static_cast<uint8_t>(combo->nationality);
            half.division = static_cast<uint8_t>(combo->division);
            half.avatar = combo_CodeOf(*combo);
        }
        for (int number = kClassMedic; number <= kClassEngineer; ++number)
            half.ListOf(number) = profile_ClassKit(side, number);
    }
}

// Sets only what is not 0, so the profile must have been cleared before, as profile_Reset does.
void ResetOptions(PlayerProfile& profile) {
    profile.intro = -1;
    profile.controls.mouse_sensitivity = 128;  // on purpose: also a mouse of few counts turns him round with one move
    profile.option_1460 = 127;
    for (int32_t* on : {&profile.realism.gps_icons, &profile.option_1408, &profile.controls.mouse_enabled,
                        &profile.option_1456, &profile.gun_view, &profile.keyboard_tips, &profile.gameplay_tips,
                        &profile.option_1500, &profile.auto_reload, &profile.option_1512, &profile.option_1516}) {
        *on = 1;
    }
}

// Of the stick that is there now, all that it has is in use.
void FollowStick(PlayerProfile& profile) {
    const PlPad* stick = joy_Selected();
    if (!stick) return;
    profile.z_axis = joy_HasAxis(kJoyAxisZ);
    profile.controls.rotation_axis = joy_HasAxis(kJoyAxisR);
    profile.controls.hat = stick->hat_count > 0;
}

template <size_t N>
void Terminate(FixedText<N>& text) {
    // FixedText<31> takes 32 bytes in the record, so index 31 is its last byte. With a zero there,
    // a text that filled the whole field still ends inside it.
    reinterpret_cast<char*>(&text)[N] = '\0';
}

// The file may hold anything.
void MakeSound(PlayerProfile& profile) {
    Terminate(profile.name);
    for (FixedText<39>& macro : profile.macros) Terminate(macro);
    profile.controls.mouse_sensitivity = std::clamp(profile.controls.mouse_sensitivity, 1, 511);
    profile_MergeBindings(profile);
}

std::string LoadoutPath() {
    if (sys_ExpansionFolder.empty()) return kLoadoutFile;
    return text_Format("expansion\\%s\\%s", {sys_ExpansionFolder, kLoadoutFile});
}

// Nothing, and the records as they were, unless the file is ours and holds all of them.
template <class Records>
std::optional<FileHeader> ReadRecords(std::string_view path, Records& records) {
    // A file that cannot be read becomes an empty one, and fails the length check below like one
    // cut short.
    const std::vector<uint8_t> bytes = pl_ReadFile(path).value_or(std::vector<uint8_t>());
    ByteReader in(bytes);
    const FileHeader header = in.Read<FileHeader>();
    const ByteSpan body = in.Take(sizeof records);
    if (!in.Ok() || header.mark != FileHeader().mark || header.version != kProfileVersion) {
        sys_SetFileAside(path, "it is damaged, or of another version");
        return std::nullopt;
    }
    std::memcpy(&records, body.data(), body.size());
    return header;
}

template <class Records>
bool WriteRecords(std::string_view path, const Records& records, size_t trailer) {
    // The vector starts as zeros, so the trailer is zeros too. For the profiles that is 16 + 5 *
    // 15480 + 8 = 77424 bytes.
    std::vector<uint8_t> bytes(sizeof g_header + sizeof records + trailer);
    std::memcpy(bytes.data(), &g_header, sizeof g_header);
    std::memcpy(bytes.data() + sizeof g_header, &records, sizeof records);
    return sys_MayReplace(path) && pl_WriteFile(path, bytes);
}

size_t ActiveIndex() {
    return GameCfg.player_index >= 0 && GameCfg.player_index < kProfileCount ? GameCfg.player_index : 0;
}

void NoteWin(PlayerProfile& profile, MissionInfo& mission) {
    // A negative number turns into a huge size_t, so the one comparison below refuses it along
    // with numbers too high.
    const auto index = static_cast<size_t>(mission.list_index), slot = static_cast<size_t>(mission.slot);
    if (index >= profile.completed.size() || slot >= profile.completed[index].size()) return;
    mission.flags |= kMissionCompleted;
    // exchange gives the old mark: 0 on the first win, which counts, and 1 on a later one, which
    // does not.
    if (!std::exchange(profile.completed[index][slot], 1)) ++profile.completed_count;
}

}  // namespace

LoadoutText& SideLoadouts::ListOf(int of_class) {
    return lists[std::clamp(of_class, kClassMedic, kClassEngineer) - kClassMedic];
}

PlayerProfile& profile_Active() { return Profiles[ActiveIndex()]; }

ProfileLoadouts& profile_ActiveLoadouts() { return ProfileLoadoutBlocks[ActiveIndex()]; }

void profile_Load() {
    for (size_t i = 0; i < Profiles.size(); ++i) profile_Reset(Profiles[i], ProfileLoadoutBlocks[i]);
    Profiles[0].name = pl_UserName().substr(0, kMaxProfileName);
    if (!Profiles[0].name.empty()) Profiles[0].flags &= ~kProfileUnnamed;

    const FileHeader stored = ReadRecords(kProfileFile, Profiles).value_or(FileHeader());
    // Only the lowest bit of the flag and the counter are carried into later saves; the loadout
    // file's header is not used.
    g_header = {.flag = static_cast<uint8_t>(stored.flag & 1), .counter = stored.counter};
    for (PlayerProfile& profile : Profiles) MakeSound(profile);
    GameCfg.player_index = static_cast<int32_t>(ActiveIndex());
    ReadRecords(LoadoutPath(), ProfileLoadoutBlocks);
}

bool profile_Save() {
    if (sys_StartSwitches.serve_only) return true;  // it has no player, and somebody may be playing in its folder
    const bool profiles_written = WriteRecords(kProfileFile, Profiles, kTrailerBytes);
    // The loadouts stand first in the expression so that they are written even when the profiles
    // failed.
    profile_Unwritten = !WriteRecords(LoadoutPath(), ProfileLoadoutBlocks, 0) || !profiles_written;
    return !profile_Unwritten;
}

void profile_Reset(PlayerProfile& profile, ProfileLoadouts& loadouts) {
    profile = {.version = kProfileVersion, .flags = kProfileUnnamed};
    ResetOptions(profile);
    FollowStick(profile);
    profile_MergeBindings(profile);
    for (int number = 0; number < kChatMacros; ++number)
        profile.macros[number] = text_GetMenu("Macros", text_Format("MACRO_%d", {number}));
    ResetLoadouts(loadouts);
}

LoadoutText profile_DefaultLoadout() { return Kit("WPN_M4AUTO WPN_M4 WPN_colt45 WPN_AT4", 0, kClassRifleman); }

// The class is clamped but the side is not: it must be 0 or 1.
LoadoutText profile_ClassKit(size_t side, int char_class) {
    char_class = std::clamp(char_class, kClassMedic, kClassEngineer);
    return Kit(kClassKits[char_class - kClassMedic].weapons[side], side, char_class);
}

// Rebuilds the bindings in the order of keys_List. A saved command that is no longer in the list
// drops out, and one that is new comes in with its default keys.
void profile_MergeBindings(PlayerProfile& profile) {
    // A copy, because the profile's own array is cleared and refilled while the old keys are still
    // being looked up.
    const auto saved = profile.bindings;
    const std::span known = std::span(saved).first(std::clamp(profile.binding_count, 0, kMaxKeyBindings));
    profile.bindings = {};
    profile.binding_count = 0;
    for (KeyBinding binding : keys_List()) {
        const auto own = std::ranges::find(known, binding.code, &KeyBinding::code);
        if (own != known.end()) {
            binding.keys = keys_Sound(own->keys, binding.keys);
            if (binding.keys != own->keys)
                sys_ReportError("%s: a damaged key of \"%s\" is the default one again", kProfileFile,
                                binding.name.c_str());
        }
        profile.bindings[profile.binding_count++] = binding;
    }
}

void profile_CopyStartValues() {
    FollowStick(profile_Active());
    keys_ApplyProfile(profile_Active());
    input_BuildActiveLists();
    key_HelpOpen();
}

void profile_RecordGameEnd() {
    PlayerProfile& profile = profile_Active();
    if (!NetGame.networked && MissionRun.result == MissionResult::kWon) {
        profile.carried_flags = GameRecord.carried_flags;
        if (MissionInfo* mission = missionlist_Find(RunningMissionName.view())) NoteWin(profile, *mission);
    }
    // Kept after a loss or a network game too; progress is not.
    profile.last_weapon = LocalPlayer.wanted_slot;
    profile_Save();
}
