// One machine plays both ends: a soldier is described as the host, and his twin follows as a client's copy.
#include "characters/soldier/net_state.h"

#include <gmock/gmock.h>

#include "characters/soldier/body.h"
#include "code/netstream.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "server/players.h"
#include "tarn/connection.h"
#include "tests/support/damage.h"
#include "tests/support/drill_ground.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr FixVec3 kReference = At(-20, 5, 2);

class NetState : public testing::Test, public DrillGround {
protected:
    ~NetState() override { server_ClearPlayerSlots(); }

    // Somebody else's.
    PersonDcb& PlaceOtherPlayer(FixVec3 feet) const {
        PersonDcb& soldier = PlacePlayer(feet);
        LocalPlayer.dcb = nullptr;
        return soldier;
    }

    static SrvPlayer& Admit(PersonDcb& soldier) {
        SrvPlayer& player = *server_PlayerAdd({}, std::make_shared<TarnNPConnection>(1, nullptr));
        player.soldier = &soldier;
        player.state = PlayerState::kPlaying;
        return player;
    }

    static void PlayHost(bool host) {
        NetGame.networked = true;
        NetGame.is_host = host;
    }

    static Bytes Describe(DCB& soldier, StateMode mode = StateMode::kHostWrites, size_t room = 64) {
        const bool as_host = mode == StateMode::kHostWrites;
        PlayHost(as_host);
        Bytes buffer(room);
        StateStream stream = {.object = soldier,
                              .mode = mode,
                              .kind = as_host ? kSoldierWorldState : kSoldierOwnState,
                              .out = BoundedWriter(buffer),
                              .reference = kReference};
        const bool written = soldier.def->ai.net(stream);
        EXPECT_EQ(written, stream.Ok());
        buffer.resize(stream.out.Written().size());
        return buffer;
    }

    static bool Follow(DCB& soldier, const Bytes& state, StateMode mode = StateMode::kClientReads) {
        const bool as_host = mode == StateMode::kHostReads;
        PlayHost(as_host);
        StateStream stream = {.object = soldier,
                              .mode = mode,
                              .kind = as_host ? kSoldierOwnState : kSoldierWorldState,
                              .in = ByteReader(state),
                              .reference = kReference};
        return soldier.def->ai.net(stream) && stream.Ok();
    }

    static void ExpectNear(FixVec3 a, FixVec3 b, double metres) { EXPECT_LT(InMetres(math_Distance(a, b)), metres); }
    static void ExpectNear(int32_t a, int32_t b, double degrees) { EXPECT_NEAR(InDegrees(a - b), 0, degrees); }
};

TEST_F(NetState, AComputerSoldierReadsBackAsHeWasWritten) {
    PersonDcb &original = PlaceTrooper(At(3, 4, 0)), &twin = PlaceTrooper(At(50, 0, 0));
    original.loc.pos = kReference + Metres(1000, 1, 0);
    original.heading = math_Degrees(90);
    original.aim_yaw = math_Degrees(60);
    original.target_pitch = math_Degrees(-10);
    original.anim_queued = kAnimRunForward;
    original.flags.Set(kOnGuard);

    const Bytes state = Describe(original);
    EXPECT_EQ(state, (Bytes{0, 0xFF, 0xFF, 0x0A, 0x7D, 0x00, 0x80, 0, 0, 0x40, 0x40, 0x20, 0xF9, 149}));
    ASSERT_TRUE(Follow(twin, state));
    EXPECT_EQ(twin.net_target, original.loc.pos);
    ExpectNear(twin.heading, original.heading, 0.71);
    ExpectNear(twin.aim_yaw, math_Degrees(45), 0.71);
    ExpectNear(twin.target_pitch, original.target_pitch, 0.71);
    EXPECT_EQ(twin.anim_request, kAnimRunForward);
    EXPECT_TRUE(twin.flags.Has(kOnGuard));
}

