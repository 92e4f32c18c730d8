#pragma once

#include "outside/maths/Matrix4x3.h"

// A plane in space. Its front is the side into which the normal points.
template <class T> struct M_Plane3Template {
    using Vector = M_Vector3Template<T>;

    Vector normal = Vector::unitY();
    Vector origin; // any point on the plane

    M_Plane3Template() = default;
    M_Plane3Template(const Vector& normal, const Vector& origin) : origin(origin) { setNormal(normal); }
    M_Plane3Template(const M_Plane3Template&) = default;
    M_Plane3Template& operator=(const M_Plane3Template&) = default;
    virtual ~M_Plane3Template() = default;

    void setNormal(const Vector& direction) { normal = Vector(direction).normalize(); }
    // For a normal that has unit length already, or is meant to have another one.
    void setNormalRaw(const Vector& direction) { normal = direction; }

    // Turns the plane about its origin.
    virtual void transform(const M_Matrix3Template<T>& m) { normal *= m; }

    // Above zero in front of the plane.
    T signedDistance(const Vector& point) const { return normal.dot(point) - normal.dot(origin); }
    T distance(const Vector& point) const { return std::abs(signedDistance(point)); }
    // Whether the point's distance, rounded to the step, is zero.
    bool containsPoint(const Vector& point, double step) const {
        return M_roundToStep(normal.dot(point - origin), step) == 0;
    }

    // Moves a point along the normal onto the plane.
    void projectPoint(Vector& point) const { point -= normal * signedDistance(point); }
    // Removes a direction's part along the normal.
    void projectVector(Vector& direction) const { direction -= direction.projectedOn(normal); }

    // Whether a ray meets the plane ahead of its start. A start on the plane counts as in front.
    bool rayFacesPlane(const Vector& point, const Vector& direction) const {
        const T towards = direction.dot(normal);
        return (point - origin).dot(normal) >= 0 ? towards < 0 : towards > 0;
    }

    // Where the line through a point meets the plane, and whether that lies ahead of the point.
    // A line along the plane gives false and leaves `hit` alone.
    bool intersectLine(Vector& hit, const Vector& point, const Vector& direction) const {
        const T towards = normal.dot(direction);
        if (towards == 0) return false;
        const bool ahead = rayFacesPlane(point, direction);
        hit = point + direction * ((normal.dot(origin) - normal.dot(point)) / towards);
        return ahead;
    }
};

template <class T>
M_Matrix4x3Template<T>& M_Matrix4x3Template<T>::makeMirror(const M_Plane3Template<T>& plane) {
    const M_Vector3Template<T>& n = plane.normal;
    for (int row = 0; row < 3; ++row) {
        rotation[row] = n * (-2 * n[row]);
        rotation[row][row] += 1;
    }
    translation = n * (2 * plane.origin.dot(n));
    return *this;
}

using M_Plane3 = M_Plane3Template<float>;
using M_Plane3d = M_Plane3Template<double>;
