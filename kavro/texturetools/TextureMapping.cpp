/*
 * Computes new texture mappings from old ones without changing a polygon. A mapping is taken by
 * value or read from a polygon, changed and returned, so the caller decides where it is stored.
 * Anchoring comes before turning, stretching or folding about a point, because these change the
 * axes and the texture stays fixed at the origin.
 */
#include "kavro/texturetools/TextureMapping.h"

#include "kavro/framework/OutputWindow.h"
#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

using Space = M_PlanarSpace3d;

static Space withBasis(Space space, const M_Matrix3d& basis) {
    space.basis = basis;
    // The inverse belongs to the basis and would be stale without this.
    space.updateInverse();
    return space;
}

Space KV_anchorTexture(Space space, const M_Vector3d& point) {
    // Must come before the origin moves. With unit axes and origin and offset 0, the point (3, 2,
    // 0) gives offset (3, 2), so it keeps its texture coordinates.
    space.offset = space.project(point);
    space.origin = point;
    return space;
}

Space KV_rotateTexture(Space space, double radians) {
    return withBasis(space,
                     space.basis * M_Matrix3d().makeRotation(space.basis[2], static_cast<float>(radians)));
}

Space KV_flipTexture(Space space, bool alongU) {
    const M_Vector3d &u = space.basis[0], &v = space.basis[1];
    return withBasis(space, {alongU ? -u : u, alongU ? v : -v, space.normal});
}

Space KV_alignTexture(Space space, const M_Vector3d& direction) {
    const M_Vector3d u = M_Vector3d(direction).normalize(), &w = space.basis[2];
    const M_Vector3d v = (w ^ u).normalize();
    return withBasis(space, {u * space.basis[0].length(), v * space.basis[1].length(), w});
}

Space KV_scaleTexture(Space space, double u, double v, bool uniform) {
    const auto fits = [](double length) { return length >= KV_SmallestRepeat && length <= KV_LargestRepeat; };
    const double lengths[] = {space.basis[0].length() * u, space.basis[1].length() * v};
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    // Lengths 3000 and 1 doubled make 6000 and 2: uniform leaves the mapping as it was, since
    // clipping one axis would change the proportions; otherwise they become 4000 and 2.
    if (uniform && !(fits(lengths[0]) && fits(lengths[1]))) {
        output.print("Maximum polygon U- or V-coordinate exceeded! Not scaling!");
        return space;
    }
    for (const int axis : {0, 1}) {
        if (fits(lengths[axis])) continue;
        CString text;
        text.Format("Maximum polygon %c-coordinate exceeded! Clipping to range %f %f meters.", "UV"[axis],
                    KV_SmallestRepeat, KV_LargestRepeat);
        output.print(text);
    }
    space.setULength(std::clamp(lengths[0], KV_SmallestRepeat, KV_LargestRepeat));
    space.setVLength(std::clamp(lengths[1], KV_SmallestRepeat, KV_LargestRepeat));
    return space;
}

Space KV_getWorldMapping(const KV_Polygon& polygon) {
    Space space = polygon.getUVSpace(polygon.getUVSpaceID());
    space.transform(polygon.getParent()->getWorldRotation());
    space.origin = polygon.getParent()->worldTransform(space.origin);
    return space;
}

Space KV_foldTexture(const KV_Polygon& source, const KV_Polygon& target, const M_Vector3d& a,
                     const M_Vector3d& b) {
    const M_Vector3d hinge = (b - a).normalize();
    const auto frameOf = [&](const KV_Polygon& polygon) {
        const M_Vector3d normal = polygon.m_normal * polygon.getParent()->getWorldRotation();
        return M_Matrix3d(hinge, normal, hinge ^ normal);
    };
    Space space = KV_anchorTexture(KV_getWorldMapping(source), a);
    // Both frames share the hinge, so this turns about it and brings the source's normal onto the
    // target's. The points a and b must differ, or the hinge has no direction.
    space.transform(frameOf(source).invert() * frameOf(target));
    space.transform(target.getParent()->getInverseWorldRotation());
    space.origin = target.getParent()->worldToObject(a);
    return space;
}
