// code/items/item_models.cpp
#include "code/items/item_models.h"

#include <string>

#include "characters/face.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/seats/seats.h"
#include "core/error_log.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "picture/shadows/shadow.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"

namespace {

constexpr std::array<int32_t, 3> kStandardItemIds = {185, 1904, 1424};  // by StandardItem
std::array<int, kStandardItemIds.size()> g_standard_items = {};

GpmModel* Load(std::string_view name) { return name.empty() ? nullptr : modelgpm_LoadByName(name); }

// Somebody who draws it by hand may have read the model first, so it is the routines that tell whether it is bound.
bool IsBound(const GpmModel& model) { return model.draw_routines[0] != nullptr; }

GpmModel* LoadBound(std::string_view name) {
    GpmModel* model = Load(name);
    if (model && !IsBound(*model)) objdraw_BindModel(*model);
    return model;
}

GpmModel* LoadMainModel(const ItemDefS& item) {
    GpmModel* model = Load(item.graphicName);
    if (!model || IsBound(*model)) return model;
    objdraw_BindModel(*model);
    const bool is_rigid = !model->IsSkinned() && !item.attrib.Has(ItemAttrib::kEWeap);
    if (item.type == ItemType::kVehicle || is_rigid) model->pose_routine = objdraw_PoseVehicle;
    return model;
}

// The wreck "tank_xa" is followed by "tank_xb".
GpmModel* LoadSecondWreck(const ItemDefS& item) {
    const std::optional<std::string_view> stem = str_SuffixNoCase(item.huskName, "xa");
    GpmModel* sequel = stem ? LoadBound(str_LowerCopy(*stem) + "xb") : nullptr;
    return sequel ? sequel : LoadBound(item.huskFinalName);
}

void LoadModels(ItemDefS& item) {
    item.graphic = LoadMainModel(item);
    item.graphicx = LoadBound(item.huskName);
    item.husk_final = LoadSecondWreck(item);
    item.enemy_model = LoadBound(item.enemyName);
    item.display_model = Load(item.displayName);
    item.shadow_material = shadow_LoadImage(item.shadowName);
}

bool LacksAModel(const ItemDefS& item) {
    return (!item.graphicName.empty() && !item.graphic) || (!item.displayName.empty() && !item.display_model) ||
           (!item.huskName.empty() && !item.graphicx && item.hit_points != 0);
}

void FindSeats(ItemDefS& item) {
    item.seat_points = {};
    int passengers = 0;
    for (uint8_t number = 0; const GpmUserpoint& point : item.graphic->userpoints) {
        if (++number == 0) return;  // a seat's number has eight bits
        switch (seat_KindOfName(point.name)) {
            case SeatKind::kPassenger:
                if (passengers == kPassengerSeats) return;  // also ends the search for the other seats, on purpose
                item.seat_points[passengers++] = number;
                break;
            case SeatKind::kController:
            case SeatKind::kDriver: item.seat_points[kControlSeat] = number; break;
            case SeatKind::kGunner: item.seat_points[kGunSeat] = number; break;
            case SeatKind::kOnFoot: break;
        }
    }
}

void FindDisplayPoint(ItemDefS& item) {
    item.display_point = 0;
    for (uint8_t number = 0; const GpmUserpoint& point : item.display_model->userpoints) {
        ++number;
        if (str_EqualNoCase(point.name, item.displayPartName.view())) item.display_point = number;
    }
}

}  // namespace

void dcb_EnableItemType(int item_index) {
    if (item_index < 0 || item_index >= ItemDef.Count()) return sys_ErrLog("Illegal Item Type, dcb_EnableItemType");
    ItemDefS& item = ItemDef[item_index];
    if (item.graphic) return;

    LoadModels(item);
    if (item.type == ItemType::kPerson) face_LoadGrm(item.graphicName);
    if (item.graphic) FindSeats(item);
    if (item.display_model && !item.displayPartName.empty()) FindDisplayPoint(item);
    if (LacksAModel(item)) sys_ErrLog(text_Format("Missing 3di(s) from %s\n", {item.name.view()}));
}

void dcb_EnableStandardItems() {
    for (size_t i = 0; i < kStandardItemIds.size(); ++i) {
        g_standard_items[i] = item_IndexById(kStandardItemIds[i]);
        dcb_EnableItemType(g_standard_items[i]);
    }
}

const ItemDefS* dcb_StandardItem(StandardItem which) {
    const int index = g_standard_items[static_cast<size_t>(which)];
    return index > 0 && index < ItemDef.Count() ? &ItemDef[index] : nullptr;
}
