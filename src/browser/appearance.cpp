// browser/appearance.cpp
#include "browser/appearance.h"

#include <algorithm>

#include "browser/caches.h"
#include "core/text/strings.h"

namespace {

struct RenderFlag {
    std::string_view name;
    uint32_t value;
};

constexpr RenderFlag kRenderFlags[] = {
    {"STANDARD", kImageStandard},
    {"STANDARD_TRANSPARENT", kImageTransparent},
    {"AFUNC_BITMASK", kMatBlendMask},
    {"ASRC_BITMASK", kMatAlphaMask},
    {"COLOR_BITMASK", 0xF00},
    {"AFUNC_NONE", kMatBlendNone},
    {"AFUNC_BLEND", kMatBlendAlpha},
    {"AFUNC_SRCCOPY", kMatBlendNone},
    {"AFUNC_ADD", kMatBlendAdd},
    {"AFUNC_SHADE", kMatBlendShade},
    {"AFUNC_GLOW", kMatBlendGlow},
    {"AFUNC_ALPHALIGHT", kMatBlendAlphaLight},
    {"AFUNC_MULTIPLY", kMatBlendMultiply},
    {"AFUNC_DEST", kMatBlendKeep},
    {"AFUNC_MULTIPLYDBL", kMatBlendMultiply2x},
    {"AFUNC_SQR", kMatBlendSquare},
    {"AFUNC_SQRADD", kMatBlendSquareAdd},
    {"ASRC_NONE", kMatAlphaNone},
    {"ASRC_CONSTANT", kMatAlphaFactor},
    {"ASRC_ITERATED", kMatAlphaDiffuse},
    {"ASRC_TEXTURE", kMatAlphaTexture},
    {"ASRC_TEXTURExCONSTANT", kMatAlphaTextureFactor},
    {"ASRC_TEXTURExITERATED", kMatAlphaTextureDiffuse},
    {"COLOR_NONE", 0},
    {"COLOR_CONSTANT", kMatColorFactor},
    {"COLOR_ITERATED", kMatColorDiffuse},
    {"COLOR_ITERATEDxCONSTANT", kMatColorDiffuseFactor},
    {"COLOR_TEXTURE", kMatColorTexture},
    {"COLOR_TEXTURExCONSTANT", kMatColorTextureFactor},
    {"COLOR_TEXTURExITERATED", kMatColorTextureDiffuse},
    {"COLOR_TEXTURERAMP", kMatColorTextureRamp},
    {"COLOR_TEXTUREdpCONSTANT", kMatColorTextureDotFactor},
    {"COLOR_TEXTUREdpITERATED", kMatColorTextureDotDiffuse},
    {"COLOR2_SQRD", kMatColorSquared},
    {"APPLYSPECULAR", kMatSpecular},
    {"APPLYFOG", kMatFog},
    {"ALPHATEST", kMatAlphaTest},
    {"NATIVE2X", kMatNative2x},
    {"NOWRITEDEPTH", kMatNoDepthWrite},
    {"NOCHECKDEPTH", kMatNoDepthTest},
    {"GMAT_OVR_CLAMPUV1", kMatClampStage0},
    {"GMAT_OVR_CLAMPUV2", kMatClampStage1},
};

std::optional<WndState> StateNamed(std::string_view name) {
    constexpr std::pair<std::string_view, WndState> kNames[] = {{"DEFAULT", WndState::kNormal},
                                                                {"DISABLED", WndState::kDisabled},
                                                                {"MOUSEOVER", WndState::kMouseOver},
                                                                {"SELECTED", WndState::kSelected}};
    for (const auto& [known, state] : kNames) {
        if (str_EqualNoCase(name, known)) return state;
    }
    return {};
}

// "LEFT" or "TOP", "CENTER", "RIGHT" or "BOTTOM"; any other value is a distance.
void ReadSide(std::string_view value, std::string_view start, std::string_view end, WndLayout::Side& side,
              int& offset) {
    if (str_EqualNoCase(value, start)) {
        side = WndLayout::kStart;
    } else if (str_EqualNoCase(value, "CENTER")) {
        side = WndLayout::kCenter;
    } else if (str_EqualNoCase(value, end)) {
        side = WndLayout::kEnd;
    } else {
        offset = sys_ParseInt(value);
    }
}

}  // namespace

const WndLook* WndLooks::Shown(WndState state) const {
    const WndLook& own = (*this)[state];
    if (own.defined) return &own;
    const WndLook& normal = (*this)[WndState::kNormal];
    return normal.defined ? &normal : nullptr;
}

bool WndLooks::Read(const MarkupNode& element, PageOrigin origin) {
    const MarkupAttr* state_name = element.Attribute("STATE");
    const std::optional<WndState> state = StateNamed(state_name ? state_name->Value() : "");
    if (!state) return false;

    WndLook& look = (*this)[*state];
    look.defined = true;
    const MarkupAttr* kind = element.Attribute("TYPE");
    const std::string type = kind ? kind->Value() : "";
    if (str_EqualNoCase(type, "COLOR")) {
        look.has_color = true;
        look.color = sys_ParseHex(element.Text());
    } else if (str_EqualNoCase(type, "OUTLINE")) {
        look.has_outline = true;
        look.outline = sys_ParseHex(element.Text());
    } else if (str_EqualNoCase(type, "CUSTOM")) {
        look.custom = true;
    } else if (str_EqualNoCase(type, "IMAGE")) {
        const MarkupAttr* frame = element.Attribute("MAP_STATE");
        const MarkupAttr* height = element.Attribute("HEIGHT");
        const MarkupAttr* flags = element.Attribute("FLAGS");
        ImageOptions options;
        if (height) options.frame_height = sys_ParseInt(height->Value());
        if (flags) options.format = wnd_ParseRenderFlags(flags->Value());
        look.has_image = true;
        look.image_frame = frame ? sys_ParseInt(frame->Value()) : 0;
        look.image = imgc_Load(wnd_FileName(element.Text(), origin), options);
        const GSize size = imgc_Size(look.image);
        widest = std::max(widest, size.width);
        tallest = std::max(tallest, height ? options.frame_height : size.height);
    }
    return true;
}

bool WndLayout::Read(const MarkupAttr& attribute) {
    if (attribute.Is("JUSTIFY")) {
        ReadSide(attribute.Value(), "LEFT", "RIGHT", across, x_offset);
    } else if (attribute.Is("VJUSTIFY")) {
        ReadSide(attribute.Value(), "TOP", "BOTTOM", down, y_offset);
    } else {
        return false;
    }
    return true;
}

GPoint WndLayout::Place(const WndRect& area, GSize size) const {
    const auto along = [](Side side, int start, int end, int length) {
        if (side == kCenter) return start + (end - start) / 2 - length / 2;
        return side == kEnd ? end - length : start;
    };
    return {along(across, area.left, area.right, size.width) + x_offset,
            along(down, area.top, area.bottom, size.height) + y_offset};
}

uint32_t wnd_ParseRenderFlags(std::string_view names) {
    uint32_t flags = 0;
    while (!names.empty()) {
        const size_t end = std::min(names.find_first_of(" ,|+"), names.size());
        for (const RenderFlag& flag : kRenderFlags) {
            if (str_EqualNoCase(names.substr(0, end), flag.name)) flags |= flag.value;
        }
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return flags;
}

std::string wnd_FileName(std::string named, PageOrigin origin) {
    return origin == PageOrigin::kLocal || str_IsPlainFileName(named) ? named : "";
}
