/*
 * Assembles shaders from text, sets them on the device and compares the drawn colour with one
 * worked out by hand. assemble leaves its messages in problems, which the two use methods read
 * right after it and the error test compares word for word. A shader stays set until another
 * replaces it, so each case sets its own before calling show. Constants come either from def lines
 * in the text or from the device's registers.
 */
#include "platform/direct3d/tests/Stage.h"

#include <string>

using direct3d::Pointer;

class Shaders : public Stage {
protected:
    // Each call overwrites problems. The call has to fail exactly when there are messages, so
    // every use of assemble checks that too.
    Pointer<ID3DXBuffer> assemble(const std::string& text, const D3DXMACRO* defines = nullptr) {
        Pointer<ID3DXBuffer> code, errors;
        HRESULT result = D3DXAssembleShader(text.data(), static_cast<UINT>(text.size()), defines, 0,
                                            code.receive(), errors.receive());
        problems = errors ? static_cast<const char*>(errors->GetBufferPointer()) : "";
        EXPECT_EQ(result >= 0, problems.empty());
        return code;
    }
    // A failed ASSERT_EQ leaves this method, not the test. The local pointer may go at the end,
    // because the device holds its own reference to the shader that is set.
    void useVertexShader(const std::string& text) {
        Pointer<ID3DXBuffer> code = assemble(text);
        ASSERT_EQ(problems, "");
        Pointer<IDirect3DVertexShader9> shader;
        check(device->CreateVertexShader(static_cast<const DWORD*>(code->GetBufferPointer()),
                                         shader.receive()));
        check(device->SetVertexShader(shader.get()));
    }
    void usePixelShader(const std::string& text, const D3DXMACRO* defines = nullptr) {
        Pointer<ID3DXBuffer> code = assemble(text, defines);
        ASSERT_EQ(problems, "");
        Pointer<IDirect3DPixelShader9> shader;
        check(
            device->CreatePixelShader(static_cast<const DWORD*>(code->GetBufferPointer()), shader.receive()));
        check(device->SetPixelShader(shader.get()));
    }
    // Clears first, so a draw that leaves nothing shows up as black and not as the colour of the
    // case before.
    DWORD show() {
        clear();
        fill();
        return pixel(4, 4);
    }

    std::string problems;
};

TEST_F(Shaders, TransformAndColourWithConstants) {
    // Colour is bound by its declared use, not by the number of its register, so v5 receives the
    // diffuse colour of the vertices. c10.y is 1, so c[a0.x + 7] reads c8.
    useVertexShader("vs.1.1\n"
                    "dcl_position v0\n"
                    "dcl_color v5 ; the usual place\n"
                    "def c10, 0.5, 1, 0, 0\n"
                    "m4x4 oPos, v0, c0\n"
                    "mov a0.x, c10.y // 1\n"
                    "mul oD0, v5, c[a0.x + 7]\n");
    // A matrix in registers is transposed: this one shrinks to the lower right quarter.
    const float matrix[] = {0.5f, 0, 0, 0.5f, 0, 0.5f, 0, -0.5f, 0, 0, 1, 0, 0, 0, 0, 1};
    const float colour[] = {1, 0.5f, 0.25f, 1};
    // Four registers hold one row each: x becomes 0.5x + 0.5 and y becomes 0.5y - 0.5, so -1 to 1
    // turns into 0 to 1 across and -1 to 0 down.
    check(device->SetVertexShaderConstantF(0, matrix, 4));
    check(device->SetVertexShaderConstantF(8, colour, 1));
    clear();
    fill();
    EXPECT_TRUE(isNear(pixel(width / 2, height / 2), 0xFF8040));
    // One pixel left of the middle and, below, one above it: both lie just outside the quarter.
    EXPECT_EQ(pixel(width / 2 - 1, height / 2), 0u);
    EXPECT_EQ(pixel(width / 2, height / 2 - 1), 0u);

    const float dark[] = {0, 0, 1, 1}; // a constant alone changes the next draw
    check(device->SetVertexShaderConstantF(8, dark, 1));
    // Drawn over the first without clearing. The depth is the same, and the default test lets
    // equal depths pass.
    fill();
    EXPECT_TRUE(isNear(pixel(width / 2, height / 2), 0x0000FF));
}

