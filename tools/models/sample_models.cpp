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
    Car,
    Truck,
    Boat,
    Helicopter,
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

}  // namespace

std::vector<ModelPlan> models::AllPlans() {
    std::vector<ModelPlan> plans = HeldWeapons();
    std::ranges::move(ArmedSoldiers(), std::back_inserter(plans));
    for (const Recipe recipe : kRecipes) plans.push_back(recipe());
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
