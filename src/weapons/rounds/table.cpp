// weapons/rounds/table.cpp
//
// The slots of the rounds in flight, and the ring of flares.
#include <bit>
#include <utility>

#include "audio/positional.h"
#include "effects/effect_instance.h"
#include "effects/trails.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "weapons/impacts.h"
#include "weapons/rounds/round_steps.h"

namespace {

// Rounds in flight live in a fixed array, with a parallel array that marks which slots are active.
// rounds_Alloc picks a slot past the cursor, frees whatever round still holds it, then clears and
// numbers it, so taking a slot can end an older round. rounds_UpdateAll steps the active slots in
// index order and then ages the flares, which sit in a ring whose oldest entries are overwritten.
// Rounds point at other objects with raw pointers, so rounds_ForgetObject has to run before such
// an object's storage is reused.
constexpr int kIdCounterBits = 9;  // the player's number stands above them

std::array<RoundSlot, kMaxRounds> g_rounds;
std::array<bool, kMaxRounds> g_active;
int g_cursor = 0;  // the slot that was taken last
int g_id_counter = 0;
const RoundSlot* g_stepping = nullptr;  // it may fire rounds itself, and must not make way for them

std::array<FlareSlot, kMaxFlares> g_flares;
size_t g_next_flare = 0;
size_t g_flare_count = 0;

int Following(int slot) { return (slot + 1) % kMaxRounds; }

uint16_t NewRoundId() {
    if (rounds_PendingId != kNoPendingRound) return rounds_PendingId;
    g_id_counter = (g_id_counter + 1) % (1 << kIdCounterBits);
    // Player 3 with the counter at 5 gets 3 * 512 + 5 = 1541. The counter wraps from 511 to 0, so
    // it never reaches into the player's bits.
    return static_cast<uint16_t>(NetGame.local_player_no << kIdCounterBits | g_id_counter);
}

int ChooseSlot() {
    for (int slot = Following(g_cursor); slot != g_cursor; slot = Following(slot)) {
        const bool keeps_its_slot = g_active[slot] && g_rounds[slot].ammo_flags.Has(AmmoFlag::kPriority);
        if (!keeps_its_slot && &g_rounds[slot] != g_stepping) return slot;
    }
    // Reached when every slot but the cursor's holds a priority round or the one being stepped.
    // Priority then no longer protects: with the cursor at 7 slot 8 is taken, or 9 if 8 is being
    // stepped.
    const int oldest = Following(g_cursor);
    return &g_rounds[oldest] == g_stepping ? Following(oldest) : oldest;
}

void Forget(const DCB& object, std::initializer_list<DCB**> links) {
    for (DCB** link : links) {
        if (*link == &object) *link = nullptr;
    }
}

}  // namespace

void rounds_Init() {
    g_rounds.fill({});
    g_active = {};
    g_cursor = g_id_counter = 0;
    rounds_ClearImpacts();
    rounds_ClearFlares();
}

RoundSlot& rounds_Alloc() {
    g_cursor = ChooseSlot();
    RoundSlot& round = g_rounds[g_cursor];
    // Must come before the reset, which would wipe the trail, light and flare handles that
    // rounds_Free needs to release.
    rounds_Free(round);
    round = {};
    round.net_id = NewRoundId();
    g_active[g_cursor] = true;
    return round;
}

void rounds_Free(RoundSlot& round) {
    round.think_timer = 0;
    if (!rounds_IsActive(round)) return;
    g_active[&round - g_rounds.data()] = false;

    trail_AddPoint(round.trail, rounds_TrailPoint(round));
    trail_End(std::exchange(round.trail, nullptr));
    ptl_DetachFromObject(round);
    light_Free(std::exchange(round.light, kNoLight));
    if (ammo_EffectOf(rounds_AmmoOf(round), ImpactTag::kMove).sound) sfx_ForgetObject(round);
    if (round.flare) {
        // Zero ticks empty the flare's entry, but only if this round still owns it; the ring may
        // have given it to another object since.
        rounds_SetFlare(std::exchange(round.flare, nullptr), 0, round);
        rounds_ForgetObject(round);  // a missile may be after it
    }
}

std::span<RoundSlot, kMaxRounds> rounds_GetTable() { return g_rounds; }

RoundSlot* rounds_GetSlot(int index) { return index >= 0 && index < kMaxRounds ? &g_rounds[index] : nullptr; }

RoundSlot* rounds_FindById(int32_t id) {
    const auto found = std::ranges::find(g_rounds, id, &RoundSlot::net_id);
    return found == g_rounds.end() ? nullptr : &*found;
}

bool rounds_IsActive(const RoundSlot& round) {
    return AsRound(const_cast<RoundSlot*>(&round)) && g_active[&round - g_rounds.data()];
}

int rounds_CountActive() { return static_cast<int>(std::ranges::count(g_active, true)); }

RoundSlot* AsRound(DCB* object) {
    // The subtraction is unsigned: an address below the table, or null, wraps to a huge offset, so
    // one comparison checks both ends.
    const uintptr_t offset = std::bit_cast<uintptr_t>(object) - std::bit_cast<uintptr_t>(g_rounds.data());
    return offset < sizeof g_rounds ? static_cast<RoundSlot*>(object) : nullptr;
}

void rounds_ForgetObject(const DCB& object) {
    for (int slot = 0; slot < kMaxRounds; ++slot) {
        if (!g_active[slot]) continue;
        RoundSlot& round = g_rounds[slot];
        // Has to precede Forget, which nulls `holder` and would hide the match.
        if (round.holder == &object) round.cur_slot = nullptr;
        Forget(object, {&round.holder, &round.ignore_obj, &round.parent, &round.missile.target});
    }
    for (ImpactRecord& impact : rounds_PendingImpacts()) Forget(object, {&impact.owner, &impact.target});
}

void rounds_UpdateAll() {
    for (int slot = 0; slot < kMaxRounds; ++slot) {
        if (!g_active[slot]) continue;
        g_stepping = &g_rounds[slot];
        // A round fired during this step is itself stepped in the same pass if its slot lies
        // further on, otherwise in the next.
        rounds_Step(g_rounds[slot]);
    }
    g_stepping = nullptr;
    rounds_AgeFlares();
}

FlareSlot* rounds_SetFlare(FlareSlot* entry, int32_t ticks, DCB& object) {
    if (!entry) {
        entry = &g_flares[g_next_flare];
        g_flare_count = std::max(g_flare_count, g_next_flare + 1);
        g_next_flare = (g_next_flare + 1) % kMaxFlares;
        *entry = {&object, ticks};
        return entry;
    }
    if (entry->owner != &object) return nullptr;
    *entry = ticks != 0 ? FlareSlot{&object, ticks} : FlareSlot{};
    return entry;
}

std::span<const FlareSlot> rounds_Flares() { return std::span(g_flares).first(g_flare_count); }

void rounds_AgeFlares() {
    for (FlareSlot& flare : std::span(g_flares).first(g_flare_count)) {
        if (flare.owner && --flare.ticks <= 0) flare.owner = nullptr;
    }
}

void rounds_ClearFlares() {
    g_flares = {};
    g_next_flare = g_flare_count = 0;
}
