/*
 * Tests what an adapter can do when its P_D3D is constructed, and links it as a driver if at least
 * one acceleration level works. testAdapter asks for each device type's capabilities and passes
 * them to testLevel, which runs the adapter test and links the level. The buffer managers are made
 * only after a level was linked. The shared m_direct3D must be set before the first P_D3D is
 * constructed, as testing uses it at once.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/AdapterTest.h"
#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/VideoTextures.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"

IDirect3D8* P_D3D::m_direct3D = nullptr;
P_D3D* P_D3D::sm_running = nullptr;

P_D3D::P_D3D(unsigned adapter) : m_adapter(adapter) {
    P_reportFailure("P_D3D constructor - ", [this] { testAdapter(); });
}

P_D3D::~P_D3D() {
    // deinit comes before the instances' parts for this driver are freed, and before the members,
    // such as the buffer managers, are destroyed.
    deinit(); // while it is still whole
    P_PrimitiveInstance::freeDeviceParts(this);
}

void P_D3D::testAdapter() {
    D3DADAPTER_IDENTIFIER8 identifier;
    check("internal error - GetAdapterIdentifier failed",
          m_direct3D->GetAdapterIdentifier(m_adapter, D3DENUM_NO_WHQL_LEVEL, &identifier));
    P_Device::verbose(R_STR("\ntesting driver:%s\n", identifier.Description));

    static constexpr struct {
        D3DDEVTYPE type;
        const char *heading, *name;
        int HWAccelerationID;
    } types[] = {{D3DDEVTYPE_REF, "\nREFERENCE\n", "D3D Reference Rasterizer", 0},
                 {D3DDEVTYPE_SW, "\nSOFTWARE\n", "D3D Software Rasterizer", 2},
                 {D3DDEVTYPE_HAL, "\nHARDWARE\n", "D3D HAL", 3}};
    bool linked = false;
    for (const auto& [type, heading, name, HWAccelerationID] : types) {
        P_Device::runtimeVerbose(heading);
        D3DCAPS8 d3d;
        if (FAILED(m_direct3D->GetDeviceCaps(m_adapter, type, &d3d))) {
            P_Device::runtimeVerbose("not supported\n\n");
            continue;
        }
        // With |= each level is tested even after one has succeeded; a short-circuiting || would
        // skip the rest.
        linked |= testLevel(d3d, name, HWAccelerationID, false, false);
        // Only the HAL is tried further. With both capability bits it yields three levels, 3, 4
        // and 5, from the same record.
        if (type != D3DDEVTYPE_HAL) continue;
        if (d3d.DevCaps & D3DDEVCAPS_HWTRANSFORMANDLIGHT)
            linked |= testLevel(d3d, "D3D HAL HW T&L", 4, true, false);
        if (d3d.DevCaps & D3DDEVCAPS_PUREDEVICE)
            linked |= testLevel(d3d, "D3D HAL PURE HW T&L", 5, true, true);
    }
    if (!linked) {
        P_Device::verbose("\ndriver NOT linked (happens for example on a disabled dual head device)\n");
        // Leaves without buffer managers and without setting m_linked.
        return;
    }

    P_Device::verbose("\ndriver linked\n");
    const std::string version = direct3d::driverVersion(identifier);
    P_Device::verbose(R_STR("%s %s\n", identifier.Driver, version.c_str()));
    m_vertexBuffers = std::make_unique<P_D3DVertexBufferManager>(*this);
    m_indexBuffers = std::make_unique<P_D3DIndexBufferManager>(*this);
    // Direct3D numbers the default adapter 0; it is linked with 1 as the last argument, and others
    // with 2.
    const bool onboard = m_adapter == 0;
    linkDriver(onboard ? "DX8 Direct3D Onboard" : "DX8 Direct3D External", identifier.Description,
               identifier.Driver, version.c_str(), onboard ? 1 : 2);
    m_linked = true;
}

// The three fields set here come from the device type and the arguments, not from the adapter
// test. Without caps nothing is linked; otherwise the level takes ownership of them, and they must
// not be used after the move.
bool P_D3D::testLevel(const D3DCAPS8& d3d, const char* name, int HWAccelerationID, bool transforms,
                      bool pure) {
    std::unique_ptr<P_D3DDriverCaps> caps = P_D3DAdapterTest(*m_direct3D, m_adapter, d3d).run();
    if (!caps) return false;
    caps->hardware = d3d.DeviceType == D3DDEVTYPE_HAL;
    caps->hardwareVertexProcessing = transforms;
    caps->pureDevice = pure;
    linkHWAccelerationLevel(name, HWAccelerationID, std::move(caps));
    return true;
}
