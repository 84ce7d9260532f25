#include "tests/support/troublemaker.h"

#include "code/avatars/charattr.h"

void DoHisWorst(BarePlayer& mallory, uint8_t victim) {
    constexpr int kTimes = 20;
    // What is not repeated when the host leaves it unread does not pile up here either.
    const auto say = [&]<class M>(const M& message) {
        mallory.Say(M::kId, PackedMessage(message).Bytes(), TarnDelivery::kUnreliable);
    };
    static const std::vector<uint8_t> kEndlessLoadout = [] {
        std::vector<uint8_t> text;
        while (text.size() < 1100) text.insert(text.end(), {'A', 0, '1', 0, '1', 0, '1', 0});
        return text;
    }();
    ClientSetFireteams all = {.fire_team = static_cast<uint8_t>(pl_Ticks() / 16 % 3)};
    for (uint8_t number = 0; number < 64; ++number) all.members.Add(number);
    for (int i = 0; i < kTimes; ++i) {
        say(ClientChangeTeam{});
        say(ClientRequestFireteamInfo{});
        say(ClientRecruit{.player_no = victim, .leader = mallory.number});
        say(ClientJoinFireteam{.player_no = i % 2 ? victim : mallory.number});
        say(all);
        say(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{std::string(120, 'x')}});
        say(ClientVoteKick{.player_no = victim});
        say(ClientCreateWaypoint{.to = kWholeSquad, .waypoint = {.handle = static_cast<uint16_t>(i)}});
        say(ClientRespawn{.point = kSpawnAtHome});
        say(ClientRequestWorld{});
        say(ClientEnterGame{});
    }
    say(ClientSetLoadout{.char_class = kClassMedic, .loadout = kEndlessLoadout});
}
