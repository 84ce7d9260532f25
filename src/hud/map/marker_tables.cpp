// hud/map/marker_tables.cpp
#include "hud/map/marker_tables.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "hud/context.h"
#include "hud/map/map_symbols.h"
#include "weapons/local_player.h"

namespace {

constexpr size_t kMoving = 328, kFixed = 328, kTargets = 504;
constexpr uint8_t kReportFlags = kMarkerOnTop | kMarkerTarget | 0x4;
constexpr int32_t kEnemyReport = 3;

constexpr Argb kFirstColors[] = {0xFF707070, kMarkerBlue, kMarkerBlue, kMarkerBlue, 0xFF802020, 0xFF802020,
                                 0xFF808000, 0xFF008000,  0xFF907000,  0xFF802020,  0xFF304080, 0xFF208020,
                                 0xFF208020, 0xFF800080,  0x7FFFFFFF,  0x7F7F7F7F};
constexpr Argb kSecondColors[] = {0xFFFFFFFF, 0xFF000000, 0xFF208020, 0xFF304080, 0xFFFFFF00,
                                  0xFF802020, 0xFFFF027F, 0xFF7F4000, 0xFF3F3F3F, 0};
constexpr size_t kSecondColorsAgain = 33;  // without the last

// Keeps a target's marker alive, and on its object, for as long as the report lasts.
struct TargetTrack {
    DCB* object;  // null when it is gone: what was reported stays marked for its time
    FixVec3 position;
    int32_t radius;
    int32_t ticks;  // 0 = the slot is free
    HudMarker* marker;
    int32_t report_kind;
};

constexpr HudMarker kFreeMarker = {.handle = kNoHandle};

std::array<HudMarker, kMoving + kFixed + kTargets> g_markers = [] {
    decltype(g_markers) markers;
    markers.fill(kFreeMarker);
    return markers;
}();
std::array<TargetTrack, 251> g_tracks = {};

std::span<HudMarker> Moving() { return std::span(g_markers).first(kMoving); }
std::span<HudMarker> Fixed() { return std::span(g_markers).subspan(kMoving, kFixed); }
std::span<HudMarker> MovingAndFixed() { return std::span(g_markers).first(kMoving + kFixed); }
std::span<HudMarker> Targets() { return std::span(g_markers).last(kTargets); }

std::optional<Argb> ColorOf(size_t index) {
    if (index < std::size(kFirstColors)) return kFirstColors[index];
    if (index - std::size(kFirstColors) < std::size(kSecondColors))
        return kSecondColors[index - std::size(kFirstColors)];
    if (index - kSecondColorsAgain < std::size(kSecondColors) - 1) return kSecondColors[index - kSecondColorsAgain];
    return std::nullopt;
}

// A thing may be marked and reported at once.
HudMarker* FindMarkerFor(const MarkerUpdate& update) {
    const std::span<HudMarker> table = update.flags & kMarkerTarget ? Targets() : MovingAndFixed();
    const auto found = std::ranges::find(table, update.handle, &HudMarker::handle);
    return found != table.end() ? &*found : nullptr;
}

void Forget(TargetTrack& track) {
    if (track.marker) *track.marker = kFreeMarker;
    track = {};
}

void AgeTrack(TargetTrack& track, int32_t elapsed) {
    track.ticks -= elapsed;
    if (track.ticks <= 0) return Forget(track);
    if (!track.marker) return;
    track.marker->life = kMarkerTicks;
    track.marker->handle = track.object ? dcb_GetHandle(track.object) : kNoHandle;
}

}  // namespace

HudMarker* hud_AddMarker(const HudMarker& marker) {
    if (marker.flags & kMarkerNone) return nullptr;
    const bool is_target = marker.flags & kMarkerTarget;  // those may have no object
    for (HudMarker& slot : is_target ? Targets() : marker.flags& kMarkerFixed ? Fixed() : Moving()) {
        if (slot.life > 0 && (is_target || slot.handle != kNoHandle)) continue;
        slot = marker;
        slot.life = kMarkerTicks;
        return &slot;
    }
    return nullptr;
}

void hud_ResetMarkers() {
    g_markers.fill(kFreeMarker);
    g_tracks = {};
    LocalPlayer.impact_marker = nullptr;
}

void hud_ForgetMarkersOf(const DCB& object) {
    const DcbHandle handle = dcb_GetHandle(&object);
    std::ranges::replace_if(
        MovingAndFixed(), [&](const HudMarker& marker) { return marker.handle == handle; }, kFreeMarker);
    for (TargetTrack& track : g_tracks) {
        if (track.object != &object) continue;
        track.object = nullptr;
        if (track.marker) track.marker->handle = kNoHandle;
    }
}

