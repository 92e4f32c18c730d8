/*
 * Answers what the one adapter can do and creates devices on it, with OpenGL underneath.
 * Direct3DCreate9 makes a context that the IDirect3D9 object keeps for its queries; createCore
 * makes another one for each device, so the two do not share a context. Refusals of wrong
 * arguments go through refuse, which records a reason for DXGetErrorDescription9, while a plain
 * return of D3DERR_NOTAVAILABLE records none. Output parameters are written only on success.
 */
#include "platform/direct3d/Direct3D9.h"

#include "platform/direct3d/Context.h"
#include "platform/direct3d/Core.h"
#include "platform/direct3d/Failure.h"

namespace direct3d {

// Starts from zeroed caps, so a capability that is not named here reads as unsupported. The
// rasterisation flag, the anisotropy and the texture size depend on the context; the rest is the
// same on every machine.
D3DCAPS9 describeDevice(const Context& context) {
    D3DCAPS9 caps{};
    caps.DeviceType = D3DDEVTYPE_HAL;
    caps.AdapterOrdinal = D3DADAPTER_DEFAULT;
    caps.PresentationIntervals = D3DPRESENT_INTERVAL_ONE | D3DPRESENT_INTERVAL_IMMEDIATE;
    caps.DevCaps = D3DDEVCAPS_DRAWPRIMTLVERTEX | D3DDEVCAPS_HWTRANSFORMANDLIGHT | D3DDEVCAPS_PUREDEVICE |
                   D3DDEVCAPS_TLVERTEXSYSTEMMEMORY | D3DDEVCAPS_TLVERTEXVIDEOMEMORY |
                   D3DDEVCAPS_TEXTURESYSTEMMEMORY | D3DDEVCAPS_TEXTUREVIDEOMEMORY;
    if (!context.onProcessor()) caps.DevCaps |= D3DDEVCAPS_HWRASTERIZATION;
    caps.PrimitiveMiscCaps =
        D3DPMISCCAPS_CULLNONE | D3DPMISCCAPS_CULLCW | D3DPMISCCAPS_CULLCCW | D3DPMISCCAPS_TSSARGTEMP;
    caps.RasterCaps = D3DPRASTERCAPS_FOGVERTEX | D3DPRASTERCAPS_FOGTABLE | D3DPRASTERCAPS_MIPMAPLODBIAS |
                      D3DPRASTERCAPS_FOGRANGE | D3DPRASTERCAPS_WFOG | D3DPRASTERCAPS_ZFOG;
    if (context.maxAnisotropy() > 1) caps.RasterCaps |= D3DPRASTERCAPS_ANISOTROPY;
    caps.ZCmpCaps = caps.AlphaCmpCaps = 0xFF;
    caps.SrcBlendCaps = caps.DestBlendCaps = 0x1FFF;
    caps.TextureCaps = D3DPTEXTURECAPS_ALPHA | D3DPTEXTURECAPS_PROJECTED | D3DPTEXTURECAPS_CUBEMAP |
                       D3DPTEXTURECAPS_MIPMAP | D3DPTEXTURECAPS_MIPCUBEMAP;
    caps.TextureAddressCaps =
        D3DPTADDRESSCAPS_WRAP | D3DPTADDRESSCAPS_MIRROR | D3DPTADDRESSCAPS_CLAMP | D3DPTADDRESSCAPS_BORDER;
    caps.MaxTextureWidth = caps.MaxTextureHeight = caps.MaxTextureAspectRatio =
        static_cast<DWORD>(context.maxTextureSize());
    caps.MaxAnisotropy = static_cast<DWORD>(context.maxAnisotropy());
    // The low bits of FVFCaps hold the number of texture coordinate sets, here one for each stage.
    caps.FVFCaps = State::stageCount;
    // An operation has the bit numbered code - 1, so with D3DTOP_LERP as 26 the mask is 0x3FFFFFF,
    // bits 0 to 25. Premodulate, bit 16, is taken out: operation in PixelText.cpp has no case for
    // it and would pass current on unchanged.
    constexpr DWORD everyOperation = (1u << D3DTOP_LERP) - 1, premodulate = 0x10000;
    caps.TextureOpCaps = everyOperation & ~premodulate;
    caps.MaxTextureBlendStages = caps.MaxSimultaneousTextures = State::stageCount;
    caps.VertexProcessingCaps = D3DVTXPCAPS_TEXGEN | D3DVTXPCAPS_MATERIALSOURCE7 |
                                D3DVTXPCAPS_DIRECTIONALLIGHTS | D3DVTXPCAPS_POSITIONALLIGHTS |
                                D3DVTXPCAPS_LOCALVIEWER;
    caps.MaxActiveLights = State::lightCount;
    caps.MaxUserClipPlanes = State::clipPlaneCount;
    caps.MaxVertexBlendMatrices = 4;
    caps.MaxVertexBlendMatrixIndex = State::matrixCount - 1;
    caps.MaxPrimitiveCount = caps.MaxVertexIndex = 0xFFFFFF;
    caps.MaxStreams = 1;
    caps.VertexShaderVersion = D3DVS_VERSION(2, 0);
    caps.MaxVertexShaderConst = 256;
    caps.PixelShaderVersion = D3DPS_VERSION(2, 0);
    return caps;
}

// Undoes the packing of GetAdapterIdentifier. HighPart 0x00160003 and LowPart 0x00060000 give 22,
// 3, 6 and 0; the dot goes before each number but the first.
std::string driverVersion(const D3DADAPTER_IDENTIFIER9& adapter) {
    // HighPart is signed; as a DWORD its shift brings in zeros, not copies of the sign bit.
    const DWORD high = static_cast<DWORD>(adapter.DriverVersion.HighPart),
                low = adapter.DriverVersion.LowPart;
    std::string text;
    for (const DWORD number : {high >> 16, high & 0xFFFF, low >> 16, low & 0xFFFF})
        text += (text.empty() ? "" : ".") + std::to_string(number);
    return text;
}

} // namespace direct3d

