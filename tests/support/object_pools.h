// tests/support/object_pools.h
#pragma once

#include "code/dcb_pool.h"

// Empty object pools for as long as this lives.
struct ObjectPools {
    ObjectPools() { dcb_PoolsAlloc(); }
    ObjectPools(const ObjectPools&) = delete;
    ObjectPools& operator=(const ObjectPools&) = delete;
    ~ObjectPools() { dcb_PoolsFree(); }

    // A live object in the pool's next slot, all zero but for its item. The pool must have room.
    DCB& Add(PoolId pool, ItemDefS* item = nullptr) const {
        DCB& object = *dcb_PoolFindFree(pool, Reuse::kNo);
        object.type_index = 1;
        object.def = item;
        return object;
    }
};
