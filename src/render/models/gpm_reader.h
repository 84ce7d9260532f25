// render/models/gpm_reader.h
//
// Reads a ".3DI" file (render/models/gpm_format.h) for the model cache, from which everybody else gets their models.
// A file is refused when a chunk is missing, a count exceeds its table, or an index that will be used leads nowhere.
#pragma once

#include <string>
#include <string_view>

struct GpmModel;

struct GpmReadResult {
    std::string fault;  // empty after success, else what is wrong: "VERT: 9 records, room for 3"

    explicit operator bool() const { return fault.empty(); }
};

// Fills an empty model, with unbound materials. After a failure it is partly filled, and only good for freeing.
GpmReadResult modelgpm_ReadFile(std::string_view path, GpmModel& model);
