// netgame/joining.cpp
#include "netgame/joining.h"

#include <algorithm>

#include "browser/http/machine_id.h"
#include "core/files/expansion.h"
#include "core/text/text.h"
#include "netgame/messages/joining.h"
#include "session/game_text.h"
#include "tarn/udp_link.h"

namespace {

// Builds the request with which a player asks to join, and puts into words why a connection ended.
// net_MakeJoinRequest packs the player's record with a hashed machine id and, in place of each
// password, its proof from net_ProvePassword. net_DescribeEnding sorts an ending by its cause; for
// a refusal or a close by the host, TextOf looks the reason up in kReasons. ErrorText then prefers
// the game's own error texts and falls back on the English words given in the code.
struct ReasonText {
    NetReason reason;
    const char* item;  // of the error texts
    const char* otherwise;
};

// A reason without a row here is shown as a plain refusal by TextOf, even when it ended a running
// game, so a new NetReason needs a row of its own.
constexpr ReasonText kReasons[] = {
    {NetReason::kGameEnded, "CVGAMEENDED", "The host has ended the game"},
    {NetReason::kPunted, "CVPUNTED", "You were removed from the game"},
    {NetReason::kBarred, "CVBARRED", "You are barred from this server"},
    {NetReason::kOtherVersion, "CVVERSION", "The host runs another version of the game"},
    {NetReason::kOtherExpansion, "CVEXPANSION", "The host plays with another expansion"},
    {NetReason::kPassword, "CVBADPW", "Wrong game password"},
    {NetReason::kSidePassword, "CVBADSIDEPW", "Wrong side password"},
    {NetReason::kSpectatorPassword, "CVBADSPECTATORPW", "Wrong spectator password"},
    {NetReason::kNoSpectators, "CVNOSPECTATORS", "There is no room for spectators"},
    {NetReason::kFull, "CVFULL", "The game is full"},
    {NetReason::kLocked, "CVLOCKED", "The host lets nobody in at present"},
    {NetReason::kOtherFiles, "CVFILES", "Your game files are not the host's"},
    {NetReason::kSameMachine, "CVSAMEMACHINE", "Somebody plays there from this machine already"},
};

std::string ErrorText(const char* item, const char* otherwise) {
    const char* text = text_FindItem(GameTexts.errors.get(), item);
    return text ? text : otherwise;
}

// The id itself opens this machine's cookie file, so hosts get a hash of it.
std::string HashedMachineId() {
    // Half of the SHA-256 hash, which makes 32 hex digits.
    constexpr size_t kHashBytes = 16;
    const PlSha256 hash = pl_HashSha256(web_MachineId(pl_SystemVolume()));
    std::string digits;
    // Two digits for each byte, with a leading zero where needed: 10 becomes "0a". This keeps the
    // length fixed and the text unambiguous.
    for (const uint8_t byte : std::span(hash).first(kHashBytes)) digits += text_Format("%02x", {byte});
    return digits;
}

std::string TextOf(NetReason reason, std::string_view hosts_words) {
    const auto row = std::ranges::find(kReasons, reason, &ReasonText::reason);
    const std::string text =
        row == std::end(kReasons) ? ErrorText("CVREFUSED", "The host refuses") : ErrorText(row->item, row->otherwise);
    // The host's words follow a colon, or just a space if the text already ends its sentence: "You
    // were removed from the game" and "too slow" give "You were removed from the game: too slow".
    if (hosts_words.empty()) return text;
    return text + (text.ends_with('.') ? " " : ": ") + std::string(hosts_words);
}

}  // namespace

PlSha256 net_ProvePassword(uint64_t challenge, std::string_view password) {
    // The challenge goes in front as its 8 bytes in memory order, so a proof made for one
    // challenge doesn't fit another. The host has to hash the same bytes in the same order to
    // compare. An empty password still gives a proof, that of the challenge alone.
    std::string bytes(reinterpret_cast<const char*>(&challenge), sizeof challenge);
    bytes += password;
    // Starts behind the challenge, since one of its bytes may happen to equal a quote and must
    // stay as it is. A password a"b is hashed as a'b.
    std::replace(bytes.begin() + sizeof challenge, bytes.end(), '"', '\'');  // as "game.cfg" keeps it
    return pl_HashSha256(AsBytes(bytes));
}

std::vector<uint8_t> net_MakeJoinRequest(const JoinRecord& player, uint64_t challenge) {
    JoinRequest request = {.version = kGameProtocolVersion,
                           .expansion = AsFixedText{sys_ExpansionFolder},
                           .expansion_version = sys_ExpansionFiles().version,
                           .machine_id = AsFixedText{HashedMachineId()},
                           .game_password = net_ProvePassword(challenge, player.game_password),
                           .side_password = net_ProvePassword(challenge, player.side_password),
                           .spectator_password = net_ProvePassword(challenge, player.spectator_password),
                           .name = AsFixedText{player.player_name},
                           .wanted_team = static_cast<int8_t>(player.wanted_team),
                           .spectate = player.spectate,
                           .auto_medic = GameRecord.auto_medic,
                           .online_id = player.online_id};
    // The request sets the number of sides, so the player's record must have at least as many.
    for (size_t side = 0; side < request.sides.size(); ++side) {
        const SideChoice& choice = player.sides[side];
        request.sides[side] = {choice.char_class, choice.avatar, choice.voice};
    }
    const PackedMessage packed(request);
    // Copies the bytes out, because the packed message ends with this function.
    return {packed.Bytes().begin(), packed.Bytes().end()};
}

std::string net_DescribeEnding(const TarnNPConnection& connection) {
    // Empty while the connection still runs, and also when this machine closed it, so an empty
    // text alone doesn't tell the two apart.
    if (!connection.Ending()) return "";
    const auto& [cause, reason] = *connection.Ending();
    // The host's program gives up who was silent for too long, without words; he hears of it when his line is back.
    const bool given_up = cause == TarnCause::kClosedByPeer && NetReason{reason.code} == NetReason::kNone;
    // A close by the host without a reason is treated as a timeout and so ends in the default text
    // about a lost connection.
    switch (given_up ? TarnCause::kTimedOut : cause) {
        // A refusal has its reason in the answer to the join request, not in the ending's code.
        case TarnCause::kRefused: return TextOf(tarn_ReadFields<JoinAnswer>(connection.Link()->Answer()).reason, "");
        case TarnCause::kClosedByPeer: return TextOf(NetReason{reason.code}, reason.text);
        case TarnCause::kClosedHere: return "";
        default: return ErrorText("CVLOST", "The connection to the host was lost");
    }
}
