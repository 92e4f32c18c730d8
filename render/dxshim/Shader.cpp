/*
 * Turns shader assembly into device shaders and lays out matrices for shader constants. Source
 * text, given directly or read from a file, passes through assemble into a code buffer, which
 * compile, overridden for vertex and pixel shaders, hands to the current device. The device must
 * therefore exist before anything is compiled, though not for assembling alone.
 */
#include "render/dxshim/Shader.h"

#include "bedrock/File.h"
#include "platform/direct3d/Utilities.h"
#include "render/dxshim/Device.h"

#include <algorithm>

using direct3d::Pointer;

void D::Shader::assemble(ID3DXBuffer** out, const char* source, int length) {
    Pointer<ID3DXBuffer> errors;
    const HRESULT result = D3DXAssembleShader(source, UINT(length), nullptr, 0, out, errors.receive());
    // The assembler's own message comes first, since it tells what is wrong in the source. Without
    // one, check reports the bare result.
    if (FAILED(result) && errors && errors->GetBufferSize())
        R_throw<Exception_ShaderAssemblyError>(static_cast<const char*>(errors->GetBufferPointer()));
    check(result, "Could not assemble shader");
}

void D::Shader::assembleString(ID3DXBuffer** out, const std::string& source) {
    assemble(out, source.data(), int(source.size()));
}

void D::Shader::assembleFile(ID3DXBuffer** out, const std::string& path) {
    // Sized beforehand, because load writes straight into the string's storage.
    std::string source(File->size(path.c_str()), '\0');
    File->load(source.data(), path.c_str(), unsigned(source.size()));
    assembleString(out, source);
}

void D::Shader::compileString(const std::string& source) {
    Pointer<ID3DXBuffer> code;
    assembleString(code.receive(), source);
    compile(*code);
}

void D::Shader::compileFile(const std::string& path) {
    Pointer<ID3DXBuffer> code;
    assembleFile(code.receive(), path);
    compile(*code);
}

void D::VShader::compile(ID3DXBuffer& code) {
    check(Device::getInstance()->getD3DDevice()->CreateVertexShader(
              static_cast<const DWORD*>(code.GetBufferPointer()), m_shader.receive()),
          "CreateVertexShader failed");
}

void D::PShader::compile(ID3DXBuffer& code) {
    check(Device::getInstance()->getD3DDevice()->CreatePixelShader(
              static_cast<const DWORD*>(code.GetBufferPointer()), m_shader.receive()),
          "CreatePixelShader failed");
}

static void setColumns(M_Vector4* registers, const M_Matrix4& matrix, int count) {
    // Transposing turns columns into rows that can be copied. With row vectors, a move by (5, 6,
    // 7) has 5 at the bottom of column 0, so register 0 becomes (1, 0, 0, 5) and its dot product
    // with (x, y, z, 1) is x + 5. A count of 3 leaves out the fourth column.
    std::copy_n(matrix.transposed().rows, count, registers);
}

void D::setConstantMatrix(M_Vector4* registers, const M_Matrix3& matrix) {
    setColumns(registers, M_Matrix4(matrix), 3);
}
void D::setConstantMatrix(M_Vector4* registers, const M_Matrix4x3& matrix) {
    setColumns(registers, M_Matrix4(matrix), 3);
}
void D::setConstantMatrix(M_Vector4* registers, const M_Matrix4& matrix) { setColumns(registers, matrix, 4); }

void D::setConstantViewMatrix(M_Vector4* registers, const M_Matrix4x3& localToWorld,
                              const M_Matrix4x3& worldToView, const M_Matrix4& projection) {
    // Row vectors apply the leftmost matrix first. All four columns are needed here, as a
    // projection also computes w.
    setColumns(registers, M_Matrix4(localToWorld * worldToView) * projection, 4);
}
