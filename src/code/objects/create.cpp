// code/objects/create.cpp
//
// The ways into the world, of code/objects/lifetime.h.
#include <tuple>

#include "characters/animation/anim_map.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "core/error_log.h"
#include "mission/create_object.h"
#include "mission/groups.h"
#include "mission/mission_header.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "weapons/collide.h"

namespace {

// Nothing of the slot's last owner shows through.
DCB* TakeSlot(PoolId pool, Reuse reuse) {
    // Null when the pool has no slot to give; both callers test for it before they write.
    DCB* slot = dcb_PoolFindFree(pool, reuse);
    if (slot) dcb_BlankRecord(*slot);
    return slot;
}

// Picks the item by character class and the mission's camouflage, where anything but jungle and
// arctic counts as desert. Callers take index 0 to mean that there is no such item.
int SoldierItemIndex(int32_t char_class) {
    const CharAttr camouflage = BmsHeader.camouflage == Camouflage::kJungle   ? CharAttr::kJungleItem
                                : BmsHeader.camouflage == Camouflage::kArctic ? CharAttr::kArcticItem
                                                                              : CharAttr::kDesertItem;
    return item_IndexById(charattr_GetItemType(char_class, camouflage));
}

// Ties player and soldier together before server_PlaceAtSpawnPoint, which is handed only the
// player. It also sets the `def` and `type_index` that GiveBody and RunInitRoutine read, so it has
// to run before them.
void BindToPlayer(PersonDcb& soldier, SrvPlayer& player, int item_index) {
    player.soldier = &soldier;
    soldier.player_no = player.number;
    soldier.net_id = player.net_id;
    soldier.team = player.team;
    soldier.type_index = item_index;
    soldier.def = &ItemDef[item_index];
    soldier.move_fn = soldier.def->move_fn;
    soldier.flags.Set({DcbFlag::kPlayer, DcbFlag::kHidden});
}

void GiveBody(PersonDcb& soldier) {
    dcb_EnableItemType(soldier.type_index);
    const ItemDefS& item = *soldier.def;
    soldier.graphic = item.graphic;
    soldier.graphicx = item.graphicx;
    soldier.husk_final = item.husk_final;
    soldier.destroy_delay = item.destroy_timing[0];
    dcb_AllocPlacementRecord(soldier);
    dcb_InitFromDef(soldier);
    anim_SetUpFromItem(soldier);
}

// His class needs him in the world for that.
void RunInitRoutine(PersonDcb& soldier) {
    // He is unhidden just for this call: the collision pairs are gathered with him in the world,
    // then the init routine runs. Both flags are set afterwards, whatever that routine did to
    // them.
    soldier.flags.Clear(DcbFlag::kHidden);
    collide_GatherPairs();
    if (soldier.def->ai.init) soldier.def->ai.init(soldier);
    soldier.flags.Set({DcbFlag::kPlayer, DcbFlag::kHidden});
}

std::optional<PoolId> PoolFor(ItemType type) {
    switch (type) {
        case ItemType::kVehicle:
        case ItemType::kObject: return PoolId::kVehicles;
        case ItemType::kDecoration:
        case ItemType::kBuilding: return PoolId::kStatics;
        case ItemType::kPerson: return PoolId::kPeople;
        // Other types have no pool here, which makes dcb_Clone answer null.
        default: return std::nullopt;
    }
}

// These stay the original's: freeing the copy would take them from it.
void Disown(DCB& copy) {
    copy.ai = nullptr;
    copy.effect = nullptr;
    copy.scar_mesh = nullptr;
    copy.light = copy.shadow_id = copy.face_id = 0;
    copy.carried = copy.controlled = nullptr;
    // The original may be riding or have riders of its own. The copy starts on foot with empty
    // seats, or the same riders would be listed in two places.
    copy.ride_state = SeatKind::kOnFoot;
    copy.seat = 0;
    copy.seat_riders.fill(kNoHandle);
    copy.gun_group = 0;
    copy.attackers = 0;
    if (PersonDcb* person = AsPerson(&copy)) {
        person->drag_link = nullptr;
        person->respawns = 0;
    }
}

// False when none is left.
bool GiveOwnPlacementRecord(DCB& copy) {
    // The pointer copied from the source is cleared at once, so the two objects do not share a
    // record even on the early returns. An item without kAidata needs none, and that counts as
    // success.
    const PlacementRec* original = std::exchange(copy.placement_rec, nullptr);
    if (!copy.def || !copy.def->attrib.Has(ItemAttrib::kAidata)) return true;
    PlacementRec* own = dcb_AllocPlacementRecord(copy);
    if (!own) return false;
    if (original) *own = *original;
    // Copying the contents has overwritten the link back to the object, so it is set after them.
    own->object = &copy;
    return true;
}

// Record decides how much is copied: a person passed as a plain DCB would lose what PersonDcb
// adds. The result is null when the source has no item type, the pool gives no slot or no
// placement record can be had.
template <class Record>
Record* CopyInto(PoolId pool, Reuse reuse, const Record& source) {
    Record* copy = source.type_index != 0 ? static_cast<Record*>(TakeSlot(pool, reuse)) : nullptr;
    if (!copy) return nullptr;
    *copy = source;
    // The assignment brought the source's value along, but this slot is now in use.
    copy->freed = 0;
    if (!GiveOwnPlacementRecord(*copy)) {
        // Blanked again, so that the slot does not keep half a copy with pointers into the
        // source's belongings.
        dcb_BlankRecord(*copy);
        return nullptr;
    }
    // Until here both records point to the same animation layers. A person left without a main
    // layer gets a set from his item.
    anim_UnshareLayers(*copy);
    if (dcb_IsPerson(*copy) && !copy->anim_main) anim_SetUpFromItem(*copy);
    return copy;
}

}  // namespace

