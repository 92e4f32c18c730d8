// The two inner loops of a shot, on all cores, beside the least that each can cost: the rays alone, and the
// same pictures drawn by Mesa on the processor. On a busy machine, compare the medians of
//   bounceworker_bench --benchmark_repetitions=20 --benchmark_enable_random_interleaving=true

#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/bounceworker/tests/Room.h"
#include "platform/direct3d/Context.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>
#include <tbb/parallel_for.h>

#include <memory>

using namespace GI;

namespace {

// A hall with so many boxes, twelve triangles each, and a lamp.
struct Hall {
    // Comes before the room, whose constructor is given it: members are built in the order of
    // their declaration.
    Scene scene;
    std::unique_ptr<Room> room;
    std::uint32_t lamp;

    // Boxes stand on a square grid with a pitch of 1.5: 50 of them make 8 rows and a hall 12 long,
    // 1600 make 40 rows and 60. With random steps from 0 to 1, a box 0.4 wide ends within 1.4 of
    // its square, so neighbours do not touch.
    Hall(int boxes, bool gathered) : room(std::make_unique<Room>(scene)) {
        const int rows = int(std::ceil(std::sqrt(boxes)));
        const float size = 1.5f * float(rows);
        Room::Surface surface;
        surface.gathered = gathered;
        room->addBox({0, 0, 0}, {size, 4, size}, true, surface);
        Random random;
        for (int i = 0; i < boxes; ++i) {
            const float x = 1.5f * float(i % rows) + random.next(),
                        z = 1.5f * float(i / rows) + random.next();
            room->addBox({x, 0, z}, {x + 0.4f, 0.3f + 2 * random.next(), z + 0.4f}, false, surface);
        }
        surface.emission = 1000;
        // The cross product of the sides is (0, -1, 0), so the lamp faces down, 0.1 below the
        // ceiling. The number kept here picks its strip in CellSurfaces::strips.
        lamp = room->add({size / 2, 3.9f, size / 2}, {1, 0, 0}, {0, 0, 1}, surface);
    }
};

struct Lamp {
    CellSurfaces surfaces;
    std::unique_ptr<EmittingRegion> light;
    Random random;
    M_Vector3 eye;

