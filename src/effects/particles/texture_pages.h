// effects/particles/texture_pages.h
//
// The particles' pictures, packed into a few large textures so that thousands of quads need few draws. A page holds
// pictures that are blended alike. Definitions refer to their pictures as they are read; Load then makes the pages.
#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "effects/particles/definitions.h"
#include "glib/held.h"

namespace gfx {
class Shader;
}

struct PtlPage {
    PtlBlend blend;  // of its first picture
    GHeld<GTex2D> texture;
    GHeld<GMaterial> material, heat_material;  // the second for the heat sight
    gfx::Shader* vertex_shader = nullptr;
};

// A picture, shared by all graphics with its name and blend mode.
struct PtlTexRef {
    std::string name;
    PtlBlend blend;
    const PtlPage* page = nullptr;  // null: it is missing, or too large for a page
    float left = 0, top = 0, right = 0, bottom = 0;
    float inset = 0;  // keeps the filter off its neighbours
};

// Finds room in a square page: each picture lies as low as it can on those before it.
class PagePacker {
public:
    struct Place {
        int x, y;
    };

    explicit PagePacker(int size) : heights_(size) {}
    std::optional<Place> Add(int width, int height);  // nothing when it does not fit

private:
    std::vector<int> heights_;  // by column
};

struct TexturePages {
    std::string folder;  // of loose pictures, which win over the archives'; ends with a backslash
    std::deque<PtlTexRef> pictures;
    std::deque<PtlPage> pages;
    std::shared_ptr<gfx::Shader> distortion_shader, distortion_pixel_shader;

    // Fills the graphic's `pages`. The frames of "smoke.tga" are "smoke_01.tga" and so on.
    void Refer(ParticleGraphic& graphic);

    void LoadTextures();
    void FreeTextures();

    // Before the textures. A device without shaders gets none, and distorts more plainly.
    void CreateShaders();
    void ReleaseShaders();
};

// Makes the page's texture and materials from its pixels, `size` by `size`.
void ptl_FinishPage(PtlPage& page, std::vector<Argb> pixels, int size, const TexturePages& owner);

// Takes the page's blending, fog and texture into use; without a page, plain colour.
void ptl_SelectPage(const PtlPage* page, bool heat_sight);
