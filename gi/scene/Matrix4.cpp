/*
 * Transforms points and inverts matrices, working in double and rounding to float at the end. The
 * inverse is the adjugate divided by the determinant, both built from 3 x 3 cofactors.
 */
#include "gi/scene/Matrix4.h"

namespace GI {

namespace {

// The cofactor of one element: the determinant of what is left without its row and column, with its sign.
double cofactor(const M_Matrix4& m, int row, int column) {
    M_Matrix3d rest;
    // The comparisons skip the row and column: for row 1, i = 0, 1, 2 reads rows 0, 2, 3.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) rest[i][j] = m[i + (i >= row)][j + (j >= column)];
    return (row + column) % 2 ? -rest.determinant() : rest.determinant();
}

} // namespace

M_Vector4 Matrix4::transformPoint(const M_Vector3& point) const {
    const M_Vector4d p(M_Vector3d(point), 1);
    const auto row = [&](int i) { return float(M_Vector4d(rows[i]).dot(p)); };
    return {row(0), row(1), row(2), row(3)};
}

double Matrix4::determinant() const {
    double sum = 0;
    for (int i = 0; i < 4; ++i) sum += rows[0][i] * cofactor(*this, 0, i);
    return sum;
}

Matrix4 Matrix4::adjugate() const {
    Matrix4 result;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) result[i][j] = float(cofactor(*this, j, i));
    return result;
}

Matrix4& Matrix4::invert() {
    // The determinant has to be taken before the elements are overwritten. A factor of 0 avoids
    // dividing by zero.
    const double d = determinant(), factor = d == 0 ? 0 : 1 / d;
    *this = adjugate();
    for (Row& row : rows) row = Row(M_Vector4d(row) * factor);
    return *this;
}

} // namespace GI
