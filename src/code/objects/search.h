// code/objects/search.h
//
// Finding objects by the key and the group that missions and scripts know them by.
#pragma once

#include <initializer_list>

#include "code/dcb_pool.h"

// The first match, or null.
DCB* dcb_FindByKeyInPool(PoolId pool, int32_t ssn);
DCB* dcb_FindByKeyInPools(std::initializer_list<PoolId> pools, int32_t ssn);
DCB* dcb_FindByKey(int32_t ssn);  // in every pool

// Visits the members of a mission group, pool by pool. They may be freed meanwhile.
void dcb_ForEachInGroup(std::initializer_list<PoolId> pools, int32_t group, auto visit) {
    for (const PoolId pool : pools) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.mission_group == group) visit(object);
        }
    }
}
