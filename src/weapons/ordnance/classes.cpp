// weapons/ordnance/classes.cpp
#include "weapons/ordnance/classes.h"

#include "code/classes/movers.h"
#include "weapons/rounds.h"

namespace {

template <void (*kRoutine)(RoundSlot&)>
void OnRound(DCB& object) {
    if (RoundSlot* round = AsRound(&object)) kRoutine(*round);
}

// Once it has come to lie it rides on what it sticks to.
template <void (*kRoutine)(RoundSlot&)>
void OnCharge(DCB& object) {
    AsRound(&object) ? OnRound<kRoutine>(object) : move_FollowLink(object);
}

// The two flares fall alike, but only one of them is a decoy, and is known by its routine.
void MoveAirFlare(DCB& object) { OnRound<ord_MoveFlare>(object); }

void Thoughtless(DCB&, ThinkEvent, const ObjectHit&) {}

struct OrdnanceClass {
    std::string_view name;
    MoveFn move;
    AiRoutines ai;
};

const OrdnanceClass kClasses[] = {
    {"rokt", OnRound<ord_MoveRocket>, {aifn_Park, OnRound<ord_InitRocket>, nullptr, ord_NetPackMissile}},
    {"stng", OnRound<ord_MoveStinger>, {aifn_Park, OnRound<ord_InitStinger>, nullptr, ord_NetPackMissile}},
    {"hlfr", OnRound<ord_MoveHellfire>, {aifn_Park, OnRound<ord_InitRocket>, nullptr, ord_NetPackMissile}},
    {"jvln", OnRound<ord_MoveJavelin>, {aifn_Park, OnRound<ord_InitJavelin>, nullptr, ord_NetPackMissile}},
    {"arty", OnRound<ord_MoveBarrage>, {aifn_Park, nullptr, nullptr, ord_NetPackMissile}},
    {"arti", ord_MoveShell, {}},
    {"aflr", MoveAirFlare, {Thoughtless, OnRound<ord_InitAirFlare>}},
    {"gflr", OnRound<ord_MoveFlare>, {Thoughtless, OnRound<ord_InitGroundFlare>}},
    {"nade", OnRound<ord_MoveGrenade>, {nullptr, OnRound<ord_InitSpinning>}},
    {"rock", OnRound<ord_MoveRock>, {}},
    {"schl", OnCharge<ord_MoveSatchel>, {ord_AiSatchel, OnRound<ord_InitSpinning>}},
    {"clym", OnCharge<ord_MoveClaymore>, {ord_AiClaymore, OnRound<ord_InitClaymore>}},
    {"vmne", nullptr, {ord_AiVehicleMine, OnRound<ord_InitSpinning>}},
    {"squib", ord_MoveSquib, {ord_AiSquib, ord_InitSquib}},
};

}  // namespace

void ord_RegisterClasses() {
    // Each table takes the names that it has a row for.
    for (const OrdnanceClass& row : kClasses) {
        movefn_Register(row.name, row.move);
        aifn_Register(row.name, row.ai);
    }
}

bool rounds_IsFlare(const DCB* object) { return object && object->move_fn == MoveAirFlare; }
