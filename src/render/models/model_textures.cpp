// render/models/model_textures.cpp
#include "render/models/model_textures.h"

#include <algorithm>
#include <numeric>

#include "core/byte_reader.h"
#include "core/files/chunk.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "glib/images/image_import.h"
#include "glib/textures/texture.h"
#include "render/models/height_maps.h"

std::string ModelTextureFolder;

namespace {

// The graphics layer keeps these two with the texture, and does nothing about them.
constexpr uint32_t kTexFromTga = kTexNoEffect;
constexpr uint32_t kTexNormalMap = 0x1000000;

constexpr Argb kAlphaMask = 0xFF000000, kColorMask = 0x00FFFFFF;

constexpr size_t kStoredSizeOffset = 12, kStoredPixelsOffset = 28;

enum class FileKind { kUnknown, kTga, kMdt, kPcx };

// An image file as somebody named it.
class ImageFile {
public:
    explicit ImageFile(std::string_view name) {
        const size_t dot = std::min(name.find('.'), name.size());
        const std::string extension = str_UpperCopy(name.substr(dot, 4));
        stem_ = ModelTextureFolder + std::string(name.substr(0, dot));
        path_ = stem_ + std::string(name.substr(dot, 4));
        if (extension == ".TGA") kind_ = FileKind::kTga;
        if (extension == ".MDT") kind_ = FileKind::kMdt;
        if (extension == ".PCX") kind_ = FileKind::kPcx;
    }

    FileKind Kind() const { return kind_; }
    uint32_t Flags() const { return kind_ == FileKind::kPcx ? 0 : kTexFromTga; }
    std::string DdsPath() const { return stem_ + ".dds"; }

    // A loose file that a modder has put in front of the archives also goes before their ".dds".
    bool HasDds() const {
        if (kind_ == FileKind::kMdt || (file_IsFoldersFirst() && file_ExistsPlain(path_))) return false;
        return file_Exists(DdsPath());
    }

    // These answer a picture without pixels when they fail.

    PffImage Read() const {
        PffImage image;
        if (kind_ == FileKind::kUnknown) return image;
        const auto import = kind_ == FileKind::kPcx ? ImportPCXFromPff32 : ImportTGAFromPff32;
        return import(image, path_) == ImportResult::kOk ? std::move(image) : PffImage();
    }

    PffImage ReadPreferringDds() const {
        if (!HasDds()) return Read();
        PffImage image;
        return DecompressDDSFromPff32(DdsPath(), image) == ImportResult::kOk ? std::move(image) : PffImage();
    }

