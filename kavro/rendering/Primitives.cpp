/*
 * Builds simple solids and draws them in one colour, and draws collected triangles and sprites
 * that face the screen. The solids are written to their buffers once, when they are constructed,
 * while markers and sprites write their vertices anew into dynamic buffers at each draw. The draws
 * apply a material through the current rendering context, then set matrices and texture stages on
 * the shared device, so both must exist. Markers are added first and drawn together; clearing them
 * is left to the caller.
 */
#include "kavro/rendering/Primitives.h"

#include "bedrock/System.h"
#include "kavro/rendering/RenderingContext.h"
#include "render/dxshim/Device.h"
#include "scenedoc/materials/RenderTexture.h"

#include <cmath>
#include <numbers>

using Shape = KV_PrimitiveMesh::Shape;

// Corners 0 to 3 are the face at y = h, and corner i + 4 lies below corner i. The triangles of a
// face go round counterclockwise as seen from outside; keep that order when changing them.
Shape KV_PrimitiveMesh::cube() {
    constexpr float h = 0.5f;
    return {
        {{-h, h, -h}, {-h, h, h}, {h, h, h}, {h, h, -h}, {-h, -h, -h}, {-h, -h, h}, {h, -h, h}, {h, -h, -h}},
        {0, 1, 2, 0, 2, 3, 4, 7, 6, 4, 6, 5, 0, 3, 7, 0, 7, 4,
         2, 1, 5, 2, 5, 6, 1, 0, 4, 1, 4, 5, 3, 2, 6, 3, 6, 7}};
}

Shape KV_PrimitiveMesh::cone(int segments) {
    Shape shape{{{0, 0, 1}}, {}};
    for (int i = 0; i < segments; ++i) {
        const float angle =
            2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(segments);
        shape.vertices.push_back({std::cos(angle), std::sin(angle), 0});
    }
    // Vertex 0 is the tip and the ring starts at 1. The remainder closes the ring: with 8 segments
    // the last side is 0, 8, 1.
    for (int i = 0; i < segments; ++i)
        shape.indices.insert(shape.indices.end(), {0, i + 1, (i + 1) % segments + 1});
    // The base is a fan from ring vertex 1, with two triangles fewer than there are segments.
    for (int i = 2; i < segments; ++i) shape.indices.insert(shape.indices.end(), {1, i, i + 1});
    return shape;
}

Shape KV_PrimitiveMesh::sphere(int slices, int stacks) {
    Shape shape{{{0, 1, 0}, {0, -1, 0}}, {}};
    // The poles are vertices 0 and 1 and count as stacks, so at least 3 stacks are needed for a
    // ring to exist. 12 slices and 8 stacks give 6 rings, 2 + 12 * 6 = 74 vertices and 144
    // triangles.
    const int rings = stacks - 2;
    for (int slice = 0; slice < slices; ++slice)
        for (int ring = 1; ring <= rings; ++ring) {
            const float across =
                2 * std::numbers::pi_v<float> * static_cast<float>(slice) / static_cast<float>(slices);
            const float down =
                std::numbers::pi_v<float> * static_cast<float>(ring) / static_cast<float>(stacks - 1);
            shape.vertices.push_back(
                {std::cos(across) * std::sin(down), std::cos(down), std::sin(across) * std::sin(down)});
        }
    // Rings count from 0 here, but from 1 in the loop above. The remainder joins the last slice to
    // the first: with 12 slices, vertex(12, 0) is vertex(0, 0), which is 2.
    const auto vertex = [&](int slice, int ring) { return 2 + slice % slices * rings + ring; };
    const auto triangle = [&](int a, int b, int c) { shape.indices.insert(shape.indices.end(), {a, b, c}); };
    for (int slice = 0; slice < slices; ++slice) triangle(0, vertex(slice + 1, 0), vertex(slice, 0));
    for (int slice = 0; slice < slices; ++slice)
        triangle(1, vertex(slice, rings - 1), vertex(slice + 1, rings - 1));
    for (int slice = 0; slice < slices; ++slice)
        for (int ring = 0; ring + 1 < rings; ++ring) {
            const int a = vertex(slice, ring), b = vertex(slice + 1, ring);
            triangle(a, b, b + 1);
            triangle(a, b + 1, a + 1);
        }
    return shape;
}

static D::VFormat format(int colours, int uvSets) {
    D::VFormat format;
    format.setPositionCount(1);
    format.setColorCount(colours);
    format.setUVCount(uvSets);
    format.validate();
    return format;
}

KV_PrimitiveMesh::KV_PrimitiveMesh(const Shape& shape)
    : m_vertices(static_cast<int>(shape.vertices.size()), 0, format(0, 0)),
      m_indices(static_cast<int>(shape.indices.size()), 0),
      m_vertexCount(static_cast<int>(shape.vertices.size())),
      m_triangleCount(static_cast<int>(shape.indices.size()) / 3) {
    m_vertices.lock();
    for (int i = 0; i < m_vertexCount; ++i) m_vertices.setPosition(i, 0, shape.vertices[std::size_t(i)]);
    m_vertices.unlock();
    m_indices.lock();
    for (std::size_t i = 0; i < shape.indices.size(); ++i)
        m_indices.setIndex(static_cast<int>(i), shape.indices[i]);
    m_indices.unlock();
}

