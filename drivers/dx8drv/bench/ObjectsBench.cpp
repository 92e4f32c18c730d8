/*
 * Draws the same grid of textured spheres through the engine and through plain OpenGL and compares
 * the median times of their frames. Both scenes take geometry, places and textures from the shared
 * mesh, getPlace and makeTexture, so a change to those reaches both. The engine's scene is built
 * first, because the plain one derives its projection from that camera. At the end one pixel of
 * each picture is compared, lest the times belong to different images.
 */
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "platform/direct3d/Context.h"
#include "platform/direct3d/bench/PlainOpenGL.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numbers>

// A frame of 10,000 objects with 100 triangles and one of 20 materials each, as the engine draws it and, as a
// measure, in plain OpenGL with everything prepared as well as it can be.

namespace {

constexpr int WIDTH = 1024, HEIGHT = 768, OBJECTS = 10'000, MATERIALS = 20, TEXTURE_SIZE = 64;
// Ten slices by five rings make 50 quads, hence 100 triangles. Doubled seam vertices bring the
// corners to 11 * 6 = 66.
constexpr int SLICES = 10, RINGS = 5;

// PlainScene uploads this layout as it stands: its attribute pointers count on the texture
// coordinates lying 24 bytes in, behind two vectors of three floats.
struct Vertex {
    M_Vector3 position, normal;
    M_Vector2 uv;
};
// A sphere of radius 1 made of rings from pole to pole. The first and last slice of a ring share a
// place but not their u, 0 and 1, which closes the texture around the seam.
struct Mesh {
    Mesh() {
        for (int ring = 0; ring <= RINGS; ++ring)
            for (int slice = 0; slice <= SLICES; ++slice) {
                const float u = float(slice) / SLICES, v = float(ring) / RINGS;
                const float turn = 2 * std::numbers::pi_v<float> * u, down = std::numbers::pi_v<float> * v;
                const M_Vector3 place(std::cos(turn) * std::sin(down), std::cos(down),
                                      std::sin(turn) * std::sin(down));
                // On a sphere of radius 1 around the origin the place is also the normal.
                vertices.push_back({place, place, {u, v}});
            }
        for (int ring = 0; ring < RINGS; ++ring)
            for (int slice = 0; slice < SLICES; ++slice) {
                // Two neighbouring corners lie one index apart, two rings SLICES + 1. The first
                // quad has a = 0 and b = 11 and becomes the triangles 0, 1, 11 and 1, 12, 11.
                const int a = ring * (SLICES + 1) + slice, b = a + SLICES + 1;
                for (const int index : {a, a + 1, b, a + 1, b + 1, b})
                    indices.push_back(std::uint16_t(index));
            }
    }
    std::vector<Vertex> vertices;
    std::vector<std::uint16_t> indices;
};
const Mesh mesh;

// A grid of 125 columns and 80 rows, one unit apart: object 0 stands at (-62, 40, 70), object 9999
// at (62, -39, 70).
M_Vector3 getPlace(int object) { return {float(object % 125) - 62, 40 - float(object / 125), 70}; }
// Makes spheres 0.8 across, so that neighbours in the grid do not touch.
constexpr float SIZE = 0.4f;

G_Image makeTexture(int number) {
    G_Image image(TEXTURE_SIZE, TEXTURE_SIZE);
    for (int i = 0; i < TEXTURE_SIZE * TEXTURE_SIZE; ++i) {
        // A chessboard of squares 16 texels wide. i / 16 holds four steps for each full row, an
        // even number, so its lowest bit depends on the column alone; the other term supplies the
        // row.
        const int square = (i / 16 ^ i / TEXTURE_SIZE / 16) & 1;
        // With numbers up to 19 the products reach 228 and 171, so no channel wraps around.
        image.getPixels()[i] =
            G_Color(std::uint8_t(number * 12), std::uint8_t(square * 255), std::uint8_t(255 - number * 9));
    }
    return image;
}

// The scene as a user of the engine would build it, with a mesh of its own for each object
// although all have the same contents.
class EngineScene {
public:
    EngineScene() {
        m_driver.init();
        m_device.getFirstCPUDriver()->init();
        m_driver.setWindowMode(nullptr, WIDTH, HEIGHT, P_DisplayMode::MULTISAMPLE_NONE);
        for (int i = 0; i < MATERIALS; ++i) {
            const G_Image texture = makeTexture(i);
            m_maps[i].construct(&texture, nullptr);
            m_maps[i].validate();
            P_MaterialHelpers::makeTextureTransparent(&m_materials[i], P_Material::FILTER_BILINEAR_MIPMAPPED,
                                                      false, false, false);
            m_materials[i].setTexture(0, &m_maps[i]);
        }
        // Made at full size at once, so that no object moves in memory after it has been added to
        // the scene.
        m_objects = std::vector<P_VirtualObject>(OBJECTS);
        for (int i = 0; i < OBJECTS; ++i) {
            P_VirtualObject& object = m_objects[i];
            object.setPrimitiveCount(1);
            P_TriangleMesh& target = *object.createTriangleMesh(
                0, &m_materials[i % MATERIALS], P_VertexFormat::constructFromOldVertexFormat(0x31));
            target.allocate(unsigned(mesh.indices.size() / 3), unsigned(mesh.vertices.size()), false);
            for (unsigned k = 0; k < mesh.vertices.size(); ++k) {
                // The size is worked into the vertices, as PlainScene::upload does, so neither
                // side needs a scaling matrix.
                target.getVertexBuffer().setPosition(k, mesh.vertices[k].position * SIZE);
                target.getVertexBuffer().setNormal(k, mesh.vertices[k].normal);
                target.getVertexBuffer().setTextureCoordinate(0, k, mesh.vertices[k].uv);
            }
            for (unsigned k = 0; k < mesh.indices.size(); k += 3)
                target.getTriangleBuffer().setVertexIndices(k / 3, mesh.indices[k], mesh.indices[k + 1],
                                                            mesh.indices[k + 2]);
            object.setPosition(getPlace(i));
            object.addTo(&m_scene);
        }
        m_camera.addTo(&m_scene);
    }

