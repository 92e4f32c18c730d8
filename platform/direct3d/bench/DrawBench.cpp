/*
 * Times the same scene through the Direct3D 9 device and through bare OpenGL calls, then reports
 * the median of both and their quotient. The two scene classes share the meshes, texture pixels
 * and matrices made by the free functions, so what differs is the calls that upload and draw them.
 * The constructors upload everything once, outside the measured loop, and drawFrame then draws
 * from it in the same order. At the end the middle pixels of both pictures are compared, and a
 * difference fails the run.
 */
#include "platform/direct3d/Context.h"
#include "platform/direct3d/Direct3D9.h"
#include "platform/direct3d/Program.h"
#include "platform/direct3d/Utilities.h"
#include "platform/direct3d/bench/PlainOpenGL.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <numbers>

// One frame of 10,000 small textured meshes and a million triangles in buffers of at most 65,535 vertices,
// drawn through the device and, as a measure, in plain OpenGL with everything prepared as well as it can be.

namespace {

constexpr int width = 1600, height = 1200;
constexpr int smallCount = 10'000, textureCount = 64, textureSize = 128;

struct Vertex {
    float x, y, z, u, v;
};

struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<WORD> indices;
};

// A grid of (slices + 1) * (rings + 1) vertices from pole to pole. The first and last vertex of a
// ring share a place but have u = 0 and u = 1, so that the texture closes properly. Indices are
// WORDs, which allows at most 65,536 vertices.
Mesh sphere(int slices, int rings) {
    Mesh mesh;
    for (int ring = 0; ring <= rings; ++ring) {
        for (int slice = 0; slice <= slices; ++slice) {
            const float u = static_cast<float>(slice) / static_cast<float>(slices);
            const float v = static_cast<float>(ring) / static_cast<float>(rings);
            const float turn = 2 * std::numbers::pi_v<float> * u, down = std::numbers::pi_v<float> * v;
            mesh.vertices.push_back(
                {std::cos(turn) * std::sin(down), std::cos(down), std::sin(turn) * std::sin(down), u, v});
        }
    }
    for (int ring = 0; ring < rings; ++ring) {
        for (int slice = 0; slice < slices; ++slice) {
            // a is a vertex and b the one below it in the next ring. In sphere(6, 4), ring 1 and
            // slice 2 give a = 9 and b = 16, hence the triangles 9, 10, 16 and 10, 17, 16. Both
            // scenes cull back faces, so this winding has to stay.
            const int a = ring * (slices + 1) + slice, b = a + slices + 1;
            for (int index : {a, a + 1, b, a + 1, b + 1, b}) mesh.indices.push_back(static_cast<WORD>(index));
        }
    }
    return mesh;
}

const Mesh& smallMesh() {
    static const Mesh mesh = sphere(6, 4); // 48 triangles
    return mesh;
}
const Mesh& largeMesh() {
    static const Mesh mesh = sphere(250, 250); // 125,000 triangles, 63,001 vertices
    return mesh;
}
constexpr int largeCount = 8;

// A matrix for row vectors: size on the diagonal, position in the last row. The small meshes make
// 80 rows of 125 at z = 20, the large ones 2 rows of 4 behind them at z = 24. Small mesh 126 is in
// column 1 of row 1, at x = -15.5 + 0.25 = -15.25 and y = 10 - 0.25 = 9.75.
D3DMATRIX place(int index, bool isSmall) {
    const int columns = isSmall ? 125 : 4;
    const float size = isSmall ? 0.1f : 1.5f, step = isSmall ? 0.25f : 4;
    const auto x = static_cast<float>(index % columns), y = static_cast<float>(index / columns);
    const float left = -static_cast<float>(columns - 1) * step / 2, top = isSmall ? 10 : 2;
    return {{{size, 0, 0, 0},
             {0, size, 0, 0},
             {0, 0, size, 0},
             {left + x * step, top - y * step, isSmall ? 20.f : 24.f, 1}}};
}

