// browser/caches/pictures.cpp
#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "browser/caches.h"
#include "browser/http/cache.h"
#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "glib/images/image.h"
#include "glib/images/image_import.h"
#include "glib/materials/material.h"
#include "glib/text/text_draw.h"
#include "glib/textures/texture.h"

namespace {

constexpr char kPlaceholderFile[] = "temp_art.png";

// Of those from the web, where a few bytes may unfold to anything.
constexpr int64_t kMostWebPixels = 2048 * 2048, kMostWebPixelsInAll = 8 * kMostWebPixels;
constexpr ptrdiff_t kMostWebPictures = 1024;

enum class Source { kFile, kDownload, kMemory, kPair };

struct CachedPicture {
    std::string name;  // the file's, also for one from the web
    ImageOptions options;
    Source source = Source::kFile;
    bool failed = false;
    GSize size;
    GHeld<GImage> sprite;  // either this or the sheet, when it is built
    GSheet sheet;
    std::vector<Argb> pixels = {};  // kMemory
    int first = 0, second = 0;      // kPair
    int second_key = 0;

    bool IsBuilt() const { return sprite.Get() || sheet.material.Get(); }
};

std::vector<CachedPicture> g_pictures;
CachedPicture g_placeholder;  // drawn for those that are still on their way
std::set<std::string> g_missing;

// Textures are shared by name, and two pictures of one name may differ.
std::string TextureName(const CachedPicture& picture) {
    static uint32_t g_textures_made = 0;
    return "page:" + std::to_string(++g_textures_made) + ":" + picture.name;
}

void Free(CachedPicture& picture) {
    GImage::Destroy(picture.sprite.Get());
    picture.sprite = {};
    picture.sheet.Free();
}

bool Upload(CachedPicture& picture, std::span<const Argb> pixels, GSize size) {
    Free(picture);
    picture.size = size;
    const ImageOptions& options = picture.options;
    if (options.as_texture) {
        const GPixels record = {pixels, GFormatIndex::Argb, size.width, size.height,
                                options.texture_flags | kTexOneLevel};
        picture.sheet = GSheet::Make(TextureName(picture), record, options.format);
        return picture.IsBuilt();
    }
    GImage* sprite = GImage::Create();
    sprite->SetLabel(picture.name);
    const GImageFlags flags = {options.format, kTexNoEffect | kTexOneLevel};
    const int frame_height = options.frame_height > 0 ? options.frame_height : size.height;
    if (sprite->UploadAnimated(pixels, size, frame_height, flags) != GERR_OK) {
        GImage::Destroy(sprite);
        return false;
    }
    picture.sprite = sprite;
    return true;
}

// As the file's head tells it.
GSize SizeInFile(std::string_view file) {
    const MemBytes bytes = file_Load(file);
    if (AsText(bytes).starts_with("BFC1")) return {INT32_MAX, 1};  // packed, so that its size is not seen
    ByteReader in(bytes);
    if (str_SuffixNoCase(file, ".png")) {
        in.Skip(16);
        const auto width = static_cast<int>(__builtin_bswap32(in.U32()));
        return {width, static_cast<int>(__builtin_bswap32(in.U32()))};
    }
    if (str_SuffixNoCase(file, ".tga")) {
        in.Skip(12);
        const int width = in.U16();
        return {width, in.U16()};
    }
    in.Skip(4);
    const int left = in.U16(), top = in.U16(), right = in.U16();
    return {right - left + 1, in.U16() - top + 1};
}

bool MayBuild(const CachedPicture& picture) {
    if (!picture.options.from_web) return true;
    const auto pixels_of = [](GSize size) { return int64_t{size.width} * size.height; };
    int64_t others = 0;
    for (const CachedPicture& other : g_pictures) {
        if (other.options.from_web && other.IsBuilt() && &other != &picture) others += pixels_of(other.size);
    }
    const int64_t pixels = others < kMostWebPixelsInAll ? pixels_of(SizeInFile(picture.name)) : kMostWebPixels + 1;
    return pixels >= 0 && pixels <= kMostWebPixels;
}

bool BuildFromFile(CachedPicture& picture) {
    const FoldersFirstScope loose_pictures_win;
    if (!MayBuild(picture)) return false;
    PffImage loaded;
    return ImportPicture(loaded, picture.name) == ImportResult::kOk &&
           Upload(picture, loaded.pixels, {loaded.width, loaded.height});
}

CachedPicture* Ready(int index);

bool BuildPair(CachedPicture& picture) {
    const CachedPicture* first = Ready(picture.first);
    const CachedPicture* second = Ready(picture.second);
    if (!first || !second) return false;
    GTex2D* textures[] = {first->sheet.texture.Get(), second->sheet.texture.Get()};
    if (!textures[0] || !textures[1]) return false;
    picture.sheet.material =
        GLib::CreateMaterialPair(textures[0], textures[1], picture.options.format, picture.second_key);
    picture.size = first->size;
    return picture.IsBuilt();
}

bool Build(CachedPicture& picture) {
    switch (picture.source) {
        case Source::kFile: return BuildFromFile(picture);
        case Source::kDownload: return false;
        case Source::kMemory: return Upload(picture, picture.pixels, picture.size);
        case Source::kPair: return BuildPair(picture);
    }
    return false;
}

// Null when it cannot be had.
CachedPicture* Ready(int index) {
    if (index < 1 || index > std::ssize(g_pictures)) return nullptr;
    CachedPicture& picture = g_pictures[index - 1];
    if (picture.source == Source::kDownload) {
        if (!g_placeholder.IsBuilt() && !g_placeholder.failed) g_placeholder.failed = !BuildFromFile(g_placeholder);
        return g_placeholder.IsBuilt() ? &g_placeholder : nullptr;
    }
    return picture.IsBuilt() || Build(picture) ? &picture : nullptr;
}

// 0 when there is none.
int Find(const CachedPicture& wanted) {
    const auto found = std::ranges::find_if(g_pictures, [&](const CachedPicture& picture) {
        return picture.options == wanted.options && picture.first == wanted.first && picture.second == wanted.second &&
               picture.pixels == wanted.pixels && (wanted.pixels.empty() || picture.size == wanted.size) &&
               str_EqualNoCase(picture.name, wanted.name);
    });
    return found == g_pictures.end() ? 0 : static_cast<int>(found - g_pictures.begin()) + 1;
}

// Its number, or 0 when it cannot be built.
int FindOrAdd(CachedPicture picture) {
    if (const int known = Find(picture)) return known;
    if (!Build(picture)) return 0;
    g_pictures.push_back(std::move(picture));
    return static_cast<int>(g_pictures.size());
}

// When the fetch has failed, the file of an earlier one may still be there.
void OnDownloaded(const std::string& file) {
    for (CachedPicture& picture : g_pictures) {
        if (picture.source != Source::kDownload || picture.name != file) continue;
        picture.failed = !BuildFromFile(picture);
        if (!picture.failed) picture.source = Source::kFile;
    }
}

bool Fetch(std::string_view url, const std::string& file) {
    return cache_Get({}, url, {.keep = true}, [file](std::string_view, ByteSpan) { OnDownloaded(file); });
}

int LoadFromWeb(std::string_view url, const ImageOptions& options) {
    const std::string file = cache_FileName({}, url);
    const CachedPicture wanted = {.name = file, .options = options, .source = Source::kDownload};
    if (const int known = Find(wanted)) {
        CachedPicture& picture = g_pictures[known - 1];
        if (std::exchange(picture.failed, false) && !Fetch(url, file)) picture.failed = true;
        return known;
    }
    const auto is_from_web = [](const CachedPicture& picture) { return picture.options.from_web; };
    if (std::ranges::count_if(g_pictures, is_from_web) >= kMostWebPictures) return 0;
    // It may be there before Fetch returns, so it must be listed by then.
    g_pictures.push_back(wanted);
    if (Fetch(url, file)) return static_cast<int>(g_pictures.size());
    g_pictures.pop_back();
    return 0;
}

}  // namespace

