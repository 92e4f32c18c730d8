/*
 * Drives the Direct3D 8 interface and judges it mostly by the pixels it leaves on a 64 by 48 back
 * buffer. googletest builds the fixture anew for each test, so a test starts with its own device,
 * lighting and culling off and a black target. The usual path is to create resources, choose a
 * vertex format or shader, draw with fill and read one colour back with pixel. fill chooses no
 * format itself, so SetVertexShader has to come before it. Nothing is presented; colours are read
 * from the back buffer right after drawing.
 */
#include "platform/direct3d/Direct3D8.h"

#include <gtest/gtest.h>

#include <cstring>

using direct3d::Pointer;

class Generation8 : public testing::Test {
protected:
    static constexpr int width = 64, height = 48;

    struct Vertex {
        float x, y, z;
        float u = 0, v = 0;
    };
    // Position and one pair of texture coordinates, in the order of Vertex, so the two have to
    // change together. It has no colour, and Direct3D then takes white: an untextured fill gives
    // 0xFFFFFF.
    static constexpr DWORD format = D3DFVF_XYZ | 1 << D3DFVF_TEXCOUNT_SHIFT;
    // A strip over the whole target with u = x + 1 and v = 1 - y: u is 0 at the left edge, 1 in
    // the middle and 2 at the right.
    static constexpr Vertex wholePicture[] = {
        {-1, 1, 0.5f, 0, 0}, {1, 1, 0.5f, 2, 0}, {-1, -1, 0.5f, 0, 2}, {1, -1, 0.5f, 2, 2}};

    Generation8() {
        adapter = Pointer<IDirect3D8>::adopt(Direct3DCreate8(D3D_SDK_VERSION_8));
        parameters.BackBufferWidth = width;
        parameters.BackBufferHeight = height;
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.Windowed = TRUE;
        check(adapter->CreateDevice(0, D3DDEVTYPE_HAL, nullptr, D3DCREATE_MIXED_VERTEXPROCESSING, &parameters,
                                    device.receive()));
        prepare();
    }

    // Needed after creation and again after Reset, since both leave Direct3D's defaults, which
    // light the vertices and cull one winding. Only the target is cleared, because parameters asks
    // for no depth buffer.
    void prepare() {
        check(device->SetRenderState(D3DRS_LIGHTING, FALSE));
        check(device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE));
        check(device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0));
    }

    // ASSERT_EQ returns from check alone, so a failure is recorded but the caller goes on with its
    // next statement.
    static void check(HRESULT result) { ASSERT_EQ(result, D3D_OK) << DXGetErrorDescription9(result); }

    void fill() { check(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, wholePicture, sizeof(Vertex))); }

    // Locks a rectangle of one pixel, so pBits points straight at it and the pitch plays no part.
    // The mask drops the top byte, which carries nothing in X8R8G8B8, and leaves 0xRRGGBB.
    DWORD pixel(int x, int y) {
        Pointer<IDirect3DSurface8> back;
        check(device->GetBackBuffer(back.receive()));
        const RECT part{x, y, x + 1, y + 1};
        D3DLOCKED_RECT locked;
        check(back->LockRect(&locked, &part, D3DLOCK_READONLY));
        const DWORD found = *static_cast<const DWORD*>(locked.pBits) & 0xFFFFFF;
        check(back->UnlockRect());
        return found;
    }

    Pointer<ID3DXBuffer> assemble(const char* text) {
        Pointer<ID3DXBuffer> constants, code, errors;
        check(D3DXAssembleShader(text, static_cast<UINT>(std::strlen(text)), 0, constants.receive(),
                                 code.receive(), errors.receive()));
        return code;
    }
    // The result points into the buffer, so the buffer has to outlive its use; the tests keep it
    // in a variable for that.
    static const DWORD* words(const Pointer<ID3DXBuffer>& code) {
        return static_cast<const DWORD*>(code->GetBufferPointer());
    }

    // Members are destroyed from the last to the first, so the device goes before the adapter that
    // made it.
    Pointer<IDirect3D8> adapter;
    D3DPRESENT_PARAMETERS parameters{};
    Pointer<IDirect3DDevice8> device;
};

