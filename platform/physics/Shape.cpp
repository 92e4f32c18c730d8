/*
 * Gives each kind of shape its box, its ray test and its mass properties. Rays run in the shape's
 * own space and are measured as a fraction of the way; results carries the nearest hit so far, and
 * take replaces it only by a nearer one. So several shapes or parts can be tested in turn with the
 * same results, and castRay returns true only if it has changed them. Inertias are for a mass of
 * 1, about the principal axes.
 */
#include "platform/physics/Shape.h"

#include "platform/physics/Hull.h"
#include "platform/physics/MassProperties.h"

#include <algorithm>
#include <limits>
#include <numbers>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

hkAabb merge(const hkAabb& a, const hkAabb& b) {
    hkAabb box;
    for (int i = 0; i < 3; ++i) {
        box.min[i] = std::min(a.min[i], b.min[i]);
        box.max[i] = std::max(a.max[i], b.max[i]);
    }
    return box;
}

// Greater than the fraction of any real hit, so that take turns it down.
constexpr float Miss = std::numeric_limits<float>::max();

// Where the way from a point enters a round thing: |offset + t * way| reaches the radius. A miss when it
// starts inside.
float enter(const hkVector4& offset, const hkVector4& way, float radius) {
    // The terms of a*t*t + 2*b*t + c = 0. From -3 along x by 4 with a radius of 1 they are 16, -12
    // and 8, the discriminant is 16, and t = (12 - 4) / 16 = 0.5, at x = -1.
    const float a = way.dot3(way), b = offset.dot3(way), c = offset.dot3(offset) - radius * radius;
    const float discriminant = b * b - a * c;
    // A way that leads off or has no length has b >= 0, so a is not 0 in the division below.
    if (c < 0 || b >= 0 || discriminant < 0) return Miss;
    return (-b - std::sqrt(discriminant)) / a;
}

bool take(hkShape::hkRayResults& results, float fraction, const hkVector4& outwards) {
    if (!(fraction < results.fraction)) return false;
    // Clears what a farther hit has left, such as its child; whoever sets the child must do so
    // afterwards.
    results = {};
    results.fraction = fraction;
    results.normal = outwards * (1 / outwards.length3());
    return true;
}

} // namespace

hkShape::~hkShape() = default;

hkAabb hkSphereShape::getAabb(const hkTransform& transform, float tolerance) const {
    const float r = m_radius + tolerance;
    const hkVector4 reach(r, r, r);
    return {transform.translation - reach, transform.translation + reach};
}

bool hkSphereShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    const float fraction = enter(from, to - from, m_radius);
    // After a miss the point means nothing, but take returns before it uses it.
    return take(results, fraction, from + (to - from) * fraction);
}

hkMassProperties hkSphereShape::getMassProperties() const {
    const float inertia = 0.4f * m_radius * m_radius;
    return {4 / 3.0f * Pi * m_radius * m_radius * m_radius,
            4 * Pi * m_radius * m_radius,
            {},
            {inertia, inertia, inertia}};
}

hkAabb hkCapsuleShape::getAabb(const hkTransform& transform, float tolerance) const {
    const float r = m_radius + tolerance;
    const hkVector4 reach(r, r, r), a = transform.transform(m_points[0]),
                                    b = transform.transform(m_points[1]);
    const hkAabb box = merge({a, a}, {b, b});
    return {box.min - reach, box.max + reach};
}

bool hkCapsuleShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    const hkVector4 way = to - from, axis = m_points[1] - m_points[0];
    const float squared = axis.dot3(axis);
    // The part of a vector that leads away from the axis.
    const auto across = [&](const hkVector4& v) {
        // When both ends coincide there is no axis to take out, and the capsule is a ball that the
        // loop over the ends handles alone.
        return squared > 0 ? v - axis * (v.dot3(axis) / squared) : v;
    };
    // From a point within the capsule it is entered nowhere.
    const float along =
        squared > 0 ? std::clamp((from - m_points[0]).dot3(axis) / squared, 0.0f, 1.0f) : 0.0f;
    if ((from - m_points[0] - axis * along).length3() < m_radius) return false;

    bool hit = false;
    // The inner half of each ball lies within the capsule, so a ray that enters there has come
    // through the side before, and the smaller fraction wins.
    for (const hkVector4& end : m_points) {
        const float fraction = enter(from - end, way, m_radius);
        if (fraction < results.fraction) hit |= take(results, fraction, from + way * fraction - end);
    }
    // Without the part along the axis, the side is a circle around the first end.
    const float fraction = enter(across(from - m_points[0]), across(way), m_radius);
    if (fraction < results.fraction) {
        const hkVector4 point = from + way * fraction - m_points[0];
        const float height = point.dot3(axis);
        // The height is scaled by the axis length, so 0 and squared are the two ends; beyond them
        // the endless cylinder does not count.
        if (height > 0 && height < squared) hit |= take(results, fraction, across(point));
    }
    return hit;
}

