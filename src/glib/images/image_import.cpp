// glib/images/image_import.cpp
//
// The picture records and DDS files. TGA and PCX have files of their own.
#include "glib/images/image_import.h"

#include <algorithm>

#include "core/error_log.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "glib/images/image_record.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace {

// Gives the picture importers their shared allocation, loading, error reports and name cutting,
// and adds the DDS and PNG imports, a resampler and size queries. Import checks that the file
// exists, expands and decodes it, and copies the result into newly allocated pixels. Both
// img_AllocPixels overloads set pixels and size together, so after a failed allocation width,
// height and pixel_count are 0. They leave the new pixels uncleared, so the caller has to fill
// them.
bool IsValid(PffImageSize size) {
    return size.width >= 1 && size.width <= kMaxImageSide && size.height >= 1 && size.height <= kMaxImageSide;
}

void SetSize(PffImageInfo& image, PffImageSize size) {
    image.width = size.width;
    image.height = size.height;
    // Cannot overflow an int: sizes reach this point checked or as zeros, and 32767 * 32767 is
    // 1,073,676,289.
    image.pixel_count = size.width * size.height;
}

// Not cleared.
template <class Pixel>
MemArray<Pixel> NewPixels(PffImageSize size, const char* tag) {
    // A bad size and a lack of memory both come back as an empty array, so callers need a single
    // test.
    if (!IsValid(size)) return {};
    const auto count = static_cast<size_t>(size.width) * size.height;
    return {mem_Alloc(count * sizeof(Pixel), 0, 0, tag), count};
}

// The two old rows, or columns, that a new one is made of.
struct SourcePair {
    int64_t first, second;
};

// Works in 16.16 fixed point. Going from 4 to 2, the step is 131072, and index 1 gives the old
// rows 2 and 3. Going from 2 to 4, index 1 gives row 0 twice. The step is rounded down, so both
// results stay below old_side.
SourcePair SourcesOf(int index, int old_side, int new_side) {
    const int64_t step = (int64_t{old_side} << 16) / new_side;
    return {index * step >> 16, (index * step + step / 2) >> 16};
}

template <class Decode>
ImportResult Import(PffImage& image, std::string_view name, Decode decode) {
    if (!file_Exists(name)) return ImportResult::kMissing;
    // The expanded bytes are a temporary that ends with this statement, so decode must not return
    // a view into them. When decoding fails, the record is untouched, because the allocation comes
    // second.
    const std::optional<gfx::Picture> picture = decode(img_LoadExpanded(name, "ImportPicture"));
    if (!picture || !img_AllocPixels(image, {picture->width, picture->height}, "ImportPicture"))
        return img_Refuse(name);
    std::ranges::copy(picture->pixels, image.pixels.begin());
    return ImportResult::kOk;
}

}  // namespace

bool img_AllocPixels(PffImage& image, PffImageSize size, const char* tag) {
    // The old pixels go first, so that old and new need not fit in memory together. The price is
    // that a failure leaves neither.
    image.pixels = {};
    image.pixels = NewPixels<uint32_t>(size, tag);
    SetSize(image, image.pixels ? size : PffImageSize{});
    return static_cast<bool>(image.pixels);
}

bool img_AllocPixels(PffImage8& image, PffImageSize size, const char* tag) {
    image.pixels = {};
    // When the pixels fail after this, the palette stays allocated, which is why img_Create8 frees
    // the record on failure.
    image.palette = mem_AllocArray<uint32_t>(kImagePaletteSize, tag);
    if (image.palette) image.pixels = NewPixels<uint8_t>(size, tag);
    SetSize(image, image.pixels ? size : PffImageSize{});
    return static_cast<bool>(image.pixels);
}

MemBytes img_LoadExpanded(std::string_view name, const char* tag) {
    MemBytes file = DeCompressBFC(file_Load(name));
    mem_SetName(file.data(), tag);
    return file;
}

