#pragma once

#include "outside/enginecore/materials/Shader.h"

// Shaders of the device; 0 stands for none.
class P_D3DVertexShader : public P_Shader {
public:
    ~P_D3DVertexShader() override;

    // For vertices that the device processes, and for those that the processor does.
    unsigned m_hardwareHandle = 0, m_softwareHandle = 0;
};

class P_D3DPixelShader : public P_Shader {
public:
    ~P_D3DPixelShader() override;

    unsigned m_handle = 0;
};
