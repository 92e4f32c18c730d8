#pragma once

#include "platform/direct3d/Buffer.h"
#include "platform/direct3d/Caps.h"
#include "platform/direct3d/Declaration.h"
#include "platform/direct3d/Shader.h"
#include "platform/direct3d/States.h"
#include "platform/direct3d/Texture.h"

#include <memory>

inline constexpr DWORD D3DCREATE_PUREDEVICE = 0x10;
inline constexpr DWORD D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20;
inline constexpr DWORD D3DCREATE_HARDWARE_VERTEXPROCESSING = 0x40;
inline constexpr DWORD D3DCREATE_MIXED_VERTEXPROCESSING = 0x80;

inline constexpr DWORD D3DPRESENTFLAG_LOCKABLE_BACKBUFFER = 1;
inline constexpr DWORD D3DPRESENTFLAG_DISCARD_DEPTHSTENCIL = 2;

enum D3DMULTISAMPLE_TYPE : DWORD { D3DMULTISAMPLE_NONE = 0 };
enum D3DSWAPEFFECT : DWORD { D3DSWAPEFFECT_DISCARD = 1 };

struct D3DPRESENT_PARAMETERS {
    UINT BackBufferWidth, BackBufferHeight;
    D3DFORMAT BackBufferFormat;
    UINT BackBufferCount;
    D3DMULTISAMPLE_TYPE MultiSampleType;
    DWORD MultiSampleQuality;
    D3DSWAPEFFECT SwapEffect;
    HWND hDeviceWindow;
    BOOL Windowed;
    BOOL EnableAutoDepthStencil;
    D3DFORMAT AutoDepthStencilFormat;
    DWORD Flags;
    UINT FullScreen_RefreshRateInHz;
    DWORD PresentationInterval;
};

struct D3DDISPLAYMODE {
    UINT Width, Height;
    UINT RefreshRate;
    D3DFORMAT Format;
};

namespace direct3d {

class Core;

// What reached OpenGL since the device was created.
struct Counters {
    unsigned states = 0;     // blending, depth, culling, samplers, ...: calls that change state
    unsigned textures = 0;   // textures bound
    unsigned programs = 0;   // programs compiled
    unsigned draws = 0;      // draw calls
    unsigned primitives = 0; // points, lines and triangles in them
};

} // namespace direct3d

// Draws into pictures of its own, without a display; Present hands them to the window (Window.h). A device
// and everything made by it belong to the thread that made them.
//
// Calls answer D3DERR_INVALIDCALL for arguments that make no sense and leave the state as it was. States are
// gathered and reach OpenGL with the next draw, and only those that changed.
class IDirect3DDevice9 : public direct3d::Object {
public:
    // The device and its display. A lost device draws nothing that anybody sees; Present and
    // TestCooperativeLevel tell, and Reset brings it back once everything in D3DPOOL_DEFAULT is released.
    HRESULT GetDeviceCaps(D3DCAPS9* caps) const;
    HRESULT GetDisplayMode(D3DDISPLAYMODE* mode) const; // as large as the back buffer
    HRESULT TestCooperativeLevel() const;
    HRESULT Reset(const D3DPRESENT_PARAMETERS* parameters); // all states go back to their defaults
    HRESULT
    Present(const RECT* source); // null for the whole back buffer, whose contents are undefined after it
    HRESULT GetBackBuffer(IDirect3DSurface9** surface);
    HRESULT
    GetFrontBufferData(IDirect3DSurface9* target); // the picture last presented, from its top-left corner

    // Resources.
    HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                          IDirect3DTexture9** texture); // 0 levels: down to 1 x 1
    HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DCubeTexture9** texture);
    HRESULT CreateVertexBuffer(UINT length, DWORD usage, DWORD fvf, D3DPOOL pool,
                               IDirect3DVertexBuffer9** buffer);
    HRESULT CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DIndexBuffer9** buffer);
    HRESULT CreateRenderTarget(UINT width, UINT height, D3DFORMAT format, IDirect3DSurface9** surface);
    HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, IDirect3DSurface9** surface);
    HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                        IDirect3DSurface9** surface);
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                    IDirect3DVertexDeclaration9** declaration);
    HRESULT CreateVertexShader(const DWORD* function, IDirect3DVertexShader9** shader);
    HRESULT CreatePixelShader(const DWORD* function, IDirect3DPixelShader9** shader);

    // Where it draws. A new render target resets the viewport to its whole size.
    HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* surface); // there is one target, 0
    HRESULT GetRenderTarget(DWORD index, IDirect3DSurface9** surface);
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface); // null for none
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface);
    HRESULT SetViewport(const D3DVIEWPORT9* viewport);
    HRESULT GetViewport(D3DVIEWPORT9* viewport) const;
    HRESULT BeginScene();
    HRESULT EndScene();
    // Without rectangles the whole viewport.
    HRESULT Clear(DWORD count, const D3DRECT* rectangles, DWORD flags, D3DCOLOR colour, float z,
                  DWORD stencil);

    // How it draws.
    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value);
    HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value);
    HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value);
    HRESULT SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture);
    HRESULT SetTransform(D3DTRANSFORMSTATETYPE state, const D3DMATRIX* matrix);
    HRESULT SetMaterial(const D3DMATERIAL9* material);
    HRESULT SetLight(DWORD index, const D3DLIGHT9* light);
    HRESULT LightEnable(DWORD index, BOOL enable); // one that was never set is white and shines along z
    HRESULT SetClipPlane(DWORD index, const float* plane); // in the world; with a vertex shader in clip space
    HRESULT SetVertexShader(IDirect3DVertexShader9* shader); // null for the fixed pipeline
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader);
    HRESULT SetVertexShaderConstantF(UINT first, const float* data, UINT count); // of four floats each
    HRESULT SetPixelShaderConstantF(UINT first, const float* data, UINT count);
    HRESULT ValidateDevice(DWORD* passes); // whether the states can be drawn together

    // What it draws.
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration);
    HRESULT SetFVF(DWORD fvf);
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride);
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer);
    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT startVertex, UINT primitiveCount);
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT baseVertexIndex, UINT minIndex, UINT vertexCount,
                                 UINT startIndex, UINT primitiveCount);

    // For tests: the device is lost until it is given back, and must then be reset.
    void lose();
    void giveBack();

    const direct3d::Counters& counters() const;

protected:
    friend class IDirect3D9;
    explicit IDirect3DDevice9(std::unique_ptr<direct3d::Core> core);
    ~IDirect3DDevice9() override;

    std::unique_ptr<direct3d::Core> m_core;
};
