// What other machines send about objects, as it should be and as it should not.
#include "code/netstream.h"
#include "code/objects/explosions.h"
#include "code/objects/state_messages.h"
#include "code/seats/seats.h"
#include "code/weapons/placed_charges.h"
#include "core/random.h"
#include "netgame/client.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "netgame/receivers.h"
#include "tests/code/yard.h"
#include "tools/byte_writer.h"

namespace {

using testing::ElementsAre;

// The class data is the object's hit points.
bool SyncHitPoints(StateStream& stream) {
    if (stream.Writing()) {
        stream.out.I16(stream.object.hit_points);
        return true;
    }
    const int16_t points = stream.in.I16();
    if (stream.Ok()) stream.object.hit_points = points;
    return stream.Ok();
}

Bytes Words(std::initializer_list<int> words) {
    Bytes bytes;
    for (const int word : words)
        bytes.insert(bytes.end(), {static_cast<uint8_t>(word), static_cast<uint8_t>(word >> 8)});
    return bytes;
}

void ReceiveBlast(ByteSpan body) {
    TarnNPConnection host(1, client_Receive);
    const PlayerState before = std::exchange(ClientSession.state, PlayerState::kPlaying);
    client_Receive(host, ServerBlast::kId, body);
    ClientSession.state = before;
}

class ObjectMessages : public Yard {
protected:
    ObjectMessages() { crate_.def->ai.net = SyncHitPoints; }

    static void BeClient() { NetGame = {.networked = true, .is_host = false}; }

    // At (128, -500, 10).
    Bytes Charge(DcbHandle thrower, DcbHandle handle, DcbHandle parent, int friends_item = 0, int foes_item = 0) const {
        return Words({crate_.def->type_id, thrower, friends_item, foes_item, handle, parent, 0, 128, 0, -500, 0, 10,
                      0x4000, 0, 0});
    }

