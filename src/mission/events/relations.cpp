// mission/events/relations.cpp
#include "mission/events/relations.h"

#include "code/dcb.h"

namespace {

// Null for a key outside the table.
template <class Table>
uint32_t* ProgressWord(Table& table, uint32_t row, int32_t route, uint32_t point) {
    return row < table.size() && mission_IsWaypointGroup(route) && point < kMaxWaypoints ? &table[row][route] : nullptr;
}

void Mark(uint32_t* word, int32_t point) {
    if (word) *word |= 1u << point;
}

bool IsMarked(const uint32_t* word, int32_t point) { return word && *word >> point & 1; }

void Note(Relation& relation, const DCB& actor, const DCB& target) {
    const int32_t actor_group = mission_GroupRow(actor.mission_group);
    const int32_t target_group = mission_GroupRow(target.mission_group);
    relation.group_group.Set(actor_group, target_group);
    relation.object_group.Set(actor.ssn, target_group);
    relation.object_object.Set(actor.ssn, target.ssn);
    relation.group_object.Set(target.ssn, actor_group);
}

}  // namespace

void event_NoteSpotting(const DCB& actor, const DCB& target) { Note(MissionRelations.spotting, actor, target); }
void event_NoteEngaging(const DCB& actor, const DCB& target) { Note(MissionRelations.engaging, actor, target); }
void event_NoteDamaging(const DCB& actor, const DCB& target) { Note(MissionRelations.damaging, actor, target); }

void event_BitSetWord(int32_t ssn, int32_t route, int32_t point) {
    Mark(ProgressWord(MissionRelations.object_progress, ssn, route, point), point);
}

void event_BitSetWord2(int32_t group, int32_t route, int32_t point) {
    Mark(ProgressWord(MissionRelations.group_progress, mission_GroupRow(group), route, point), point);
}

bool event_ObjectReached(int32_t ssn, int32_t route, int32_t point) {
    return IsMarked(ProgressWord(MissionRelations.object_progress, ssn, route, point), point);
}

bool event_GroupReached(int32_t group, int32_t route, int32_t point) {
    return IsMarked(ProgressWord(MissionRelations.group_progress, group, route, point), point);
}
