// code/classtables.cpp
#include "code/classtables.h"

#include "code/items/itemdef.h"
#include "core/text/strings.h"
#include "render/models/gpm_model.h"
#include "session/input/input_routines.h"

namespace {

// Each table's first row is the one that unknown classes fall back on.
template <typename Key, typename Routines>
struct ClassRow {
    Key key;
    std::optional<Routines> routines;  // nothing until the class is registered
};

// clang-format off
ClassRow<std::string_view, MoveFn> g_move_classes[] = {
    {"null", movefn_Null},
    {"envs"},   // plays its time-of-day sound
    {"ewep"},   // mounted gun
    {"ele0"},   // elevator
    {"door"},
    {"towr"},   // piece of a toppling tower
    {"genx"},   // follows its parent
    {"org0"},   // soldier who does not move by himself
    {"org1"},   // computer soldier
    {"org2"},   // player's soldier
    {"upfx"},   // destroyed in stages
    {"nade"},   // grenade
    {"rock"},   // thrown, and bounces without exploding
    {"schl"},   // satchel charge
    {"clym"},   // claymore
    {"arti"},   // artillery shell in flight
    {"squib"},
    {"CHel"},   // helicopter
    {"cveh"},   // wheeled vehicle
    {"ctank"},  // tracked vehicle
    {"cbike"},
    {"cbot"},   // boat
    {"catv"},   // all-terrain vehicle
    {"cpln"},   // plane
    {"ctrn"},   // train
    {"chld"},   // part of a vehicle
    {"aflr"},   // air-dropped flare
    {"gflr"},   // ground flare
    {"rokt"},   // rocket
    {"stng"},   // anti-air missile
    {"hlfr"},   // air-to-ground missile
    {"jvln"},   // top-attack missile
    {"arty"},   // artillery strike
    {"psec"},   // bouncing piece of a tree
};

ClassRow<std::string_view, AiRoutines> g_ai_classes[] = {
    {"null", AiRoutines{.think = aifn_Park}},
    {"org0"}, {"org1"}, {"plyr"},                        // soldiers: the computer's two, a player's
    {"brrl"}, {"envs"}, {"ewep"},                        // barrel, ambient sound, mounted gun
    {"ele0", AiRoutines{.think = ObjectClassAI_ele0}},
    {"gnrc"}, {"gnrl"}, {"gnl2"},                        // three kinds of plain object
    {"flag"}, {"squib"},
    {"nade"}, {"schl"}, {"clym"}, {"vmne"}, {"lndm"},    // grenade, satchel, claymore, vehicle mine, minefield
    {"bldg"}, {"bld2"}, {"cran"}, {"door"},              // two kinds of building, crane, door
    {"target"}, {"emit"}, {"towr"},                      // shooting target, effect emitter, tower
    {"tree"}, {"palm"}, {"psec"},
    {"CHel"},
    {"rokt"}, {"stng"}, {"hlfr"}, {"jvln"}, {"arty"},
    {"aflr"}, {"gflr"},
    {"pwrp"},                                            // power-up
    {"cveh"}, {"cbot"}, {"cpln"}, {"ctrn"},
};

ClassRow<RenderTag, DrawRoutines> g_draw_classes[] = {
    {MakeRenderTag("gnrc"), DrawRoutines{}},
    {MakeRenderTag("bldg")},
    {MakeRenderTag("ewpn")},  // weapon lying in the world
    {MakeRenderTag("org0")},  // soldier
    {MakeRenderTag("pwp0")},  // power-up
    {MakeRenderTag("door")},
    {MakeRenderTag("tree")},
    {MakeRenderTag("bone")},  // model with bones
    {MakeRenderTag("bfst")},  // the same, held at the first frame of a bone set
    {MakeRenderTag("ewep")},  // mounted gun
    {MakeRenderTag("trcr")},  // tracer
    {MakeRenderTag("lndm")},  // minefield
    {MakeRenderTag("chel")},
    {MakeRenderTag("cveh")},
    {MakeRenderTag("tank")},
    {MakeRenderTag("cpln")},
    {MakeRenderTag("psec")},  // also answers to "cesp"
};

ClassRow<std::string_view, SaveFn> g_save_classes[] = {
    {"GENERIC"}, {"POWERUP"}, {"ORGANIC"}, {"PLAYER"}, {"HELO"}, {"EMPLACE"}, {"EXPLOSV"}, {"MARKER"},
};
// clang-format on

constexpr int32_t kParkedTicks = 1 << 24;
constexpr int32_t kElevatorThinkTicks = 62;

bool Matches(std::string_view key, std::string_view name) { return str_EqualNoCase(key, name); }

// Some models carry the tag of the tree pieces backwards.
bool Matches(RenderTag key, RenderTag tag) {
    return key == (tag == MakeRenderTag("cesp") ? MakeRenderTag("psec") : tag);
}

template <typename Row, size_t N, typename Key>
Row* FindRow(Row (&table)[N], Key key) {
    for (Row& row : table) {
        if (Matches(row.key, key)) return &row;
    }
    return nullptr;
}

template <typename Row, size_t N, typename Key, typename Routines>
bool Register(Row (&table)[N], Key key, const Routines& routines) {
    Row* row = FindRow(table, key);
    if (row) row->routines = routines;
    return row != nullptr;
}

template <typename Row, size_t N, typename Key>
auto RoutinesOrFallback(Row (&table)[N], Key key) {
    const Row* row = FindRow(table, key);
    return *(row && row->routines ? row : &table[0])->routines;
}

template <typename Key, typename Routines, size_t N, typename Test>
Key FirstKeyWhere(ClassRow<Key, Routines> (&table)[N], Test test, std::type_identity_t<Key> otherwise) {
    for (const auto& row : table) {
        if (row.routines && test(*row.routines)) return row.key;
    }
    return otherwise;
}

void LinkDrawRoutines(ItemDefS& item) {
    DrawRoutines routines{};
    if (!item.render_function.empty()) routines = objdraw_FindClassHandlers(MakeRenderTag(item.render_function));
    item.draw_fn = routines.draw;
    item.pre_draw_fn = routines.pre_draw;
}

}  // namespace

