/*
 * Answers generation 8 calls by way of the generation 9 classes. Direct3DCreate8 makes the OpenGL
 * context that the adapter takes over, and CreateDevice later wraps a Core from createCore in a
 * device. Capabilities come from the base class with lowered shader versions, and questions about
 * formats are mostly passed to CheckDeviceFormat. There is one adapter, with a fixed list of modes
 * in a single display format.
 */
#include "platform/direct3d/Direct3D8.h"

#include "platform/direct3d/Context.h"
#include "platform/direct3d/Core.h"
#include "platform/direct3d/Failure.h"

using direct3d::refreshRate;
using direct3d::refuse;

namespace {

// Shaders of version 2 came with generation 9.
D3DCAPS8 withOldShaders(D3DCAPS9 caps) {
    caps.VertexShaderVersion = D3DVS_VERSION(1, 1);
    caps.PixelShaderVersion = D3DPS_VERSION(1, 3);
    return caps;
}

// Any size would do: these are the ones that screens have.
constexpr struct {
    UINT width, height;
} modes[] = {{640, 480},   {800, 600},   {1024, 768},  {1280, 720},  {1280, 1024},
             {1600, 1200}, {1920, 1080}, {1920, 1200}, {2560, 1440}, {3840, 2160}};

constexpr D3DFORMAT displayFormat = D3DFMT_X8R8G8B8;

} // namespace

IDirect3D8* Direct3DCreate8(UINT version) {
    // Another version is turned away before a context is made.
    if (version != D3D_SDK_VERSION_8) return nullptr;
    std::shared_ptr<direct3d::Context> context = direct3d::Context::create();
    return context ? new IDirect3D8(std::move(context)) : nullptr;
}

UINT IDirect3D8::GetAdapterCount() const { return 1; }

UINT IDirect3D8::GetAdapterModeCount(UINT adapter) const {
    return adapter == D3DADAPTER_DEFAULT ? std::size(modes) : 0;
}

HRESULT IDirect3D8::EnumAdapterModes(UINT adapter, UINT index, D3DDISPLAYMODE* mode) const {
    // An unknown adapter has 0 modes, so this comparison refuses every index for it and no
    // separate test is needed. For the default adapter the ten modes have indices 0 to 9.
    if (index >= GetAdapterModeCount(adapter) || !mode) return refuse("there is no such mode");
    *mode = {modes[index].width, modes[index].height, refreshRate, displayFormat};
    return D3D_OK;
}

HRESULT IDirect3D8::GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) const {
    if (adapter != D3DADAPTER_DEFAULT || !mode) return refuse("there is no such adapter");
    *mode = {1920, 1080, refreshRate, displayFormat};
    return D3D_OK;
}

HRESULT IDirect3D8::GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS8* caps) const {
    // The class name is needed: this method hides the one of the base, and a bare call would call
    // itself without end. The structure can be passed on as it is because D3DCAPS8 is the same
    // type as D3DCAPS9.
    HRESULT result = IDirect3D9::GetDeviceCaps(adapter, type, caps);
    if (SUCCEEDED(result)) *caps = withOldShaders(*caps);
    return result;
}

HRESULT IDirect3D8::CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT format,
                                    D3DFORMAT backBufferFormat, BOOL) const {
    // Only these two formats can be a back buffer. Whether the window is full-screen plays no part
    // in the answer.
    if (backBufferFormat != D3DFMT_X8R8G8B8 && backBufferFormat != D3DFMT_A8R8G8B8)
        return D3DERR_NOTAVAILABLE;
    return CheckDeviceFormat(adapter, type, format, D3DUSAGE_RENDERTARGET, D3DRTYPE_SURFACE,
                             backBufferFormat);
}

HRESULT IDirect3D8::CheckDeviceMultiSampleType(UINT adapter, D3DDEVTYPE type, D3DFORMAT surfaceFormat, BOOL,
                                               D3DMULTISAMPLE_TYPE multiSampleType) const {
    if (adapter != D3DADAPTER_DEFAULT) return refuse("there is no such adapter");
    // Fits means a hardware device, no multisampling and a format that findFormat knows.
    const bool fits = type == D3DDEVTYPE_HAL && multiSampleType == D3DMULTISAMPLE_NONE &&
                      direct3d::findFormat(surfaceFormat);
    return fits ? D3D_OK : D3DERR_NOTAVAILABLE;
}

HRESULT IDirect3D8::CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat,
                                           D3DFORMAT renderTargetFormat, D3DFORMAT depthStencilFormat) const {
    // The two formats are checked one after the other, each for its own use. They match if both
    // pass, and the first failure is the answer.
    HRESULT result = CheckDeviceFormat(adapter, type, adapterFormat, D3DUSAGE_RENDERTARGET, D3DRTYPE_SURFACE,
                                       renderTargetFormat);
    if (FAILED(result)) return result;
    return CheckDeviceFormat(adapter, type, adapterFormat, D3DUSAGE_DEPTHSTENCIL, D3DRTYPE_SURFACE,
                             depthStencilFormat);
}

HRESULT IDirect3D8::CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD,
                                 const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice8** device) {
    if (!device) return refuse("CreateDevice without a place for the device");
    std::unique_ptr<direct3d::Core> core;
    HRESULT result = createCore(adapter, type, focusWindow, parameters, &core);
    // The device becomes the owner of the core. After a failure the caller's pointer is left as it
    // was.
    if (SUCCEEDED(result)) *device = new IDirect3DDevice8(std::move(core));
    return result;
}

HRESULT IDirect3DDevice8::GetDeviceCaps(D3DCAPS8* caps) const {
    HRESULT result = IDirect3DDevice9::GetDeviceCaps(caps);
    if (SUCCEEDED(result)) *caps = withOldShaders(*caps);
    return result;
}

HRESULT D3DXAssembleShader(const char* source, UINT length, DWORD flags, ID3DXBuffer** constants,
                           ID3DXBuffer** shader, ID3DXBuffer** errors) {
    if (constants) *constants = nullptr;
    // The nullptr in third place selects the overload of Utilities.h, since it cannot become the
    // DWORD that this one takes there. So this is no call to itself.
    return D3DXAssembleShader(source, length, nullptr, flags, shader, errors);
}

HRESULT D3DXGetErrorString(HRESULT result, char* text, UINT size) {
    const std::string_view description = DXGetErrorDescription9(result);
    // The description "n/a" stands for an unknown result. A size of 0 must be caught here, or size
    // - 1 below would wrap to 4294967295.
    if (!text || size == 0 || description == "n/a") return E_FAIL;
    // copy writes no terminator but returns how many characters it wrote, at most size - 1, so the
    // zero always fits. With a size of 8, a text of 20 characters is cut to 7 and the zero goes to
    // text[7].
    text[description.copy(text, size - 1)] = '\0';
    return D3D_OK;
}
