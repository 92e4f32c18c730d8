#pragma once

#include "platform/direct3d/Pixels.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace direct3d {

// The pictures in an image file: one, or those of a DDS file with its faces and levels. They point into the
// file or into the decoded pixels, so the file must stay.
struct ImageFile {
    std::vector<std::vector<PixelView>> faces; // of each face its levels, the largest first
    std::shared_ptr<void> decoded;
};

// On failure the image is empty and error tells why.
ImageFile readImageFile(std::span<const BYTE> file, std::string& error);

} // namespace direct3d
