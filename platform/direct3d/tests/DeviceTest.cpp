/*
 * Checks a Direct3D 9 device from the caller's side: the tests set states and draw through its
 * interfaces, then compare pixels, counters, times or result codes with values worked out
 * beforehand. The fixture Stage brings the device and helpers such as clear, fill and picture,
 * which work on whatever its member device holds at the time. Reset takes the fixture's
 * parameters, so tests change those to resize the picture, name a window or choose an interval.
 */
#include "platform/direct3d/Window.h"
#include "platform/direct3d/tests/Stage.h"

#include <chrono>
#include <thread>

using direct3d::Pointer;

// The first row on top, pixels centred on whole coordinates; an edge through a pixel's centre gives the pixel
// to the triangle on its right or lower side.
TEST_F(Stage, PutsPixelsWhereCallersExpectThem) {
    clear(0x202020);
    // Turns edges in pixels into clip coordinates, where y points up, so that top = 0 becomes y1 =
    // 1. rectangle(10, 20, 13, 22) has to cover columns 10 to 12 and rows 20 and 21: its right
    // edge runs through the centres of column 13 and leaves them out.
    auto rectangle = [&](float left, float top, float right, float bottom, D3DCOLOR colour) {
        const float x1 = left * 2 / width - 1, x2 = right * 2 / width - 1;
        const float y1 = 1 - top * 2 / height, y2 = 1 - bottom * 2 / height;
        draw<Vertex>(D3DPT_TRIANGLESTRIP, 2,
                     {{x1, y1, 0, colour}, {x2, y1, 0, colour}, {x1, y2, 0, colour}, {x2, y2, 0, colour}},
                     vertexFormat);
    };
    rectangle(0, 0, 1, 1, 0xFFFF0000);
    rectangle(10, 20, 13, 22, 0xFF00FF00);
    rectangle(width - 1, height - 1, width, height, 0xFF0000FF);
    const std::vector<DWORD> found = picture();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const DWORD expected = x == 0 && y == 0                         ? 0xFF0000
                                   : x >= 10 && x < 13 && y >= 20 && y < 22 ? 0x00FF00
                                   : x == width - 1 && y == height - 1      ? 0x0000FF
                                                                            : 0x202020;
            ASSERT_EQ(found[static_cast<std::size_t>(y) * width + x], expected) << x << ", " << y;
        }
    }
}

