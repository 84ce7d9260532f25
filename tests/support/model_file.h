// tests/support/model_file.h
//
// A model file of one level of detail, taken apart so that a test can change its chunks by hand:
//
//     ModelFile file(BoxPlan());
//     file.Set<uint32_t>("GHDR", 16, 3);
//     folder.Put("box.3di", file.Encode());
#pragma once

#include <cstring>
#include <map>
#include <string>

#include "tools/models/model_plan.h"

// A cube of two metres about the origin, and nothing else: one part, one material with "box.tga", 24 vertices.
models::ModelPlan BoxPlan();

// A little of everything: part 1 rolls by "VEHICLE_WHEELS" and carries the point "Hub" and a lamp; part 0 has a solid;
// occluder 0 is a tetrahedron and occluder 1 a portal of room 1.
models::ModelPlan CartPlan();

struct ModelFile {
    explicit ModelFile(const models::ModelPlan& plan);

    // At an offset in the chunk's payload, which grows, or comes into being, as needed.
    template <class Value>
    ModelFile& Set(const std::string& tag, size_t offset, const Value& value) {
        Bytes& payload = leaves[tag];
        if (payload.size() < offset + sizeof value) payload.resize(offset + sizeof value);
        std::memcpy(payload.data() + offset, &value, sizeof value);
        return *this;
    }

    Bytes Encode() const;

    std::map<std::string, Bytes> leaves;
    uint32_t version = 0x0103;
    int level_copies = 1;
    bool branches = true;  // else what belongs under RDTA, CDTA and OCCL stands in the root
};
