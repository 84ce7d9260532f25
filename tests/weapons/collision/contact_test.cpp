// tests/weapons/collision/contact_test.cpp
//
// Who is near whom, and what bodies feel of hulls.
#include <gmock/gmock.h>

#include <random>

#include "code/classes/anim_states.h"
#include "picture/scene/player_view.h"
#include "render/models/gpm_model.h"
#include "tests/support/battlefield.h"
#include "weapons/local_player.h"

namespace {

using models::Box;
using testing::ElementsAre;
using testing::IsEmpty;

class Collision : public testing::Test, public Battlefield {
protected:
    // A building with a box of that kind, 10 m wide and 1 m deep, whose top is at its origin.
    DCB& PlaceVolume(GpmVolumeKind kind, FixVec3 position, uint32_t flags = 0, int part = 0) const {
        models::ModelPlan plan("slab", "bldg");
        plan.AddPart({});
        plan.AddLevels({0}).front().Add(models::kIron, Box({-5, -5, -1}, {5, 5, 0}));
        plan.volumes.push_back({Box({-5, -5, -1}, {5, 5, 0}), part, kind, flags});
        return Place(plan, position);
    }

    // A ball of 1 m that has come down from 2 m above the object's origin to `height`.
    static HullContact Drop(DCB& other, double height, FlagSet<ContactMode> mode = {}, DCB mover = {}) {
        mover.bound_radius = kFixOne;
        mover.prev_loc.pos = other.loc.pos + Metres(0, 0, 2);
        const HullSphere ball[] = {{other.loc.pos + Metres(0, 0, height), kFixOne}};
        return collide_HullContact(mover, ball, other, mode);
    }

