/*
 * Describes how a vertex lies in memory, in two ways: as a list of elements, or packed into one
 * number that elementsOf turns into such a list. The device makes the declarations and reads their
 * elements when it binds or compares them.
 */
#pragma once

#include "platform/direct3d/Object.h"
#include "platform/direct3d/Types.h"

#include <vector>

enum D3DDECLTYPE : BYTE {
    D3DDECLTYPE_FLOAT1 = 0, // missing components are read as 0, 0, 1
    D3DDECLTYPE_FLOAT2 = 1,
    D3DDECLTYPE_FLOAT3 = 2,
    D3DDECLTYPE_FLOAT4 = 3,
    D3DDECLTYPE_D3DCOLOR = 4,
    D3DDECLTYPE_UBYTE4 = 5,
    D3DDECLTYPE_SHORT2 = 6,
    D3DDECLTYPE_SHORT4 = 7,
    D3DDECLTYPE_UNUSED = 17,
};

enum D3DDECLMETHOD : BYTE { D3DDECLMETHOD_DEFAULT = 0 };

enum D3DDECLUSAGE : BYTE {
    D3DDECLUSAGE_POSITION = 0,
    D3DDECLUSAGE_BLENDWEIGHT = 1,
    D3DDECLUSAGE_BLENDINDICES = 2,
    D3DDECLUSAGE_NORMAL = 3,
    D3DDECLUSAGE_PSIZE = 4,
    D3DDECLUSAGE_TEXCOORD = 5,
    D3DDECLUSAGE_TANGENT = 6,
    D3DDECLUSAGE_BINORMAL = 7,
    D3DDECLUSAGE_POSITIONT = 9, // transformed already: x, y, depth and 1/w of the screen
    D3DDECLUSAGE_COLOR = 10,    // 0 diffuse, 1 specular
};

// Eight bytes without padding; SetVertexDeclaration relies on that when it compares whole lists
// with memcmp.
struct D3DVERTEXELEMENT9 {
    WORD Stream, Offset;
    BYTE Type, Method, Usage, UsageIndex;
};

inline constexpr D3DVERTEXELEMENT9 D3DDECL_END{0xFF, 0, D3DDECLTYPE_UNUSED, 0, 0, 0};

// Vertices described by one number, as generation 8 does it throughout.
inline constexpr DWORD D3DFVF_XYZ = 0x002;
inline constexpr DWORD D3DFVF_XYZRHW = 0x004;
// Each step of 2 from here to D3DFVF_XYZB4 adds one more value behind the position, so these must
// stay consecutive for the arithmetic in elementsOf.
inline constexpr DWORD D3DFVF_XYZB1 = 0x006;
inline constexpr DWORD D3DFVF_XYZB2 = 0x008;
inline constexpr DWORD D3DFVF_XYZB3 = 0x00A;
inline constexpr DWORD D3DFVF_XYZB4 = 0x00C;
inline constexpr DWORD D3DFVF_POSITION_MASK = 0x00E;
inline constexpr DWORD D3DFVF_NORMAL = 0x010;
inline constexpr DWORD D3DFVF_DIFFUSE = 0x040;
inline constexpr DWORD D3DFVF_SPECULAR = 0x080;
inline constexpr DWORD D3DFVF_TEXCOUNT_SHIFT = 8; // the number of texture coordinate sets stands in four bits
inline constexpr DWORD D3DFVF_LASTBETA_UBYTE4 = 0x1000;
// The size of set n stands in bits 16 + 2n and 17 + 2n: three floats in set 1 are 1 << 18. Two
// floats are coded as 0, so a format that names no size has pairs.
constexpr DWORD D3DFVF_TEXCOORDSIZE1(DWORD set) { return 3u << (16 + 2 * set); }
constexpr DWORD D3DFVF_TEXCOORDSIZE2(DWORD) { return 0; }
constexpr DWORD D3DFVF_TEXCOORDSIZE3(DWORD set) { return 1u << (16 + 2 * set); }
constexpr DWORD D3DFVF_TEXCOORDSIZE4(DWORD set) { return 2u << (16 + 2 * set); }

// Its elements do not change once it is made, so one object can serve many buffers.
class IDirect3DVertexDeclaration9 final : public direct3d::Object {
public:
    const std::vector<D3DVERTEXELEMENT9>& elements() const { return m_elements; } // without the end mark

private:
    friend class IDirect3DDevice9;
    explicit IDirect3DVertexDeclaration9(std::vector<D3DVERTEXELEMENT9> elements)
        : m_elements(std::move(elements)) {}

    std::vector<D3DVERTEXELEMENT9> m_elements;
};
