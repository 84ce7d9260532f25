// code/dcb.cpp
#include "code/dcb.h"

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/error_log.h"

namespace {

bool IsIn(const DCB* object, PoolId pool) { return dcb_Pool(pool).Holds(object); }

bool HasType(const DCB& object, ItemType type) { return object.def && object.def->type == type; }

void LogWrongPoolOnce(const DCB& object, const char* needed) {
    if (!object.def || object.def->wrong_pool_logged) return;
    object.def->wrong_pool_logged = true;
    sys_ReportError("Item \"%s\" has a class for %s, but is not placed as one", object.def->name.c_str(), needed);
}

}  // namespace

const PersonDcb* AsPerson(const DCB* object) {
    return IsIn(object, PoolId::kPeople) ? static_cast<const PersonDcb*>(object) : nullptr;
}

const VehicleDcb* AsVehicle(const DCB* object) {
    const bool has_record = IsIn(object, PoolId::kVehicles) || IsIn(object, PoolId::kStatics);
    return has_record ? static_cast<const VehicleDcb*>(object) : nullptr;
}

PersonDcb* AsPerson(DCB* object) { return const_cast<PersonDcb*>(AsPerson(static_cast<const DCB*>(object))); }

VehicleDcb* AsVehicle(DCB* object) { return const_cast<VehicleDcb*>(AsVehicle(static_cast<const DCB*>(object))); }

PersonDcb* dcb_RequirePerson(DCB& object) {
    PersonDcb* person = AsPerson(&object);
    if (!person) LogWrongPoolOnce(object, "a person");
    return person;
}

VehicleDcb* dcb_RequireVehicle(DCB& object) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle) LogWrongPoolOnce(object, "a vehicle or structure");
    return vehicle;
}

bool dcb_IsVehicle(const DCB& object) { return HasType(object, ItemType::kVehicle); }

bool dcb_IsPerson(const DCB& object) { return HasType(object, ItemType::kPerson); }

bool dcb_IsPowerup(const DCB& object) {
    return HasType(object, ItemType::kObject) && object.def->attrib.Has(ItemAttrib::kPowerup);
}

bool dcb_IsEWeapCarrier(const DCB& object) {
    return object.def && !dcb_IsVehicle(object) && object.def->attrib.Has(ItemAttrib::kEWeap);
}