TEST_F(Generation8, TellsWhatItCanDo) {
    // The version number of Direct3D 9 is refused here; the fixture passes the one of Direct3D 8.
    EXPECT_EQ(Direct3DCreate8(D3D_SDK_VERSION), nullptr);
    ASSERT_EQ(adapter->GetAdapterCount(), 1u);
    D3DADAPTER_IDENTIFIER8 identifier;
    check(adapter->GetAdapterIdentifier(0, D3DENUM_NO_WHQL_LEVEL, &identifier));
    EXPECT_STRNE(identifier.Description, "");
    EXPECT_STRNE(identifier.Driver, "");
    EXPECT_NE(identifier.DriverVersion.HighPart, 0);

    D3DDISPLAYMODE desktop, mode;
    check(adapter->GetAdapterDisplayMode(0, &desktop));
    check(adapter->CheckDeviceType(0, D3DDEVTYPE_HAL, desktop.Format, desktop.Format, TRUE));
    bool hasSmallest = false;
    for (UINT i = 0; i < adapter->GetAdapterModeCount(0); ++i) {
        check(adapter->EnumAdapterModes(0, i, &mode));
        hasSmallest |= mode.Width == 640 && mode.Height == 480 && mode.Format == desktop.Format;
    }
    EXPECT_TRUE(hasSmallest);
    // Modes count from 0, so the count itself is the first index past the end. Likewise adapter 1
    // below does not exist, as there is just one.
    EXPECT_TRUE(FAILED(adapter->EnumAdapterModes(0, adapter->GetAdapterModeCount(0), &mode)));
    EXPECT_TRUE(FAILED(adapter->GetAdapterDisplayMode(1, &mode)));

    const D3DFORMAT format = desktop.Format;
    EXPECT_EQ(adapter->CheckDeviceType(0, D3DDEVTYPE_REF, format, format, TRUE), D3DERR_NOTAVAILABLE);
    EXPECT_EQ(adapter->CheckDeviceType(0, D3DDEVTYPE_HAL, format, D3DFMT_DXT1, TRUE), D3DERR_NOTAVAILABLE);
    auto samples = [&](DWORD count) {
        return adapter->CheckDeviceMultiSampleType(0, D3DDEVTYPE_HAL, format, TRUE,
                                                   static_cast<D3DMULTISAMPLE_TYPE>(count));
    };
    EXPECT_EQ(samples(0), D3D_OK);
    EXPECT_EQ(samples(4), D3DERR_NOTAVAILABLE);
    auto depth = [&](D3DFORMAT depthFormat) {
        return adapter->CheckDepthStencilMatch(0, D3DDEVTYPE_HAL, format, format, depthFormat);
    };
    EXPECT_EQ(depth(D3DFMT_D24S8), D3D_OK);
    EXPECT_EQ(depth(D3DFMT_A8R8G8B8), D3DERR_NOTAVAILABLE);
    EXPECT_EQ(adapter->CheckDeviceFormat(0, D3DDEVTYPE_HAL, format, 0, D3DRTYPE_VOLUMETEXTURE, format),
              D3DERR_NOTAVAILABLE);

    // Room for 15 characters and the closing zero, so the message breaks off after the "l" of its
    // next word.
    char text[16];
    check(D3DXGetErrorString(D3DERR_DEVICELOST, text, sizeof text)); // cut to its place
    EXPECT_STREQ(text, "The device is l");
    EXPECT_TRUE(FAILED(D3DXGetErrorString(12345, text, sizeof text)));
}

