// mission/script/command_table.cpp
#include "mission/script/command_table.h"

#include <algorithm>

#include "core/text/strings.h"
#include "mission/script/commands/routines.h"

namespace {

using enum WacKind;
using enum WacSection;

constexpr bool kNetworked = true;

// clang-format off
constexpr WacCommand kRows[] = {
    {"elapse", kTrigger, {kSeconds}},
    {"never", kTrigger},
    {"previous", kTrigger},
    {"chain", kTrigger, {kSeconds}},
    {"past", kTrigger, {kSeconds}},
    {"before", kTrigger, {kSeconds}},
    {"ontick", kTrigger, {kSeconds}},
    {"groupdead", kTrigger, {kNumber}},
    {"groupalive", kTrigger, {kNumber}},
    {"dooropen", kTrigger, {kNumber}},
    {"SSNcritical", kTrigger, {kSsn}},
    {"SSNexists", kTrigger, {kSsn}},
    {"SSNdead", kTrigger, {kSsn}},
    {"SSNalive", kTrigger, {kSsn}},
    {"SSNwounded", kTrigger, {kSsn}},
    {"SSNride", kTrigger, {kSsn}},
    {"SSNonSSN", kTrigger, {kSsn, kSsn}},
    {"SSNnearSSN", kTrigger, {kSsn, kSsn, kDistance}},
    {"SSNlosSSN", kTrigger, {kSsn, kSsn, kDistance}},
    {"SSNseesSSN", kTrigger, {kSsn, kSsn, kDistance}},
    {"SSNarea", kTrigger, {kSsn, kArea}},
    {"SSNarea3D", kTrigger, {kSsn, kArea}},
    {"SSNloc", kTrigger, {kSsn, kNumber}},
    {"SSNLeadSSN2SSN", kTrigger, {kSsn, kSsn, kSsn, kDistance}},
    {"reset", kAction, {kIfName}},
    {"Gkill", kAction, {kGroup}},
    {"Gremove", kAction, {kGroup}},
    {"Gsetaccuracy", kAction, {kNumber, kNumber, kNumber}},
    {"GtoWP", kAction, {kNumber, kWpList}},
    {"kill", kAction, {kNumber}},
    {"remove", kAction, {kNumber}},
    {"teleport", kAction, {kNumber, kTarget}},
    {"GroupMin", kAction, {kNumber, kDistance}},
    {"GroupMax", kAction, {kNumber, kDistance}},
    {"GroupAtt", kAction, {kNumber, kDistance}},
    {"GroupSpawn", kAction, {kNumber, kNumber}},
    {"GroupHP", kAction, {kNumber, kNumber}},
    {"opendoors", kAction, {kNumber}},
    {"closedoors", kAction, {kNumber}},
    {"text", kAction, {kText}, kNetworked},
    {"wave", kAction, {kFilename}, kNetworked},
    {"hideSSN", kAction, {kSsn}, kNetworked},
    {"unhideSSN", kAction, {kSsn}, kNetworked},
    {"disableSSN", kAction, {kSsn}, kNetworked},
    {"enableSSN", kAction, {kSsn}, kNetworked},
    {"holdSSN", kAction, {kSsn}, kNetworked},
    {"unholdSSN", kAction, {kSsn}, kNetworked},
    {"setaccuracy", kAction, {kSsn, kNumber, kNumber}},
    {"SSNtoWP", kAction, {kSsn, kWpList}},
    {"killSSN", kAction, {kSsn}},
    {"removeSSN", kAction, {kSsn}},
    {"teleSSN", kAction, {kSsn, kTarget}, kNetworked},
    {"SSNwave", kAction, {kSsn, kFilename, kDistance}, kNetworked},
    {"SSNradio", kAction, {kSsn, kFilename}, kNetworked},
    {"SS2SSN", kAction, {kSoundSet, kSsn}, kNetworked},
    {"SSNanim", kAction, {kSsn, kAnim}},
    {"SSNMin", kAction, {kSsn, kDistance}},
    {"SSNMax", kAction, {kSsn, kDistance}},
    {"SSNAtt", kAction, {kSsn, kDistance}},
    {"SSNSpawn", kAction, {kSsn, kNumber}},
    {"SSNHP", kAction, {kSsn, kNumber}},
    {"SSNADDHP", kAction, {kSsn, kNumber}},
    {"ssn2ssn", kAction, {kSsn, kSsn}},
    {"ssnrelease", kAction, {kSsn}},
    {"ssnface", kAction, {kSsn, kFace}},
    {"ssnturn", kAction, {kSsn, kHeading}},
    {"ssnguard", kAction, {kSsn, kNumber}},
    {"ssnname", kAction, {kSsn, kTextToken}},
    {"ssnpspd", kAction, {kSsn, kNumber}},
    {"ssncspd", kAction, {kSsn, kNumber}},
    {"ssnuse", kAction, {kSsn}},
    {"set", kAction, {kVariable, kValue}},
    {"add", kAction, {kVariable, kValue}},
    {"sub", kAction, {kVariable, kValue}},
    {"inc", kAction, {kVariable}},
    {"dec", kAction, {kVariable}},
    {"store", kAction, {kVariable}},
    {"load", kAction, {kValue}},
    {"TOD", kAction, {kHour}},
    {"targetfx", kAction, {kTarget}, kNetworked},
    {"ammo2tgt", kAction, {kAmmo, kTarget}},
    {"fx2tgt", kAction, {kFx, kTarget}, kNetworked},
    {"ammoarea", kAction, {kAmmo, kArea}},
    {"sound2tgt", kAction, {kSoundSet, kTarget}, kNetworked},
    {"flash", kAction, {}, kNetworked},
    {"farflash", kAction, {}, kNetworked},
    {"quake", kAction, {kNumber}, kNetworked},
    {"win", kAction, {kNumber}},
    {"lose", kAction, {kNumber}},
    {"music", kAction, {kNumber}, kNetworked},
    {"skyspeed", kAction, {kNumber}},
    {"skyheight", kAction, {kNumber}},
    {"fogtype", kAction, {kNumber}},
    {"fogdist", kAction, {kDistance}},
    {"movefog", kAction, {kDistance, kSeconds}},
    {"rain", kAction, {kNumber, kSeconds}},
    {"snow", kAction, {kNumber, kSeconds}},
    {"overcast", kAction, {kNumber, kSeconds}},
    {"Help", kAction},
    {"text#", kAction, {kText, kNumber}, kNetworked},
    {"consol", kAction, {kText}, kNetworked},
    {"consol#", kAction, {kText, kNumber}, kNetworked},
    {"sound", kDebug, {kSoundSet, kDistance, kHeading}, kNetworked},
    {"forceanim", kDebug, {kAnim}},
    {"tele", kDebug, {kSsn}},
    {"fall", kDebug},
    {"fov", kDebug, {kNumber}},
    {"squadevent", kDebug, {kNumber}},
    {"random", kDebug, {kNumber}},
    {"outside", kDebug},
    {"location", kDebug, {kNumber}},
    {"area", kDebug, {kArea}},
    {"area3D", kDebug, {kArea}},
    {"waveready", kDebug},
    {"weaponfired", kDebug, {kNumber}},
    {"event", kDebug, {kNumber}},
    {"meride", kDebug, {kSsn}},
    {"meattached", kDebug, {kSsn}},
    {"medrive", kDebug, {kSsn}},
    {"meongun", kDebug, {kSsn}},
    {"ammorain", kDebug, {kAmmo}},
    {"fxrain", kDebug, {kFx}},
    {"lightning", kDebug, {kRed, kGreen, kBlue}},
    {"face", kDebug, {kFace}, kNetworked},
    {"anim", kDebug, {kAnim}},
    {"sunfade", kDebug, {kNumber, kSeconds}},
    {"gain", kDebug, {kRed, kGreen, kBlue}},
    {"squadclear", kDebug},
    {"blockfire", kDebug, {kNumber, kNumber}},
    {"colorfade", kDebug, {kNumber}},
    {"sun", kDebug, {kRed, kGreen, kBlue}},
    {"sky", kDebug, {kRed, kGreen, kBlue}},
    {"ground", kDebug, {kRed, kGreen, kBlue}},
    {"floor", kDebug, {kRed, kGreen, kBlue}},
    {"ceiling", kDebug, {kRed, kGreen, kBlue}},
    {"cloud", kDebug, {kRed, kGreen, kBlue}},
    {"fogcolor", kDebug, {kRed, kGreen, kBlue}},
    {"fog", kDebug, {kRed, kGreen, kBlue}},
    {"skyfogcolor", kDebug, {kRed, kGreen, kBlue}},
    {"skyfog", kDebug, {kRed, kGreen, kBlue}},
    {"crash", kDebug, {kRed, kGreen, kBlue, kGreen}},
    {"eq", kDebug, {kNumber, kNumber}},
    {"ne", kDebug, {kNumber, kNumber}},
    {"lt", kDebug, {kNumber, kNumber}},
    {"gt", kDebug, {kNumber, kNumber}},
    {"le", kDebug, {kNumber, kNumber}},
    {"ge", kDebug, {kNumber, kNumber}},
    {"true", kDebug, {kNumber}},
    {"false", kDebug, {kNumber}},
};
// clang-format on

using Table = std::array<WacCommand, std::size(kRows)>;

Table WithRoutines() {
    Table table = std::to_array(kRows);
    for (WacCommand& row : table) row.argument_count = std::ranges::find(row.kinds, kNull) - row.kinds.begin();
    for (const auto routines : {wac_TestRoutines(), wac_ObjectRoutines(), wac_WorldRoutines(), wac_WeatherRoutines()}) {
        for (const WacNamedRoutine& named : routines)
            std::ranges::find(table, named.name, &WacCommand::name)->routine = named.routine;
    }
    return table;
}

}  // namespace

std::span<const WacCommand> wac_Commands() {
    static const Table kTable = WithRoutines();
    return kTable;
}

const WacCommand* wac_FindCommand(std::string_view name) {
    for (const WacCommand& command : wac_Commands()) {
        if (str_EqualNoCase(command.name, name)) return &command;
    }
    return nullptr;
}

std::string wac_KindList(const WacCommand& command, std::string_view separator) {
    std::string list;
    for (const WacKind kind : command.Arguments())
        list.append(list.empty() ? "" : separator).append(wac_KindName(kind));
    return list;
}

std::string wac_Signature(const WacCommand& command) {
    return std::string(command.name) + " (" + wac_KindList(command, ", ") + ")";
}
