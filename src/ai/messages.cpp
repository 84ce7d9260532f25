// ai/messages.cpp
#include "ai/messages.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ai/ai_record.h"
#include "ai/states.h"
#include "code/dcb.h"
#include "core/math/geometry.h"

using enum AiState;

namespace {

constexpr float kTickSeconds = 0.016f;
constexpr int32_t kFlareTicks = 93;

struct Queued {
    AiRecord* to;  // null = it was delivered or dropped, and the next ai_MessagesFrame takes it out
    AiMessage message;
};

std::vector<Queued> g_queue;  // the oldest first

struct OrderRow {
    AiOrder order;
    AiState helo, ground;
};

constexpr OrderRow kOrders[] = {
    {AiOrder::kFormation, kHeloFormation, kGroundFormation},
    {AiOrder::kReturnToBase, kHeloReturnToBase, kGroundReturnToBase},
    {AiOrder::kPretty, kHeloPretty, kGroundPretty},
    {AiOrder::kLand, kHeloLand, kNone},
    {AiOrder::kFollowWaypoints, kHeloFollowWp, kGroundFollowWp},
};

AiState ByType(const AiRecord& ai, AiState helo, AiState ground) {
    return ai.def->type == AiType::kHelo ? helo : ai.def->type == AiType::kGround ? ground : kNone;
}

// False when it may not: it stands, lands, or never evades.
bool Evade(AiRecord& ai) {
    const AiState evade = ByType(ai, kHeloEvade, kGroundEvade);
    const bool rests =
        evade == kHeloEvade ? ai.state == kHeloPretty || ai.state == kHeloLand : ai.state == kGroundPretty;
    if (evade == kNone || rests || ai.def->evade_flags.Has(AiTactic::kNoAction)) return false;
    ai.next_state = evade;
    return true;
}

// A rise, however small, raises the alarm.
void SetAlert(AiRecord& ai, int32_t level) {
    const auto wanted = static_cast<AiAlert>(std::clamp(level, 0, static_cast<int32_t>(AiAlert::kRed)));
    const bool rises = wanted > ai.alert;
    if (rises) Evade(ai);
    ai.alert = ai.alert_req = rises ? AiAlert::kRed : wanted;
}

void WarnOfMissile(AiRecord& ai) {
    if (!ai.def->evade_flags.Has(AiTactic::kCounter) || !Evade(ai)) return;
    ai_RaiseAlarm(*ai.owner);
    ai.flare_ticks = kFlareTicks;
}

void SetRemoteFire(AiRecord& ai, bool on) {
    const AiState combat = ByType(ai, kHeloCombat, kGroundCombat);
    if (on && combat != kNone && ai.state != combat) ai.next_state = combat;
    ai.remote_fire = on;
}

int32_t SpeedOf(int32_t km_per_hour) {
    return std::max(math_Trunc(km_per_hour * 1000.0 * double{4.4444446e-6f} * kFixOne), 0);
}

}  // namespace

void ai_PostMessage(AiRecord& to, const AiMessage& message) {
    if (std::ssize(g_queue) < kMaxAiMessages) g_queue.push_back({&to, message});
}

bool ai_HandleMessage(const AiMessage& message, AiRecord& ai) {
    using enum AiMessageKind;
    const int32_t value = message.value;
    switch (message.kind) {
        case kSetAlert: SetAlert(ai, value); break;
        case kOrder: ai_SetOrder(static_cast<AiOrder>(value), ai); break;
        case kSetAimSkill: ai.aim_skill = std::clamp(value, 0, kMostAiSkill); break;
        case kSetDriveSkill: ai.drive_skill = std::clamp(value, 0, kMostAiSkill); break;
        case kSetCombatSpeed: ai.cruise_speed = SpeedOf(value); break;
        case kSetPatrolSpeed: ai.patrol_speed = SpeedOf(value); break;
        case kMissileWarning: WarnOfMissile(ai); break;
        case kRemoteFire: SetRemoteFire(ai, value != 0); break;
        case kSetWeaponPitch: ai.weapon_pitch = math_Degrees(value); break;
        default: return false;
    }
    return true;
}

void ai_SetOrder(AiOrder order, AiRecord& ai) {
    const auto row = std::ranges::find(kOrders, order, &OrderRow::order);
    const AiState state = row != std::end(kOrders) ? ByType(ai, row->helo, row->ground) : kNone;
    if (state != kNone) ai.home_state = ai.next_state = state;
}

// Delivering may post and drop messages. So all keep their places until the end, and the new ones are reached, too.
void ai_MessagesFrame() {
    for (size_t i = 0; i < g_queue.size(); ++i) {
        if ((g_queue[i].message.delay -= kTickSeconds) > 0) continue;
        const Queued due = std::exchange(g_queue[i], {});
        if (due.to && due.to->owner) ai_DeliverMessage(*due.to, due.message);
    }
    std::erase_if(g_queue, [](const Queued& queued) { return !queued.to; });
}

void ai_DropMessages(const AiRecord* to) {
    for (Queued& queued : g_queue) {
        if (!to || queued.to == to) queued.to = nullptr;
    }
}

int ai_MessageCount() {
    return static_cast<int>(std::ranges::count_if(g_queue, [](const Queued& queued) { return queued.to; }));
}
