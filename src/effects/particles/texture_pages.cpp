// effects/particles/texture_pages.cpp
#include "effects/particles/texture_pages.h"

#include <algorithm>

#include "core/error_log.h"
#include "core/text/strings.h"
#include "effects/shader_texts.h"
#include "glib/glib.h"
#include "glib/images/image_record.h"
#include "glib/load_screen.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/files.h"
#include "platform/gfx/device.h"

namespace {

constexpr int kLargePage = 1024, kSmallPage = 256;
constexpr float kInsetPixels = 2.5f;

struct Waiting {
    PtlTexRef* picture;
    PffImage image;
};

int PageSize(PtlBlend blend) { return blend <= PtlBlend::kPremult ? kLargePage : kSmallPage; }

// An additive picture is a premultiplied one without alpha, so the two can share a page.
PtlBlend GroupOf(PtlBlend blend) { return blend == PtlBlend::kAdditive ? PtlBlend::kPremult : blend; }

std::string FrameName(const ParticleGraphic& graphic, int frame) {
    if (graphic.flip_frames <= 1) return graphic.texture;
    const std::string name = str_LowerCopy(graphic.texture);
    return name.substr(0, name.find(".tga")) + (frame < 10 ? "_0" : "_") + std::to_string(frame) + ".tga";
}

bool ReadImage(PffImage& image, const std::string& path) {
    if (const auto loose = pl_ReadFile(path)) return img_DecodeTga(image, *loose, path);
    return ImportTGAFromPff32(image, img_BaseName(path)) == ImportResult::kOk;
}

// The widest first.
std::vector<Waiting> ReadPictures(TexturePages& textures) {
    std::vector<Waiting> waiting;
    for (PtlTexRef& picture : textures.pictures) {
        PffImage image;
        if (picture.name.empty() || !ReadImage(image, textures.folder + picture.name)) continue;
        const int size = PageSize(picture.blend);
        if (image.width < size && image.height <= size)
            waiting.push_back({&picture, std::move(image)});
        else
            sys_ReportError("%s: too large for a particle page of %d pixels", picture.name.c_str(), size);
    }
    std::ranges::stable_sort(waiting, std::greater(), [](const Waiting& one) { return one.image.width; });
    return waiting;
}

void Paste(const Waiting& one, PagePacker::Place at, std::vector<Argb>& pixels, int size) {
    const PffImage& image = one.image;
    const Argb kept = one.picture->blend == PtlBlend::kAdditive ? 0x00FFFFFF : 0xFFFFFFFF;
    for (int y = 0; y < image.height; ++y) {
        const auto row = image.pixels.begin() + y * image.width;
        std::transform(row, row + image.width, &pixels[(at.y + y) * size + at.x], [&](Argb c) { return c & kept; });
    }

    const float pixel = 1.0f / static_cast<float>(size);
    PtlTexRef& picture = *one.picture;
    picture.left = at.x * pixel;
    picture.top = at.y * pixel;
    picture.right = (at.x + image.width) * pixel;
    picture.bottom = (at.y + image.height) * pixel;
    picture.inset = kInsetPixels * pixel;
}

// With the first that waits, and all others that suit it and find room.
void FillPage(TexturePages& textures, std::vector<Waiting>& waiting) {
    PtlPage& page = textures.pages.emplace_back(PtlPage{waiting.front().picture->blend});
    const int size = PageSize(page.blend);
    std::vector<Argb> pixels(size * size);
    PagePacker packer(size);
    for (const Waiting& one : waiting) {
        vid_RedrawLoadProgress();
        if (GroupOf(one.picture->blend) != GroupOf(page.blend)) continue;
        const std::optional<PagePacker::Place> place = packer.Add(one.image.width, one.image.height);
        if (!place) continue;
        Paste(one, *place, pixels, size);
        one.picture->page = &page;
    }
    std::erase_if(waiting, [](const Waiting& one) { return one.picture->page != nullptr; });
    ptl_FinishPage(page, std::move(pixels), size, textures);
}

}  // namespace

std::optional<PagePacker::Place> PagePacker::Add(int width, int height) {
    const int size = static_cast<int>(heights_.size());
    std::optional<Place> best;
    for (int x = 0; x < size - width; ++x) {
        if (x > 0 && heights_[x] >= heights_[x - 1]) continue;  // no lower than one column further left
        const int base = *std::max_element(&heights_[x], &heights_[x] + width);
        if (base <= size - height && (!best || base < best->y)) best = Place{x, base};
    }
    if (best) std::fill_n(&heights_[best->x], width, best->y + height);
    return best;
}

void TexturePages::Refer(ParticleGraphic& graphic) {
    for (int frame = 0; frame < graphic.flip_frames; ++frame) {
        const std::string name = FrameName(graphic, frame + 1).substr(0, kMaxDefFileName);
        const auto known = std::ranges::find_if(pictures, [&](const PtlTexRef& picture) {
            return picture.blend == graphic.blend && str_EqualNoCase(picture.name, name);
        });
        graphic.pages[frame] =
            known != pictures.end() ? &*known : &pictures.emplace_back(PtlTexRef{name, graphic.blend});
    }
}

void TexturePages::LoadTextures() {
    FreeTextures();
    vid_RedrawLoadProgress();
    for (std::vector<Waiting> waiting = ReadPictures(*this); !waiting.empty();) FillPage(*this, waiting);
}

void TexturePages::FreeTextures() {
    for (const PtlPage& page : pages) {
        GLib::FreeTexture(page.texture.Get());
        GLib::FreeMaterial(page.material.Get());
        if (page.heat_material.Get() != page.material.Get()) GLib::FreeMaterial(page.heat_material.Get());
    }
    pages.clear();
    for (PtlTexRef& picture : pictures) picture.page = nullptr;
}

void TexturePages::CreateShaders() {
    ReleaseShaders();
    gfx::Device* device = GLib::GetDevice();
    if (!device || !GLib::GetDisplayCaps().Has(kCapsVertexShaders | kCapsPixelShaders)) return;
    distortion_shader = device->CreateShader(kParticleDistortionVertexShader);
    distortion_pixel_shader = device->CreateShader(kParticleDistortionPixelShader);
}

void TexturePages::ReleaseShaders() { distortion_shader = distortion_pixel_shader = nullptr; }
