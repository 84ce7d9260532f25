// loop/saves/saved_player.cpp
#include "loop/saves/saved_player.h"

#include <algorithm>
#include <utility>

#include "characters/world_update.h"
#include "code/ammo/ammo_class.h"
#include "code/ammo/ammo_counts.h"
#include "code/saved_fields.h"
#include "code/weapons/inventory.h"
#include "loop/saves/saved_object.h"
#include "menus/in_game_menu.h"
#include "mission/script/wac.h"
#include "netgame/game_standing.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "server/players/teams.h"
#include "session/game_record.h"
#include "session/session.h"
#include "weapons/player/saved_image.h"
#include "weapons/player/weapon_choice.h"

namespace {

// What a weapon was doing, its heat and its effects are not kept: it is at rest in a loaded game.
struct SavedSlot {
    int32_t weapon = 0;  // its save_WeaponKey
    DCB* holder = nullptr;
    int32_t zoom = 0, zero_range = 0, zero_angle = 0;
    int16_t clip_rounds = 0, zero = 0;
};

void Layout(auto&& slot, auto& io) {
    io(0, slot.weapon, slot.holder, slot.zoom, slot.zero_range, slot.zero_angle, slot.clip_rounds, slot.zero);
}

// How long he has fought, and held his breath: in his soldier's record.
constexpr size_t kOwnClocksAt = 400;

struct SavedAmmoClass {
    int32_t number, clips, loose;
};
constexpr size_t kAmmoClassesAt = std::tuple_size_v<Inventory> * sizeof(int32_t);
static_assert(kAmmoClassesAt + kAmmoCounters * sizeof(SavedAmmoClass) == kSavedAmmoBytes);

// Below 0 a count is without limit, which only the mission itself may make it.
int32_t SoundCount(int32_t saved, int32_t of_mission) { return of_mission < 0 ? of_mission : std::max(saved, 0); }

void WriteSlots(SaveBytes& out, const Inventory& slots) {
    for (const InvSlot& slot : slots) {
        std::array<uint8_t, kSavedSlotBytes> record = {};
        SavedWriter writer(record);
        Layout(SavedSlot{save_WeaponKey(slot.weapon), LocalPlayer.dcb, slot.zoom, slot.zero_range, slot.zero_angle,
                         slot.clip_rounds, slot.zero},
               writer);
        save_Append(out, record);
    }
}

void RestoreSlot(InvSlot& slot, ByteSpan record, int number, DCB& soldier) {
    SavedSlot saved;
    SavedReader reader(record);
    Layout(saved, reader);
    const auto belongs_here = [&](const WeaponDef& weapon) {
        return save_WeaponKey(&weapon) == saved.weapon && weapon.SlotNumber() == number;
    };
    const auto found = std::ranges::find_if(wpn_Records(), belongs_here);
    WeaponDef* weapon = found != wpn_Records().end() ? &*found : nullptr;
    inv_InitSlot(slot, &soldier, weapon);
    if (!weapon) return;

    slot.clip_rounds = static_cast<int16_t>(std::clamp<int32_t>(saved.clip_rounds, 0, std::max(weapon->clip_size, 0)));
    if (weapon->max_mag != 0)
        slot.zoom = std::min(std::max(saved.zoom, inv_LeastZoom(&soldier, *weapon)), weapon->max_mag);
    if (saved.zero < -1 || saved.zero > weapon->zero_steps) return;
    slot.zero = saved.zero;
    slot.zero_range = saved.zero_range;
    slot.zero_angle = saved.zero_angle;
}

void RestoreSlots(Inventory& slots, ByteSpan records, DCB& soldier) {
    for (size_t number = 0; number < slots.size(); ++number) {
        const ByteSpan record = records.subspan(number * kSavedSlotBytes, kSavedSlotBytes);
        RestoreSlot(slots[number], record, static_cast<int>(number), soldier);
    }
}

struct HandOver {
    int32_t held, special, weight;
    AmmoCounts class_counts, bucket_counts;
    std::array<int32_t, kWacVariables> globals;
};

int SoundSlotNumber(int32_t saved) { return saved >= 0 && saved < std::ssize(CarriedKit.slots) ? saved : kAnySlot; }

// What he had chosen in one, and the kind of rounds with it. What is left of them follows.
void TakeFromArmoury(const FoundSection& found) {
    if (found.bytes.size() != sizeof(LoadoutText)) return;  // an old file has none
    const auto chosen = found.As<LoadoutText>();
    SrvPlayer* record = server_FindPlayerByObject(*LocalPlayer.dcb);
    if (!record || chosen == GameRecord.loadout) return;
    record->loadout = GameRecord.loadout = chosen;
    server_RefreshLoadout(*record);
    profile_SelectSideLoadout();
}

// No key is held in a loaded game: neither the trigger nor that of the special weapon.
void TakeInHand(PersonDcb& soldier, int32_t weapon_key) {
    LocalPlayer.fire_hold_tick = 0;
    if (const InvSlot* before = std::exchange(LocalPlayer.return_slot, nullptr); before && before->weapon)
        weapon_key = save_WeaponKey(before->weapon);

    const auto slot = std::ranges::find(*LocalPlayer.slots, weapon_key,
                                        [](const InvSlot& each) { return save_WeaponKey(each.weapon); });
    if (weapon_key != 0 && slot != LocalPlayer.slots->end()) {
        soldier.cur_slot = &*slot;
        soldier.weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(slot->weapon));
    } else {
        player_SelectWeapon(LocalPlayer.wanted_slot);
    }
    soldier.prev_slot = nullptr;
    soldier.weapon_rec = soldier.cur_slot ? soldier.cur_slot->weapon : nullptr;
    LocalPlayer.chosen_slot = soldier.cur_slot;
}

}  // namespace

