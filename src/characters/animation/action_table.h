// characters/animation/action_table.h
//
// The names and attributes of all actions, by id. The game asks through characters/animation/actions.h; the table has
// a header because the builder of the sample game writes the same names into its maps.
#pragma once

#include <array>
#include <stdexcept>

#include "characters/animation/actions.h"

namespace action_table {

using enum AnimFlag;

// Actions that follow each other and have the same attributes.
struct ActionRun {
    int32_t first;
    FlagSet<AnimFlag> flags;
    std::string_view names;  // with a blank behind each
};

// clang-format off
inline constexpr ActionRun kRuns[] = {
    {0, {}, "reset "},
    {1, {kLocomotion, kFiresFreely, kUpperBodyFree, kSlowBlend},
     "walk_forward walk_forwardright walk_right walk_backright walk_back walk_backleft walk_left walk_forwardleft "
     "run_2 run_3 "},
    {11, {kLocomotion, kFiresFreely, kUpperBodyFree, kCrouched, kSlowBlend},
     "walk_crouch_forward walk_crouch_forwardright walk_crouch_right walk_crouch_backright walk_crouch_back "
     "walk_crouch_backleft walk_crouch_left walk_crouch_forwardleft "},
    {19, {kLocomotion, kLying, kProne, kSlowBlend},
     "walk_prone_forward walk_prone_forwardright walk_prone_right walk_prone_backright walk_prone_back "
     "walk_prone_backleft walk_prone_left walk_prone_forwardleft "},
    {27, {kFiresFreely, kUpperBodyFree}, "wash_idle "},
    {28, {kLocomotion, kFiresFreely, kUpperBodyFree, kSlowBlend}, "wash_walk wash_run "},
    {30, {kLocomotion, kUpperBodyFree, kSlowBlend}, "jump_start jump_loop "},
    {32, {}, "climb_idle "},
    {33, {kLocomotion, kSlowBlend}, "climb_up climb_down "},
    {35, {kPlaysToEnd}, "climb_top "},
    {36, {kUpperBodyFree}, "swim_idle "},
    {37, {kLocomotion, kSlowBlend}, "swim_forward swim_left swim_right "},
    {40, {kLocomotion, kUpperBodyFree, kSlowBlend}, "swim_back "},
    {41, {kLocomotion, kPlaysToEnd, kHandTurnsItem, kProne}, "roll_left roll_right "},
    {43, {kFiresFreely, kUpperBodyFree}, "idle idle_2 "},
    {45, {kFiresFreely, kUpperBodyFree, kCrouched}, "idle_crouch "},
    {46, {kFiresFreely}, "idle_mortar "},
    {47, {kLocomotion, kFiresFreely}, "parachute "},
    {48, {kLying, kProne}, "idle_prone "},
    {49, {kAims, kUpperBodyFree}, "idle_3 "},
    {50, {kHandTurnsItem}, "knife "},
    {51, {}, "pistol "},
    {52, {kHandTurnsItem}, "grenade "},
    {53, {}, "stinger "},
    {54, {kHandTurnsItem}, "designator "},
    {55, {}, "designator_scoped P90 P90_scoped MP7 MP7_scoped javelin javelin_scoped "},
    {62, {kPlaysToEnd, kAims, kHandTurnsItem}, "knife_attack grenade_attack "},
    {64, {kHandTurnsItem}, "binoculars "},
    {65, {kPlaysToEnd, kHandTurnsItem}, "reload reload2 "},
    {67, {kAims}, "emplaced emplaced_2 emplaced_3 emplaced_4 emplaced_5 emplaced_6 emplaced_7 emplaced_8 emplaced_9 "},
    {76, {kFiresFreely, kUpperBodyFree},
     "sit sit_1 sit_2 sit_3 sit_4 sit_5 sit_6 sit_7 sit_8 sit_9 sit_10 sit_11 sit_12 sit_13 sit_14 sit_15 sit_16 "
     "sit_17 sit_18 sit_19 sit_20 sit_21 sit_22 sit_23 "},
    {100, {kFiresFreely, kUpperBodyFree, kSlowBlend}, "sit_24 "},
    {101, {kFiresFreely, kUpperBodyFree}, "sit_25 sit_26 sit_27 sit_28 sit_29 sit_30 "},
    {107, {kFiresFreely, kUpperBodyFree, kSlowBlend}, "sit_24_stop sit_24_back sit_24_left sit_24_right "},
    {111, {kPlaysToEnd}, "burn burn_2 burn_3 burn_4 "},
    {115, {kEmote}, "emote_1 emote_2 emote_3 emote_4 emote_5 emote_6 emote_7 emote_8 emote_9 emote_10 "},
    {125, {kUpperBodyFree}, "idle_look idle_2_look "},
    {127, {kPlaysToEnd, kAims}, "idle_4 idle_5 idle_6 "},
    {130, {kPlaysToEnd}, "idle_7 idle_8 idle_9 idle_10 idle_11 idle_12 hover "},
    {137, {kLying}, "dragger_idle "},
    {138, {kLocomotion, kLying}, "dragger_walk "},
    {139, {kLying}, "draggee "},
    {140, {}, "guard guard_look "},
    {142, {kPlaysToEnd, kAims}, "guard_attack "},
    {143, {kPlaysToEnd}, "guard_cover guard_leave "},
    {145, {kLocomotion, kFiresFreely, kUpperBodyFree}, "wounded_walk wounded_run "},
    {147, {kLocomotion, kUpperBodyFree}, "stop "},
    {148, {kLocomotion, kFiresFreely, kUpperBodyFree}, "jog_forward run_forward "},
    {150, {}, "hold_rope "},
    {151, {kLocomotion, kPlaysToEnd, kAims}, "post_attack pre_attack "},
    {153, {kPlaysToEnd}, "out_of_ground "},
    {154, {kPlaysToEnd, kAims},
     "swim_attack attack attack_2 attack_3 attack_4 grenade_1r grenade_2r grenade_1l grenade_2l "},
    {163, {kAims, kUpperBodyFree}, "cover_idle "},
    {164, {kLocomotion, kUpperBodyFree}, "cover_run "},
    {165, {kPlaysToEnd, kAims}, "cover_attack cover_attack_2 "},
    {167, {kLocomotion, kFiresFreely, kUpperBodyFree}, "run_attack run_away "},
    {169, {kLocomotion, kPlaysToEnd, kFiresFreely, kHandTurnsItem, kCrouched}, "run2crouch runl2crouch runr2crouch "},
    {172, {kLocomotion, kPlaysToEnd, kFiresFreely, kHandTurnsItem, kProne}, "run2prone "},
    {173, {kLying, kHandTurnsItem},
     "death_fire death_pungi death_drown death_grenade_forward death_grenade_right death_grenade_back "
     "death_grenade_left death_bullet_hip_forward death_bullet_hip_right death_bullet_hip_back death_bullet_hip_left "
     "death_bullet_torso_forward death_bullet_torso_right death_bullet_torso_back death_bullet_torso_left "
     "death_bullet_head_forward death_bullet_head_right death_bullet_head_back death_bullet_head_left "
     "death_bullet_rightshoulder_forward death_bullet_rightshoulder_right death_bullet_rightshoulder_back "
     "death_bullet_rightshoulder_left death_bullet_leftshoulder_forward death_bullet_leftshoulder_right "
     "death_bullet_leftshoulder_back death_bullet_leftshoulder_left death_bullet_rightarm_forward "
     "death_bullet_rightarm_right death_bullet_rightarm_back death_bullet_rightarm_left death_bullet_leftarm_forward "
     "death_bullet_leftarm_right death_bullet_leftarm_back death_bullet_leftarm_left death_bullet_righthand_forward "
     "death_bullet_righthand_right death_bullet_righthand_back death_bullet_righthand_left "
     "death_bullet_lefthand_forward death_bullet_lefthand_right death_bullet_lefthand_back "
     "death_bullet_lefthand_left death_bullet_rightthigh_forward death_bullet_rightthigh_right "
     "death_bullet_rightthigh_back death_bullet_rightthigh_left death_bullet_leftthigh_forward "
     "death_bullet_leftthigh_right death_bullet_leftthigh_back death_bullet_leftthigh_left "
     "death_bullet_rightcalf_forward death_bullet_rightcalf_right death_bullet_rightcalf_back "
     "death_bullet_rightcalf_left death_bullet_leftcalf_forward death_bullet_leftcalf_right "
     "death_bullet_leftcalf_back death_bullet_leftcalf_left death_bullet_rightfoot_forward "
     "death_bullet_rightfoot_right death_bullet_rightfoot_back death_bullet_rightfoot_left "
     "death_bullet_leftfoot_forward death_bullet_leftfoot_right death_bullet_leftfoot_back "
     "death_bullet_leftfoot_left "},
    {240, {},
     "wpn_reset wpn_idle wpn_empty_idle wpn_fire wpn_recoil wpn_reload wpn_empty wpn_switchto wpn_switchfrom "
     "wpn_switchrank wpn_scopeup wpn_scopedown "},
};
// clang-format on

struct ActionTables {
    std::array<std::string_view, kAnimActionCount> names;
    std::array<FlagSet<AnimFlag>, kAnimActionCount> flags;
};

consteval ActionTables SpellOut() {
    ActionTables tables = {};
    int32_t action = 0;
    for (const ActionRun& run : kRuns) {
        if (run.first != action) throw std::logic_error("a run of actions has too many or too few names");
        for (std::string_view rest = run.names; !rest.empty(); rest.remove_prefix(rest.find(' ') + 1)) {
            tables.names[action] = rest.substr(0, rest.find(' '));
            tables.flags[action++] = run.flags;
        }
    }
    return tables;
}

inline constexpr ActionTables kActions = SpellOut();

}  // namespace action_table
