#pragma once

#include "platform/physics/Shape.h"

// Adds up solids of the same density.
class MassSum {
public:
    // A tetrahedron between a triangle and the origin, negative when the triangle faces the origin. All
    // triangles of a closed surface give its inside.
    void addTriangle(const hkVector4& a, const hkVector4& b, const hkVector4& c);
    void add(const hkMassProperties& solid, const hkTransform& place);

    hkMassProperties get() const; // nothing but zeros when there is no volume

private:
    double m_volume = 0, m_surfaceArea = 0;
    double m_first[3] = {};     // the coordinates summed over the volume
    double m_second[3][3] = {}; // and their products
};
