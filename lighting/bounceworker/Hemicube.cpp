/*
 * Turns pixels of the five faces into directions, first in the hemicube's own frame, then in the
 * world. View takes its corner from the same formula as toHemisphere, so that pictures and
 * directions agree.
 */
#include "lighting/bounceworker/Hemicube.h"

namespace GI {

namespace {

struct Axes {
    M_Vector3 right, down, forward;
};

constexpr Axes Frames[Hemicube::Faces] = {
    {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},   {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
    {{0, -1, 0}, {0, 0, -1}, {1, 0, 0}}, {{-1, 0, 0}, {0, 0, -1}, {0, -1, 0}},
    {{0, 1, 0}, {0, 0, -1}, {-1, 0, 0}},
};

} // namespace

M_Vector3 Hemicube::toHemisphere(int face, float x, float y, int resolution) {
    const Axes& frame = Frames[face];
    const float size = float(resolution);
    // Middles of pixels run from -1 to 1: of 64, the first is at -0.984 and the last at 0.984. The
    // result is not of unit length.
    return frame.forward + frame.right * ((2 * x + 1) / size - 1) + frame.down * ((2 * y + 1) / size - 1);
}

View Hemicube::view(int face, int resolution) const {
    const auto toWorld = [this](const M_Vector3& v) { return right * v.x + up * v.y + forward * v.z; };
    const Axes& frame = Frames[face];
    View view;
    view.eye = eye;
    view.corner = toWorld(toHemisphere(face, -0.5f, -0.5f, resolution));
    view.right = toWorld(frame.right * (2 / float(resolution)));
    view.down = toWorld(frame.down * (2 / float(resolution)));
    view.width = resolution;
    // Rows of the side faces run down towards the surface, so the first half is the part above it.
    view.height = face == 0 ? resolution : resolution / 2;
    return view;
}

} // namespace GI
