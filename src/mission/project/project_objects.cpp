// mission/project/project_objects.cpp
#include "mission/project/project_objects.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "browser/markup/markup.h"
#include "code/items/itemdef.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "mission/create_object.h"
#include "mission/object_lists.h"
#include "mission/object_record.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "terrain/query.h"

namespace {

enum class Placing { kByItem, kMarker, kTwoCorners };

struct ObjectElement {
    std::string_view name;
    Placing placing;
    std::string_view children;  // that count, beside ID, TYPE_ID and POSITION
};

constexpr ObjectElement kObjectElements[] = {
    {"STATIC", Placing::kByItem, "TEAM LFP_GROUP RADIUS ATTRIBUTES"},
    {"LFP", Placing::kByItem, "TEAM LFP_GROUP RADIUS ATTRIBUTES"},
    {"AI", Placing::kByItem,
     "TEAM ACCURACY1 ACCURACY2 FIRE_TIMER SPAWN VISION_RANGE MAX_ATTACK ALERT_STATE ATTRIBUTES"},
    {"VEHICLE", Placing::kByItem, "AIP ATTRIBUTES TEAM TEAM_BUDGET"},
    {"DYNAMIC", Placing::kByItem, "ATTRIBUTES TEAM LFP_GROUP"},
    {"MARKER", Placing::kMarker, "RADIUS TEAM LFP_GROUP"},
    {"SND_MARKER", Placing::kMarker, "RADIUS TEAM LFP_GROUP"},
    {"EFFECT", Placing::kMarker, "RADIUS TEAM LFP_GROUP"},
    {"AREA_TRIGGER", Placing::kTwoCorners, ""},
};

constexpr std::pair<std::string_view, RecordFlag> kAttributes[] = {
    {"BLIND", RecordFlag::kBlind},
    {"COWARD", RecordFlag::kCoward},
    {"INDESTRUCTABLE", RecordFlag::kIndestructible},
    {"NOSHADOW", RecordFlag::kNoShadow},
    {"REFLECTIVE", RecordFlag::kReflective},
    {"HOVER", RecordFlag::kHover},
    {"NORADAR", RecordFlag::kNoRadar},
};

void ReadAttributes(MissionObjectRec& record, const std::string& text) {
    for (const std::string& word : str_SplitArgs(text)) {
        for (const auto& [name, flag] : kAttributes) {
            if (str_EqualNoCase(name, word)) record.flags.Set(flag);
        }
    }
}

void ReadAiName(MissionObjectRec& record, const std::string& text) {
    str_CutExtension(text).copy(record.ai_name.data(), record.ai_name.size());
}

template <auto kField>
void ReadNumber(MissionObjectRec& record, const std::string& text) {
    record.*kField = parse_Int(text);
}

struct RecordChild {
    std::string_view name;
    void (*read)(MissionObjectRec& record, const std::string& text);
};

constexpr RecordChild kRecordChildren[] = {
    {"TEAM", ReadNumber<&MissionObjectRec::team>},
    {"RADIUS", ReadNumber<&MissionObjectRec::radius>},
    {"LFP_GROUP", ReadNumber<&MissionObjectRec::objective_no>},
    // 1 is the accuracy against a new enemy, on purpose.
    {"ACCURACY1", ReadNumber<&MissionObjectRec::accuracy_new>},
    {"ACCURACY2", ReadNumber<&MissionObjectRec::accuracy>},
    {"FIRE_TIMER", ReadNumber<&MissionObjectRec::fire_interval>},
    {"SPAWN", ReadNumber<&MissionObjectRec::respawn_time>},
    {"VISION_RANGE", ReadNumber<&MissionObjectRec::sight_range>},
    {"MAX_ATTACK", ReadNumber<&MissionObjectRec::fire_range>},
    {"ALERT_STATE", ReadNumber<&MissionObjectRec::alert>},
    {"TEAM_BUDGET", ReadNumber<&MissionObjectRec::budget>},
    {"ATTRIBUTES", ReadAttributes},
    {"AIP", ReadAiName},
};

// Empty when either is missing.
std::string TextOf(const MarkupNode* element, std::string_view child_name) {
    const MarkupNode* child = element ? element->Child(child_name) : nullptr;
    return child ? child->Text() : "";
}

MissionObjectRec ReadRecord(const MarkupNode& element, const ObjectElement& kind) {
    MissionObjectRec record = {.type_id = parse_Int(TextOf(&element, "TYPE_ID")),
                               .ssn = static_cast<uint16_t>(parse_Int(TextOf(&element, "ID")))};
    for (const std::string& name : str_SplitArgs(kind.children))
        std::ranges::find(kRecordChildren, name, &RecordChild::name)->read(record, TextOf(&element, name));
    return record;
}

int32_t AngleOf(const std::string& degrees) {
    const double angle = std::fmod(parse_Real(degrees), 360) * 11930464.71;
    return std::isfinite(angle) ? static_cast<int32_t>(static_cast<int64_t>(angle)) : 0;
}

// A project's Y points up, and its Z along the world's x. `corner` is "" or "2".
Placement ReadPlacement(const MarkupNode* position, const std::string& corner) {
    const auto metres = [&](const char* axis) { return math_FloatToFix(parse_Real(TextOf(position, axis + corner))); };
    return {{metres("Z"), -metres("X"), metres("Y")},
            AngleOf(TextOf(position, "THETA")),
            AngleOf(TextOf(position, "PHI")),
            AngleOf(TextOf(position, "OMEGA"))};
}

std::optional<PoolId> PoolOfItem(int32_t type_id) {
    const int index = item_IndexById(type_id);
    switch (index ? ItemDef[index].type : ItemType::kNone) {
        case ItemType::kVehicle:
        case ItemType::kObject: return PoolId::kVehicles;
        case ItemType::kDecoration:
        case ItemType::kBuilding: return PoolId::kStatics;
        case ItemType::kPerson: return PoolId::kPeople;
        case ItemType::kMarker: return PoolId::kMarkers;
        default: return std::nullopt;
    }
}

int32_t& CountOf(PoolId pool) {
    return BmsHeader.*std::ranges::find(kMissionObjectLists, pool, &MissionObjectList::pool)->count;
}

bool IsAbsolute(const MarkupNode* position) {
    return str_EqualNoCase(TextOf(position, "ABSOLUTE"), std::string_view("TRUE"));
}

// In the pool's next slot.
bool Create(PoolId pool, const MissionObjectRec& record, const MarkupNode* position, const std::string& corner = "") {
    DCB* object = dcb_Pool(pool).Slot(CountOf(pool));
    if (!object || !mission_CreateObject(*object, record, nullptr)) return false;
    object->loc = ReadPlacement(position, corner);
    object->flags2.SetIf(IsAbsolute(position), DcbFlag2::kAbsolutePosition);
    return true;
}

bool Place(const MarkupNode& element, const ObjectElement& kind) {
    const MissionObjectRec record = ReadRecord(element, kind);
    const MarkupNode* position = element.Child("POSITION");
    // An editor shows the player's start as a marker, but it becomes his soldier.
    const bool is_start = record.type_id == kPlayerStartId;
    if (!is_start && kind.placing != Placing::kByItem && item_IndexById(record.type_id) == 0) return false;
    if (is_start && NetGame.networked) {
        mission_AddPlayerStart({ReadPlacement(position, ""), record.team, !IsAbsolute(position)});
        return true;
    }

    if (!is_start && kind.placing == Placing::kTwoCorners) {
        for (const char* corner : {"", "2"}) {
            Create(PoolId::kMarkers, record, position, corner);
            ++CountOf(PoolId::kMarkers);
        }
        return true;
    }
    const std::optional<PoolId> pool = is_start                           ? PoolId::kPeople
                                       : kind.placing == Placing::kMarker ? PoolId::kMarkers
                                                                          : PoolOfItem(record.type_id);
    if (pool && Create(*pool, record, position)) ++CountOf(*pool);
    return true;
}

void LiftOntoGround(FixVec3& position) { position.z += polytrn_GetHeightInterp(position.x, position.y); }

void Lift(DCB& object, bool by_ground_point) {
    FixVec3& position = object.loc.pos;
    if (!object.flags2.Has(DcbFlag2::kAbsolutePosition)) LiftOntoGround(position);
    object.flags2.Clear(DcbFlag2::kAbsolutePosition);
    const GpmUserpoint* ground = by_ground_point ? modelgpm_FindUserpointByName(object.graphic, "Ground") : nullptr;
    if (ground) position -= ground->position;
}

}  // namespace

bool npz_PlaceElement(const MarkupNode& element) {
    for (const ObjectElement& kind : kObjectElements) {
        if (element.Is(kind.name)) return Place(element, kind);
    }
    return true;
}

void npz_LiftObjects() {
    for (const MissionObjectList& list : kMissionObjectLists) {
        for (DCB& object : dcb_Objects(list.pool)) Lift(object, list.pool != PoolId::kMarkers);
    }
    for (PlayerStart& start : mission_PlayerStarts()) {
        if (std::exchange(start.above_ground, false)) LiftOntoGround(start.loc.pos);
    }
    for (DCB& gun : dcb_Vehicles()) {
        if (gun.parent) gun.loc.pos = gun.parent->loc.pos;
    }
}
