/*
 * Makes the passes of a material's layers on first use and keeps them until the layers' owner or a
 * stopping driver frees them.
 */
#include "outside/enginecore/materials/MaterialInfo.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"

P_DeviceMaterialInfo& P_MaterialInfo::getDeviceInfo() {
    if (!m_deviceInfo) {
        auto info = P_Driver::m_initializedDriver->DRV_createDeviceMaterialInfo(*this);
        info->validate(m_layers);
        info->endValidation();
        // Stored only after validation, so a refusal leaves nothing behind and the next call tries
        // again.
        m_deviceInfo = std::move(info);
    }
    return *m_deviceInfo;
}

void P_MaterialInfo::freeDeviceInfo() {
    m_deviceInfo.reset();
    if (P_OutputPrimitive::m_currentMaterialInfo == this) P_OutputPrimitive::forgetCurrentMaterial();
}

void P_MaterialInfo::freeDeviceParts() {
    for (P_MaterialInfo* info = getFirst(); info; info = info->getNext()) info->freeDeviceInfo();
}