int32_t save_WeaponKey(const WeaponDef* weapon) {
    if (!weapon) return 0;
    return weapon->stat_id != 0 ? weapon->stat_id : -1 - wpn_GetIndexOfRecord(weapon);
}

void save_WritePlayer(SaveBytes& out) {
    SavedObject soldier = LocalPlayer.dcb ? save_WriteObject(*LocalPlayer.dcb) : SavedObject();
    SavedWriter(soldier.bytes)(kOwnClocksAt, WorldTicks, GameStanding.breath_used);
    save_Append(out, player_WriteImage());
    save_Append(out, soldier.bytes);
}

void save_WriteInventory(SaveBytes& out) { WriteSlots(out, *LocalPlayer.slots); }

void save_WriteAmmunition(SaveBytes& out) {
    for (const InvSlot& slot : *LocalPlayer.slots)
        save_Append(out, save_BytesOf<int32_t>(slot.weapon && slot.weapon->ammo_bucket == 0 ? slot.clip_rounds : 0));
    for (int number = 0; number < kAmmoCounters; ++number) {
        const int32_t loose = inv_GetAmmoCount(*LocalPlayer.dcb, number);
        save_Append(out, save_BytesOf(SavedAmmoClass{number, LocalPlayer.bucket_counts[number], loose}));
    }
}

bool save_IsSoundPlayer(const SavedPlayer& saved) {
    DCB* soldier = nullptr;
    SavedReader reader(saved.block);
    reader(0, soldier);
    uint32_t handle = 0;
    SavedReader(saved.soldier)(32, handle);
    return soldier && soldier == LocalPlayer.dcb && handle == dcb_GetHandle(soldier);
}

