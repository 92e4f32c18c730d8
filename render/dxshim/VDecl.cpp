/*
 * Translates a vertex format into a Direct3D declaration. The elements are added in the order in
 * which the format lays them out, so their offsets rise. The format must be validated first, as
 * the offsets are taken over unchanged.
 */
#include "render/dxshim/VDecl.h"

#include "bedrock/Memory.h"
#include "render/dxshim/Device.h"
#include "render/dxshim/VFormat.h"

#include <vector>

D::VDecl::VDecl(const VFormat& format) {
    std::vector<D3DVERTEXELEMENT9, R_Allocator<D3DVERTEXELEMENT9>> elements;
    const auto add = [&](int offset, D3DDECLTYPE type, D3DDECLUSAGE usage, int index) {
        // Everything comes from stream 0. The index tells elements of the same usage apart, such
        // as two colours.
        elements.push_back({0, WORD(offset), type, D3DDECLMETHOD_DEFAULT, usage, BYTE(index)});
    };
    for (int i = 0; i < format.getPositionCount(); ++i)
        add(format.getPositionOffset(i), D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, i);
    for (int i = 0; i < format.getTangentCount(); ++i)
        add(format.getTangentOffset(i), D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT, i);
    for (int i = 0; i < format.getBinormalCount(); ++i)
        add(format.getBinormalOffset(i), D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL, i);
    for (int i = 0; i < format.getNormalCount(); ++i)
        add(format.getNormalOffset(i), D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL, i);
    for (int i = 0; i < format.getColorCount(); ++i)
        add(format.getColorOffset(i), D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, i);
    for (int i = 0; i < format.getUVCount(); ++i) {
        const int floats = format.getUVSize(i);
        // The float types are consecutive, so three floats give D3DDECLTYPE_FLOAT1 + 2, which is
        // FLOAT3. Sets of other sizes are left out.
        if (floats >= 1 && floats <= 4)
            add(format.getUVOffset(i), D3DDECLTYPE(D3DDECLTYPE_FLOAT1 + floats - 1), D3DDECLUSAGE_TEXCOORD,
                i);
    }
    // The device gets no count and reads up to this mark.
    elements.push_back(D3DDECL_END);
    check(Device::getInstance()->getD3DDevice()->CreateVertexDeclaration(elements.data(), m_decl.receive()),
          "CreateVertexDeclaration failed");
}
