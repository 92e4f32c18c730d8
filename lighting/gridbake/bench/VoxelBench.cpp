/*
 * Times two ways of measuring the same light in alternation and reports the cells per second of
 * both and the ratio of their medians. Level builds the scene on a Direct3D device; PlainLighting
 * copies triangles, pictures and lightmaps out of it once and from then on works in an OpenGL
 * context of its own. For each cell it draws six faces side by side, weighs them with a mask and
 * halves the picture until 4 x 4 sums are left of each face. At the end these are added up for the
 * last cell, and the run counts as failed if they do not match the record of the other way.
 */
#include "lighting/gridbake/VoxelLighting.h"
#include "platform/direct3d/Context.h"
#include "platform/direct3d/bench/PlainOpenGL.h"
#include "render/dxshim/Direct3D.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Source.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <numbers>

// The light at ten places of a room: measured as the program does it and, beside it, with the same pictures
// and sums in plain OpenGL, where everything is prepared as well as it can be.

using namespace gridbake;

namespace {

constexpr int Size = 256, Width = 6 * Size, CellCount = VoxelLighting::CellsAtOnce;

struct Level {
    Level() {
        useSharedDB(testkit::source("samples/shareddb"));
        KV_SharedDB::createInstance();
        document.createKavroLevelEntities();
        buildTwoRooms(document);
        for (KV_LevelEntity* const entity : document.accessLevel()->getTopLevelChildren())
            if (dynamic_cast<KV_LevelEntityMesh*>(entity)) document.accessSelection()->add(entity);
        document.accessLevel()->handleParenting(true);
        scene.prepareScene(document);
        scene.setStates();
        scene.rooms[0]->links.clear(); // the hall alone: which rooms are in view is no part of the comparison
        // Two rows of five places, one apart: the eighth, i = 7, stands at (0, 1.5, -5).
        for (int i = 0; i < CellCount; ++i) places.emplace_back(float(i % 5) - 2, 1.5f, float(i / 5) - 6);
    }

    // The order of these members counts: the device is created from direct3D, and scene and
    // document are destroyed before it.
    D::Direct3D direct3D;
    D::Device* const device = direct3D.createDevice(nullptr, 64, 64, D::Direct3D::Windowed);
    KV_Document document;
    Scene scene;
    std::vector<M_Vector3> places;
};

// All copying, uploading and compiling is done in the constructor, so that compute() has only
// drawing, summing and reading back to do.
class PlainLighting {
public:
    explicit PlainLighting(Level& level) : m_places(level.places) {
        // Comes first because it locks a Direct3D texture, before the own context is made current,
        // and because it fills the batches and lightmaps that upload() needs.
        takeScene(level);
        m_context = direct3d::Context::create();
        m_context->use();
        glGenVertexArrays(1, &m_array);
        // A core context needs a vertex array for every draw, even for the passes that read no
        // buffer. This one stays bound for good.
        glBindVertexArray(m_array);
        for (const Target target : {Picture, FirstHalf, SecondHalf, Results}) makeTarget(target);
        makeMask();
        makePrograms();
        for (Batch& batch : m_batches) upload(batch);
        glEnable(GL_CULL_FACE);
    }

    std::vector<float> compute() {
        // The other measurement runs between two calls, so the own context has to be made current
        // again.
        m_context->use();
        for (int cell = 0; cell < CellCount; ++cell) {
            glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffers[Picture]);
            glEnable(GL_DEPTH_TEST);
            glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
            for (int face = 0; face < 6; ++face) draw(m_places[std::size_t(cell)], face);
            glDisable(GL_DEPTH_TEST);
            for (int pass = 0; pass < 2; ++pass) reduce(cell, pass);
        }
        std::vector<float> texels(std::size_t(24 * 8 * CellCount * 4));
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffers[Results]);
        // Each cell has 8 rows of 24 texels, four for each of its passes. Reading them waits until
        // all is drawn, so the time of this call covers the graphics card's work as well.
        glReadPixels(0, 0, 24, 8 * CellCount, GL_RGBA, GL_FLOAT, texels.data());
        return texels;
    }