    // Refers to the hall, which has to stay.
    explicit Lamp(const Hall& hall) : surfaces(hall.scene, hall.scene.cells.at(0)) {
        const StripSurface& strip = surfaces.strips[hall.lamp];
        // One entry for each texel of the strip's rectangle, row by row with both ends included.
        // Texels of no weight keep their place but get no energy; the others shine in proportion
        // to their weight.
        std::vector<ColorF> energy;
        for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
            for (int x = strip.rect.x0; x <= strip.rect.x1; ++x)
                energy.push_back(ColorF{1, 1, 1} * surfaces.texels[strip.texelIndex(x, y)].weight);
        light = std::make_unique<EmittingRegion>(surfaces, strip, strip.rect, energy, EmittingRegion::Cone());
        eye = light->aim(random);
    }
};

// Times one call of the solver for the hall's lamp. The hall, the lamp and the solver are built
// before the loop, so their cost does not count.
void gather(benchmark::State& state) {
    Hall hall(int(state.range(0)), true);
    const Lamp lamp(hall);
    RadiositySolver::Lumigraphs none;
    RadiositySolver solver(hall.scene, 1000, none, none);
    for (auto _ : state) solver.gather(*lamp.light);
}

// The same rays, ready to be cast.
void raysAlone(benchmark::State& state) {
    // Only the loop near the end is timed: before it, the facets go into an Embree scene, and the
    // rays are worked out and stored in packets of 16.
    const Hall hall(int(state.range(0)), true);
    const Lamp lamp(hall);
    const RTCDevice device = rtcNewDevice(nullptr);
    const RTCScene scene = rtcNewScene(device);
    rtcSetSceneFlags(scene, RTC_SCENE_FLAG_ROBUST);
    const RTCGeometry geometry = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
    const std::size_t count = lamp.surfaces.facets.size();
    // Each facet brings its own three corners, so the indices merely count up: vertex 7 is corner
    // 1 of facet 2. The step of 12 bytes needs M_Vector3 to be just three floats.
    auto* corners = static_cast<M_Vector3*>(
        rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 12, 3 * count));
    auto* indices = static_cast<unsigned*>(
        rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, count));
    for (std::size_t i = 0; i < 3 * count; ++i) {
        corners[i] = lamp.surfaces.facets[i / 3].corners[i % 3];
        indices[i] = unsigned(i);
    }
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(scene, geometry);
    rtcCommitScene(scene);

    // Embree's calls for 16 rays need the mask and the rays aligned to 64 bytes. In the mask, -1
    // switches a ray on and 0 switches it off.
    struct Packet {
        alignas(64) int valid[16];
        RTCRay16 rays;
    };
    std::vector<Packet> packets;
    const auto addPackets = [&](const PointBatch& points) {
        ColourBatch light;
        lamp.light->light(points, light);
        Packet packet = {};
        bool any = false;
        for (int i = 0; i < 16; ++i) {
            // A batch may hold fewer than 16 points: with 10, rays 10 to 15 stay off. The lamp's
            // energy is white, so red speaks for the other colours.
            packet.valid[i] = i < points.count && light.r[i] > 0 ? -1 : 0;
            any |= packet.valid[i] != 0;
        }
        RayEnds ends[ShotLight::MaxRays];
        const int rays = any ? lamp.light->rayEnds(points, ends) : 0;
        for (int ray = 0; ray < rays; ++ray) {
            for (int i = 0; i < 16; ++i) {
                packet.rays.org_x[i] = ends[ray].x[i];
                packet.rays.org_y[i] = ends[ray].y[i];
                packet.rays.org_z[i] = ends[ray].z[i];
                // Not normalised, so that the ray reaches its point at 1, which is tfar: from (0,
                // 4, 0) to (3, 0, 0) the direction is (3, -4, 0).
                packet.rays.dir_x[i] = points.x[i] - ends[ray].x[i];
                packet.rays.dir_y[i] = points.y[i] - ends[ray].y[i];
                packet.rays.dir_z[i] = points.z[i] - ends[ray].z[i];
                packet.rays.tfar[i] = 1;
                packet.rays.mask[i] = ~0u;
            }
            packets.push_back(packet);
        }
    };
    for (const StripSurface& strip : lamp.surfaces.strips)
        lamp.surfaces.forTexels(
            strip, strip.rect.y0, strip.rect.y1, [](std::uint32_t) { return true; }, addPackets);
    for (auto _ : state) {
        tbb::parallel_for(std::size_t(0), packets.size(), [&](std::size_t i) {
            RTCIntersectContext context;
            rtcInitIntersectContext(&context);
            context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
            // A copy, since rtcOccluded16 overwrites tfar of the rays that are blocked, and the
            // next round casts the same packets again.
            RTCRay16 rays = packets[i].rays;
            rtcOccluded16(packets[i].valid, scene, &context, &rays);
            benchmark::DoNotOptimize(rays);
        });
    }
    state.counters["rays"] = double(packets.size() * 16);
    rtcReleaseGeometry(geometry);
    rtcReleaseScene(scene);
    rtcReleaseDevice(device);
}

constexpr int Resolution = 256;

Hemicube hemicube(const Lamp& lamp) { return {lamp.eye, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}}; }

// Each face has a picture of its own, so the faces can be drawn at once. Preparing a picture with
// init is part of the measured time.
void drawHemicube(benchmark::State& state) {
    const Hall hall(int(state.range(0)), false);
    const Lamp lamp(hall);
    const Hemicube cube = hemicube(lamp);
    SoftRenderer pictures[Hemicube::Faces];
    for (auto _ : state) {
        tbb::parallel_for(0, Hemicube::Faces, [&](int face) {
            const View view = cube.view(face, Resolution);
            pictures[face].init(view.width, view.height);
            pictures[face].render(view, lamp.surfaces.facets);
        });
    }
}

GLuint compile(GLenum kind, const char* text) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    return shader;
}

