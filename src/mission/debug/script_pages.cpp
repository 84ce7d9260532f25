// mission/debug/script_pages.cpp
#include "mission/debug/script_pages.h"

#include "audio/channels.h"
#include "audio/music.h"
#include "characters/animation/actions.h"
#include "characters/face.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "mission/debug_page.h"
#include "mission/mission_header.h"
#include "mission/object_tests.h"
#include "mission/placement_rec.h"
#include "mission/script/commands/routines.h"
#include "server/host.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

// Values of x for Page::Beside, measured like kDebugMargin from the same edge.
constexpr int kSecondColumn = 200, kFogColumn = 140;
// How many of each of the three numbered sets, V, G and M, the status page shows.
constexpr int kVariablesShown = 16;
constexpr Argb kNetworkedColor = 0xFFFFE0E0;

using Values = std::initializer_list<TextArgument>;

// Collects a page at its full length, as if it were not scrolled. The page functions needn't care
// how much fits: wac_DebugPage shifts the lines and drops those out of view.
struct Page {
    std::vector<DebugLine> lines;

    // Each line goes one line height below the last: the first gets y 20, the second 40.
    void Add(std::string_view form, Values values = {}) {
        lines.push_back(
            {text_Format(form, values), kDebugMargin, (lines.empty() ? 0 : lines.back().y) + kDebugLineHeight});
    }
    // Puts a second text at the height of the last line, so the next Add still goes just one line
    // down. There must have been an Add before, because the height is taken from the last line.
    void Beside(int x, std::string_view form, Values values) {
        lines.push_back({text_Format(form, values), x, lines.back().y});
    }
};

// Red, green and blue as decimal numbers, without alpha: 0xFFFF8040 gives "(255, 128, 64)".
std::string Channels(Argb color) {
    return text_Format("(%i, %i, %i)", {color >> 16 & 255, color >> 8 & 255, color & 255});
}
// The whole part of a 16.16 number, rounded down: 0x18000, which is 1.5, gives 1.
int32_t Whole(int32_t fixed) { return fixed >> 16; }
int32_t Percent(int32_t share) { return math_MulFixRound(share, 100); }

// With no person, or a face that has no shown state, the name is that of kNormal.
std::string_view FaceName(const DCB* person) {
    const std::optional<FaceState> state = person ? face_ShownState(person->face_id) : std::nullopt;
    return face_StateName(state.value_or(FaceState::kNormal));
}

// The declared kind of a variable decides how its bare integer is written. Seconds and hours share
// one form, a quotient and a two-digit remainder by 60: 125 becomes "2:05".
std::string ValueText(WacKind kind, int32_t value) {
    switch (kind) {
        case WacKind::kDistance: return text_Format("%1.2fm", {math_FixToFloat(value)});
        case WacKind::kSeconds:
        case WacKind::kHour: return text_Format("%i:%02i", {value / 60, value % 60});
        // The value is looked up as an object and that object's own SSN is printed; a value that
        // leads to no object gives "---".
        case WacKind::kSsn: return wac_Object(value) ? text_Format("SSN_%i", {wac_Object(value)->ssn}) : "---";
        case WacKind::kCheat: return value ? "on" : "off";
        default: return std::to_string(value);
    }
}

// The first reason that applies is shown: an error hides a missing audience, and that hides
// stopped AI. The tick count appears only when none of them holds.
std::string ScriptStatus() {
    if (!WacNames.error.empty()) return WacNames.error;
    if (!wac_HasAudience()) return "Script Paused (NO PLAYERS)";
    return Server.stop_ai ? "Script Paused (STOPAI)" : text_Format("Script Loaded OK (%d)", {WacState.ticks});
}

