#pragma once

#include "platform/direct3d/States.h"

namespace D {

class IBuffer;
class VBuffer;

// Draws a vertex buffer, by its indices when there are any. It owns neither.
class Prim {
public:
    virtual ~Prim() = default;
    virtual void render() = 0; // all that the buffers hold

    void setVBuffer(VBuffer* buffer) { m_vbuffer = buffer; }
    void setIBuffer(IBuffer* buffer) { m_ibuffer = buffer; }
    VBuffer* getVBuffer() const { return m_vbuffer; }
    IBuffer* getIBuffer() const { return m_ibuffer; }

protected:
    // For primitives of a fixed number of corners.
    void renderAll(D3DPRIMITIVETYPE type, int corners);
    void renderPart(D3DPRIMITIVETYPE type, int corners, int minIndex, int vertexCount, int firstPrimitive,
                    int primitiveCount, int baseVertex);

private:
    VBuffer* m_vbuffer = nullptr;
    IBuffer* m_ibuffer = nullptr;
};

class LinePrim : public Prim {
public:
    void render() override { renderAll(D3DPT_LINELIST, 2); }
    void render(int minIndex, int vertexCount, int firstPrimitive, int primitiveCount, int baseVertex) {
        renderPart(D3DPT_LINELIST, 2, minIndex, vertexCount, firstPrimitive, primitiveCount, baseVertex);
    }
};

class TriPrim : public Prim {
public:
    void render() override { renderAll(D3DPT_TRIANGLELIST, 3); }
    void render(int minIndex, int vertexCount, int firstPrimitive, int primitiveCount, int baseVertex) {
        renderPart(D3DPT_TRIANGLELIST, 3, minIndex, vertexCount, firstPrimitive, primitiveCount, baseVertex);
    }
};

// Draws the vertices themselves, without indices.
class PointPrim : public Prim {
public:
    void render() override;
    void render(int first, int count);
};

} // namespace D