void drawWithMesa(benchmark::State& state) {
    const std::shared_ptr<direct3d::Context> context = direct3d::Context::create();
    if (!context) return state.SkipWithError("no OpenGL");
    const Hall hall(int(state.range(0)), false);
    const Lamp lamp(hall);
    const Hemicube cube = hemicube(lamp);

    const GLuint program = glCreateProgram();
    glAttachShader(program,
                   compile(GL_VERTEX_SHADER, "#version 330\nlayout(location = 0) in vec3 p; uniform mat4 m;\n"
                                             "void main() { gl_Position = m * vec4(p, 1); }"));
    // The triangles of a draw are numbered from 0 in the order of the facets, so each pixel gets
    // the index of the facet that it sees.
    glAttachShader(program, compile(GL_FRAGMENT_SHADER, "#version 330\nout uint seen;\n"
                                                        "void main() { seen = uint(gl_PrimitiveID); }"));
    glLinkProgram(program);
    glUseProgram(program);

    std::vector<M_Vector3> corners;
    for (const Facet& facet : lamp.surfaces.facets)
        corners.insert(corners.end(), facet.corners, facet.corners + 3);
    GLuint array, buffer;
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(corners.size() * 12), corners.data(), GL_STATIC_DRAW);
    glEnableVertexAttribArray(0);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnable(GL_DEPTH_TEST);

    GLuint targets[Hemicube::Faces];
    float matrices[Hemicube::Faces][16];
    for (int face = 0; face < Hemicube::Faces; ++face) {
        const View view = cube.view(face, Resolution);
        GLuint images[2];
        glGenFramebuffers(1, &targets[face]);
        glBindFramebuffer(GL_FRAMEBUFFER, targets[face]);
        glGenRenderbuffers(2, images);
        glBindRenderbuffer(GL_RENDERBUFFER, images[0]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_R32UI, view.width, view.height);
        glBindRenderbuffer(GL_RENDERBUFFER, images[1]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT32F, view.width, view.height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, images[0]);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, images[1]);

        // The picture's own coordinates, brought to -1 to 1.
        const float volume = view.right.dot(view.down ^ view.corner);
        // For a point at eye + t * direction(x, y), the offset from the eye times w gives t, and
        // times the first terms of the first two rows gives x and y, scaled by 2 * t / size.
        // Division by t leaves 2 * x / width - 1: with a width of 256, x = 64 lands at -0.5.
        const M_Vector3 w = (view.right ^ view.down) / volume;
        const M_Vector3 rows[] = {(view.down ^ view.corner) / volume * (2 / float(view.width)) - w,
                                  (view.corner ^ view.right) / volume * (2 / float(view.height)) - w, w, w};
        for (int row = 0; row < 4; ++row) {
            for (int column = 0; column < 3; ++column) matrices[face][column * 4 + row] = rows[row][column];
            // The last column moves the eye to the origin. Depth becomes 1 - 2 * nearest / t: -1
            // at t = nearest, and close to 1 far away, so nothing is cut off at the back.
            matrices[face][12 + row] = -rows[row].dot(view.eye) - (row == 2 ? 2 * view.nearest : 0);
        }
    }
    for (auto _ : state) {
        for (int face = 0; face < Hemicube::Faces; ++face) {
            // Index 0 is a real facet, so empty pixels need NoID. The colour buffers hold
            // integers, which glClear is not made for.
            const GLuint nothing[4] = {NoID, 0, 0, 0};
            const float far = 1;
            glBindFramebuffer(GL_FRAMEBUFFER, targets[face]);
            glViewport(0, 0, Resolution, face == 0 ? Resolution : Resolution / 2);
            glClearBufferuiv(GL_COLOR, 0, nothing);
            glClearBufferfv(GL_DEPTH, 0, &far);
            glUniformMatrix4fv(glGetUniformLocation(program, "m"), 1, GL_FALSE, matrices[face]);
            glDrawArrays(GL_TRIANGLES, 0, GLsizei(corners.size()));
        }
        // Waits until the pictures are drawn; otherwise the loop might time little more than the
        // handing over of commands.
        glFinish();
    }
    state.SetLabel(reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
}

// The work spreads over several threads, so the processor time of the whole process is measured,
// while elapsed time decides how many rounds are run. The arguments are numbers of boxes.
BENCHMARK(gather)->Arg(50)->Arg(1600)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(raysAlone)
    ->Arg(50)
    ->Arg(1600)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(drawHemicube)
    ->Arg(50)
    ->Arg(1600)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(drawWithMesa)
    ->Arg(50)
    ->Arg(1600)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

} // namespace
