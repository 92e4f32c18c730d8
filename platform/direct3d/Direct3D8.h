#pragma once

#include "platform/direct3d/Direct3D9.h"
#include "platform/direct3d/Utilities.h"

#include <map>
#include <utility>

// The device as generation 8 sees it. What both generations share keeps one type under two names, and the
// adapter and the device are those of generation 9 with the calls that differ. So everything of Device.h and
// Direct3D9.h that is not named here works as it stands there, and one program can hold devices of both.

using IDirect3DSurface8 = IDirect3DSurface9;
using IDirect3DBaseTexture8 = IDirect3DBaseTexture9;
using IDirect3DTexture8 = IDirect3DTexture9;
using IDirect3DCubeTexture8 = IDirect3DCubeTexture9;
using IDirect3DVertexBuffer8 = IDirect3DVertexBuffer9;
using IDirect3DIndexBuffer8 = IDirect3DIndexBuffer9;
using D3DCAPS8 = D3DCAPS9;
using D3DVIEWPORT8 = D3DVIEWPORT9;
using D3DMATERIAL8 = D3DMATERIAL9;
using D3DLIGHT8 = D3DLIGHT9;

// --- what a vertex holds for a shader: a stream, the registers that it fills in the order of their bytes,
// and the end.
enum D3DVSDT : DWORD {
    D3DVSDT_FLOAT1 = D3DDECLTYPE_FLOAT1,
    D3DVSDT_FLOAT2 = D3DDECLTYPE_FLOAT2,
    D3DVSDT_FLOAT3 = D3DDECLTYPE_FLOAT3,
    D3DVSDT_FLOAT4 = D3DDECLTYPE_FLOAT4,
    D3DVSDT_D3DCOLOR = D3DDECLTYPE_D3DCOLOR,
    D3DVSDT_UBYTE4 = D3DDECLTYPE_UBYTE4,
    D3DVSDT_SHORT2 = D3DDECLTYPE_SHORT2,
    D3DVSDT_SHORT4 = D3DDECLTYPE_SHORT4,
};

constexpr DWORD D3DVSD_STREAM(DWORD stream) { return 0x20000000 | stream; }
constexpr DWORD D3DVSD_REG(DWORD vertexRegister, D3DVSDT type) {
    return 0x40000000 | type << 16 | vertexRegister;
}
constexpr DWORD D3DVSD_SKIP(DWORD dwords) { return 0x50000000 | dwords << 16; } // bytes that it does not read
constexpr DWORD D3DVSD_END() { return 0xFFFFFFFF; }

// The registers by the names of what they usually hold. They are names only: any register takes any type.
enum D3DVSDE : DWORD {
    D3DVSDE_POSITION = 0,
    D3DVSDE_BLENDWEIGHT = 1,
    D3DVSDE_BLENDINDICES = 2,
    D3DVSDE_NORMAL = 3,
    D3DVSDE_PSIZE = 4,
    D3DVSDE_DIFFUSE = 5,
    D3DVSDE_SPECULAR = 6,
    D3DVSDE_TEXCOORD0 = 7, // to D3DVSDE_TEXCOORD0 + 7; register 15 is the last
};

struct D3DGAMMARAMP {
    WORD red[256], green[256], blue[256];
};

