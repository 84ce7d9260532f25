// ai/debug_text.cpp
#include "ai/debug_text.h"

#include "ai/ai_record.h"
#include "ai/messages.h"
#include "code/dcb.h"
#include "core/text/text.h"

std::vector<std::string> ai_DebugText(const DCB& object) {
    if (!object.ai) return {};
    const AiRecord& ai = *object.ai;
    const AiTarget& target = ai.target;
    return {
        text_Format("AI Def:     %s", {std::string_view(ai.def->name)}),
        text_Format("State:      %s  (%ld)", {ai_StateName(ai.state), ai.think_count}),
        target.kind == GoalKind::kNone
            ? "Waypoint: None"
            : text_Format("Waypoint: %ld:%ld     dist:%ldm", {target.group, target.member, target.distance >> 16}),
        "",
        text_Format("Msg Queue:    %ld entries", {ai_MessageCount()}),
    };
}
