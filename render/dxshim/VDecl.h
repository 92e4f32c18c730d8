#pragma once

#include "platform/direct3d/Declaration.h"

namespace D {

class VFormat;

// A vertex format as the device wants to know it. Copies share it.
class VDecl {
public:
    explicit VDecl(const VFormat& format);

    IDirect3DVertexDeclaration9* getD3DDecl() const { return m_decl.get(); }

private:
    direct3d::Pointer<IDirect3DVertexDeclaration9> m_decl;
};

} // namespace D
