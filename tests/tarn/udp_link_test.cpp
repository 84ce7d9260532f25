// Two managers on 127.0.0.1 with a relay between them, on a clock of the test's own that soon wraps.
#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "tarn/tarn_np_manager.h"
#include "tests/support/lossy_relay.h"

namespace {

using Body = std::vector<uint8_t>;
constexpr PlAddress kAnyPort[] = {{kPlLoopback}};
constexpr uint8_t kSure = 1, kMaybe = 2;
constexpr LineQuality kBadLine = {
    .lost_percent = 5, .doubled_percent = 5, .damaged_percent = 2, .delay_ms = 100, .jitter_ms = 60};

struct Heard {
    std::vector<Body> sure;
    std::vector<uint32_t> maybe;
};
Heard g_host, g_client;

template <Heard& kHeard>
void Hear(TarnNPConnection&, uint8_t id, ByteSpan body) {
    id == kMaybe ? kHeard.maybe.push_back(ByteReader(body).U32()) : kHeard.sure.push_back({body.begin(), body.end()});
}

struct UdpLink : testing::Test {
    UdpLink() {
        g_host = g_client = {};
        host.OpenSocket(kAnyPort);
        client.OpenSocket(kAnyPort);
        host.StartHosting(
            {[] { return TarnSessionRecord(); }, [this](const TarnApplicant& a) { return Admit(a); }, Hear<g_host>});
        relay.emplace(host.Address(), LineQuality());
    }

    // He must send the challenge back as his request.
    TarnVerdict Admit(const TarnApplicant& applicant) {
        ++hearings;
        host_end = applicant.connection;
        return {door_open && tarn_ReadFields<uint64_t>(applicant.request) == applicant.challenge, {42}};
    }

    void Run(uint32_t ms) {
        for (const uint32_t start = now; now - start < ms; now += 16) {
            client.Pump(now);
            relay->Pump(now);
            host.Pump(now);
            relay->Pump(now);
        }
    }

    bool Join() {
        client_end = client.Join(
            relay->Address(), [](uint64_t challenge) { return tarn_Payload(challenge); }, Hear<g_client>, now);
        while (client_end->State() == TarnState::kJoining) Run(1);
        return client_end->IsOpen();
    }

    // What the host sends back to a stranger for these.
    std::vector<Body> AnswersTo(const std::vector<Body>& datagrams) {
        for (const Body& datagram : datagrams) stranger.Send(host.Address(), datagram);
        host.Pump(now);
        std::vector<Body> answers;
        Body buffer(kTarnLargestDatagram);
        while (const auto answer = stranger.Receive(buffer))
            answers.emplace_back(answer->bytes.begin(), answer->bytes.end());
        return answers;
    }

    Body RandomBody(size_t most) {
        Body body(random() % (most + 1));
        std::ranges::generate(body, [&] { return static_cast<uint8_t>(random()); });
        return body;
    }

