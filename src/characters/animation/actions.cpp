// characters/animation/actions.cpp
#include "characters/animation/actions.h"

#include "characters/animation/action_table.h"
#include "core/text/strings.h"

namespace {

using action_table::kActions;

constexpr size_t kPrefixLength = 5;

}  // namespace

FlagSet<AnimFlag> anim_Flags(int32_t action) { return kActions.flags[anim_ValidAction(action)]; }

std::string_view anim_ActionName(int32_t action) { return kActions.names[anim_ValidAction(action)]; }

int32_t anim_FindActionName(std::string_view name) {
    if (name.size() < kPrefixLength) return -1;
    for (int32_t action = 0; action < kAnimActionCount; ++action) {
        if (str_EqualNoCase(name.substr(kPrefixLength), kActions.names[action])) return action;
    }
    return -1;
}