    void drawFrame() {
        m_driver.clear({32, 48, 64}, P_Driver::CLEAR_ALL);
        m_driver.beginScene();
        m_scene.render(&m_camera);
        m_driver.endScene();
        // Waits until the drawing is done. Without it the clock would stop when the commands have
        // been issued, not when they have been carried out.
        glFinish();
    }

    G_Color getMiddle() {
        G_Image image;
        m_driver.getBackBuffer(image);
        return image.getPixel(WIDTH / 2, HEIGHT / 2);
    }
    const P_Camera& getCamera() const { return m_camera; }

private:
    // The order counts: the driver is taken from the device above it, and the objects, being last,
    // are destroyed before the scene, materials and maps they were given.
    P_Device m_device;
    P_Driver& m_driver = *m_device.getFirstDriver();
    P_Map m_maps[MATERIALS];
    P_Material m_materials[MATERIALS];
    P_Scene m_scene;
    P_Camera m_camera;
    std::vector<P_VirtualObject> m_objects;
};

// The measure for the engine: one loop with a matrix, a texture, a vertex array and a draw call
// for each object. All else is set up in the constructor and stays as it is in the context.
class PlainScene {
public:
    explicit PlainScene(const P_Camera& camera) : m_context(direct3d::Context::create()) {
        // The context must be current before any of the OpenGL calls that follow.
        m_context->use();
        plain::makeTarget(WIDTH, HEIGHT);
        makeProgram();
        for (int i = 0; i < OBJECTS; ++i) m_meshes.push_back(upload());
        for (int i = 0; i < MATERIALS; ++i) m_textures.push_back(load(makeTexture(i)));
        // Carries Direct3D's clip space over to OpenGL's. Depth z becomes 2z - w, so 0 to w turns
        // into -w to w; y is flipped; and 1 / WIDTH is half a pixel, as the whole width spans 2.
        // The camera is not moved from where it was made, so no view matrix appears.
        m_toScreen = camera.getProjectionMatrix() * M_Matrix4({1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 2, 0},
                                                              {1.0f / WIDTH, 1.0f / HEIGHT, -1, 1});
        glViewport(0, 0, WIDTH, HEIGHT);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LEQUAL);
        glEnable(GL_CULL_FACE);
        glClearColor(32 / 255.0f, 48 / 255.0f, 64 / 255.0f, 1);
    }