private:
    // The values are indices into m_textures and m_framebuffers, and reduce() reckons with those
    // of the two halves.
    enum Target { Picture, FirstHalf, SecondHalf, Results };
    // All triangles of one material, drawn with one call. A vertex takes seven floats: three for
    // the position, two for the picture and two for the lightmap.
    struct Batch {
        const KV_Material* material;
        std::vector<float> vertices;
        G_Image picture;
        GLuint buffer = 0, texture = 0, lightmaps = 0;
    };

    // Builds a room of its own from the mesh and sorts its triangles by material. A lightmap is
    // added to the atlases before coordinates are mapped into it, and the textures are made when
    // all lightmaps are in.
    void takeScene(Level& level) {
        Room room(level.scene.rooms[0]->mesh);
        room.buildScene();
        LightmapAtlases atlases(*level.document.getLightmaps());
        for (const SceneTriangle& triangle : room.triangles) {
            atlases.add(triangle.lightmap);
            auto batch = std::ranges::find(m_batches, triangle.material, &Batch::material);
            if (batch == m_batches.end()) {
                // Insertion can move all batches, so the iterator is taken anew from what it
                // returns.
                batch = m_batches.insert(
                    batch,
                    {triangle.material, {}, G_Image(*triangle.material->getTexture()->getImage(), true)});
            }
            for (int i = 0; i < 3; ++i) {
                const M_Vector3& corner = triangle.corners[i];
                const M_Vector2& uv = triangle.textureUVs[i];
                const M_Vector2 light =
                    atlases.mapUV(triangle.lightmapUVs[i], atlases.find(triangle.lightmap));
                batch->vertices.insert(batch->vertices.end(),
                                       {corner.x, corner.y, corner.z, uv.x, uv.y, light.x, light.y});
            }
        }
        const auto textures = atlases.createTextures();
        D3DLOCKED_RECT locked;
        textures.at(0)->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
        const auto* const texels = static_cast<const float*>(locked.pBits);
        // Copies the first atlas as one block. This relies on its being 512 x 512 texels of four
        // floats with no gaps between the rows, the size that upload() passes on too.
        m_lightmaps.assign(texels, texels + 512 * 512 * 4);
        textures[0]->UnlockRect(0);
    }

    void makeTarget(Target target) {
        // The results are 6 faces of 4 texels wide and 8 rows high per cell, 24 x 80 for ten
        // cells. The others hold a whole picture, though the halves fill only a part of theirs.
        const int width = target == Results ? 24 : Width, height = target == Results ? 8 * CellCount : Size;
        m_textures[target] = makeTexture(GL_RGBA32F, width, height, GL_RGBA, GL_FLOAT, nullptr);
        glGenFramebuffers(1, &m_framebuffers[target]);
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffers[target]);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_textures[target], 0);
        if (target != Picture) return;
        glFramebufferTexture2D(
            GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D,
            makeTexture(GL_DEPTH24_STENCIL8, width, height, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, nullptr),
            0);
    }

    // Leaves the new texture bound, which upload() relies on when it makes the mipmaps.
    static GLuint makeTexture(GLint format, int width, int height, GLenum channels, GLenum type,
                              const void* texels) {
        GLuint texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, channels, type, texels);
        // By default OpenGL expects mipmaps, and a texture without them would count as incomplete.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        return texture;
    }

    // Holds for each pixel of the six faces what its light counts: in rgb its direction times its
    // share of the sphere, in alpha the share alone, both scaled by the constants of the first
    // spherical harmonics.
    void makeMask() {
        std::vector<float> texels;
        for (int j = 0; j < Size; ++j)
            for (int i = 0; i < Width; ++i) {
                const float u = (float(i % Size) + 0.5f) * 2 / Size - 1, v = 1 - (float(j) + 0.5f) * 2 / Size;
                // A pixel has an area of 4 / 256 / 256 on a face at distance 1, and the third
                // power of the distance makes a solid angle of it. In the middle that is about
                // 0.000061, in a corner, at a distance of nearly 1.73, about a fifth of it.
                const float distance = std::sqrt(u * u + v * v + 1),
                            share = 4.0f / Size / Size / (distance * distance * distance);
                // Divided by the distance once more, because (u, v, 1) is that long and only the
                // direction is to count.
                const M_Vector3 direction =
                    M_Vector3(u, v, 1) * cubeFaceBasis(i / Size) *
                    (share / distance * std::sqrt(3 / (4 * std::numbers::pi_v<float>)));
                texels.insert(texels.end(), {direction.x, direction.y, direction.z,
                                             share * std::sqrt(1 / (4 * std::numbers::pi_v<float>))});
            }
        m_mask = makeTexture(GL_RGBA32F, Width, Size, GL_RGBA, GL_FLOAT, texels.data());
    }

    static GLuint makeProgram(const char* vertexText, const std::string& pixelText) {
        const std::string version = "#version 330 core\n";
        const GLuint program =
            plain::makeProgram((version + vertexText).c_str(), (version + pixelText).c_str());
        // Sets the uniform of the program in use, so plain::makeProgram has to leave the new one
        // in use. Samplers start at unit 0, which is right for "first". Where a program does not
        // use "second" the location is -1, and OpenGL ignores the call.
        glUniform1i(glGetUniformLocation(program, "second"), 1);
        return program;
    }

    void makePrograms() {
        m_draw = makeProgram(R"(uniform mat4 toClip;
            layout(location = 0) in vec3 position;
            layout(location = 1) in vec2 coordinates;
            layout(location = 2) in vec2 light;
            out vec2 uv, lightUV;
            void main() { gl_Position = toClip * vec4(position, 1.0); uv = coordinates; lightUV = light; })",
                             R"(uniform sampler2D first, second;
            in vec2 uv, lightUV;
            out vec4 colour;
            void main() { colour = texture(first, uv) * texture(second, lightUV); })");
        m_toClip = glGetUniformLocation(m_draw, "toClip");
        // One triangle with corners at (-1, -1), (3, -1) and (-1, 3) covers the whole viewport and
        // needs no vertex buffer.
        constexpr const char* whole = "void main() { gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, "
                                      "gl_VertexID == 2 ? 3.0 : -1.0, 0.5, 1.0); }";
        // Makes a shader whose pixels each add up a block of 2 x 2 texels, after applying the
        // given expression to every one of them. gl_FragCoord counts from the corner of the
        // target, not of the viewport, hence the subtraction: with a corner at row 28, row 29
        // reads the source rows 2 and 3.
        const auto sum = [](const std::string& value) {
            return "uniform sampler2D first, second; out vec4 colour; uniform ivec2 corner;\n"
                   "vec4 at(ivec2 place) { vec4 texel = texelFetch(first, place, 0); return " +
                   value +
                   "; }\n"
                   "void main() { ivec2 place = 2 * (ivec2(gl_FragCoord.xy) - corner);\n"
                   "colour = at(place) + at(place + ivec2(1, 0)) + at(place + ivec2(0, 1)) + at(place + "
                   "ivec2(1, 1)); }";
        };
        // Intensity weighs the mask's direction with the brightest channel; the other program
        // weighs the colour with the share in alpha. Neither has its corner set, as both draw at
        // row 0 only and uniforms start at zero.
        m_weigh[0] =
            makeProgram(whole, sum("max(max(texel.r, texel.g), texel.b) * texelFetch(second, place, 0)"));
        m_weigh[1] = makeProgram(whole, sum("texel * texelFetch(second, place, 0).a"));
        m_sum = makeProgram(whole, sum("texel"));
        m_corner = glGetUniformLocation(m_sum, "corner");
    }

    void upload(Batch& batch) {
        glGenBuffers(1, &batch.buffer);
        glBindBuffer(GL_ARRAY_BUFFER, batch.buffer);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(batch.vertices.size() * sizeof(float)),
                     batch.vertices.data(), GL_STATIC_DRAW);
        const G_Image& picture = batch.picture;
        batch.texture = makeTexture(GL_RGBA8, picture.getWidth(), picture.getHeight(), GL_BGRA,
                                    GL_UNSIGNED_BYTE, picture.getPixels());
        glGenerateMipmap(GL_TEXTURE_2D);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST_MIPMAP_NEAREST);
        // All batches share the lightmaps, so they are uploaded with the first one.
        if (!m_lightmapTexture)
            m_lightmapTexture = makeTexture(GL_RGBA32F, 512, 512, GL_RGBA, GL_FLOAT, m_lightmaps.data());
    }

    static void bind(GLuint first, GLuint second) {
        // Unit 1 is bound first so that unit 0 is the active one afterwards.
        glActiveTexture(GL_TEXTURE1);
        glBindTexture(GL_TEXTURE_2D, second);
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D, first);
    }

    // The second matrix turns y round, so that the top of the view lands in row 0, where the mask
    // has it too. It also takes depth from Direct3D's 0 to w to OpenGL's -w to w, by 2z - w.
    // Turning y round reverses the winding, so triangles that would run clockwise are those that
    // culling keeps.
    void draw(const M_Vector3& eye, int number) {
        // The first row is the top one.
        const M_Matrix4 toClip = worldToClip(eye, cubeFaceBasis(number)) *
                                 M_Matrix4({1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 2, 0}, {0, 0, -1, 1});
        glUseProgram(m_draw);
        // The matrix is made for row vectors. Handing over its rows as columns, without
        // transposing, lets the shader write the product the other way round.
        glUniformMatrix4fv(m_toClip, 1, GL_FALSE, &toClip[0].x);
        glViewport(number * Size, 0, Size, Size);
        for (const Batch& batch : m_batches) {
            bind(batch.texture, m_lightmapTexture);
            glBindBuffer(GL_ARRAY_BUFFER, batch.buffer);
            // Attribute number, floats and offset in bytes: 12 is past three floats, 20 past five,
            // and a whole vertex takes 28.
            for (const auto& [location, count, offset] :
                 {std::tuple<GLuint, int, std::size_t>(0, 3, 0), {1, 2, 12}, {2, 2, 20}}) {
                glVertexAttribPointer(location, count, GL_FLOAT, GL_FALSE, 28,
                                      reinterpret_cast<const void*>(offset));
                glEnableVertexAttribArray(location);
            }
            glDrawArrays(GL_TRIANGLES, 0, GLsizei(batch.vertices.size() / 7));
        }
    }

    // Halves the picture in six steps, with faces of 128, 64, 32, 16, 8 and 4 texels, after which
    // each texel is the sum of 64 x 64 pixels. The first step weighs, the others only add.
    void reduce(int cell, int pass) {
        glDisable(GL_CULL_FACE);
        GLuint source = m_textures[Picture], program = m_weigh[pass];
        // FirstHalf + SecondHalf - target swaps the two, so no step reads the texture that it
        // draws into.
        for (int size = Size / 2, target = FirstHalf; size >= 4;
             size /= 2, target = FirstHalf + SecondHalf - target) {
            if (size == 4) target = Results;
            // The last step puts its four rows in the cell's place among the results: for cell 3
            // and pass 1 they begin at row 28.
            const int row = size == 4 ? 8 * cell + 4 * pass : 0;
            glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffers[target]);
            glViewport(0, row, 6 * size, size);
            glUseProgram(program);
            if (program == m_sum) glUniform2i(m_corner, 0, row);
            bind(source, m_mask);
            glDrawArrays(GL_TRIANGLES, 0, 3);
            source = m_textures[target];
            program = m_sum;
        }
        glEnable(GL_CULL_FACE);
    }

    std::shared_ptr<direct3d::Context> m_context;
    std::vector<M_Vector3> m_places;
    std::vector<Batch> m_batches;
    // The atlas in main memory, kept from takeScene() until the context exists and upload() can
    // use it.
    std::vector<float> m_lightmaps;
    GLuint m_array = 0, m_mask = 0, m_lightmapTexture = 0, m_textures[4], m_framebuffers[4];
    GLuint m_draw = 0, m_weigh[2], m_sum = 0;
    // m_corner is a location in m_sum and means nothing for the other programs.
    GLint m_toClip = 0, m_corner = 0;
};

