#pragma once

#include "outside/maths/Matrix4.h"

namespace GI {

// The lighting programs put the matrix on the left: a point is a column, and `a * b` first does what b does.
struct Matrix4 : M_Matrix4 {
    using M_Matrix4::M_Matrix4;
    constexpr Matrix4(const M_Matrix4& m) : M_Matrix4(m) {}

    // The homogeneous result, not divided by w.
    M_Vector4 transformPoint(const M_Vector3& point) const;

    double determinant() const;
    // The transposed cofactors: the inverse times the determinant.
    Matrix4 adjugate() const;
    // A matrix without an inverse becomes all zero.
    Matrix4& invert();
};

} // namespace GI
