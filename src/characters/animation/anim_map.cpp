// characters/animation/anim_map.cpp
//
// Reading the maps, and who owns a layer. A layer's tick is in characters/animation/anim_layer.cpp.
#include "characters/animation/anim_map.h"

#include <algorithm>
#include <map>

#include "characters/animation/map_rings.h"
#include "code/items/itemdef.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "render/models/gpm_model.h"

namespace {

// Keeps one root that owns the bone files, maps and layers, and hands out plain pointers into it,
// which hold until the shutdown. A map is read line by line: the first word picks an action's
// ring, the others name bone files that are loaded through a cache. Layers are copies kept on the
// heap, two to an object. The init has to come first, since adding a layer uses the root without a
// test, while loading a map and freeing a layer cope with its absence.
constexpr std::string_view kDefaultMap = "default.adm";
// Counts the extension: a stem of 27 letters and ".bad" make 31 and pass, one of 28 is reported.
constexpr size_t kLongestFileName = 31;

constexpr RenderTag kBoneTag = MakeRenderTag("bone");
constexpr RenderTag kFirstBoneSetTag = MakeRenderTag("bfst");

struct AnimMapRoot {
    std::unique_ptr<BoneFile> failsafe;                      // stands in for a file that cannot be loaded; may be null
    std::map<std::string, std::unique_ptr<BoneFile>> files;  // by name in upper case; null = it could not be loaded
    // Held by pointer, like the layers, so that growth of the vector does not move what callers
    // point to.
    std::vector<std::unique_ptr<AnimMap>> maps;
    std::vector<std::unique_ptr<AnimLayer>> layers;
};

// Null while the maps are down. Not a smart pointer: at the program's exit the heap of its files may be gone already.
AnimMapRoot* g_root = nullptr;

std::string WithExtension(std::string_view name, std::string_view extension) {
    return std::string(str_CutExtension(name)).append(extension);
}

const BoneFile* FileNamed(const std::string& name) {
    // A failed load leaves its null in place, so that name is not tried or logged again and goes
    // straight to the failsafe. The answer is null when there is no failsafe either.
    const auto [place, is_new] = g_root->files.try_emplace(str_UpperCopy(name));
    if (is_new) place->second = bonefile_LoadBonesFile(name);
    return place->second ? place->second.get() : g_root->failsafe.get();
}

// The file that is listed last plays first.
void AddEntry(AnimMap& map, int32_t action, const BoneFile& file) {
    std::vector<AnimEntry>& entries = map.rings[action].entries;
    // Keeps "reset" at one entry: of "a b" only b remains, and a later line replaces it again.
    if (action == kAnimReset) entries.clear();
    // With "a b c" the ring becomes c, b, a, and the cursor starts at c.
    entries.insert(entries.begin(), {&file});
}

void ReadLine(AnimMap& map, const ParseTokens& line) {
    const int32_t action = anim_FindActionName(line.Word(0));
    if (action < 0) return;
    // A word that starts with a slash ends the line, so remarks may follow the names.
    for (int i = 1; i < line.count && line.Word(i)[0] != '/'; ++i) {
        if (line.Word(i)[0] == '\0') continue;
        const std::string name = WithExtension(line.Word(i), ".bad");
        if (name.size() > kLongestFileName) {
            line.Report(i, "the name is too long");
        } else if (const BoneFile* file = FileNamed(name)) {
            AddEntry(map, action, *file);
        }
    }
}

std::unique_ptr<AnimMap> ReadMap(const std::string& name, uint32_t seed) {
    auto map = std::make_unique<AnimMap>();
    map->name = name;
    const auto read_line = [&](const ParseTokens* line, int) {
        if (line) ReadLine(*map, *line);
        return 0;
    };
    ParseASCIIFile(name, read_line, seed);

    const auto is_empty = [](const AnimRing& ring) { return ring.entries.empty(); };
    // Has to come before the failsafe is put in, or a map that gave nothing would pass as one that
    // plays.
    if (std::ranges::all_of(map->rings, is_empty)) return nullptr;
    if (!is_empty(map->rings[kAnimReset])) return map;
    // Reset() takes the front of its ring without a test, so a map without that entry must not get
    // out.
    if (!g_root->failsafe) return nullptr;
    AddEntry(*map, kAnimReset, *g_root->failsafe);
    return map;
}

AnimLayer* Keep(const AnimLayer& layer) {
    return g_root->layers.emplace_back(std::make_unique<AnimLayer>(layer)).get();
}

void FreeLayer(AnimLayer*& layer) {
    // After the shutdown the layer is gone with the root, and clearing the caller's pointer is all
    // that is left to do.
    if (layer && g_root) std::erase_if(g_root->layers, [&](const auto& kept) { return kept.get() == layer; });
    layer = nullptr;
}

}  // namespace

