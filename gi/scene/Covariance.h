#pragma once

#include "outside/maths/Matrix3.h"

#include <span>

namespace GI {

// How points spread around their mean. Without any points nothing is written.
void covariance(std::span<const M_Vector3> points, M_Matrix3& matrix, M_Vector3& mean);

// The eigenvalues of a symmetric matrix, largest first, and their eigenvectors as the columns in the same
// order.
void symmetricEigen(const M_Matrix3& matrix, M_Matrix3& vectors, M_Vector3& values);

} // namespace GI
