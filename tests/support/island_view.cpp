// tests/support/island_view.cpp
#include "tests/support/island_view.h"

#include <stdexcept>

#include "characters/animation/anim_map.h"
#include "characters/chase_camera.h"
#include "characters/face.h"
#include "code/classes/world_classes.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/object_bounds.h"
#include "core/files/seeds.h"
#include "core/random.h"
#include "core/switches.h"
#include "core/sys.h"
#include "effects/object_effects.h"
#include "glib/device/ghw.h"
#include "mission/create_object.h"
#include "picture/frame.h"
#include "picture/scene/player_view.h"
#include "picture/scene/portals.h"
#include "picture/video/level_graphics.h"
#include "render/context.h"
#include "render/drawing/material_binding.h"
#include "render/models/model_cache.h"
#include "settings/game_cfg.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/load.h"
#include "terrain/query.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/reset_game.h"
#include "tests/support/test_device.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

// False at the first of the two calls that fails, and then neither budgets nor buffers are made.
// The null backend has to be chosen before the first video call, since the device list is already
// made with it.
bool StartVideo(test::Drawing drawing) {
    const test::UseOpenGL until_the_adapters_are_open;
    if (drawing == test::Drawing::Recorded) gfx::ChooseBackend(gfx::BackendChoice::Null);
    if (!vid_InitDeviceList() || !vid_SetDisplayMode(GameCfg.game_res)) return false;
    vid_ComputeBudgets();
    vid_RecreateDynamicBuffers();
    return true;
}

// Whatever is no person, marker or vehicle, buildings included, goes to the statics.
PoolId PoolFor(ItemType type) {
    if (type == ItemType::kPerson) return PoolId::kPeople;
    if (type == ItemType::kMarker) return PoolId::kMarkers;
    return type == ItemType::kVehicle ? PoolId::kVehicles : PoolId::kStatics;
}

}  // namespace

// The fixed values come after cfg_Load so that they override the stored settings, and `adjust`
// comes last so that it can override both. Items, video and island are made from GameCfg only
// after that.
IslandView::IslandView(test::Drawing drawing, void (*adjust)()) {
    math_InitSinTable();
    SysBlock.physical_memory_mb = 2048;
    sys_StartSwitches.windowed = true;
    cfg_Load();
    GameCfg.game_res = kMode640x480;
    GameCfg.quality.display_16x9 = GameCfg.reduce_mouselag = 0;
    if (adjust) adjust();
    worldobj_RegisterClasses();
    // The chain stops at the first failure. Load comes last because it makes level resources,
    // which need the video system.
    if (!item_LoadAll("items.def", kTextSeed) || !StartVideo(drawing) || !Load())
        throw std::runtime_error("the island did not load");
    item_LinkHandlers();
    // The player is a pointer to a member of this object, so moving the eye is no more than
    // writing eye_.loc.
    LocalPlayer.dcb = &eye_;
}

// Takes things down in the reverse order: the level's resources go while there is still a device,
// and the item table goes after the objects that point into it.
IslandView::~IslandView() {
    Unload();
    vid_LostDevice();
    vid_Shutdown();
    item_FreeAll();
    ResetGame();
}

// Changes global state only, hence const. It fails only when the terrain definition cannot be
// loaded, before the level is begun.
bool IslandView::Load() const {
    math_SeedMissionStreams();
    modelgpm_SetTextureDetail(GameCfg.quality.object_texdetail);
    // Capped at 2: a detail of 3 gives 2, one of 1 stays 1.
    RenderContext.cube_detail = std::min(GameCfg.quality.object_polydetail, 2);
    if (!polytrn_LoadDef({"isle1", "isle1"})) return false;
    polytrn_Load(0);
    sky_LoadModels();
    animmap_Init();

    render_ResetTransforms(1024);
    vid_BeginLevel(52);
    vid_LoadLevelSteps(62);
    GLib::SetResetCallback(vid_OnDeviceLost, vid_OnDeviceReset);
    vid_LoadLevelResources(72);
    env_ResetTargets();
    env_SnapToTargets();
    return true;
}

