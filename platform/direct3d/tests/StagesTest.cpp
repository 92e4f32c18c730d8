/*
 * Draws with the fixed-function texture stages of Direct3D 9 and compares single pixels with
 * colours worked out by hand. Each test sets textures, stage states and transforms on the
 * fixture's device, draws, and reads pixels back. States persist between the draws of a test, so
 * later checks build on what earlier steps set, and the order matters. Exact comparison serves
 * where a texel arrives unchanged, isNear where the arithmetic may round.
 */
#include "platform/direct3d/tests/Stage.h"

#include <bit>

using direct3d::Pointer;

// One texture stage with the texture as first and the vertex colour as second argument.
TEST_F(Stage, CombinesTextureAndColour) {
    struct Case {
        D3DTEXTUREOP operation;
        DWORD expected;
    };
    // The inputs are texture 0x604080C0, vertex colour 0x30A050F0 and factor 0x4020E080, alpha
    // first. In red, MODULATE gives 0x40 * 0xA0 / 255 = 0x28, ADDSIGNED 0x40 + 0xA0 - 0x80 = 0x60,
    // and SUBTRACT is held at 0. BLENDDIFFUSEALPHA weights the texture with 0x30 / 255 = 0.19:
    // 0.19 * 64 + 0.81 * 160 = 142 = 0x8E.
    constexpr Case cases[] = {
        {D3DTOP_SELECTARG1, 0x4080C0},
        {D3DTOP_SELECTARG2, 0xA050F0},
        {D3DTOP_MODULATE, 0x2828B5},
        {D3DTOP_MODULATE2X, 0x5050FF},
        {D3DTOP_MODULATE4X, 0xA1A1FF},
        {D3DTOP_ADD, 0xE0D0FF},
        {D3DTOP_ADDSIGNED, 0x6050FF},
        {D3DTOP_ADDSIGNED2X, 0xC1A1FF},
        {D3DTOP_SUBTRACT, 0x003000},
        {D3DTOP_ADDSMOOTH, 0xB8A8FB},
        {D3DTOP_BLENDDIFFUSEALPHA, 0x8E59E7},
        {D3DTOP_BLENDTEXTUREALPHA, 0x7C62DE},
        {D3DTOP_BLENDFACTORALPHA, 0x885CE4},
        {D3DTOP_BLENDTEXTUREALPHAPM, 0xA4B2FF},
        {D3DTOP_BLENDCURRENTALPHA, 0x8E59E7},
        {D3DTOP_MODULATEALPHA_ADDCOLOR, 0x7C9EFF},
        {D3DTOP_MODULATECOLOR_ADDALPHA, 0x8888FF},
        {D3DTOP_MODULATEINVALPHA_ADDCOLOR, 0xA4B2FF},
        {D3DTOP_MODULATEINVCOLOR_ADDALPHA, 0xD8889B},
        {D3DTOP_DOTPRODUCT3, 0x515151},
        {D3DTOP_MULTIPLYADD, 0x48FFFF},
        {D3DTOP_LERP, 0x947AD8},
        {D3DTOP_DISABLE, 0xA050F0},
    };
    auto picture9 = texture(1, 1, {0x604080C0});
    device->SetTexture(0, picture9.get());
    device->SetRenderState(D3DRS_TEXTUREFACTOR, 0x4020E080);
    // The operations with three arguments need this one: MULTIPLYADD adds the factor's 0x20 to the
    // product 0x28 for 0x48, and LERP takes the factor as the weight of the texture.
    device->SetTextureStageState(0, D3DTSS_COLORARG0, D3DTA_TFACTOR);
    device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device->SetTextureStageState(0, D3DTSS_COLORARG2, D3DTA_DIFFUSE);
    for (const Case& test : cases) {
        device->SetTextureStageState(0, D3DTSS_COLOROP, test.operation);
        clear();
        fill(0x30A050F0);
        EXPECT_TRUE(isNear(pixel(7, 7), test.expected)) << "operation " << test.operation;
    }
}

