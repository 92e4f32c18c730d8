#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/geometry/VertexFormat.h"

#include <memory>
#include <string>

// A shader as the device holds it. Drivers derive theirs from it.
class P_Shader {
public:
    virtual ~P_Shader() = default;
};

// A shader as text, which materials share and each driver assembles for itself.
class P_ShaderText : private P_Registered<P_ShaderText> {
public:
    enum Kind { VERTEX, PIXEL };

    P_ShaderText(Kind kind, const char* name, const char* text, const P_VertexFormat& format = {})
        : m_kind(kind), m_name(name), m_text(text), m_format(format) {}

    const char* getName() const { return m_name.c_str(); }
    // Throws P_DriverException_Failed with the assembler's message and the name.
    P_Shader* getShader();

    static void freeDeviceParts(); // when a driver stops

private:
    friend P_Registered<P_ShaderText>;

    Kind m_kind;
    std::string m_name, m_text;
    P_VertexFormat m_format;
    std::unique_ptr<P_Shader> m_shader;
};
