/*
 * Gathers lines in two lists, one in viewport units and one in the world, and draws both through
 * one dynamic vertex buffer. The render method sets the shared state once, then the transforms for
 * each list just before drawing it. Both lists are emptied afterwards, so lines must be added
 * again for each frame.
 */
#include "render/drawkit/LineRenderer.h"

#include "render/drawkit/Camera.h"
#include "render/drawkit/Overlay.h"

#include <algorithm>

// The vertex buffer has room for exactly one full batch, at two vertices a line.
static constexpr int batchSize = 4096; // lines

R::LineRenderer* R::LineRenderer::sm_pInstance = nullptr;

static D::VFormat lineFormat() {
    D::VFormat format;
    format.setPositionCount(1);
    format.setColorCount(1);
    format.validate();
    return format;
}

R::LineRenderer::LineRenderer()
    : m_vertices(2 * batchSize, D::VBuffer::Dynamic, lineFormat()), m_colour(255, 255, 255) {
    m_lines2D.reserve(batchSize);
    m_lines3D.reserve(batchSize);
    sm_pInstance = this;
}

R::LineRenderer::~LineRenderer() {
    // An instance that has been replaced by a newer one must not clear the pointer to it.
    if (sm_pInstance == this) sm_pInstance = nullptr;
}

void R::LineRenderer::drawLine(const M_Vector2& a, const M_Vector2& b) {
    m_lines2D.push_back({{a.x, a.y, 0}, {b.x, b.y, 0}, m_colour});
}

void R::LineRenderer::drawLine(const M_Vector3& a, const M_Vector3& b) {
    m_lines3D.push_back({a, b, m_colour});
}

void R::LineRenderer::render(Camera* camera) {
    D::Device* device = D::Device::getInstance();
    prepareOverlay(*device);
    device->setVBuffer(&m_vertices);
    m_material.use();
    // With the first stage off, the colours of the vertices reach the picture without a texture.
    device->setTextureStageState(0, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device->setTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_DISABLE);

    setViewportTransforms(*device);
    drawLines(m_lines2D);

    // The ends of these lines are world positions already, so only the camera's matrices apply.
    device->setLocalToWorldMatrix({});
    device->setWorldToViewMatrix(camera->getWorldToLocalMatrix());
    device->setProjectionMatrix(camera->getProjectionMatrix());
    drawLines(m_lines3D);

    m_lines2D.clear();
    m_lines3D.clear();
}

void R::LineRenderer::drawLines(const Lines& lines) {
    const int total = int(lines.size());
    for (int done = 0; done < total;) {
        const int count = std::min(total - done, batchSize);
        // Vertices are numbered from 0 within the locked part; first tells the draw call where
        // that part begins. The lists may outgrow a batch: 10000 lines go out as 4096, 4096 and
        // 1808.
        const int first = m_vertices.lock(2 * count);
        for (int i = 0; i < count; ++i) {
            const Line& line = lines[std::size_t(done + i)];
            m_vertices.setPosition(2 * i, 0, line.a);
            m_vertices.setColor(2 * i, 0, line.colour);
            m_vertices.setPosition(2 * i + 1, 0, line.b);
            m_vertices.setColor(2 * i + 1, 0, line.colour);
        }
        m_vertices.unlock();
        D::Device::getInstance()->drawPrimitive(D3DPT_LINELIST, first, count);
        done += count;
    }
}
