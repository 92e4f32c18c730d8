/*
 * Gives tests a fresh Direct3D 9 device with a 64 by 48 picture and a depth buffer, and helpers
 * that lead from vertices or texels to colours. fill goes through draw, which uploads the vertices
 * and draws them with whatever shaders, textures and states the test has set. pixel goes through
 * picture, which copies the render target into memory. Nothing is cleared unless a test calls
 * clear, so drawings build up on the same target.
 */
#pragma once

#include "platform/direct3d/Direct3D9.h"
#include "platform/direct3d/Utilities.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <initializer_list>
#include <vector>

// A device with a small picture, and the shortest way from vertices to its pixels.
class Stage : public testing::Test {
protected:
    static constexpr int width = 64, height = 48;

    struct Vertex {
        float x, y, z;
        D3DCOLOR colour = 0xFFFFFFFF;
        float u = 0, v = 0;
    };
    // Describes Vertex to the device field by field: position, colour, one pair of texture
    // coordinates. A change to one needs the same change to the other.
    static constexpr DWORD vertexFormat = D3DFVF_XYZ | D3DFVF_DIFFUSE | 1 << D3DFVF_TEXCOUNT_SHIFT;

    Stage() {
        adapter = direct3d::Pointer<IDirect3D9>::adopt(Direct3DCreate9(D3D_SDK_VERSION));
        parameters.BackBufferWidth = width;
        parameters.BackBufferHeight = height;
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.Windowed = TRUE;
        parameters.EnableAutoDepthStencil = TRUE;
        parameters.AutoDepthStencilFormat = D3DFMT_D24X8;
        check(adapter->CreateDevice(0, D3DDEVTYPE_HAL, nullptr, D3DCREATE_HARDWARE_VERTEXPROCESSING,
                                    &parameters, device.receive()));
        device->SetRenderState(D3DRS_LIGHTING, FALSE);
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    }

    // A failure ends only this function; the caller goes on.
    static void check(HRESULT result) { ASSERT_EQ(result, D3D_OK) << DXGetErrorDescription9(result); }

    template <class T>
    void draw(D3DPRIMITIVETYPE type, UINT primitives, const std::vector<T>& vertices, DWORD fvf) {
        // T is copied byte for byte into the buffer, so its layout has to be the one that fvf
        // describes. The count of primitives is separate from that of vertices: a strip of four
        // makes two triangles.
        const auto size = static_cast<UINT>(vertices.size() * sizeof(T));
        direct3d::Pointer<IDirect3DVertexBuffer9> buffer;
        check(device->CreateVertexBuffer(size, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, buffer.receive()));
        void* data = nullptr;
        check(buffer->Lock(0, 0, &data, 0));
        std::copy(vertices.begin(), vertices.end(), static_cast<T*>(data));
        check(buffer->Unlock());
        check(device->SetFVF(fvf));
        // The device keeps a reference to the buffer that is set, so the local pointer may go when
        // draw returns.
        check(device->SetStreamSource(0, buffer.get(), 0, sizeof(T)));
        check(device->DrawPrimitive(type, 0, primitives));
    }

    // Covers the whole picture; the texture lies on it once.
    void fill(D3DCOLOR colour = 0xFFFFFFFF, float z = 0.5f) {
        // With the fixed pipeline a texture is multiplied by the colour, so the default white
        // leaves its texels as they are.
        draw<Vertex>(D3DPT_TRIANGLESTRIP, 2,
                     {{-1, 1, z, colour, 0, 0},
                      {1, 1, z, colour, 1, 0},
                      {-1, -1, z, colour, 0, 1},
                      {1, -1, z, colour, 1, 1}},
                     vertexFormat);
    }

    void clear(D3DCOLOR colour = 0) {
        // Depth goes back to 1, the farthest, so that a later draw at any depth in range passes.
        check(device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, colour, 1, 0));
    }

    direct3d::Pointer<IDirect3DTexture9> texture(UINT textureWidth, UINT textureHeight,
                                                 const std::vector<DWORD>& pixels,
                                                 D3DFORMAT format = D3DFMT_A8R8G8B8) {
        direct3d::Pointer<IDirect3DTexture9> result;
        check(device->CreateTexture(textureWidth, textureHeight, 1, 0, format, D3DPOOL_MANAGED,
                                    result.receive()));
        direct3d::Pointer<IDirect3DSurface9> surface;
        check(result->GetSurfaceLevel(0, surface.receive()));
        const RECT whole{0, 0, static_cast<LONG>(textureWidth), static_cast<LONG>(textureHeight)};
        // The pixels are A8R8G8B8 in rows without gaps, at least width times height of them,
        // whatever the format of the texture; this call converts them.
        check(D3DXLoadSurfaceFromMemory(surface.get(), nullptr, pixels.data(), D3DFMT_A8R8G8B8,
                                        textureWidth * 4, &whole, D3DX_FILTER_NONE));
        return result;
    }

    // 0xRRGGBB; of the render target.
    std::vector<DWORD> picture() {
        direct3d::Pointer<IDirect3DSurface9> target;
        check(device->GetRenderTarget(0, target.receive()));
        D3DSURFACE_DESC description;
        check(target->GetDesc(&description));
        std::vector<DWORD> pixels(std::size_t(description.Width) * description.Height);
        D3DLOCKED_RECT locked;
        check(target->LockRect(&locked, nullptr, D3DLOCK_READONLY));
        const auto* from = static_cast<const DWORD*>(locked.pBits);
        // Runs through the rows without using Pitch, which relies on rows that follow each other
        // directly: 64 pixels of 4 bytes, 256 bytes a row.
        for (DWORD& pixel : pixels) pixel = *from++ & 0xFFFFFF;
        check(target->UnlockRect());
        return pixels;
    }
    // Copies the whole picture for one colour. The row length is the fixture's width, so it fits a
    // target 64 wide: (3, 47) is entry 47 * 64 + 3 = 3011.
    DWORD pixel(int x, int y) { return picture()[static_cast<std::size_t>(y) * width + x]; }

    // Whether two colours are the same but for rounding.
    static testing::AssertionResult isNear(DWORD found, DWORD expected, int tolerance = 2) {
        // Blue, green and red in turn; alpha is not compared. The parts are held as int, because a
        // difference of DWORDs would wrap below 0. A difference equal to the tolerance still
        // passes.
        for (int shift : {0, 8, 16}) {
            const int a = found >> shift & 0xFF, b = expected >> shift & 0xFF;
            if (std::abs(a - b) > tolerance) {
                return testing::AssertionFailure()
                       << std::hex << "found " << found << ", expected " << expected;
            }
        }
        return testing::AssertionSuccess();
    }

    // Destroyed after the device, since members go in reverse order.
    direct3d::Pointer<IDirect3D9> adapter;
    D3DPRESENT_PARAMETERS parameters{};
    direct3d::Pointer<IDirect3DDevice9> device;
};
