/*
 * Ties a line buffer to a device vertex buffer, which counts as valid while it is constructed and
 * the lines are unchanged.
 */
#pragma once

#include "drivers/dx8drv/DDVertexBuffer.h"
#include "outside/enginecore/geometry/LineBuffer.h"

// Lines, with their copy in the device: two vertices each.
class P_D3DLineBuffer final : public P_LineBuffer {
public:
    // Done here because a base destructor no longer reaches the overrides below.
    ~P_D3DLineBuffer() override { invalidateDeviceDependent(); }

    P_D3DDDVertexBuffer& getDeviceBuffer() { return m_device; }
    bool isDeviceDependentValidated() const override { return m_device.isConstructed() && !isChanged(); }

protected:
    void allocDeviceDependent() override;
    void deallocDeviceDependent() override { m_device.free(); }

private:
    P_D3DDDVertexBuffer m_device;
};
