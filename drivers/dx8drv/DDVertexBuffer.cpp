/*
 * Makes the device's vertex buffer for a vertex format, and reads or writes single vertices while
 * it is locked. alloc works out the layout first; the accessors then find an attribute at m_data +
 * vertex * size + offset, so in vertices of 32 bytes a normal at offset 12 of vertex 2 lies 76
 * bytes in. They check neither the lock nor whether the format has the attribute, so callers must
 * see to both.
 */
#include "drivers/dx8drv/DDVertexBuffer.h"

#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/geometry/ColorBytes.h"

void P_D3DDDVertexBuffer::alloc(unsigned count, const P_VertexFormat& format) {
    m_layout = P_D3DVertexLayout(format);
    if (format.isUsageReadAccess())
        P_logAtRuntime("P_D3DDVertexBuffer::alloc - vertex buffer with read access. VERY SLOW!\n");
    // Transformed positions are in screen space already, so Direct3D is told not to clip them.
    const DWORD usage = P_getDirect3DUsage(format, format.isDynamic()) |
                        (format.hasPosition() && format.isTransformed() ? D3DUSAGE_DONOTCLIP : 0);
    const D3DPOOL pool = P_getDirect3DPool(format);
    // create may run this call several times while memory is being freed. It has finished with it
    // before alloc returns, so the captured references hold.
    create(count, m_layout.size, format,
           [&](IDirect3DDevice8& device, unsigned bytes, IDirect3DVertexBuffer8** buffer) {
               P_logAtRuntime("vb: count:%d vsize:%d usage:%d fvf:%d pool:%d\n", int(count),
                              int(m_layout.size), int(usage), int(m_layout.fvf), int(pool));
               return device.CreateVertexBuffer(bytes, usage, m_layout.fvf, pool, buffer);
           });
}

void P_D3DDDVertexBuffer::setDiffuseRGBA(unsigned vertex, const G_FColor& color) {
    at<G_Color>(vertex, m_layout.diffuse) = P_toBytes(color);
}
void P_D3DDDVertexBuffer::setSpecularRGBA(unsigned vertex, const G_FColor& color) {
    at<G_Color>(vertex, m_layout.specular) = P_toBytes(color);
}
// Passes the stored bytes to P_withRGB together with the new colour, so this reads the locked
// memory as well as writing it.
void P_D3DDDVertexBuffer::setDiffuseRGB(unsigned vertex, const G_FColor& color) {
    G_Color& bytes = at<G_Color>(vertex, m_layout.diffuse);
    bytes = P_withRGB(bytes, color);
}
void P_D3DDDVertexBuffer::setSpecularRGB(unsigned vertex, const G_FColor& color) {
    G_Color& bytes = at<G_Color>(vertex, m_layout.specular);
    bytes = P_withRGB(bytes, color);
}
void P_D3DDDVertexBuffer::setAlpha(unsigned vertex, float alpha) {
    at<G_Color>(vertex, m_layout.diffuse).a = P_toByte(alpha);
}
// Fog lives in the alpha byte of the specular colour, so a later setSpecularRGBA overwrites it.
void P_D3DDDVertexBuffer::setFog(unsigned vertex, float fog) {
    at<G_Color>(vertex, m_layout.specular).a = P_toByte(fog);
}
G_FColor P_D3DDDVertexBuffer::getDiffuseRGBA(unsigned vertex) const {
    return P_fromBytes(at<G_Color>(vertex, m_layout.diffuse));
}
G_FColor P_D3DDDVertexBuffer::getDiffuseRGB(unsigned vertex) const {
    return P_getRGB(at<G_Color>(vertex, m_layout.diffuse));
}
G_FColor P_D3DDDVertexBuffer::getSpecularRGBA(unsigned vertex) const {
    return P_fromBytes(at<G_Color>(vertex, m_layout.specular));
}
G_FColor P_D3DDDVertexBuffer::getSpecularRGB(unsigned vertex) const {
    return P_getRGB(at<G_Color>(vertex, m_layout.specular));
}

// With 3 bones only influences 0 and 1 are stored, as floats 4 bytes apart; a write to influence 2
// is ignored.
void P_D3DDDVertexBuffer::setWeight(unsigned vertex, int influence, float weight) {
    if (influence < getFormat().getBoneCount() - 1)
        at<float>(vertex, m_layout.weights + 4 * influence) = weight;
}

float P_D3DDDVertexBuffer::getWeight(unsigned vertex, int influence) const {
    const int last = getFormat().getBoneCount() - 1;
    if (influence < last) return at<float>(vertex, m_layout.weights + 4 * influence);
    // With 3 bones and stored weights of 0.5 and 0.3, influence 2 gets 0.2. With one bone or none
    // the loop does not run and the answer is 1.
    float left = 1;
    for (int i = 0; i < last; ++i) left -= at<float>(vertex, m_layout.weights + 4 * i);
    return left;
}
