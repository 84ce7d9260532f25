// hud/load_image.cpp
#include "core/text/strings.h"
#include "glib/images/image_import.h"
#include "hud/hud_images.h"

GImage* hud_LoadImage(std::string_view file, GImageFlags flags) {
    PffImage picture;
    const bool is_tga = str_UpperCopy(file).find(".TGA") != std::string::npos;
    if ((is_tga ? ImportTGAFromPff32(picture, file) : ImportPCXFromPff32(picture, file)) != ImportResult::kOk)
        return nullptr;
    if (!is_tga && flags.texture & kImageIsMask) {
        for (uint32_t& pixel : picture.pixels) pixel = pixel << 24 | 0xFFFFFF;
    }

    GImage* image = GImage::Create();
    image->UploadAnimated({picture.pixels.data(), picture.pixels.size()}, {picture.width, picture.height},
                          picture.width, flags);
    image->SetLabel(file);
    return image;
}