    // The grey levels of a PCX's palette, as the alpha of black pixels.
    PffImage ReadGreysAsAlpha() const {
        PffImage8 indexed;
        PffImage image;
        if (ImportPCXFromPff(indexed, path_) != ImportResult::kOk) return image;
        if (!img_Create32(image, {indexed.width, indexed.height})) return image;
        for (size_t i = 0; Argb & pixel : image.pixels) {
            const Argb color = indexed.palette[indexed.pixels[i++]];
            pixel = ((color >> 16 & 0xFF) + (color >> 8 & 0xFF) + (color & 0xFF)) * 85 / 256 << 24;
        }
        return image;
    }

private:
    std::string stem_, path_;
    FileKind kind_ = FileKind::kUnknown;
};

std::string Key(std::string_view name, std::string_view infix, int variant) {
    return std::string(name).append(infix).append(1, ':').append(1, static_cast<char>('1' + variant));
}

std::string PairOf(std::string_view first, std::string_view second) {
    return std::string(first).append(1, '/').append(second);
}

template <class Change>
PffImage WithEachPixel(PffImage image, Change change) {
    std::ranges::transform(image.pixels, image.pixels.begin(), change);
    return image;
}

HeightMap HeightsIn(const PffImage& image, int channel_shift) {
    HeightMap map = {image.width, image.height};
    for (const Argb pixel : image.pixels) map.heights.push_back(static_cast<uint8_t>(pixel >> channel_shift));
    return map;
}

PffImage NormalsFromBlue(PffImage image, float scale) {
    heightmap_WriteNormals(HeightsIn(image, 0), scale, image.pixels);
    return image;
}

template <class Texture>
Texture* WithChecksum(Texture* texture, GPixelBytes source) {
    const auto add = [](uint32_t sum, std::byte byte) { return sum + std::to_integer<uint32_t>(byte); };
    if (texture) texture->SetChecksum(std::accumulate(source.begin(), source.begin() + source.size() / 2, 0u, add));
    return texture;
}

GTex2D* MakeTexture(const std::string& key, const GPixels& p) {
    if (p.data.empty()) return nullptr;
    return WithChecksum(GLib::CreateTextureFromMemory(key, p.data, p.format, p.width, p.height, p.flags), p.data);
}

GTex2D* MakeTexture(const std::string& key, const PffImage& image, uint32_t flags) {
    return MakeTexture(key, {image.pixels, GFormatIndex::Argb, image.width, image.height, flags});
}

GTex2D* MakeFromDds(const std::string& key, const ImageFile& file, uint32_t flags) {
    MemBytes dds;
    if (ImportDDSFromPff32(dds, file.DdsPath()) != ImportResult::kOk) return nullptr;
    return WithChecksum(GLib::LoadTexture(key, dds, flags | kTexDdsFile | kTexFromTga), dds);
}

GTexVolume* MakeVolume(const std::string& key, const GPixels& pixels, int layers) {
    GTexVolume* volume = pixels.data.empty() ? nullptr : GLib::NewVolumeTexture(key);
    if (!volume) return nullptr;
    if (volume->InitFromPixels(pixels, layers) != GERR_OK) {
        GLib::FreeTexture(volume);
        return nullptr;
    }
    volume->SetFlags(pixels.flags);
    return WithChecksum(volume, pixels.data);
}

// A picture in a chunk file. It has no pixels when the chunk is missing or holds fewer than it says.
struct StoredPicture {
    StoredPicture(std::string_view file, uint32_t tag, GFormatIndex format, bool layered, uint32_t flags) {
        if (chunk_ReadFile(str_UpperCopy(ModelTextureFolder + std::string(file)), tree, 0) != ChunkResult::kOk) return;
        const ChunkNode* chunk = chunk_FindChild(tree.root, tag);
        if (!chunk) return;

        ByteReader in(chunk->payload);
        in.Seek(kStoredSizeOffset);
        const int width = in.I32(), height = in.I32();
        layers = layered ? in.I32() : 1;
        if (std::min({width, height, layers}) < 1 || std::max({width, height, layers}) > kMaxImageSide) return;
        in.Seek(kStoredPixelsOffset);
        const size_t size = static_cast<size_t>(GLib::BytesPerPixelOfIndex(format)) * width * height * layers;
        pixels = {in.Take(size), format, width, height, flags};
    }

    ChunkFile tree;
    GPixels pixels;
    int layers = 0;
};

GTex2D* LoadStored(std::string_view file, std::string_view suffix, uint32_t tag, GFormatIndex format, uint32_t flags) {
    const std::string key = std::string(file).append(suffix);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    return MakeTexture(key, StoredPicture(file, tag, format, false, flags).pixels);
}

}  // namespace