    static std::vector<DCB*> PartnersOf(const DCB& object) {
        return {collide_Partners(object).begin(), collide_Partners(object).end()};
    }
};

// The strips must never hide a row, however large it is or wherever they repeat.
TEST(CollideLists, FindExactlyTheRowsThatMeetABoxInListOrder) {
    std::mt19937 random(1);
    const auto up_to = [&](int metres) { return static_cast<int32_t>(random() % (metres * kFixOne)); };
    const auto anywhere = [&] { return FixVec3{up_to(6000), up_to(6000), up_to(50)} - Metres(3000, 3000, 0); };
    static CollideList list;
    for (int i = 0; i < 1300; ++i) list.Add({nullptr, anywhere(), up_to(i % 100 ? 60 : 1500)});
    ASSERT_EQ(list.Rows().size(), 1200u);

    for (int i = 0; i < 300; ++i) {
        const FixBox box = FixBox::Around(anywhere(), up_to(i % 10 ? 40 : 2500));
        std::vector<const CollideRow*> found, expected;
        list.ForEachIn(box, [&](const CollideRow& row) { found.push_back(&row); });
        for (const CollideRow& row : list.Rows()) {
            if (box.Overlaps(FixBox::Around(row.pos, row.radius))) expected.push_back(&row);
        }
        ASSERT_EQ(found, expected);
    }
}

TEST_F(Collision, PartnersAreTheMoversThenTheBuildingsThenTheRestWithinReach) {
    DCB& oak = Place("Oak", At(0, 3, 0));
    DCB& house = Place("House", At(-6, 0, 0));
    Place("House", At(-40, 0, 0));
    DCB &crate = Place("Crate", At(0, 0, 0)), &charge = Place("Crate", At(1, 0, 0));
    charge.ammo_flags = AmmoFlag::kNoAge;
    PersonDcb& soldier = PlaceSoldier(0, 0);
    PlaceSoldier(0, 1);
    EXPECT_THAT(PartnersOf(soldier), ElementsAre(&crate, &house, &oak));
    EXPECT_THAT(PartnersOf(crate), ElementsAre(&house, &oak));

    for (const auto& [gap, is_partner] : {std::pair(3.99, true), {4.1, false}}) {
        crate.loc.pos = soldier.loc.pos + FixVec3{soldier.bound_radius + crate.bound_radius + math_FloatToFix(gap)};
        collide_BuildLists();
        EXPECT_EQ(PartnersOf(soldier).front() == &crate, is_partner);
    }
    crate.flags.Set(DcbFlag::kHidden);
    collide_BuildLists();
    EXPECT_THAT(PartnersOf(crate), IsEmpty());
}

TEST_F(Collision, WhenThePairsAreUsedUpLaterObjectsGetNone) {
    std::vector<DCB*> heap;
    for (int i = 0; i < 60; ++i) heap.push_back(&Place("Crate", At(0, 0, 0)));
    EXPECT_EQ(std::tuple(heap[49]->pair_count, heap[50]->pair_count, heap[51]->pair_count), std::tuple(59, 50, 0));
}

TEST_F(Collision, ASolidPushesAQuarterOfTheDepthInwardsHoweverItIsTurnedOrScaled) {
    DCB& slab = PlaceVolume(GpmVolumeKind::kSolid, At(0, 0, 20));
    EXPECT_FALSE(Drop(slab, 1).touched);
    EXPECT_EQ(Drop(slab, 0.5).push, (FixVec3{0, 0, -8192}));

    // The sides that he was behind before are no way out, so he is not pushed through.
    EXPECT_EQ(Drop(slab, -0.9).push.z / 100, math_FloatToFix(-1.9 / 4) / 100);

    slab.flags.Clear(DcbFlag::kStatic);
    slab.loc.yaw = math_Degrees(40);
    slab.own_scale = 2 * kFixOne;
    EXPECT_NEAR(Drop(slab, 0.5).push.z, -8192, 2);
    slab.loc.roll = kHalfTurn;  // its underside is now 2 m up
    EXPECT_FALSE(Drop(slab, 3.1).touched);
    EXPECT_TRUE(Drop(slab, 2.9).touched);
}

TEST_F(Collision, EachKindOfVolumePushesReportsOrWaitsForItsMode) {
    using enum GpmVolumeKind;
    struct {
        GpmVolumeKind kind;
        FlagSet<ContactMode> mode;
        bool touched, pushes;
        uint32_t flags;
    } const cases[] = {
        {kPlain, {}, true, true},
        {kContact, {}, true, false},
        {kVehicleSolid, {}},
        {kVehicleSolid, ContactMode::kVehicle, true, true},
        {kConditionalSolid, ContactMode::kVehicle},
        {kConditionalSolid, ContactMode::kHeavyVehicle, true, true},
        {kConditionalSolid2, {}},
        {kConditionalSolid2, ContactMode::kPlayer, true, true},
        {.kind = kLadder, .flags = 0x1},
        {.kind = kArmoury, .flags = 0x4},
        {.kind = kInterior, .flags = 0x10},
        {.kind = kDoorTrigger, .flags = 0x20},
        {.kind = kLightHazard, .flags = 0x40},
        {.kind = kMediumHazard, .flags = 0x80},
        {.kind = kHeavyHazard, .flags = 0x100},
        {.kind = kCaptureArea, .flags = 0x200},
        {.kind = kVehicleBay, .flags = 0x400},
        {kServiceFace, {}},
    };
    for (const auto& c : cases) {
        DCB& object = PlaceVolume(c.kind, At(0, 0, 20));
        const HullContact contact = Drop(object, 0.5, c.mode);
        EXPECT_EQ(std::tuple(contact.touched, contact.push.z != 0, contact.flags.Bits()),
                  std::tuple(c.touched, c.pushes, c.flags))
            << &c - cases;
        if (c.kind != kServiceFace) continue;
        EXPECT_EQ(Drop(object, 0.5, {}, {.parent = &object}).flags, Contact::kServiceFace);
    }
}

TEST_F(Collision, AnOpenDoorLetsThroughAllButThoseForWhomDoorsAreSolid) {
    DCB& gate = PlaceVolume(GpmVolumeKind::kSolid, At(0, 0, 20), 0, 1);
    gate.def->doors = {.count = 1, .first_door = 1};
    EXPECT_TRUE(Drop(gate, 0.5).touched) << "it has no slot";
    animstate_AttachDoors(gate);
    using enum PartState;
    for (const auto& [state, blocks] :
         {std::pair(kClosed, true), {kOpening, false}, {kOpen, false}, {kClosing, true}}) {
        animstate_OfDoor(gate, 0)->state = state;
        EXPECT_EQ(Drop(gate, 0.5).touched, blocks);
        EXPECT_TRUE(Drop(gate, 0.5, ContactMode::kSolidDoors).touched);
    }
}

TEST_F(Collision, ALadderTellsWhereToHangAndIsHeldFromFurtherAway) {
    models::ModelPlan tower("tower", "bldg");
    const models::Mesh rungs = Box({1, -0.4f, 0}, {1.2f, 0.4f, 6});
    tower.AddLevels({0}).front().Add(models::kIron, rungs);
    tower.volumes.push_back({rungs, 0, GpmVolumeKind::kLadder, 0});
    const GpmCPlane& side = Place(tower, At(0, 0, 0)).graphic->collision.planes[0];
    const FixVec3 outwards = {side.x * 4, side.y * 4, 0};
    PersonDcb& soldier = PlaceSoldier(2, 0);

    const std::optional<ClimbContact> ladder = collide_ClimbProbe(soldier, At(2, 0, 1));
    ASSERT_TRUE(ladder);
    EXPECT_NEAR(ladder->top_z, At(0, 0, 5).z, 2);
    EXPECT_LT(math_AngleBetween(ladder->heading, math_Bearing(-outwards)), kOneDegree);
    EXPECT_LT(math_Distance({ladder->x, ladder->y, At(0, 0, 0).z}, At(1.1, 0, 0) + math_Scale(outwards, 0x6000)), 600);
    EXPECT_FALSE(collide_ClimbProbe(soldier, At(2.3, 0, 1)));
}

TEST_F(Collision, RoomsAreNamedByBuildingAndPartAndOnlyOneWithoutAViewIsIndoors) {
    Place("Oak", At(50, 0, 0));
    Place("House", At(30, 0, 0));
    PlaceVolume(GpmVolumeKind::kInterior, At(0, 0, 1.5), 0, 1);
    PersonDcb &in_cellar = PlaceSoldier(0, 0), &in_house = PlaceSoldier(30, 0), &outside = PlaceSoldier(30, 6);
    LocalPlayer.dcb = &in_cellar;
    outside.flags.Set(DcbFlag::kIndoors);
    for (DCB* soldier : {&in_cellar, &in_house, &outside}) collide_ResolveObject(*soldier);

    EXPECT_THAT(in_cellar.interior_refs, ElementsAre(0x00201000, 0, 0, 0));
    EXPECT_THAT(in_house.interior_refs, ElementsAre(0x00101000, 0, 0, 0));
    EXPECT_TRUE(in_cellar.flags.Has(DcbFlag::kIndoors));
    EXPECT_FALSE(in_house.flags.Has(DcbFlag::kIndoors) || outside.flags.Has(DcbFlag::kIndoors));
    EXPECT_EQ(std::exchange(AreaViewFlags, 0), kAreaNoTerrain | kAreaNoSky);

    for (int i = 0; i < 5; ++i) PlaceVolume(GpmVolumeKind::kInterior, At(0, 0, 1.5));
    EXPECT_EQ(collide_TestPoint(At(0, 0, 1)).count, 4);
}

}  // namespace