// The highlight shader of the engine's materials: diffuse texture and light, plus a texture of highlights.
TEST_F(Shaders, MixTexturesInTheFirstPixelShaders) {
    // v0 is the diffuse and v1 the specular colour of the vertices.
    usePixelShader("ps.1.0\ntex t0\ntex t1\nmul r1, v1, t1\nmad r0, v0, t0, r1\n");
    // One texel each, so the vertices need no texture coordinates.
    auto base = texture(1, 1, {0xFF804020}), shine = texture(1, 1, {0xFF00FF80});
    device->SetTexture(0, base.get());
    device->SetTexture(1, shine.get());
    struct TwoColours {
        float x, y, z;
        D3DCOLOR diffuse, specular;
    };
    draw<TwoColours>(D3DPT_TRIANGLELIST, 1,
                     {{-1, -1, 0, 0xFFFF80FF, 0xFF808080},
                      {-1, 3, 0, 0xFFFF80FF, 0xFF808080},
                      {3, -1, 0, 0xFFFF80FF, 0xFF808080}},
                     D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_SPECULAR);
    // For green, the light 0x80 times 0x40 gives 0x20, and the highlight 0x80 times 0xFF adds
    // 0x80, which makes 0xA0.
    EXPECT_TRUE(isNear(pixel(4, 4), 0x80A060));
}

TEST_F(Shaders, Compute) {
    struct Case {
        const char* text;
        DWORD expected;
    };
    // Each colour is the result in 255ths: 0.25 is 0x40, 0.5 is 0x80, 0.75 is 0xBF. With _bx2,
    // 0.75 becomes 2 * (0.75 - 0.5) = 0.5 and 0.5 becomes 0. cmp takes the second source where the
    // first is at least 0, so -1, 0, 1 give 0, 1, 1. rcp, rsq and pow give 1/4, 1/2 and 0.5
    // squared. nrm divides (1.2, 1.6, 0) by its length 2. sincos puts the cosine in x and the sine
    // in y.
    const Case cases[] = {
        {"ps.1.1\ndef c0, 0.25, 0.5, 0.75, 1\nmov r0, c0\n", 0x4080BF},
        {"ps.1.1\ndef c0, 0.25, 0.5, 0.75, 1\nmov r0, 1-c0\n", 0xBF8040},
        {"ps.1.1\ndef c0, 0.25, 0.5, 0.75, 1\nmov_x2_sat r0, c0\n", 0x80FFFF},
        {"ps.1.1\ndef c0, 0.75, 0.5, 0.75, 1\nmov r0, c0_bx2\n", 0x800080},
        {"ps.1.1\ndef c0, 0.25, 0.5, 0.75, 0.5\nmov r0, c0.a\n", 0x808080},
        {"ps.1.1\ndef c0, 5, 0, 0, 1\ndef c1, 0.5, 1, 1, 1\nmul r0, c0, c1\n",
         0x800000}, // constants end at 1
        // A pair reads what was there before it.
        {"ps.1.1\ndef c0, 1, 0, 0, 0.5\nmov r0, c0\nmov r0.rgb, r0.a\n+ mov r0.a, r0.b\n", 0x808080},
        {"ps.1.2\ndef c0, -1, 0, 1, 1\ndef c1, 1, 1, 1, 1\ndef c2, 0, 0, 0, 0\ncmp r0, c0, c1, c2\n",
         0x00FFFF},
        {"ps_2_0\ndef c0, 0.5, 0.25, 4, 2\nrcp r0, c0.z\nrsq r1.y, c0.z\nmov r0.y, r1.y\npow r0.z, c0.x, "
         "c0.w\nmov oC0, r0\n",
         0x408040},
        {"ps_2_0\ndef c0, 0.6, 0.8, 0, 2\nmul r1, c0, c0.w\nnrm r0, r1\nmov oC0, r0\n", 0x99CC00},
        {"ps_2_0\ndef c0, 0, 0, 0.5236, 1\nmov r0, c0.x\nsincos r0.xy, c0.z, c1, c2\nmov oC0, r0\n",
         0xDD8000}, // of 30 degrees
        {"ps_2_0\ndef c0, 0.5, 0.25, 0.125, 1\nmov_pp r0, c0.zyxw\nmov oC0, r0\n", 0x204080},
    };
    for (const Case& test : cases) {
        usePixelShader(test.text);
        EXPECT_TRUE(isNear(show(), test.expected)) << test.text;
    }
}

