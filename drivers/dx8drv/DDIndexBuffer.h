#pragma once

#include "drivers/dx8drv/DeviceBuffer.h"

// Vertex numbers of 16 bits in the device.
class P_D3DDDIndexBuffer final : public P_D3DDeviceBuffer<P_DDIndexBuffer, IDirect3DIndexBuffer8> {
public:
    ~P_D3DDDIndexBuffer() override { destruct(); }

    // --- while it is locked
    std::uint16_t* getIndices() const { return reinterpret_cast<std::uint16_t*>(m_data); }
    void setIndex(unsigned i, int vertex) { getIndices()[i] = std::uint16_t(vertex); }
    int getIndex(unsigned i) const { return getIndices()[i]; }

    // Leaves the contents as they are, however the buffer is used. Null without a device.
    const std::uint16_t* lockForReading();

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;
};