void save_RestorePlayer(const SavedPlayer& saved) {
    TakeFromArmoury(saved.loadout);
    const AmmoCounts of_mission = LocalPlayer.class_counts;
    LocalPlayerImage image;
    std::ranges::copy(saved.block, image.begin());
    player_ReadImage(image);
    // A gun that was on its way to his eye is at rest: the way is not saved.
    if (!LocalPlayer.aimed) LocalPlayer.gun_offset = {};
    for (int i = 0; i < kAmmoCounters; ++i) {
        LocalPlayer.class_counts[i] = SoundCount(LocalPlayer.class_counts[i], of_mission[i]);
        LocalPlayer.bucket_counts[i] = std::max(LocalPlayer.bucket_counts[i], 0);
    }

    // His class and his camouflage are this mission's.
    PersonDcb& soldier = *AsPerson(LocalPlayer.dcb);
    SavedObject record = save_ObjectOf(saved.soldier);
    SavedWriter(record.bytes)(0, soldier.type_index);
    SavedReader(record.bytes)(kOwnClocksAt, WorldTicks, GameStanding.breath_used);
    const int16_t mana = soldier.ammo_class1;
    save_RestoreObject(record);
    server_SetSide(soldier, soldier.team);  // an event may have changed it
    soldier.ammo_class1 = static_cast<int16_t>(SoundCount(soldier.ammo_class1, mana));
    soldier.flags.Set(DcbFlag::kPlayer);
    soldier.flags.Clear(DcbFlag::kHidden);

    RestoreSlots(*LocalPlayer.slots, saved.inventory.bytes, soldier);
    TakeInHand(soldier, saved.held_weapon);
}

void save_RestoreAmmunition(const SavedPlayer& saved) {
    DCB& soldier = *LocalPlayer.dcb;
    if (soldier.ride_state == SeatKind::kGunner) return;  // the gun has its own count
    ByteReader in(saved.ammunition.bytes);
    in.Seek(kAmmoClassesAt);
    for (int i = 0; i < kAmmoCounters; ++i) {
        const auto [number, clips, loose] = in.Read<SavedAmmoClass>();
        if (number < 0 || number > ammo_ClassCount()) continue;
        inv_SetClipCount(soldier, number, std::max(clips, 0));
        inv_SetAmmoCount(soldier, number, SoundCount(loose, inv_GetAmmoCount(soldier, number)));
    }
}

constexpr size_t kHandOverBytesBefore = sizeof(HandOver) + std::tuple_size_v<Inventory> * kSavedSlotBytes;
const size_t kSavedHandOverBytes = kHandOverBytesBefore + sizeof(LoadoutText);  // an old file has none

void save_WriteHandOver(SaveBytes& out) {
    if (!PreviousMission.player_carried) return;
    const PlayerKit& kit = CarriedKit;
    save_Append(out, save_BytesOf(HandOver{kit.held, kit.special, kit.weight, kit.class_counts, kit.bucket_counts,
                                           WacGlobalsAtStart}));
    WriteSlots(out, kit.slots);
    save_Append(out, save_BytesOf(kit.loadout));
}

void save_RestoreHandOver(const FoundSection& found) {
    const bool has_loadout = found.bytes.size() == kSavedHandOverBytes;
    PreviousMission.player_carried = has_loadout || found.bytes.size() == kHandOverBytesBefore;
    WacGlobalsAtStart = {};
    if (!PreviousMission.player_carried) return;
    ByteReader in(found.bytes);
    const auto saved = in.Read<HandOver>();
    CarriedKit.held = SoundSlotNumber(saved.held);
    CarriedKit.special = SoundSlotNumber(saved.special);
    CarriedKit.weight = saved.weight;
    CarriedKit.class_counts = saved.class_counts;
    CarriedKit.bucket_counts = saved.bucket_counts;
    WacGlobalsAtStart = saved.globals;
    RestoreSlots(CarriedKit.slots, found.bytes.subspan(sizeof saved), *LocalPlayer.dcb);
    in.Seek(kHandOverBytesBefore);
    CarriedKit.loadout = has_loadout ? in.Read<LoadoutText>() : GameRecord.loadout;
}