// A texture as large as the picture and laid over it gives each texel its pixel, in the same place.
TEST_F(Stage, LaysTexelsOnPixels) {
    std::vector<DWORD> texels;
    // Neighbours differ by 0x3B5, so a picture shifted by a single texel cannot pass.
    for (DWORD i = 0; i < width * height; ++i) texels.push_back(0xFF000000 | i * 0x3B5);
    auto texels9 = texture(width, height, texels);
    device->SetTexture(0, texels9.get());
    clear();
    fill();
    std::vector<DWORD> found = picture();
    for (std::size_t i = 0; i < found.size(); ++i) ASSERT_EQ(found[i], texels[i] & 0xFFFFFF) << i;

    // The same with the usual correction by half a pixel and smooth filters.
    device->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    device->SetSamplerState(0, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
    clear();
    struct Transformed {
        float x, y, z, rhw, u, v;
    };
    // From -0.5 to width - 0.5, the centre of pixel 0 lies half a pixel inside, at u = 0.5 /
    // width, which is the centre of texel 0. There the linear filter gives the neighbours no
    // weight; without the shift it would mix them. Rounding may still leave small differences,
    // hence isNear.
    constexpr float w = width - 0.5f, h = height - 0.5f;
    draw<Transformed>(
        D3DPT_TRIANGLESTRIP, 2,
        {{-0.5f, -0.5f, 0, 1, 0, 0}, {w, -0.5f, 0, 1, 1, 0}, {-0.5f, h, 0, 1, 0, 1}, {w, h, 0, 1, 1, 1}},
        D3DFVF_XYZRHW | 1 << D3DFVF_TEXCOUNT_SHIFT);
    found = picture();
    for (std::size_t i = 0; i < found.size(); ++i) ASSERT_TRUE(isNear(found[i], texels[i])) << i;
}

// Runs both windings through each mode. The triangles reach out to 3 and so cover the whole
// picture, which lets a single pixel tell whether they were drawn. D3DCULL_CCW names the order
// that is hidden, not the one that shows.
TEST_F(Stage, CullsByTheOrderThatTheViewerSees) {
    const std::vector<Vertex> clockwise{{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}};
    const std::vector<Vertex> counterclockwise{{-1, -1, 0}, {3, -1, 0}, {-1, 3, 0}};
    struct Case {
        DWORD mode;
        bool showsClockwise, showsCounterclockwise;
    };
    for (Case expected :
         {Case{D3DCULL_NONE, true, true}, {D3DCULL_CCW, true, false}, {D3DCULL_CW, false, true}}) {
        device->SetRenderState(D3DRS_CULLMODE, expected.mode);
        clear();
        draw(D3DPT_TRIANGLELIST, 1, clockwise, vertexFormat);
        EXPECT_EQ(pixel(5, 5) != 0, expected.showsClockwise) << expected.mode;
        clear();
        draw(D3DPT_TRIANGLELIST, 1, counterclockwise, vertexFormat);
        EXPECT_EQ(pixel(5, 5) != 0, expected.showsCounterclockwise) << expected.mode;
    }
}

TEST_F(Stage, ComparesDepths) {
    clear();
    fill(0xFF00FF00, 0.5f);
    fill(0xFFFF0000, 0.6f); // behind
    EXPECT_EQ(pixel(9, 9), 0x00FF00u);
    fill(0xFF0000FF, 0.5f); // equal passes
    EXPECT_EQ(pixel(9, 9), 0x0000FFu);
    device->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    fill(0xFFFFFF00, 0.1f); // shows and leaves no depth
    EXPECT_EQ(pixel(9, 9), 0xFFFF00u);
    // Passes against the stored 0.5. Had the fill at 0.1 written its depth, this one would lie
    // behind it and stay hidden.
    fill(0xFF00FFFF, 0.4f);
    EXPECT_EQ(pixel(9, 9), 0x00FFFFu);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_GREATER);
    fill(0xFF808080, 0.4f);
    EXPECT_EQ(pixel(9, 9), 0x00FFFFu);
    // Stores 0, so that the next fill passes GREATER with the same 0.4 that has just failed
    // against 0.5.
    check(device->Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 0, 0)); // though depth writes are off
    fill(0xFF808080, 0.4f);
    EXPECT_EQ(pixel(9, 9), 0x808080u);
    // Depth writes are still off, so 0 is what is stored and 1.1 would pass GREATER; only clipping
    // keeps this one out.
    fill(0xFFFFFFFF, 1.1f); // beyond the far plane
    EXPECT_EQ(pixel(9, 9), 0x808080u);
}

TEST_F(Stage, BlendsWithWhatIsThere) {
    struct Case {
        DWORD source, target, expected;
    };
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    // Expected values for 0x40802040 drawn over 0x804060. ONE and ONE add up: red 0x80 + 0x80 is
    // held at 0xFF, green is 0x20 + 0x40 = 0x60. With SRCALPHA the alpha of 0x40 is about a
    // quarter, so green is 32 * 0.25 + 64 * 0.75 = 56 = 0x38. isNear leaves room for rounding.
    for (Case mode : {Case{D3DBLEND_ONE, D3DBLEND_ONE, 0xFF60A0},
                      {D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, 0x400818},
                      {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, 0x803858},
                      {D3DBLEND_ZERO, D3DBLEND_INVSRCCOLOR, 0x403848}}) {
        clear(0x804060);
        device->SetRenderState(D3DRS_SRCBLEND, mode.source);
        device->SetRenderState(D3DRS_DESTBLEND, mode.target);
        fill(0x40802040);
        EXPECT_TRUE(isNear(pixel(3, 3), mode.expected)) << mode.source;
    }
}

