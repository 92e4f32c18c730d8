/*
 * Has the running driver assemble a shader's text on first use and keeps the result until
 * freeDeviceParts drops it, after which getShader assembles it anew.
 */
#include "outside/enginecore/materials/Shader.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"

P_Shader* P_ShaderText::getShader() {
    P_Driver& driver = *P_Driver::m_initializedDriver;
    if (m_shader) return m_shader.get();
    try {
        // If this throws, m_shader stays empty, so each later call tries again and reports the
        // mistakes again.
        m_shader = m_kind == VERTEX ? driver.DRV_createVertexShader(m_text.c_str(), m_format)
                                    : driver.DRV_createPixelShader(m_text.c_str());
    } catch (const P_DriverException_Failed* error) {
        std::string reason = error->getErrorMessage(); // a line for each mistake
        if (!reason.ends_with('\n')) reason += '\n';
        R_throw<P_DriverException_Failed>((reason + "in " + m_name).c_str());
    }
    return m_shader.get();
}

void P_ShaderText::freeDeviceParts() {
    for (P_ShaderText* shader = getFirst(); shader; shader = shader->getNext()) shader->m_shader.reset();
}