void animmap_Init() {
    if (g_root) {
        for (const auto& layer : g_root->layers) anim_RestartLayer(*layer);
        return;
    }
    g_root = new AnimMapRoot;
    g_root->failsafe = bonefile_LoadBonesFile("failsafe.bad");
}

// The pointer is cleared before the root is destroyed; a second call deletes null, which does
// nothing.
void animmap_Shutdown() { delete std::exchange(g_root, nullptr); }

AnimMap* animmap_Load(std::string_view name, uint32_t seed) {
    if (!g_root || name.empty()) return nullptr;
    std::string file = WithExtension(name, ".adm");
    // Done before the search, so that names without a file share the one default map.
    if (!file_Exists(file)) file = kDefaultMap;

    for (const auto& map : g_root->maps) {
        if (str_EqualNoCase(map->name, file)) return map.get();
    }
    std::unique_ptr<AnimMap> map = ReadMap(file, seed);
    // A map that failed is not remembered, unlike a bone file, and is read again at the next call.
    return map ? g_root->maps.emplace_back(std::move(map)).get() : nullptr;
}

AnimLayer* animmap_AddLayer(AnimMap& map) {
    AnimLayer layer;
    layer.map = &map;
    layer.entry = &map.Reset();
    // The file of "reset" becomes the layer's skeleton, which sets the bone count and reference
    // rotations of its poses.
    layer.file = layer.player.skeleton = layer.entry->file;
    anim_RestartLayer(layer);
    return Keep(layer);
}

void modelgpm_BindRenderHooks(GpmModel* model) {
    if (!g_root || !model) return;
    for (RenderTag& tag : std::span(model->render_tags).first(model->level_count)) {
        if (tag != kFirstBoneSetTag) tag = kBoneTag;
    }
    objdraw_BindModel(*model);
}

void anim_AttachToDcb(DCB& object, AnimMap& map) {
    // Frees the old layers first; otherwise the root would keep them, with no one pointing to
    // them, until the shutdown.
    anim_DetachFromDcb(object);
    object.anim_main = animmap_AddLayer(map);
    object.anim_upper = animmap_AddLayer(map);
    object.anim_queued = object.anim_upper_queued = kAnimReset;
}

void anim_DetachFromDcb(DCB& object) {
    FreeLayer(object.anim_main);
    FreeLayer(object.anim_upper);
}

bool anim_SetUpFromItem(DCB& person) {
    AnimMap* map = person.def ? animmap_Load(person.def->anim_def, kTextSeed) : nullptr;
    if (map) {
        for (GpmModel* model : {person.def->graphic, person.def->graphicx, person.def->enemy_model})
            modelgpm_BindRenderHooks(model);
        if (!person.anim_main) anim_AttachToDcb(person, *map);
    }
    // Asks for the layer, not the map: a person who had layers before passes even if the map did
    // not load.
    return person.anim_main != nullptr;
}

void anim_UnshareLayers(DCB& copy) {
    // The old pointers are overwritten, not freed, because the original still plays those layers.
    // For the same reason this must run before the copy is detached.
    for (AnimLayer** layer : {&copy.anim_main, &copy.anim_upper}) *layer = *layer && g_root ? Keep(**layer) : nullptr;
}
