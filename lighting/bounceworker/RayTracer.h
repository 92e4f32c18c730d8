#pragma once

#include "lighting/bounceworker/CellSurfaces.h"
#include "lighting/bounceworker/PointBatch.h"

#include <embree3/rtcore.h>

namespace GI {

// Tells what stands between points.
class RayTracer {
public:
    explicit RayTracer(const CellSurfaces& surfaces);
    ~RayTracer();
    RayTracer(const RayTracer&) = delete;
    RayTracer& operator=(const RayTracer&) = delete;

    // What arrives at each point of the light that comes from its end of the ray: 1 when nothing is in the
    // way, and 0 for points that are not wanted.
    void trace(const PointBatch& points, const RayEnds& ends, const bool* wanted,
               ColourBatch& arriving) const;

private:
    void add(const CellSurfaces& surfaces, bool opaque);

    RTCDevice m_device;
    RTCScene m_scene;
};

} // namespace GI
