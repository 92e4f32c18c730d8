#pragma once

#include "zoneforge/dds/PaletteQuantiser.h"

namespace zoneforge {

// The colours of a picture; while there are more than `limit`, those that lie closest together become one,
// where rare ones go first.
std::vector<PaletteColour> mergeColours(std::vector<PaletteColour> colours, std::size_t limit);

} // namespace zoneforge
