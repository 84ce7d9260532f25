// render/scene/visibility.cpp
#include "render/scene/visibility.h"

#include "code/dcb_pool.h"

std::optional<Room> render_RoomOf(uint32_t reference) {
    DCB* building = reference ? dcb_Pool(PoolId::kStatics).Slot(static_cast<int>(reference >> 20)) : nullptr;
    if (!building) return std::nullopt;
    return Room{building, static_cast<int>(reference >> 12 & 31)};
}

std::optional<Room> render_RoomOf(const DCB& object) { return render_RoomOf(object.interior_refs[0]); }