    DCB& crate_ = Place("Crate", At(0, 0, 0));
};

TEST_F(ObjectMessages, AStateReachesOnlyTheObjectThatItIsAbout) {
    BeClient();
    std::array<uint8_t, 7> body;
    crate_.hit_points = 0x123;
    EXPECT_FALSE(objsync_ClientPackObject(crate_, std::span(body).first(6), -2));
    ASSERT_EQ(objsync_ClientPackObject(crate_, body, -2), 7u);
    EXPECT_THAT(body, ElementsAre(0x00, 0x10, 2001 & 0xFF, 2001 >> 8, 0xFE, 0x23, 0x01));

    const auto arrives = [&](auto deliver) {
        crate_.hit_points = 0;
        deliver();
        return crate_.hit_points == 0x123;
    };
    EXPECT_TRUE(arrives([&] { objsync_ClientUnpackObject(body); }));
    DCB *own = &crate_, *another = &Place("Crate", At(5, 0, 0));
    EXPECT_FALSE(arrives([&] { objsync_ServerUnpackObject(&own, body); }));
    ++body[2];
    EXPECT_FALSE(arrives([&] { objsync_ClientUnpackObject(body); }));

    NetGame.is_host = true;
    EXPECT_TRUE(arrives([&] { objsync_ServerUnpackObject(&own, body); }));
    EXPECT_FALSE(arrives([&] { objsync_ServerUnpackObject(&another, body); }));
}

TEST_F(ObjectMessages, AMissileTakesItsStateOnlyWhileItFlies) {
    RoundSlot& missile = *Fire("AMMO_ROCKET", Aimed(At(0, 0, 50), At(100, 0, 50)), &crate_);
    missile.def = crate_.def;
    missile.hit_points = 77;
    std::array<uint8_t, 7> body;
    ASSERT_TRUE(objsync_PackOwnedObject(missile, body, 1));
    BeClient();
    for (const int life : {10, 0}) {
        missile.hit_points = 0;
        missile.think_timer = life;
        objsync_ClientUnpackPending(body);
        EXPECT_EQ(missile.hit_points, life ? 77 : 0);
    }
}

TEST_F(ObjectMessages, AnExplosionThrowsTheSameFragmentsEverywhere) {
    rounds_FragmentAmmo = ammo_FindByName("AMMO_9MM");
    math_RandStateB = 1;
    dcb_ExplosionAt(12, {At(0, 0, 5)}, nullptr);
    ASSERT_EQ(rounds_CountActive(), 8);
    const auto first = std::ranges::find_if(rounds_GetTable(), rounds_IsActive);
    EXPECT_EQ(first->loc.yaw, static_cast<int32_t>(0x80110000));
    EXPECT_EQ(first->loc.pitch, 0x20444000);

    dcb_BlastAt({At(0, 0, 5)}, nullptr, 5);
    EXPECT_EQ(rounds_CountActive(), 12);
    EXPECT_EQ(rounds_PendingImpacts().size(), 1u);

    BeClient();
    ReceiveBlast(Words({0x0500, kNoHandle}));
    EXPECT_EQ(rounds_CountActive(), 12);
    ReceiveBlast(Words({0x0302, kNoHandle}));
    EXPECT_EQ(rounds_CountActive(), 15);
    rounds_FragmentAmmo = 0;
}

TEST_F(ObjectMessages, AnAnnouncedChargeIsMadeOfTheRoundThatFliesHereOrElseOfItsItem) {
    PersonDcb &player = PlacePlayer(0, 0), &enemy = PlaceSoldier(9, 0, 2);
    const int barrel = 2002, dispatch = 3033;
    const Placement aim = Aimed(At(0, 0, 5), At(9, 0, 5));
    RoundSlot &grenade = *Fire("AMMO_GRENADE", aim, &player), &enemys = *Fire("AMMO_GRENADE", aim, &enemy);
    BeClient();

    dcb_ClientCreateFromMsg(Charge(dcb_GetHandle(&enemy), 0x1009, 0x1000, barrel, dispatch));
    const DCB& foreign = *dcb_FromHandle(0x1009);
    EXPECT_EQ(foreign.def->name.view(), "Dispatch Case");
    EXPECT_EQ(foreign.loc, (Placement{Metres(128, -500, 10), kQuarterTurn}));
    EXPECT_EQ(foreign.parent, &crate_);
    EXPECT_GT(grenade.think_timer, 1);

    dcb_ClientCreateFromMsg(Charge(dcb_GetHandle(&player), 0x1009, kNoHandle, grenade.def->type_id, barrel));
    EXPECT_EQ(foreign.def, grenade.def);
    EXPECT_EQ(foreign.holder, &player);
    EXPECT_EQ(std::pair(grenade.think_timer, enemys.think_timer), std::pair(1, 1)) << "it takes all of its kind";
}

TEST_F(ObjectMessages, ThoseThatAreCutShortChangeNothing) {
    BeClient();
    const Bytes charge = Charge(kNoHandle, 0x1009, kNoHandle), state = Words({0x1000, 2001, 0x0100, 1});
    DCB* own = &crate_;
    for (size_t size = 0; size < charge.size(); ++size) {
        const Bytes cut(charge.begin(), charge.begin() + size),
            cut_state(state.begin(), state.begin() + std::min<size_t>(size, 6));
        NetGame.is_host = false;
        dcb_ClientCreateFromMsg(cut);
        ReceiveBlast(cut);
        objsync_ClientUnpackObject(cut_state);
        objsync_ClientUnpackPending(cut_state);
        NetGame.is_host = true;
        objsync_ServerUnpackObject(&own, cut_state);
        EXPECT_EQ(seat_ReadRequest(cut).has_value(), size >= 6);
    }
    EXPECT_EQ(dcb_Pool(PoolId::kVehicles).used, 1);
    EXPECT_EQ(crate_.hit_points, crate_.def->hit_points);
}

TEST_F(ObjectMessages, AnyHandleMayBeNamed) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    DCB &gun = Place("Gun Post", At(1, 0, 0)), &house = Place("House", At(30, 0, 0));
    Place("Effect", At(0, 0, 0));
    DCB* own = &crate_;
    for (int handle = 0; handle <= 0xFFFF; ++handle) {
        const DcbHandle named = static_cast<DcbHandle>(handle);
        for (const bool on_host : {false, true}) {
            NetGame = {.networked = true, .is_host = on_host};
            objsync_ClientUnpackObject(Words({handle, 2001, 0, 0}));
            objsync_ClientUnpackPending(Words({handle, handle, 0, 0}));
            objsync_ServerUnpackObject(&own, Words({handle, 2001, 0, 0}));
            ReceiveBlast(Words({2, handle}));
            seat_EnterRequest({named, dcb_GetHandle(&gun), kUseGunPoint});
            seat_Leave(dcb_FromHandle(named), soldier);
            seat_EnterRequest({dcb_GetHandle(&soldier), named, static_cast<uint8_t>(handle % 3)});
            seat_Leave(dcb_FromHandle(named), soldier);
        }
        ASSERT_EQ(gun.holder, nullptr) << handle;
    }
    BeClient();
    for (int handle = 0; handle <= 0xFFFF; ++handle) {
        const DcbHandle named = static_cast<DcbHandle>(handle);
        dcb_ClientCreateFromMsg(Charge(named, named, named, handle, handle));
    }
    EXPECT_EQ(soldier.def->type, ItemType::kPerson);
    EXPECT_EQ(house.def->name.view(), "House");
    for (const PoolId pool : kAllPools) EXPECT_LE(dcb_Pool(pool).used, dcb_Pool(pool).capacity);
}

}  // namespace
