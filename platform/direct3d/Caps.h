/*
 * Describes what a Direct3D 9 device can do: one structure of limits and bit masks, and the
 * constants for its fields. The constants are grouped by the field they belong to and mean
 * something only there: 0x20 is a culling mode in one, a texture restriction in another and a
 * lighting ability in a third. Flags of one field are joined with | and tested with &.
 */
#pragma once

#include "platform/direct3d/Types.h"

enum D3DDEVTYPE : DWORD { D3DDEVTYPE_HAL = 1, D3DDEVTYPE_REF = 2, D3DDEVTYPE_SW = 3 };

// Caps2
inline constexpr DWORD D3DCAPS2_FULLSCREENGAMMA = 0x20000;
// DevCaps
inline constexpr DWORD D3DDEVCAPS_TLVERTEXSYSTEMMEMORY = 0x40;
inline constexpr DWORD D3DDEVCAPS_TLVERTEXVIDEOMEMORY = 0x80;
inline constexpr DWORD D3DDEVCAPS_TEXTURESYSTEMMEMORY = 0x100;
inline constexpr DWORD D3DDEVCAPS_TEXTUREVIDEOMEMORY = 0x200;
inline constexpr DWORD D3DDEVCAPS_DRAWPRIMTLVERTEX = 0x400;
inline constexpr DWORD D3DDEVCAPS_TEXTURENONLOCALVIDMEM = 0x1000;
inline constexpr DWORD D3DDEVCAPS_SEPARATETEXTUREMEMORIES = 0x4000;
inline constexpr DWORD D3DDEVCAPS_HWTRANSFORMANDLIGHT = 0x10000;
inline constexpr DWORD D3DDEVCAPS_HWRASTERIZATION = 0x80000; // a graphics card draws, not the processor
inline constexpr DWORD D3DDEVCAPS_PUREDEVICE = 0x100000;
inline constexpr DWORD D3DDEVCAPS_NPATCHES = 0x1000000;
// PrimitiveMiscCaps
inline constexpr DWORD D3DPMISCCAPS_CULLNONE = 0x10;
inline constexpr DWORD D3DPMISCCAPS_CULLCW = 0x20;
inline constexpr DWORD D3DPMISCCAPS_CULLCCW = 0x40;
inline constexpr DWORD D3DPMISCCAPS_TSSARGTEMP = 0x400;
// RasterCaps
inline constexpr DWORD D3DPRASTERCAPS_FOGVERTEX = 0x80;
// Table fog is worked out for each pixel, the vertex fog above for each vertex and then
// interpolated.
inline constexpr DWORD D3DPRASTERCAPS_FOGTABLE = 0x100;
inline constexpr DWORD D3DPRASTERCAPS_MIPMAPLODBIAS = 0x2000;
inline constexpr DWORD D3DPRASTERCAPS_FOGRANGE = 0x10000;
inline constexpr DWORD D3DPRASTERCAPS_ANISOTROPY = 0x20000;
inline constexpr DWORD D3DPRASTERCAPS_WBUFFER = 0x40000;
inline constexpr DWORD D3DPRASTERCAPS_WFOG = 0x100000;
inline constexpr DWORD D3DPRASTERCAPS_ZFOG = 0x200000;
// ZCmpCaps, AlphaCmpCaps: bit n - 1 stands for comparison n.
inline constexpr DWORD D3DPCMPCAPS_LESS = 0x2;
// Less-or-equal is comparison 4, hence 1 << 3 = 0x8.
inline constexpr DWORD D3DPCMPCAPS_LESSEQUAL = 0x8;
// SrcBlendCaps, DestBlendCaps: bit n - 1 stands for blend factor n.
// TextureCaps
inline constexpr DWORD D3DPTEXTURECAPS_POW2 = 0x2;
inline constexpr DWORD D3DPTEXTURECAPS_ALPHA = 0x4;
// Like POW2 above, this bit states a restriction: setting it tells the program that textures must
// be square, not that the device can do more.
inline constexpr DWORD D3DPTEXTURECAPS_SQUAREONLY = 0x20;
inline constexpr DWORD D3DPTEXTURECAPS_PROJECTED = 0x400;
inline constexpr DWORD D3DPTEXTURECAPS_CUBEMAP = 0x800;
inline constexpr DWORD D3DPTEXTURECAPS_VOLUMEMAP = 0x2000;
inline constexpr DWORD D3DPTEXTURECAPS_MIPMAP = 0x4000;
inline constexpr DWORD D3DPTEXTURECAPS_MIPCUBEMAP = 0x10000;
// TextureAddressCaps
inline constexpr DWORD D3DPTADDRESSCAPS_WRAP = 0x1;
inline constexpr DWORD D3DPTADDRESSCAPS_MIRROR = 0x2;
inline constexpr DWORD D3DPTADDRESSCAPS_CLAMP = 0x4;
inline constexpr DWORD D3DPTADDRESSCAPS_BORDER = 0x8;
// TextureOpCaps: bit n - 1 stands for operation n.
inline constexpr DWORD D3DTEXOPCAPS_DISABLE = 0x1;
inline constexpr DWORD D3DTEXOPCAPS_SELECTARG1 = 0x2;
inline constexpr DWORD D3DTEXOPCAPS_SELECTARG2 = 0x4;
inline constexpr DWORD D3DTEXOPCAPS_MODULATE = 0x8;
// Addition is operation 7, hence 1 << 6 = 0x40.
inline constexpr DWORD D3DTEXOPCAPS_ADD = 0x40;
inline constexpr DWORD D3DTEXOPCAPS_BLENDTEXTUREALPHA = 0x1000;
inline constexpr DWORD D3DTEXOPCAPS_BUMPENVMAP = 0x200000;
inline constexpr DWORD D3DTEXOPCAPS_BUMPENVMAPLUMINANCE = 0x400000;
// Linear interpolation is operation 26, hence 1 << 25 = 0x2000000.
inline constexpr DWORD D3DTEXOPCAPS_LERP = 0x2000000;
// FVFCaps: how many texture coordinate sets vertices may have.
inline constexpr DWORD D3DFVFCAPS_TEXCOORDCOUNTMASK = 0xFFFF;
// VertexProcessingCaps
inline constexpr DWORD D3DVTXPCAPS_TEXGEN = 0x1;
inline constexpr DWORD D3DVTXPCAPS_MATERIALSOURCE7 = 0x2;
inline constexpr DWORD D3DVTXPCAPS_DIRECTIONALLIGHTS = 0x8;
inline constexpr DWORD D3DVTXPCAPS_POSITIONALLIGHTS = 0x10;
inline constexpr DWORD D3DVTXPCAPS_LOCALVIEWER = 0x20;
// PresentationIntervals and D3DPRESENT_PARAMETERS
inline constexpr DWORD D3DPRESENT_INTERVAL_DEFAULT = 0;
inline constexpr DWORD D3DPRESENT_INTERVAL_ONE = 1;
// This is the top bit of a DWORD, so it can be joined with other intervals. DEFAULT is 0 and can't
// be found with &, only by comparing.
inline constexpr DWORD D3DPRESENT_INTERVAL_IMMEDIATE = 0x80000000;

