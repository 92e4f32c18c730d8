/*
 * Unpacks a vertex format held in one number into the element list that a declaration keeps. The
 * parts are added in a fixed order, and each starts where the one before it ended, so the order of
 * the calls decides every offset.
 */
#include "platform/direct3d/Declaration.h"

#include "platform/direct3d/Core.h"

namespace direct3d {

std::vector<D3DVERTEXELEMENT9> elementsOf(DWORD fvf) {
    constexpr WORD sizes[] = {4, 8, 12, 16, 4, 4};
    std::vector<D3DVERTEXELEMENT9> elements;
    WORD offset = 0;
    auto add = [&](BYTE type, BYTE usage, BYTE index = 0) {
        elements.push_back({0, offset, type, D3DDECLMETHOD_DEFAULT, usage, index});
        offset = static_cast<WORD>(offset + sizes[type]);
    };
    const DWORD position = fvf & D3DFVF_POSITION_MASK;
    if (position == D3DFVF_XYZRHW) {
        add(D3DDECLTYPE_FLOAT4, D3DDECLUSAGE_POSITIONT);
    } else if (position >= D3DFVF_XYZ && position <= D3DFVF_XYZB4) {
        add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
        const bool hasIndices = fvf & D3DFVF_LASTBETA_UBYTE4;
        // D3DFVF_XYZB3 gives (0xA - 0x6) / 2 + 1 = 3 values. With D3DFVF_LASTBETA_UBYTE4 the last
        // one holds four index bytes, which leaves 2 weights, stored as FLOAT2.
        const DWORD values = position < D3DFVF_XYZB1 ? 0 : (position - D3DFVF_XYZB1) / 2 + 1;
        const DWORD weights = values - (values && hasIndices);
        if (weights) add(static_cast<BYTE>(D3DDECLTYPE_FLOAT1 + weights - 1), D3DDECLUSAGE_BLENDWEIGHT);
        if (values && hasIndices) add(D3DDECLTYPE_UBYTE4, D3DDECLUSAGE_BLENDINDICES);
    }
    if (fvf & D3DFVF_NORMAL) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (fvf & D3DFVF_DIFFUSE) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 0);
    if (fvf & D3DFVF_SPECULAR) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 1);
    const DWORD sets = std::min(fvf >> D3DFVF_TEXCOUNT_SHIFT & 0xF, 8u);
    for (DWORD set = 0; set < sets; ++set) {
        constexpr BYTE types[] = {D3DDECLTYPE_FLOAT2, D3DDECLTYPE_FLOAT3, D3DDECLTYPE_FLOAT4,
                                  D3DDECLTYPE_FLOAT1};
        // Two bits for each set, from bit 16 on; 0 stands for two floats and 3 for one, as the
        // D3DFVF_TEXCOORDSIZE functions write them.
        add(types[fvf >> (16 + 2 * set) & 3], D3DDECLUSAGE_TEXCOORD, static_cast<BYTE>(set));
    }
    return elements;
}

} // namespace direct3d