TEST_F(Generation8, ReadsTexturesAsTheirStageSays) {
    Pointer<IDirect3DTexture8> texture;
    check(device->CreateTexture(2, 1, 1, 0, D3DFMT_X8R8G8B8, D3DPOOL_MANAGED, texture.receive()));
    D3DLOCKED_RECT locked;
    check(texture->LockRect(0, &locked, nullptr, 0));
    static_cast<DWORD*>(locked.pBits)[0] = 0x000000;
    static_cast<DWORD*>(locked.pBits)[1] = 0x0000FF;
    check(texture->UnlockRect(0));
    check(device->SetTexture(0, texture.get()));
    // The stages work without a pixel shader, and a plain vertex format keeps the fixed pipeline
    // in use.
    check(device->SetVertexShader(format));
    // The texture lies twice on the picture, so its second copy begins in the middle.
    struct {
        D3DTEXTURESTAGESTATETYPE state;
        DWORD value, inSecondCopy;
    } const steps[] = {
        {D3DTSS_ADDRESSU, D3DTADDRESS_WRAP, 0x000000},
        {D3DTSS_ADDRESSU, D3DTADDRESS_CLAMP, 0x0000FF},
        {D3DTSS_BORDERCOLOR, 0xFF00FF00, 0x0000FF},
        {D3DTSS_ADDRESSU, D3DTADDRESS_BORDER, 0x00FF00},
    };
    // The steps build on each other. Setting the border colour must change nothing while CLAMP
    // still holds, and shows only once BORDER is chosen. Pixel 36 of 64 has u = 36 / 32 = 1.125:
    // wrapped that is 0.125, in the black first texel, while clamped it stays at the blue last
    // one.
    for (const auto& [state, value, inSecondCopy] : steps) {
        check(device->SetTextureStageState(0, state, value));
        fill();
        EXPECT_EQ(pixel(width / 2 + 4, 9), inSecondCopy) << state << " = " << value;
    }
    // Here u is 10 / 32, inside the first copy, so the border mode that is still set does not
    // touch it.
    EXPECT_EQ(pixel(width / 8 + 2, 9), 0x000000u);
    // Pixel 16 has u = 0.5, the seam between the two texels, where linear filtering gives about
    // half of 0xFF. The limits leave room for rounding.
    check(device->SetTextureStageState(0, D3DTSS_MAGFILTER, D3DTEXF_LINEAR));
    fill();
    const DWORD between = pixel(width / 4, 9); // of both texels
    EXPECT_GT(between, 0x70u);
    EXPECT_LT(between, 0x90u);
}

TEST_F(Generation8, TakesShadersAndFormatsByOneNumber) {
    // The colour stands in a register that usually holds something else, behind bytes that nobody reads.
    const DWORD declaration[] = {D3DVSD_STREAM(0), D3DVSD_REG(D3DVSDE_POSITION, D3DVSDT_FLOAT3),
                                 D3DVSD_SKIP(1), D3DVSD_REG(15, D3DVSDT_FLOAT1), D3DVSD_END()};
    const auto vertexCode = assemble("vs.1.1\ndef c1, 1, 0, 0, 1\nmov oPos, v0\nmul oD0, c0, v15.x");
    DWORD vertexShader = 0, pixelShader = 0, second = 0;
    // The declaration reads 12 bytes of position, passes over the 4 of u and puts v into v15,
    // which adds up to the 20 bytes of Vertex.
    check(device->CreateVertexShader(declaration, words(vertexCode), &vertexShader, 0));
    const auto pixelCode = assemble("ps.1.1\nmov r0, c0");
    check(device->CreatePixelShader(words(pixelCode), &pixelShader));

    const float green[] = {0, 1, 0, 1}, blue[] = {0, 0, 1, 1};
    // Vertex and pixel shaders have constants of their own: both calls write register 0, and
    // neither replaces the other.
    check(device->SetVertexShaderConstant(0, green, 1));
    check(device->SetPixelShaderConstant(0, blue, 1));
    check(device->SetVertexShader(vertexShader));
    fill(); // u is skipped; v runs from 0 at the top to 2 at the bottom, where the colour ends at 1
    EXPECT_GT(pixel(9, height - 2), 0x00F000u);
    EXPECT_LT(pixel(9, 2), 0x002000u);
    check(device->SetPixelShader(pixelShader));
    fill();
    EXPECT_EQ(pixel(9, height - 2), 0x0000FFu);

    // Both survive a reset, which forgets that they were set.
    device->lose();
    device->giveBack();
    check(device->Reset(&parameters));
    // Reset has put the render states back to their defaults, so lighting and culling must be
    // turned off again before drawing.
    prepare();
    check(device->SetVertexShader(format));
    fill();
    // White rather than blue shows that the pixel shader is no longer set, although its number
    // still works below.
    EXPECT_EQ(pixel(9, 9), 0xFFFFFFu);
    check(device->SetPixelShader(pixelShader));
    check(device->SetPixelShaderConstant(0, blue, 1));
    fill();
    EXPECT_EQ(pixel(9, 9), 0x0000FFu);
    check(device->DeletePixelShader(pixelShader));
    // Zero chooses no shader and brings the fixed pipeline back, hence the white below.
    check(device->SetPixelShader(0));
    check(device->SetVertexShader(format));
    fill();
    EXPECT_EQ(pixel(9, 9), 0xFFFFFFu);

    EXPECT_TRUE(FAILED(device->SetPixelShader(pixelShader)));
    // An even number is added, so the lowest bit stays as it was. Vertex formats leave that bit
    // unused, so the sum still does not pass for a format; it is just a shader that was never
    // created.
    EXPECT_TRUE(FAILED(device->SetVertexShader(vertexShader + 2 * 100)));
    EXPECT_TRUE(FAILED(device->CreatePixelShader(words(vertexCode), &second)));
    const DWORD twice[] = {D3DVSD_STREAM(0), D3DVSD_REG(0, D3DVSDT_FLOAT3), D3DVSD_REG(0, D3DVSDT_FLOAT3),
                           D3DVSD_END()};
    EXPECT_TRUE(FAILED(device->CreateVertexShader(twice, words(vertexCode), &second, 0)));
    // Neither failed creation may write to its result.
    EXPECT_EQ(second, 0u);
}

