#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix3.h"
#include "outside/maths/Vector2.h"

#include <string>
#include <vector>

namespace R {
class Camera;
}

// Lines and marks over the scene. Places in two dimensions are those of the camera's screen
// (R::Camera::getScreenSize).

// Where a place in the world is seen; false when it is not, behind the camera.
bool findOnScreen(const R::Camera& camera, const M_Vector3d& point, M_Vector2& at);
void drawLine2D(const M_Vector2& a, const M_Vector2& b, const G_Color& colour);
void drawSquareMark(const M_Vector2& centre, const G_Color& colour);
void drawCrossMark(const M_Vector2& centre, const G_Color& colour);
void drawFrame2D(float width, const G_Color& colour); // around the picture
void drawAxes2D(const M_Matrix3d& matrix, const M_Vector2& position, float size);
// A line in the world, pulled by that distance towards the camera, out of the surfaces that it lies in.
void drawPulledLine(const M_Vector3d& a, const M_Vector3d& b, const G_Color& colour, float pull);
void drawAxes3D(const M_Vector3d& position, const M_Matrix3d& matrix);
void drawBoxEdges(const M_Vector3d (&corners)[8], const G_Color& colour, float pull);

// How long the parts of a frame take, over the picture of the next one: the drawing counts too. F11 switches
// it.
class KV_ProfilingOverlay {
public:
    static KV_ProfilingOverlay& instance();

    void setProfilingOverlay(bool enable);
    bool isProfilingOverlayEnabled() const { return m_enabled; }
    void beginProfiledFrame();
    void endProfiledFrame();
    void draw() const; // what the last frame took
    void drawOverlayText(const std::string& text, float x, int pivot);
    void advanceOverlayRow();

private:
    void drawProfileRows();
    void drawStatistics();

    struct Row {
        M_Vector2 place;
        std::string text;
        int pivot;
    };

    bool m_enabled = false, m_frameOpen = false;
    float m_textY = 0;
    std::vector<Row> m_rows;
};
