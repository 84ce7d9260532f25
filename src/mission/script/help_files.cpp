// mission/script/help_files.cpp
#include "mission/script/help_files.h"

#include "core/text/text.h"
#include "mission/script/command_table.h"
#include "platform/files.h"
#include "session/messages.h"

namespace {

constexpr std::string_view kHelpForm = R"(// WAC Quick Reference Help File

// WAC Flow Control (basic statements)
//  IF triggers THEN actions END
//  IF [ifname] triggers THEN actions END (optional named if)
//  IF triggers THEN actions ELSE actions END
//  IF triggers THEN actions ELSEIF triggers THEN actions END
//  PLOOP actions(player) END
//  GLOOP group actions(item) END
//  DOSEQ actions NEXT actions [NEXT actions..] END
//  DORND actions NEXT actions [NEXT actions..] END
//  IF triggers ENTER actions END (triggers on first true)
//  IF triggers LEAVE actions END (triggers after last true)

// WAC Compiler Commands
//  VAR variablename (declares a number variable, shows up on debug screen)
//  CHEAT cheatname (declares a server cheat variable, shows up on debug screen)
//  RUN filename (this includes the text from a file, good from command line)

// WAC Logic and Math (tests for inside IF statement)
//  Arithmatics ()+-*/%%^
//  Booleans AND OR NOT < > <= >= == !=
//  Example: IF V1<12 THEN
//  Example: IF V1<12 AND V2<12 THEN
//  Note: this compiles to IF (V1<12) AND (V2<12) THEN

// WAC Assignment Var = Value
//  Example: V1 = 12
//  Example: V2 = V2+V3*4
//  Note: This compiles to V2+(V3*4)

// WAC Triggers (Things to do after IF statement)

%s
// WAC Actions (Things to do after THEN/ENTER/LEAVE statement)

%s
// WAC Debug Commands (This also contains old stuff)

%s)";

constexpr std::string_view kEventsForm = R"(<!-- TYPE id's must be unique for type level blocks -->
<!-- id's must be unique for condition/action level blocks -->
<EVENTS_RSRC>
 <CONDITION_TYPE id="0">
 <NAME>Triggers</NAME>
%s </CONDITION_TYPE>
 <ACTION_TYPE id="0">
 <NAME>Events</NAME>
%s </ACTION_TYPE>
 <ACTION_TYPE id="1">
 <NAME>Debug</NAME>
%s </ACTION_TYPE>
</EVENTS_RSRC>
)";

// Editors store it in their projects: it is made of the name's first six and last two letters, and its length.
int32_t IdOf(std::string_view name) {
    const auto letter = [name](size_t i) { return i < name.size() ? name[i] & 31 : 0; };
    const size_t last = name.size() - 1;
    int32_t id = 0;
    for (size_t i = 6; i-- > 0;) id = id << 4 ^ letter(i);
    return id << 6 ^ letter(last) ^ letter(last - 1) << 1 ^ static_cast<int32_t>(last & 7) << 3;
}

std::string HelpEntry(const WacCommand& command) { return "//   " + wac_Signature(command) + "\n"; }

std::string EventEntry(const WacCommand& command) {
    const char* tag = command.section == WacSection::kTrigger ? "CONDITION" : "ACTION";
    std::string format(command.name);
    for (int i = 1; i <= command.argument_count; ++i) format += (i == 1 ? " %" : ", %") + std::to_string(i);
    return text_Format("  <%s id=\"%d\"><NAME>%s</NAME><FORMAT>%s</FORMAT><WAC>%s(%s)</WAC></%s>\n",
                       {tag, IdOf(command.name), command.name, format, command.name, wac_KindList(command, ","), tag});
}

bool Write(std::string_view file, std::string_view form, std::string (*entry)(const WacCommand&),
           std::string_view done) {
    std::array<std::string, 3> sections;
    for (const WacCommand& command : wac_Commands()) sections[static_cast<size_t>(command.section)] += entry(command);
    if (!pl_WriteTextFile(file, text_Format(form, {sections[0], sections[1], sections[2]}))) return false;
    msg_AddConsoleLine(done);
    return true;
}

}  // namespace

bool wac_WriteHelp() {
    return Write("help.wac", kHelpForm, HelpEntry, "Current Help.wac file saved") && wac_WriteEvents();
}

bool wac_WriteEvents() { return Write("events.xml", kEventsForm, EventEntry, "Current events.xml file saved"); }
