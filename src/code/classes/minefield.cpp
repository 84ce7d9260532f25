// code/classes/minefield.cpp
#include "code/classes/minefield.h"

#include "code/ammo/ammo_effects.h"
#include "code/dcb_pool.h"
#include "code/def_line.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "terrain/query.h"

namespace {

// FieldMine::kind is the row's number, from 1.
struct MineKind {
    std::string_view word;
    bool is_large, is_marked;
};
constexpr MineKind kMineKinds[] = {
    {"smlmarked", false, true}, {"small", false, false}, {"lrgmarked", true, true}, {"large", true, false}};

constexpr int32_t kTriggerRadius = 3 * kFixOne / 4;
constexpr int kOffsetShift = 8;  // a mine's place is 8.8

const MineKind& KindOf(const FieldMine& mine) { return kMineKinds[(mine.kind - 1) & 3]; }

FixVec3 PlaceOf(const VehicleDcb& field, const FieldMine& mine) {
    return math_MatPosition(field.mat) +
           FixVec3{mine.x << kOffsetShift, mine.y << kOffsetShift, mine.z << kOffsetShift};
}

uint32_t LiveMines(const VehicleDcb& field) { return (PartBit(field.mine_count) - 1) & ~field.hidden_parts; }

void ForEachMine(const VehicleDcb& field, uint32_t mines, auto visit) {
    for (int number = 0; number < field.mine_count; ++number) {
        if (mines & PartBit(number)) visit(field.mines[number], number);
    }
}

void Lay(VehicleDcb& field, const GpmUserpoint& point, const MineKind& kind) {
    FixVec3 place = math_TransformPoint(field.mat, point.position);
    place.z = polytrn_GetHeightInterp(place.x, place.y);
    const FixVec3 offset = math_ShiftRight(place - field.loc.pos, kOffsetShift);
    field.mines[field.mine_count++] = {static_cast<int16_t>(offset.x), static_cast<int16_t>(offset.y),
                                       static_cast<int16_t>(offset.z), static_cast<uint8_t>(&kind - kMineKinds + 1),
                                       static_cast<int8_t>(math_Rand16B())};
}

uint32_t MinesNear(const VehicleDcb& field, FixVec3 point, int32_t reach) {
    uint32_t near = 0;
    ForEachMine(field, LiveMines(field), [&](const FieldMine& mine, int number) {
        if (math_Distance(PlaceOf(field, mine), point) < reach) near |= PartBit(number);
    });
    return near;
}

FixVec3 FeetOf(const DCB& soldier) {
    const FlagSet<Control> posture = soldier.control_bits;
    const int32_t legs = posture.Has(Control::kCrouch) ? kFixOne / 2 : posture.Has(Control::kProne) ? 0 : kFixOne;
    return soldier.loc.pos - FixVec3{0, 0, legs};
}

FixVec3 UndersideOf(const DCB& vehicle) {
    const int32_t lowest = vehicle.graphic ? vehicle.graphic->collision.box.min.z : 0;
    return vehicle.loc.pos + FixVec3{0, 0, lowest + kFixOne / 2};
}

uint32_t TriggeredMines(const VehicleDcb& field) {
    const auto is_in_field = [&](const DCB& object, int32_t margin) {
        return !object.flags.Has(DcbFlag::kHidden) &&
               math_WithinSphere(object.loc.pos - field.loc.pos, field.bound_radius + margin);
    };
    uint32_t triggered = 0;
    for (const PersonDcb& soldier : dcb_People()) {
        if (is_in_field(soldier, 0)) triggered |= MinesNear(field, FeetOf(soldier), kTriggerRadius);
    }
    for (const VehicleDcb& vehicle : dcb_Vehicles()) {
        if (!dcb_IsVehicle(vehicle) || !is_in_field(vehicle, vehicle.bound_radius)) continue;
        triggered |= MinesNear(field, UndersideOf(vehicle), kTriggerRadius + vehicle.bound_radius / 2);
    }
    return triggered;
}

void BlowUp(VehicleDcb& field, int number) {
    const FieldMine& mine = field.mines[number];
    field.hidden_parts |= PartBit(number);
    Placement origin = field.loc;
    origin.pos = PlaceOf(field, mine);
    wpn_PlayFireEffect(origin, &field, field.mine_ammo[KindOf(mine).is_large]);
}

}  // namespace

void lndm_Init(DCB& object) {
    VehicleDcb* field = dcb_RequireVehicle(object);
    if (!field) return;
    field->flags.Set(DcbFlag::kStatic);
    dcb_UpdateWorldMatrix(*field);
    if (!field->graphic || !field->def) return;

    field->flags.Set(DcbFlag::kRoundsPass);
    field->think_timer = (dcb_GetHandle(field) & 0x7F) + 7;  // neighbours do not think together
    field->mine_ammo = {ammo_FindByName(field->def->ammo_closeattack), ammo_FindByName(field->def->ammo_marker3)};
    field->mine_count = 0;
    for (const GpmUserpoint& point : field->graphic->userpoints) {
        const MineKind* kind = def_FindWord(kMineKinds, point.name);
        if (kind && field->mine_count < field->mines.size()) Lay(*field, point, *kind);
    }
}

// Which of them is trodden on is for the host to say. The part of its event is the mine's number.
void lndm_Think(DCB& object, ThinkEvent event, const ObjectHit& hit) {
    VehicleDcb* field = dcb_RequireVehicle(object);
    if (!field) return;
    if (NetGame.IsClient()) {
        if (event == ThinkEvent::kDestroyed && hit.part >= 0 && hit.part < field->mine_count) BlowUp(*field, hit.part);
        return;
    }
    if (event != ThinkEvent::kThink) return;
    if (LiveMines(*field) == 0) return server_RemoveObject(field);

    field->think_timer = 3;
    ForEachMine(*field, TriggeredMines(*field), [&](const FieldMine&, int number) {
        BlowUp(*field, number);
        server_SendPlayerState(*field, number);
    });
}

void lndm_Draw(GpmRModel&, uint32_t draw_flags, DCB& object, int level) {
    const VehicleDcb* field = AsVehicle(&object);
    if (!field) return;
    ForEachMine(*field, LiveMines(*field), [&](const FieldMine& mine, int) {
        const GpmModel* marker = KindOf(mine).is_large ? field->husk_final : field->graphicx;
        GpmRModel* mesh = KindOf(mine).is_marked ? objdraw_LevelOf(marker, level) : nullptr;
        if (!mesh) return;
        FixMatrix matrix = math_MatRotateAngles(field->mat, mine.turn << 26, mine.turn * 0x100000, 0);
        math_MatSetPosition(matrix, PlaceOf(*field, mine));
        objdraw_DrawWhole(*mesh, draw_flags, matrix);
    });
}