TEST_F(NetState, APlayerReadsBackAsHeWasWrittenOnACarrierToo) {
    DCB& deck = PlaceProp(At(30, 0, 1), {5, 5, 1});
    deck.loc.yaw = math_Degrees(70);
    PersonDcb &original = PlaceOtherPlayer(At(32, 1, 2)), &twin = PlaceOtherPlayer(At(0, 0, 0));
    original.loc.yaw = math_Degrees(-100);
    original.loc.pitch = math_Degrees(25);
    original.control_bits = FlagSet<Control>::FromBits(0x24B);
    original.flags.Set({kWeaponRaised, kNightVision});
    original.anim_request = kAnimCrouchForward + 5;
    original.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName("WPN_PISTOL"));
    original.char_class = 4;

    for (DCB* carrier : {static_cast<DCB*>(nullptr), &deck}) {
        original.parent = carrier;
        const Bytes state = Describe(original);
        ASSERT_EQ(state.size(), 18u);
        ASSERT_TRUE(Follow(twin, state));
        ExpectNear(twin.net_target, original.loc.pos, carrier ? 0.002 : 0.03);
        ExpectNear(twin.net_yaw, original.loc.yaw, 1.41);
        ExpectNear(twin.net_pitch, original.loc.pitch, 0.71);
        EXPECT_EQ(twin.parent, carrier);
        EXPECT_EQ(twin.control_bits, original.control_bits);
        EXPECT_EQ(twin.flags, original.flags);
        EXPECT_EQ(twin.anim_request, original.anim_request);
        EXPECT_EQ(twin.weapon_rec, wpn_FindByName("WPN_PISTOL"));
    }

    const Bytes on_deck = Describe(original);
    dcb_Free(&deck);
    twin.net_tick = 9;
    Follow(twin, on_deck);
    EXPECT_EQ(twin.net_tick, 9) << "a state on an unknown carrier is dropped";
}

TEST_F(NetState, HealthComesOutInTheMiddleOfItsBand) {
    PersonDcb& soldier = PlaceOtherPlayer(At(0, 0, 0));
    for (const auto& [sent, shown] : {std::pair{1, 22}, {43, 22}, {44, 59}, {75, 59}, {76, 87}, {200, 87}}) {
        soldier.hit_points = static_cast<int16_t>(sent);
        soldier_UnpackHealthClass(soldier_PackHealthClass(&soldier), &soldier);
        EXPECT_EQ(soldier.hit_points, shown) << sent;
    }
}

TEST_F(NetState, ATwinDiesAndComesBackWithHim) {
    PersonDcb &original = PlaceOtherPlayer(At(0, 0, 0)), &twin = PlaceOtherPlayer(At(0, 0, 0));
    original.hit_points = 0;
    original.death_action = kAnimDeathGrenade + 1;
    Tick();
    Follow(twin, Describe(original));
    Tick();
    EXPECT_TRUE(twin.flags.Has(kDead));
    EXPECT_EQ(twin.anim_request, kAnimDeathGrenade + 1);

    original.flags.Clear(kDead);
    original.hit_points = 100;
    original.loc.pos = At(-15, 9, kPelvis);
    original.anim_request = kAnimIdle;
    Follow(twin, Describe(original));
    ExpectNear(twin.loc.pos, original.loc.pos, 0.01);
    EXPECT_FALSE(twin.flags.Has(kDead));
    EXPECT_EQ(twin.anim_request, kAnimIdle);
}

TEST_F(NetState, ATwinTakesHisSeat) {
    DCB& bench = PlaceProp(At(5, 0, 1), {1, 1, 0.2f}, {{"sitex", {1, 0, 0.3f}}});
    PersonDcb &original = PlaceOtherPlayer(At(0, 0, 0)), &twin = PlaceOtherPlayer(At(0, 0, 0));
    seat_Enter(1, bench, original);
    const Bytes seated = Describe(original);
    seat_LeaveIfHost(original);

    Follow(twin, seated);
    EXPECT_EQ(twin.controlled, &bench);
    Follow(twin, Describe(original));
    EXPECT_EQ(twin.controlled, nullptr);
}

TEST_F(NetState, TheHostFollowsAClientsOwnSoldierWhileHeLives) {
    PersonDcb &copy = PlaceOtherPlayer(At(0, 0, 0)), &own = PlacePlayer(At(1, 0.5, 0), 33);
    Admit(copy);
    own.control_bits = {Control::kMoving, Control::kLeanLeft};
    own.ctrl_extra = {-5, 0, 127};
    own.flags.Set({kBinoculars, kHoldsHeight});
    own.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName("WPN_PISTOL"));

    const Bytes state = Describe(own, StateMode::kClientWrites);
    ASSERT_EQ(state.size(), 45u);
    ASSERT_TRUE(Follow(copy, state, StateMode::kHostReads));
    EXPECT_EQ(copy.net_target, own.loc.pos);
    ExpectNear(copy.loc.yaw, own.loc.yaw, 0.01);
    EXPECT_EQ(copy.control_bits, own.control_bits);
    EXPECT_EQ(copy.ctrl_extra, own.ctrl_extra);
    EXPECT_EQ(copy.weapon_index, own.weapon_index);
    EXPECT_TRUE(copy.flags.Has(kBinoculars));
    EXPECT_FALSE(copy.flags.Has(kHoldsHeight)) << "that is not his to say";

    for (const int claimed : {wpn_GetIndexByName("WPN_TRUCK_MG"), 200, 255}) {
        own.weapon_index = static_cast<uint8_t>(claimed);
        Follow(copy, Describe(own, StateMode::kClientWrites), StateMode::kHostReads);
        EXPECT_EQ(wpn_GetRecord(copy.weapon_index), wpn_FindByName("WPN_PISTOL"));
    }

    copy.net_tick = 9;
    copy.flags.Set(kDead);
    Follow(copy, state, StateMode::kHostReads);
    EXPECT_EQ(copy.net_tick, 9);

    copy.flags.Clear(kDead);
    own.flags.Set(kDead);
    Follow(copy, Describe(own, StateMode::kClientWrites), StateMode::kHostReads);
    EXPECT_EQ(copy.net_tick, 9) << "he does not know yet that he is back";
}