void StatusPage(Page& page) {
    // May be null; the two lines about the player then fall back to action 0 and the normal face.
    const DCB* player = LocalPlayer.dcb;
    page.Add("Mission: %s", {MissionFileName});
    page.Add("%s", {ScriptStatus()});
    page.Add("  Loc: %i", {LocalPlayer.location_id});
    page.Beside(kFogColumn, "  Fog: %im  %s", {Whole(EnvDef.fog_distance.current), Channels(EnvDef.fog.output)});
    page.Add("  Plyr: %s", {anim_ActionName(player ? player->anim_request : 0)});
    page.Beside(kSecondColumn, "  face_%s", {FaceName(player)});

    page.Add("  Vars");
    for (int i = 0; i < kVariablesShown; ++i) page.Add("  V%i: %i", {i, WacState.v[i]});
    page.Add("  Globals");
    for (int i = 0; i < kVariablesShown; ++i) page.Add("  G%i: %i", {i, WacState.g[i]});
    page.Add("  Music");
    for (int i = 0; i < kVariablesShown; ++i) page.Add("  M%i: %i", {i, music_GetVar(i)});

    page.Add("Named Variables");
    // `declared` holds the values in the order of `WacNames.variables`, so `i` must advance once
    // for each name or the values shift to the wrong names.
    for (size_t i = 0; const auto& [name, kind] : WacNames.variables)
        page.Add("  %s: %s", {name, ValueText(kind, WacState.declared[i++])});
    page.Add("System Variables");
    // Here each entry brings a pointer to its value, so no second index is needed.
    for (const auto& [name, kind, cell] : wac_SystemVariables()) page.Add("  %s: %s", {name, ValueText(kind, *cell)});
}

void IfPage(Page& page) {
    page.Add("WAC IF Status");
    // The names, times and fired marks of the IFs are parallel lists under one index.
    for (size_t i = 0; i < WacNames.ifs.size(); ++i) {
        const auto& [name, depth] = WacNames.ifs[i];
        const std::string since = text_Format("%i seconds", {WacState.ticks - WacState.if_time[i]});
        // Nesting shows as two spaces for each level, so an IF at depth 2 is set in by four. The
        // time since it fired is printed only if it has fired at all.
        page.Add("%s%03i[%s] = (%s)",
                 {std::string(2 * depth, ' '), i, name.empty() ? "---" : name, WacState.if_fired[i] ? since : "never"});
    }
}

void GroupsPage(Page& page) {
    page.Add("WAC Groups");
    for (int i = 0; const WacGroup& group : WacGroups)
        page.Add("[%03i] %s (%i)", {i++, group.name, group.members.size()});
}

void CommandsPage(Page& page, std::string_view title, WacSection section) {
    page.Add(title);
    for (const WacCommand& command : wac_Commands()) {
        if (command.section != section) continue;
        page.Add("  %s", {wac_Signature(command)});
        // The colour can be set only after Add, on the line that it has just appended; other
        // commands keep the default white.
        if (command.networked) page.lines.back().color = kNetworkedColor;
    }
}

// The building that the player is in.
std::string_view RoomName() {
    // Reference 0 means no interior. Any other leads to a slot among the statics, whose item gives
    // the name; "---" stands for each step that finds nothing.
    const InteriorRef room = LocalPlayer.dcb ? LocalPlayer.dcb->interior_refs[0] : 0;
    const DCB* building = room ? dcb_Pool(PoolId::kStatics).Slot(collide_BuildingOf(room)) : nullptr;
    return building && building->def ? building->def->name.view() : "---";
}