TEST_F(Generation8, CountsIndicesFromTheirBase) {
    Pointer<IDirect3DVertexBuffer8> vertices;
    Pointer<IDirect3DIndexBuffer8> indices;
    void* data;
    // Two unusable vertices before the whole picture.
    check(device->CreateVertexBuffer(6 * sizeof(Vertex), D3DUSAGE_WRITEONLY, format, D3DPOOL_MANAGED,
                                     vertices.receive()));
    check(vertices->Lock(0, 0, &data, 0));
    std::memset(data, 0, 2 * sizeof(Vertex));
    std::memcpy(static_cast<Vertex*>(data) + 2, wholePicture, sizeof wholePicture);
    check(vertices->Unlock());
    // Six indices of 16 bits are 12 bytes.
    check(device->CreateIndexBuffer(12, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_MANAGED,
                                    indices.receive()));
    check(indices->Lock(0, 0, &data, 0));
    const WORD corners[] = {0, 1, 2, 2, 1, 3};
    std::memcpy(data, corners, sizeof corners);
    check(indices->Unlock());

    check(device->SetVertexShader(format));
    check(device->SetStreamSource(0, vertices.get(), sizeof(Vertex)));
    // The base of 2 is added to each index, so 0 to 3 pick vertices 2 to 5. Without it the first
    // triangle would have two corners at the origin and vanish, and the second would be a wedge at
    // the top that misses both pixels read below.
    check(device->SetIndices(indices.get(), 2));
    check(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 4, 0, 2));
    EXPECT_EQ(pixel(2, 2), 0xFFFFFFu);
    EXPECT_EQ(pixel(width - 2, height - 2), 0xFFFFFFu);
}

TEST_F(Generation8, DrawsWhereItDidWhenAnotherTargetIsRefused) {
    Pointer<IDirect3DTexture8> texture;
    Pointer<IDirect3DSurface8> target, noDepth;
    check(device->CreateTexture(16, 16, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT,
                                texture.receive()));
    check(texture->GetSurfaceLevel(0, target.receive()));
    check(device->CreateImageSurface(16, 16, D3DFMT_A8R8G8B8, noDepth.receive()));
    // The second surface holds colours, not depth, so the whole call has to fail. pixel reads the
    // back buffer, so white there shows that the drawing did not go to the texture.
    EXPECT_TRUE(FAILED(device->SetRenderTarget(target.get(), noDepth.get())));
    check(device->SetVertexShader(format));
    fill();
    EXPECT_EQ(pixel(9, 9), 0xFFFFFFu);
}

TEST_F(Generation8, LightsThatWereNeverSetCanBeSwitched) {
    struct Lit {
        float x, y, z, nx, ny, nz;
    };
    const Lit triangle[] = {{-1, -1, 0, 0, 0, -1}, {-1, 3, 0, 0, 0, -1}, {3, -1, 0, 0, 0, -1}};
    D3DMATERIAL8 white{};
    // The vertices carry no colour, so the light is multiplied with this material.
    white.Diffuse = {1, 1, 1, 1};
    check(device->SetMaterial(&white));
    check(device->SetRenderState(D3DRS_LIGHTING, TRUE));
    check(device->SetVertexShader(D3DFVF_XYZ | D3DFVF_NORMAL));
    // Light 1 gets no SetLight. Direct3D then gives it white light shining along +z, straight
    // against the normals of -z, so the triangle is fully lit. With the light off and no ambient
    // light it stays black.
    for (BOOL on : {FALSE, TRUE}) {
        check(device->LightEnable(1, on));
        check(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, triangle, sizeof(Lit)));
        EXPECT_EQ(pixel(9, 9), on ? 0xFFFFFFu : 0u);
    }
}