// The major number goes into bits 8 to 15 and the minor into bits 0 to 7, so version 1.1 gives
// 0xFFFE0101. A later version is also the larger number, which lets programs compare with >=. A
// minor above 255 would spill into the major.
constexpr DWORD D3DVS_VERSION(DWORD major, DWORD minor) { return 0xFFFE0000 | major << 8 | minor; }
// Same layout with another upper half, so 1.4 gives 0xFFFF0104. A pixel shader version is thus
// larger than any vertex shader version with numbers below 256, and the two kinds must not be
// compared with each other.
constexpr DWORD D3DPS_VERSION(DWORD major, DWORD minor) { return 0xFFFF0000 | major << 8 | minor; }

// Plain data without default values: a local variable declared without an initializer holds
// garbage, while = {} sets all to zero, which reads as no ability in the flag fields. Initializers
// that go by position depend on the order of the members.
struct D3DCAPS9 {
    D3DDEVTYPE DeviceType;
    UINT AdapterOrdinal;
    DWORD Caps2;
    DWORD PresentationIntervals;
    DWORD DevCaps;
    DWORD PrimitiveMiscCaps;
    DWORD RasterCaps;
    DWORD ZCmpCaps, AlphaCmpCaps;
    DWORD SrcBlendCaps, DestBlendCaps;
    DWORD TextureCaps;
    DWORD TextureAddressCaps;
    DWORD MaxTextureWidth, MaxTextureHeight;
    DWORD MaxTextureAspectRatio;
    DWORD MaxAnisotropy;
    float GuardBandLeft, GuardBandTop, GuardBandRight, GuardBandBottom;
    // The count of texture coordinate sets sits in the low 16 bits, so mask it before use.
    DWORD FVFCaps;
    DWORD TextureOpCaps;
    DWORD MaxTextureBlendStages, MaxSimultaneousTextures;
    DWORD VertexProcessingCaps;
    DWORD MaxActiveLights;
    DWORD MaxUserClipPlanes;
    DWORD MaxVertexBlendMatrices, MaxVertexBlendMatrixIndex;
    DWORD MaxPrimitiveCount, MaxVertexIndex;
    DWORD MaxStreams;
    // The version fields hold values in the form that D3DVS_VERSION and D3DPS_VERSION build.
    DWORD VertexShaderVersion, MaxVertexShaderConst;
    DWORD PixelShaderVersion;
};
