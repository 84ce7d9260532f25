// terrain/ground/terrain_def.cpp
#include "terrain/ground/terrain_def.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "core/error_log.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "mission/mission_header.h"
#include "session/screens/screenshot.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_load.h"

namespace {

TerrainDef g_def;

constexpr size_t kMaxNameLength = 255;

struct Reading {
    TerrainDef def;
    bool in_foliage = false;
    int closed_foliage = 0;
};

void ReadName(std::string& name, const ParseTokens& line) {
    if (line.Has(1)) name = std::string_view(line.Word(1)).substr(0, kMaxNameLength);
}

void ReadTileStrip(TerrainDef& def, const ParseTokens& line) {
    ReadName(def.tile_strip, line);
    if (!def.tile_strip.empty()) def.tile_strip_def = sys_ChangeExt(FileExt("DAV"), def.tile_strip);
}

void ReadSectorRow(TerrainDef& def, const ParseTokens& line) {
    const int row = def.sector_rows++;
    if (row >= kSectorTableSize) return;
    for (int column = 0; column < std::min(def.sector_count, kSectorTableSize); ++column) {
        const int32_t image = line.Int(1 + column);
        def.sectors[row][column] = image >= 1 && image <= kQuadrants ? image : 0;
    }
}

template <int Quadrant>
void ReadLock(TerrainDef& def, const ParseTokens& line) {
    def.locks[Quadrant] = {line.Int(1) != 0, line.Int(2) != 0};
}

void ReadOrigin(TerrainDef& def, const ParseTokens& line) {
    def.origin_x = line.Int(1);
    def.origin_y = line.Int(2);
}

void ReadMatch(FoliageDef& foliage, const ParseTokens& line) {
    for (int i = 0; i < std::ssize(foliage.match) && line.Has(1 + i); ++i) foliage.match[i] = line.Int(1 + i);
}

void ReadAttributes(FoliageDef& foliage, const ParseTokens& line) {
    for (int i = 1; i <= 7; ++i) {
        foliage.force_on |= line.Is(i, "forceon");
        foliage.shadow |= line.Is(i, "shadow");
    }
}

template <auto Field>
constexpr auto kName = [](auto& record, const ParseTokens& line) { ReadName(record.*Field, line); };

template <auto Field>
constexpr auto kNumber = [](auto& record, const ParseTokens& line) { record.*Field = line.Int(1); };

template <class Record>
struct Key {
    const char* word;
    void (*read)(Record&, const ParseTokens&);
};

constexpr Key<TerrainDef> kTerrainKeys[] = {
    {"polytrn_depthmap", kName<&TerrainDef::depth_map>},
    {"polytrn_colormap", kName<&TerrainDef::color_map>},
    {"polytrn_detailmap", kName<&TerrainDef::detail_map>},
    {"polytrn_detailmap_c1", kName<&TerrainDef::detail_map_c1>},
    {"polytrn_detailmap_c2", kName<&TerrainDef::detail_map_c2>},
    {"polytrn_detailmap_c3", kName<&TerrainDef::detail_map_c3>},
    {"polytrn_detailmap2", kName<&TerrainDef::detail_map2>},
    {"polytrn_detailmapdist", kName<&TerrainDef::detail_map_dist>},
    {"polytrn_detailmapdist2", kName<&TerrainDef::detail_map_dist2>},
    {"polytrn_detailblendmap", kName<&TerrainDef::blend_map>},
    {"polytrn_charmap", kName<&TerrainDef::char_map>},
    {"polytrn_polydata", kName<&TerrainDef::lod_storage>},
    {"polytrn_tilestrip", ReadTileStrip},
    {"polytrn_tileinfo", kName<&TerrainDef::tile_info>},
    {"polytrn_foliagemap", kName<&TerrainDef::foliage_map>},
    {"polytrn_wrapx", kNumber<&TerrainDef::wrap_x>},
    {"polytrn_wrapy", kNumber<&TerrainDef::wrap_y>},
    {"polytrn_detaildensity", kNumber<&TerrainDef::detail_density>},
    {"polytrn_detaildensity2", kNumber<&TerrainDef::detail_density2>},
    {"polytrn_sectorcount", kNumber<&TerrainDef::sector_count>},
    {"polytrn_sectors", ReadSectorRow},
    {"polytrn_scale", kNumber<&TerrainDef::scale>},
    {"polytrn_origin", ReadOrigin},
    {"lock_topleft", ReadLock<0>},
    {"lock_bottomleft", ReadLock<1>},
    {"lock_topright", ReadLock<2>},
    {"lock_bottomright", ReadLock<3>},
};

constexpr Key<FoliageDef> kFoliageKeys[] = {
    {"graphic", kName<&FoliageDef::graphic>},
    {"stampdown_file", kName<&FoliageDef::stampdown_file>},
    {"stampdown_color", kNumber<&FoliageDef::stampdown_color>},
    {"color_lower", kNumber<&FoliageDef::color_lower>},
    {"color_upper", kNumber<&FoliageDef::color_upper>},
    {"stampdown_radius",
     [](FoliageDef& f, const ParseTokens& line) {
         f.stampdown_radius = math_Trunc(std::round(line.Real(1) * kFixOne));
     }},
    {"match", ReadMatch},
    {"attrib", ReadAttributes},
};

// False when the word is in no table: it may still be the environment's.
template <class Record, size_t N>
bool ApplyKey(const Key<Record> (&keys)[N], Record& record, const ParseTokens& line) {
    for (const Key<Record>& key : keys) {
        if (!line.Is(0, key.word)) continue;
        key.read(record, line);
        return true;
    }
    return false;
}

bool polytrn_DefCallback(Reading& reading, const ParseTokens& line) {
    if (!reading.in_foliage) {
        reading.in_foliage = line.Is(0, "foliage");
        return reading.in_foliage || ApplyKey(kTerrainKeys, reading.def, line);
    }
    if (reading.closed_foliage == kFoliageTypes) return false;  // a fifth block never ends
    if (!line.Is(0, "end")) return ApplyKey(kFoliageKeys, reading.def.foliage[reading.closed_foliage], line);
    reading.in_foliage = false;
    ++reading.closed_foliage;
    return true;
}

void UseMissionTileStrip(TerrainDef& def) {
    const std::string_view name = BmsHeader.tile_set.view();
    if (name.empty() || !str_IsPlainFileName(name)) return;
    def.tile_strip = sys_ChangeExt(FileExt("TGA"), name);
    def.tile_strip_def = sys_ChangeExt(FileExt("DAV"), name);
}

bool FitsSectorTable(int32_t count) {
    return count == 0 || (count <= kSectorTableSize && count > 0 && std::has_single_bit<uint32_t>(count));
}

// Null when nothing is.
const char* WhatIsWrong(const TerrainDef& def) {
    if (def.color_map.empty()) return "no \"polytrn_colormap\"";
    if (def.detail_map.empty()) return "no \"polytrn_detailmap\"";
    if (def.lod_storage.empty()) return "no \"polytrn_polydata\"";
    if (!FitsSectorTable(def.sector_count) || !FitsSectorTable(def.sector_rows)) {
        return "the sectors must come in 1, 2, 4, 8 or 16 columns and rows";
    }
    return nullptr;
}

void polytrn_FillSectorTable(TerrainDef& def) {
    if (def.sector_count == 0 || def.sector_rows == 0) return;
    const auto given = [](int index, int count, bool wrap) {
        return wrap ? index % count : std::min(index, count - 1);
    };
    for (int row = 0; row < kSectorTableSize; ++row) {
        for (int column = 0; column < kSectorTableSize; ++column) {
            def.sectors[row][column] =
                def.sectors[given(row, def.sector_rows, def.wrap_y)][given(column, def.sector_count, def.wrap_x)];
        }
    }
}

}  // namespace

bool polytrn_LoadDef(MapNames names) {
    g_def = {};
    env_SetDefaults();
    Reading reading;
    const auto read_terrain_key = [&](const ParseTokens* line, int) { return polytrn_DefCallback(reading, *line); };
    if (!env_Load(read_terrain_key, names)) return false;

    TerrainDef& def = reading.def;
    if (const char* problem = WhatIsWrong(def)) {
        sys_ReportError("terrain \"%s\": %s", std::string(names.terrain).c_str(), problem);
        return false;
    }
    if (def.detail_density == 0) def.detail_density = TerrainDef().detail_density;
    def.large_tile_textures = GameCfg.quality.terrain_texdetail > 2 || ss_CaptureFlag;
    UseMissionTileStrip(def);
    polytrn_FillSectorTable(def);
    g_def = std::move(def);
    return true;
}

const TerrainDef& polytrn_Def() { return g_def; }
