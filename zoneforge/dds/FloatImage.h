#pragma once

#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

// The four channels apart, each 0 to 1.
struct FloatImage {
    int width, height;
    std::array<std::vector<float>, 4> channels;

    FloatImage(int imageWidth, int imageHeight);
    explicit FloatImage(const DDSWorkImage& image);
    DDSWorkImage toWorkImage() const;
};

// Along a smooth curve through the old pixels; first and last ones stay where they are.
FloatImage resampleImageSpline(const FloatImage& image, int width, int height);

} // namespace zoneforge
