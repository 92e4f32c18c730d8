/*
 * Creates vertex buffers on the current device and locks them as a whole. The base class receives
 * the finished buffer, so a failure in create leaves no VBuffer behind.
 */
#include "render/dxshim/VBuffer.h"

#include "render/dxshim/Device.h"

static IDirect3DVertexBuffer9* create(int vertexCount, int vertexSize, DWORD usage, D3DPOOL pool) {
    if (vertexCount > D::VBuffer::maxVertexCount) R_throw<D::Exception_VertexBufferTooBig>(vertexCount);
    IDirect3DVertexBuffer9* buffer = nullptr;
    D::check(D::Device::getInstance()->getD3DDevice()->CreateVertexBuffer(UINT(vertexCount * vertexSize),
                                                                          usage, 0, pool, &buffer),
             "Could not create vertex buffer");
    return buffer;
}

// create uses the parameter, not m_format, which is initialised only after the base class.
D::VBuffer::VBuffer(int vertexCount, int flags, const VFormat& format)
    : Buffer(kind, create(vertexCount, format.getSize(), usageOf(flags), poolOf(flags)), vertexCount,
             format.getSize(), flags),
      m_format(format), m_decl(format) {}

int D::VBuffer::lock() {
    lockAll();
    m_lockedCount = getSize();
    return 0;
}
