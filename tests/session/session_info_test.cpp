#include "session/session_info.h"

#include <gmock/gmock.h>

#include "session/game_text.h"
#include "session/messages.h"
#include "tests/support/scratch_folder.h"
#include "tools/string_table_writer.h"

namespace {

using namespace std::string_view_literals;

TEST(SessionInfoRecord, TravelsAsTaggedFields) {
    SessionInfoValues sent = {.game_type = GameType::kCoop, .fanfare = {3, 9}};
    sent.server_name = "Harbour";
    sent.mission_file = "m1_range.bms";
    MemBuf record, again;
    game_BuildSessionInfo(sent, record);
    const ByteSpan bytes = membuf_Bytes(record);
    EXPECT_TRUE(AsText(bytes).starts_with("SERVERNAME\0\x08\0\0\0Harbour\0"sv));
    EXPECT_NE(AsText(bytes).find("GAMETYPE\0\x04\0\0\0\x20\0\x01\0"sv), std::string_view::npos);
    game_BuildSessionInfo(game_ParseSessionInfo(bytes), again);
    EXPECT_EQ(AsText(membuf_Bytes(again)), AsText(bytes));

    for (size_t size = 0; size < bytes.size(); ++size) {
        const SessionInfoValues cut = game_ParseSessionInfo(bytes.first(size));
        EXPECT_TRUE(sent.server_name.view().starts_with(cut.server_name.view()));
    }
}

// A host may send anything.
TEST(SessionInfoRecord, UnknownFieldsArePassedAndLongOrLyingOnesCut) {
    const std::string bytes = std::string(
                                  "WEATHER\0\x02\0\0\0ab"
                                  "servername\0\x28\0\0\0"sv) +
                              std::string(40, 'n') +
                              std::string(
                                  "GAMETYPE\0\x01\0\0\0\x07"
                                  "CUSTOMTEXT\0\xFF\xFF\xFF\xFFHello"sv);
    const SessionInfoValues read = game_ParseSessionInfo(AsBytes(bytes));
    EXPECT_EQ(read.server_name.view(), std::string(31, 'n'));
    EXPECT_EQ(read.game_type, GameType{});
    EXPECT_EQ(read.custom_text.view(), "Hello");
}

TEST(GameTexts, AMissionsOwnTableWinsAndMissingTextsAreEmpty) {
    const ScratchFolder folder;
    folder.Put("main.bin", EncodeStringTable("[GateTypeAbbrev]\nFM=FM\nCOOP=Co\n[Misc]\nHELLO=main\nBYE=bye\n"));
    folder.Put("own.bin", EncodeStringTable("[Triggered Text]\nID007=Seven\nHELLO=own\n"));
    folder.Put("medmssn.bin", EncodeStringTable("[Any]\nHELLO=common\n"));
    GameTexts.main = text_LoadResourceKeep("main.bin");

    game_LoadMissionStrings("other.bms");
    EXPECT_STREQ(text_GetMission("HELLO"), "common");
    game_LoadMissionStrings("own.bms");
    EXPECT_STREQ(text_GetMission("HELLO"), "own");
    EXPECT_STREQ(text_GetMission("BYE"), "bye");
    EXPECT_FALSE(game_ShowTriggeredText(8));
    EXPECT_TRUE(game_ShowTriggeredText(7));
    EXPECT_EQ(ConsoleLines.display[0].text.view(), "Seven");

    EXPECT_STREQ(game_GameTypeName(GameType::kCoopVariant, GameTypeForm::kAbbreviated), "Co");
    EXPECT_STREQ(game_GameTypeName(GameType::kDeathmatchVariant, GameTypeForm::kLong), "");
    EXPECT_STREQ(game_GameTypeName(GameType{77}, GameTypeForm::kAbbreviated), "");
    GameTexts = {};
    msg_ClearAllLines();
}

}  // namespace