// Maps z = 1 to depth 0 and z = 100 to depth 1, the range of Direct3D; the 1 in the third row
// hands z on as w. The factors 1.2 and 1.6 stand in the ratio of height to width, which keeps the
// spheres round.
D3DMATRIX projection() {
    constexpr float nearest = 1, farthest = 100, depth = farthest / (farthest - nearest);
    return {{{1.2f, 0, 0, 0}, {0, 1.6f, 0, 0}, {0, 0, depth, 1}, {0, 0, -depth * nearest, 0}}};
}

std::vector<DWORD> texturePixels(int number) {
    std::vector<DWORD> pixels;
    for (int i = 0; i < textureSize * textureSize; ++i) {
        // Squares of 16 texels. A row has 8 * 16 texels, so whole rows add an even number to i /
        // 16 and its lowest bit depends on the column alone. With numbers up to 63, red reaches
        // 252 and blue falls to 66, both within a byte.
        const int square = (i / 16 ^ i / textureSize / 16) & 1;
        pixels.push_back(D3DCOLOR_ARGB(255, number * 4, square * 255, 255 - number * 3));
    }
    return pixels;
}

using direct3d::Pointer;

class DeviceScene {
public:
    DeviceScene() {
        auto direct3d = Pointer<IDirect3D9>::adopt(Direct3DCreate9(D3D_SDK_VERSION));
        D3DPRESENT_PARAMETERS parameters{};
        parameters.BackBufferWidth = width;
        parameters.BackBufferHeight = height;
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.EnableAutoDepthStencil = TRUE;
        parameters.AutoDepthStencilFormat = D3DFMT_D24X8;
        direct3d->CreateDevice(0, D3DDEVTYPE_HAL, nullptr, 0, &parameters, m_device.receive());
        for (int i = 0; i < smallCount; ++i) m_small.push_back(upload(smallMesh()));
        for (int i = 0; i < largeCount; ++i) m_large.push_back(upload(largeMesh()));
        for (int i = 0; i < textureCount; ++i) m_textures.push_back(makeTexture(i));
        const D3DMATRIX perspective = projection();
        m_device->SetTransform(D3DTS_PROJECTION, &perspective);
        m_device->SetRenderState(D3DRS_LIGHTING, FALSE);
        m_device->SetSamplerState(0, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
        m_device->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
        m_device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    }

    void drawFrame() {
        m_device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0xFF203040, 1, 0);
        m_device->BeginScene();
        for (int i = 0; i < smallCount; ++i) draw(m_small[i], smallMesh(), i, true);
        for (int i = 0; i < largeCount; ++i) draw(m_large[i], largeMesh(), i, false);
        m_device->EndScene();
        // Waits until the drawing is done; without it the time would cover little more than
        // handing over the commands.
        glFinish();
    }

    DWORD middlePixel() {
        Pointer<IDirect3DSurface9> target;
        m_device->GetRenderTarget(0, target.receive());
        const RECT part{width / 2, height / 2, width / 2 + 1, height / 2 + 1};
        D3DLOCKED_RECT locked;
        target->LockRect(&locked, &part, D3DLOCK_READONLY);
        const DWORD pixel = *static_cast<const DWORD*>(locked.pBits);
        target->UnlockRect();
        return pixel;
    }

private:
    struct Buffers {
        Pointer<IDirect3DVertexBuffer9> vertices;
        Pointer<IDirect3DIndexBuffer9> indices;
    };

    Buffers upload(const Mesh& mesh) {
        Buffers buffers;
        const auto vertexBytes = static_cast<UINT>(mesh.vertices.size() * sizeof(Vertex));
        const auto indexBytes = static_cast<UINT>(mesh.indices.size() * sizeof(WORD));
        m_device->CreateVertexBuffer(vertexBytes, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED,
                                     buffers.vertices.receive());
        m_device->CreateIndexBuffer(indexBytes, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_MANAGED,
                                    buffers.indices.receive());
        void* data;
        buffers.vertices->Lock(0, 0, &data, 0);
        std::memcpy(data, mesh.vertices.data(), vertexBytes);
        buffers.vertices->Unlock();
        buffers.indices->Lock(0, 0, &data, 0);
        std::memcpy(data, mesh.indices.data(), indexBytes);
        buffers.indices->Unlock();
        return buffers;
    }

