#pragma once

#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "outside/enginecore/geometry/ParticleBuffer.h"

// Particles, with room in the device for the quads that are made of them in every frame.
class P_D3DParticleBuffer final : public P_ParticleBuffer {
public:
    static constexpr unsigned MAXIMUM_QUADS = 16384; // whose vertices 16 bits number

    ~P_D3DParticleBuffer() override { invalidateDeviceDependent(); }

    P_D3DDDVertexBuffer& getDeviceBuffer() { return m_device; }
    bool isDeviceDependentValidated() const override { return m_device.isConstructed() && !isChanged(); }

    // Two triangles for each quad. All particle buffers share them, so they are asked for anew whenever they
    // are drawn. Null without a device.
    P_D3DDDIndexBuffer* provideIndices();

protected:
    void allocDeviceDependent() override;
    void deallocDeviceDependent() override;

private:
    P_D3DDDVertexBuffer m_device;
    bool m_sharesIndices = false;
};
