// code/items/itemdef.cpp
//
// The table of item definitions, and what is done with its records. The file is read in code/items/item_file.cpp.
#include "code/items/itemdef.h"

#include <cassert>

#include "audio/sound_banks.h"
#include "audio/sound_profiles.h"
#include "code/def_line.h"
#include "code/vehicle_spawn_list.h"
#include "core/error_log.h"
#include "core/math/math.h"
#include "core/memory/mem.h"
#include "core/text/text.h"

ItemTable ItemDef;

namespace {

// The table grows by whole blocks, so that the records that objects point at never move.
constexpr int kFirstBlock = 2048;
constexpr int kFurtherBlock = 50;

static_assert(std::is_trivially_destructible_v<ItemDefS>);

template <typename Test>
int FirstIndexWhere(Test test, int otherwise) {
    for (int index = 0; index < ItemDef.Count(); ++index) {
        if (test(ItemDef[index])) return index;
    }
    return otherwise;
}

int IndexOfSid(std::string_view sid, int otherwise) {
    return FirstIndexWhere([&](const ItemDefS& item) { return str_EqualNoCase(item.sid.view(), sid); }, otherwise);
}

// Visits each sound of an item with the slot that holds it in a profile.
template <typename Visit>
void ForEachSound(ItemSounds& sounds, Visit visit) {
    for (size_t i = 0; i < sounds.loops.size(); ++i) visit(sounds.loops[i], kSoundSlotFirstLoop + i);
    visit(sounds.death, kSoundSlotDeath);
    visit(sounds.door_open, kSoundSlotDoorOpen);
    visit(sounds.door_close, kSoundSlotDoorClose);
    for (size_t i = 0; i < sounds.shots.size(); ++i) visit(sounds.shots[i], kSoundSlotFirstShot + i);
}

void TakeFromSlot(ItemSound& sound, const SoundSlot& slot) { sound.set = slot.set; }

void TakeFromSlot(ItemShot& shot, const SoundSlot& slot) {
    if (!slot.set) return;
    shot.set = slot.set;
    shot.min_interval = math_MulFixRound(slot.value_a, kDefTicksPerSecond);
    shot.max_interval = math_MulFixRound(slot.value_b, kDefTicksPerSecond);
}

// Gives the slots that the item's objects will take their other sounds from.
const SoundSlot* TakeFromProfile(ItemSounds& sounds, const SoundProfile* profile) {
    if (!profile) {
        const SoundProfile* fallback = sfx_FindProfile("default");
        return fallback ? fallback->slots.data() : nullptr;
    }
    ForEachSound(sounds, [&](auto& sound, size_t slot) { TakeFromSlot(sound, profile->slots[slot]); });
    return profile->slots.data();
}

void ResolveSounds(ItemSounds& sounds) {
    sounds.slots = TakeFromProfile(sounds, sounds.profile);
    sounds.female_slots = TakeFromProfile(sounds, sounds.female_profile);
    ForEachSound(sounds, [](ItemSound& sound, size_t) {
        if (!sound.name.empty()) sound.set = sfx_FindSound(sound.name);
    });
    sounds.has_shots = false;
    for (const ItemShot& shot : sounds.shots) sounds.has_shots |= shot.set != nullptr;
}

unsigned LowBits(const void* address) { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(address)); }

void DumpItem(std::FILE* out, const ItemDefS& item) {
    std::fprintf(out, "  name = %s  // defination name\n", item.name.c_str());
    std::fprintf(out, "  type_id = %i\n", item.type_id);
    std::fprintf(out, "  attrib = %i\n", static_cast<int>(item.attrib.Bits()));
    std::fprintf(out, "  attrib2 = %i\n", static_cast<int>(item.attrib2.Bits()));
    std::fprintf(out, "  type = %i\n", static_cast<int>(item.type));
    std::fprintf(out, "  graphicName = %s\n", item.graphicName.c_str());
    std::fprintf(out, "  huskName = %s\n", item.huskName.c_str());
    std::fprintf(out, "  shadowName = %s\n", item.shadowName.c_str());
    std::fprintf(out, "  graphic ptr = %08X\n", LowBits(item.graphic));
    std::fprintf(out, "  graphicx ptr = %08X\n", LowBits(item.graphicx));
}

}  // namespace

int ItemTable::Capacity() const {
    return blocks_.empty() ? 0 : kFirstBlock + static_cast<int>(blocks_.size() - 1) * kFurtherBlock;
}

