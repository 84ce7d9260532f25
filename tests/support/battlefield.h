// tests/support/battlefield.h
//
// A hosted world without graphics and without a player, in which to shoot: the sample game's items, ammunition and
// models on a plain. Places are given in metres from a spot on that plain, which reaches 900 m along x.
#pragma once

#include <vector>

#include "code/items/itemdef.h"
#include "tests/support/armoury.h"
#include "tests/support/test_terrain.h"
#include "tools/models/model_plan.h"
#include "weapons/collide.h"
#include "weapons/impacts.h"
#include "weapons/rounds.h"

constexpr FixVec3 At(double x, double y, double z) { return Metres(100 + x, -500 + y, 10 + z); }
constexpr double InMetres(int32_t length) { return length / 65536.0; }

// From the one place towards the other.
Placement Aimed(FixVec3 from, FixVec3 to);

AMMODEF& Ammo(std::string_view name);

class Battlefield : public SampleGame {
public:
    Battlefield();
    ~Battlefield();

    // An item of "items.def", in the pool for its type. The collision lists are made anew.
    DCB& Place(std::string_view item, FixVec3 position, int yaw_degrees = 0, int team = 0) const;

    // An indestructible object with that model; a building unless a type is given.
    DCB& Place(const models::ModelPlan& model, FixVec3 position, ItemType type = ItemType::kBuilding) const;

    // A block about its origin that stops bodies and rounds.
    DCB& PlaceBlock(FixVec3 position, Vec3 half_size, SurfaceKind surface = SurfaceKind::kStone) const;

    // He has 1,000 hit points, looks along x, and neither moves nor thinks: what he is told goes into `told`.
    PersonDcb& PlaceSoldier(double x, double y, int team = 2) const;
    static FixVec3 Bone(DCB& soldier, int bone);

    // Without scatter.
    static RoundSlot* Fire(std::string_view ammo, const Placement& muzzle, DCB* shooter = nullptr);

    // Of the whole world.
    static void Tick(int ticks = 1);

    // Until the round is over. Answers the ticks that took, and stops at 3,000.
    static int Follow(const RoundSlot& round);

    static inline std::vector<ThinkEvent> told;

private:
    ObjectPools pools_;
    ArmouryScope tables_;
};
