#pragma once

#include "bedrock/System.h"
#include "outside/enginecore/driver/Device.h"

// What drivers tell of every frame. The text is put together only when somebody listens.
template <class... VALUES> void P_logAtRuntime(const char* format, VALUES... values) {
    if (!P_Device::m_bRuntimeVerbose) return;
    if constexpr (sizeof...(values) == 0)
        P_Device::runtimeVerbose(format);
    else
        P_Device::runtimeVerbose(R_STR(format, values...));
}