// Later stages start from the result of earlier ones, alpha goes its own way, and arguments can be turned
// round.
TEST_F(Stage, ChainsStages) {
    auto first = texture(1, 1, {0x80804020}), second = texture(1, 1, {0xFF80FF40});
    device->SetTexture(0, first.get());
    device->SetTexture(1, second.get());
    auto set = [&](DWORD stage, std::initializer_list<std::pair<D3DTEXTURESTAGESTATETYPE, DWORD>> states) {
        for (auto [state, value] : states) check(device->SetTextureStageState(stage, state, value));
    };
    set(0, {{D3DTSS_COLOROP, D3DTOP_SELECTARG1}, {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1}});
    set(1, {{D3DTSS_COLOROP, D3DTOP_MODULATE2X},
            {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
            {D3DTSS_ALPHAARG1, D3DTA_CURRENT},
            {D3DTSS_TEXCOORDINDEX, 0}});
    // Stage 0 passes on 0x804020 with alpha 0x80. Stage 1 doubles the product with 0x80FF40: in
    // green 2 * 0x40 * 0xFF / 255 = 0x80, in blue 2 * 0x20 * 0x40 / 255 = 0x10.
    clear();
    fill();
    EXPECT_TRUE(isNear(pixel(0, 0), 0x808010));

    // Stage 1 took its alpha from CURRENT, so 0x80 scales 0x808010 to 0x404008. The second
    // texture's own alpha of 0xFF would leave the colour as it was.
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE); // shows the alpha: half of it
    device->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    clear();
    fill();
    EXPECT_TRUE(isNear(pixel(0, 0), 0x404008));
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);

    set(1, {{D3DTSS_COLOROP, D3DTOP_SELECTARG1}, {D3DTSS_COLORARG1, D3DTA_CURRENT | D3DTA_COMPLEMENT}});
    // The complement is taken in each channel of stage 0's result: 0xFF - 0x80 = 0x7F, 0xFF - 0x40
    // = 0xBF, 0xFF - 0x20 = 0xDF.
    fill();
    EXPECT_TRUE(isNear(pixel(0, 0), 0x7FBFDF));
    set(1, {{D3DTSS_COLORARG1, D3DTA_CURRENT | D3DTA_ALPHAREPLICATE}});
    fill();
    EXPECT_TRUE(isNear(pixel(0, 0), 0x808080));

    // Without the texture that it starts from, a stage and all after it are off.
    set(1, {{D3DTSS_COLOROP, D3DTOP_MODULATE2X}, {D3DTSS_COLORARG1, D3DTA_TEXTURE}});
    device->SetTexture(1, nullptr);
    fill();
    EXPECT_TRUE(isNear(pixel(0, 0), 0x804020));
}

TEST_F(Stage, TransformsCoordinates) {
    auto texels = texture(2, 2, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF});
    device->SetTexture(0, texels.get());
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT2);
    // Two coordinates are moved by the third row.
    D3DMATRIX matrix{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0.5f, 0, 1, 0}, {0, 0, 0, 1}}};
    // At the left edge u rises from near 0 to just over 0.5, the green texel. At the right edge it
    // rises to nearly 1.5, wraps round to just under 0.5 and finds the red one.
    check(device->SetTransform(D3DTS_TEXTURE0, &matrix));
    clear();
    fill();
    EXPECT_EQ(pixel(5, 5), 0x00FF00u);
    EXPECT_EQ(pixel(width - 5, 5), 0xFF0000u);

    // Generated coordinates are moved by the fourth. The normal's x and y choose the texel.
    struct Lit {
        float x, y, z, nx, ny, nz;
    };
    matrix = {{{0.5f, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 0, 0}, {0.5f, 0.5f, 1, 1}}};
    // Maps the normal's range of -1 to 1 onto 0 to 1, with y turned round because v grows
    // downwards: x = -0.7 gives u = 0.15, and y = 0.7 gives v = 0.15.
    check(device->SetTransform(D3DTS_TEXTURE0, &matrix));
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3);
    device->SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACENORMAL);
    auto drawWith = [&](float x, float y) {
        // One triangle with corners at -1 and 3 covers the whole view, and equal normals at its
        // corners keep the generated coordinate constant.
        draw<Lit>(D3DPT_TRIANGLELIST, 1, {{-1, -1, 0, x, y, 0}, {-1, 3, 0, x, y, 0}, {3, -1, 0, x, y, 0}},
                  D3DFVF_XYZ | D3DFVF_NORMAL);
        return pixel(9, 9);
    };
    EXPECT_EQ(drawWith(-0.7f, 0.7f), 0xFF0000u); // up and left: the first texel
    EXPECT_EQ(drawWith(0.7f, 0.7f), 0x00FF00u);
    EXPECT_EQ(drawWith(-0.7f, -0.7f), 0x0000FFu);

    // Projected coordinates are divided by the last one.
    struct Wide {
        float x, y, z, u, v, w;
    };
    device->SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, 0);
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED);
    check(device->SetTransform(D3DTS_TEXTURE0,
                               &(matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}})));
    // The division gives u = 0.75 and v = 0.25: right column, top row, the green texel.
    draw<Wide>(D3DPT_TRIANGLELIST, 1, {{-1, -1, 0, 3, 1, 4}, {-1, 3, 0, 3, 1, 4}, {3, -1, 0, 3, 1, 4}},
               D3DFVF_XYZ | 1 << D3DFVF_TEXCOUNT_SHIFT | D3DFVF_TEXCOORDSIZE3(0));
    EXPECT_EQ(pixel(9, 9), 0x00FF00u); // (3, 1) / 4
}