void EnvironmentPage(Page& page) {
    page.Add("Script & Env Values");
    page.Add("  Env: %s", {BmsHeader.environment.view()});
    page.Beside(kSecondColumn, "  Trn: %s", {BmsHeader.terrain.view()});
    page.Add("  Loc: %i", {LocalPlayer.location_id});
    page.Beside(kSecondColumn, "  Reverb: %i", {snd_GetReverbLevel()});
    page.Add("  Blink: %s", {RoomName()});
    page.Add("  Fogtype: %i", {EnvDef.fog_type});
    page.Beside(kSecondColumn, "  Fogdist: %im", {Whole(EnvDef.fog_distance.current)});
    // Kept in ticks; the division drops a part of a second.
    page.Add("  ColorFade: %i seconds", {WacCells.color_fade / kTicksPerSecond});
    page.Add("  SunFade: %i%%", {Whole(EnvDef.sun_fade.current)});
    page.Beside(kSecondColumn, "  MoonLight: %i", {EnvDef.moon_is_light});

    const std::pair<const char*, Argb> colors[] = {
        {"Fog", EnvDef.fog.output},        {"SkyFog", EnvDef.sky_fog.output},     {"Cloud", EnvDef.cloud.output},
        {"Sun", EnvDef.light.output},      {"Lightning", EnvDef.lightning_color}, {"Sky", EnvDef.sky.output},
        {"Ground", EnvDef.ambient.output}, {"Ceiling", EnvDef.ceiling.output},    {"Floor", EnvDef.floor.output},
        {"OutDoor", EnvDef.lit_color},     {"InDoor", EnvDef.base_color},         {"Gain", EnvDef.gain.output},
        {"Iris", EnvDef.glare.output},
    };
    for (const auto& [name, color] : colors) page.Add("  %s: %s", {name, Channels(color)});

    page.Add("  FOV: %i degrees", {Whole(EnvDef.field_of_view.current)});
    page.Add("  SkyHeight: %im", {Whole(EnvDef.sky_height.current)});
    page.Beside(kSecondColumn, "  SkySpeed: %im", {EnvDef.sky_speed.current >> 10});
    page.Add("  Rain: %i%%", {Percent(EnvDef.weather.current)});
    page.Beside(kSecondColumn, "  Overcast: %i%%", {Percent(EnvDef.overcast.current)});

    // How much the player's collisions have to look at, and how many objects there are in all.
    int32_t objects = 0;
    // Adds up `used` of every pool, the same count that the object lists have in their titles.
    for (const PoolId pool : kAllPools) objects += dcb_Pool(pool).used;
    page.Add("  Complexity: %i", {LocalPlayer.dcb ? LocalPlayer.dcb->pair_count : 0});
    page.Beside(kSecondColumn, "  DCB: %i", {objects});
}

// The nearest person with an AI function within the fog distance, or null. Height is left out of
// the box test, but not out of the limit on the distance itself, which starts at twice the reach.
// That is doubled in 64 bits, as a reach of 16384 m or more in 16.16 would overflow 32.
const PersonDcb* NearestSoldier(const DCB& player) {
    const int32_t reach = EnvDef.fog_distance.current;
    int64_t least = 2 * int64_t{reach};
    const PersonDcb* nearest = nullptr;
    for (const PersonDcb& soldier : dcb_People()) {
        const FixVec3 way = soldier.loc.pos - player.loc.pos;
        // `def` must be tested before its AI function is read. NearestAiPage relies on this too,
        // and uses the soldier's `def` without a test.
        if (&soldier == &player || !soldier.def || soldier.def->ai_function.empty()) continue;
        if (!math_WithinBox({way.x, way.y, 0}, reach) || mission_Distance(soldier, player) >= least) continue;
        // From here on only a smaller distance wins, so the first of two equally near soldiers
        // stays.
        least = mission_Distance(soldier, player);
        nearest = &soldier;
    }
    return nearest;
}

