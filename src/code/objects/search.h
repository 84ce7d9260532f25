// code/objects/search.h
//
// Finding objects by the key that missions and scripts know them by. All answer the first match, or null.
#pragma once

#include <initializer_list>

#include "code/dcb_pool.h"

DCB* dcb_FindByKeyInPool(PoolId pool, int32_t ssn);
DCB* dcb_FindByKeyInPools(std::initializer_list<PoolId> pools, int32_t ssn);
DCB* dcb_FindByKey(int32_t ssn);  // in every pool
