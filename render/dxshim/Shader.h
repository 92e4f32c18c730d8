#pragma once

#include "outside/maths/Matrix4.h"
#include "platform/direct3d/Shader.h"

#include <string>

class ID3DXBuffer;

namespace D {

// A shader, written in assembly and assembled when it is compiled; none before that.
class Shader {
public:
    // The caller releases the result.
    static void assemble(ID3DXBuffer** out, const char* source, int length);
    static void assembleString(ID3DXBuffer** out, const std::string& source);
    static void assembleFile(ID3DXBuffer** out, const std::string& path);

    void compileString(const std::string& source);
    void compileFile(const std::string& path);

protected:
    ~Shader() = default;

private:
    virtual void compile(ID3DXBuffer& code) = 0;
};

// Copies share the shader.
class VShader final : public Shader {
public:
    IDirect3DVertexShader9* getD3DShader() const { return m_shader.get(); }

private:
    void compile(ID3DXBuffer& code) override;

    direct3d::Pointer<IDirect3DVertexShader9> m_shader;
};

// Copies share the shader.
class PShader final : public Shader {
public:
    IDirect3DPixelShader9* getD3DShader() const { return m_shader.get(); }

private:
    void compile(ID3DXBuffer& code) override;

    direct3d::Pointer<IDirect3DPixelShader9> m_shader;
};

// Write a matrix by columns, so that the dot product of a row vector with register j is component j of the
// vector times the matrix. They fill three registers, a 4 x 4 matrix four.
void setConstantMatrix(M_Vector4* registers, const M_Matrix3& matrix);
void setConstantMatrix(M_Vector4* registers, const M_Matrix4x3& matrix);
void setConstantMatrix(M_Vector4* registers, const M_Matrix4& matrix);
// The whole way from local to clip space, in four registers.
void setConstantViewMatrix(M_Vector4* registers, const M_Matrix4x3& localToWorld,
                           const M_Matrix4x3& worldToView, const M_Matrix4& projection);

} // namespace D
