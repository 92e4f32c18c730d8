#pragma once

#include "bedrock/Memory.h"
#include "render/dxshim/Material.h"
#include "render/dxshim/VBuffer.h"

#include <vector>

namespace R {

class Camera;

// Collects coloured lines during a frame and draws them at its end. The program makes the one instance and
// deletes it when the device is lost.
class LineRenderer {
public:
    LineRenderer();
    ~LineRenderer();
    LineRenderer(const LineRenderer&) = delete;
    LineRenderer& operator=(const LineRenderer&) = delete;

    static LineRenderer* getInstance() { return sm_pInstance; } // null when there is none

    void setColor(const G_Color& colour) { m_colour = colour; } // of the lines added from now on

    // Over the picture, in viewport units: 0 to 1 across and down, from the top-left corner.
    void drawLine(const M_Vector2& a, const M_Vector2& b);
    // In the world.
    void drawLine(const M_Vector3& a, const M_Vector3& b);

    void render(Camera* camera); // and forget

private:
    struct Line {
        M_Vector3 a, b;
        G_Color colour;
    };
    using Lines = std::vector<Line, R_Allocator<Line>>;

    void drawLines(const Lines& lines);

    static LineRenderer* sm_pInstance;

    D::VBuffer m_vertices;
    D::Material m_material;
    G_Color m_colour;
    Lines m_lines2D, m_lines3D;
};

} // namespace R