void imgc_Init() {
    imgc_Clear();
    g_placeholder.name = kPlaceholderFile;
    g_placeholder.failed = !BuildFromFile(g_placeholder);
}

int imgc_Load(std::string_view name, const ImageOptions& options) {
    ImageOptions standard = options;
    standard.format |= kImageStandard;
    if (standard.from_web) return LoadFromWeb(name, standard);
    const std::string file(name);
    const int image = FindOrAdd({.name = file, .options = standard});
    if (image == 0 && !file.empty() && g_missing.insert(file).second)  // each row of a list may ask for it
        sys_ReportError("menu picture \"%s\" cannot be read", file.c_str());
    return image;
}

GSize imgc_Size(int image) {
    const CachedPicture* picture = Ready(image);
    return picture ? picture->size : GSize{};
}

void imgc_Draw(int image, const gfx::Rect& area, PageScale scale, int frame, Argb tint) {
    const CachedPicture* picture = Ready(image);
    const GImage* sprite = picture ? picture->sprite.Get() : nullptr;
    if (!sprite) return;
    const gfx::Rect pixels = {math_Trunc(area.left * scale.x), math_Trunc(area.top * scale.y),
                              math_Trunc(area.right * scale.x), math_Trunc(area.bottom * scale.y)};
    sprite->DrawStretched(pixels, font_HalveColor(tint), frame);
}

