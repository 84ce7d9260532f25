// weapons/rounds/kill_zone_effects.h
//
// What each kind of kill zone does to one object that it has reached. The object has an item.
#pragma once

#include "weapons/impacts.h"

// `distance` is from the centre to the victim's surface.
void rounds_KzBlast(DCB& victim, const ImpactRecord& impact, int32_t distance, int32_t radius);
void rounds_KzKnife(DCB& victim, const ImpactRecord& impact);
void rounds_KzMedic(DCB& patient, const ImpactRecord& impact);

// Who answers for a kill zone: for that of a wreck, a burst barrel or a fallen computer soldier, whoever destroyed it.
// Takes null.
DCB* rounds_KillerBehind(DCB* owner);
