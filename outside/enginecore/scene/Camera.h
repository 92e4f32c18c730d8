#pragma once

#include "outside/enginecore/scene/BaseObject.h"
#include "outside/maths/Matrix4.h"
#include "outside/maths/Plane3.h"

#include <array>

// Looks along its z axis.
class P_Camera : public P_BaseObject {
public:
    // The width and height of every screen, in the units in which viewports, sprites and texts are placed.
    static constexpr float SCREEN_WIDTH = 640, SCREEN_HEIGHT = 480;

    // Planes face outwards. The first six bound the view volume; a program's own begin at 10.
    static constexpr int VIEW_PLANES = 6, FIRST_USER_PLANE = 10, MAXIMUM_PLANES = 16;

    P_Camera();
    P_Camera(const P_Camera&) = default;
    ~P_Camera() override;

    ObjectType getType() const override { return TYPE_CAMERA; }
    const char* getObjectType() const override { return "P_Camera"; }

    // Across the viewport, in a picture of four to three. All others show as much and more: wide ones at the
    // sides, high ones above and below.
    void setFieldOfView(float radians);
    float getFieldOfView() const { return m_fieldOfView; }
    void setRange(float nearPlane, float farPlane);
    float getNear() const { return m_near; }
    float getFar() const { return m_far; }
    void setViewport(float x, float y, float width, float height);
    float getViewportX() const { return m_x; }
    float getViewportY() const { return m_y; }
    float getViewportWidth() const { return m_width; }
    float getViewportHeight() const { return m_height; }
    // Scenes tell it before they draw on the screen. For a texture of another size the game may.
    void setScreenShape(int width, int height);

    const M_Matrix4x3& getViewMatrix() const { return getWorldToObjectMatrix(); }
    const M_Matrix4& getProjectionMatrix() const { return m_projection; }

    // In the world, each cutting off what lies in front of it. False when there is no room for another.
    bool addClipPlane(const M_Plane3& plane);
    void clearClipPlanes();
    void enableClipPlanes(bool enable) { setFlag(USER_CLIP_PLANES, enable); }

    // One more than the last plane in use; those from 6 to 9 never cut.
    int getPlaneCount() const;
    int getPlaneMask() const;                                                // a bit for each in use
    const M_Plane3& getPlane(int plane) const { return getPlanes()[plane]; } // in the world

    // Which planes cut a sphere or box, a bit for each; below zero when all of it lies outside.
    int testSphere(const M_Vector3& center, float radius) const;
    int testBox(const M_Vector3& minimum, const M_Vector3& maximum, const M_Matrix4x3& boxToWorld) const;

private:
    using Planes = std::array<M_Plane3, MAXIMUM_PLANES>;

    void calculateProjection();
    void calculateViewPlanes() const;
    const Planes& getPlanes() const;
    template <class Reach> int test(const M_Vector3& center, Reach reach) const;

    float m_fieldOfView = 1.2217305f; // 70 degrees
    float m_near = 0.1f, m_far = 1000;
    float m_x = 0, m_y = 0, m_width = SCREEN_WIDTH, m_height = SCREEN_HEIGHT;
    float m_wideness = 1; // of the screen's units: 1 where they are square
    M_Matrix4 m_projection;
    mutable Planes m_planes;
    mutable M_Matrix4x3 m_planesFrom; // the placement for which they were worked out
    int m_userPlaneCount = 0;
};
