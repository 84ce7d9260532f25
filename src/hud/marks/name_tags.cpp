// hud/marks/name_tags.cpp
#include "hud/marks/name_tags.h"

#include <algorithm>
#include <vector>

#include "audio/channels.h"
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/text/text.h"
#include "glib/images/image.h"
#include "glib/shapes/shapes.h"
#include "glib/text/font.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/layout.h"
#include "hud/map/map_symbols.h"
#include "hud/projection.h"
#include "mission/script/voice.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "picture/optics/optics.h"
#include "render/models/controllers.h"
#include "render/models/gpm_model.h"
#include "render/view.h"
#include "session/game_record.h"
#include "session/overlays.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

// clang-format off
constexpr const char* kCallSigns[72] = {
    "Alder", "Anvil", "Badger", "Barley", "Beacon", "Bellows", "Birch", "Bittern", "Bracken", "Brine", "Cairn", "Chalk",
    "Cinder", "Clover", "Cobble", "Coot", "Crag", "Curlew", "Dipper", "Drake", "Dunlin", "Eider", "Ember", "Fathom",
    "Fern", "Ferret", "Finch", "Flint", "Furrow", "Gannet", "Gorse", "Grebe", "Harrow", "Hazel", "Heath", "Heron",
    "Ingot", "Jackdaw", "Keel", "Kelp", "Kestrel", "Lapwing", "Larch", "Limpet", "Linnet", "Mallet", "Marl", "Marten",
    "Nettle", "Oakum", "Otter", "Peat", "Petrel", "Pike", "Plover", "Quarry", "Reed", "Rivet", "Rook", "Rowan",
    "Sedge", "Shale", "Skua", "Slate", "Sorrel", "Stoat", "Tallow", "Teal", "Thistle", "Tiller", "Whin", "Wren",
};

constexpr Argb kSquadColors[] = {  // from squad 1
    0xFFA000F0, 0xFFFF9999, 0xFFFFCC99, 0xFFFFFF99, 0xFFCCFF99, 0xFF99FF99, 0xFF99FFCC,
    0xFF99FFFF, 0xFF99CCFF, 0xFF9999FF, 0xFFCC99FF, 0xFFFF99FF, 0xFFFF99CC,
};
// clang-format on

constexpr struct {
    int32_t type_id;
    FlagSymbol symbol;
} kFlagSymbols[] = {
    {kFlagOfTeam1, {kFrameFlag, kMapBlue}},   {kFlagOfTeam2, {kFrameFlag, kMapRed}},
    {kFlagOfNobody, {kFrameFlag, kMapGreen}}, {4098, {kFrameFlagBay, kMapBlue}},
    {4100, {kFrameFlagBay, kMapRed}},         {4102, {kFrameFlagBay, kMapGreen}},
    {4103, {kFrameFlagBay, kMapGreen}},
};

constexpr std::string_view kNameless = "Bot";  // a computer soldier, for who plays with others

constexpr int32_t kAboveHead = kFixOne / 4;
constexpr int32_t kNearest = kFixOne / 2, kNear = 300 * kFixOne, kFarthest = 1500 * kFixOne;
constexpr int32_t kFadeFrom = 40, kFadeLength = 260, kMostFade = 192;  // metres, and alpha
constexpr int kLongestChain = 19;

using TagText = FixedText<63>;

struct Tag {
    const DCB& soldier;
    const ClientPlayerEntry* player;  // null for a computer soldier
    const FontRef& font;
    int32_t size;  // of the font
    GPoint at;     // the middle of its top
    Argb color;
};

TagText NameOf(const DCB& soldier, const ClientPlayerEntry* player) {
    TagText name;
    if (player)
        name = player->clan_tag.empty() ? std::string(player->name.view())
                                        : text_Format("%s <%s>", {player->name.view(), player->clan_tag.view()});
    else if (!soldier.name.empty())
        name = soldier.name.view();
    else if (NetGame.networked)
        name = kNameless;
    else
        name = kCallSigns[(soldier.ssn != 0 ? static_cast<uint32_t>(soldier.ssn) : dcb_GetHandle(&soldier)) %
                          std::size(kCallSigns)];
    return name;
}

// Colours

template <class Change>
Argb EachChannel(Argb color, Change change) {
    Argb changed = color & kOpaque;
    for (const int shift : {0, 8, 16}) changed |= static_cast<Argb>(change(color >> shift & 0xFF)) << shift;
    return changed;
}

// While a medic can still save him he is blue, and he pulses when he has called for one.
Argb FallenColor(const ClientPlayerEntry* player) {
    if (!player || player->revive_seconds == 0) return kHudGrey;
    return hud_TowardsWhite(kHudLightBlue, player->calls_medic ? hud_Pulse() : 0);
}

