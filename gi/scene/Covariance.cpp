/*
 * Describes a cloud of points by its mean and a symmetric matrix of its spread, and splits such a
 * matrix into perpendicular axes with the spread along each. The second part calculates in double
 * and rounds to float when it stores the results.
 */
#include "gi/scene/Covariance.h"

#include <utility>

namespace GI {

void covariance(std::span<const M_Vector3> points, M_Matrix3& matrix, M_Vector3& mean) {
    if (points.empty()) return;
    // Divides by the number of points, not by one less: x values 0 and 2 have the mean 1 and the
    // variance 1. A single point gives a zero matrix.
    const float share = 1 / float(points.size());
    mean = {};
    for (const M_Vector3& point : points) mean += point;
    mean *= share;
    M_Matrix3 sum({}, {}, {});
    for (const M_Vector3& point : points) {
        const M_Vector3 d = point - mean;
        sum = sum + M_Matrix3(d * d.x, d * d.y, d * d.z);
    }
    matrix = sum * share;
}

// Householder's reduction to three diagonals, then the QL algorithm with implicit shifts.
void symmetricEigen(const M_Matrix3& matrix, M_Matrix3& vectors, M_Vector3& values) {
    using Matrix = M_Matrix3d;
    // q gathers every turn applied to a, so it has to start as the identity; its columns end up as
    // the eigenvectors.
    Matrix a(matrix), q;

    // A reflection that turns the last row's first two elements into (0, pivot).
    const double x = a[2].x, y = a[2].y, length = std::hypot(x, y);
    if (length != 0) {
        // The pivot takes the sign opposite to y so that y - pivot cannot cancel out. For x = 3, y
        // = 4 it is -5, w is (3, 9, 0) and half is 45.
        const double pivot = y >= 0 ? -length : length;
        const M_Vector3d w(x, y - pivot, 0);
        const double half = length * length - y * pivot;
        q = q - Matrix(w * w.x, w * w.y, w * w.z) * (1 / half);
        // The reflection is its own inverse, so this keeps the eigenvalues.
        a = q * a * q;
    }
    double diagonal[3] = {a[0].x, a[1].y, a[2].z};
    // The third element is room for the write to beside[i + 1] when last is 2.
    double beside[3] = {a[1].x, a[2].y, 0};

    for (int first = 0; first < 3; ++first) {
        for (int turn = 0; turn < 30; ++turn) {
            // The block to work on ends where an element beside the diagonal no longer counts.
            int last = first;
            for (; last < 2; ++last) {
                const double size = std::abs(diagonal[last]) + std::abs(diagonal[last + 1]);
                // An element is negligible when adding it no longer changes the sum in double.
                if (std::abs(beside[last]) + size == size) break;
            }
            if (last == first) break;

            // beside[first] is not zero here, or the search would have stopped at first. For
            // diagonal 2, 2 and beside 1, slope is 0 and g is 1; this turn then leaves 1 and 3 on
            // the diagonal and zero beside it.
            const double slope = (diagonal[first + 1] - diagonal[first]) / (2 * beside[first]);
            double g = diagonal[last] - diagonal[first] +
                       beside[first] / (slope + std::copysign(std::hypot(slope, 1), slope));
            double sine = 1, cosine = 1, shift = 0;
            int i = last - 1;
            for (; i >= first; --i) {
                const double f = sine * beside[i], b = cosine * beside[i], r = std::hypot(f, g);
                beside[i + 1] = r;
                // Dividing by this r would spoil everything after it; the block falls apart here
                // and the next turn looks for its end again.
                if (r == 0) break;
                sine = f / r;
                cosine = g / r;
                g = diagonal[i + 1] - shift;
                const double t = (diagonal[i] - g) * sine + 2 * cosine * b;
                shift = sine * t;
                diagonal[i + 1] = g + shift;
                g = cosine * t - b;
                // Turning the columns of q alike keeps column i matched with diagonal[i].
                for (Matrix::Row& row : q.rows) {
                    const double left = row[i], right = row[i + 1];
                    row[i] = cosine * left - sine * right;
                    row[i + 1] = sine * left + cosine * right;
                }
            }
            diagonal[i + 1] -= shift;
            if (i < first) beside[first] = g;
            beside[last] = 0;
        }
    }

    int order[3] = {0, 1, 2};
    // Three exchanges sort the indices: values 1, 3, 2 give the order 1, 2, 0.
    for (const auto& [i, j] : {std::pair(0, 1), std::pair(1, 2), std::pair(0, 1)})
        if (diagonal[order[i]] < diagonal[order[j]]) std::swap(order[i], order[j]);
    for (int k = 0; k < 3; ++k) {
        values[k] = float(diagonal[order[k]]);
        for (int row = 0; row < 3; ++row) vectors[row][k] = float(q[row][order[k]]);
    }
}

} // namespace GI
