#pragma once

#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

// What the options ask for on pixels that come from the caller.
void prepareSourceLevel(DDSWorkImage& image, const DDSWriteOptions& options);
void drawBorders(DDSWorkImage& image, const DDSWriteOptions& options);
void ditherImage(DDSWorkImage& image, DDSTextureFormat format);

// The next level from squares of four pixels; a side of one repeats itself.
DDSWorkImage averageSquares(const DDSWorkImage& image, bool binaryAlpha);

// Gives the directions that the pixels stand for their full length again.
void renormalise(DDSWorkImage& image);

// Takes each level further towards one colour, so that far surfaces lose their detail.
class LevelFade {
public:
    explicit LevelFade(const DDSWriteOptions& options);
    void apply(DDSWorkImage& image);

private:
    const DDSWriteOptions& m_options;
    double m_keptByLevel, m_kept;
};

} // namespace zoneforge
