// Where the online service is, and what is believed of its answers.
#include <gtest/gtest.h>

#include <array>

#include "netgame/net_game.h"
#include "netgame/online/gate.h"
#include "netgame/online/question.h"
#include "netgame/online/service.h"
#include "tests/support/scratch_folder.h"

namespace {

struct Gate : testing::Test {
    ~Gate() override { VhuGate = {}; }

    // Asks once, and lets the server say something.
    VhuQuestion::State AnswerWith(const VhuLines& lines, std::string_view head = kVhuHead, bool with_number = true) {
        const std::string name = "127.0.0.1:" + std::to_string(server.LocalAddress().port);
        question.Ask({&name, 1}, {{"ask", "gate"}});
        question.Poll(0);
        std::array<uint8_t, 4096> buffer;
        const std::optional<PlDatagram> asked = server.Receive(buffer);
        if (!asked) return VhuQuestion::State::kNone;
        VhuLines answer = lines;
        if (with_number)
            answer.push_back({"request", std::string(vhu_ValueOf(*vhu_Unpack(kVhuHead, asked->bytes), "request"))});
        server.Send(asked->from, vhu_Pack(head, answer));
        return question.Poll(1);
    }

    // What the next question to that hub asks, which it answers.
    static std::string Serve(const PlDatagramSocket& hub, const NamedValue& line = {"session", "s"}) {
        std::array<uint8_t, 4096> buffer;
        const std::optional<PlDatagram> asked = hub.Receive(buffer);
        if (!asked) return "";
        const VhuLines question = *vhu_Unpack(kVhuHead, asked->bytes);
        hub.Send(asked->from, vhu_Pack(kVhuHead, {line, question.back()}));
        return std::string(vhu_ValueOf(question, "ask"));
    }

    void ConnectTo(const PlDatagramSocket& hub) const {
        folder.PutText("gt.ssc", "HUB = \"localhost:" + std::to_string(hub.LocalAddress().port) + "\"\r\n");
        vhu_LoadGateFile();
        vhu_BeginConnect();
        while (!vhu_ConnectResult()) {
            vhu_Update();
            Serve(hub);
            pl_Sleep(1);
        }
    }

    const ScratchFolder folder;
    PlDatagramSocket server = PlDatagramSocket::OpenUdp({kPlLoopback, 0});
    VhuQuestion question;
};

TEST_F(Gate, TheFileSaysWhereItIsAndTheCommandLineHasTheLastWord) {
    EXPECT_EQ(vhu_GateStart(), VhuGateError::kNotSetUp);
    VhuGate.post_ip_port = 7000;
    folder.PutText("gt.ssc", "SERVER = gate.example\r\nPORT = 7600\r\nPOSTIPADDRESS = 10.0.0.9\r\nPOSTIPPORT = 1\r\n");
    vhu_LoadGateFile();
    EXPECT_EQ(VhuGate.server_address, "gate.example");
    EXPECT_EQ(VhuGate.server_port, 7600);
    EXPECT_EQ(vhu_GateValues().post_ip_address, 0x0A000009u);
    EXPECT_EQ(vhu_GateValues().post_ip_port, 7000);
}

TEST_F(Gate, OnlyAnAnswerToTheQuestionCounts) {
    using enum VhuQuestion::State;
    EXPECT_EQ(AnswerWith({{"hub", "a"}}, kVhuHead, false), kWaiting);
    EXPECT_EQ(AnswerWith({{"hub", "a"}}, "METPROTOCOL"), kWaiting);
    EXPECT_EQ(AnswerWith({{"hub", "a\nstarturl=b"}}), kAnswered);
    EXPECT_EQ(vhu_ValueOf(question.Answer(), "HUB"), "a starturl=b");
    EXPECT_EQ(vhu_ValueOf(question.Answer(), "starturl"), "");

    // It is asked fifteen times.
    const std::string nobody = "127.0.0.1:9";
    question.Ask({&nobody, 1}, {});
    for (uint32_t second = 0; second < 15; ++second) EXPECT_EQ(question.Poll(second * 1000), kWaiting) << second;
    EXPECT_EQ(question.Poll(15'000), kNoAnswer);
}

// What breaks without it: whoever leaves is listed on, and after the service has moved he comes with the old session.
TEST_F(Gate, AHubKnownByItsNameHearsAtOnceWhoLeavesAndWhoGoesToAnother) {
    const PlDatagramSocket next = PlDatagramSocket::OpenUdp({kPlLoopback, 0});
    ConnectTo(server);
    ASSERT_EQ(vhu_ConnectResult(), 0);
    vhu_BeginConnect();
    EXPECT_EQ(Serve(server), "");
    ConnectTo(next);
    EXPECT_EQ(Serve(server), "leave");
    EXPECT_EQ(vhu_ConnectResult(), 0);
    vhu_Disconnect();
    EXPECT_EQ(Serve(next), "leave");
}

// By it the player reads why. All numbers without a text of their own have one for them all.
TEST_F(Gate, ARefusalHasTheNumberThatTheServiceSays) {
    const std::string port = std::to_string(server.LocalAddress().port);
    folder.PutText("gt.ssc", "SERVER = \"127.0.0.1\"\r\nPORT = " + port + "\r\nHUB = \"127.0.0.1:" + port + "\"\r\n");
    vhu_LoadGateFile();
    struct {
        const char* said;
        int32_t gate, hub;
    } cases[] = {{"1", -10, -1},   {"2", -2, -2},    {"8", -8, -8},   {"9", -10, -9},
                 {"23", -10, -23}, {"24", -10, -24}, {"70", -10, -24}};
    for (const auto& [said, gate, hub] : cases) {
        SCOPED_TRACE(said);
        ASSERT_EQ(vhu_GateStart(), VhuGateError::kNone);
        while (!vhu_GatePoll()) Serve(server, {"error", said}), pl_Sleep(1);
        EXPECT_EQ(vhu_GatePoll(), VhuGateError{gate});
        vhu_BeginConnect();
        while (!vhu_ConnectResult()) vhu_Update(), Serve(server, {"error", said}), pl_Sleep(1);
        EXPECT_EQ(vhu_ConnectResult(), hub);
    }
}

}  // namespace