void NearestAiPage(Page& page) {
    page.Add("Nearest AI Info");
    const PersonDcb* soldier = LocalPlayer.dcb ? NearestSoldier(*LocalPlayer.dcb) : nullptr;
    if (!soldier) return;
    // A copy, or a default record for a soldier without one, so that the lines below can read
    // orders without asking each time.
    const PlacementRec orders = soldier->placement_rec ? *soldier->placement_rec : PlacementRec{};
    page.Add("  Def: %s", {soldier->def->name.view()});
    page.Add("  Graphic: %s", {soldier->def->graphicName.view()});
    page.Add("  Adm: %s", {soldier->def->anim_def.view()});
    page.Add("  SSN: %i", {soldier->ssn});
    page.Add("  TargetSSN: %i", {orders.lock_target ? orders.lock_target->ssn : 0});
    page.Add("  Anim: %s", {anim_ActionName(soldier->anim_request)});
    page.Add("  Face: %s", {FaceName(soldier)});

    // Everything here is printed as an integer: flags as 0 or 1, distances in whole metres.
    // Accuracy is the complement of the aiming error, so an error of 30 shows as 70.
    const std::pair<const char*, int32_t> numbers[] = {
        {"EMax", Whole(orders.sight_range)},
        {"AtMax", Whole(orders.fire_range)},
        {"EMin", Whole(orders.close_range)},
        {"Guard", soldier->flags.Has(DcbFlag::kOnGuard)},
        {"Blind", orders.flags.Has(PlacementFlag::kBlind)},
        {"Coward", orders.flags.Has(PlacementFlag::kCoward)},
        {"Flying", soldier->flags.Has(DcbFlag::kHoldsHeight)},
        {"WPList", orders.order},
        {"SubWP", orders.order_key},
        {"Group", soldier->mission_group},
        {"Team", soldier->team},
        {"HitPoints", soldier->hit_points},
        {"AI Mode", soldier->last_mode},
        {"FireTimer", soldier->wait_ticks},
        {"Distance", Whole(mission_Distance(*soldier, *LocalPlayer.dcb))},
        {"Accuracy1s", 100 - orders.aim_error_new},
        {"Accuracy", 100 - orders.aim_error},
        {"Hold", soldier->flags2.Has(DcbFlag2::kHoldsStill)},
    };
    for (const auto& [name, number] : numbers) page.Add("  %s: %i", {name, number});
}

// Starts a new line before every `per_row`-th value and appends the others to it: ten values at
// eight a row make rows of eight and two. Without values only the title is added.
void AddRows(Page& page, std::string_view title, std::span<const int32_t> values, size_t per_row) {
    page.Add(title);
    for (size_t i = 0; i < values.size(); ++i) {
        if (i % per_row == 0) page.Add(" ");
        page.lines.back().text += text_Format(" %03i", {values[i]});
    }
}

void SpeakersPage(Page& page) {
    // Asked for once, so all lines of the page come from the same report.
    const MixerReport mixer = snd_MixerReport();
    page.Add("Speaker Mode: %i", {mixer.speaker_mode});
    page.Add("Quality: %i", {mixer.quality});
    page.Add("VON: %i", {mixer.voices_on});
    AddRows(page, "Speakers", mixer.speakers, 8);
    AddRows(page, "Effects", mixer.effects, 4);
}

// Indexed by page number less kFirstScriptPage, so the order is the numbering: StatusPage is 13,
// SpeakersPage 21. The last page, 22, has no entry because wac_DebugPage answers it before looking
// here. A new page needs its place here and a changed kLastScriptPage.
constexpr void (*kPages[kLastScriptPage - kFirstScriptPage])(Page&) = {
    StatusPage,
    IfPage,
    GroupsPage,
    [](Page& page) { CommandsPage(page, "WAC Triggers", WacSection::kTrigger); },
    [](Page& page) { CommandsPage(page, "WAC Events", WacSection::kAction); },
    [](Page& page) { CommandsPage(page, "WAC Debug Commands", WacSection::kDebug); },
    EnvironmentPage,
    NearestAiPage,
    SpeakersPage,
};

}  // namespace

std::vector<DebugLine> wac_DebugPage() {
    // Must come first: the table has no entry for this page, and to it script_cursor is a chosen
    // line, not a scroll value.
    if (DebugPage.page == kLastScriptPage) return debug_VehiclePage();
    Page page;
    kPages[DebugPage.page - kFirstScriptPage](page);
    // With a scroll value of 3 all lines move up by 60, so the fourth, at 80, comes to stand at
    // 20, the top. Texts side by side share their y and move together.
    for (DebugLine& line : page.lines) line.y -= DebugPage.script_cursor * kDebugLineHeight;
    // Keeps y from 20 to 540, which is the top line and kDebugPageLines below it. The title
    // scrolls away with the rest.
    std::erase_if(page.lines, [](const DebugLine& line) {
        return line.y < kDebugLineHeight || line.y > (kDebugPageLines + 1) * kDebugLineHeight;
    });
    return page.lines;
}
