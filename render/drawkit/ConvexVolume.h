/*
 * Holds planes whose normals point into the enclosed space. Call setPlaneCount before setPlane,
 * since indices are not checked against the count.
 */
#pragma once

#include "bedrock/Memory.h"
#include "outside/maths/Plane3.h"

#include <vector>

namespace R {

// The space in front of some planes.
class ConvexVolume {
public:
    void setPlaneCount(int count) { m_planes.resize(std::size_t(count)); }
    int getPlaneCount() const { return int(m_planes.size()); }
    void setPlane(int i, const M_Plane3& plane) { m_planes[std::size_t(i)] = plane; }
    const M_Plane3& getPlane(int i) const { return m_planes[std::size_t(i)]; }

private:
    std::vector<M_Plane3, R_Allocator<M_Plane3>> m_planes;
};

} // namespace R