TEST_F(Stage, TestsAlphaAgainstItsReference) {
    // Whether alphas of 127, 128 and 129 pass a reference of 128.
    struct Case {
        DWORD function;
        bool below, equal, above;
    };
    device->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    device->SetRenderState(D3DRS_ALPHAREF, 128);
    for (Case test : {Case{D3DCMP_NEVER, false, false, false},
                      {D3DCMP_LESS, true, false, false},
                      {D3DCMP_EQUAL, false, true, false},
                      {D3DCMP_LESSEQUAL, true, true, false},
                      {D3DCMP_GREATER, false, false, true},
                      {D3DCMP_NOTEQUAL, true, false, true},
                      {D3DCMP_GREATEREQUAL, false, true, true},
                      {D3DCMP_ALWAYS, true, true, true}}) {
        device->SetRenderState(D3DRS_ALPHAFUNC, test.function);
        // One step to either side of the reference catches a comparison that is off by one. The
        // fill is white, so the pixel stays black only when the test discards it.
        const std::pair<D3DCOLOR, bool> alphas[] = {{127, test.below}, {128, test.equal}, {129, test.above}};
        for (auto [alpha, passes] : alphas) {
            clear();
            fill(alpha << 24 | 0xFFFFFF);
            EXPECT_EQ(pixel(1, 1) != 0, passes) << test.function << " with " << alpha;
        }
    }
}

// States are to be compared with those in force when something is drawn, not when they are set. So
// setting the same values again, or NEVER and then ALWAYS, must not count, while a lasting change
// counts once.
TEST_F(Stage, TellsOpenGlOnlyWhatChanges) {
    auto white = texture(1, 1, {0xFFFFFFFF});
    auto set = [&] {
        device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
        device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
        device->SetRenderState(D3DRS_ZFUNC, D3DCMP_ALWAYS);
        device->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
        device->SetTexture(0, white.get());
    };
    set();
    fill();
    // A copy, taken after one fill has brought the states, the texture and the program into force.
    const direct3d::Counters before = device->counters();
    set();
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_NEVER);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_ALWAYS); // back before anything was drawn
    fill();
    EXPECT_EQ(device->counters().states, before.states);
    EXPECT_EQ(device->counters().textures, before.textures);
    EXPECT_EQ(device->counters().programs, before.programs);
    EXPECT_EQ(device->counters().draws, before.draws + 1);
    EXPECT_EQ(device->counters().primitives, before.primitives + 2);
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
    fill();
    EXPECT_EQ(device->counters().states, before.states + 1);
}

// Walks through the stages of a loss: lost, when Reset cannot help; given back but not yet reset;
// and reset, which succeeds only after the caller has released what it holds of the default pool.
TEST_F(Stage, ComesBackFromALoss) {
    Pointer<IDirect3DVertexBuffer9> held;
    check(device->CreateVertexBuffer(64, D3DUSAGE_DYNAMIC, 0, D3DPOOL_DEFAULT, held.receive()));
    auto managed = texture(1, 1, {0xFF00FF00});
    device->SetStreamSource(0, held.get(), 0, 16);
    device->lose();
    EXPECT_EQ(device->Present(nullptr), D3DERR_DEVICELOST);
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICELOST);
    EXPECT_EQ(device->Reset(&parameters), D3DERR_DEVICELOST);
    device->giveBack();
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICENOTRESET);
    // held is still alive, so Reset refuses. The managed texture doesn't count, which is why the
    // text speaks of 1.
    EXPECT_EQ(device->Reset(&parameters), D3DERR_INVALIDCALL);
    EXPECT_STREQ(DXGetErrorDescription9(D3DERR_INVALIDCALL),
                 "Invalid call: 1 resources of the default pool are not released");
    Pointer<IDirect3DSurface9> none;
    EXPECT_EQ(device->GetBackBuffer(none.receive()), D3DERR_DEVICENOTRESET);
    EXPECT_EQ(device->GetRenderTarget(0, none.receive()), D3DERR_DEVICENOTRESET);
    // Lets go of the caller's reference only. The buffer was also set as stream 0, and Reset has
    // to succeed all the same.
    held = {};
    parameters.BackBufferWidth = 80;
    check(device->Reset(&parameters));
    EXPECT_EQ(device->TestCooperativeLevel(), D3D_OK);
    EXPECT_EQ(picture().size(), 80u * height);
    // The states are those of a new device, managed textures are still there.
    device->SetRenderState(D3DRS_LIGHTING, FALSE);
    device->SetTexture(0, managed.get());
    fill();
    EXPECT_EQ(picture()[0], 0x00FF00u);
}