    Pointer<IDirect3DTexture9> makeTexture(int number) {
        Pointer<IDirect3DTexture9> texture;
        // Zero levels asks for the whole chain down to 1 x 1. Only level 0 is loaded below, and
        // D3DXFilterTexture makes the others from it, so it has to come last.
        m_device->CreateTexture(textureSize, textureSize, 0, 0, D3DFMT_X8R8G8B8, D3DPOOL_MANAGED,
                                texture.receive());
        Pointer<IDirect3DSurface9> surface;
        texture->GetSurfaceLevel(0, surface.receive());
        const RECT whole{0, 0, textureSize, textureSize};
        D3DXLoadSurfaceFromMemory(surface.get(), nullptr, texturePixels(number).data(), D3DFMT_X8R8G8B8,
                                  textureSize * 4, &whole, D3DX_FILTER_NONE);
        D3DXFilterTexture(texture.get(), D3DX_FILTER_BOX);
        return texture;
    }

    void draw(const Buffers& buffers, const Mesh& mesh, int index, bool isSmall) {
        const D3DMATRIX world = place(index, isSmall);
        m_device->SetTransform(D3DTS_WORLD, &world);
        m_device->SetTexture(0, m_textures[index % textureCount].get());
        m_device->SetFVF(D3DFVF_XYZ | 1 << D3DFVF_TEXCOUNT_SHIFT);
        m_device->SetStreamSource(0, buffers.vertices.get(), 0, sizeof(Vertex));
        m_device->SetIndices(buffers.indices.get());
        m_device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, static_cast<UINT>(mesh.vertices.size()), 0,
                                       static_cast<UINT>(mesh.indices.size() / 3));
    }

    Pointer<IDirect3DDevice9> m_device;
    std::vector<Buffers> m_small, m_large;
    std::vector<Pointer<IDirect3DTexture9>> m_textures;
};

class PlainScene {
public:
    PlainScene() : m_context(direct3d::Context::create()) {
        // The context has to be in use before the first OpenGL call. The target, program and
        // states set here stay in force in it, so drawFrame doesn't set them again.
        m_context->use();
        plain::makeTarget(width, height);
        makeProgram();
        for (int i = 0; i < smallCount; ++i) m_small.push_back(upload(smallMesh()));
        for (int i = 0; i < largeCount; ++i) m_large.push_back(upload(largeMesh()));
        for (int i = 0; i < textureCount; ++i) m_textures.push_back(makeTexture(i));
        glViewport(0, 0, width, height);
        glEnable(GL_DEPTH_TEST);
        // This and the culling match the defaults of a Direct3D device, which DeviceScene leaves
        // alone. The clear colour is its 0xFF203040 in fractions: 0.125 * 255 rounds to 32 = 0x20.
        glDepthFunc(GL_LEQUAL);
        glEnable(GL_CULL_FACE);
        glClearColor(0.125f, 0.1875f, 0.25f, 1);
    }

    void drawFrame() {
        // The device draws between two frames of this scene, so the context has to be taken back
        // each time.
        m_context->use();
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (int i = 0; i < smallCount; ++i) draw(m_small[i], smallMesh(), i, true);
        for (int i = 0; i < largeCount; ++i) draw(m_large[i], largeMesh(), i, false);
        glFinish();
    }