TEST_F(NetState, ASoldierSlidesToANearStateAndOnAClientLeapsToAFarOne) {
    const struct {
        bool host;
        int32_t way;
        int ticks;
        int32_t step;
    } cases[] = {{false, 0x5000, 9, 2276}, {false, -0x5000, 9, -2275},   {true, 0x5000, 10, 2048},
                 {false, 0x2000, 0, 0},    {false, 0x50000, 1, 0x50000}, {true, 0x50000, 0, 0}};
    PersonDcb& soldier = PlaceOtherPlayer(At(0, 0, 0));
    Tick(20);
    for (const auto& c : cases) {
        PlayHost(c.host);
        const int32_t from = soldier.loc.pos.x;
        soldier.net_target = soldier.loc.pos + FixVec3{c.way, 0, 0};
        soldier.net_tick = 0;
        Tick();
        EXPECT_EQ(soldier.loc.pos.x - from, c.step) << &c - cases;
        Tick(30);
        EXPECT_EQ(soldier.loc.pos.x - from, c.ticks * c.step) << &c - cases;
    }
}

TEST_F(NetState, OfWhomAClientHearsNothingDoesNotRunForEver) {
    PersonDcb &original = PlaceTrooper(At(0, 50, 0)), &twin = PlaceTrooper(At(0, 0, 0));
    original.anim_request = kAnimRunForward;
    Follow(twin, Describe(original));
    Tick(520);
    const FixVec3 halt = twin.loc.pos;
    Tick(100);
    EXPECT_GT(InMetres(halt.x - At(0, 0, 0).x), 30);
    EXPECT_EQ(twin.loc.pos, halt);
}

TEST_F(NetState, ARecordIsWrittenWholeOrNotAtAllAndOnlyInItsModes) {
    PersonDcb &player = PlaceOtherPlayer(At(0, 0, 0)), &trooper = PlaceTrooper(At(5, 0, 0));
    EXPECT_THAT(Describe(player, StateMode::kHostWrites, 17), testing::IsEmpty());
    EXPECT_FALSE(Follow(trooper, Bytes(43), StateMode::kHostReads));
    StateStream wrong_kind = {.object = player, .mode = StateMode::kClientReads, .kind = kSoldierOwnState};
    EXPECT_FALSE(soldier_NetSyncPlyr(wrong_kind));
}

// Each damaged state is also lived with for some ticks, since that is where its values are used.
TEST_F(NetState, NoDamagedStateHarmsTheReader) {
    DCB& truck = Place("Gun Truck", At(10, 0, 0));
    truck.move_fn = nullptr;
    PersonDcb &other = PlaceOtherPlayer(At(0, 0, 0)), &trooper = PlaceTrooper(At(0, 5, 0)),
              &own = PlacePlayer(At(0, 9, 0));
    Admit(other);
    for (PersonDcb* soldier : {&other, &trooper, &own}) soldier->def->attrib.Set(ItemAttrib::kLeaveCorpse);

    const auto try_all = [&](PersonDcb& soldier, const Bytes& state, StateMode mode) {
        ForEachDamage(state, [&](const Bytes& damaged) {
            EXPECT_EQ(Follow(soldier, damaged, mode), damaged.size() == state.size());
            Tick(5);
        });
    };
    for (DCB* carrier : {static_cast<DCB*>(nullptr), &truck}) {
        for (PersonDcb* soldier : {&other, &trooper, &own}) {
            soldier->parent = carrier;
            try_all(*soldier, Describe(*soldier), StateMode::kClientReads);
        }
        own.parent = carrier;
        other.flags = {kPlayer, kHidden};
        try_all(other, Describe(own, StateMode::kClientWrites), StateMode::kHostReads);
        other.flags = kPlayer;
        try_all(other, Describe(own, StateMode::kClientWrites), StateMode::kHostReads);
    }
}

}  // namespace