void IslandView::Unload() const {
    // Comes first, so that a device reset cannot call back into a level that is half freed.
    GLib::SetResetCallback(nullptr, nullptr);
    vid_FreeLevelResources();
    vid_ReleaseDynamicBuffers();
    vid_FreeRenderTargets();
    collide_ClearLists();
    dcb_PoolsClear();
    face_ClearAll();
    animmap_Shutdown();
    sky_ForgetModels();
    item_ClearLoadedModels();
    modelgpm_UnloadAll();
    polytrn_FreeMaps();
    Ghw::DestroyAllObjects();
    AreaViewFlags = 0;
}

// An index of 0 counts as not found, like a negative one. A full pool throws just as an unknown
// name does.
DCB& IslandView::Place(std::string_view item, Placement where) const {
    const int index = item_FindByName(item);
    DCB* object = index > 0 ? dcb_PoolFindFree(PoolFor(ItemDef[index].type), Reuse::kNo) : nullptr;
    if (!object) throw std::runtime_error("no such item, or no room for it: " + std::string(item));

    dcb_EnableItemType(index);
    // Index, definition and place must stand before the calls below, which are given nothing but
    // the object.
    object->type_index = index;
    object->def = &ItemDef[index];
    object->loc = where;
    // The higher of ground and sea counts. With the ground at -3 metres, the sea at 0 and a z of
    // 2, the object ends up 2 metres above the water.
    object->loc.pos.z += std::max(polytrn_GetHeightInterp(where.pos.x, where.pos.y), EnvDef.water_level);
    // Equal places in both frames mean that it has not moved.
    object->prev_loc = object->loc;
    mission_BindToItem(*object);
    dcb_InitFromDef(*object);
    if (dcb_IsPerson(*object)) anim_SetUpFromItem(*object);
    return *object;
}

// The collision lists are built before objects are resolved against the world, and the portal
// markers are collected before they are linked. Tiles drawn earlier are dropped at the end, since
// they were made without these objects.
void IslandView::Settle() const {
    collide_BuildLists();
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles, PoolId::kPeople}) {
        for (DCB& object : dcb_Objects(pool)) {
            // Buildings are not resolved, but they do get their lights.
            if (object.def->type != ItemType::kBuilding) collide_ResolveObject(object);
            obj_CreateModelLights(object);
        }
    }
    render_CollectPortalMarkers();
    render_LinkPortals();
    render_FlagOccluderKinds();
    polytrn_InvalidateAllTiles();
}

// An hour of 13.5 becomes 13.5 times kClockHour, without its fraction. Snapping skips the gradual
// change to the new light, and the tiles are dropped so that none keeps the light of the former
// hour.
void IslandView::SetHour(double hour) const {
    env_SetTodRate(0);
    env_SetTime(math_Trunc(hour * kClockHour));
    env_ResetTargets();
    env_SnapToTargets();
    polytrn_InvalidateAllTiles();
}

void IslandView::DrawFrame(const Placement& eye, std::optional<uint32_t> area_flags) const {
    eye_.loc = eye;
    // The point is tested even when flags are given, because value_or evaluates its argument
    // first.
    AreaViewFlags = area_flags.value_or(collide_TestPoint(eye.pos).view_flags);
    // The camera calls come after eye_.loc is set, as the local player is that object.
    camera_ChooseMode();
    camera_Update();
    env_AdaptEye();
    render_Frame();
}

// With 0 frames it takes the picture of whatever was drawn before.
gfx::Picture IslandView::Look(const Placement& eye, int frames) const {
    for (int frame = 0; frame < frames; ++frame) DrawFrame(eye);
    return test::Screenshot(*GLib::GetDevice());
}

// Compares by index, so `b` needs at least as many pixels as `a`. A distance of exactly 8 still
// counts as equal.
int PixelsThatDiffer(const gfx::Picture& a, const gfx::Picture& b) {
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) count += test::ColorDistance(a.pixels[i], b.pixels[i]) > 8;
    return count;
}
