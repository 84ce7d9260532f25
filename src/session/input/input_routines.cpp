// session/input/input_routines.cpp
#include "session/input/input_routines.h"

#include "code/items/itemdef.h"
#include "core/text/strings.h"
#include "vehicles/tank_view.h"
#include "weapons/player/troop_input.h"

namespace {

// In the order of kInputClasses.
constexpr InputRoutines kRoutines[std::size(kInputClasses)] = {
    {[](int32_t, int32_t, int32_t, int32_t, int32_t) { return false; }, [] {}, player_GetViewPoint},
    {player_DoWeaponAction, player_UpdateControls, player_GetViewPoint},
    {player_DoWeaponAction, player_UpdateControls, aiveh_TankGunPoint},
};

}  // namespace

void inputfn_Link(ItemDefS& item, std::string_view name) {
    item.input = kRoutines[0];
    for (size_t row = 0; row < std::size(kInputClasses); ++row) {
        if (str_EqualNoCase(name, kInputClasses[row])) item.input = kRoutines[row];
    }
}