void movefn_Null(DCB&) {}

void aifn_Park(DCB& object, ThinkEvent, const ObjectHit&) { object.think_timer = kParkedTicks; }

void ObjectClassAI_ele0(DCB& object, ThinkEvent, const ObjectHit&) { object.think_timer = kElevatorThinkTicks; }

bool movefn_Register(std::string_view name, MoveFn routine) { return Register(g_move_classes, name, routine); }
bool aifn_Register(std::string_view name, const AiRoutines& routines) { return Register(g_ai_classes, name, routines); }
bool objdraw_Register(RenderTag tag, const DrawRoutines& routines) { return Register(g_draw_classes, tag, routines); }
bool savefn_Register(std::string_view name, SaveFn routine) { return Register(g_save_classes, name, routine); }

bool movefn_IsClass(std::string_view name) { return FindRow(g_move_classes, name) != nullptr; }
bool aifn_IsClass(std::string_view name) { return FindRow(g_ai_classes, name) != nullptr; }
bool objdraw_IsClass(RenderTag tag) { return FindRow(g_draw_classes, tag) != nullptr; }
bool savefn_IsClass(std::string_view name) { return FindRow(g_save_classes, name) != nullptr; }

void movefn_Link(std::string_view name, ItemDefS& item) { item.move_fn = RoutinesOrFallback(g_move_classes, name); }

void aifn_Link(std::string_view name, ItemDefS& item) { item.ai = RoutinesOrFallback(g_ai_classes, name); }

std::string_view movefn_NameOf(MoveFn routine) {
    return FirstKeyWhere(
        g_move_classes, [&](MoveFn move) { return move == routine; }, "null");
}

std::string_view aifn_NameOf(ThinkFn routine) {
    return FirstKeyWhere(
        g_ai_classes, [&](const AiRoutines& ai) { return ai.think == routine; }, "null");
}

DrawRoutines objdraw_FindClassHandlers(RenderTag tag) { return RoutinesOrFallback(g_draw_classes, tag); }

void objdraw_BindModel(GpmModel& model) {
    for (int level = 0; level < model.level_count; ++level) {
        model.draw_routines[level] = objdraw_FindClassHandlers(model.render_tags[level]).draw;
    }
    model.pose_routine = model.hull_pose_routine = objdraw_FindClassHandlers(model.render_tags[0]).pose;
}

RenderTag objdraw_TagOf(DrawFn routine) {
    const auto draws_with_it = [&](const DrawRoutines& routines) { return routines.draw == routine; };
    return FirstKeyWhere(g_draw_classes, draws_with_it, kUnknownRenderTag);
}

SaveFn savefn_Find(std::string_view name) {
    const auto* row = FindRow(g_save_classes, name);
    return row ? row->routines.value_or(nullptr) : nullptr;
}

void item_LinkHandlers() {
    for (ItemDefS& item : ItemDef) {
        aifn_Link(item.ai_function, item);
        LinkDrawRoutines(item);
        movefn_Link(item.move_function, item);
        inputfn_Link(item, item.input_function.empty() ? "Null" : item.input_function.view());
    }
}