    DWORD middlePixel() {
        m_context->use();
        DWORD pixel = 0;
        // Row 600 from the bottom is row 600 from the top in the device's picture, because draw
        // turns this one over. The target has no alpha, so OpenGL fills in 255; the comparison in
        // the benchmark includes that top byte.
        glReadPixels(width / 2, height / 2, 1, 1, GL_BGRA, GL_UNSIGNED_BYTE, &pixel);
        return pixel;
    }

private:
    void makeProgram() {
        const GLuint program = plain::makeProgram(plain::VertexText, plain::PixelText);
        m_toClip = glGetUniformLocation(program, "toClip");
    }

    GLuint upload(const Mesh& mesh) {
        GLuint array, buffers[2];
        glGenVertexArrays(1, &array);
        // Bound first because the array records the index buffer's binding and the attribute
        // layout; draw then needs to bind only the array.
        glBindVertexArray(array);
        glGenBuffers(2, buffers);
        glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.vertices.size() * sizeof(Vertex)),
                     mesh.vertices.data(), GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.indices.size() * sizeof(WORD)),
                     mesh.indices.data(), GL_STATIC_DRAW);
        glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
        glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(12));
        glEnableVertexAttribArray(0);
        glEnableVertexAttribArray(1);
        return array;
    }

    GLuint makeTexture(int number) {
        GLuint texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, textureSize, textureSize, 0, GL_BGRA, GL_UNSIGNED_BYTE,
                     texturePixels(number).data());
        glGenerateMipmap(GL_TEXTURE_2D);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
        return texture;
    }

    void draw(GLuint array, const Mesh& mesh, int index, bool isSmall) {
        // From Direct3D's clip space to OpenGL's: y is flipped, depth becomes 2 * z - w, and the
        // picture moves by half a pixel, 1 / 1600 of a range of 2, as Direct3D 9 centres pixels on
        // whole coordinates. The flip also reverses the winding, so clockwise front faces meet
        // OpenGL's counterclockwise default.
        static const D3DMATRIX toOpenGl{
            {{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 2, 0}, {1.0f / width, 1.0f / height, -1, 1}}};
        static const D3DMATRIX perspective = direct3d::multiply(projection(), toOpenGl);
        const D3DMATRIX matrix = direct3d::multiply(place(index, isSmall), perspective);
        // Not transposed: the rows of a matrix for row vectors lie in memory just as the columns
        // of one for column vectors, which the shader's toClip * position expects.
        glUniformMatrix4fv(m_toClip, 1, GL_FALSE, matrix.m[0]);
        glBindTexture(GL_TEXTURE_2D, m_textures[index % textureCount]);
        glBindVertexArray(array);
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(mesh.indices.size()), GL_UNSIGNED_SHORT, nullptr);
    }

    std::shared_ptr<direct3d::Context> m_context;
    GLint m_toClip = -1;
    std::vector<GLuint> m_small, m_large, m_textures;
};

// Both draw in turns, so that whatever else the machine does meets both; "ratio" is that of the median
// frames.
void deviceBesidePlainOpenGl(benchmark::State& state) {
    DeviceScene device;
    PlainScene plain;
    std::vector<double> deviceTimes, plainTimes;
    auto time = [](auto& scene, std::vector<double>& times) {
        const auto start = std::chrono::steady_clock::now();
        scene.drawFrame();
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    };
    for (auto _ : state) {
        time(device, deviceTimes);
        time(plain, plainTimes);
    }
    auto median = [](std::vector<double>& times) {
        // Of 30 times this takes index 15, the upper of the two middle ones. It reorders the
        // vector, which doesn't change the result of a second call, and needs at least one entry,
        // which the fixed number of iterations provides.
        std::ranges::nth_element(times, times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2));
        return times[times.size() / 2];
    };
    state.counters["device_ms"] = median(deviceTimes);
    state.counters["plain_ms"] = median(plainTimes);
    state.counters["ratio"] = median(deviceTimes) / median(plainTimes);
    if (device.middlePixel() != plain.middlePixel()) state.SkipWithError("the pictures differ");
}
BENCHMARK(deviceBesidePlainOpenGl)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(30);

} // namespace
