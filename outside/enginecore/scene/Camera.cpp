/*
 * Keeps the projection and the planes of the view volume, and tests spheres and boxes against
 * them. Setters of the lens, viewport and screen shape rework both through calculateProjection. A
 * move does not, so getPlanes compares the placement with the one last used and reworks the planes
 * when it differs.
 */
#include "outside/enginecore/scene/Camera.h"

#include "outside/enginecore/scene/Scene.h"

#include <algorithm>
#include <cmath>

P_Camera::P_Camera() { calculateProjection(); }
P_Camera::~P_Camera() { P_Scene::forgetCamera(this); }

void P_Camera::setFieldOfView(float radians) {
    m_fieldOfView = radians;
    calculateProjection();
}

void P_Camera::setRange(float nearPlane, float farPlane) {
    m_near = nearPlane;
    m_far = farPlane;
    calculateProjection();
}

void P_Camera::setViewport(float x, float y, float width, float height) {
    m_x = x;
    m_y = y;
    m_width = width;
    m_height = height;
    calculateProjection();
}

void P_Camera::setScreenShape(int width, int height) {
    // 1920 x 1080 gives about 1.33 and 640 x 480 gives 1. The height must not be zero.
    const float wideness = float(width) * SCREEN_HEIGHT / (float(height) * SCREEN_WIDTH);
    if (wideness == m_wideness) return;
    m_wideness = wideness;
    calculateProjection();
}

void P_Camera::calculateProjection() {
    const float zoom = 1 / std::tan(m_fieldOfView / 2);
    // Wide screens shrink x and high ones shrink y, so that neither loses any of the four to three
    // picture: at 1.33, x falls to three quarters of the zoom and y stays.
    const float x = zoom / std::max(m_wideness, 1.0f),
                y = zoom * m_width / m_height * std::min(m_wideness, 1.0f);
    // Makes the depth 0 at the near plane and 1 at the far one after the division by z, so the two
    // must differ.
    const float depth = m_far / (m_far - m_near);
    m_projection = {{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, depth, 1}, {0, 0, -m_near * depth, 0}};
    calculateViewPlanes();
}

void P_Camera::calculateViewPlanes() const {
    m_planesFrom = getObjectToWorldMatrix();
    const float right = 1 / m_projection[0].x, top = 1 / m_projection[1].y; // at a distance of 1
    const M_Plane3 planes[VIEW_PLANES] = {{{0, 0, -1}, {0, 0, m_near}}, {{0, 0, 1}, {0, 0, m_far}},
                                          {{-1, 0, -right}, {}},        {{1, 0, -right}, {}},
                                          {{0, -1, -top}, {}},          {{0, 1, -top}, {}}};
    for (int i = 0; i < VIEW_PLANES; ++i)
        m_planes[i] = {planes[i].normal * m_planesFrom.rotation, planes[i].origin * m_planesFrom};
}

bool P_Camera::addClipPlane(const M_Plane3& plane) {
    if (FIRST_USER_PLANE + m_userPlaneCount == MAXIMUM_PLANES) return false;
    m_planes[FIRST_USER_PLANE + m_userPlaneCount++] = plane;
    return true;
}

void P_Camera::clearClipPlanes() { m_userPlaneCount = 0; }

int P_Camera::getPlaneCount() const {
    return hasFlag(USER_CLIP_PLANES) && m_userPlaneCount ? FIRST_USER_PLANE + m_userPlaneCount : VIEW_PLANES;
}

int P_Camera::getPlaneMask() const {
    // Bits 6 to 9 belong to no plane. With two clip planes enabled the count is 12 and the mask
    // 0xC3F; with none it is 0x3F.
    constexpr int unused = (1 << FIRST_USER_PLANE) - (1 << VIEW_PLANES);
    return ((1 << getPlaneCount()) - 1) & ~unused;
}

const P_Camera::Planes& P_Camera::getPlanes() const {
    if (!(m_planesFrom == getObjectToWorldMatrix())) calculateViewPlanes();
    return m_planes;
}

// For something that reaches so far from its centre along a normal.
template <class Reach> int P_Camera::test(const M_Vector3& center, Reach reach) const {
    const Planes& planes = getPlanes();
    const int mask = getPlaneMask();
    int cutting = 0;
    for (int i = 0; mask >> i; ++i) {
        if (!(mask >> i & 1)) continue;
        const float distance = planes[i].signedDistance(center), size = reach(planes[i].normal);
        // Lying outside a single plane is enough. For a reach of 2, a distance of 3 is outside, 1
        // is cut and -3 is inside that plane.
        if (distance > size) return -1;
        if (distance > -size) cutting |= 1 << i;
    }
    return cutting;
}

int P_Camera::testSphere(const M_Vector3& center, float radius) const {
    return test(center, [radius](const M_Vector3&) { return radius; });
}

int P_Camera::testBox(const M_Vector3& minimum, const M_Vector3& maximum,
                      const M_Matrix4x3& boxToWorld) const {
    const M_Vector3 half = (maximum - minimum) * 0.5f;
    return test((minimum + half) * boxToWorld, [&half, &axes = boxToWorld.rotation](const M_Vector3& normal) {
        // Adds up how far each half axis reaches along the normal, whichever way it points, which
        // is the reach of the furthest corner. The axes keep their length, so a scale of 2 doubles
        // it.
        return std::abs(axes[0].dot(normal)) * half.x + std::abs(axes[1].dot(normal)) * half.y +
               std::abs(axes[2].dot(normal)) * half.z;
    });
}
