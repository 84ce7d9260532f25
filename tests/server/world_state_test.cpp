// What a guest hears of the others.
#include <map>

#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "tests/support/guests.h"
#include "tests/support/network_game.h"

namespace {

constexpr FixVec3 kPlatoon = Metres(264, -647);

// It stands 120 m to the north of the start, and a friend beside that.
std::string Platoon() {
    std::string mission = R"(
        game coop
        terrain isle1
        start 262 -770
        place "Galesworn Rifleman" 268 -760 side 1 blind guard
)";
    for (int x = 250; x < 280; x += 2) {
        for (const int y : {-650, -647, -644})
            mission += text_Format("place \"Galesworn Rifleman\" %d %d side 2 blind guard\n", {x, y});
    }
    return mission;
}

}  // namespace

// Or a friend beside him leaps by metres as soon as he looks towards a crowd.
PLAY(WorldState, WhoLooksAtACrowdIsToldOfAFriendBesideHimEachTime) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, Platoon(), SessionRole::kDedicated);
    ASSERT_NE(port, 0);
    const SrvPlayer* ben = guests.LetIn(player, port, "Ben");
    ASSERT_TRUE(ben);
    player.Wait(Seconds(3));

    int states = 0;
    std::map<DcbHandle, int> told;
    guests.all[0]->on_state = [&](const ServerWorldState& state) {
        ++states;
        for (ByteReader in(state.records); in.Left() > 0;) {
            const size_t length = in.U8();
            ++told[in.U16()];
            in.Skip(sizeof(uint16_t) + length);
        }
    };
    DCB& soldier = *ben->soldier;
    for (const bool aims : {false, true}) {
        states = 0;
        told.clear();
        soldier.loc.yaw = math_Bearing(kPlatoon - soldier.loc.pos);
        soldier.flags.SetIf(aims, DcbFlag::kWeaponRaised);
        player.Wait(Seconds(3));
        for (const PersonDcb& person : dcb_People()) {
            const bool each_time = person.team == 1 || aims;
            EXPECT_GE(told[dcb_GetHandle(&person)], each_time ? states : states / 4) << person.ssn << " " << aims;
        }
    }
}
