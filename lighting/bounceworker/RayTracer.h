#pragma once

#include "lighting/bounceworker/CellSurfaces.h"
#include "lighting/bounceworker/Embree.h"
#include "lighting/bounceworker/PointBatch.h"

#include <span>
#include <vector>

namespace GI {

// Tells what stands between points.
class RayTracer {
public:
    explicit RayTracer(const CellSurfaces& surfaces);
    ~RayTracer();
    RayTracer(const RayTracer&) = delete;
    RayTracer& operator=(const RayTracer&) = delete;

    // What arrives at each point of the light that comes from its end of each ray, from 0 to 1. Points that
    // are not wanted get 0; the others have -1, and all 16 lie on a boundary of 64 bytes.
    void trace(const PointBatch& points, std::span<const RayEnds> ends, const int* wanted,
               ColourBatch* arriving) const;
    // A bit for each of the points that lie inside of something, such as a crate or the ground, as far as
    // rays in these directions tell.
    std::uint32_t findInside(const PointBatch& points, std::span<const M_Vector3> ways) const;

private:
    void add(const std::vector<const Facet*>& facets);

    std::vector<const Facet*> m_layers; // those that let light through
    RTCDevice m_device;
    RTCScene m_scene;
};

} // namespace GI