GTex2D* mdltex_LoadNamed(std::string_view image, int variant, uint32_t flags) {
    const std::string key = Key(image, "", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    return file.HasDds() ? MakeFromDds(key, file, flags) : MakeTexture(key, file.Read(), flags | file.Flags());
}

GTex2D* mdltex_LoadSimple(std::string_view image, int variant, uint32_t flags) {
    const std::string key = Key(image, "", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    if (file.Kind() != FileKind::kPcx) return MakeTexture(key, file.Read(), flags | file.Flags());
    return MakeTexture(key, WithEachPixel(file.Read(), [](Argb pixel) { return pixel << 24 | kColorMask; }), flags);
}

GTex2D* mdltex_LoadVariant(std::string_view alpha_image, std::string_view image, int variant, uint32_t flags) {
    const std::string key = Key(PairOf(image, alpha_image), "", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    if (file.HasDds()) return MakeFromDds(key, file, flags);

    PffImage picture = file.Read();
    if (file.Kind() == FileKind::kPcx) {
        const PffImage alpha = ImageFile(alpha_image).ReadGreysAsAlpha();
        if (alpha.width != picture.width || alpha.height != picture.height) return nullptr;
        for (size_t i = 0; Argb & pixel : picture.pixels) pixel = (pixel & kColorMask) | alpha.pixels[i++];
    }
    return MakeTexture(key, picture, flags | file.Flags());
}

GTex2D* mdltex_LoadBumpTexture(std::string_view image, int variant, uint32_t flags, float scale) {
    const std::string key = Key(image, ":B", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    return MakeTexture(key, NormalsFromBlue(file.Read(), scale), flags | kTexNormalMap | file.Flags());
}

GTex2D* mdltex_LoadBumpFromAlpha(std::string_view image, int variant, uint32_t flags, float scale) {
    const std::string key = Key(image, ":BA", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    flags |= kTexNormalMap | file.Flags();
    if (file.Kind() == FileKind::kMdt) return MakeTexture(key, file.Read(), flags);

    const auto opaque_heights = [](Argb pixel) { return kAlphaMask | pixel >> 24; };
    const auto exchange_alpha_and_blue = [](Argb pixel) { return pixel << 24 | pixel >> 24; };
    PffImage heights = file.Kind() == FileKind::kPcx ? WithEachPixel(file.ReadGreysAsAlpha(), opaque_heights)
                                                     : WithEachPixel(file.ReadPreferringDds(), exchange_alpha_and_blue);
    return MakeTexture(key, NormalsFromBlue(std::move(heights), scale), flags);
}

GTex2D* mdltex_LoadAlphaCombined(std::string_view image, std::string_view alpha_source, int variant, uint32_t flags) {
    const std::string key = Key(PairOf(alpha_source, image), ":AC", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    PffImage alpha =
        file.Kind() == FileKind::kPcx ? file.ReadGreysAsAlpha() : ImageFile(alpha_source).ReadPreferringDds();
    const auto alpha_as_grey = [](Argb pixel) { return kAlphaMask | (pixel >> 24) * 0x010101; };
    return MakeTexture(key, WithEachPixel(std::move(alpha), alpha_as_grey), flags);
}

GTex2D* mdltex_LoadWhiteAmbient(std::string_view image, int variant, uint32_t flags) {
    const std::string key = Key(image, ":AO", variant);
    if (GTex2D* cached = GLib::FindTexture(key)) return cached;
    const ImageFile file(image);
    if (file.Kind() != FileKind::kTga) return nullptr;
    return MakeTexture(key, WithEachPixel(file.ReadPreferringDds(), [](Argb) { return 0xFFFFFFFF; }), flags);
}

GTexVolume* mdltex_LoadHorizonFromAlpha(std::string_view image, int variant, uint32_t flags) {
    const std::string key = Key(image, ":HZ", variant);
    if (GTexVolume* cached = GLib::FindVolumeTexture(key)) return cached;
    const ImageFile file(image);
    if (file.Kind() != FileKind::kTga) return nullptr;

    const HeightMap map = HeightsIn(file.ReadPreferringDds(), 24);
    const std::vector<Argb> layers = heightmap_Horizons(map);
    return MakeVolume(key,
                      {layers, GFormatIndex::Argb, map.width / kHorizonSpacing, map.height / kHorizonSpacing, flags},
                      kHorizonLayers);
}

GTex2D* mdltex_LoadAOTexture(std::string_view file, uint32_t flags) {
    return LoadStored(file, ":AO", chunk_Tag("AOC8"), GFormatIndex::Alpha8, flags);
}

GTexVolume* mdltex_LoadHZTexture(std::string_view file, uint32_t flags) {
    const std::string key = std::string(file).append(":HZ");
    if (GTexVolume* cached = GLib::FindVolumeTexture(key)) return cached;
    const StoredPicture stored(file, chunk_Tag("HRZ8"), GFormatIndex::Alpha8, true, flags);
    return MakeVolume(key, stored.pixels, stored.layers);
}

GTex2D* mdltex_LoadNormalTexture(std::string_view file, uint32_t flags) {
    return LoadStored(file, ":NML", chunk_Tag("NQ8B"), GFormatIndex::Argb, flags);
}
