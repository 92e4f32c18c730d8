/*
 * Ties the triangles to an index buffer that the object owns; the copy counts as valid while that
 * buffer exists and the triangles are unchanged.
 */
#pragma once

#include "drivers/dx8drv/DDIndexBuffer.h"
#include "outside/enginecore/geometry/TriangleBuffer.h"

// The triangles of a mesh, with their copy in the device.
class P_D3DTriangleBuffer final : public P_TriangleBuffer {
public:
    // Done here because, once the base's destructor runs, a virtual call no longer reaches this
    // class's deallocDeviceDependent.
    ~P_D3DTriangleBuffer() override { invalidateDeviceDependent(); }

    P_D3DDDIndexBuffer& getDeviceBuffer() { return m_device; }
    bool isDeviceDependentValidated() const override { return m_device.isConstructed() && !isChanged(); }

protected:
    void allocDeviceDependent() override;
    void deallocDeviceDependent() override { m_device.free(); }

private:
    P_D3DDDIndexBuffer m_device;
};