ItemDefS& ItemTable::operator[](int index) const {
    assert(index >= 0 && index < count_);
    if (index < kFirstBlock) return blocks_[0][index];
    const int beyond = index - kFirstBlock;
    return blocks_[1 + beyond / kFurtherBlock][beyond % kFurtherBlock];
}

void item_FreeAll() {
    for (ItemDefS* block : ItemDef.blocks_) mem_Free(block);
    ItemDef = {};
}

void item_Grow(int extra) {
    if (extra < ItemDef.Capacity() - ItemDef.Count()) return;

    const bool first = ItemDef.blocks_.empty();
    void* block = mem_Alloc(sizeof(ItemDefS) * (first ? kFirstBlock : kFurtherBlock), 16, 0, "Item Defs");
    if (!block) return;
    ItemDef.blocks_.push_back(static_cast<ItemDefS*>(block));
    if (first) return;
    sys_ErrLog(
        text_Format("Items: item memory expanded, allocated %i, used %i", {ItemDef.Capacity(), ItemDef.Count()}));
}

int item_AddRecord() {
    item_Grow(0);
    if (ItemDef.Count() == ItemDef.Capacity()) return -1;
    const int index = ItemDef.count_++;
    item_Grow(0);

    ItemDefS* item = new (&ItemDef[index]) ItemDefS{};
    item->sounds.profile = item->sounds.female_profile = sfx_FindProfile("default");
    if (item->sounds.profile) item->sounds.slots = item->sounds.female_slots = item->sounds.profile->slots.data();
    return index;
}

int item_IndexById(int32_t type_id) {
    return FirstIndexWhere([&](const ItemDefS& item) { return item.type_id == type_id; }, 0);
}

int item_FindByName(std::string_view name) {
    return FirstIndexWhere([&](const ItemDefS& item) { return str_EqualNoCase(item.name.view(), name); }, -1);
}

int item_IndexBySid(std::string_view sid) { return IndexOfSid(sid, 0); }

ItemDefS* item_FindBySid(std::string_view sid) {
    const int index = IndexOfSid(sid, -1);
    return index < 0 ? nullptr : &ItemDef[index];
}

void item_LoadNames(const TextTable* texts) {
    for (ItemDefS& item : ItemDef) {
        const char* name = text_Find(texts, "Item Names", text_Format("STR_ITM%04i", {item.type_id}));
        if (name) item.name = name;
    }
    spawnlist_Resolve();  // the motor pool offers them by these names
}

void item_ResolveSounds() {
    for (ItemDefS& item : ItemDef) ResolveSounds(item.sounds);
}

void item_ClearSoundRefs() {
    for (ItemDefS& item : ItemDef) ForEachSound(item.sounds, [](ItemSound& sound, size_t) { sound.set = nullptr; });
}

void item_ClearLoadedModels() {
    for (ItemDefS& item : ItemDef) {
        item.graphic = item.graphicx = item.husk_final = nullptr;
        item.enemy_model = item.display_model = nullptr;
        item.shadow_material = nullptr;
    }
}

void item_ApplyToObject(DCB& object) {
    if (object.type_index <= 0 || object.type_index >= ItemDef.Count()) return;

    ItemDefS& item = ItemDef[object.type_index];
    object.def = &item;
    object.ai_fn = item.ai.think;
    object.move_fn = item.move_fn;
    object.graphic = item.graphic;
    object.graphicx = item.graphicx;
    object.husk_final = item.husk_final;
    object.destroy_delay = item.destroy_timing[0];
    object.hit_points = item.hit_points;
    object.ammo_class1 = item.mana;
    if (item.ai.init && item.ai.init != item_ApplyToObject) item.ai.init(object);
}

void item_DumpDcb(std::FILE* out, const DCB& object) {
    std::fprintf(out, "type_index = %i  // index into ItemDef.Item\n", object.type_index);
    std::fprintf(out, "ItemDefS ptr = %08X  // pointer into ItemDef.Item\n", LowBits(object.def));
    if (object.def) DumpItem(out, *object.def);
    std::fprintf(out, "net_id = %i // player id or dcb id\n", object.net_id);
    std::fprintf(out, "ssn = %i // dcb id\n", object.ssn);
    std::fprintf(out, "graphic ptr = %08X  // pointer to graphic\n", LowBits(object.graphic));
    std::fprintf(out, "graphicx ptr = %08X  // pointer to husk\n", LowBits(object.graphicx));
    std::fprintf(out, "DCB name = %s // item name\n", object.name.c_str());
    std::fprintf(out, "ammo type = %i\t// ammo type\n", object.ammo_type);
}
