/*
 * Turns counts of primitives into the vertex and index counts that the device wants, binds the
 * buffers and draws. The vertex buffer must be set before any render call.
 */
#include "render/dxshim/Prim.h"

#include "render/dxshim/Device.h"
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/VBuffer.h"

void D::Prim::renderAll(D3DPRIMITIVETYPE type, int corners) {
    const int count = m_ibuffer ? m_ibuffer->getSize() : m_vbuffer->getSize();
    // With 3 corners, 36 indices make 12 triangles; a remainder is left out.
    renderPart(type, corners, 0, m_vbuffer->getSize(), 0, count / corners, 0);
}

void D::Prim::renderPart(D3DPRIMITIVETYPE type, int corners, int minIndex, int vertexCount,
                         int firstPrimitive, int primitiveCount, int baseVertex) {
    if (primitiveCount == 0) return;
    Device* device = Device::getInstance();
    device->setVBuffer(m_vbuffer);
    if (m_ibuffer) {
        device->setIBuffer(m_ibuffer);
        // Triangle 10 starts at index 30. Without indices the same product is the first vertex,
        // and baseVertex plays no part.
        device->drawIndexedPrimitive(type, baseVertex, minIndex, vertexCount, corners * firstPrimitive,
                                     primitiveCount);
    } else {
        device->drawPrimitive(type, corners * firstPrimitive, primitiveCount);
    }
}

void D::PointPrim::render() { render(0, getVBuffer()->getSize()); }

void D::PointPrim::render(int first, int count) {
    if (count == 0) return;
    Device::getInstance()->setVBuffer(getVBuffer());
    // A point is one vertex, so first and count serve unchanged.
    Device::getInstance()->drawPrimitive(D3DPT_POINTLIST, first, count);
}
