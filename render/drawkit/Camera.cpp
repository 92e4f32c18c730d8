/*
 * Turns a camera's settings and its placement as an Object into a projection matrix, viewport
 * positions, rays and a view volume. The projection is kept until a setting changes, while the
 * rest is worked out at each call. Vectors are rows and multiply matrices from the left. Rays and
 * the view volume come from the field of view and the aspect ratio, not from the projection
 * matrix.
 */
#include "render/drawkit/Camera.h"

#include <cmath>

void R::Camera::calculatePerspectiveProjection(M_Matrix4* out, float fov, float aspectRatio, float near,
                                               float far) {
    // The fourth column copies z into w, and the division by it gives the depth. With near 1 and
    // far 5, depth is 1.25: z = 1 gives 0 / 1 = 0, and z = 5 gives 5 / 5 = 1.
    const float halfWidth = std::tan(fov / 2), depth = far / (far - near);
    *out = {{1 / halfWidth, 0, 0, 0},
            {0, 1 / (halfWidth * aspectRatio), 0, 0},
            {0, 0, depth, 1},
            {0, 0, -depth * near, 0}};
}

void R::Camera::calculateOrthoProjection(M_Matrix4* out, const M_Vector3& min, const M_Vector3& max) {
    // Min and max must differ on each axis, but may be swapped to mirror it, as
    // setViewportTransforms does with y.
    const float x = 2 / (max.x - min.x), y = 2 / (max.y - min.y), z = 1 / (max.z - min.z);
    *out = {{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {-x * min.x - 1, -y * min.y - 1, -z * min.z, 1}};
}

const M_Matrix4& R::Camera::getProjectionMatrix() const {
    if (!m_projectionValid) {
        if (m_projection == Perspective)
            calculatePerspectiveProjection(&m_projectionMatrix, m_fov, m_aspectRatio, m_near, m_far);
        else
            calculateOrthoProjection(&m_projectionMatrix, m_orthoMin, m_orthoMax);
        m_projectionValid = true;
    }
    return m_projectionMatrix;
}

void R::Camera::setProjectionMatrix(const M_Matrix4& matrix) {
    m_projectionMatrix = matrix;
    m_projectionValid = true;
}

M_Vector2 R::Camera::getScreenSize() const {
    // A ratio of 0.5 gives 960 by 480, and a ratio of 1 gives 640 by 640.
    return m_aspectRatio > 0.75f ? M_Vector2(640, 640 * m_aspectRatio) : M_Vector2(480 / m_aspectRatio, 480);
}

M_Vector2 R::Camera::getViewportCoordinate(const M_Vector3& worldPoint, bool* clipped) const {
    const M_Vector3 point = worldPoint * getWorldToLocalMatrix();
    // Only depth is tested: a point off to the side is not clipped, but gets coordinates outside 0
    // to 1.
    if (clipped) *clipped = point.z < m_near || point.z > m_far;
    const M_Vector4 seen = M_Vector4(point, 1) * getProjectionMatrix();
    return {(seen.x / seen.w + 1) * 0.5f, 0.5f - seen.y / seen.w * 0.5f};
}

M_Vector3 R::Camera::getViewportRay(const M_Vector2& viewport) const {
    const float halfWidth = std::tan(m_fov / 2), halfHeight = halfWidth * m_aspectRatio;
    // Undoes the projection at depth 1: the middle of the viewport gives (0, 0, 1), the top-left
    // corner (-halfWidth, halfHeight, 1).
    const M_Vector3 ray((2 * viewport.x - 1) * halfWidth, (1 - 2 * viewport.y) * halfHeight, 1);
    return (ray * getWorldRotation()).normalize();
}

const R::ConvexVolume* R::Camera::getViewVolume() const {
    const M_Vector3 &position = getWorldPosition(), &forward = getWorldRotation()[2];
    const M_Vector3 topLeft = getViewportRay({0, 0}), topRight = getViewportRay({1, 0}),
                    bottomRight = getViewportRay({1, 1}), bottomLeft = getViewportRay({0, 1});
    m_viewVolume.setPlaneCount(6);
    m_viewVolume.setPlane(0, {forward, position + forward * m_near});
    m_viewVolume.setPlane(1, {-forward, position + forward * m_far});
    // The order of the factors turns the normals of the side planes inwards; swapping two would
    // keep what lies outside.
    m_viewVolume.setPlane(2, {topLeft ^ bottomLeft, position});
    m_viewVolume.setPlane(3, {bottomRight ^ topRight, position});
    m_viewVolume.setPlane(4, {topRight ^ topLeft, position});
    m_viewVolume.setPlane(5, {bottomLeft ^ bottomRight, position});
    // The volume is a member, so the next call overwrites what an earlier pointer shows.
    return &m_viewVolume;
}
