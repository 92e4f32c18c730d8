#pragma once

#include "bedrock/Exception.h"
#include "outside/maths/Matrix3.h"
#include "platform/direct3d/Device.h"

#include <array>
#include <vector>

namespace gridbake {

// What is right, up and ahead for who looks through a face of a cube; 0 to 5.
const M_Matrix3& cubeFaceBasis(int face);

class InnerProductException_InitializationError : public R_Exception {
public:
    explicit InnerProductException_InitializationError(const char* what) { setError("%s", what); }
};

// Weighs pictures of all that surrounds a place, and adds them up: on the device, of which only small blocks
// of sums are read back. For each cell:
//
//     product.beginCell(cell);
//     for (int face = 0; face < 6; ++face) {
//         product.beginFace(face);
//         ... // draw what is seen
//     }
//     product.reduce(InnerProduct::Intensity);
//     product.reduce(InnerProduct::Colour);
//
// The six pictures lie beside each other, and cells below each other in the result: that leaves the device
// few and large steps, and one read-back serves all cells.
class InnerProduct {
public:
    enum Pass { Intensity, Colour };
    using Sum = std::array<float, 4>;

    InnerProduct(int size, int cellCount); // of a picture, a power of two; and how many cells there can be

    // Lost with the device.
    void createTargets();
    void releaseTargets();

    void beginCell(int cell);
    void beginFace(int face);
    void reduce(Pass pass);

    // Reads the sums of the first cells.
    void fetchResults(int cellCount);
    // The light from all directions: of `Intensity` along x, y and z, and over all of them; of `Colour` its
    // red, green and blue.
    const Sum& result(int cell, Pass pass) const { return m_sums[std::size_t(cell)][pass]; }

private:
    using Texture = direct3d::Pointer<IDirect3DTexture9>;
    using Surface = direct3d::Pointer<IDirect3DSurface9>;

    static constexpr int BlockSize = 4; // what a picture comes down to

    void createQuad();
    void createMask();
    void setViewport(int x, int y, int width, int height) const;
    void drawQuad(const Texture& source, int sourceSize, IDirect3DPixelShader9* program) const;

    IDirect3DDevice9& m_device;
    const int m_size, m_cellCount;
    int m_cell = 0;
    Texture m_mask;
    direct3d::Pointer<IDirect3DVertexDeclaration9> m_declaration;
    direct3d::Pointer<IDirect3DVertexBuffer9> m_quad;
    direct3d::Pointer<IDirect3DVertexShader9> m_place;
    direct3d::Pointer<IDirect3DPixelShader9> m_applyMask[2], m_resize;

    Texture m_picture, m_halves[2]; // which the picture is halved into, by turns
    Surface m_pictureSurface, m_halfSurfaces[2], m_depth, m_results;
    std::vector<std::array<Sum, 2>> m_sums;
};

} // namespace gridbake
