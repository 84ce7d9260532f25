// hud/marks/use_prompts.cpp
#include "hud/marks/use_prompts.h"

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "effects/object_effects.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/projection.h"
#include "netgame/client.h"
#include "picture/optics/optics.h"
#include "render/models/gpm_model.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr FixVec3 kLabelRise = {0, 0, 0x3000};
constexpr int32_t kReach = 4 * kFixOne;

bool MayBeUsed(const DCB& object, const DCB& viewer) {
    if (!object.def || !object.graphic || object.flags.Has(DcbFlag::kDead)) return false;
    if (dcb_IsVehicle(object) && seat_HasEnemyRider(object, viewer)) return false;
    const DCB* carrier = object.parent;
    if (!carrier || !carrier->def) return true;
    if (carrier->def->attrib.Has(ItemAttrib::kPlayerControl) && carrier->flags.Has(DcbFlag::kDead)) return false;
    return !(objwpn_IsMountedGun(object) && dcb_IsVehicle(*carrier) && seat_HasEnemyRider(*carrier, viewer));
}

// Null for a point that is no seat.
const char* SeatText(DCB& object, int point) {
    switch (seat_KindOfPoint(object, point)) {
        case SeatKind::kPassenger: return text_GetAlt("Overlays", "STROVER_SIT", "!sit");
        case SeatKind::kController:
        case SeatKind::kDriver: return text_GetAlt("Overlays", "STROVER_CONTROL", "!Control");
        case SeatKind::kGunner: {
            const InvSlot* gun = objwpn_GetMountedSlot(object);
            const char* own = gun && gun->weapon ? gun->weapon->attach_text : "";
            return *own ? own : text_GetAlt("Overlays", "STROVER_USEGUN", "!UseGun");
        }
        default: return nullptr;
    }
}

std::string ArmouryText() {
    if (ClientSession.armoury_delay == 0) return text_GetAlt("Overlays", "STROVER_USEARMORY", "!UseArmory");
    return text_Format(text_GetAlt("Overlays", "STROVER_USEARMORYD", "!ArmoryDelay %d"), {ClientSession.armoury_delay});
}

void DrawPrompt(DCB& object, int point, std::string_view text, const Seat& chosen) {
    const DCB& viewer = *HudContext.object;
    const GpmUserpoint* named = dcb_Userpoint(object.graphic, point);
    if (!named) return;
    const FixVec3 place =
        c4fx_NodeTransform(*object.graphic, *named, dcb_CurrentMatrix(object), object).position + kLabelRise;
    if (hud_Distance(place, viewer.loc.pos) >= kReach) return;
    if (!los_TraceFrom({viewer.loc.pos, &viewer}, {place, object.parent ? object.parent : &object}, 0)) return;
    const ScreenPoint seen = hud_ProjectWorldPoint(place);
    if (!seen.InView()) return;

    const Argb color = chosen.carrier == &object && chosen.point == point ? kHudGreen : hud_HalfBright(kHudGreen);
    const auto [x, y] = seen.pixel;
    const GSize size = font_Measure(GameFonts.bold, text);
    hud_DrawClippedFrame({x - size.width / 2, y - 2, x + size.width / 2 + 5, y + size.height + 1}, color);
    font_DrawCentreOpaque(GameFonts.bold, seen.pixel, color, text);
}

void DrawSeatPrompts(DCB& object, const Seat& chosen) {
    for (int seat = 0; seat < kSeatCount; ++seat) {
        const int point = object.def->seat_points[seat];
        if (point == 0 || object.seat_riders[seat] != kNoHandle) continue;
        if (const char* text = SeatText(object, point)) DrawPrompt(object, point, text, chosen);
    }
}

void DrawArmouryPrompts(DCB& object, const Seat& chosen) {
    if (!object.def->attrib.Has(ItemAttrib::kArmory)) return;
    for (int point = 1; const GpmUserpoint* named = dcb_Userpoint(object.graphic, point); ++point) {
        if (str_PrefixNoCase(named->name, "armory")) DrawPrompt(object, point, ArmouryText(), chosen);
    }
}

}  // namespace

void hud_DrawUsePrompts() {
    DCB& viewer = *HudContext.object;
    const bool in_armoury = viewer.flags.Has(DcbFlag::kInArmoury);
    const std::optional<Seat> chosen =
        seat_ChooseByView(viewer, in_armoury ? SeatSearch::kArmouries : SeatSearch::kSeats);
    if (!chosen) return;

    const bool only_chosen = render_IsOpticView();
    for (DCB* object : std::span(viewer.pair_list, viewer.pair_count)) {
        if (!object || (only_chosen && object != chosen->carrier) || !MayBeUsed(*object, viewer)) continue;
        in_armoury ? DrawArmouryPrompts(*object, *chosen) : DrawSeatPrompts(*object, *chosen);
    }
}
