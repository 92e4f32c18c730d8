#pragma once

#include "gi/scene/Lumigraph.h"
#include "lighting/bounceworker/ShotLight.h"
#include "lighting/bounceworker/View.h"

namespace GI {

// The light that enters through a portal as if it all came from one point on the portal sphere.
class PortalBeam final : public ShotLight {
public:
    // Takes its share of the light between four neighbouring directions of the grid, of which (u, v) is the
    // first; the fractions say where between them it starts.
    PortalBeam(const Lumigraph& lumigraph, int u, int v, float fractionU, float fractionV, float share);

    float energy() const { return m_energy; } // its luminance

    // The energy that passes a part of the portal's rectangle; s and t run from 0 to 1 along its sides.
    ColorF density(float s, float t) const;

    // From the point through the rectangle, which fills the picture. It has no more than the given pixels a
    // side, and no more than it takes to see what the samples can tell.
    View view(int most) const;

    void light(const PointBatch& points, ColourBatch& out) const override;
    int rayEnds(const PointBatch& points, RayEnds* out) const override;

private:
    const PortalFrame& m_frame;
    M_Vector3 m_eye;
    float m_depth;   // of the eye behind the portal
    float m_nearest; // part of the way to the portal at which the light starts, just behind it
    float m_energy = 0;
    ImageF m_samples;
};

} // namespace GI
