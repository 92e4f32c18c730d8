#pragma once

#include "bedrock/Exception.h"
#include "outside/maths/Plane3.h"
#include "outside/maths/Vector2.h"

class M_Plane3Exception : public R_Exception {
protected:
    M_Plane3Exception() = default;
};

class M_PlanarSpace3Exception : public M_Plane3Exception {
protected:
    M_PlanarSpace3Exception() = default;
};

class M_PlanarSpace3Exception_Singular : public M_PlanarSpace3Exception {
public:
    M_PlanarSpace3Exception_Singular() { setError("M_PlanarSpace3 is singular!"); }
};

// Coordinates (u, v) on a plane: a texture or lightmap mapping, the construction grid.
//
// The rows of the basis are the u axis, the v axis and the normal. An axis of length L gives one unit of its
// coordinate per L of distance. Call updateInverse after changing the basis.
template <class T> struct M_PlanarSpace3Template : M_Plane3Template<T> {
    using Vector = M_Vector3Template<T>;
    using Coordinates = M_Vector2Template<T>;

    M_Matrix3Template<T> basis, inverse;
    Coordinates offset;

    M_PlanarSpace3Template() { this->normal = basis[2]; }
    M_PlanarSpace3Template(const M_Matrix3Template<T>& basis, const Vector& origin) : basis(basis) {
        this->origin = origin;
        updateInverse();
    }
    // Throws for a space that is singular, so that a broken one does not spread.
    M_PlanarSpace3Template(const M_PlanarSpace3Template& other)
        : M_Plane3Template<T>(other), basis(other.basis), offset(other.offset) {
        updateInverse();
    }
    M_PlanarSpace3Template& operator=(const M_PlanarSpace3Template&) = default;

    // Follows a change of the basis. Throws M_PlanarSpace3Exception_Singular when it spans no space.
    void updateInverse() {
        inverse = basis;
        if (basis.determinant() == 0) R_throw<M_PlanarSpace3Exception_Singular>();
        inverse.invert();
        this->normal = basis[2];
    }

    void transform(const M_Matrix3Template<T>& m) override {
        basis *= m;
        updateInverse();
    }

    // The height over the plane is dropped.
    Coordinates project(const Vector& point) const {
        const Vector local = (point - this->origin) * inverse;
        return {local.x + offset.x, local.y + offset.y};
    }
    Vector unproject(const Coordinates& at) const {
        return this->origin + basis[0] * (at.x - offset.x) + basis[1] * (at.y - offset.y);
    }

    void setULength(T length) { setAxisLength(0, length); }
    void setVLength(T length) { setAxisLength(1, length); }

private:
    void setAxisLength(int axis, T length) {
        basis[axis] *= length / basis[axis].length();
        updateInverse();
    }
};

using M_PlanarSpace3 = M_PlanarSpace3Template<float>;
using M_PlanarSpace3d = M_PlanarSpace3Template<double>;
