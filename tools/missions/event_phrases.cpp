// tools/missions/event_phrases.cpp
//
// "when ... do ...". Every condition and action is a phrase of fixed words and <slots>; the slots give the record's
// parameters from the first on. Of the phrases that fit, the longest is meant.
#include <cmath>
#include <sstream>

#include "code/objects/mission_actions.h"
#include "tools/missions/mission_plan.h"

namespace {

// Turns an event statement into records of the plan: ReadOccasion reads when the event fires,
// ReadActions what it does. Conditions and actions both go through ReadPhrase, which tries a table
// of phrases with Fits, and Fits has ReadSlot turn the words at the slots into numbers. Triggers
// and actions are appended to the plan's shared lists as they are read, and the event keeps where
// its own begin and how many there are. Names are looked up in the plan at that moment, so they
// must be there before the event is read.
constexpr int32_t kLongestDelay = 32767;  // milliseconds
constexpr size_t kParameters = 4;         // triggers have one fewer

// Takes the enumerations of conditions and actions alike and stores plain numbers, so one type
// serves both tables; ReadTriggers and ReadActions cast the kind back.
struct Phrase {
    template <class Kind, class Subkind = uint32_t>
    Phrase(std::string words, Kind kind, Subkind subkind = {}, std::vector<int32_t> preset = {})
        : words(words), kind(static_cast<uint32_t>(kind)), subkind(static_cast<uint32_t>(subkind)), preset(preset) {}

