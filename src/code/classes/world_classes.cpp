// code/classes/world_classes.cpp
#include "code/classes/world_classes.h"

#include "code/classes/doors.h"
#include "code/classes/minefield.h"
#include "code/classes/mounted_gun.h"
#include "code/classes/movers.h"
#include "code/classes/palm.h"
#include "code/classes/structures.h"
#include "code/classes/tower.h"
#include "code/draw/object_draw.h"
#include "code/powerup.h"

namespace {

template <class Routines>
struct Class {
    std::string_view name;
    Routines routines;
};

constexpr Class<MoveFn> kMoveClasses[] = {
    {"envs", move_Ambient}, {"genx", move_Generic},   {"upfx", move_StagedDestruction},
    {"door", move_Door},    {"ele0", move_Lift},      {"ewep", mountgun_Frame},
    {"towr", towr_Topple},  {"psec", palm_MovePiece},
};

constexpr Class<AiRoutines> kAiClasses[] = {
    {"ewep", {ewep_Think, mountgun_Bind}},
    {"lndm", {lndm_Think, lndm_Init}},
    {"pwrp", {aifn_Park, powerup_InitDcb}},
    {"door", {door_Think}},
    {"target", {target_Think}},
    {"emit", {emit_Think}},
    {"bldg", {bldg_Think}},
    {"bld2", {bld2_Think}},
    {"cran", {cran_Think}},
    {"towr", {towr_Think}},
    {"tree", {tree_Think}},
    {"palm", {palm_Think}},
};

constexpr Class<DrawRoutines> kDrawClasses[] = {
    {"ewep", {ewep_Draw, [](GpmRModel&, uint32_t, const DCB& gun, int) { ewep_PreRender(gun); }, objdraw_PoseGeneric}},
    {"lndm", {lndm_Draw}},
    {"psec", {palm_Draw, nullptr, palm_Pose}},
};

}  // namespace

void worldobj_RegisterClasses() {
    for (const auto& [name, routine] : kMoveClasses) movefn_Register(name, routine);
    for (const auto& [name, routines] : kAiClasses) aifn_Register(name, routines);
    for (const auto& [name, routines] : kDrawClasses) objdraw_Register(MakeRenderTag(name), routines);
    objdraw_RegisterClasses();
    savefn_Register("POWERUP", powerup_Restore);
}