TEST_F(Stage, LooksUpCubeMapsByDirection) {
    Pointer<IDirect3DCubeTexture9> cube;
    check(device->CreateCubeTexture(4, 1, 0, D3DFMT_X8R8G8B8, D3DPOOL_MANAGED, cube.receive()));
    // The faces run +X, -X, +Y, -Y, +Z, -Z, and each has its own grey, so the colour read back
    // tells which one was hit.
    for (DWORD face = 0; face < 6; ++face) {
        D3DLOCKED_RECT locked;
        check(cube->LockRect(static_cast<D3DCUBEMAP_FACES>(face), 0, &locked, nullptr, 0));
        for (int i = 0; i < 16; ++i) {
            static_cast<DWORD*>(locked.pBits)[i] =
                (face + 1) * 0x101010 + (i < 4 ? 0x0F : 0); // the top row differs
        }
        check(cube->UnlockRect(static_cast<D3DCUBEMAP_FACES>(face), 0));
    }
    device->SetTexture(0, cube.get());
    struct Directed {
        float x, y, z, u, v, w;
    };
    auto look = [&](float x, float y, float z) {
        draw<Directed>(D3DPT_TRIANGLELIST, 1,
                       {{-1, -1, 0, x, y, z}, {-1, 3, 0, x, y, z}, {3, -1, 0, x, y, z}},
                       D3DFVF_XYZ | 1 << D3DFVF_TEXCOUNT_SHIFT | D3DFVF_TEXCOORDSIZE3(0));
        return pixel(9, 9);
    };
    // The component of largest magnitude chooses the face. The 0.1 keeps the look-up off the
    // marked row: on +X, v = (1 - 0.1) / 2 = 0.45, in the second of four rows.
    EXPECT_EQ(look(1, 0.1f, 0), 0x101010u);
    EXPECT_EQ(look(-1, 0.1f, 0), 0x202020u);
    EXPECT_EQ(look(0, 1, 0.1f), 0x303030u);
    EXPECT_EQ(look(0, -1, 0.1f), 0x404040u);
    EXPECT_EQ(look(0, 0.1f, 1), 0x505050u);
    EXPECT_EQ(look(0, 0.1f, -1), 0x606060u);
    // Here v = (1 - 0.9) / 2 = 0.05, in the first row, which has 0x0F more in blue.
    EXPECT_EQ(look(0, 0.9f, 1), 0x50505Fu);  // up is the top row
    EXPECT_EQ(look(0, 1, -0.9f), 0x30303Fu); // above, the top row lies behind
}

TEST_F(Stage, BendsCoordinatesWithBumpMaps) {
    // The bump map says one half to the right; the environment is red on the left and green on the right.
    Pointer<IDirect3DTexture9> bumps;
    check(device->CreateTexture(1, 1, 1, 0, D3DFMT_X8L8V8U8, D3DPOOL_MANAGED, bumps.receive()));
    D3DLOCKED_RECT locked;
    check(bumps->LockRect(0, &locked, nullptr, 0));
    *static_cast<DWORD*>(locked.pBits) = 0x0080007F; // luminance 128, V 0, U 127
    check(bumps->UnlockRect(0));
    auto environment = texture(2, 1, {0xFFFF0000, 0xFF00FF00});
    device->SetTexture(0, bumps.get());
    device->SetTexture(1, environment.get());
    // This operation shifts the coordinates of the next stage. U 127 counts as 1.0, so u grows by
    // 0.5 * 1.0 and the left of the picture reads the right texel.
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_BUMPENVMAP);
    device->SetTextureStageState(0, D3DTSS_BUMPENVMAT00, std::bit_cast<DWORD>(0.5f));
    device->SetTextureStageState(0, D3DTSS_BUMPENVLSCALE, std::bit_cast<DWORD>(1.0f));
    device->SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    device->SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    fill();
    EXPECT_EQ(pixel(5, 5), 0x00FF00u);
    // The luminance now scales the environment's colour as well: 128 / 255 * 1.0 turns green 0xFF
    // into 0x80.
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_BUMPENVMAPLUMINANCE);
    fill();
    EXPECT_TRUE(isNear(pixel(5, 5), 0x008000));
}