Argb FriendColor(const DCB& soldier, const ClientPlayerEntry* player) {
    const HealthClass health = hud_ClassifyFraction(hud_HealthFraction(soldier));
    const std::optional<Argb> squad = hud_SquadColor(player ? player->color : 0);
    if (health == HealthClass::kGood && squad) return *squad;
    if (health == HealthClass::kMiddle && squad) return EachChannel(*squad, [](uint32_t c) { return c * 0.7; });
    if (health == HealthClass::kBad && soldier.flags.Has(DcbFlag::kDead)) return FallenColor(player);
    return HudPos.tag_colors[static_cast<size_t>(health)];
}

// Nothing when he has no tag.
std::optional<Argb> TagColor(const DCB& soldier, const ClientPlayerEntry* player) {
    if (Spectator.on)
        return soldier.team == 1 ? HudPos.blue_tag_color : soldier.team == 2 ? HudPos.red_tag_color : kMapGreen;
    return hud_IsFriend(soldier) ? std::optional(FriendColor(soldier, player)) : std::nullopt;
}

Argb WithVoice(Argb color) {
    const uint32_t loudness = (sfx_QuickVoiceLevel() & 0x3FF) << 6;
    return EachChannel(color, [&](uint32_t c) { return std::min((c * 257 / 2 + loudness) >> 8, 255u); });
}

// Drawing

bool IsMedic(const DCB& soldier) { return charattr_HasFlag(soldier.char_class, Ability::kMedic); }

// Only drivers see who wants a ride, and those who want one too.
bool ShowsRideSymbol(const DCB& soldier) {
    const PersonDcb* viewer = AsPerson(HudContext.object);
    const bool drives = HudContext.seat == SeatKind::kController || HudContext.seat == SeatKind::kDriver;
    return (drives || (viewer && viewer->marked)) && hud_WantsRide(soldier);
}

void DrawRideSymbol(const Tag& tag, GPoint centre) {
    hud_DrawSymbolRotated(hud_HalfBright(kHudLightBlue), {centre.x - 0.5f, centre.y - 0.5f}, tag.size * 0.5f, 0,
                          kFrameWantsRide);
}

int SecondsToSaveHim(const Tag& tag) {
    return tag.player && tag.soldier.flags.Has(DcbFlag::kDead) ? tag.player->revive_seconds : 0;
}

void DrawTick(const Tag& tag) {
    auto [x, y] = tag.at;
    hud_DrawClippedLine({{x, y}, {x, y + tag.size}}, tag.color);
    if (ShowsRideSymbol(tag.soldier)) {
        if (IsMedic(tag.soldier)) x -= tag.size / 2;
        DrawRideSymbol(tag, {x, y});
        if (IsMedic(tag.soldier)) x += tag.size;
    }
    if (const int seconds = SecondsToSaveHim(tag))
        font_DrawCentre(tag.font, {x, y - tag.size}, tag.color, std::to_string(seconds));
}

// The names of men who sit in one car are written one above the other.
std::vector<gfx::Rect> g_written;  // in this frame

const gfx::Rect* FindWritten(const gfx::Rect& place) {
    const auto found = std::ranges::find_if(g_written, [&](const gfx::Rect& other) {
        return place.left < other.right && place.right > other.left && place.top < other.bottom &&
               place.bottom > other.top;
    });
    return found != g_written.end() ? &*found : nullptr;
}

void DrawName(Tag tag, std::string_view name) {
    if (!tag.font.font) return;
    const int seconds = SecondsToSaveHim(tag);
    const std::string line = seconds ? text_Format("%s: %d", {name, seconds}) : std::string(name);
    const GTextStyle raw = {.raw = true};
    const int32_t half_width = tag.font.font->MeasureText(line, {tag.font.scale_x, tag.font.scale_y}, &raw).width / 2;
    gfx::Rect place = {tag.at.x - half_width, tag.at.y, tag.at.x + half_width, tag.at.y + tag.size};
    while (const gfx::Rect* other = FindWritten(place)) {
        if (name == kNameless) return;  // or a garrison would be a tower of them
        place.top = other->top - tag.size, place.bottom = other->top;
    }
    g_written.push_back(place);
    tag.at.y = place.top;
    const Argb shadow = hud_WithAlpha(0, tag.color >> 25);  // else nobody reads it before the sky
    font_DrawCentre(tag.font, {tag.at.x + 1, tag.at.y + 1}, shadow, line, kFontNoTags);
    font_DrawCentre(tag.font, tag.at, tag.color, line, kFontNoTags);

    const int32_t half = tag.size / 2;
    int32_t left = place.left;  // of all that is drawn so far
    if (ShowsRideSymbol(tag.soldier)) {
        DrawRideSymbol(tag, {left - half, place.top + half});
        left -= tag.size;
    }
    if (IsMedic(tag.soldier)) {
        const float x = left - tag.size - 0.5f, y = place.top - 0.5f;
        hud_DrawBoxShape({x, y, x + tag.size - half, y + half}, static_cast<uint8_t>(tag.color >> 24));
    }
}