    uint32_t now = 0xFFFFF000;
    TarnNPManager host, client;
    std::optional<LossyRelay> relay;
    TarnConnectionRef host_end, client_end;
    PlDatagramSocket stranger = PlDatagramSocket::OpenUdp(kAnyPort[0]);
    bool door_open = true;
    int hearings = 0;
    std::minstd_rand random;
};

TEST_F(UdpLink, OnABadLineReliableMessagesArriveOnceAndInOrderAndOthersNeverLate) {
    for (const auto& [packet_size, lost_percent] : {std::pair(1300, 5), {100, 5}, {1300, 40}}) {
        g_host = g_client = {};
        relay->quality = kBadLine;
        relay->quality.lost_percent = lost_percent;
        client.SetPacketSize(packet_size);
        ASSERT_TRUE(Join());
        relay->longest_datagram = 0;

        std::vector<Body> sent = {{}, Body(kTarnMaxMessage, 7)};
        while (sent.size() < 300) sent.push_back(RandomBody(sent.size() % 20 == 0 ? kTarnMaxMessage : 60));
        for (uint32_t i = 0; i < sent.size(); ++i) {
            for (TarnNPConnection* end : {client_end.get(), host_end.get()}) {
                ASSERT_TRUE(end->SendMessage(kSure, sent[i]));
                end->SendMessage(kMaybe, tarn_Payload(i), TarnDelivery::kUnreliable);
            }
            Run(16);
        }
        Run(8000);
        for (const Heard& heard : {g_host, g_client}) {
            EXPECT_TRUE(heard.sure == sent) << heard.sure.size() << " with packets of " << packet_size;
            EXPECT_EQ(std::ranges::adjacent_find(heard.maybe, std::greater_equal()), heard.maybe.end());
            EXPECT_GT(heard.maybe.size(), 20u);
        }
        EXPECT_LE(relay->longest_datagram, static_cast<size_t>(packet_size));
        EXPECT_NEAR(client_end->Link()->RoundTrip(), 290, 50 + 3 * lost_percent);
    }
}

// Else the wait for a mission's start would pass for a bad line as long as the mission lasts.
TEST_F(UdpLink, MachinesThatDrawSlowlyNoticeWhenTheLineGetsBetterOrWorse) {
    relay->quality.delay_ms = 400;
    ASSERT_TRUE(Join());
    const auto round_trips_after_a_while = [&](uint32_t delay_ms) {
        relay->quality.delay_ms = delay_ms;
        for (int frame = 0; frame < 600; ++frame) {
            for (int tick = 0; tick < 3; ++tick) {
                for (const TarnConnectionRef& end : {client_end, host_end})
                    end->SendMessage(kMaybe, tarn_Payload(0u), TarnDelivery::kUnreliable);
                client.Pump(now);
                host.Pump(now);
            }
            relay->Pump(now += 48);
        }
        return std::array{client_end->Link()->RoundTrip(), host_end->Link()->RoundTrip()};
    };
    EXPECT_THAT(round_trips_after_a_while(0), testing::Each(testing::Lt(150u)));
    EXPECT_THAT(round_trips_after_a_while(300), testing::Each(testing::AllOf(testing::Gt(500u), testing::Lt(800u))));
}

// Else the host's limit holds for some players and not for others.
TEST_F(UdpLink, APingIsTheSameWhetherTheLineWasBetterOrWorseBefore) {
    ASSERT_TRUE(Join());
    const auto ping_at = [&](uint32_t delay_ms) {
        relay->quality.delay_ms = delay_ms;
        for (int tick = 0; tick < 600; ++tick) {
            client_end->SendMessage(kSure, tarn_Payload(0u));
            Run(16);
        }
        return client_end->Link()->RoundTrip();
    };
    ping_at(0);
    const uint32_t ping = ping_at(100);
    ping_at(300);
    EXPECT_EQ(ping_at(100), ping);
}

// Else the shots of a full server would throw out whoever plays from far away.
TEST_F(UdpLink, ABadLineCarriesTheSmallMessagesOfABigFight) {
    relay->quality = kBadLine;
    ASSERT_TRUE(Join());
    constexpr size_t kTicks = 1250, kShotsInATick = 10;
    for (size_t tick = 0; tick < kTicks; ++tick) {
        for (size_t shot = 0; shot < kShotsInATick; ++shot) host_end->SendMessage(kSure, Body(25));
        Run(16);
    }
    Run(2000);
    EXPECT_EQ(g_client.sure.size(), kTicks * kShotsInATick);
}

// Else a join's object records would take twice the line that they need.
TEST_F(UdpLink, OnAGoodLineABurstIsSentOnce) {
    relay->quality.delay_ms = 20;
    ASSERT_TRUE(Join());
    for (int i = 0; i < 200; ++i) host_end->SendMessage(kSure, Body(1000));
    Run(300);
    EXPECT_EQ(g_client.sure.size(), 200u);
    EXPECT_LT(host_end->Link()->Sent().packets, 210u);
}

// Else one broken line would take the others' share of what the host can send.
TEST_F(UdpLink, WhoFallsSilentIsSentEverLessAndAllOfItOnceHeIsBack) {
    ASSERT_TRUE(Join());
    Run(1000);
    relay->quality.lost_percent = 100;
    constexpr size_t kMessages = 60, kBytes = 1000;
    for (size_t i = 0; i < kMessages; ++i) host_end->SendMessage(kSure, Body(kBytes));
    const uint64_t before = host_end->Link()->Sent().bytes;
    Run(8000);
    EXPECT_LT(host_end->Link()->Sent().bytes - before, 10 * kMessages * kBytes);
    EXPECT_EQ(g_client.sure.size(), 0u);

    relay->quality.lost_percent = 0;
    Run(1500);
    EXPECT_EQ(g_client.sure.size(), kMessages);
}

// Else who plays from the other end of the world could not load a big mission.
TEST_F(UdpLink, ALongLineCarriesABigMission) {
    relay->quality.delay_ms = 500;
    ASSERT_TRUE(Join());
    constexpr size_t kMessages = 500;
    for (size_t i = 0; i < kMessages; ++i) host_end->SendMessage(kSure, Body(1000));
    Run(15000);
    EXPECT_EQ(g_client.sure.size(), kMessages);
}

TEST_F(UdpLink, ARefusalBringsTheHostsAnswerAndIsDecidedOnce) {
    door_open = false;
    relay->quality.doubled_percent = 100;
    EXPECT_FALSE(Join());
    EXPECT_EQ(std::tuple(client_end->Ending()->cause, client_end->Link()->Answer()[0], hearings, host_end->IsOpen()),
              std::tuple(TarnCause::kRefused, 42, 1, false));

    host.StopHosting();
    EXPECT_FALSE(Join());
    EXPECT_EQ(client_end->Ending()->cause, TarnCause::kTimedOut);
}

TEST_F(UdpLink, APeerThatClosesIsHeardToTheEndAndSaysWhy) {
    ASSERT_TRUE(Join());
    host_end->SendMessage(kSure, Body{1});
    host_end->Close({33, AsFixedText{"ComIdPunt"}});
    Run(50);
    EXPECT_EQ(g_client.sure.size(), 1u);
    ASSERT_TRUE(client_end->Ending());
    const TarnEnding ending = *client_end->Ending();
    EXPECT_EQ(std::tuple(ending.cause, ending.reason.code, ending.reason.text.view()),
              std::tuple(TarnCause::kClosedByPeer, 33, "ComIdPunt"));
}

TEST_F(UdpLink, AnIdleLineLastsAndADeadOneIsGivenUpLaterWhileOneSideLoads) {
    for (const bool loading : {false, true}) {
        relay->quality = {};
        ASSERT_TRUE(Join());
        client.SetLoading(loading);
        Run(60000);
        relay->quality.lost_percent = 100;
        Run((loading ? kTarnLoadingTimeoutMs : kTarnTimeoutMs) - 1500);
        EXPECT_TRUE(host_end->IsOpen() && client_end->IsOpen());
        Run(2000);
        ASSERT_FALSE(host_end->IsOpen() || client_end->IsOpen());
        EXPECT_EQ(host_end->Ending()->cause, TarnCause::kTimedOut);
    }
}

// A client that takes nothing must not cost a server that runs for weeks its memory.
TEST_F(UdpLink, APeerThatFallsTooFarBehindIsDropped) {
    ASSERT_TRUE(Join());
    for (int i = 0; i < 20000; ++i) host_end->SendMessage(kSure, {});
    Run(16);
    ASSERT_TRUE(host_end->Ending());
    EXPECT_EQ(host_end->Ending()->cause, TarnCause::kOverflow);
}

TEST_F(UdpLink, RecordedPacketsDoNothingEvenWhenTheSequenceHasComeRound) {
    ASSERT_TRUE(Join());
    client_end->SendMessage(kSure, Body{1});
    client_end->SendMessage(kMaybe, tarn_Payload(7u), TarnDelivery::kUnreliable);
    Run(50);
    const std::vector<Body> recording = relay->from_client;
    const auto replay = [&] {
        for (const Body& datagram : recording) relay->Inject(datagram);
        host.Pump(now);
    };
    replay();
    for (int packet = 0; packet < 40000; ++packet) {
        client_end->SendMessage(kMaybe, tarn_Payload(0u), TarnDelivery::kUnreliable);
        client.Flush(now);
        if (packet % 16 == 0) Run(1);
    }
    Run(50);
    replay();
    EXPECT_EQ(std::tuple(g_host.sure.size(), std::ranges::count(g_host.maybe, 7u), hearings, host_end->IsOpen()),
              std::tuple(1u, 1, 1, true));
}

TEST_F(UdpLink, AStrangerGetsNoMoreThanHeSendsAndNoHearingWithoutHisChallenge) {
    const Body hello = tarn_Seal({TarnKind::kHello}, tarn_Payload(TarnHello{5}));
    std::vector<Body> challenges = AnswersTo(std::vector(100, hello));
    ASSERT_EQ(challenges.size(), 100u) << "others could keep him out in his name";
    EXPECT_LE(challenges[0].size(), hello.size());
    EXPECT_THAT(AnswersTo({tarn_Seal({TarnKind::kSearch}, Body(8)), tarn_Seal({TarnKind::kHello}, Body(8))}),
                testing::IsEmpty());

    const auto given = tarn_ReadFields<TarnHello>(*tarn_Unseal(challenges[0]));
    const auto join = [](TarnHello with) { return tarn_Seal({TarnKind::kJoin}, tarn_Payload(TarnJoin{with, 1300})); };
    relay->Inject(join(given));  // from another address
    AnswersTo({join({5, given.challenge + 1}), join({6, given.challenge})});
    EXPECT_EQ(hearings, 0);
    AnswersTo({join(given), join(given)});
    now += 40000;
    AnswersTo({join(given)});
    EXPECT_EQ(hearings, 1);

    // Whoever is at his address is heard ten times a second, and never keeps others waiting.
    door_open = false;
    for (uint64_t nonce = 100; nonce < 5100; ++nonce) {
        const std::vector<Body> answer = AnswersTo({tarn_Seal({TarnKind::kHello}, tarn_Payload(TarnHello{nonce}))});
        Body challenge = answer.at(0);
        AnswersTo({join(tarn_ReadFields<TarnHello>(*tarn_Unseal(challenge)))});
        now += nonce % 2;
    }
    EXPECT_LT(hearings, 50);
    door_open = true;
    EXPECT_TRUE(Join());
}

// What breaks without it: one player's rubbish holds up everybody's tick.
TEST_F(UdpLink, AHostReadsOnlySoMuchOfAPlayerAndAllThatAnHonestOneSays) {
    ASSERT_TRUE(Join());
    for (int i = 0; i < 20; ++i) client_end->SendMessage(kSure, Body(kTarnMaxMessage));
    Run(1000);
    EXPECT_EQ(g_host.sure.size(), 20u);
    for (int i = 0; i < 1000; ++i) client_end->SendMessage(kSure, Body(kTarnMaxMessage));
    Run(4000);
    EXPECT_LT(g_host.sure.size(), 250u);
    EXPECT_TRUE(host_end->IsOpen());
}

TEST_F(UdpLink, NoiseOfEveryKindDisturbsNobody) {
    ASSERT_TRUE(Join());
    for (int i = 0; i < 5000; ++i) {
        const TarnHead head = {static_cast<TarnKind>(i % 11), false, host_end->Id(), static_cast<uint16_t>(i / 11)};
        relay->Inject(i % 7 == 0 ? RandomBody(40) : tarn_Seal(head, RandomBody(400), {0, head.sequence}));
        if (i % 50 == 0) Run(1);
    }
    client_end->SendMessage(kSure, Body{1});
    Run(50);
    EXPECT_EQ(std::tuple(g_host.sure, g_host.maybe.size(), hearings), std::tuple(std::vector<Body>(1, Body{1}), 0u, 1));
}

// A peer who has joined has the key, and may put anything into a packet.
TEST_F(UdpLink, AHostilePeersBlocksNeverMakeAnOverlongMessage) {
    int broken = 0, delivered = 0;
    for (int round = 0; round < 300; ++round) {
        TarnChannel channel(1300, 0);
        std::deque<TarnMessage> inbox;
        const auto pieces = static_cast<uint8_t>(random() % 70);
        bool honest = true;
        for (uint8_t i = 0; honest && i < 100; ++i) {
            const Body bytes = RandomBody(round);
            const auto piece = static_cast<uint8_t>(random() % 50 == 0 ? random() : i % std::max<int>(pieces, 1));
            Body payload = {
                1, i, 0, piece, pieces, 9, static_cast<uint8_t>(bytes.size()), static_cast<uint8_t>(bytes.size() >> 8)};
            payload.insert(payload.end(), bytes.begin(), bytes.end());
            if (random() % 200 == 0) payload = RandomBody(50);
            const TarnHead head = {.ack = static_cast<uint16_t>(random()), .ack_bits = static_cast<uint32_t>(random())};
            honest = channel.Receive(head, i + 1u, payload, 0, inbox);
        }
        broken += !honest;
        delivered += inbox.size();
        for (const TarnMessage& message : inbox) EXPECT_LE(message.body.size(), kTarnMaxMessage);
    }
    EXPECT_GT(std::min(broken, delivered), 100);
}

TEST_F(UdpLink, ASearchListsEveryHostOnceFollowsItAndEndsByItself) {
    TarnSessionRecord longest = {.players = 1};
    const auto fill = [](auto&... texts) { ((texts = std::string(200, 'x')), ...); };
    fill(longest.name, longest.short_text, longest.long_text, longest.expansion);
    EXPECT_LE(tarn_Payload(TarnSearchAnswer{0, longest}).size(), kTarnSearchBytes);

    TarnNPManager second;
    const PlAddress ports[] = {host.Address(), kAnyPort[0]};
    ASSERT_TRUE(second.OpenSocket(ports));
    second.StartHosting({[&] { return longest; }});
    client.enumerator.Start({host.Address(), relay->Address(), second.Address()});
    for (int second_no = 0; second_no < 32; ++second_no) {
        EXPECT_EQ(client.enumerator.IsSearching(), second_no <= 30) << second_no;
        Run(1008);
        second.Pump(now);
        longest.players = 2;
    }
    const auto found = client.enumerator.Sessions();
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(std::tuple(found[0].address, found[1].address, found[1].record.players),
              std::tuple(host.Address(), second.Address(), 2));
}

}  // namespace
