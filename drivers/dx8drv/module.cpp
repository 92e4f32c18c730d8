#include "bedrock/System.h"
#include "drivers/dx8drv/CPUDriver.h"
#include "drivers/dx8drv/D3D.h"

// What P_Device looks for in this file.

static int attached = 0; // to one device, or also to the next one before the first goes

extern "C" void P_detachDriver() {
    if (!attached || --attached) return;
    if (const unsigned references = P_D3D::m_direct3D->Release())
        P_Device::verbose(R_STR("P_D3D::deinitialize - D3D ref count %u\n", references));
    P_D3D::m_direct3D = nullptr;
}

// One adapter that fails leaves the others as they are.
static bool linkAdapter(unsigned adapter) {
    try {
        auto driver = std::make_unique<P_D3D>(adapter);
        if (!driver->isLinked()) return false;
        driver.release(); // the device owns it
        return true;
    } catch (R_Exception* error) {
        P_Device::verbose(R_STR("D3D driver dllMain - %s\n", error->getErrorMessage()));
        return false;
    }
}

extern "C" bool P_attachDriver() {
    if (!attached) P_D3D::m_direct3D = Direct3DCreate8(D3D_SDK_VERSION_8);
    if (!P_D3D::m_direct3D) return false;
    ++attached;
    bool linked = false;
    for (unsigned adapter = 0; adapter < P_D3D::m_direct3D->GetAdapterCount(); ++adapter)
        linked |= linkAdapter(adapter);
    if (linked) {
        try {
            new P_D3DCPUDriver; // which hands itself to the device
            return true;
        } catch (R_Exception* error) {
            P_Device::verbose(R_STR("D3D driver dllMain - %s\n", error->getErrorMessage()));
        }
    }
    P_detachDriver();
    return false;
}
