#pragma once

#include "drivers/dx8drv/DDVertexBuffer.h"
#include "outside/enginecore/geometry/VertexBuffer.h"

// The vertices of a mesh, with their copy in the device.
class P_D3DVertexBuffer final : public P_VertexBuffer {
public:
    ~P_D3DVertexBuffer() override { invalidateDeviceDependent(); }

    // Whether the device moves the vertices with the bones. Else the copy has none, and the skinned mesh
    // writes it: validating leaves its contents alone.
    void setSkinnedByDirect3D(bool skinned);

    P_D3DDDVertexBuffer& getDeviceBuffer() { return m_device; }
    const P_D3DDDVertexBuffer& getDeviceBuffer() const { return m_device; }
    bool isDeviceDependentValidated() const override { return m_device.isConstructed() && !isChanged(); }

protected:
    void allocDeviceDependent() override;
    void deallocDeviceDependent() override { m_device.free(); }

private:
    void fill();

    P_D3DDDVertexBuffer m_device;
    bool m_skinnedByDirect3D = false;
};
