// mission/script/script_messages.h
//
// Commands that every machine must carry out travel as the command's row (16 bits) and its arguments: an object as its
// handle, a text with its zero, anything else as 32 bits. wac_ClientCommand (mission/script/wac.h) is the other end.
#pragma once

class BoundedWriter;
struct WacArguments;
struct WacCommand;

void wac_WriteCommand(BoundedWriter& out, const WacCommand& command, const WacArguments& arguments);

// To every player. Nothing outside a network game.
void wac_SendCommand(const WacCommand& command, const WacArguments& arguments);
