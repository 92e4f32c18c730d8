/*
 * Prepares meshes for drawing: counts them, hands their device buffers to the instance's output
 * primitive, and gives sorted triangles a depth key. P_beginOutput comes first and yields the
 * output primitive or null; P_outputMesh then fills it. For sorting instances P_outputMesh goes on
 * to P_addTriangleDepthKeys, which measures each triangle with P_DepthKeys in the object's own
 * space.
 */
#include "drivers/dx8drv/Drawing.h"

#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/TriangleBuffer.h"
#include "drivers/dx8drv/VertexBuffer.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/SortBuffer.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>
#include <cmath>

P_D3DOutputPrimitive* P_beginOutput(P_VirtualObject& object, int instance, unsigned polygons,
                                    unsigned vertices) {
    // Returns before the counting, so that what cannot be drawn does not appear in the statistics.
    if (!polygons || !vertices || !P_D3D::getRunningDevice()) return nullptr;
    P_Statistics::addPolygonsInViewVolume(int(polygons));
    P_Statistics::m_verticesInViewVolume += vertices;
    P_Statistics::m_verticesTransformed += vertices;
    return static_cast<P_D3DOutputPrimitive*>(object.getPrimitiveInstance(instance)->getOutputPrimitive());
}

P_D3DOutputPrimitive* P_beginOutput(P_VirtualObject& object, int instance, const P_TriangleMeshBase& mesh) {
    if (!mesh.getVertexFormat().hasPosition()) return nullptr;
    return P_beginOutput(object, instance, mesh.getTriangleCount(), mesh.getVertexCount());
}

void P_outputMesh(P_D3DOutputPrimitive& output, const P_D3DProcessing& processing,
                  P_D3DVertexBuffer& vertices, P_D3DTriangleBuffer& triangles, int instance,
                  P_SortBuffer* sortBuffer) {
    // Has to come before the test below, since it may be what makes the index buffer.
    triangles.validateDeviceDependent(processing.software, processing.tesselation);
    P_D3DDDVertexBuffer& deviceVertices = vertices.getDeviceBuffer();
    P_D3DDDIndexBuffer& deviceIndices = triangles.getDeviceBuffer();
    if (!deviceVertices.isConstructed() || !deviceIndices.isConstructed()) return;
    // The buffers may hold more than is in use. Indices are counted singly, so 100 triangles make
    // 300.
    deviceVertices.setUsedCount(vertices.getUsedCount());
    deviceIndices.setUsedCount(3 * triangles.getUsedCount());
    output.setVertices(&deviceVertices);
    output.setIndices(&deviceIndices);
    output.setD3DProcessing(true, processing);
    output.setKind(P_OutputPrimitive::TRIANGLES);
    const P_PrimitiveInstance& shown = *output.getPrimitiveInstance();
    output.setCullingMode(shown.getMaterial()->getBackfaceCullingMode());
    if (shown.isSorting() && sortBuffer)
        P_addTriangleDepthKeys(vertices, triangles, *shown.getObject(), instance, *sortBuffer);
}

P_DepthKeys::P_DepthKeys(P_VirtualObject& object) {
    const P_Camera& camera = *object.getScene()->getCamera();
    const M_Matrix4x3& toWorld = object.getObjectToWorldMatrix();
    const M_Vector3 direction = M_Vector3(camera.getObjectToWorldMatrix().rotation[2]).normalizeSafe();
    m_eye = camera.getPosition() * object.getWorldToObjectMatrix();
    // Multiplying the view direction by the object's axes, without normalizing again, makes
    // distances come out in world units. In an object scaled by 2, a point 3 units ahead of the
    // eye in object space gets 6.
    m_direction = {direction.dot(toWorld.rotation[0]), direction.dot(toWorld.rotation[1]),
                   direction.dot(toWorld.rotation[2])};
}

// Adds the three corners' distances without dividing by 3, which leaves the order alone. Corners
// at 2, 2 and 2.5 give 6.5 * 1024 = 6656; places behind the eye give negative keys.
int P_DepthKeys::getKey(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c) const {
    constexpr float PRECISION = 1024, LIMIT = 1e9f; // so that differences fit, too
    const float distance =
        (a - m_eye).dot(m_direction) + (b - m_eye).dot(m_direction) + (c - m_eye).dot(m_direction);
    // clamp would let a NaN through, and lround has no defined result for it.
    if (std::isnan(distance)) return 0;
    // Two keys differ by 2,000,000,000 at most, which still fits a 32-bit int.
    return int(std::lround(std::clamp(distance * PRECISION, -LIMIT, LIMIT)));
}

void P_addTriangleDepthKeys(const P_VertexBuffer& vertices, const P_TriangleBuffer& triangles,
                            P_VirtualObject& object, int instance, P_SortBuffer& sortBuffer) {
    const P_DepthKeys keys(object);
    P_Material* const material = object.getPrimitiveInstance(instance)->getMaterial();
    // A skin lies where its bones hold it, and the first bone of each vertex tells well enough where.
    const auto& bones = object.getBoneMatrices();
    const bool skinned = vertices.getFormat().getBoneCount();
    const auto getPlace = [&](unsigned vertex) {
        // Without a skin the index is set to bones.size(), which fails the test below and so
        // selects the plain position. An index beyond the matrices ends the same way.
        const std::size_t bone = skinned ? std::size_t(vertices.getMatrixIndex(vertex, 0)) : bones.size();
        return bone < bones.size() ? vertices.getPosition(vertex) * *bones[bone]
                                   : vertices.getPosition(vertex);
    };
    for (unsigned i = 0; i < triangles.getUsedCount(); ++i) {
        const auto& [a, b, c] = triangles.getTriangles()[i];
        // The entry carries the triangle's index i, so triangles can be reordered without moving
        // the buffer's contents.
        sortBuffer.addEntry(keys.getKey(getPlace(a), getPlace(b), getPlace(c)), material, instance, i);
    }
}