// Both measure in turns, so that whatever else the machine does meets both; "ratio" is that of the median
// frames.
void cellsBesidePlainOpenGl(benchmark::State& state) {
    Level level;
    VoxelLighting lighting(level.scene);
    // Creates the targets that computeVoxelLighting() draws into, so it comes before the first
    // measurement.
    lighting.restore();
    PlainLighting plain(level);
    std::vector<double> times[2];
    const auto time = [&](int which, auto&& compute) {
        const auto start = std::chrono::steady_clock::now();
        compute();
        times[which].push_back(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    };
    std::vector<LightingData> records;
    std::vector<float> texels;
    for (auto _ : state) {
        time(0, [&] { records = lighting.computeVoxelLighting(*level.scene.rooms[0], level.places); });
        time(1, [&] { texels = plain.compute(); });
    }
    // Reorders the times only as far as needed. Of 30 it takes the one at index 15, the upper of
    // the two in the middle.
    const auto median = [](std::vector<double>& all) {
        std::ranges::nth_element(all, all.begin() + std::ptrdiff_t(all.size() / 2));
        return all[all.size() / 2];
    };
    const double seconds = median(times[0]), plainSeconds = median(times[1]);
    state.counters["cells_per_s"] = CellCount / seconds;
    state.counters["plain_cells_per_s"] = CellCount / plainSeconds;
    // Seconds over seconds, so above 1 the program is slower than plain OpenGL.
    state.counters["ratio"] = seconds / plainSeconds;

    // The red light of the last cell.
    float red = 0;
    // The last four rows are the colour pass of the last cell, 76 to 79 of 80. Every fourth float
    // is red.
    for (int y = 8 * CellCount - 4; y < 8 * CellCount; ++y)
        for (int x = 0; x < 24; ++x) red += texels[std::size_t((y * 24 + x) * 4)];
    // The same scale as in recordOf(). The mask holds this root once already, and both together
    // divide by the whole sphere: white from everywhere gives 4 pi / (4 pi) * 255 = 255.
    red *= 255 * std::sqrt(1 / (4 * std::numbers::pi_v<float>));
    const float measured = records.back().ambient[0];
    // Written as a negated comparison so that it also fails when a value is not a number or when
    // no red was measured at all.
    if (!(std::abs(red - measured) < measured / 100)) state.SkipWithError("the light differs");
}
BENCHMARK(cellsBesidePlainOpenGl)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(30);

} // namespace
