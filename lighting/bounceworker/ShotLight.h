#pragma once

#include "lighting/bounceworker/PointBatch.h"

namespace GI {

// The light of one shot, wherever it starts.
class ShotLight {
public:
    virtual ~ShotLight() = default;

    // What it brings to each point as long as nothing stands between.
    virtual void light(const PointBatch& points, ColourBatch& out) const = 0;

    static constexpr int MaxRays = 8;
    // The rays that tell how much of it arrives. The result is their number for each point.
    virtual int rayEnds(const PointBatch& points, RayEnds* out) const = 0;
};

} // namespace GI
