// mission/debug/vehicle_page.cpp
#include <algorithm>

#include "ai/ai_record.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "mission/debug/script_pages.h"
#include "mission/debug_page.h"
#include "weapons/local_player.h"

namespace {

// Colours by what can be done with a line; the chosen one is drawn in kDebugWhite instead.
constexpr Argb kTitleColor = 0xFFFFFF80, kReadOnlyColor = 0xFFFFC080, kEditableColor = 0xFF60FF60;

// What is stored for one of the units that "items.def" uses.
constexpr int32_t kDegreePerSecond = 192426, kAccelerationUnit = 4;

// A field of the item's physics that can be changed here. What is shown is the stored value
// divided by `unit`, and an adjustment counts in the same units.
struct Editable {
    const char* name;
    int32_t VehiclePhysics::*value;
    int32_t unit = 1;
};

// The order here is the order on the page, and so the one the cursor moves through.
constexpr Editable kEditables[] = {
    {"top_heavy", &VehiclePhysics::top_heavy},
    {"physics", &VehiclePhysics::physics},
    {"slip_slope", &VehiclePhysics::slip_slope, kOneDegree},
    {"max_slope", &VehiclePhysics::max_slope, kOneDegree},
    {"turn_rate", &VehiclePhysics::turn_rate, kDegreePerSecond},
    {"turn_rate2", &VehiclePhysics::turn_rate2, kDegreePerSecond},
    {"acceleration", &VehiclePhysics::acceleration, kAccelerationUnit},
    {"deceleration", &VehiclePhysics::deceleration, kAccelerationUnit},
    {"slip_speed", &VehiclePhysics::slip_speed, kAccelerationUnit},
    {"player_speed", &VehiclePhysics::player_speed, kKmPerHour},
    {"water_speed", &VehiclePhysics::water_speed, kKmPerHour},
    {"climb_speed", &VehiclePhysics::climb_speed, kKmPerHour},
    {"spring", &VehiclePhysics::spring},
    {"spring_comp", &VehiclePhysics::spring_comp},
    {"shock", &VehiclePhysics::shock},
    {"mass", &VehiclePhysics::mass},
    {"weathervane", &VehiclePhysics::weathervane},
    {"torque", &VehiclePhysics::torque},
    {"turnroll", &VehiclePhysics::turnroll},
    {"speedpitch", &VehiclePhysics::speedpitch},
    {"lean", &VehiclePhysics::lean},
    {"lean_velocity", &VehiclePhysics::lean_velocity},
    {"pitch", &VehiclePhysics::pitch},
    {"pitch_velocity", &VehiclePhysics::pitch_velocity},
    {"bob", &VehiclePhysics::bob},
    {"tire_slip", &VehiclePhysics::tire_slip},
    {"hand_brake", &VehiclePhysics::hand_brake},
    {"flip", &VehiclePhysics::flip},
};

std::string ValueText(const char* name, int32_t value) { return text_Format("  %s: %d", {name, value}); }

}  // namespace

std::vector<DebugLine> debug_VehiclePage() {
    const DCB* vehicle = LocalPlayer.dcb ? LocalPlayer.dcb->controlled : nullptr;
    // Leaving here keeps a pending adjustment, since it is only taken when a value is chosen.
    if (!vehicle || !vehicle->def || !vehicle->ai) return {};

    std::vector<DebugLine> lines;
    // y stays 0 until the visible part has been cut out; only then is a line's row known.
    const auto add = [&](std::string text, Argb color) { lines.push_back({std::move(text), kDebugMargin, 0, color}); };
    add(vehicle->def->name.c_str(), kTitleColor);
    // The speed comes from the way covered since the previous position, without height.
    add(ValueText("Current Speed", math_FlatLength(vehicle->loc.pos - vehicle->prev_loc.pos) / kKmPerHour),
        kReadOnlyColor);
    add(ValueText("Desired Speed", vehicle->ai->want_speed / kKmPerHour), kReadOnlyColor);
    add("", kTitleColor);

    int32_t& cursor = DebugPage.script_cursor;
    // Written back to DebugPage, so the cursor can't run past the ends. Four lines stand above the
    // values and there are 28 of them, which makes the range 4 to 31.
    cursor = std::clamp<int32_t>(cursor, std::ssize(lines), std::ssize(lines) + std::ssize(kEditables) - 1);
    for (const auto& [name, member, unit] : kEditables) {
        int32_t& value = vehicle->def->physics.*member;
        // The size of `lines` is the index that the line about to be added will get.
        const bool chosen = cursor == std::ssize(lines);
        // The exchange clears the adjustment, so it is applied once and not on every redraw. The
        // stored value becomes a multiple of the unit: 10 with unit 4 shows as 2, and one step up
        // stores 12. The change is to the item, so it reaches every object with that `def`.
        if (chosen && DebugPage.adjustment != 0) value = (value / unit + std::exchange(DebugPage.adjustment, 0)) * unit;
        add(ValueText(name, value / unit) + (chosen ? " <" : ""), chosen ? kDebugWhite : kEditableColor);
    }

    // Keeps the cursor's line in view: at 20, seven lines go and it becomes the fourteenth row. Up
    // to 13 nothing is cut.
    lines.erase(lines.begin(), lines.begin() + std::max(cursor - kDebugPageLines / 2, 0));
    lines.resize(std::min<size_t>(lines.size(), kDebugPageLines));
    for (int row = 0; DebugLine & line : lines) line.y = ++row * kDebugLineHeight;
    return lines;
}
