/*
 * Gives typed access to the vertices in a locked buffer. The setters find an element through the
 * address getters, which combine the vertex number with offsets from the format. Lock first,
 * write, then unlock: the addresses are based on the locked memory and mean nothing afterwards.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector4.h"
#include "render/dxshim/Buffer.h"
#include "render/dxshim/VDecl.h"
#include "render/dxshim/VFormat.h"

namespace D {

// Vertices of one format. Writers count vertices from the first one that is locked.
class VBuffer : public Buffer {
public:
    // The highest vertex number is then 65534, which fits a 16-bit index.
    static constexpr int maxVertexCount = 65535;

    // The format must have been validated: before that its size is 0 and its offsets are not laid
    // out.
    VBuffer(int vertexCount, int flags, const VFormat& format);

    // Would hide the base class's lock for part of the buffer, were it not for the using
    // declaration.
    int lock(); // all of them; returns 0
    using Buffer::lock;

    const VFormat& getFormat() const { return m_format; }
    IDirect3DVertexBuffer9* getD3DBuffer() const { return static_cast<IDirect3DVertexBuffer9*>(buffer()); }
    IDirect3DVertexDeclaration9* getD3DDecl() const { return m_decl.getD3DDecl(); }

    void setPosition(int vertex, int i, const M_Vector3& v) { write(getPositionAddress(vertex, i), v); }
    void setNormal(int vertex, int i, const M_Vector3& v) { write(getNormalAddress(vertex, i), v); }
    void setBinormal(int vertex, int i, const M_Vector3& v) { write(getBinormalAddress(vertex, i), v); }
    void setTangent(int vertex, int i, const M_Vector3& v) { write(getTangentAddress(vertex, i), v); }
    void setColor(int vertex, int i, const G_Color& colour) { *getColorAddress(vertex, i) = colour; }
    // A set of another size takes what fits and gets 0, 0, 1 for what is missing.
    void setUV(int vertex, int set, float u) { setUV(vertex, set, M_Vector4(u, 0, 0, 1)); }
    void setUV(int vertex, int set, const M_Vector2& uv) { setUV(vertex, set, M_Vector4(uv.x, uv.y, 0, 1)); }
    void setUV(int vertex, int set, const M_Vector3& uv) { setUV(vertex, set, M_Vector4(uv, 1)); }
    // The size checks protect what follows in the vertex. In a set of two floats, to[2] would
    // already be the next set's first number or the next vertex. The first float is written
    // unchecked, so a set needs at least one.
    void setUV(int vertex, int set, const M_Vector4& uv) {
        float* to = getUVAddress(vertex, set);
        const int size = m_format.getUVSize(set);
        to[0] = uv.x;
        if (size > 1) to[1] = uv.y;
        if (size > 2) to[2] = uv.z;
        if (size > 3) to[3] = uv.w;
    }

    // Neither this nor the other address getters check the vertex or element number against the
    // format or the locked range.
    float* getPositionAddress(int vertex, int i) const {
        return at<float>(vertex, m_format.getPositionOffset(i));
    }
    float* getNormalAddress(int vertex, int i) const {
        return at<float>(vertex, m_format.getNormalOffset(i));
    }
    float* getBinormalAddress(int vertex, int i) const {
        return at<float>(vertex, m_format.getBinormalOffset(i));
    }
    float* getTangentAddress(int vertex, int i) const {
        return at<float>(vertex, m_format.getTangentOffset(i));
    }
    G_Color* getColorAddress(int vertex, int i) const {
        return at<G_Color>(vertex, m_format.getColorOffset(i));
    }
    float* getUVAddress(int vertex, int set) const { return at<float>(vertex, m_format.getUVOffset(set)); }

private:
    static constexpr Kind kind{"Could not lock vertex buffer", Stats::VBLock, Stats::VBCount, Stats::VBBytes};

    // With 16 bytes per vertex, a position and a colour, the colour of vertex 2 is at 2 * 16 + 12
    // = 44 bytes from the locked start.
    template <class T> T* at(int vertex, int offset) const {
        return reinterpret_cast<T*>(locked() + std::size_t(vertex) * std::size_t(m_format.getSize()) +
                                    offset);
    }
    static void write(float* to, const M_Vector3& v) {
        to[0] = v.x;
        to[1] = v.y;
        to[2] = v.z;
    }

    // A copy, so that later changes to the caller's format can't make the offsets disagree with
    // the buffer and its declaration.
    VFormat m_format;
    VDecl m_decl;
};

} // namespace D
