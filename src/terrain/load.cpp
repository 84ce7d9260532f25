// terrain/load.cpp
#include "terrain/load.h"

#include <algorithm>
#include <bit>

#include "core/error_log.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "glib/device/caps.h"
#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "glib/textures/texture.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "picture/shadows/shadow.h"
#include "settings/game_cfg.h"
#include "terrain/draw.h"
#include "terrain/ground/height_map.h"
#include "terrain/ground/scorches.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/ground/tiles.h"
#include "terrain/patches/lod_storage.h"
#include "terrain/patches/quad_tree.h"
#include "terrain/plants/foliage_defs.h"
#include "terrain/sky/env_def.h"

Terrain TerrainState;

namespace {

std::string TileInfoName(std::string_view name) {
    return !name.empty() && str_IsPlainFileName(name) ? sys_ChangeExt(FileExt("TIL"), name) : "";
}

// A client sees as far as the others whatever its machine, or it would be shot from out of the haze. A dedicated server
// sets the haze for clients.
int32_t MaxFogDistance() {
    const bool for_clients = NetGame.IsClient() || NetGame.IsDedicated();
    return (for_clients || GLib::GetDisplayCaps().Has(kCapsHardwareTransform) ? 1024 : 768) * kFixOne;
}

ShaderLevel ChooseShaderLevel() {
    const GDisplayCaps caps = GLib::GetDisplayCaps();
    if (!caps.Has(kCapsDriverLevel8)) return ShaderLevel::kFixedFunction;
    if (caps.Has(kCapsPixelShaders14) && TerrainState.detail.texture_detail >= 2) return ShaderLevel::kPixelShader14;
    return caps.Has(kCapsPixelShaders) ? ShaderLevel::kPixelShader11 : ShaderLevel::kFixedFunction;
}

SurfaceMap LoadSurfaceMap(const std::string& file, const char* block_name) {
    PffImage8 image;
    if (file.empty() || ImportPCXFromPff(image, file) != ImportResult::kOk) return {};

    const int side = static_cast<int>(std::bit_floor<uint32_t>(image.width));
    if (side == 0 || side > kMapSize || image.height < side) {
        sys_ReportError("\"%s\": a terrain map must be square and less than 2048 wide", file.c_str());
        return {};
    }
    mem_SetName(image.pixels.data(), block_name);
    mem_SetOwner(image.pixels.data(), kTerrainOwner);
    return {std::move(image.pixels), image.width, std::countr_zero<uint32_t>(kMapSize / side)};
}

void polytrn_LoadCharMap() { TerrainState.char_map = LoadSurfaceMap(TerrainState.def.char_map, "PolyTrn Charmap"); }

void polytrn_LoadFoliageMap() {
    TerrainState.foliage_map = LoadSurfaceMap(TerrainState.def.foliage_map, "PolyTrn Foliagemap");
    for (uint8_t& byte : TerrainState.foliage_map.bytes) byte = foliage_MatchMask(byte);
}

bool LoadHeights() {
    TerrainState.heights = mem_AllocArray<uint16_t>(kMapSize * kMapSize, "PolyTrn Depth", kTerrainOwner);
    if (!TerrainState.heights) {
        sys_AddError(LoadError::kOutOfMemory, "depthmap", "Polytrn");
        return false;
    }
    vid_RedrawLoadProgress();
    polytrn_LoadLodStorage(TerrainState.def.lod_storage);
    vid_RedrawLoadProgress();
    return polytrn_BuildDepthMips();
}

}  // namespace

void polytrn_Load(int32_t water_override) {
    const QualitySettings& quality = GameCfg.quality;
    polytrn_SetDetail(static_cast<float>(quality.terrain_polydetail + 1) / 4, quality.shadow_quality,
                      quality.terrain_texdetail);
    polytrn_SetLightColor(EnvDef.terrain_color);
    EnvDef.max_fog_distance = MaxFogDistance();
    if (water_override < 0) EnvDef.water_level = water_override << 1 >> 1;
    shadow_SetQuality(quality.shadow_quality);
    vid_RedrawLoadProgress();

    TerrainDef def = polytrn_Def();
    def.mission_tile_info = TileInfoName(MissionFileName);
    def.tile_info = TileInfoName(def.tile_info);
    foliage_CopyDefs(def.foliage);
    polytrn_Setup(def);
    vid_RedrawLoadProgress();
    polytrn_RestartEnvCube();
}

void polytrn_Setup(const TerrainDef& def) {
    polytrn_FreeMaps();
    TerrainState.def = def;
    TerrainState.tile_texture_size = def.large_tile_textures ? 256 : 128;
    TerrainState.shader_level = ChooseShaderLevel();
    // Its passes need more than 16 bits of depth, and our devices have no less than 24.
    TerrainState.split_color_map = TerrainState.shader_level != ShaderLevel::kFixedFunction;
    polytrn_LoadTileKinds();  // a machine that makes no textures needs them too

    if (!LoadHeights()) return;
    TerrainState.sectors = def.sectors;
    vid_RedrawLoadProgress();
    polytrn_LoadCharMap();
    polytrn_LoadFoliageMap();
    vid_RedrawLoadProgress();
    polytrn_BuildQuadTree();
    vid_RedrawLoadProgress();
    if (!polytrn_LoadTileInfo(def.mission_tile_info)) polytrn_LoadTileInfo(def.tile_info);
}

void polytrn_SetDetail(float detail, int shadow_quality, int texture_detail) {
    detail = std::clamp(detail, 0.0f, 1.0f);
    const uint32_t texture_flags = texture_detail > 2 ? 0 : texture_detail > 0 ? kTexHalve : kTexHalveTwice;
    TerrainState.detail = {detail, detail * 0.8f + 0.2f, shadow_quality, texture_detail, texture_flags};
}

void polytrn_SetLightColor(Argb rgb) {
    TerrainState.light_color = 0xFF000000 | rgb;
    TerrainState.half_light_color = 0xFF000000 | (rgb >> 1 & 0x7F7F7F);
}

void polytrn_ResetRects() {
    polytrn_ClearScorches();
    polytrn_InvalidateAllTiles();
    shadow_SetQuality(TerrainState.detail.shadow_quality);
    polytrn_RestartEnvCube();
}

void polytrn_FreeMaps() {
    TerrainState.sectors = {};
    polytrn_ClearScorches();
    polytrn_FreeTileInfo();
    TerrainState.heights = {};
    TerrainState.char_map = {};
    TerrainState.foliage_map = {};
    TerrainState.lit_colors = {};
    TerrainState.pyramid = {};
    polytrn_FreeQuadTree();
    polytrn_FreeLodStorage();
}
