#pragma once

#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

// The smaller levels of a picture, from the second on: at most `limit`, as long as there are three pixels
// along each side to make the next one from. The filter is a DDSMipFilter.
std::vector<DDSWorkImage> makeMipChain(const DDSWorkImage& image, int filter, int limit);

} // namespace zoneforge