    void drawFrame() {
        // The engine draws between two of these frames, so the context is made current anew.
        m_context->use();
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (int i = 0; i < OBJECTS; ++i) {
            M_Matrix4 toWorld;
            // Objects are neither turned nor scaled, so the row with the translation is all that
            // differs.
            toWorld[3] = {getPlace(i), 1};
            const M_Matrix4 matrix = toWorld * m_toScreen;
            // Vectors are multiplied from the left here, and the rows lie one after another.
            // OpenGL reads them as its columns, which is the same product, so nothing is
            // transposed.
            glUniformMatrix4fv(m_toClip, 1, GL_FALSE, &matrix[0].x);
            glBindTexture(GL_TEXTURE_2D, m_textures[i % MATERIALS]);
            glBindVertexArray(m_meshes[i]);
            glDrawElements(GL_TRIANGLES, GLsizei(mesh.indices.size()), GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    }

    G_Color getMiddle() {
        m_context->use();
        G_Color pixel;
        // The flipped y puts the top of the picture into OpenGL's lowest row. Counting from the
        // bottom here thus meets the same pixel as getPixel does for the engine.
        glReadPixels(WIDTH / 2, HEIGHT / 2, 1, 1, GL_BGRA, GL_UNSIGNED_BYTE, &pixel);
        return pixel;
    }

private:
    void makeProgram() {
        const GLuint program = plain::makeProgram(plain::VertexText, plain::PixelText);
        m_toClip = glGetUniformLocation(program, "toClip");
    }

    static GLuint upload() {
        std::vector<Vertex> vertices = mesh.vertices;
        for (Vertex& vertex : vertices) vertex.position *= SIZE;
        GLuint array, buffers[2];
        glGenVertexArrays(1, &array);
        // The vertex array must be bound first: it records the index buffer bound below and, with
        // each attribute pointer, the vertex buffer bound at that moment.
        glBindVertexArray(array);
        glGenBuffers(2, buffers);
        glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Vertex)), vertices.data(),
                     GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(mesh.indices.size() * 2), mesh.indices.data(),
                     GL_STATIC_DRAW);
        glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
        // Twelve bytes each for position and normal come before it. The normal is uploaded but has
        // no attribute.
        glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(24));
        glEnableVertexAttribArray(0);
        glEnableVertexAttribArray(1);
        return array;
    }

    static GLuint load(const G_Image& image) {
        GLuint texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, TEXTURE_SIZE, TEXTURE_SIZE, 0, GL_BGRA, GL_UNSIGNED_BYTE,
                     image.getPixels());
        glGenerateMipmap(GL_TEXTURE_2D);
        // Linear within one level, the nearest one chosen. It needs the levels generated above;
        // without them the texture would be incomplete.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
        return texture;
    }

    std::shared_ptr<direct3d::Context> m_context;
    M_Matrix4 m_toScreen;
    GLint m_toClip = -1;
    std::vector<GLuint> m_meshes, m_textures;
};

// They draw in turns, so that whatever else the machine does meets both; "ratio" is that of the median
// frames.
void objectsBesidePlainOpenGl(benchmark::State& state) {
    EngineScene engine;
    PlainScene plain(engine.getCamera());
    std::vector<double> engineTimes, plainTimes;
    const auto time = [](auto& scene, std::vector<double>& times) {
        const auto start = std::chrono::steady_clock::now();
        scene.drawFrame();
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    };
    for (auto _ : state) {
        time(engine, engineTimes);
        time(plain, plainTimes);
    }
    const auto median = [](std::vector<double>& times) {
        // Finds the middle value by partly reordering the vector, which does not change the result
        // of a later call. Of 20 times it takes the one at index 10, the upper of the middle two.
        // An empty vector is not allowed.
        std::ranges::nth_element(times, times.begin() + std::ptrdiff_t(times.size() / 2));
        return times[times.size() / 2];
    };
    state.counters["engine_ms"] = median(engineTimes);
    state.counters["plain_ms"] = median(plainTimes);
    state.counters["ratio"] = median(engineTimes) / median(plainTimes);
    const G_Color a = engine.getMiddle(), b = plain.getMiddle();
    // Leaves room for small differences in rounding, such as 2 in each channel.
    if (std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 6)
        state.SkipWithError("the pictures differ");
}
// Real time is what counts, since waiting in glFinish need not use the processor.
BENCHMARK(objectsBesidePlainOpenGl)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

} // namespace
