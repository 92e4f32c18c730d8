/*
 * Sums the volume, the surface and the first and second moments of solids about one origin, and
 * turns them into a centre, principal axes and an inertia for a mass of 1. All the sums are plain
 * additions, so triangles and finished solids may be mixed in any order before get() is called.
 */
#include "platform/physics/MassProperties.h"

#include "platform/physics/Bullet.h"

#include <algorithm>

void MassSum::addTriangle(const hkVector4& a, const hkVector4& b, const hkVector4& c) {
    const hkVector4 normal = (b - a).cross(c - a), sum = a + b + c;
    m_surfaceArea += normal.length3() / 2;
    // The corners (1,0,0), (0,1,0), (0,0,1) give the normal (1,1,1) and a volume of 1/6; in the
    // other order the volume is -1/6.
    const double volume = normal.dot3(a) / 6.0;
    m_volume += volume;
    for (int i = 0; i < 3; ++i) {
        m_first[i] += volume * sum[i] / 4;
        for (int j = 0; j < 3; ++j)
            m_second[i][j] += volume / 20 * (a[i] * a[j] + b[i] * b[j] + c[i] * c[j] + sum[i] * sum[j]);
    }
}

void MassSum::add(const hkMassProperties& solid, const hkTransform& place) {
    const hkTransform frame = place * solid.principalFrame;
    const hkVector4 &centre = frame.translation, &inertia = solid.inertia;
    // Half the sum less the inertia about an axis is the mean square along that axis: a ball of
    // radius 1 has 0.4 three times, so 0.6 - 0.4 = 0.2.
    const float half = (inertia.x + inertia.y + inertia.z) / 2;
    m_volume += solid.volume;
    m_surfaceArea += solid.surfaceArea;
    for (int i = 0; i < 3; ++i) {
        m_first[i] += solid.volume * centre[i];
        for (int j = 0; j < 3; ++j) {
            double product = centre[i] * centre[j];
            for (int axis = 0; axis < 3; ++axis)
                product += frame.rotation.columns[axis][i] * frame.rotation.columns[axis][j] *
                           (half - inertia[axis]);
            m_second[i][j] += solid.volume * product;
        }
    }
}

hkMassProperties MassSum::get() const {
    // Written so that NaN fails too, as does a surface turned inside out, whose volume is
    // negative.
    if (!(m_volume > 0)) return {};
    double centre[3], spread[3][3]; // about the centre, for a mass of 1
    for (int i = 0; i < 3; ++i) centre[i] = m_first[i] / m_volume;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) spread[i][j] = m_second[i][j] / m_volume - centre[i] * centre[j];
    // The inertia about x is the spread along y and z, hence the trace less the spread along x.
    const double trace = spread[0][0] + spread[1][1] + spread[2][2];
    btMatrix3x3 inertia, axes;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            inertia[i][j] = static_cast<btScalar>((i == j ? trace : 0) - spread[i][j]);
    // What rounding leaves beside the diagonal must not turn the axes of a cube.
    inertia.diagonalize(axes, static_cast<btScalar>(trace * 1e-5), 20);

    hkMassProperties result;
    result.volume = static_cast<float>(m_volume);
    result.surfaceArea = static_cast<float>(m_surfaceArea);
    result.principalFrame = fromBullet(
        btTransform(axes, btVector3(static_cast<btScalar>(centre[0]), static_cast<btScalar>(centre[1]),
                                    static_cast<btScalar>(centre[2]))));
    result.inertia = {inertia[0][0], inertia[1][1], inertia[2][2]};
    return result;
}