void dcb_BlankRecord(DCB& object) {
    // The clear comes first, as it would wipe the two marks for "none" written after it.
    dcb_ClearRecord(object);
    object.player_no = kNoPlayer;
    object.seat_riders.fill(kNoHandle);
}

// The item is looked up before a slot is taken, so an unknown class costs nothing. After that the
// order matters: bind, place, give the body, run the init routine. The think routine, full health
// and the rest follow once init is over.
PersonDcb* dcb_CreatePlayer(SrvPlayer& player, uint16_t avatar, int32_t char_class) {
    const int item_index = SoldierItemIndex(char_class);
    if (item_index == 0) {
        sys_ReportError("\"charattr.def\" and \"items.def\" have no soldier for character class %d", char_class);
        return nullptr;
    }
    PersonDcb* soldier = AsPerson(TakeSlot(PoolId::kPeople, Reuse::kYes));
    if (!soldier) return nullptr;

    BindToPlayer(*soldier, player, item_index);
    server_PlaceAtSpawnPoint(player, kNoHandle);
    GiveBody(*soldier);
    RunInitRoutine(*soldier);

    soldier->mission_group = kPlayersGroup;
    soldier->ai_fn = soldier->def->ai.think;
    // Outside team games everyone is an enemy. The record is tested because GiveBody may not have
    // got one.
    if (soldier->placement_rec && !NetGame.IsTeamGame())
        soldier->placement_rec->flags.Set(PlacementFlag::kHostileToAll);
    dcb_HealToMax(*soldier);
    soldier->ammo_class1 = soldier->def->mana;
    soldier->char_class = char_class;
    soldier->avatar = avatar;
    soldier->combo = combo_Resolve(player.number, avatar);
    return soldier;
}

void dcb_DressForClass(PersonDcb& soldier) {
    const int index = SoldierItemIndex(soldier.char_class);
    // With no item for the class he keeps what he wears.
    if (index == 0 || index == soldier.type_index) return;
    dcb_EnableItemType(index);
    ItemDefS& item = ItemDef[index];
    // Only the item and its two models change; his health, `move_fn`, `ai_fn` and placement record
    // stay as they are.
    soldier.type_index = index;
    soldier.def = &item;
    soldier.graphic = item.graphic;
    soldier.graphicx = item.graphicx;
    modelgpm_BindRenderHooks(item.graphic);
    modelgpm_BindRenderHooks(item.graphicx);
}

DCB* dcb_Clone(const DCB& object) {
    const std::optional<PoolId> pool = object.def ? PoolFor(object.def->type) : std::nullopt;
    if (!pool) return nullptr;
    const PersonDcb* person = pool == PoolId::kPeople ? AsPerson(&object) : nullptr;
    DCB* copy = person ? CopyInto(*pool, Reuse::kYes, *person) : CopyInto(*pool, Reuse::kYes, object);
    if (copy) Disown(*copy);
    return copy;
}

void dcb_CopyCommonPart(const DCB& source, DCB& copy) {
    // The tuple holds copies of the three pointers, since the assignment replaces them with the
    // source's. They are put back afterwards, so that the copy keeps its own record and animation
    // layers.
    const auto own = std::tuple(copy.placement_rec, copy.anim_main, copy.anim_upper);
    copy = source;
    std::tie(copy.placement_rec, copy.anim_main, copy.anim_upper) = own;
    Disown(copy);
}

VehicleDcb* dcb_CopyItemTemplate(const VehicleDcb& prepared) {
    return CopyInto(PoolId::kVehicles, Reuse::kYes, prepared);
}

PersonDcb* dcb_CopyOrganicTemplate(const PersonDcb& prepared) {
    return CopyInto(PoolId::kPeople, Reuse::kYes, prepared);
}
