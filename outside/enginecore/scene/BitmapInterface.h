#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector2.h"

class P_Camera;
class P_TriangleMesh;

// What lies flat on the screen. Places and sizes count in a screen of 640 x 480, whatever the driver's: a
// wide one makes all of it wider.
class P_BitmapInterface {
public:
    // Which point of the picture lies at its position.
    enum ReferencePoint {
        CENTER = 0,
        TOP = 1,
        TOP_LEFT = 2,
        LEFT = 3,
        BOTTOM_LEFT = 4,
        BOTTOM = 5,
        BOTTOM_RIGHT = 6,
        RIGHT = 7,
        TOP_RIGHT = 8
    };

    explicit P_BitmapInterface(int referencePoint) : m_referencePoint(referencePoint) {}
    virtual ~P_BitmapInterface() = default;

    void setScreenPosition(float x, float y) { set(m_position, {x, y}); }
    const M_Vector2& getScreenPosition() const { return m_position; }
    void setSize(float width, float height) { set(m_size, {width, height}); }
    const M_Vector2& getSize() const { return m_size; }
    void setColor(const G_FColor& color) { set(m_color, color); } // each channel 0 to 255
    const G_FColor& getColor() const { return m_color; }

    // From the top left corner to the bottom right one, or at each corner.
    void setUV(const M_Vector2& topLeft, const M_Vector2& bottomRight);
    void setUV(const M_Vector2& topLeft, const M_Vector2& topRight, const M_Vector2& bottomRight,
               const M_Vector2& bottomLeft);
    const M_Vector2& getUV(int corner) const { return m_uv[corner]; } // clockwise from the top left
    // Moves the texture by half a pixel, so that its pixels fall onto those of the screen.
    void enableUVAdjustment(bool enable) { set(m_uvAdjustment, enable); }
    bool isUVAdjustmentEnabled() const { return m_uvAdjustment; }

protected:
    M_Vector2 getTopLeft() const; // the corner on the screen
    // From the places on the screen, in which the vertices are given, to the world: right before the camera.
    static M_Matrix4x3 getScreenToWorldMatrix(const P_Camera& camera);
    // Whether the vertices have to be made anew.
    bool takeChanged();
    void setBitmapChanged() { m_bitmapChanged = true; }

    // The corner of the first pixel that something shows on which starts here.
    M_Vector2 alignToPixels(const M_Vector2& place) const;

    // Each quad has four vertices, clockwise from the top left, and two triangles.
    static void allocateQuads(P_TriangleMesh& mesh, unsigned quads);
    void setQuad(P_TriangleMesh& mesh, unsigned quad, const M_Vector2& topLeft, const M_Vector2& size,
                 const M_Vector2 (&uv)[4]) const;

private:
    template <class T> void set(T& field, const T& value) {
        field = value;
        m_bitmapChanged = true;
    }

    int m_referencePoint;
    M_Vector2 m_position, m_size;
    M_Vector2 m_uv[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    G_FColor m_color{255, 255, 255};
    M_Vector2 m_pixel; // the size of the driver's pixels
    bool m_uvAdjustment = true, m_bitmapChanged = true;
};
