/*
 * Assembles vertex and pixel shaders from text, creates them on the device and deletes them again.
 * For a vertex shader the vertex format is first turned into a declaration; assemble() then
 * translates the text and hands the code to a callback that calls the device. The handle ends up
 * in a shader object whose destructor gives it back. Handles belong to the device, so shader
 * objects have to go while it is still running.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/MaterialInfo.h"
#include "drivers/dx8drv/Shader.h"
#include "outside/enginecore/geometry/VertexFormat.h"

#include <cstring>

std::unique_ptr<P_DeviceMaterialInfo> P_D3D::DRV_createDeviceMaterialInfo(P_MaterialInfo& info) {
    return std::make_unique<P_D3DMaterialInfo>(*this, info);
}

namespace {

// What the assembler hands out.
class CodeBuffer {
public:
    CodeBuffer(const char* shader, const char* name) : m_shader(shader), m_name(name) {}
    ~CodeBuffer() {
        if (const unsigned references = buffer ? buffer->Release() : 0)
            P_Device::verbose(
                R_STR("P_D3D::DRV_create%sShader - %s buffer ref count %u\n", m_shader, m_name, references));
    }
    // Two copies would release the same buffer twice.
    CodeBuffer(const CodeBuffer&) = delete;
    CodeBuffer& operator=(const CodeBuffer&) = delete;

    ID3DXBuffer* buffer = nullptr;

private:
    const char *m_shader, *m_name;
};

// The shader's handle. Throws P_DriverException_Failed with what the assembler says.
template <class CREATE> DWORD assemble(const char* kind, const char* text, const CREATE& create) {
    CodeBuffer code(kind, "code"), constants(kind, "constant"), errors(kind, "error");
    if (FAILED(D3DXAssembleShader(text, UINT(std::strlen(text)), 0, &constants.buffer, &code.buffer,
                                  &errors.buffer))) {
        std::string reason = kind + std::string(" shader assembly failed");
        // The assembler may fail without leaving a text; then the general message stays.
        if (errors.buffer)
            reason = kind + std::string(" shader error: ") +
                     static_cast<const char*>(errors.buffer->GetBufferPointer());
        P_Device::verbose((reason + "\n").c_str());
        R_throw<P_DriverException_Failed>(reason.c_str());
    }
    DWORD handle = 0;
    // The code buffer lives only until assemble() ends, so create has to use it at once. If create
    // throws, the three buffers are still released.
    create(static_cast<const DWORD*>(code.buffer->GetBufferPointer()), &handle);
    return handle;
}

// The registers by their usual names; vectors that only shaders read follow the last texture coordinates. The
// processor has moved the vertices of a skin, so they have no bones.
std::vector<DWORD> declareVertices(const P_VertexFormat& format) {
    std::vector<DWORD> declaration{D3DVSD_STREAM(0)};
    const auto add = [&declaration](int vertexRegister, D3DVSDT type) {
        declaration.push_back(D3DVSD_REG(DWORD(vertexRegister), type));
    };
    // Elements of a stream follow one another without gaps in the order in which they are
    // declared, so this order has to be that of the vertex data.
    if (format.hasPosition()) add(D3DVSDE_POSITION, D3DVSDT_FLOAT3);
    if (format.hasNormal()) add(D3DVSDE_NORMAL, D3DVSDT_FLOAT3);
    if (format.hasDiffuseAndAlpha()) add(D3DVSDE_DIFFUSE, D3DVSDT_D3DCOLOR);
    if (format.hasSpecularAndFog()) add(D3DVSDE_SPECULAR, D3DVSDT_D3DCOLOR);
    constexpr D3DVSDT floats[] = {D3DVSDT_FLOAT1, D3DVSDT_FLOAT2, D3DVSDT_FLOAT3, D3DVSDT_FLOAT4};
    // Texture coordinates start at D3DVSDE_TEXCOORD0, register 7. With two sets and one vector,
    // the sets get 7 and 8 and the vector gets 9. Dimensions run from 1 to 4: 2 picks floats[1],
    // which is D3DVSDT_FLOAT2.
    int next = D3DVSDE_TEXCOORD0;
    for (int set = 0; set < format.getTextureCoordinateCount(); ++set)
        add(next++, floats[format.getTextureCoordinateDimension(set) - 1]);
    for (int vector = 0; vector < format.getVSVectorCount(); ++vector)
        add(next++, floats[format.getVSVectorType() - 1]);
    declaration.push_back(D3DVSD_END());
    return declaration;
}

} // namespace

std::unique_ptr<P_Shader> P_D3D::DRV_createVertexShader(const char* text, const P_VertexFormat& format) {
    if (!m_device) return nullptr;
    const std::vector<DWORD> declaration = declareVertices(format);
    // Only the handle for the processing in use is filled. A shader made with
    // D3DUSAGE_SOFTWAREPROCESSING runs only while the device processes vertices in software.
    const bool hardware = m_d3dCaps->hardwareVertexProcessing;
    auto shader = std::make_unique<P_D3DVertexShader>();
    (hardware ? shader->m_hardwareHandle : shader->m_softwareHandle) =
        assemble("Vertex", text, [&](const DWORD* code, DWORD* handle) {
            check(hardware ? "CreateVertexShader (hardware)" : "CreateVertexShader (software)",
                  m_device->CreateVertexShader(declaration.data(), code, handle,
                                               hardware ? 0 : D3DUSAGE_SOFTWAREPROCESSING));
        });
    return shader;
}

std::unique_ptr<P_Shader> P_D3D::DRV_createPixelShader(const char* text) {
    if (!m_device) return nullptr;
    auto shader = std::make_unique<P_D3DPixelShader>();
    shader->m_handle = assemble("Pixel", text, [&](const DWORD* code, DWORD* handle) {
        check("CreatePixelShader ", m_device->CreatePixelShader(code, handle));
    });
    return shader;
}

P_D3DVertexShader::~P_D3DVertexShader() {
    for (const unsigned handle : {m_hardwareHandle, m_softwareHandle}) {
        // Zero marks a handle that was not created. As a destructor should not throw, a failed
        // deletion only reaches the log.
        if (!handle) continue;
        if (IDirect3DDevice8* const device = P_D3D::getRunningDevice(); !device)
            P_Device::verbose("P_D3DVertexShader destructor - can't delete vertex shader because device has "
                              "been destroyed already => MEMORY_LEAK\n");
        else if (FAILED(device->DeleteVertexShader(handle)))
            P_Device::verbose("DeleteVertexShader failed\n");
    }
}

P_D3DPixelShader::~P_D3DPixelShader() {
    // When assemble() throws, the object is destroyed without having received a handle.
    if (!m_handle) return;
    if (IDirect3DDevice8* const device = P_D3D::getRunningDevice(); !device)
        P_Device::verbose("P_D3DPixelShader destructor - can't delete pixel shader because device has been "
                          "destroyed already => MEMORY_LEAK\n");
    else if (FAILED(device->DeletePixelShader(m_handle)))
        P_Device::verbose("DeletePixelShader failed\n");
}