TEST_F(Shaders, TakeASmallerPictureForABlurredOne) {
    Pointer<IDirect3DTexture9> picture;
    check(device->CreateTexture(2, 1, 2, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, picture.receive()));
    for (UINT level : {0, 1}) {
        D3DLOCKED_RECT locked;
        check(picture->LockRect(level, &locked, nullptr, 0));
        // Level 0 has two texels, both red, and level 1 has one green texel.
        std::fill_n(static_cast<DWORD*>(locked.pBits), 2 - level, level ? 0xFF00FF00 : 0xFFFF0000);
        check(picture->UnlockRect(level));
    }
    device->SetTexture(0, picture.get());
    // Without a mip filter, which is the default, only level 0 would be read.
    device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    for (const char* const bias : {"0", "20"}) {
        // texldb adds r0.w to the level that the size on the screen calls for. Two texels over 64
        // pixels are far enlarged, so a bias of 0 stays at level 0, while 20 goes past the end and
        // is held at level 1.
        usePixelShader("ps_2_0\ndef c0, 0, 0, 0, " + std::string(bias) +
                       "\ndcl t0\ndcl_2d s0\nmov r0, t0\nmov r0.w, c0.w\ntexldb r0, r0, s0\nmov oC0, r0\n");
        EXPECT_EQ(show(), *bias == '0' ? 0xFF0000u : 0x00FF00u);
    }
}

TEST_F(Shaders, FollowTheirDefines) {
    const std::string text = "ps_2_0\n#ifdef INTENSITY\n#define COLOUR c1\n#else\n#define COLOUR c0\n#endif\n"
                             "def c0, 1, 0, 0, 1\ndef c1, 0, 1, 0, 1\nmov r0, COLOUR\nmov oC0, r0\n";
    usePixelShader(text);
    EXPECT_EQ(show(), 0xFF0000u);
    // The list ends with a pair of null pointers. The macro has no text, since #ifdef asks only
    // whether it exists.
    const D3DXMACRO defines[] = {{"INTENSITY", ""}, {nullptr, nullptr}};
    usePixelShader(text, defines);
    EXPECT_EQ(show(), 0x00FF00u);
}

TEST_F(Shaders, TellWhatIsWrong) {
    struct Case {
        const char *text, *problem;
    };
    for (const Case& test : {
             Case{"", "(1): the shader is empty\n"},
             {"ps.3.0\nmov r0, c0\n", "(1): expected a version from vs.1.0 to vs.2.0 or ps.1.0 to ps.1.3 or "
                                      "ps.2.0, found 'ps.3.0'\n"},
             {"vs.1.1\n\nmov oPos, v16\nfoo r0, r1\nmov r0\n",
              "(3): there is no register 'v16'\n(4): instruction 'foo' is not known here\n(5): 'mov' takes 2 "
              "operands\n"},
             {"vs.1.1\nmov c0, v0\n", "(2): 'c0' cannot be written\n"},
             {"vs.1.1\nm4x4 oPos, v0, c94\n", "(2): the matrix goes beyond the last constant\n"},
             {"ps.1.1\nmov r0, v0\ntexkill t0\n+ mov r0.a, v1\n",
              "(4): there is no instruction to pair with\n"},
             {"ps.1.0\n#endif\n", "(2): #endif without #ifdef\n"},
         }) {
        // The number in a message is the line, with empty ones counted, and assembling goes on
        // after a mistake, so one text can bring several. In the matrix case m4x4 needs c94 to
        // c97, while vs.1.1 ends at c95.
        assemble(test.text);
        EXPECT_EQ(problems, test.problem);
    }
    // What runs as a vertex shader cannot be a pixel shader, and other bytes are none.
    Pointer<IDirect3DPixelShader9> shader;
    Pointer<ID3DXBuffer> code = assemble("vs.1.1\nmov oPos, v0\n");
    EXPECT_LT(
        device->CreatePixelShader(static_cast<const DWORD*>(code->GetBufferPointer()), shader.receive()), 0);
    // The first word alone is the version of a ps.1.1 shader, so looking at the version is not
    // enough to refuse this.
    const DWORD other[] = {0xFFFF0101, 4, 0};
    EXPECT_LT(device->CreatePixelShader(other, shader.receive()), 0);
}
