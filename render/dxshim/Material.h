/*
 * Holds the drawing settings of a surface as plain values with usable defaults. The setters only
 * record; nothing reaches the device until use() is called, so changes after that wait for the
 * next use(). Textures are kept as bare pointers and must outlive the material's use of them.
 */
#pragma once

#include "platform/direct3d/States.h"

#include <array>

namespace D {

class Texture;

// How a surface is drawn: the states and textures that use() brings to the device together.
class Material {
public:
    // The values index the table of blend factors in use(), so a new mode needs a row there.
    enum Blend { Opaque = 0, Additive = 1, Multiplicative = 2, Transparent = 3 };

    void setBlendMode(Blend blend) { m_blend = blend; }
    void setCullMode(D3DCULL cull) { m_cull = cull; }
    void setZFunc(D3DCMPFUNC function) { m_zFunc = function; }
    void setZWrite(bool write) { m_zWrite = write; }
    void setAlphaTest(bool test) { m_alphaTest = test; }
    // Takes effect only while the alpha test is on.
    void setAlphaRef(int reference) { m_alphaRef = reference; } // 0 to 255
    Blend getBlendMode() const { return m_blend; }
    D3DCULL getCullMode() const { return m_cull; }
    D3DCMPFUNC getZFunc() const { return m_zFunc; }
    bool getZWrite() const { return m_zWrite; }
    bool getAlphaTest() const { return m_alphaTest; }
    int getAlphaRef() const { return m_alphaRef; }

    // Textures are not owned. The first stage without one ends the list.
    void setTexture(int stage, Texture* texture) { at(stage).texture = texture; }
    void setMinFilter(int stage, D3DTEXTUREFILTERTYPE filter) { at(stage).minFilter = filter; }
    void setMagFilter(int stage, D3DTEXTUREFILTERTYPE filter) { at(stage).magFilter = filter; }
    void setMipFilter(int stage, D3DTEXTUREFILTERTYPE filter) { at(stage).mipFilter = filter; }
    void setAddressMode(int stage, D3DTEXTUREADDRESS mode) { at(stage).addressMode = mode; }
    Texture* getTexture(int stage) const { return at(stage).texture; }
    D3DTEXTUREFILTERTYPE getMinFilter(int stage) const { return at(stage).minFilter; }
    D3DTEXTUREFILTERTYPE getMagFilter(int stage) const { return at(stage).magFilter; }
    D3DTEXTUREFILTERTYPE getMipFilter(int stage) const { return at(stage).mipFilter; }
    D3DTEXTUREADDRESS getAddressMode(int stage) const { return at(stage).addressMode; }

    // Needs a current Device, since it goes through Device::getInstance().
    void use() const;

private:
    struct Stage {
        Texture* texture = nullptr;
        D3DTEXTUREFILTERTYPE minFilter = D3DTEXF_LINEAR, magFilter = D3DTEXF_LINEAR,
                             mipFilter = D3DTEXF_POINT;
        // One mode serves both directions, U and V.
        D3DTEXTUREADDRESS addressMode = D3DTADDRESS_WRAP;
    };

    // The stage must be from 0 to 7, the bounds of m_stages.
    Stage& at(int stage) { return m_stages[std::size_t(stage)]; }
    const Stage& at(int stage) const { return m_stages[std::size_t(stage)]; }

    Blend m_blend = Opaque;
    // Culls triangles that appear counterclockwise, so clockwise ones are the front.
    D3DCULL m_cull = D3DCULL_CCW;
    // Equal depth passes, so a second pass over the same geometry is drawn.
    D3DCMPFUNC m_zFunc = D3DCMP_LESSEQUAL;
    bool m_zWrite = true, m_alphaTest = false;
    // About half of the full alpha of 255.
    int m_alphaRef = 128;
    std::array<Stage, 8> m_stages;
};

} // namespace D
