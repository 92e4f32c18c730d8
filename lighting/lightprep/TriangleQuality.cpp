#include "lighting/lightprep/TriangleQuality.h"

#include <limits>

CV_TriangleQuality::CV_TriangleQuality(const M_Vector3d& a, const M_Vector3d& b, const M_Vector3d& c) {
    // How the triangle is stretched, seen from an equilateral one: the two columns of the map between them.
    const M_Vector3d u = b - a, v = (2 * (c - a) - u) / std::sqrt(3.0);
    area = ((b - a) ^ (c - a)).length() / 2;
    const double stretch = u.lengthSquared() + v.lengthSquared(), determinant = (u ^ v).lengthSquared();
    quality = determinant > 0 ? stretch * stretch / determinant : std::numeric_limits<double>::max();
}
