#pragma once

#include "gi/scene/Polygon.h"

namespace GI {

// A triangle of the cell. It is seen, and lit, from the side to which its normal points.
struct Facet {
    M_Vector3 corners[3];
    M_Vector3 normal;   // of unit length
    float distance = 0; // of its plane: normal · point
    std::uint32_t strip = NoID;
    const Polygon* source = nullptr;
    const Image8* texture = nullptr; // null is white

    // Hides all that lies behind. Materials of a kind that is not known do, too.
    bool opaque() const {
        return source->renderSpec == Polygon::Opaque || source->renderSpec > Polygon::NoShadows;
    }
    float height(const M_Vector3& point) const { return normal.dot(point) - distance; }

    // By the sides that start at the first corner.
    M_Vector2 sideCoords(const M_Vector3& point) const;
    // A point in the plane, or beside the facet by up to a part of its sides.
    bool contains(const M_Vector3& point, float margin = 0) const;
    // The place of the facet that is close to a point in its plane.
    M_Vector3 pulledInside(const M_Vector3& point) const;

    // The curved surface for which the normals of the corners stand, above a place of the facet.
    struct Curve {
        M_Vector3 point, normal;
    };
    Curve curveAt(const M_Vector3& point) const;

    // Red, green, blue and alpha of the material where the point lies on the plane.
    Color8 surfaceTexel(const M_Vector3& point) const;
    // What it sends back of the light that falls there. White rooms would never be done, so a tenth stays.
    static ColorF reflection(Color8 texel, float most = 0.9f);
    // What it lets through.
    ColorF transmission(const M_Vector3& point) const;
};

} // namespace GI
