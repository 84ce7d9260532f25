// mission/script/script_messages.cpp
#include "mission/script/script_messages.h"

#include "code/dcb_pool.h"
#include "core/bounded_writer.h"
#include "mission/script/command_table.h"
#include "mission/script/wac.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"

namespace {

constexpr size_t kLongestText = 250;

// A text that is too long ends at the limit, and what follows it is read as the next fields.
std::string ReadText(ByteReader& in) {
    std::string text;
    for (char c; (c = static_cast<char>(in.U8())) != '\0' && text.size() < kLongestText;) text += c;
    return text;
}

}  // namespace

void wac_WriteCommand(BoundedWriter& out, const WacCommand& command, const WacArguments& arguments) {
    out.U16(static_cast<uint16_t>(wac_RowOf(command)));
    for (size_t i = 0; i < command.argument_count; ++i) {
        if (wac_IsText(command.kinds[i])) {
            out.Append(AsBytes(arguments.text.substr(0, kLongestText)));
            out.U8(0);
        } else if (command.kinds[i] == WacKind::kSsn) {
            out.U16(dcb_GetHandle(wac_Object(arguments.values[i])));
        } else {
            out.I32(arguments.values[i]);
        }
    }
}

void wac_SendCommand(const WacCommand& command, const WacArguments& arguments) {
    if (!NetGame.networked) return;
    std::array<uint8_t, 2 + 4 * (kLongestText + 1)> buffer;
    BoundedWriter out(buffer);
    wac_WriteCommand(out, command, arguments);
    net_SendMessage(kToPlayers, ServerScriptCommand{{.body = out.Written()}});
}

int32_t wac_ClientCommand(ByteSpan message) {
    ByteReader in(message);
    const size_t row = in.U16();
    if (NetGame.is_host || row >= wac_Commands().size() || !wac_Commands()[row].networked) return 0;

    const WacCommand& command = wac_Commands()[row];
    WacArguments arguments;
    std::string text;
    for (size_t i = 0; i < command.argument_count; ++i) {
        if (wac_IsText(command.kinds[i]))
            arguments.text = text = ReadText(in);
        else
            arguments.values[i] = command.kinds[i] == WacKind::kSsn ? in.U16() : in.I32();
    }
    return command.routine(arguments);
}