void KV_PrimitiveMesh::draw(const M_Matrix4x3& localToWorld, const G_Color& colour, bool translucent) {
    D::Device& device = *D::Device::getInstance();
    KV_RenderingContext::getCurrent()->applyMaterial(translucent
                                                         ? KV_MaterialState(KV_MaterialState::Additive, false)
                                                         : KV_MaterialState(KV_MaterialState::Opaque, true));
    device.setLocalToWorldMatrix(localToWorld);
    // With stage 0 disabled no texture takes part, and the lit colour goes through as it is.
    device.setTextureStageState(0, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device.setTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    // Without lights only what the material sends out itself is seen.
    D3DMATERIAL9 material{};
    material.Emissive = {colour.r / 255.0f, colour.g / 255.0f, colour.b / 255.0f, 0};
    material.Power = 1;
    device.getD3DDevice()->SetMaterial(&material);
    device.setRenderState(D3DRS_LIGHTING, TRUE);
    device.setVBuffer(&m_vertices);
    device.setIBuffer(&m_indices);
    device.drawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, m_vertexCount, 0, m_triangleCount);
    // Markers and sprites take their colours from their vertices, so lighting must not stay on for
    // them.
    device.setRenderState(D3DRS_LIGHTING, FALSE);
}

void KV_PrimitiveMesh::draw(const M_Vector3& position, float scale, const G_Color& colour, bool translucent) {
    M_Matrix4x3 placement;
    // Only the diagonal is replaced, so the mesh is scaled evenly and not turned: a sphere with
    // scale 0.25 has radius 0.25.
    for (int i = 0; i < 3; ++i) placement.rotation[i][i] = scale;
    placement.translation = position;
    draw(placement, colour, translucent);
}

// --- marker mesh

KV_MarkerMesh::KV_MarkerMesh() : m_vertices(3 * Limit, D::Buffer::Dynamic, format(1, 0)) {
    m_triangles.reserve(Limit);
}

void KV_MarkerMesh::addTriangle(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c,
                                const G_Color& colour) {
    m_triangles.push_back({{a, b, c}, colour});
}

void KV_MarkerMesh::draw() {
    if (m_triangles.empty()) return;
    // addTriangle sets no limit, but the buffer holds 3 * 4096 vertices. With 4097 triangles none
    // is drawn, not even the first 4096.
    if (m_triangles.size() > Limit) {
        Sys->verbose("KV_MarkerMesh: too many triangles!");
        return;
    }
    const int count = static_cast<int>(m_triangles.size());
    // Vertices are numbered from 0 within the lock, while the draw call needs their place in the
    // whole buffer, which is first.
    const int first = m_vertices.lock(3 * count);
    int vertex = 0;
    for (const Triangle& triangle : m_triangles)
        for (const M_Vector3& corner : triangle.corners) {
            m_vertices.setPosition(vertex, 0, corner);
            m_vertices.setColor(vertex++, 0, triangle.colour);
        }
    m_vertices.unlock();

    D::Device& device = *D::Device::getInstance();
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    context.applyMaterial(KV_MaterialState(KV_MaterialState::Additive, false));
    device.setLocalToWorldMatrix(M_Matrix4x3());
    device.setTextureStageState(0, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device.setTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    context.setDepthOffset(0.01f);
    device.setVBuffer(&m_vertices);
    device.drawPrimitive(D3DPT_TRIANGLELIST, first, count);
    // The offset would otherwise stay on for what is drawn next.
    context.setDepthOffset(0);
}

// --- sprites

KV_SpriteBatch::KV_SpriteBatch() : m_vertices(4096, D::Buffer::Dynamic, format(1, 1)) {}

void KV_SpriteBatch::draw(const M_Vector2& position, const M_Vector2& size, const G_Color& colour,
                          KV_RenderTexture* texture) {
    // The position is the centre, so a sprite 0.1 wide is skipped when x is below -0.05 or above
    // 1.05. Leaving before the lock spends no room in the buffer.
    if (position.x < -size.x / 2 || position.x > 1 + size.x / 2 || position.y < -size.y / 2 ||
        position.y > 1 + size.y / 2)
        return;
    const int first = m_vertices.lock(4);
    constexpr M_Vector2 corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int i = 0; i < 4; ++i) {
        // From viewport units to clip space, where y points up. At position (0.5, 0.5) with size
        // (0.1, 0.1) the first corner lands at (-0.1, 0.1).
        m_vertices.setPosition(i, 0,
                               {(position.x + (corners[i].x - 0.5f) * size.x) * 2 - 1,
                                1 - (position.y + (corners[i].y - 0.5f) * size.y) * 2, 0});
        m_vertices.setColor(i, 0, colour);
        m_vertices.setUV(i, 0, corners[i]);
    }
    m_vertices.unlock();

    D::Device& device = *D::Device::getInstance();
    KV_MaterialState state(KV_MaterialState::Alpha, false);
    state.setTexture(0, texture);
    KV_RenderingContext::getCurrent()->applyMaterial(state);
    // The corners are in clip space already, so no matrix may move them. View and projection are
    // not put back here: what is drawn in the world afterwards needs the camera's set again.
    device.setLocalToWorldMatrix(M_Matrix4x3());
    device.setWorldToViewMatrix(M_Matrix4x3());
    device.setProjectionMatrix(M_Matrix4());
    // Stage 0 multiplies the texture by the vertex colour, so white leaves the picture unchanged
    // and a lower alpha fades it. Stage 1 ends the chain.
    for (const auto operation : {D3DTSS_COLOROP, D3DTSS_ALPHAOP}) {
        device.setTextureStageState(0, operation, D3DTOP_MODULATE);
        device.setTextureStageState(1, operation, D3DTOP_DISABLE);
    }
    device.setTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device.setTextureStageState(0, D3DTSS_COLORARG2, D3DTA_DIFFUSE);
    device.setTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    device.setTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_DIFFUSE);
    device.setVBuffer(&m_vertices);
    device.drawPrimitive(D3DPT_TRIANGLEFAN, first, 2);
}
