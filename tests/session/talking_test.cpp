// The typed line, chat, the console and the lines that the player reads.
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "netgame/messages/to_clients.h"
#include "netgame/player_list.h"
#include "platform/time.h"
#include "session/chat.h"
#include "session/console.h"
#include "session/screens/game_fonts.h"
#include "tests/session/player_at_keys.h"
#include "tests/support/test_font.h"

namespace {

using testing::ElementsAre;
using Talking = PlayerAtKeys;

std::vector<std::string> g_entered;

void OpenLine(int size = 60, int32_t id = kNoEntryId) {
    input_BeginTextEntry(
        size, ">", "", [](const char* line) { g_entered.push_back(line ? line : "(cancelled)"); }, id);
}

std::vector<std::string> Shown(const MsgList& list) {
    std::vector<std::string> lines;
    for (const MsgLine& line : list.display) {
        if (line.ticks > 0) lines.insert(lines.begin(), line.text.c_str());
    }
    return lines;
}

TEST_F(Talking, ALineTakesEveryKeyAndNeverOutgrowsItsSize) {
    g_entered.clear();
    OpenLine(6);
    Down('W', 'w');
    EXPECT_EQ(Frame(), Actions{});
    Up('W');
    Type("ab\\cdefg");
    Press(kKeyBackspace);
    Press(kKeyEnter);
    EXPECT_FALSE(input_IsTyping());

    OpenLine(60, kActionConsoleStayOpen);
    Type("one\rtwo\r");
    EXPECT_TRUE(input_IsTyping());
    Press(kKeyEscape);
    EXPECT_THAT(g_entered, ElementsAre("wab\\", "one", "two", "(cancelled)"));
}

TEST_F(Talking, EarlierLinesAndMacrosAreRecalled) {
    for (const char* line : {"1", "2", "3", "a", "b", "A"}) {
        OpenLine();
        Type(std::string(line) + '\r');
    }
    profile_Active().macros[1] = "Cover me";
    OpenLine();
    std::vector<std::string> recalled;
    for (const int key :
         std::vector<int>{kKeyUp, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyF1 + 1}) {
        Press(key);
        recalled.push_back(input_TextEntry().line);
    }
    EXPECT_THAT(recalled, ElementsAre("A", "b", "a", "3", "2", "1", "b", "Cover me"));
}

TEST_F(Talking, ChatNeedsANetworkAndABackslashChangesTheChannel) {
    SessionClock.all_ticks = 100;
    Press('T');
    EXPECT_FALSE(input_IsTyping());

    net_SetConnectType(ConnectType::kLan);
    for (const auto& [type, next] :
         {std::pair{GameType::kTeamDeathmatch, kActionTeamChat}, {GameType::kDeathmatch, kActionGlobalChat}}) {
        NetGame.game_type = type;
        Press('T');
        Type("hello\\");
        EXPECT_EQ(input_TextEntry().id, next);
        EXPECT_EQ(input_TextEntry().line, "hello");
        Press(kKeyEscape);
    }

    // The Enter that sends a line, held a moment too long, does not open the next.
    Press(kKeyEnter);
    Type("hello\r");
    Press(kKeyEnter);
    EXPECT_FALSE(input_IsTyping());
    SessionClock.all_ticks += 9;
    Press(kKeyEnter);
    EXPECT_EQ(input_TextEntry().id, kActionGlobalChat);
    Press(kKeyEscape);

    // Nobody stands beside a server that has no player.
    net_SetRole(SessionRole::kDedicated);
    Press('T');
    EXPECT_EQ(input_TextEntry().id, kActionGlobalChat);
    Press(kKeyEscape);
    key_DoAction({kActionCrewChat});
    EXPECT_FALSE(input_IsTyping());
}

TEST_F(Talking, ARepeatedLineIsShownOnlyToItsSenderForTwentySeconds) {
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kDedicated);
    const std::string long_line(59, 'x');
    const auto is_sent = [](const std::string& text) {
        chat_SendAll(text.c_str());
        return ChatLines.history[0].color == kHudWhite;
    };
    EXPECT_TRUE(is_sent(long_line + "a"));
    SessionClock.all_ticks += 1280;
    EXPECT_FALSE(is_sent(long_line + "b"));
    SessionClock.all_ticks += 1;
    EXPECT_TRUE(is_sent(long_line));
    for (int other = 0; other < 16; ++other) EXPECT_TRUE(is_sent(std::to_string(other)));
    EXPECT_TRUE(is_sent(long_line));
}

