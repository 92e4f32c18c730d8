#include "outside/enginecore/materials/Shader.h"

#include "outside/enginecore/driver/Driver.h"

P_Shader* P_ShaderText::getShader() {
    P_Driver& driver = *P_Driver::m_initializedDriver;
    if (!m_shader)
        m_shader = m_kind == VERTEX ? driver.DRV_createVertexShader(m_text.c_str(), m_format)
                                    : driver.DRV_createPixelShader(m_text.c_str());
    return m_shader.get();
}

void P_ShaderText::freeDeviceParts() {
    for (P_ShaderText* shader = getFirst(); shader; shader = shader->getNext()) shader->m_shader.reset();
}
