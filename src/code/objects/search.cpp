// code/objects/search.cpp
#include "code/objects/search.h"

DCB* dcb_FindByKeyInPool(PoolId pool, int32_t ssn) {
    for (DCB& object : dcb_Objects(pool)) {
        if (object.def && object.ssn == ssn) return &object;
    }
    return nullptr;
}

DCB* dcb_FindByKeyInPools(std::initializer_list<PoolId> pools, int32_t ssn) {
    for (const PoolId pool : pools) {
        if (DCB* object = dcb_FindByKeyInPool(pool, ssn)) return object;
    }
    return nullptr;
}

DCB* dcb_FindByKey(int32_t ssn) {
    using enum PoolId;
    return dcb_FindByKeyInPools({kPeople, kVehicles, kStatics, kMarkers, kWaypoints}, ssn);
}
