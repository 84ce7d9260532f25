// code/saved_fields.h
//
// The records of a saved game. A record has a fixed layout, in which objects stand as handles and the player's weapon
// slots as numbers. One function that lists the members serves both directions:
//
//     void Layout(auto& soldier, auto& io) {
//         io(4, soldier.loc, soldier.flags);       // from byte 4 on, each as wide as it is
//         io.Words(144, soldier.mission_group);    // narrower members in a signed word each
//     }
//
//     SavedWriter writer(record);   Layout(soldier, writer);
//     SavedReader reader(record);   Layout(soldier, reader);   if (!reader.Sound()) ...
#pragma once

#include <array>
#include <cassert>
#include <span>
#include <vector>

#include "code/dcb_pool.h"
#include "code/weapons/weapondef.h"
#include "core/byte_reader.h"
#include "weapons/local_player.h"

// The record must be long enough for what it is given, and no byte is given twice. A switch, an object and a slot take
// a word each.
class SavedWriter {
public:
    explicit SavedWriter(std::span<uint8_t> record) : record_(record), taken_(record.size()) {}

    void operator()(size_t offset, const auto&... members) { at_ = offset, (Put(members), ...); }
    void Words(size_t offset, const auto&... members) { at_ = offset, (Put(static_cast<int32_t>(members)), ...); }
    void Bytes(size_t offset, const auto&... switches) { at_ = offset, (Put<uint8_t>(switches), ...); }

private:
    template <class Plain>
    void Put(const Plain& value) {
        std::memcpy(record_.subspan(at_, sizeof value).data(), &value, sizeof value);
        for (const size_t end = at_ + sizeof value; at_ < end; ++at_) {
            assert(!taken_[at_]);
            taken_[at_] = true;
        }
    }
    void Put(bool on) { Put<int32_t>(on); }
    void Put(DCB* object) { Put<uint32_t>(dcb_GetHandle(object)); }
    void Put(InvSlot* slot) { Put<int32_t>(slot && slot->weapon ? slot->weapon->SlotNumber() : 0); }
    template <size_t kCount>
    void Put(const std::array<DCB*, kCount>& objects) {
        for (DCB* object : objects) Put(object);
    }

    std::span<uint8_t> record_;
    std::vector<bool> taken_;
    size_t at_ = 0;
};

// Any bytes may be given. What names no object or no slot becomes null.
class SavedReader {
public:
    explicit SavedReader(ByteSpan record) : in_(record) {}

    // False when the record was too short, or had a handle that names nothing.
    bool Sound() const { return in_.Ok() && handles_sound_; }

    void operator()(size_t offset, auto&... members) { in_.Seek(offset), (Get(members), ...); }
    void Words(size_t offset, auto&... members) {
        in_.Seek(offset), ((members = static_cast<std::remove_reference_t<decltype(members)>>(in_.I32())), ...);
    }
    void Bytes(size_t offset, auto&... switches) { in_.Seek(offset), ((switches = in_.U8() != 0), ...); }

private:
    template <class Plain>
    void Get(Plain& value) {
        value = in_.Read<Plain>();
    }
    template <class Element, size_t kCount>
    void Get(Element (&elements)[kCount]) {
        for (Element& element : elements) Get(element);
    }
    void Get(bool& on) { on = in_.I32() != 0; }
    void Get(DCB*& object) {
        const uint32_t handle = in_.U32();
        object = handle < kNoHandle ? dcb_FromHandle(static_cast<DcbHandle>(handle)) : nullptr;
        handles_sound_ &= object || handle == kNoHandle;
    }
    void Get(InvSlot*& slot) {
        const uint32_t number = in_.U32();
        slot = number != 0 && LocalPlayer.slots && number < LocalPlayer.slots->size() ? &(*LocalPlayer.slots)[number]
                                                                                      : nullptr;
    }
    template <size_t kCount>
    void Get(std::array<DCB*, kCount>& objects) {
        for (DCB*& object : objects) Get(object);
    }
    template <size_t kLength>
    void Get(FixedText<kLength>& text) {
        text = in_.Text(kLength + 1);
    }

    ByteReader in_;
    bool handles_sound_ = true;
};
