/*
 * Times two jobs the processor does for vertices: moving a skin by its bones, beside a
 * straightforward loop as a measure, and spreading particles into quads. Each benchmark starts a
 * small driver first, as the target buffers belong to the device, then fills its input once and
 * repeats the work. Results are medians in microseconds, taken from the benchmarks' own clocks.
 */
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/ParticleQuads.h"
#include "drivers/dx8drv/Skinning.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/SkinMesh.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <cstring>

// What the processor does with vertices in each frame.

namespace {

// Brings up the device in a small window. It is declared first in each benchmark, so it is
// destroyed after the buffers made from it.
struct Started {
    Started() {
        driver.init();
        device.getFirstCPUDriver()->init();
        driver.setWindowMode(nullptr, 64, 64, P_DisplayMode::MULTISAMPLE_NONE);
    }
    P_Device device;
    P_Driver& driver = *device.getFirstDriver();
};

// Times the call alone, so each benchmark decides by what it puts inside whether locking counts.
template <class CALL> void measure(std::vector<double>& times, const CALL& call) {
    const auto start = std::chrono::steady_clock::now();
    call();
    times.push_back(
        std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
}
// Reorders the times and needs at least one of them.
double median(std::vector<double>& times) {
    std::ranges::nth_element(times, times.begin() + std::ptrdiff_t(times.size() / 2));
    return times[times.size() / 2];
}

// --- skinning: 10,000 vertices with four bones each

constexpr unsigned VERTICES = 10'000;
constexpr int BONES = 40;

using Float4 = float __attribute__((vector_size(16)));
// A bone's matrix with its rows widened to four floats, the last 0, so that a vertex is moved by
// whole vector operations.
struct Rows {
    Float4 rows[4];
};
struct SkinnedVertex {
    M_Vector3 position, normal;
    M_Vector2 uv;
};

// Moves each vertex with each of its bones and adds up what comes of it.
void skinPlainly(const P_VertexBuffer& source, const std::vector<M_Matrix4x3>& matrices,
                 SkinnedVertex* target) {
    std::vector<Rows> bones(matrices.size());
    for (std::size_t i = 0; i < matrices.size(); ++i)
        for (int row = 0; row < 4; ++row)
            bones[i].rows[row] = Float4{matrices[i][row].x, matrices[i][row].y, matrices[i][row].z, 0};
    const auto* const uv = reinterpret_cast<const M_Vector2*>(source.getTextureCoordinates(0));
    for (unsigned i = 0; i < VERTICES; ++i) {
        const M_Vector3 p = source.getPositions()[i], n = source.getNormals()[i];
        Float4 position{}, normal{};
        for (int k = 0; k < 4; ++k) {
            // One word holds both: the bone's index in the lowest eight bits, the weight in the
            // whole word read as a float. The index stays in the weight, where it hardly matters:
            // at 0.25 even an index of 255 adds less than 0.00001.
            const std::uint32_t word = source.getInfluences(k)[i];
            const float weight = std::bit_cast<float>(word);
            const Float4* const rows = bones[word & 0xFF].rows;
            position += weight * (rows[0] * p.x + rows[1] * p.y + rows[2] * p.z + rows[3]);
            // Without rows[3], as a translation does not change a normal.
            normal += weight * (rows[0] * n.x + rows[1] * n.y + rows[2] * n.z);
        }
        const Float4 squares = normal * normal;
        // A weighted sum of differently turned normals comes out shorter than 1.
        normal /= std::sqrt(squares[0] + squares[1] + squares[2]);
        // Copies 12 of the 16 bytes; the fourth lane would spill into the field behind.
        std::memcpy(static_cast<void*>(&target[i].position), &position, sizeof(M_Vector3));
        std::memcpy(static_cast<void*>(&target[i].normal), &normal, sizeof(M_Vector3));
        target[i].uv = uv[i];
    }
}

void skinning(benchmark::State& state) {
    const Started started;
    const P_VertexFormat format = P_VertexFormat::constructFromOldVertexFormat(0x431);
    const auto mesh = P_CPUDriver::m_initializedCPUDriver->createSkinMesh(format);
    mesh->allocate(1, VERTICES, false);
    P_VertexBuffer& vertices = mesh->getVertexBuffer();
    for (unsigned i = 0; i < VERTICES; ++i) {
        vertices.setPosition(i, {float(i % 17), float(i % 13), float(i % 7)});
        vertices.setNormal(i, {0, 0.6f, 0.8f});
        vertices.setTextureCoordinate(0, i, M_Vector2(float(i % 3), float(i % 5)));
        for (int k = 0; k < 4; ++k) {
            // Four equal weights that add up to 1.
            vertices.setWeight(i, k, 0.25f);
            // Runs of 50 vertices share four successive bones: vertex 100 has 2 to 5, vertex 1950
            // has 39, 0, 1 and 2.
            vertices.setMatrixIndex(i, k, int(i / 50 + unsigned(k)) % BONES);
        }
    }
    std::vector<M_Matrix4x3> bones(BONES);
    for (int i = 0; i < BONES; ++i) bones[i].makeRotation({0, 1, 0}, float(i) * 0.02f);

    P_VertexFormat skinned = format;
    // The target receives vertices already moved, so it carries no bones.
    skinned.setBoneCount(0);
    skinned.setDynamic();
    P_D3DDDVertexBuffer target;
    target.construct(VERTICES, skinned);
    std::vector<SkinnedVertex> plain(VERTICES);
    std::vector<double> times, plainTimes;
    for (auto _ : state) {
        // Locking stays outside the measured call, as the plain loop writes to ordinary memory and
        // has nothing like it.
        target.lock();
        measure(times, [&] { P_skin(*mesh, bones, 1, target); });
        target.unlock();
        measure(plainTimes, [&] { skinPlainly(vertices, bones, plain.data()); });
        // Keeps the compiler from dropping the plain loop, whose results nobody reads.
        benchmark::DoNotOptimize(plain.data());
    }
    state.counters["driver_us"] = median(times);
    state.counters["plain_us"] = median(plainTimes);
    state.counters["ratio"] = median(times) / median(plainTimes);
}
BENCHMARK(skinning)->Unit(benchmark::kMicrosecond)->Iterations(500);

// --- particles: 16,384 of them, turned as they like

void particleQuads(benchmark::State& state) {
    const Started started;
    // With four vertices each they make 65,536, the most that indices of 16 bits can tell apart.
    constexpr unsigned COUNT = 16384;
    std::vector<P_ParticleBuffer::ParticleData> particles(COUNT);
    for (unsigned i = 0; i < COUNT; ++i) {
        particles[i].position = {float(i % 100), float(i % 90), float(i % 80)};
        particles[i].width = particles[i].height = 0.5f;
        particles[i].u1 = particles[i].v1 = 1;
        particles[i].rotation = float(i) * 0.01f;
        particles[i].direction = {0.3f, 0.4f, float(i % 5)};
        // The benchmark's argument, 0 to 2, picks the mode, so each one is timed by itself.
        particles[i].mode = P_ParticleBuffer::Mode(state.range(0));
        particles[i].length = 2;
    }
    P_VertexFormat format = P_VertexFormat::constructFromOldVertexFormat(0x71);
    format.setDynamic();
    P_D3DDDVertexBuffer target;
    target.construct(4 * COUNT, format);
    const P_ParticleView view({}, {}, {});
    std::vector<double> times;
    for (auto _ : state)
        measure(times, [&] {
            // Unlike in the skinning above, locking and unlocking are part of the time.
            target.lock();
            P_makeParticleQuads(particles.data(), COUNT, view,
                                reinterpret_cast<P_ParticleVertex*>(target.getVertexAddress()));
            target.unlock();
        });
    state.counters["median_us"] = median(times);
}
BENCHMARK(particleQuads)->Unit(benchmark::kMicrosecond)->DenseRange(0, 2)->Iterations(300);

} // namespace