bool imgc_Select(int image, uint32_t material_flags) {
    const CachedPicture* picture = Ready(image);
    return picture && picture->sheet.Select(material_flags);
}

int imgc_Compose(std::string_view name, int first, int second, uint32_t format, int second_key) {
    return FindOrAdd({.name = std::string(name),
                      .options = {.format = format, .as_texture = true},
                      .source = Source::kPair,
                      .first = first,
                      .second = second,
                      .second_key = second_key});
}

int imgc_FromPixels(std::string_view name, std::span<const Argb> pixels, GSize size, const ImageOptions& options) {
    if (size.width < 1 || size.height < 1) return 0;
    CachedPicture picture = {.name = std::string(name), .options = options, .source = Source::kMemory, .size = size};
    picture.options.as_texture = true;
    picture.pixels.assign(pixels.begin(), pixels.end());
    picture.pixels.resize(size_t(size.width) * size.height);
    return FindOrAdd(std::move(picture));
}

int imgc_CopyRegion(std::string_view name, int source, const gfx::Rect& part, const ImageOptions& options) {
    const CachedPicture* picture = Ready(source);
    if (!picture || part.left < 0 || part.top < 0 || part.left >= part.right || part.top >= part.bottom) return 0;
    const GTex2D* texture = picture->sheet.texture.Get();
    const GSize size = texture ? texture->GetSize() : GSize{};
    if (part.right > size.width || part.bottom > size.height) return 0;

    std::vector<Argb> all(size_t(size.width) * size.height), cut;
    if (GLib::ReadTexturePixels(texture, all) != GERR_OK) return 0;
    for (int y = part.top; y < part.bottom; ++y) {
        const auto row = all.begin() + y * size.width;
        cut.insert(cut.end(), row + part.left, row + part.right);
    }
    return imgc_FromPixels(name, cut, {part.right - part.left, part.bottom - part.top}, options);
}

void imgc_Release() {
    for (CachedPicture& picture : g_pictures) Free(picture);
    Free(g_placeholder);
}

void imgc_Clear() {
    imgc_Release();
    g_pictures.clear();
    g_missing.clear();
    g_placeholder = {};
}
