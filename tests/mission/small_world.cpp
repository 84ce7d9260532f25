// tests/mission/small_world.cpp
#include "tests/mission/small_world.h"

#include "ai/ai_record.h"
#include "characters/soldier.h"
#include "code/classes/world_classes.h"
#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "mission/create_object.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/groups.h"
#include "mission/mission.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

// A "|" ends a line.
constexpr std::string_view kItems = R"(begin None|id 100000|end
begin Recruit|id 105000|type person|hp 100|attrib: Aidata|end
begin Raider|id 104600|type person|hp 100|criticalhp 20|attrib: Aidata NoDismember|ai_function org1|end
begin Jeep|id 101300|type vehicle|hp 500|attrib: Aidata PlayerControl|ai_function cveh|end
begin Truck|id 101301|type vehicle|hp 900|attrib: Aidata|addeweap front 101302|addeweap rear 101302|end
begin Gun|id 101302|type object|hp 50|attrib: EWeap|end
begin Gate|id 101303|type building|num_doors 2|attrib: Door|ai_function door|end
begin Shed|id 101304|type building|end
begin Location|id 102044|type marker|end
begin Goal|id 106005|type marker|end
begin Point|id 106006|type marker|end
begin "Route Point"|id 106100|type marker|end
begin Effect|id 106088|type marker|end
)";

void Forget() {
    wac_CloseScript();
    mission_Clear();
    event_InsertionsClear();
    dlgmgr_Free();
    ai_ResetAll();
    msg_ClearAllLines();
    LocalPlayer = {};
    MissionRun = {};
    Server = {};
    gameTick = 0;
}

}  // namespace

SmallWorld::SmallWorld(std::string_view more_items) {
    math_InitSinTable();
    std::string items = std::string(kItems).append(more_items);
    std::ranges::replace(items, '|', '\n');
    PutText("items.def", items);
    EXPECT_TRUE(item_LoadAll("items.def", kTextSeed));
    worldobj_RegisterClasses();
    ai_RegisterClasses();
    soldier_RegisterClasses();
    item_LinkHandlers();
    NetGame.is_host = NetGame.has_local_player = true;
    GameRecord.sides[0].char_class = 1;
}

SmallWorld::~SmallWorld() {
    Forget();
    item_FreeAll();
    GameTexts.mission.reset();
    GameRecord = {};
    NetGame = {};
}

bool SmallWorld::LoadFile(ByteSpan bytes) const {
    Forget();
    Put("x.bms", bytes);
    return mission_Load("x.bms", false);
}

Bytes SmallWorld::Build(std::string_view text) const {
    return BuildMission("x.mission", text, {{"items.def", ReadWholeFile("items.def")}}).file;
}

void SmallWorld::Start(std::string_view text, std::string_view script) const {
    const BuiltMission built = BuildMission("x.mission", text, {{"items.def", ReadWholeFile("items.def")}});
    Put("x.bin", built.texts);
    PutText("x.wac", script);
    game_LoadMissionStrings("x.bms");
    ASSERT_TRUE(LoadFile(built.file));
    Put("x.dbf", built.dialogs);
    if (!built.dialogs.empty()) dlgmgr_Load("x.dbf");
    StartLoaded();
}

void SmallWorld::StartLoaded() const {
    for (const PoolId pool : kAllPools) {
        for (DCB& object : dcb_Objects(pool)) {
            mission_BindToItem(object);
            if (object.flags.Has(DcbFlag::kPlayer)) LocalPlayer.dcb = &object;
        }
    }
    mission_InitAllObjects();
    for (DCB& person : dcb_People()) person.view_offset.z = 3 * kFixOne / 2;  // in the game, by his animation
    event_RunStartEvents();
    mission_InitGroupCounts();
    if (LocalPlayer.dcb) LocalPlayer.dcb->ssn = 10000;
    Server.mission_running = true;
    wac_Load(false);
}

void SmallWorld::Tick(int ticks) const {
    for (; ticks > 0; --ticks) {
        dlgmgr_Frame(true);
        ++gameTick;
        wac_TickObjects();
        wac_Tick();
        mission_CountGroupsAlive();
        event_Frame();
        event_InsertionsFrame();
    }
}

DCB& Object(int32_t ssn) {
    DCB* object = dcb_FindByKey(ssn);
    if (!object) throw std::runtime_error("there is no object " + std::to_string(ssn));
    return *object;
}

void Kill(DCB& object) {
    object.hit_points = 0;
    object.flags.Set(DcbFlag::kDead);
}

std::vector<std::string> LinesOf(const MsgList& list) {
    std::vector<std::string> lines;
    for (const MsgLine& line : list.history) {
        if (!line.text.empty()) lines.emplace(lines.begin(), line.text);
    }
    return lines;
}
