// Files that the device reads too.
#include "outside/mathgfx/ImageFormats.h"
#include "platform/pictures/PictureFile.h"

#include <cstring>

// Turns the result of a shared reader into an image, or throws with the given reason when there is
// no picture.
static G_Image toImage(const std::optional<pictures::Picture>& picture, const char* what,
                       const std::string& reason) {
    if (!picture) R_throw<G_ImageLoaderException>(what, reason.c_str());
    G_Image image(picture->width, picture->height);
    image.setAlpha(picture->hasAlpha);
    static_assert(sizeof(G_Color) == sizeof(pictures::Pixel)); // with the channels in the same order
    // One copy moves all rows, so the picture must hold exactly width * height pixels without
    // padding. The assertion compares only the sizes of the two types, not their channel order.
    std::memcpy(static_cast<void*>(image.getPixels()), picture->pixels.data(),
                picture->pixels.size() * sizeof(G_Color));
    return image;
}

G_Image G_decodeBmp(G_Bytes file) {
    std::string reason;
    const auto picture = pictures::readBmp(file, reason);
    return toImage(picture, "the BMP image", reason);
}

G_Image G_decodeJpeg(G_Bytes file) {
    std::string reason;
    const auto picture = pictures::readJpeg(file, reason);
    return toImage(picture, "the JPEG image", reason);
}
