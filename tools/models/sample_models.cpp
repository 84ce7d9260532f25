// tools/models/sample_models.cpp
#include "tools/models/sample_models.h"

#include "tools/models/faces.h"
#include "tools/models/recipes.h"
#include "tools/models/textures.h"

using namespace models;

namespace {

// Gathers the plans of all the sample models and writes them, with their face files and textures,
// into the game's packed files. AllPlans calls each recipe and follows every vehicle with its
// wreck. AddSampleModels stores each plan under its name, then copies some under second names, and
// adds the pictures last. A recipe that takes no arguments and needs no wreck joins the game by
// being listed here.
constexpr Recipe kRecipes[] = {
    Soldier,
    EnemySoldier,
    SkinnedSoldier,
    Canopy,
    Goggles,
    Binoculars,
    ParachutePack,
    BodyArmour,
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
    Coaster,
    Container,
    Crate,
    BurstCrate,
    Barrel,
    LampPost,
    StreetLight,
    Pine,
    Oak,
    Hut,
    FallingHut,
    FallenHut,
    Shed,
    ShedRuin,
    RadioMast,
    RadioMastWreck,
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
    Armoury,
    MotorPool,
    RearmingPad,
    Buggy,
    Quad,
    EstateCar,
    Dinghy,
    Generator,
    GeneratorWreck,
    SteamVent,
    FirstAidBox,
    AmmoBox,
    WeaponCase,
    DispatchCase,
    BlueFlag,
    RedFlag,
    PaleFlag,
    BlueFlagStand,
    RedFlagStand,
    Outpost,
    Minefield,
    SmallMineMarker,
    LargeMineMarker,
    MineSign,
    BrokenMineSign,
    Boulder,
    Grass,
    Bush,
    Sun,
    Moon,
    SunGlare,
    Star,
    PointOfLight,
};

// Vehicles are kept apart from kRecipes because each yields two plans, itself and its burnt-out
// wreck.
constexpr struct {
    Recipe recipe;
    // Handed to BurntOut with the finished vehicle.
    int loose_parts;
    const char* burning_point = "Other";  // where its wreck will burn; "Fire" goes out under water, in steam
} kVehicles[] = {{Car, 4},       {Truck, 6},        {Motorbike, 2}, {Amphibian, 6},    {Train, 6},
                 {Tank, 1},      {TankHull, 0},     {Gunship, 2},   {Boat, 0, "Fire"}, {Helicopter, 2},
                 {Transport, 2}, {TroopCarrier, 2}, {Aeroplane, 1}};

// What else some of them are known as: the menus' item database asks for these files.
constexpr std::pair<std::string_view, std::string_view> kNamesakes[] = {
    {"car", "Dhum1"},        {"truck", "DTruck1"},    {"heli", "DAH61"},    {"transport", "Dchnk1"},
    {"atv", "Dlcac1"},       {"boat", "Dmrk51"},      {"knife", "M9K_3rd"}, {"heavypis", "colt_3rd"},
    {"pistol", "M9_3RD"},    {"shotgun", "shtg_3RD"}, {"rifle", "M4_3RD"},  {"longrifle", "m16_3RD"},
    {"selfload", "M21_3RD"}, {"marksman", "M24_3RD"},
};

}  // namespace

std::vector<ModelPlan> models::AllPlans() {
    std::vector<ModelPlan> plans = HeldWeapons();
    std::ranges::move(ArmedSoldiers(), std::back_inserter(plans));
    std::ranges::move(PlayersPieces(), std::back_inserter(plans));
    for (const Recipe recipe : kRecipes) plans.push_back(recipe());
    for (const auto& vehicle : kVehicles) {
        plans.push_back(vehicle.recipe());
        std::vector<Point>& points = plans.back().points;
        // Put in before BurntOut reads the plan, so that the wreck is made from a vehicle that
        // already has the point. It goes to the front of the list, ahead of the recipe's own
        // points.
        points.insert(points.begin(), {vehicle.burning_point, {0, 0, 0.6f}, {0, 0, 1}});
        // The wreck is complete before push_back stores it, so reading plans.back() here is sound.
        // The push may move the whole vector, after which `points` must not be used.
        plans.push_back(BurntOut(plans.back(), vehicle.loose_parts));
    }
    return plans;
}

void AddSampleModels(GameFiles& game) {
    for (const ModelPlan& plan : AllPlans()) {
        // The plan's name is the file's name, so two plans of one name would leave only the later.
        game.packed[plan.name + ".3di"] = WriteModel(plan);
        AddFaceFile(game, plan);
    }
    // Copies finished files, so it must follow the loop above; at() throws if a model named in the
    // table was not written.
    for (const auto& [model, other_name] : kNamesakes)
        game.packed[std::string(other_name) + ".3di"] = game.packed.at(std::string(model) + ".3di");
    AddFacePictures(game);
    for (const auto& [name, picture] : PaintTextures()) game.packed[std::string(name)] = EncodeTga(picture);
}
