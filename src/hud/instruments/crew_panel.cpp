// hud/instruments/crew_panel.cpp
//
// The vehicle from above: a box for each rider in the colour of his health, and on each free place its key.
#include <algorithm>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "core/text/text.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/instruments/instruments.h"
#include "hud/layout.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr int32_t kBoxSize = 11;
constexpr int kNoKey = 0, kDriverKey = 1, kFirstGunKey = 2;

struct Panel {
    DCB& vehicle;
    const VehicleHudLayout& layout;
    GPoint corner;
    SeatPlaces places;
};

void WriteInBox(GPoint box, std::string_view text) {
    GPoint at = hud_ScaleXY({box.x + kBoxSize / 2, box.y + kBoxSize / 2});
    at.y += 1 - font_Measure(GameFonts.bold, text).height / 2;
    font_DrawCentreOpaque(GameFonts.bold, at, kHudWhite, text);
}

void DrawPlace(const Panel& panel, VehicleHudLayout::Spot spot, DcbHandle rider_handle, int key) {
    const GPoint box = {panel.corner.x + spot.x, panel.corner.y + spot.y};
    const DCB* rider = dcb_FromHandle(rider_handle);
    if (!rider && key != kNoKey) WriteInBox(box, text_Format("%1d", {key % 10}));
    if (!rider || !rider->def) return;
    hud_FillRectScaled({box.x, box.y, box.x + kBoxSize, box.y + kBoxSize}, hud_HealthColor(*rider));
    if (rider == HudContext.object) WriteInBox(box, "X");
}

void DrawSeats(const Panel& panel) {
    for (int seat = 0; seat < kPassengerSeats; ++seat) {
        int key = kNoKey;
        for (int i = 0; i < panel.places.count; ++i) {
            if (panel.places.places[i].entry == seat) key = i + 1;
        }
        DrawPlace(panel, panel.layout.seats[seat], panel.vehicle.seat_riders[seat], key);
    }
}

void DrawGuns(const Panel& panel) {
    const auto listed = std::span(panel.places.places).first(panel.places.count);
    const auto guns_with_keys = std::ranges::count(listed, kGunSeat, &SeatPlaces::Place::entry);
    const auto& mounts = panel.vehicle.def->attached_weapons;
    for (VehicleDcb& gun : dcb_Vehicles()) {
        if (gun.parent != &panel.vehicle || gun.flags.Has(DcbFlag::kHidden) || !objwpn_IsMountedGun(gun)) continue;
        const int point = objwpn_MountSlot(gun);
        for (int i = 0; i < std::ssize(mounts); ++i) {
            if (mounts[i].name.empty() || mounts[i].point != point) continue;
            DrawPlace(panel, panel.layout.emplacements[i], gun.seat_riders[kGunSeat],
                      i < guns_with_keys ? kFirstGunKey + i : kNoKey);
        }
    }
}

}  // namespace

void hud_DrawCrewPanel() {
    DCB& vehicle = *HudContext.vehicle;
    const VehicleHud& hud = vehicle.def->hud;
    if (!hud.interface.material) return;

    const GPoint stance = HudPos.stances[static_cast<size_t>(HudContext.stance)].at;
    const Panel panel = {vehicle,
                         hud.layout,
                         {stance.x + HudPos.crew_offset.x, stance.y + HudPos.crew_offset.y},
                         seat_GunSeatList(vehicle)};
    hud_DrawSprite(hud.interface, hud_HealthColor(vehicle), panel.corner);
    DrawSeats(panel);
    DrawGuns(panel);
    DrawPlace(panel, hud.layout.driver, vehicle.seat_riders[kControlSeat], kDriverKey);
}
