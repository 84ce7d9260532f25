// netgame/capture_progress.cpp
#include "netgame/capture_progress.h"

#include <algorithm>
#include <utility>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "session/team_spawn.h"
#include "weapons/local_player.h"

namespace {

void Advance(ProgressBar& bar) {
    if (bar.active) bar.value = std::clamp(bar.value + bar.rate, 0, std::max(bar.total, 0));
}

bool IsWithin(const ProgressEntry& entry, FixVec3 pos) {
    const int64_t reach = int64_t{entry.object->zone_radius} * kFixOne + entry.object->bound_radius;
    return math_FlatLength(entry.object->loc.pos - pos) <= reach;
}

}  // namespace

ProgressEntry* obj_FindProgressEntry(const DCB& object) {
    const auto found = std::ranges::find(CaptureProgress, &object, &ProgressEntry::object);
    return found != CaptureProgress.end() ? &*found : nullptr;
}

void obj_ForgetProgress(const DCB& object) {
    if (ProgressEntry* entry = obj_FindProgressEntry(object)) *entry = {};
}

ProgressEntry* obj_NearestProgressEntry(FixVec3 pos, bool with_takeovers) {
    ProgressEntry* nearest = nullptr;
    for (ProgressEntry& entry : CaptureProgress) {
        if (!entry.object || !(IsWithin(entry, pos) || (with_takeovers && entry.takeover.active))) continue;
        if (!nearest || math_Distance(entry.object->loc.pos, pos) < math_Distance(nearest->object->loc.pos, pos))
            nearest = &entry;
    }
    return nearest;
}

void obj_AdvanceProgress() {
    for (ProgressEntry& entry : CaptureProgress) {
        Advance(entry.takeover);
        Advance(entry.camp);
    }
}

void obj_TakeOver(DCB& point, int8_t team) {
    const int8_t before = std::exchange(point.team, team);
    if (ProgressEntry* entry = obj_FindProgressEntry(point)) entry->owner_team = team;
    spawn_BuildTeamMasks();
    if (before == team || !LocalPlayer.dcb || LocalPlayer.dcb->team == kNoTeam) return;  // it is nothing to who watches
    if (LocalPlayer.dcb->team == team) sfx_PlayUI(sfx_NamedSound("PSP_WIN"));
    if (LocalPlayer.dcb->team == before) sfx_PlayUI(sfx_NamedSound("PSP_LOST"));
}
