// session/input/joystick.cpp
#include "session/input/joystick.h"

#include <algorithm>

#include "core/math/math.h"
#include "platform/joystick.h"
#include "platform/time.h"
#include "session/input/force_feedback.h"

namespace {

constexpr int32_t kAxisMiddle = 32768;
constexpr int32_t kDeadZone = 2048;
constexpr int32_t kAxisScale = 2182;  // 16.16: what is left beyond the dead zone becomes 1,023

enum HatBit { kUp = 1, kDown = 2, kLeft = 4, kRight = 8 };

struct HatSector {
    uint16_t up_to;
    int bits;
};

constexpr HatSector kHatSectors[] = {
    {2200, kUp},
    {6800, kUp | kRight},
    {11200, kRight},
    {15000, kDown | kRight},
    {20200, kDown},
    {24800, kDown | kLeft},
    {29200, kLeft},
    {33800, kUp | kLeft},
    {kPadHatCentred - 1, kUp},
    {kPadHatCentred, 0},
};

constexpr uint32_t kMsBetweenLooks = 2000;

std::vector<PlPad> g_pads;
uint32_t g_looked_at = 0;

int16_t Deflection(uint16_t raw) {
    const int32_t off_centre = raw - kAxisMiddle;
    return static_cast<int16_t>(
        math_MulFixRound(off_centre - std::clamp(off_centre, -kDeadZone, kDeadZone), kAxisScale));
}

// Without a joystick at hand: a wireless one may have slept, and comes back as a new one.
void LookForAnother() {
    if (pl_Ticks() - g_looked_at < kMsBetweenLooks) return;
    g_looked_at = pl_Ticks();
    if (!pl_PadsHaveChanged()) return;
    joy_Init();
    ff_Init();
    ff_SelectDevice(nullptr);
}

}  // namespace

void joy_Init() {
    JoyState = {};
    g_pads = pl_PadList();
}

void joy_Shutdown() {
    JoyState = {};
    g_pads.clear();
    pl_PadClose();
}

const PlPad* joy_Selected() { return g_pads.empty() ? nullptr : &g_pads[kSelectedPad]; }

void joy_Read() {
    const std::optional<PlPadState> pad = joy_Selected() ? pl_PadRead(kSelectedPad) : std::nullopt;
    JoyState = {.latched = JoyState.latched};
    if (!pad) LookForAnother();
    if (pad) {
        for (int axis = 0; axis < joy_Selected()->axis_count; ++axis)
            JoyState.axes[axis] =
                axis < kJoyAxisAux1 ? Deflection(pad->axes[axis]) : static_cast<int16_t>(pad->axes[axis]);
        for (size_t button = 0; button < pad->buttons.size(); ++button) JoyState.down[button] = pad->buttons[button];
        for (int hat = 0; hat < kPadHats; ++hat) {
            const HatSector& sector = *std::ranges::lower_bound(kHatSectors, pad->hats[hat], {}, &HatSector::up_to);
            JoyState.down |= std::bitset<kJoyButtons>(sector.bits) << (kFirstHatButton - 1 + 4 * hat);
        }
    }
    JoyState.latched &= JoyState.down;
}

bool joy_HasAxis(JoyAxis axis) { return joy_Selected() && axis < joy_Selected()->axis_count; }