class IDirect3DDevice8 final : public IDirect3DDevice9 {
public:
    HRESULT GetDeviceCaps(D3DCAPS8* caps) const;
    // Takes the states of the stage's texture too, D3DTSS_ADDRESSU and so on.
    HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value);

    // Shaders are numbers, which are never 0 and stay valid through a reset. A vertex shader is made and set
    // together with its vertices' declaration. Without one, a vertex format (D3DFVF_XYZ, ...) stands in its
    // place for the fixed pipeline; 0 stands for no pixel shader. A shader that is set when it is deleted
    // serves until another is set.
    HRESULT CreateVertexShader(const DWORD* declaration, const DWORD* function, DWORD* handle, DWORD usage);
    HRESULT DeleteVertexShader(DWORD handle);
    HRESULT SetVertexShader(DWORD handleOrFormat);
    HRESULT CreatePixelShader(const DWORD* function, DWORD* handle);
    HRESULT DeletePixelShader(DWORD handle);
    HRESULT SetPixelShader(DWORD handle);
    HRESULT SetVertexShaderConstant(DWORD first, const void* data, DWORD count); // of four floats each
    HRESULT SetPixelShaderConstant(DWORD first, const void* data, DWORD count);

    // The base is added to every index.
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer8* buffer, UINT stride);
    HRESULT SetIndices(IDirect3DIndexBuffer8* buffer, UINT baseVertexIndex);
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, UINT minIndex, UINT vertexCount, UINT startIndex,
                                 UINT primitiveCount);
    // From the caller's memory, for a few vertices. Afterwards no stream is set.
    HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT primitiveCount, const void* vertices, UINT stride);

    // Without a target the one that is set stays; without a depth surface there is none.
    HRESULT SetRenderTarget(IDirect3DSurface8* target, IDirect3DSurface8* depth);
    HRESULT GetRenderTarget(IDirect3DSurface8** target);
    HRESULT CreateImageSurface(UINT width, UINT height, D3DFORMAT format, IDirect3DSurface8** surface);
    HRESULT GetFrontBuffer(IDirect3DSurface8* surface); // A8R8G8B8, from the picture's top-left corner

    UINT GetAvailableTextureMem() const;                      // in bytes, rounded to megabytes
    HRESULT ResourceManagerDiscardBytes(DWORD bytes);         // OpenGL looks after its memory: nothing to do
    void SetGammaRamp(DWORD flags, const D3DGAMMARAMP* ramp); // does nothing, as the capabilities say

private:
    friend class IDirect3D8;
    using IDirect3DDevice9::IDirect3DDevice9;

    struct VertexShader {
        direct3d::Pointer<IDirect3DVertexShader9> shader;
        direct3d::Pointer<IDirect3DVertexDeclaration9> declaration;
    };
    // Vertex formats are even, so handles are odd.
    static bool isHandle(DWORD handleOrFormat) { return handleOrFormat & 1; }
    DWORD takeHandle() { return std::exchange(m_nextHandle, m_nextHandle + 2); }

    DWORD m_nextHandle = 1;
    std::map<DWORD, VertexShader> m_vertexShaders;
    std::map<DWORD, direct3d::Pointer<IDirect3DPixelShader9>> m_pixelShaders;
    INT m_baseVertexIndex = 0;
    direct3d::Pointer<IDirect3DVertexBuffer9> m_ownVertices; // of DrawPrimitiveUP
};

inline constexpr UINT D3D_SDK_VERSION_8 = 220;
inline constexpr DWORD D3DENUM_NO_WHQL_LEVEL = 2;

using D3DADAPTER_IDENTIFIER8 = D3DADAPTER_IDENTIFIER9;

class IDirect3D8 final : public IDirect3D9 {
public:
    UINT GetAdapterCount() const;
    // Full-screen modes are the sizes of picture that a device makes; its window stretches it.
    UINT GetAdapterModeCount(UINT adapter) const;
    HRESULT EnumAdapterModes(UINT adapter, UINT index, D3DDISPLAYMODE* mode) const;
    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) const; // of the desktop
    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS8* caps) const;
    HRESULT CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT displayFormat,
                            D3DFORMAT backBufferFormat, BOOL windowed) const;
    HRESULT CheckDeviceMultiSampleType(UINT adapter, D3DDEVTYPE type, D3DFORMAT surfaceFormat, BOOL windowed,
                                       D3DMULTISAMPLE_TYPE multiSampleType) const;
    HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat,
                                   D3DFORMAT renderTargetFormat, D3DFORMAT depthStencilFormat) const;
    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD behaviour,
                         const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice8** device);

private:
    friend IDirect3D8* Direct3DCreate8(UINT version);
    using IDirect3D9::IDirect3D9;
};

// Null for another version than D3D_SDK_VERSION_8 and on a machine without OpenGL 3.3.
IDirect3D8* Direct3DCreate8(UINT version);

// As the one of Utilities.h. What a shader defines travels inside it, so constants stay null.
HRESULT D3DXAssembleShader(const char* source, UINT length, DWORD flags, ID3DXBuffer** constants,
                           ID3DXBuffer** shader, ID3DXBuffer** errors);

// Fails for a result that it knows nothing about.
HRESULT D3DXGetErrorString(HRESULT result, char* text, UINT size);
