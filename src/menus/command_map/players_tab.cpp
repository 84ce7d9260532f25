// menus/command_map/players_tab.cpp
//
// Who plays: whose words and voice this player wants to have, and whom he votes out. The rules' tab and the chat, which
// all tabs share, are here too.
#include "code/avatars/charattr.h"
#include "code/dcb.h"
#include "hud/hud.h"
#include "hud/instruments/message_lines.h"
#include "hud/overlays/overlay.h"
#include "menus/command_map/tabs.h"
#include "netgame/client_requests.h"
#include "session/chat.h"
#include "session/score/game_summary.h"

namespace {

constexpr const char* kScreen = kCommandMapScreen;
constexpr Argb kGreen = 0xFF00FF00, kBlue = 0xFF00AFFF, kRed = 0xFFFF0000;

enum Column { kName, kClass, kTexts, kVoice, kVote };

DrawnTable g_table("PLAYERLIST");

const char* Mark(bool set) { return set ? "1" : "0"; }

std::string ClassText(const ClientPlayerEntry& entry) {
    if (entry.spectator) return hud_OverlayText("STROVER_SPECTATOR_SUFFIX");
    if (!cmap_IsTeamMate(entry)) return "---";
    constexpr const char* kTexts[] = {"STROVR_MEDIC", "STROVR_SNIPER", "STROVR_GUNNER", "STROVR_RIFLEMAN",
                                      "STROVR_ENGINEER"};
    const int number = entry.soldier->char_class - kClassMedic;
    return hud_OverlayText(number >= 0 && number < std::ssize(kTexts) ? kTexts[number] : "STROVR_UNKNOWN");
}

void Fill() {
    _TableWnd* table = g_table.Find();
    if (!table) return;
    table->DeleteRow(-1);
    const bool watches = cmap_OwnEntry().spectator;
    for (int number = 0; number < std::ssize(client_PlayerList); ++number) {
        const ClientPlayerEntry& entry = client_PlayerList[number];
        if (!entry.in_use || !entry.soldier) continue;
        const int row = table->AddRow("0", number);
        table->SetCellText(row, entry.name.view(), kName);
        table->SetCellText(row, ClassText(entry), kClass);
        table->SetCellText(row, Mark(entry.spectator || !entry.text_ignored), kTexts);
        table->SetCellText(row, Mark(entry.spectator || !entry.voice_ignored), kVoice);
        table->SetCellText(row, Mark(!watches && entry.voted_out), kVote);
        table->SetRowColor(row, entry.team == 1 ? kBlue : entry.team == 2 ? kRed : kGreen);
    }
}

// A second click takes the vote back here alone, on purpose: the host keeps it until it runs out.
void Vote(_TableWnd& table, int voted_row, ClientPlayerEntry& against) {
    const bool votes = !against.voted_out;
    for (ClientPlayerEntry& entry : client_PlayerList) entry.voted_out = false;
    for (int row = 0; row < table.GetRowCount(); ++row) table.SetCellText(row, "0", kVote);
    if (!votes) return;
    against.voted_out = true;
    table.SetCellText(voted_row, "1", kVote);
    net_SendToHost(ClientVoteKick{.player_no = static_cast<uint8_t>(table.GetRowValue(voted_row))});
}

void Press(_TableWnd& table, const CellMsg& cell) {
    ClientPlayerEntry& entry = client_PlayerList[static_cast<uint8_t>(table.GetRowValue(cell.row))];
    // He has gone since, and his number may be somebody else's.
    if (!entry.in_use || table.GetCell(cell.row, kName)->text != entry.name.view()) return Fill();
    const bool himself = &entry == &cmap_OwnEntry();
    if ((cell.column == kTexts || cell.column == kVoice) && !himself && !entry.spectator) {
        bool& ignored = cell.column == kTexts ? entry.text_ignored : entry.voice_ignored;
        ignored = !ignored;
        table.SetCellText(cell.row, Mark(!ignored), cell.column);
    }
    if (cell.column == kVote && !himself && !cmap_OwnEntry().spectator) Vote(table, cell.row, entry);
    // The table has selected the row by itself. A click on a box takes that back, on purpose.
    if (cell.column >= kTexts) table.SelectRow(cell.row, !table.IsRowSelected(cell.row));
}

void OnCell(WndCode code, const WndMsg& message, intptr_t) {
    _TableWnd* table = g_table.Find();
    if (!table) return;
    if (code == kWndDrawCell) return g_table.Draw(static_cast<const CellMsg&>(message));
    if (const CellMsg* cell = g_table.Pressed(code, message)) Press(*table, *cell);
}

void OnTab(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    maptab_Use(nullptr);
    Fill();
}

void OnRulesTab(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) maptab_Use(nullptr);
}

// The chat

void OnChat(WndCode code, const WndMsg&, intptr_t to_all) {
    if (code != kWndActivate) return;
    const std::string text = menu_GetText(kScreen, "CHAT_TEXT");
    menu_SetText(kScreen, "CHAT_TEXT", "");
    to_all ? chat_SendAll(text.c_str()) : key_ChatSend(text.c_str());
}

}  // namespace

void playerstab_Load() {
    menu_Listen(kScreen, {{"PLAYERLIST", kWndCellEvent, OnCell},
                          {"RADIO_TAB_PLAYERS", kWndActivate, OnTab},
                          {"RADIO_TAB_RULES", kWndActivate, OnRulesTab},
                          {"CHAT_MSGS", kWndCustomDraw, menu_DrawChat},
                          {"CHAT_TEAM", kWndActivate, OnChat, 0},
                          {"CHAT_ALL", kWndActivate, OnChat, 1}});
}

void playerstab_Show() {
    Fill();
    menu_Enable(kScreen, "CHAT_TEAM", NetGame.IsTeamGame());
    if (GameSummary.valid) menu_SetText(kScreen, "RULELIST", hud_GameInfoText());
}
