/*
 * Adds up the area of a portal's triangles and spreads points over them, so that each triangle
 * gets its part of the points by area. The random start moves on with every call, which makes the
 * points differ from one call to the next.
 */
#include "lighting/bounceworker/Exit.h"

#include "lighting/bounceworker/CellSurfaces.h"

#include <cmath>

namespace GI {

namespace {

float areaOf(const M_Vector3* corners) {
    return ((corners[1] - corners[0]) ^ (corners[2] - corners[0])).length() / 2;
}

} // namespace

Exit::Exit(const Portal& portal, Lumigraph& outgoing) : m_portal(portal), m_outgoing(outgoing) {
    for (std::size_t i = 0; i + 2 < portal.triangulation.size(); i += 3)
        m_area += areaOf(&portal.triangulation[i]);
}

std::vector<M_Vector3> Exit::spreadPoints() {
    std::vector<M_Vector3> points;
    const auto count = float(m_outgoing.settings().cellCount());
    // One coordinate counts the points and the other goes on by the golden ratio, which leaves no gaps.
    constexpr float GoldenRatio = 0.618034f;
    float first = m_random.next(), second = m_random.next();
    for (std::size_t i = 0; i + 2 < m_portal.triangulation.size(); i += 3) {
        const M_Vector3* const corners = &m_portal.triangulation[i];
        // With 64 points and two equal triangles, each share is 32. From a start of 0.3 the first
        // triangle takes 0.3 to 31.3, and 0.3 is left over for the second.
        const float share = areaOf(corners) / m_area * count;
        for (; first < share; ++first) {
            // A triangle is narrow near its first corner; without the root, points would crowd
            // there.
            const float s = std::sqrt(first / share);
            points.push_back(corners[0] * (1 - s) + corners[1] * (s * (1 - second)) +
                             corners[2] * (s * second) + normal() * CellSurfaces::Lift);
            second = std::fmod(second + GoldenRatio, 1.0f);
        }
        first -= share;
    }
    return points;
}

} // namespace GI
