/*
 * Creates a Direct3D buffer of 16-bit indices and hands it to the base class, which gets usage and
 * pool from the same flags.
 */
#include "render/dxshim/IBuffer.h"

#include "render/dxshim/Device.h"

static constexpr int indexSize = sizeof(std::uint16_t);

static IDirect3DIndexBuffer9* create(int indexCount, DWORD usage, D3DPOOL pool) {
    IDirect3DIndexBuffer9* buffer = nullptr;
    // The device wants bytes: 300 indices make 600.
    D::check(D::Device::getInstance()->getD3DDevice()->CreateIndexBuffer(UINT(indexCount * indexSize), usage,
                                                                         D3DFMT_INDEX16, pool, &buffer),
             "Could not create index buffer");
    return buffer;
}

D::IBuffer::IBuffer(int indexCount, int flags)
    : Buffer(kind, create(indexCount, usageOf(flags), poolOf(flags)), indexCount, indexSize, flags) {}

int D::IBuffer::lock() {
    // With the whole buffer locked, index 0 for a writer is index 0 of the buffer.
    lockAll();
    return 0;
}
