#pragma once

#include "outside/maths/Matrix4.h"
#include "outside/maths/Vector2.h"
#include "render/drawkit/ConvexVolume.h"
#include "render/drawkit/Object.h"

#include <numbers>

namespace R {

// Looks along its z axis, with x to the right and y up. Viewport coordinates run from 0 to 1 across and down,
// from the top-left corner.
class Camera : public Object {
public:
    enum Projection { Perspective = 0, Orthographic = 1 };

    void setProjection(Projection projection) { change(m_projection, projection); }
    void setFov(float fov) { change(m_fov, fov); }                     // the whole horizontal angle
    void setAspectRatio(float ratio) { change(m_aspectRatio, ratio); } // height over width
    void setNear(float distance) { change(m_near, distance); }
    void setFar(float distance) { change(m_far, distance); }
    void setOrthoMin(const M_Vector3& corner) { change(m_orthoMin, corner); }
    void setOrthoMax(const M_Vector3& corner) { change(m_orthoMax, corner); }
    Projection getProjection() const { return m_projection; }
    float getFov() const { return m_fov; }
    float getAspectRatio() const { return m_aspectRatio; }
    float getNear() const { return m_near; }
    float getFar() const { return m_far; }
    const M_Vector3& getOrthoMin() const { return m_orthoMin; }
    const M_Vector3& getOrthoMax() const { return m_orthoMax; }

    // Depths run from 0 at the near plane to 1 at the far one.
    static void calculatePerspectiveProjection(M_Matrix4* out, float fov, float aspectRatio, float near,
                                               float far);
    static void calculateOrthoProjection(M_Matrix4* out, const M_Vector3& min, const M_Vector3& max);

    const M_Matrix4& getProjectionMatrix() const;
    // Replaces what the settings above give, until the next of them changes.
    void setProjectionMatrix(const M_Matrix4& matrix);

    // The screen on which marks, icons and texts are measured, so that they keep their form: 640 by 480. A
    // picture that is wider has more at both sides of it, a higher one above and below.
    M_Vector2 getScreenSize() const;

    // Where a point in the world is seen. It is clipped when it lies nearer than the near plane, or behind
    // the camera, or beyond the far plane.
    M_Vector2 getViewportCoordinate(const M_Vector3& worldPoint, bool* clipped = nullptr) const;
    // The direction in the world, of unit length, in which a point of the viewport is seen.
    M_Vector3 getViewportRay(const M_Vector2& viewport) const;
    // What a perspective camera sees: near, far, left, right, top and bottom plane. Worked out anew each
    // time.
    const ConvexVolume* getViewVolume() const;

private:
    template <class T> void change(T& setting, const T& value) {
        setting = value;
        m_projectionValid = false;
    }

    Projection m_projection = Perspective;
    float m_fov = std::numbers::pi_v<float> / 2, m_aspectRatio = 0.75f, m_near = 1, m_far = 10000;
    M_Vector3 m_orthoMin{-1, -1, -1}, m_orthoMax{1, 1, 1};
    mutable M_Matrix4 m_projectionMatrix;
    mutable bool m_projectionValid = false;
    mutable ConvexVolume m_viewVolume;
};

} // namespace R
