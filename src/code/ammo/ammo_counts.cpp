// code/ammo/ammo_counts.cpp
#include "code/ammo/ammo_counts.h"

#include <algorithm>

#include "code/ammo/ammo_class.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "session/game_flags.h"
#include "weapons/local_player.h"

namespace {

// A count that is kept in 32 bits, in 16, or nowhere.
class Counter {
public:
    Counter() = default;
    Counter(int32_t* count) : wide_(count) {}
    Counter(int16_t* count) : narrow_(count) {}

    int32_t Get() const { return wide_ ? *wide_ : narrow_ ? *narrow_ : 0; }

    // Answers what it holds then.
    int32_t Set(int64_t count) const {
        if (wide_) *wide_ = static_cast<int32_t>(std::clamp<int64_t>(count, INT32_MIN, INT32_MAX));
        if (narrow_) *narrow_ = static_cast<int16_t>(std::clamp<int64_t>(count, INT16_MIN, INT16_MAX));
        return Get();
    }

private:
    int32_t* wide_ = nullptr;
    int16_t* narrow_ = nullptr;
};

// The mounted gun whose counts the holder uses; null when he uses his own.
DCB* GunOf(DCB& holder) { return objwpn_IsMountedGun(holder) ? &holder : objwpn_MannedGun(holder); }

std::optional<PlayerArms> ArmsAtHand(const DCB& soldier) {
    return soldier.ride_state == SeatKind::kController ? std::nullopt : inv_ArmsOf(soldier);
}

Counter LooseRounds(DCB& holder, int ammo_class) {
    if (ammo_class < 0 || ammo_class >= kAmmoCounters) return {};
    if (ammo_class == kManaClass) return &holder.ammo_class1;
    if (DCB* gun = GunOf(holder)) return objwpn_GetMountedReserve(*gun);
    const std::optional<PlayerArms> arms = ArmsAtHand(holder);
    return arms ? &arms->class_counts[ammo_class] : nullptr;
}

Counter Bucket(DCB& holder, int bucket) {
    if (bucket < 0 || bucket >= ammo_ClassCount()) return {};
    if (DCB* gun = GunOf(holder)) {
        InvSlot* slot = objwpn_GetMountedSlot(*gun);
        return slot ? &slot->clip_rounds : nullptr;
    }
    const std::optional<PlayerArms> arms = ArmsAtHand(holder);
    return arms ? &arms->bucket_counts[bucket] : nullptr;
}

int32_t Change(Counter counter, int64_t by, int32_t limit) {
    if (counter.Get() == kUnlimitedAmmo) return kUnlimitedAmmo;
    return counter.Set(std::clamp<int64_t>(counter.Get() + by, 0, limit));
}

PlayerArms ArmsIn(SrvPlayer& player) { return {&player.slots, player.class_counts, player.bucket_counts}; }
PlayerArms LocalArms() { return {LocalPlayer.slots, LocalPlayer.class_counts, LocalPlayer.bucket_counts}; }

// Null for a soldier whose items another machine counts.
int32_t* Item(const DCB& soldier, uint8_t item) {
    const std::optional<PlayerArms> arms = inv_ArmsOf(soldier);
    if (!arms) return nullptr;
    return item < kAmmoCounters ? &arms->class_counts[item] : &arms->bucket_counts[item - kAmmoCounters];
}

}  // namespace

std::optional<PlayerArms> inv_ArmsOf(const DCB& soldier) {
    if (NetGame.networked && NetGame.is_host) {
        if (SrvPlayer* player = server_FindPlayerByObject(soldier)) return ArmsIn(*player);
    } else if (player_IsLocal(soldier)) {
        return LocalArms();
    }
    return std::nullopt;
}

int32_t inv_GetAmmoCount(DCB& holder, int ammo_class) {
    const bool unlimited = game_Flags.Has(GameFlag::kUnlimitedAmmo) && ammo_class != kNoAmmoClass;
    if (unlimited) return ammo_CarryLimit(ammo_class);
    return LooseRounds(holder, ammo_class).Get();
}

int32_t inv_SetAmmoCount(DCB& holder, int ammo_class, int32_t amount) {
    return LooseRounds(holder, ammo_class).Set(std::clamp(amount, kUnlimitedAmmo, ammo_CarryLimit(ammo_class)));
}

int32_t inv_AddAmmo(int32_t amount, DCB& holder, int ammo_class) {
    return Change(LooseRounds(holder, ammo_class), amount, ammo_CarryLimit(ammo_class));
}

int32_t inv_TakeAmmo(DCB& holder, int ammo_class, int32_t amount) {
    return Change(LooseRounds(holder, ammo_class), -int64_t{amount}, INT32_MAX);
}

bool inv_HasAmmo(DCB& holder, int ammo_class, int64_t amount) {
    const int32_t count = inv_GetAmmoCount(holder, ammo_class);
    return count < 0 || count >= amount;
}

int32_t inv_GetClipCount(DCB& holder, int bucket) { return Bucket(holder, bucket).Get(); }

void inv_SetClipCount(DCB& holder, int bucket, int32_t rounds) { Bucket(holder, bucket).Set(rounds); }

int32_t inv_LoadedRounds(const InvSlot& slot, DCB& holder) {
    const int bucket = slot.weapon->ammo_bucket;
    return bucket != 0 ? inv_GetClipCount(holder, bucket) : slot.clip_rounds;
}

void inv_SetLoadedRounds(InvSlot& slot, DCB& holder, int32_t rounds) {
    const int bucket = slot.weapon->ammo_bucket;
    (bucket != 0 ? Bucket(holder, bucket) : Counter(&slot.clip_rounds)).Set(rounds);
}

int32_t player_GetItemCount(const DCB& soldier, uint8_t item) {
    const int32_t* count = Item(soldier, item);
    return count ? *count : 0;
}

void player_TakeItemCount(const DCB& soldier, uint8_t item, int32_t amount) {
    const Counter count = Item(soldier, item);
    count.Set(std::max<int64_t>(int64_t{count.Get()} - amount, 0));
}