void hud_DrawNameTag(const DCB& soldier, const ClientPlayerEntry* player) {
    if (&soldier == HudContext.object || soldier.flags.Has(DcbFlag::kHidden) || !soldier.def) return;
    std::optional<Argb> color = TagColor(soldier, player);
    if (!color) return;

    const FixVec3 point = soldier.loc.pos + FixVec3{0, 0, soldier.view_offset.z + kAboveHead};
    const int32_t distance = hud_Distance(point, SceneCamera.position);
    const bool is_magnified = render_IsOpticView() && player_GetWeaponZoom();
    if (distance < kNearest || distance > (is_magnified ? 2 * kFarthest : kFarthest)) return;
    const ScreenPoint seen = hud_ProjectWorldPoint(point);
    if (!seen.InView()) return;

    if (&soldier == wac_Speaker()) color = WithVoice(*color);
    const int32_t fade = std::clamp((distance / kFixOne - kFadeFrom) * kMostFade / kFadeLength, 0, kMostFade);
    const FontRef& font = player && Spectator.on && Spectator.target == &soldier ? GameFonts.title : GameFonts.plain;
    const int32_t size = font_CharHeight(font, '0');
    const Tag tag = {
        soldier, player, font, size, {seen.pixel.x, seen.pixel.y - size}, hud_WithAlpha(*color, 255 - fade)};

    const auto mode = static_cast<TagMode>(OverlayState.friendly_tags);
    const TagText name = NameOf(soldier, player);
    // With kNearOnly who is farther away has no tick either, on purpose: it keeps the distance clear.
    if (name.empty() || mode == TagMode::kTickOnly)
        DrawTick(tag);
    else if (mode == TagMode::kFull || (mode == TagMode::kNearOnly && distance < kNear))
        DrawName(tag, name);
}

bool TagsAreAllowed() { return !GameRecord.attributes.Has(GameAttribute::kNoFriendlyTags); }

}  // namespace

void hud_DrawNameTags() {
    if (!TagsAreAllowed() || static_cast<TagMode>(OverlayState.friendly_tags) == TagMode::kOff) return;
    g_written.clear();
    for (const PersonDcb& soldier : dcb_People()) {
        if (!soldier.flags.Has(DcbFlag::kPlayer)) hud_DrawNameTag(soldier, nullptr);
    }
    for (const ClientPlayerEntry& player : client_PlayerList) {
        if (player.in_use && player.soldier) hud_DrawNameTag(*player.soldier, &player);
    }
}

const char* hud_GetNameTag(const DCB& soldier) {
    static TagText tag;
    if (!TagsAreAllowed() || !AsPerson(&soldier)) return nullptr;
    if (!soldier.flags.Has(DcbFlag::kPlayer))
        return soldier.team == HudContext.team ? (tag = NameOf(soldier, nullptr)).c_str() : nullptr;
    for (const ClientPlayerEntry& player : client_PlayerList) {
        if (player.in_use && player.soldier == &soldier) return (tag = NameOf(soldier, &player)).c_str();
    }
    return nullptr;
}

std::optional<Argb> hud_SquadColor(unsigned squad) {
    return squad - 1 < std::size(kSquadColors) ? std::optional(kSquadColors[squad - 1]) : std::nullopt;
}

bool hud_WantsRide(const DCB& soldier) {
    const PersonDcb* person = AsPerson(&soldier);
    if (!person || !person->marked) return false;
    const DCB* carrier = soldier.parent;
    for (int step = 0; carrier && step < kLongestChain; ++step, carrier = carrier->parent) {
        if (dcb_IsVehicle(*carrier)) return false;
    }
    return true;
}

std::optional<FlagSymbol> hud_FlagSymbol(const DCB& object, int team) {
    const bool is_gone = object.flags.Has(DcbFlag::kHidden) && !object.holder;  // what is carried is hidden too
    if (!NetGame.networked || !object.def || is_gone) return std::nullopt;
    // In the games of two sides only, on purpose: who plays for himself looks for the flag.
    if (NetGame.game_type != GameType::kCaptureTheFlag && NetGame.game_type != GameType::kFlagball) return std::nullopt;
    for (const auto& [type_id, symbol] : kFlagSymbols) {
        if (type_id != object.def->type_id) continue;
        const bool enemy_has_it = symbol.frame == kFrameFlag && object.holder && object.holder->team != team;
        if (!enemy_has_it) return symbol;
    }
    return std::nullopt;
}

Argb hud_ObjectTintColour(const DCB& object) {
    constexpr Argb kDim = 0x3F3F3F3F, kBright = 0x7F7F7F7F;
    if (!object.graphic) return kNeutralTint;
    for (const GpmMaterial& material : object.graphic->materials) {
        GpmColorController tint = material.color_controllers[0];
        if (tint.source == kGpmSourceNone) continue;
        const bool brightens = tint.start < tint.end;
        tint.start = brightens ? kDim : kBright;
        tint.end = brightens ? kBright : kDim;
        return modelgpm_GetControllerRGB(tint);
    }
    return kNeutralTint;
}