TEST_F(Talking, WhoWritesToAllIsShownOnTheMapsOfHisFriendsAlone) {
    net_SetConnectType(ConnectType::kLan);
    NetGame.game_type = GameType::kTeamDeathmatch;
    HudContext.team = 1;
    DCB& writer = AddSoldier();
    client_PlayerList[4] = {.in_use = true, .soldier = &writer};
    for (const int8_t team : {2, 1}) {
        writer.team = team;
        chat_AddPlayerLine(4, ChatChannel::kAll, "Moss: I am behind the shed.");
        EXPECT_EQ(HudSpot.object, team == 1 ? &writer : nullptr);
    }
    client_PlayerList[4] = {};
    HudContext = {}, HudSpot = {};
}

TEST_F(Talking, TheConsoleKnowsItsWordsAndCheatsOnlyAlone) {
    EXPECT_TRUE(game_ConsoleCommand("versionsonly"));
    for (const MsgList* list : {&ConsoleLines, &ServerLines})
        EXPECT_THAT(Shown(*list), ElementsAre("Version V1.6.9.2  - V1.6.9"));
    EXPECT_FALSE(game_ConsoleCommand("Ironhide") || game_ConsoleCommand(""));
    EXPECT_TRUE(game_ConsoleCommand("ironhide"));
    EXPECT_EQ(Frame(), Actions{{kActionCheatHealth}});
    net_SetConnectType(ConnectType::kLan);
    EXPECT_FALSE(game_ConsoleCommand("ironhide"));
}

class MessageLines : public testing::Test {
protected:
    MessageLines() {
        GameFonts.bold = font.ref;
        HudChatBox = {0, 96};  // ten of its characters
    }
    ~MessageLines() override {
        GameFonts = {};
        HudChatBox = {};
        msg_ClearAllLines();
    }

    test::GLibSession glib;
    test::TestFont font;
};

TEST_F(MessageLines, AllLinesOfATextStayAndTheNewerTextOutlastsThem) {
    msg_AddChatLine("take the farm tomorrow", kMsgWhite, 10);
    msg_AddChatLine("now", kMsgWhite, 10);
    msg_AddConsoleLine("");
    msg_AddServerLine("up");
    EXPECT_THAT(Shown(ChatLines), ElementsAre("take the", "  farm", "  tomorrow", "now"));
    EXPECT_THAT(Shown(ConsoleLines), ElementsAre());

    for (int tick = 0; tick < 371; ++tick) msg_TickLineTimers();
    EXPECT_THAT(Shown(ChatLines), ElementsAre("now"));
    for (int tick = 0; tick < 1000; ++tick) msg_TickLineTimers();
    EXPECT_THAT(Shown(ChatLines), ElementsAre());
    EXPECT_THAT(Shown(ServerLines), ElementsAre("up"));

    HudChatBox = {0, 500};
    msg_RewrapLines();
    EXPECT_EQ(ChatLines.display[1].text.view(), "take the farm tomorrow");
}

TEST_F(MessageLines, AnEndlessTextFillsTheDisplayAndNoMore) {
    std::string text;
    for (int word = 0; word < 100; ++word) text += "word" + std::to_string(100 + word) + ' ';
    msg_AddChatLine(text);
    EXPECT_EQ(ChatLines.history[0].text.view(), text.substr(0, 119));
    EXPECT_EQ(ChatLines.display[kMsgListLines - 1].text.view(), "word100");
    EXPECT_EQ(ChatLines.display[0].text.view(), "  word139");
}

}  // namespace
