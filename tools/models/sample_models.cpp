// tools/models/sample_models.cpp
#include "tools/models/sample_models.h"

#include "tools/models/faces.h"
#include "tools/models/recipes.h"
#include "tools/models/textures.h"

using namespace models;

namespace {

constexpr Recipe kRecipes[] = {
    Soldier,
    EnemySoldier,
    SkinnedSoldier,
    Canopy,
    Goggles,
    Binoculars,
    ParachutePack,
    GuardArms,
    RaiderArms,
    Rocket,
    Shell,
    BurningFlare,
    ThrownStone,
    LaidSatchel,
    LaidClaymore,
    LaidMine,
    TankTurret,
    SwivelGun,
    House,
    RelayStation,
    YardWall,
    GlazedWall,
    GlassShelter,
    Lookout,
    Crate,
    Barrel,
    LampPost,
    Pine,
    Oak,
    Hut,
    FallingHut,
    FallenHut,
    Shed,
    ShedRuin,
    Watchtower,
    CraneBase,
    CraneBaseWreck,
    CraneTop,
    CraneTopWreck,
    Palm,
    Stump,
    Gate,
    LiftPlatform,
    LiftFrame,
    DropTargets,
    GunPost,
    GunPostWreck,
    SpottingScope,
    Generator,
    SteamVent,
    FirstAidBox,
    AmmoBox,
    WeaponCase,
    DispatchCase,
    Minefield,
    SmallMineMarker,
    LargeMineMarker,
    MineSign,
    Grass,
    Bush,
    Sun,
    Moon,
    SunGlare,
    Star,
    PointOfLight,
};

constexpr struct {
    Recipe recipe;
    int loose_parts;
} kVehicles[] = {{Car, 4},      {Truck, 6},   {Motorbike, 2}, {Amphibian, 6},  {Train, 6},     {Tank, 1},
                 {TankHull, 0}, {Gunship, 2}, {Boat, 0},      {Helicopter, 2}, {Transport, 2}, {Aeroplane, 1}};

}  // namespace

std::vector<ModelPlan> models::AllPlans() {
    std::vector<ModelPlan> plans = HeldWeapons();
    std::ranges::move(ArmedSoldiers(), std::back_inserter(plans));
    for (const Recipe recipe : kRecipes) plans.push_back(recipe());
    for (const auto& vehicle : kVehicles) {
        plans.push_back(vehicle.recipe());
        std::vector<Point>& points = plans.back().points;
        points.insert(points.begin(), {"Other", {0, 0, 0.6f}, {0, 0, 1}});  // where its wreck will burn
        plans.push_back(BurntOut(plans.back(), vehicle.loose_parts));
    }
    return plans;
}

void AddSampleModels(GameFiles& game) {
    for (const ModelPlan& plan : AllPlans()) {
        game.packed[plan.name + ".3di"] = WriteModel(plan);
        AddFaceFile(game, plan);
    }
    AddFacePictures(game);
    for (const auto& [name, picture] : PaintTextures()) game.packed[std::string(name)] = EncodeTga(picture);
}