hkMassProperties hkCapsuleShape::getMassProperties() const {
    const hkVector4 axis = m_points[1] - m_points[0];
    const float length = axis.length3(), r = m_radius, square = r * r;
    const float cylinder = Pi * square * length, sphere = 4 / 3.0f * Pi * square * r;
    hkMassProperties mass;
    mass.volume = cylinder + sphere;
    mass.surfaceArea = 2 * Pi * r * length + 4 * Pi * square;
    mass.principalFrame.translation = (m_points[0] + m_points[1]) * 0.5f;
    if (length > 0) {
        hkVector4* columns = mass.principalFrame.rotation.columns;
        columns[1] = axis * (1 / length);
        // Takes a direction well off the axis, so that the cross product is at least about 0.7
        // long and can be normalized.
        const hkVector4 side = std::abs(columns[1].x) < 0.7f ? hkVector4(1, 0, 0) : hkVector4(0, 0, 1);
        columns[2] = side.cross(columns[1]);
        columns[2] *= 1 / columns[2].length3();
        // In this order the three columns form a right-handed frame with the axis as y.
        columns[0] = columns[1].cross(columns[2]);
    }
    // Cylinder and ball weighted by volume: with radius 1 and length 2, the inertia is 0.46 about
    // the axis and 1.21 across it. With length 0 both are those of a ball.
    const float about = (cylinder * square / 2 + sphere * square * 0.4f) / mass.volume;
    // Each half ball has its centre 3/8 of the radius beyond the cylinder's end, which gives the
    // last term.
    const float across = (cylinder * (length * length / 12 + square / 4) +
                          sphere * (0.4f * square + length * length / 4 + 3 / 8.0f * length * r)) /
                         mass.volume;
    mass.inertia = {across, about, across};
    return mass;
}

hkConvexVerticesShape::hkConvexVerticesShape(const hkArray<hkVector4>& points, const hkHull& hull)
    : hkShape(Type::ConvexVertices), m_planes(hull.planes) {
    for (int vertex : hull.vertices) m_vertices.push_back(points[vertex]);
    MassSum sum;
    // The triangles index the points passed in, not m_vertices, which holds just the hull's own in
    // a new order.
    for (const auto& [a, b, c] : hull.triangles) sum.addTriangle(points[a], points[b], points[c]);
    m_mass = sum.get();
}

hkAabb hkConvexVerticesShape::getAabb(const hkTransform& transform, float tolerance) const {
    if (m_vertices.empty()) return {transform.translation, transform.translation};
    const hkVector4 first = transform.transform(m_vertices.front()), reach(tolerance, tolerance, tolerance);
    hkAabb box{first, first};
    // Turns each vertex instead of a stored box, so the box stays tight under rotation.
    for (const hkVector4& vertex : m_vertices) {
        const hkVector4 point = transform.transform(vertex);
        box = merge(box, {point, point});
    }
    return {box.min - reach, box.max + reach};
}

bool hkConvexVerticesShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    const hkVector4 way = to - from;
    const hkVector4* entered = nullptr;
    // Cuts the ray down to the stretch behind all planes: first is the latest entry, last the
    // earliest exit. Between planes at x = -1 and 1, a ray from -3 to 3 enters at 1/3 and leaves
    // at 2/3. Starting last at the known hit drops whatever lies farther.
    float first = 0, last = results.fraction;
    for (const hkVector4& plane : m_planes) {
        const float height = plane.dot3(from) + plane.w, change = plane.dot3(way);
        if (height >= 0) {
            // Outside this plane and not coming nearer, so no part of the ray can be inside.
            if (change >= 0) return false;
            const float fraction = height / -change;
            // The first entry counts even at fraction 0, when the ray starts on the plane.
            if (!entered || fraction > first) {
                first = fraction;
                entered = &plane;
            }
        } else if (change > 0) {
            last = std::min(last, height / -change);
        }
    }
    // Entered stays null for a ray that starts inside, which is no hit. One that just touches an
    // edge has first equal to last and misses.
    return entered && first < last && take(results, first, {entered->x, entered->y, entered->z});
}

hkAabb hkTransformShape::getAabb(const hkTransform& transform, float tolerance) const {
    return m_child->getAabb(transform * m_transform, tolerance);
}

bool hkTransformShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    if (!m_child->castRay(m_transform.transformBack(from), m_transform.transformBack(to), results))
        return false;
    // The fraction is the same in both spaces, so only the normal needs turning back. After a miss
    // it may belong to another shape and must stay.
    results.normal = m_transform.rotation.rotate(results.normal);
    return true;
}

hkMassProperties hkTransformShape::getMassProperties() const {
    hkMassProperties mass = m_child->getMassProperties();
    // Moving a solid changes neither its volume nor its inertia about its own axes, only the
    // frame.
    mass.principalFrame = m_transform * mass.principalFrame;
    return mass;
}

hkAabb hkListShape::getAabb(const hkTransform& transform, float tolerance) const {
    // An empty list gives a point, without the tolerance.
    if (m_children.empty()) return {transform.translation, transform.translation};
    hkAabb box = m_children.front()->getAabb(transform, tolerance);
    for (const auto& child : m_children) box = merge(box, child->getAabb(transform, tolerance));
    return box;
}

bool hkListShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    bool hit = false;
    for (int i = 0; i < getChildCount(); ++i)
        if (m_children[i]->castRay(from, to, results)) {
            // Set after the cast, which clears it, and in place of any index from a list further
            // in. Of two children hit at the same fraction, the first stays.
            results.child = i;
            hit = true;
        }
    return hit;
}

hkMassProperties hkListShape::getMassProperties() const {
    MassSum sum;
    // Where children overlap, the shared space counts once for each.
    for (const auto& child : m_children) sum.add(child->getMassProperties(), {});
    return sum.get();
}