using direct3d::refuse;

IDirect3D9* Direct3DCreate9(UINT version) {
    if (version != D3D_SDK_VERSION) return nullptr;
    std::shared_ptr<direct3d::Context> context = direct3d::Context::create();
    return context ? new IDirect3D9(std::move(context)) : nullptr;
}

HRESULT IDirect3D9::GetAdapterIdentifier(UINT adapter, DWORD, D3DADAPTER_IDENTIFIER9* identifier) const {
    if (adapter != D3DADAPTER_DEFAULT || !identifier) return refuse("there is no such adapter");
    const direct3d::Context::Description description = m_context->describe();
    *identifier = {};
    // copy adds no terminating zero. The arrays have just been cleared, so stopping one byte short
    // leaves a zero at the end, and longer names are cut to 511 characters.
    description.driver.copy(identifier->Driver, sizeof identifier->Driver - 1);
    description.renderer.copy(identifier->Description, sizeof identifier->Description - 1);
    const auto& [major, minor, patch, build] = description.version;
    identifier->DriverVersion.HighPart = static_cast<LONG>(DWORD(major) << 16 | minor);
    identifier->DriverVersion.LowPart = DWORD(patch) << 16 | build;
    return D3D_OK;
}

HRESULT IDirect3D9::GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) const {
    if (adapter != D3DADAPTER_DEFAULT || !caps) return refuse("there is no such adapter");
    if (type != D3DDEVTYPE_HAL) return D3DERR_NOTAVAILABLE;
    *caps = direct3d::describeDevice(*m_context);
    return D3D_OK;
}

HRESULT IDirect3D9::CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                                      D3DRESOURCETYPE resource, D3DFORMAT format) const {
    if (adapter != D3DADAPTER_DEFAULT) return refuse("there is no such adapter");
    const direct3d::PixelFormat* found = direct3d::findFormat(format);
    if (type != D3DDEVTYPE_HAL || adapterFormat != D3DFMT_X8R8G8B8 || !found || !found->internalFormat) {
        return D3DERR_NOTAVAILABLE;
    }
    const bool isDepth = found->kind == direct3d::PixelFormat::Kind::Depth;
    const bool isCompressed = found->kind == direct3d::PixelFormat::Kind::Blocks;
    // Depth formats and D3DUSAGE_DEPTHSTENCIL must come together: D3DFMT_D24S8 with usage 0 fails,
    // and so does D3DFMT_A8R8G8B8 with that usage. A compressed format can be sampled where the
    // context supports it, but not rendered to.
    const bool fits = isDepth == bool(usage & D3DUSAGE_DEPTHSTENCIL) &&
                      !(isDepth && resource == D3DRTYPE_CUBETEXTURE) && resource != D3DRTYPE_VOLUMETEXTURE &&
                      !(isCompressed && (usage & D3DUSAGE_RENDERTARGET || !m_context->compressedTextures()));
    return fits ? D3D_OK : D3DERR_NOTAVAILABLE;
}

// Hands over the core only after start has succeeded. On a failure there the half-made core is
// destroyed on return, and *core stays as it was.
HRESULT IDirect3D9::createCore(UINT adapter, D3DDEVTYPE type, HWND focusWindow,
                               const D3DPRESENT_PARAMETERS* parameters,
                               std::unique_ptr<direct3d::Core>* core) const {
    if (adapter != D3DADAPTER_DEFAULT || !parameters) return refuse("there is no such adapter");
    if (type != D3DDEVTYPE_HAL) return D3DERR_NOTAVAILABLE;
    std::shared_ptr<direct3d::Context> context = direct3d::Context::create();
    if (!context) return direct3d::fail(D3DERR_NOTAVAILABLE, "OpenGL 3.3 is not available");
    auto created = std::make_unique<direct3d::Core>(std::move(context));
    D3DPRESENT_PARAMETERS wanted = *parameters;
    if (!wanted.hDeviceWindow) wanted.hDeviceWindow = focusWindow;
    if (HRESULT result = created->start(wanted); FAILED(result)) return result;
    *core = std::move(created);
    return D3D_OK;
}

// A failed call leaves *device untouched, so the caller must look at the result before using it.
HRESULT IDirect3D9::CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD,
                                 const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device) {
    if (!device) return refuse("CreateDevice without a place for the device");
    std::unique_ptr<direct3d::Core> core;
    HRESULT result = createCore(adapter, type, focusWindow, parameters, &core);
    if (SUCCEEDED(result)) *device = new IDirect3DDevice9(std::move(core));
    return result;
}
