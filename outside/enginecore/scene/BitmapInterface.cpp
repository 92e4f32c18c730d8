/*
 * Turns pictures placed in units of a 640 x 480 screen into quads of a mesh, and supplies the
 * matrix that puts them before the camera. Setters only mark the bitmap as changed; takeChanged
 * hands that mark out once and notes the size of a driver's pixel. It must run before
 * alignToPixels and setQuad, which count with that size.
 */
#include "outside/enginecore/scene/BitmapInterface.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/scene/Camera.h"

#include <algorithm>
#include <cmath>

void P_BitmapInterface::setUV(const M_Vector2& topLeft, const M_Vector2& bottomRight) {
    setUV(topLeft, {bottomRight.x, topLeft.y}, bottomRight, {topLeft.x, bottomRight.y});
}

void P_BitmapInterface::setUV(const M_Vector2& topLeft, const M_Vector2& topRight,
                              const M_Vector2& bottomRight, const M_Vector2& bottomLeft) {
    m_uv[0] = topLeft;
    m_uv[1] = topRight;
    m_uv[2] = bottomRight;
    m_uv[3] = bottomLeft;
    m_bitmapChanged = true;
}

M_Vector2 P_BitmapInterface::getTopLeft() const {
    // How much of the size lies to the left of the reference point, and above it.
    static constexpr float parts[][2] = {{0.5f, 0.5f}, {0.5f, 0}, {0, 0},    {0, 0.5f}, {0, 1},
                                         {0.5f, 1},    {1, 1},    {1, 0.5f}, {1, 0}};
    // The reference point must be 0 to 8. BOTTOM_RIGHT at (640, 480) with a size of 100 x 50 gives
    // (540, 430).
    const float* const part = parts[m_referencePoint];
    return {m_position.x - m_size.x * part[0], m_position.y - m_size.y * part[1]};
}

M_Matrix4x3 P_BitmapInterface::getScreenToWorldMatrix(const P_Camera& camera) {
    // A little beyond the near plane, so that it does not cut the picture away.
    const float distance = camera.getNear() * 1.01f;
    const float right = distance / camera.getProjectionMatrix()[0].x; // from the middle of the viewport
    const float top = distance / camera.getProjectionMatrix()[1].y;
    // Screen y grows downwards and camera y upwards, hence the minus. In the default viewport x =
    // 0 lands on -right, 320 on 0 and 640 on right.
    const float scaleX = 2 * right / camera.getViewportWidth(),
                scaleY = -2 * top / camera.getViewportHeight();
    const M_Matrix4x3 screenToCamera(
        {scaleX, 0, 0, 0, scaleY, 0, 0, 0, 1},
        {-right - camera.getViewportX() * scaleX, top - camera.getViewportY() * scaleY, distance});
    return screenToCamera * camera.getObjectToWorldMatrix();
}

bool P_BitmapInterface::takeChanged() {
    const P_Driver& driver = *P_Driver::m_initializedDriver;
    const M_Vector2 pixel(P_Camera::SCREEN_WIDTH / std::max(driver.getWidth(), 1),
                          P_Camera::SCREEN_HEIGHT / std::max(driver.getHeight(), 1));
    // Another driver size counts as a change too: from 640 x 480 to 1280 x 960 the pixel shrinks
    // from 1 to 0.5.
    const bool changed = m_bitmapChanged || !(pixel == m_pixel);
    m_bitmapChanged = false;
    m_pixel = pixel;
    return changed;
}

M_Vector2 P_BitmapInterface::alignToPixels(const M_Vector2& place) const {
    const auto align = [](float value, float pixel) {
        constexpr float rounding = 1 / 256.0f; // of what lies on a corner already
        // With pixels of 0.5, 10.3 goes up to 10.5, while 10.001 is taken to lie on the corner
        // already and gives 10.
        return std::ceil(value / pixel - rounding) * pixel;
    };
    return {align(place.x, m_pixel.x), align(place.y, m_pixel.y)};
}

void P_BitmapInterface::allocateQuads(P_TriangleMesh& mesh, unsigned quads) {
    mesh.allocate(quads * 2, quads * 4, false);
    for (unsigned i = 0; i < quads; ++i) {
        const int first = int(i * 4);
        mesh.getTriangleBuffer().setVertexIndices(i * 2, first, first + 1, first + 2);
        mesh.getTriangleBuffer().setVertexIndices(i * 2 + 1, first, first + 2, first + 3);
    }
}

void P_BitmapInterface::setQuad(P_TriangleMesh& mesh, unsigned quad, const M_Vector2& topLeft,
                                const M_Vector2& size, const M_Vector2 (&uv)[4]) const {
    M_Vector2 shift;
    // A size of zero would divide by zero. The shift follows the texture's own direction across
    // the quad, so mirrored or turned coordinates work too: with u from 0 to 1 over 64 units and
    // pixels of 1, u moves by 0.5 / 64.
    if (m_uvAdjustment && size.x != 0) shift += (uv[1] - uv[0]) * (m_pixel.x / 2 / size.x);
    if (m_uvAdjustment && size.y != 0) shift += (uv[3] - uv[0]) * (m_pixel.y / 2 / size.y);
    const M_Vector2 corners[4] = {{0, 0}, {size.x, 0}, size, {0, size.y}};
    P_VertexBuffer& vertices = mesh.getVertexBuffer();
    for (int i = 0; i < 4; ++i) {
        const unsigned vertex = quad * 4 + i;
        const M_Vector2 corner = topLeft + corners[i];
        vertices.setPosition(vertex, {corner.x, corner.y, 0});
        vertices.setDiffuse(vertex, G_Color(m_color));
        for (int set = 0; set < mesh.getVertexFormat().getTextureCoordinateCount(); ++set)
            vertices.setTextureCoordinate(set, vertex, uv[i] + shift);
    }
}
