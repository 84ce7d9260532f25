// What the classes hand to the draw list.
#include "code/draw/object_draw.h"

#include "code/classes/anim_states.h"
#include "code/objects/carrying.h"
#include "core/math/math_float.h"
#include "picture/scene/player_view.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/material_binding.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "tests/code/yard.h"
#include "tests/support/model_stage.h"
#include "vehicles/vehicle_classes.h"

namespace {

class ObjectDraw : public Yard {
protected:
    ~ObjectDraw() override {
        drawlist_Reset(SceneDrawList);
        SceneView = {};
    }

    // The places of the batches that it adds.
    static std::vector<FixVec3> Drawn(DCB& object, uint32_t flags = 0) {
        modelgpm_RebindAllTextures();
        drawlist_Reset(SceneDrawList);
        object.def->draw_fn(*object.graphic->levels[0], flags, object, 0);
        std::vector<FixVec3> places;
        for (const DrawItem& item : SceneDrawList.opaque)
            places.push_back(math_VecFromD3DMatrixPos(SceneDrawList.matrices[item.matrix_index]));
        return places;
    }

    static int32_t Register(int number) { return ControlRegisters[number].value; }

    ModelDevice device_;
};

TEST_F(ObjectDraw, ABrokenTowerLacksItsTopAndThePieceStandsOnItsLowestSection) {
    DCB& tower = Place("Watchtower", At(0, 0, 0));
    const size_t whole = Drawn(tower).size();
    ASSERT_GT(whole, 3u);
    Hit(tower, 2, 20);
    DCB& piece = *dcb_Pool(PoolId::kStatics).Slot(1);
    EXPECT_EQ(Drawn(tower).size() + Drawn(piece).size(), whole);
    EXPECT_THAT(Drawn(piece), testing::Each(IsNear(piece.loc.pos - Metres(0, 0, 5.6), 0.01)));
}

TEST_F(ObjectDraw, OnlyTheFirstSixteenDoorsHaveRegisters) {
    ItemDef[item_FindByName("Yard Gate")].doors.count = 20;
    DCB& gate = Place("Yard Gate", At(0, 0, 0));
    for (AnimState& door : animstate_Slots()) door.position = 0x8000;
    ControlRegisters[ControlDriver("UPL_INTENSITY")].value = 5;
    Drawn(gate);
    EXPECT_EQ(Register(ControlDriver("DOOR_15")), 0x8000);
    EXPECT_EQ(Register(ControlDriver("UPL_INTENSITY")), 5);
}

TEST_F(ObjectDraw, AMinefieldShowsItsMarkedMinesUntilTheyGoOff) {
    DCB& field = Place("Minefield", At(0, 0, 0));
    EXPECT_EQ(Drawn(field).size(), 6u);
    EXPECT_THAT(Drawn(field), testing::Contains(IsNear(At(4, 0, 0), 0.01)));
    field.hidden_parts = PartBit(0) | PartBit(3);
    EXPECT_EQ(Drawn(field).size(), 5u);
}

TEST_F(ObjectDraw, AFastRotorHidesItsBladesWhicheverPartTheyAre) {
    aiveh_RegisterClasses();
    constexpr int kParts = 40;
    models::ModelPlan plan("crane", "chel");
    models::Level& level = plan.AddLevels({0}).front();
    for (int part = 0; part < kParts; ++part) {
        if (part > 0) plan.AddPart({});
        level.Add(models::kIron, models::Box({}, {1, 1, 1}), part);
    }
    VehicleDcb& crane = *AsVehicle(&Place(plan, At(0, 0, 0), ItemType::kVehicle));
    crane.def->render_function = "chel";
    item_LinkHandlers();
    crane.rotor_speed = INT32_MAX;
    for (const uint8_t blades : {0, 1, 31, 39}) {  // 0 = none
        crane.def->rotor_parts = {blades};
        EXPECT_EQ(Drawn(crane).size(), kParts - (blades != 0)) << +blades;
    }
}

TEST_F(ObjectDraw, ASoldierShowsHisLoadOnceAndNothingToHisOwnEyes) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    const size_t body = Drawn(soldier, kDrawSecondPart).size(), equipped = Drawn(soldier).size();
    ASSERT_GT(body, 0u);
    dcb_PickUp(Place("Dispatch Case", At(50, 0, 0)), soldier);
    EXPECT_EQ(Drawn(soldier, kDrawSecondPart).size(), body);
    ASSERT_EQ(Drawn(soldier).size(), equipped + 1);
    EXPECT_THAT(Drawn(soldier).back(), IsNear(soldier.loc.pos, 1.2));
    EXPECT_EQ(Register(ControlDriver("DEATH")), 0xFFFF);

    soldier.flags.Set(DcbFlag::kDead);
    soldier.state_timer = 124;
    SceneView.inside = &soldier;
    EXPECT_THAT(Drawn(soldier), testing::IsEmpty());
    EXPECT_EQ(Register(ControlDriver("DEATH")), 21845);
}

}  // namespace