void hud_ApplyMarkerUpdate(const MarkerUpdate& update) {
    const DCB* object = dcb_FromHandle(update.handle);
    const std::optional<Argb> color = ColorOf(update.color_index);
    const bool removes = update.flags & kMarkerNone;
    if (!object || !color || (object->type_index == 0 && !removes)) return;

    HudMarker marker = {update.handle,   update.kind, update.flags, update.parameter,
                        object->loc.pos, *color,      kMarkerTicks};
    if (HudMarker* found = FindMarkerFor(update)) {
        marker.radius = found->radius;
        if (*color == 0) marker.color = found->color;
        *found = removes ? kFreeMarker : marker;
    } else {
        hud_AddMarker(marker);
    }
}

void hud_ApplyMarkerList(ByteSpan list) {
    constexpr size_t kEntrySize = 6;
    ByteReader in(list);
    for (int count = in.U8(); count > 0 && in.Left() >= kEntrySize; --count)
        hud_ApplyMarkerUpdate({in.U16(), in.U8(), in.U8(), in.U8(), in.U8()});
}

void hud_WriteMarkerUpdate(BoundedWriter& out, const MarkerUpdate& update) {
    out.U16(update.handle);
    for (const uint8_t byte : {update.kind, update.color_index, update.flags, update.parameter}) out.U8(byte);
}

void hud_SetTargetMarker(DCB* object, FixVec3 position, int32_t radius_metres, int32_t ticks, int32_t kind) {
    if (!object || ticks <= 0) return;
    auto track = std::ranges::find(g_tracks, object, &TargetTrack::object);
    if (track == g_tracks.end()) track = std::ranges::find(g_tracks, 0, &TargetTrack::ticks);
    if (track == g_tracks.end()) return;

    *track = {object, position, radius_metres * kFixOne, ticks, track->marker, kind};
    const HudMarker marker = {.handle = dcb_GetHandle(object),
                              .kind = kind == kEnemyReport ? uint8_t{kFrameReportedEnemy} : kReportedTarget,
                              .flags = kReportFlags,
                              .position = position,
                              .color = hud_MapTeamColor(object->team),
                              .life = kMarkerTicks,
                              .radius = track->radius};
    if (track->marker)
        *track->marker = marker;
    else
        track->marker = hud_AddMarker(marker);
}

std::optional<NearestTargetMarker> hud_FindNearestTargetMarker(FixVec3 position, int32_t kind, int32_t team) {
    std::optional<NearestTargetMarker> nearest;
    for (const TargetTrack& track : g_tracks) {
        const bool is_of_team = team == kNoTeam || (track.object && track.object->team == team);
        if (track.ticks == 0 || track.report_kind != kind || !is_of_team) continue;
        const int32_t distance = hud_GroundDistance(position, track.position);
        if (!nearest || distance < nearest->distance) nearest = {track.radius, distance};
    }
    return nearest;
}

std::span<const HudMarker> hud_Markers() { return g_markers; }
std::span<const HudMarker> hud_MovingMarkers() { return Moving(); }
std::span<const HudMarker> hud_FixedMarkers() { return Fixed(); }
std::span<const HudMarker> hud_TargetMarkers() { return Targets(); }

DCB* hud_MarkedObject(const HudMarker& marker) {
    if (marker.handle == kNoHandle || marker.flags & kMarkerTarget) return nullptr;
    DCB* object = dcb_FromHandle(marker.handle);
    return object && object->type_index != 0 && object->def ? object : nullptr;
}

const HudMarker* hud_FindMarker(const DCB& object) {
    const auto found = std::ranges::find(g_markers, &object, hud_MarkedObject);
    return found != g_markers.end() ? &*found : nullptr;
}

int hud_MarkerLayer(const HudMarker& marker) {
    switch (marker.kind) {
        case kFrameCar:
        case kFrameHelicopter:
        case kFrameBoat:
        case kFrameTank:
        case kFrameMotorcycle: return 1;
        case kFrameFlag:
        case kFrameGun:
        case kFrameHeavyGun:
        case kFrameArmoury:
        case kFrameMedicalPack:
        case kFrameAmmunition:
        case kFrameThing: return 2;
        case kFrameSoldier:
        case kFrameFallen:
        case kFrameNeedsMedic:
        case kFrameWantsRide:
        case kFrameReportedEnemy: return 3;
        default: return 0;
    }
}

void hud_AgeMarkers(int32_t elapsed_ticks) {
    for (HudMarker& marker : Moving()) {
        if (marker.handle != kNoHandle && (marker.life -= elapsed_ticks) <= 0) marker = kFreeMarker;
    }
    for (HudMarker& marker : Targets()) marker.life = std::max(marker.life - elapsed_ticks, 0);
    for (TargetTrack& track : g_tracks) {
        if (track.ticks > 0) AgeTrack(track, elapsed_ticks);
    }
}