// Two devices take turns in the fixture's member device while first holds the other, so each swap
// decides which of them the helpers draw on and read.
TEST_F(Stage, StandsBesideAnotherDevice) {
    auto green = texture(1, 1, {0xFF00FF00});
    clear();
    Pointer<IDirect3DDevice9> first = device;
    check(adapter->CreateDevice(0, D3DDEVTYPE_HAL, nullptr, 0, &parameters, device.receive()));
    device->SetRenderState(D3DRS_LIGHTING, FALSE);
    EXPECT_EQ(device->SetTexture(0, green.get()), D3DERR_INVALIDCALL); // it is the first one's
    clear(0xFF0000);
    std::swap(first, device);
    device->SetTexture(0, green.get());
    fill();
    EXPECT_EQ(pixel(0, 0), 0x00FF00u);
    std::swap(first, device);
    // The red comes from the clear before the swaps; if the two devices shared a target, the green
    // fill would show here.
    EXPECT_EQ(pixel(0, 0), 0xFF0000u);
    first = {}; // textures may go after their device
    D3DLOCKED_RECT locked;
    check(green->LockRect(0, &locked, nullptr, D3DLOCK_READONLY));
    EXPECT_EQ(*static_cast<const DWORD*>(locked.pBits), 0xFF00FF00u);
}

TEST_F(Stage, ShowsWhatItPresents) {
    int window = 0;
    parameters.hDeviceWindow = &window;
    check(device->Reset(&parameters));
    std::vector<DWORD> shown;
    int shownWidth = 0;
    // The pixels are valid during the call only, so they are copied. The function refers to locals
    // of this test and therefore has to be taken away before they end.
    direct3d::setPresenter(&window, [&](const direct3d::Picture& picture) {
        shown.assign(picture.pixels, picture.pixels + picture.width * picture.height);
        shownWidth = picture.width;
    });
    clear(0x112233);
    // Columns 8 and 9 of row 9, as the right and lower bounds are left out. In the presented
    // picture, 32 pixels wide, 9 * 32 + 9 is the last pixel of this corner and 9 * 32 + 10 the
    // first beside it.
    const D3DRECT corner{8, 9, 10, 10};
    check(device->Clear(1, &corner, D3DCLEAR_TARGET, 0xABCDEF, 1, 0));
    const RECT part{0, 0, 32, 20};
    check(device->Present(&part));
    ASSERT_EQ(shown.size(), 32u * 20);
    EXPECT_EQ(shownWidth, 32);
    EXPECT_EQ(shown[9 * 32 + 9], 0xFFABCDEFu);
    EXPECT_EQ(shown[9 * 32 + 10], 0xFF112233u);

    direct3d::setPresenter(&window, {});
    clear(0x445566); // the next picture leaves the shown one alone
    Pointer<IDirect3DSurface9> copy;
    check(
        device->CreateOffscreenPlainSurface(width, height, D3DFMT_A8R8G8B8, D3DPOOL_SCRATCH, copy.receive()));
    check(device->GetFrontBufferData(copy.get()));
    D3DLOCKED_RECT locked;
    check(copy->LockRect(&locked, nullptr, D3DLOCK_READONLY));
    EXPECT_EQ(static_cast<const DWORD*>(locked.pBits)[9 * width + 9], 0xFFABCDEFu);
    check(copy->UnlockRect());
}

TEST_F(Stage, ShowsNoMorePicturesThanTheDisplay) {
    parameters.PresentationInterval = D3DPRESENT_INTERVAL_ONE;
    check(device->Reset(&parameters));
    using namespace std::chrono;
    const auto presentSix = [&] { // of which the first waits for nothing
        const auto start = steady_clock::now();
        for (int i = 0; i < 6; ++i) check(device->Present(nullptr));
        return steady_clock::now() - start;
    };
    // Five waits of a sixtieth of a second: 5 * 1000 / 60 = 83 ms in whole numbers. Only a lower
    // bound is tested, so a slow machine doesn't fail it.
    EXPECT_GE(presentSix(), milliseconds(5 * 1000 / 60));
    // Long enough for twelve pictures. A device that kept to a timetable from the start would be
    // behind by then and let the next six through at once.
    std::this_thread::sleep_for(milliseconds(200));
    EXPECT_GE(presentSix(), milliseconds(5 * 1000 / 60)) << "a pause is not made up for";
}