    std::string words;
    uint32_t kind, subkind;       // a category and a condition, or a type and a subtype
    // For values that the wording implies: "show <objective>" has {1}, so objective 3 gives 3, 1,
    // 0, 0, while "hide <objective>" leaves the second at 0.
    std::vector<int32_t> preset;  // the parameters after those of the slots
};

using Subject = SubjectCondition;
using Player = PlayerCondition;
using Category = TriggerCategory;
using Action = ActionType;

const std::pair<std::string, Subject> kAboutGroupOrObject[] = {
    {"dead", Subject::kDead},
    {"alive", Subject::kAlive},
    {"unharmed", Subject::kUnharmed},
    {"lost <number>", Subject::kLostAtLeast},
    {"has <number>", Subject::kHasAtLeast},
    {"alert red", Subject::kOnRedAlert},
    {"alert yellow", Subject::kOnYellowAlert},
    {"in <area>", Subject::kInArea},
    {"reached <route> point <point>", Subject::kReachedPoint},
    {"rides <group>", Subject::kRidesGroup},
    {"spotted <group>", Subject::kSpottedGroup},
    {"engaged <group>", Subject::kEngagedGroup},
    {"damaged <group>", Subject::kDamagedGroup},
    {"spotted <object>", Subject::kSpottedObject},
    {"engaged <object>", Subject::kEngagedObject},
    {"damaged <object>", Subject::kDamagedObject},
};

// The order of the slots is the order of the parameters: "variable 3 >= 5" gives 3, 5, 0, 0 with
// kAtLeast as its subkind. Slots that change places change the record.
std::vector<Phrase> Conditions() {
    std::vector<Phrase> phrases = {
        {"<object> on <object>", Category::kObject, Subject::kIsOn},
        {"<object> near <object> within <number>", Category::kObject, Subject::kIsNear},
        {"<object> has line to <object> within <number>", Category::kObject, Subject::kHasLineTo},
        {"<object> sees <object> within <number>", Category::kObject, Subject::kSees},
        {"<event> fired", Category::kEvent},
        {"variable <number> = <number>", Category::kVariable, Comparison::kEqual},
        {"variable <number> < <number>", Category::kVariable, Comparison::kLess},
        {"variable <number> > <number>", Category::kVariable, Comparison::kGreater},
        {"variable <number> <= <number>", Category::kVariable, Comparison::kAtMost},
        {"variable <number> >= <number>", Category::kVariable, Comparison::kAtLeast},
        {"every other time", Category::kParity},
        {"playing alone", Category::kSession, SessionCondition::kPlayingAlone},
        {"reinforcements under way", Category::kSession, SessionCondition::kParadropRunning},
        {"key <number>", Category::kPlayer, Player::kKeyEvent},
        {"dialog <number> silent", Category::kPlayer, Player::kDialogSilent},
        {"dialog <number> finished", Category::kPlayer, Player::kDialogFinished},
        {"player outside for <rounds>", Category::kPlayer, Player::kOutsideFor},
        {"satchel in <area>", Category::kPlayer, Player::kSatchelInArea},
        {"player seated in <object>", Category::kPlayer, Player::kAttachedTo},
        {"player aboard <object>", Category::kPlayer, Player::kRides},
        {"player drives <object>", Category::kPlayer, Player::kDrives},
        {"player mans <object>", Category::kPlayer, Player::kOnGunOf},
    };
    // Groups go in before objects, so a bare name that both a group and an object have is taken as
    // the group's in these phrases.
    for (const auto& [words, which] : kAboutGroupOrObject)
        phrases.push_back({"<group> " + words, Category::kGroup, which});
    for (const auto& [words, which] : kAboutGroupOrObject)
        phrases.push_back({"<object> " + words, Category::kObject, which});
    return phrases;
}

// The kinds of state change, after "set WHO".
const struct {
    // Joined onto an entry of kWhoseState, whose slot takes the first parameter. That leaves three
    // for the slots and presets here, and "rope out" uses them all.
    std::string words;
    StateKind kind;
    std::vector<int32_t> preset = {};
} kStateChanges[] = {
    {"alert red", kStateAlertRed},
    {"alert yellow", kStateAlertYellow},
    {"alert green", kStateAlertGreen},
    {"guard <switch>", kStateOnGuard},
    {"blind <switch>", kStateBlind},
    {"berserk <switch>", kStateHostileToAll},
    {"coward <switch>", kStateCoward},
    {"flying <switch>", kStateHoldsHeight},
    {"frozen <switch>", kStateFrozen},
    {"accuracy <number>", kStateAccuracy},
    {"fires <number>", kStateFireRange},
    {"closes <number> sight <number>", kStateCloseAndSightRange},
    {"target <object>", kStateTarget},
    {"speed <number>", kStatePatrolSpeed},
    {"combat_speed <number>", kStateCombatSpeed},
    {"landing", kStateAiOrder, {4}},
    {"patrolling", kStateAiOrder, {5}},
    {"rope out", kStateMoveAttachment, {1, 1, 3 * kFixOne}},
    {"rope in", kStateMoveAttachment, {1, -1, 3 * kFixOne}},
    {"on rope of <object>", kStateAttached},
    {"indestructible <switch>", kStateIndestructible},
};

// The space at the end matters: Actions() joins the words of the change directly to it, and Fits
// splits phrases at spaces.
const std::pair<std::string, Action> kWhoseState[] = {
    {"set <group> ", Action::kChangeGroup},
    {"set <object> ", Action::kChangeObject},
    {"set side 1 in <area> ", Action::kChangeSideOneInArea},
    {"set side 2 in <area> ", Action::kChangeSideTwoInArea},
};

std::vector<Phrase> Actions() {
    // Fills the parameter that holds the point in the longer wording with "from <point>".
    constexpr int32_t kNearestPoint = -1;
    std::vector<Phrase> phrases = {
        {"say <text>", Action::kShowText},
        {"play dialog <number>", Action::kPlayDialog},
        {"win", Action::kSideOneWins},
        {"lose", Action::kSideTwoWins},
        {"draw", Action::kNobodyWins},
        {"show <objective>", Action::kShowWinDirective, 0, {1}},
        {"hide <objective>", Action::kShowWinDirective},
        {"show <failure>", Action::kShowLoseDirective, 0, {1}},
        {"hide <failure>", Action::kShowLoseDirective},
        {"achieve <objective>", Action::kWinConditionMet},
        {"fail <failure>", Action::kLoseConditionMet},
        {"send <group> along <route>", Action::kOrderGroup, 0, {kNearestPoint}},
        {"send <object> along <route>", Action::kOrderObject, 0, {kNearestPoint}},
        {"send <group> along <route> from <point>", Action::kOrderGroup},
        {"send <object> along <route> from <point>", Action::kOrderObject},
        {"destroy <group>", Action::kDestroyGroup},
        {"destroy <object>", Action::kDestroyObject},
        {"remove <group>", Action::kRemoveGroup},
        {"remove <object>", Action::kRemoveObject},
        {"move <group> to <marker>", Action::kMoveGroup},
        {"move <object> to <marker>", Action::kMoveObject},
        {"set <group> side <number>", Action::kSetGroupSide},
        {"set <object> side <number>", Action::kSetObjectSide},
        {"put <group> into <group>", Action::kMergeGroup},
        {"put <object> into <group>", Action::kSetObjectGroup},
        {"board <object>", Action::kBoard},
        {"open <group>", Action::kOpenDoors},
        {"close <group>", Action::kCloseDoors},
        {"start effect <marker>", Action::kStartEffect},
        {"lights <number> <switch>", Action::kSwitchLights},
        {"paradrop for <object> at <marker>", Action::kReinforce, Reinforcement::kParadrop},
        {"helicopter for <object> at <marker>", Action::kReinforce, Reinforcement::kInsertion},
        {"rearm <event>", Action::kRearmEvent},
        {"forget progress of <group>", Action::kForgetGroupProgress},
        {"forget progress of <object>", Action::kForgetObjectProgress},
        {"forget keys", Action::kInterface, InterfaceChange::kForgetKeyEvents},
        {"variable <number> = <number>", Action::kChangeVariable, VariableChange::kSet},
        {"variable <number> + <number>", Action::kChangeVariable, VariableChange::kAdd},
        {"variable <number> - <number>", Action::kChangeVariable, VariableChange::kSubtract},
    };
    for (const auto& [who, type] : kWhoseState) {
        // A box takes the record's room for all values but the first.
        const bool in_area = type == Action::kChangeSideOneInArea || type == Action::kChangeSideTwoInArea;
        for (const auto& [words, kind, preset] : kStateChanges) {
            // Each '<' opens one slot, so this is how many parameters the change needs after WHO.
            // "closes <number> sight <number>" needs two and "rope out" three, so neither gets a
            // phrase with an area; "landing" needs one and does.
            const size_t values = std::ranges::count(words, '<') + preset.size();
            if (!in_area || values <= 1) phrases.push_back({who + words, type, kind, preset});
        }
    }
    return phrases;
}

// An attempt to read a phrase at a place of the statement.
struct Match {
    size_t at;
    std::vector<int32_t> values;
};

// A thing is its name, or its kind and then its name or number: "raiders", "group 2".
std::optional<int32_t> ReadThing(const Names& names, const std::vector<Word>& words, size_t& at) {
    const bool with_kind = words[at].Is(names.kind) && at + 1 < words.size();
    // Moves `at` onto the name or number, so that the step in Fits takes it past both words of
    // "group 2".
    const Word& word = words[at += with_kind];
    // A number after the kind is taken without a look-up. It is clamped because casting a double
    // beyond the range of int32_t is undefined.
    if (with_kind && word.AsNumber())
        return static_cast<int32_t>(std::clamp<double>(*word.AsNumber(), INT32_MIN, INT32_MAX));
    const auto found = names.numbers.find(word.text);
    return found == names.numbers.end() ? std::nullopt : std::optional(found->second);
}

// Of the route that was read just before.
int32_t ReadPoint(Statement line, const MissionPlan& plan, const Match& match) {
    // Fixed words add no values, so the last value is the route as long as <route> is the slot
    // just before <point>. A new phrase with <point> has to keep that order.
    const int32_t route = match.values.back();
    line.at = match.at;
    const int32_t point = line.Whole();
    // Only a waypoint group's number serves as an index into the routes; for others the count
    // stays 0 and the check below is skipped. With a count of 3, point 3 is turned down.
    const int32_t count = mission_IsWaypointGroup(route) ? plan.routes[route].count : 0;
    if (count > 0 && point >= count) line.Fail("the route's points are 0 to " + std::to_string(count - 1));
    return point;
}

std::optional<int32_t> ReadSlot(const std::string& slot, const Statement& line, const MissionPlan& plan, Match& match) {
    constexpr double kRoundsInASecond = 15.625;
    const Word& word = line.words[match.at];
    const std::optional<double> number = word.AsNumber();
    if (slot == "text" && word.quoted) return 0;  // it gets its number once this phrase is the one
    if (slot == "switch" && (word.Is("on") || word.Is("off"))) return word.Is("on");
    // The statement gives seconds, fractions allowed: 10 becomes 156.25 and is stored as 156
    // rounds. The limit is on the seconds, which keeps the product well within int32_t.
    if (slot == "rounds" && number && std::abs(*number) < INT16_MAX) return std::lround(*number * kRoundsInASecond);
    // A fraction isn't cut off but makes the phrase unfit, so "lost 2.5" doesn't match "lost
    // <number>".
    if (slot == "number" && number && *number == std::trunc(*number) && std::abs(*number) <= INT32_MAX) return *number;
    if (slot == "point" && number) return ReadPoint(line, plan, match);
    for (const Names* names : {&plan.group_names, &plan.object_names, &plan.marker_names, &plan.route_names,
                               &plan.area_names, &plan.event_names, &plan.objective_names, &plan.failure_names}) {
        if (slot == names->kind) return ReadThing(*names, line.words, match.at);
    }
    // Reached by a word that doesn't suit its slot, but also by a slot that nothing above knows: a
    // misspelt slot in a table gives a phrase that never fits.
    return std::nullopt;
}

// After false, `match.at` is the word that did not fit.
bool Fits(const Phrase& phrase, const Statement& line, const MissionPlan& plan, Match& match) {
    std::istringstream parts(phrase.words);
    for (std::string part; parts >> part; ++match.at) {
        if (match.at == line.words.size()) return false;
        // Parts of one or two characters are fixed words, which keeps the signs "<" and "<=" from
        // being taken for slots.
        if (part.size() <= 2 || part.front() != '<') {
            if (!line.words[match.at].Is(part)) return false;
            continue;
        }
        const std::optional<int32_t> value = ReadSlot(part.substr(1, part.size() - 2), line, plan, match);
        if (!value) return false;
        match.values.push_back(*value);
    }
    return true;
}

struct Meaning {
    uint32_t kind, subkind;
    std::vector<int32_t> params;  // kParameters or more
};

// For whatever has no phrase: the numbers of the record.
Meaning ReadNumbers(Statement& line) {
    // Values in braces are evaluated from left to right, so the kind is read before the subkind.
    // "trigger 3 1 7" gives kind 3, subkind 1 and, once padded, 7, 0, 0, 0.
    Meaning meaning = {static_cast<uint32_t>(line.Whole(0)), static_cast<uint32_t>(line.Whole(0))};
    while (line.AtNumber()) meaning.params.push_back(line.Whole());
    meaning.params.resize(kParameters);
    return meaning;
}

// Tries the whole table from one place, because the first phrase that fits may be too short: "send
// raiders along road from 2" also fits the wording without "from". A phrase needn't reach the
// statement's end; words such as "and" or "do" are left to the caller.
Meaning ReadPhrase(const std::vector<Phrase>& phrases, const std::string& what, Statement& line, MissionPlan& plan) {
    if (line.Accept(what)) return ReadNumbers(line);
    const Phrase* best = nullptr;
    // Only a strictly longer match replaces this, so of two equally long phrases the earlier in
    // the table wins.
    Match longest = {line.at};
    // The farthest place where a phrase gave up, so that an error points to where the closest
    // wording broke off.
    size_t stuck_at = line.at;
    for (const Phrase& phrase : phrases) {
        Match match = {line.at};
        if (!Fits(phrase, line, plan, match))
            stuck_at = std::max(stuck_at, match.at);
        else if (match.at > longest.at)
            best = &phrase, longest = match;
    }
    line.at = best ? longest.at : stuck_at;
    if (!best) {
        line.Next("more of the " + what);
        line.Fail("no " + what + " goes on like this; is it a name that the mission does not give?");
    }
    // The text is added only now that the phrase is chosen, so phrases merely tried add nothing to
    // the plan. The cursor goes back one word because Fits has already passed the quoted text, and
    // the new number replaces the 0 from ReadSlot.
    if (best->words.ends_with("<text>")) {
        --line.at;
        longest.values.back() = plan.AddText("Triggered Text", "ID", line.Text());
    }
    // Presets go in before the padding, or they would land behind the zeros.
    longest.values.insert(longest.values.end(), best->preset.begin(), best->preset.end());
    longest.values.resize(kParameters);
    return {best->kind, best->subkind, longest.values};
}

void ReadTriggers(Statement& line, MissionPlan& plan) {
    static const std::vector<Phrase> kConditions = Conditions();
    for (bool more = !line.Accept("always"); more;) {
        const bool inverted = line.Accept("not");
        const auto [category, condition, params] = ReadPhrase(kConditions, "trigger", line, plan);
        MissionTrigger trigger = {{}, Category{category}, condition, params[0], params[1], params[2]};
        trigger.flags.SetIf(inverted, TriggerFlag::kNot);
        // The joining word is kept on the trigger before it. "and" sets no flag, and without a
        // joining word the list ends.
        if (line.Accept("or"))
            trigger.flags.Set(TriggerFlag::kOr);
        else if (line.Accept("xor"))
            trigger.flags.Set(TriggerFlag::kXor);
        else
            more = line.Accept("and");
        plan.triggers.push_back(trigger);
    }
}

void ReadActions(Statement& line, MissionPlan& plan) {
    static const std::vector<Phrase> kActions = Actions();
    do {
        const auto [type, subtype, params] = ReadPhrase(kActions, "action", line, plan);
        plan.actions.push_back({0, Action{type}, subtype, params[0], params[1], params[2], params[3]});
    } while (!line.Done());
}

uint16_t ReadDelay(Statement& line) {
    const double milliseconds = line.Number() * 1000;
    // Checked before the cast to 16 bits, which would cut off a larger value. 1.5 seconds gives
    // 1500, and 32.767 is the longest that passes.
    if (milliseconds < 0 || milliseconds > kLongestDelay) line.Fail("an event waits from 0 to 32 seconds");
    return static_cast<uint16_t>(std::lround(milliseconds));
}

void ReadOccasion(Statement& line, MissionPlan& plan, MissionEvent& event) {
    if (line.Accept("at")) {
        // Events at the start or on leaving return early, with no triggers, so "after" and "again"
        // aren't read for them.
        if (line.Accept("leave")) return event.flags.Set(EventFlag::kAtLeave);
        line.Expect("start");
        return event.flags.Set(EventFlag::kAtStart);
    }
    line.Expect("when");
    ReadTriggers(line, plan);
    // The order is fixed: "after 2 again 5" gives 2000 milliseconds before the actions and 5000
    // for the rearming.
    if (line.Accept("after")) event.action_delay = ReadDelay(line);
    if (!line.Accept("again")) return;
    event.flags.Set(EventFlag::kRearm);
    event.rearm_delay = ReadDelay(line);
}

}  // namespace

void ReadEvent(Statement& line, MissionPlan& plan) {
    line.at = line.words[0].Is("event") ? 2 : 0;  // past its name, or back to "when" or "at"
    // The lists' present sizes are where this event's first trigger and action will go, so they
    // have to be taken before anything is read.
    MissionEvent event = {{}, static_cast<uint32_t>(plan.triggers.size()), static_cast<uint32_t>(plan.actions.size())};
    ReadOccasion(line, plan, event);
    line.Expect("do");
    ReadActions(line, plan);

    // The growth of each list is this event's share, since its records lie in one run from the
    // first.
    const size_t triggers = plan.triggers.size() - event.first_trigger,
                 actions = plan.actions.size() - event.first_action;
    if (triggers > UINT8_MAX || actions > INT8_MAX) line.Fail("an event has at most 255 triggers and 127 actions");
    event.trigger_count = triggers;
    event.action_count = actions;
    plan.events.push_back(event);
}
