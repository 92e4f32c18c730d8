/*
 * Blends four neighbouring direction pictures of a lumigraph into one, and treats the result as
 * light that streams from a single eye point through the portal's rectangle. The constructor fixes
 * the eye and the samples, and the methods afterwards only read them. A receiving point is
 * projected back towards the eye onto the portal, and the sample found there, thinned by distance
 * and tilt, is its light. Shadows do not enter into this: rayEnds only says where the rays to the
 * points begin.
 */
#include "lighting/bounceworker/PortalBeam.h"

#include "gi/scene/Colour.h"
#include "lighting/bounceworker/CellSurfaces.h"

#include <algorithm>
#include <cmath>

namespace GI {

// Each sample of a lumigraph stands for what lies around it up to its neighbours. The first and the last one
// along an axis have only half of that, and so count double where light is read between them.
PortalBeam::PortalBeam(const Lumigraph& lumigraph, int u, int v, float fractionU, float fractionV,
                       float share)
    : m_frame(lumigraph.getFrame()),
      m_eye(lumigraph.directionPoint(float(u) + fractionU, float(v) + fractionV)),
      m_depth(std::max((m_frame.centre - m_eye).dot(m_frame.axes[2]), CellSurfaces::Lift)),
      m_nearest(1 + CellSurfaces::Lift / m_depth) {
    // The frame is held by reference and has to outlive the beam. The members above are built in
    // the order of their declaration: the depth needs the eye, and the nearest part needs the
    // depth.
    const LumigraphSettings& s = lumigraph.settings();
    m_samples.create(s.spatialResX, s.spatialResY);
    const auto edge = [](int i, int size) { return i == 0 || i == size - 1 ? 2.0f : 1.0f; };
    ImageF image;
    for (int i = 0; i < 4; ++i) {
        const int du = i % 2, dv = i / 2;
        // With fractions of 0.25 and 0.5, each direction at u takes 0.375 and each at u + 1 takes
        // 0.125, so the four add up to the share before the edges count double.
        const float weight = share * (du ? fractionU : 1 - fractionU) * (dv ? fractionV : 1 - fractionV) *
                             edge(u + du, s.dirResU) * edge(v + dv, s.dirResV);
        lumigraph.directionImage(u + du, v + dv, image);
        for (int y = 0; y < s.spatialResY; ++y) {
            for (int x = 0; x < s.spatialResX; ++x) {
                const ColorF light = image.pixel(x, y) * weight;
                m_energy += luminance(light) * lumigraph.cellArea();
                m_samples.pixel(x, y) += light * (edge(x, s.spatialResX) * edge(y, s.spatialResY));
            }
        }
    }
}

ColorF PortalBeam::density(float s, float t) const {
    const auto cell = [](float position, int size, float& fraction) {
        // Of 5 samples, position 0.6 lies at 2.4: sample 2 with fraction 0.4. Position 1 gives
        // sample 3 with fraction 1, so the next sample is still inside the picture.
        const float at = std::clamp(position, 0.0f, 1.0f) * float(size - 1);
        const int first = std::clamp(int(at), 0, std::max(size - 2, 0));
        fraction = at - float(first);
        return first;
    };
    float fx, fy;
    const int x = cell(s, m_samples.width(), fx), y = cell(t, m_samples.height(), fy);
    const int nextX = std::min(x + 1, m_samples.width() - 1), nextY = std::min(y + 1, m_samples.height() - 1);
    return m_samples.pixel(x, y) * ((1 - fx) * (1 - fy)) + m_samples.pixel(nextX, y) * (fx * (1 - fy)) +
           m_samples.pixel(x, nextY) * ((1 - fx) * fy) + m_samples.pixel(nextX, nextY) * (fx * fy);
}

View PortalBeam::view(int most) const {
    const M_Vector3 u = m_frame.axes[0] * m_frame.halfExtentU, v = m_frame.axes[1] * m_frame.halfExtentV;
    View view;
    view.eye = m_eye;
    view.corner = m_frame.centre - u - v - m_eye;
    constexpr int PixelsPerSample = 4;
    view.width = std::min(most, PixelsPerSample * m_samples.width());
    view.height = std::min(most, PixelsPerSample * m_samples.height());
    view.right = u * (2 / float(view.width));
    view.down = v * (2 / float(view.height));
    view.nearest = m_nearest;
    return view;
}

void PortalBeam::light(const PointBatch& points, ColourBatch& out) const {
    out = {};
    const M_Vector3& normal = m_frame.axes[2];
    for (int i = 0; i < points.count; ++i) {
        const M_Vector3 way = points.point(i) - m_eye;
        const float ahead = way.dot(normal), towards = -way.dot(points.normal(i));
        if (towards <= 0 || ahead <= m_depth * m_nearest) continue;
        const float part = m_depth / ahead;
        const M_Vector3 inPortal = m_eye + way * part - m_frame.centre;
        const float s = inPortal.dot(m_frame.axes[0]) / m_frame.halfExtentU,
                    t = inPortal.dot(m_frame.axes[1]) / m_frame.halfExtentV;
        // Written so that a NaN is turned away too.
        if (!(std::abs(s) <= 1 && std::abs(t) <= 1)) continue;
        const ColorF light = density((s + 1) / 2, (t + 1) / 2);
        // The way's length cancels out of the two cosines. A point that faces the portal squarely
        // at twice the depth has part 0.5 and gets a quarter of the density.
        const float spread = towards / ahead * part * part;
        out.r[i] = light.r * spread;
        out.g[i] = light.g * spread;
        out.b[i] = light.b * spread;
    }
}

int PortalBeam::rayEnds(const PointBatch& points, RayEnds* out) const {
    for (int i = 0; i < PointBatch::Size; ++i) {
        const M_Vector3 way = points.point(i) - m_eye;
        // Where the line from the eye to the point crosses the plane that lies Lift beyond the
        // portal. Places beyond count are read as well, so the batch must have been filled.
        const M_Vector3 end = m_eye + way * (m_depth * m_nearest / way.dot(m_frame.axes[2]));
        out->x[i] = end.x;
        out->y[i] = end.y;
        out->z[i] = end.z;
        out->weight[i] = 1;
    }
    return 1;
}

} // namespace GI
