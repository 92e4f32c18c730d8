#pragma once

#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

using PaletteColour = std::array<int, 4>; // red, green, blue, alpha, each 0 to 255

// Gives each pixel the index of a colour. An empty palette is filled first, with the at most 256 colours that
// show the picture best. Dithered colours have four bits for each channel but alpha.
std::vector<std::uint8_t> quantiseToPalette(const DDSWorkImage& image, std::vector<PaletteColour>& palette,
                                            bool isDithered);

} // namespace zoneforge
