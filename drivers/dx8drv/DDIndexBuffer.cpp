/*
 * Creates index buffers of 16 bits through the create() shared by device buffers, with usage and
 * pool taken from the vertex format, and locks them for reading.
 */
#include "drivers/dx8drv/DDIndexBuffer.h"

void P_D3DDDIndexBuffer::alloc(unsigned count, const P_VertexFormat& format) {
    create(count, sizeof(std::uint16_t), format,
           [&](IDirect3DDevice8& device, unsigned bytes, IDirect3DIndexBuffer8** buffer) {
               return device.CreateIndexBuffer(bytes,
                                               P_getDirect3DUsage(format, format.areTrianglesDynamic()),
                                               D3DFMT_INDEX16, P_getDirect3DPool(format), buffer);
           });
}

const std::uint16_t* P_D3DDDIndexBuffer::lockForReading() {
    // getIndices() only casts m_data, so the lock has to come first.
    lockWith(D3DLOCK_READONLY);
    return getIndices();
}