// Geometry streams through one buffer: append locks leave what earlier draws read, a full buffer starts
// afresh.
TEST_F(Stage, StreamsThroughOneBuffer) {
    constexpr UINT capacity = 64, size = sizeof(Vertex);
    Pointer<IDirect3DVertexBuffer9> buffer;
    check(device->CreateVertexBuffer(capacity * size, D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY, 0,
                                     D3DPOOL_DEFAULT, buffer.receive()));
    check(device->SetFVF(vertexFormat));
    check(device->SetStreamSource(0, buffer.get(), 0, size));
    clear();
    UINT position = 0;
    for (int column = 0; column < width; ++column) {
        // A quad takes 6 of the 64 vertices, so ten fit, and column 10, at position 60, is the
        // first to start again at 0. DISCARD asks for fresh contents there, while NOOVERWRITE
        // promises not to touch what earlier draws may still read.
        const bool wraps = position + 6 > capacity;
        if (wraps) position = 0;
        void* data;
        check(buffer->Lock(position * size, 6 * size, &data, wraps ? D3DLOCK_DISCARD : D3DLOCK_NOOVERWRITE));
        const float left = column * 2.0f / width - 1, right = left + 2.0f / width;
        // Differs from column to column and is never 0, so a column whose vertices were
        // overwritten or never drawn gives itself away.
        const D3DCOLOR colour = 0xFF000000 | static_cast<D3DCOLOR>(column * 4 + 1);
        const Vertex quad[] = {{left, 1, 0, colour},  {right, 1, 0, colour},  {left, -1, 0, colour},
                               {right, 1, 0, colour}, {right, -1, 0, colour}, {left, -1, 0, colour}};
        std::copy(std::begin(quad), std::end(quad), static_cast<Vertex*>(data));
        check(buffer->Unlock());
        check(device->DrawPrimitive(D3DPT_TRIANGLELIST, position, 2));
        position += 6;
    }
    const std::vector<DWORD> found = picture();
    for (DWORD column = 0; column < width; ++column) EXPECT_EQ(found[column], column * 4 + 1);
}

TEST_F(Stage, RefusesWhatLiesOutside) {
    Pointer<IDirect3DVertexBuffer9> vertices;
    Pointer<IDirect3DIndexBuffer9> indices;
    Pointer<IDirect3DTexture9> texture;
    Pointer<IDirect3DSurface9> surface;
    void* data;
    EXPECT_LT(device->CreateVertexBuffer(0, 0, 0, D3DPOOL_MANAGED, vertices.receive()), 0);
    check(device->CreateVertexBuffer(3 * sizeof(Vertex), 0, 0, D3DPOOL_MANAGED, vertices.receive()));
    check(device->CreateIndexBuffer(6, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, indices.receive()));
    EXPECT_LT(vertices->Lock(4, 3 * sizeof(Vertex), &data, 0), 0);
    // In 32 bits this offset and size add up to 0x10, which would seem to lie within the buffer,
    // so the range check must not wrap.
    EXPECT_LT(vertices->Lock(0xFFFFFFF0, 0x20, &data, 0), 0);
    device->SetFVF(vertexFormat);
    device->SetStreamSource(0, vertices.get(), 0, sizeof(Vertex));
    device->SetIndices(indices.get());
    // The buffer holds exactly one triangle, so this succeeds. Starting one vertex later, as the
    // next line does, would need vertices 1 to 3 where there are 0 to 2.
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), D3D_OK);
    EXPECT_LT(device->DrawPrimitive(D3DPT_TRIANGLELIST, 1, 1), 0);
    EXPECT_LT(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 0x7FFFFFFF), 0);
    EXPECT_LT(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, 3, 1, 1), 0);
    EXPECT_LT(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, -1, 0, 3, 0, 1), 0);
    device->SetStreamSource(0, vertices.get(), 0, 4); // less than a vertex
    EXPECT_LT(device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1), 0);

    EXPECT_LT(device->CreateTexture(0, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.receive()), 0);
    // At 4 bytes a texel this is 2^35 bytes, which a size reckoned in 32 bits would turn into 0.
    EXPECT_LT(device->CreateTexture(1u << 31, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.receive()),
              0);
    EXPECT_LT(device->CreateTexture(256, 128, 10, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.receive()), 0);
    check(device->CreateTexture(256, 128, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture.receive()));
    // 256 halves eight times down to 1, which makes nine levels, 0 to 8. Hence ten are refused
    // above and level 9 below.
    EXPECT_EQ(texture->GetLevelCount(), 9u);
    EXPECT_LT(texture->GetSurfaceLevel(9, surface.receive()), 0);
    D3DLOCKED_RECT locked;
    const RECT outside{0, 0, 257, 1};
    EXPECT_LT(texture->LockRect(0, &locked, &outside, 0), 0);
    const D3DVIEWPORT9 tooWide{1, 0, width, height, 0, 1};
    EXPECT_LT(device->SetViewport(&tooWide), 0);
    EXPECT_LT(
        device->SetVertexShaderConstantF(255, &locked.pBits ? std::array<float, 8>{}.data() : nullptr, 2), 0);
}