ImportResult img_Refuse(std::string_view name) {
    // The copy supplies the closing zero that %s needs and a string_view need not have.
    sys_ReportError("%s: the picture is damaged, or there is no memory for it", std::string(name).c_str());
    return ImportResult::kUnreadable;
}

void img_ReportUnknownKind(std::string_view name) {
    sys_ReportError("%s: the game does not show pictures of this depth or packing", std::string(name).c_str());
}

// Without a backslash rfind gives npos, and npos + 1 is 0, so the whole path comes back.
std::string_view img_BaseName(std::string_view path) { return path.substr(path.rfind('\\') + 1); }

std::string_view img_ShortName(std::string_view path) {
    constexpr size_t kMostCharacters = 8;
    const std::string_view base = img_BaseName(path);
    // Cuts at the first dot, not the last: "terrain01.tga" gives "terrain0" and "a.b.tga" gives
    // "a". With no dot, npos loses to the 8.
    return base.substr(0, std::min(base.find('.'), kMostCharacters));
}

ImportResult ImportDDSFromPff32(MemBytes& dds_file, std::string_view name) {
    if (!file_Exists(name)) return ImportResult::kMissing;
    dds_file = img_LoadExpanded(name, "ImportDDSFromPff32");
    return dds_file ? ImportResult::kOk : img_Refuse(name);
}

ImportResult DecompressDDSFromPff32(std::string_view name, PffImage& image) {
    return Import(image, name, [](std::span<const uint8_t> file) { return gfx::DecodeDds(file); });
}

ImportResult ImportPicture(PffImage& image, std::string_view name) {
    if (str_SuffixNoCase(name, ".tga")) return ImportTGAFromPff32(image, name);
    if (str_SuffixNoCase(name, ".pcx")) return ImportPCXFromPff32(image, name);
    // Another ending is turned down without a look at the file and without an error report, even
    // when the file is missing.
    return str_SuffixNoCase(name, ".png") ? Import(image, name, gfx::DecodePng) : ImportResult::kUnreadable;
}

void img_Free(PffImage& image) { image = {}; }
void img_Free(PffImage8& image) { image = {}; }

bool img_Create32(PffImage& image, PffImageSize size) {
    // Also resets name, flags and masks, which img_AllocPixels would keep.
    img_Free(image);
    if (!img_AllocPixels(image, size, "img_Create32")) return false;
    std::ranges::fill(image.pixels, 0);
    return true;
}

bool img_Create8(PffImage8& image, PffImageSize size) {
    img_Free(image);
    if (!img_AllocPixels(image, size, "img_Create8")) return img_Free(image), false;
    std::ranges::fill(image.pixels, 0);
    return true;
}

bool img_Resample(PffImage& image, PffImageSize size) {
    MemArray<uint32_t> pixels = NewPixels<uint32_t>(size, "img_Resample");
    if (!image.pixels || !pixels) return false;

    uint32_t* out = pixels.data();
    for (int y = 0; y < size.height; ++y) {
        const SourcePair rows = SourcesOf(y, image.height, size.height);
        const uint32_t* upper = &image.pixels[rows.first * image.width];
        const uint32_t* lower = &image.pixels[rows.second * image.width];
        for (int x = 0; x < size.width; ++x) {
            const auto [left, right] = SourcesOf(x, image.width, size.width);
            *out++ = gfx::MeanOfFour(upper[left], upper[right], lower[left], lower[right], gfx::Rounding::Down);
        }
    }
    // The size changes only after the loop, which finds the old rows through the old width and
    // height.
    image.pixels = std::move(pixels);
    SetSize(image, size);
    return true;
}

size_t img_DataSize(const PffImage& image) { return image.pixels.size() * sizeof(uint32_t); }

size_t img_DataSize(const PffImage8& image) {
    // Without pixels the answer is 0, even if a palette is still held.
    return image.pixels ? image.pixels.size() + image.palette.size() * sizeof(uint32_t) : 0;
}