TEST_F(Stage, DrawsIntoTexturesAndReadsThem) {
    Pointer<IDirect3DTexture9> canvas;
    Pointer<IDirect3DSurface9> surface, screen, depth;
    check(device->CreateTexture(32, 32, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT,
                                canvas.receive()));
    check(canvas->GetSurfaceLevel(0, surface.receive()));
    check(device->GetRenderTarget(0, screen.receive()));
    check(device->GetDepthStencilSurface(depth.receive()));
    // The canvas is only cleared, and in colour alone, so it needs no depth. The screen and its
    // depth surface were fetched above to be put back afterwards.
    check(device->SetDepthStencilSurface(nullptr));
    check(device->SetRenderTarget(0, surface.get()));
    D3DVIEWPORT9 viewport;
    check(device->GetViewport(&viewport));
    EXPECT_EQ(viewport.Width, 32u);
    check(device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF0000FF, 1, 0));
    const D3DRECT top{0, 0, 32, 4};
    check(device->Clear(1, &top, D3DCLEAR_TARGET, 0xFFFF0000, 1, 0));
    check(device->SetRenderTarget(0, screen.get()));
    check(device->SetDepthStencilSurface(depth.get()));
    device->SetTexture(0, canvas.get());
    clear();
    fill();
    // The red rows are 4 of 32, an eighth of the texture, and laid over the picture that eighth
    // ends between rows 5 and 6. If the texture came out upside down, both pixels would be blue.
    EXPECT_EQ(pixel(20, 5), 0xFF0000u); // still on top
    EXPECT_EQ(pixel(20, 6), 0x0000FFu);
}

// A target with 8 bits a channel would hold these values to 0..1 and round them. The shader
// multiplies c5 by c6, which is 2 throughout, and doubling these floats is exact, so the result is
// compared without tolerance.
TEST_F(Stage, KeepsFloatsInFloatTargets) {
    Pointer<IDirect3DSurface9> target;
    check(device->CreateRenderTarget(4, 4, D3DFMT_A32B32G32R32F, target.receive()));
    check(device->SetDepthStencilSurface(nullptr));
    check(device->SetRenderTarget(0, target.get()));
    Pointer<ID3DXBuffer> code;
    constexpr std::string_view text = "ps.2.0\nmov r0, c5\nmul r0, r0, c6\nmov oC0, r0\n";
    check(D3DXAssembleShader(text.data(), text.size(), nullptr, 0, code.receive(), nullptr));
    Pointer<IDirect3DPixelShader9> shader;
    check(device->CreatePixelShader(static_cast<const DWORD*>(code->GetBufferPointer()), shader.receive()));
    check(device->SetPixelShader(shader.get()));
    const float constants[] = {1000.25f, -3, 1e-6f, 0.5f, 2, 2, 2, 2};
    check(device->SetPixelShaderConstantF(5, constants, 2));
    fill();
    D3DLOCKED_RECT locked;
    const RECT last{3, 3, 4, 4};
    check(target->LockRect(&locked, &last, D3DLOCK_READONLY));
    const auto* found = static_cast<const float*>(locked.pBits);
    EXPECT_EQ(std::vector<float>(found, found + 4), (std::vector<float>{2000.5f, -6, 2e-6f, 1}));
    check(target->UnlockRect());
}
