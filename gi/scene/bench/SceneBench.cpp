/*
 * Measures how fast a large scene and a lumigraph full of light are written to a file and read
 * back, and how fast a lumigraph takes in light. The data is built before the timed loop.
 * writeFile and readFile use a temporary file, which they remove at the end, and count its size
 * once for each iteration.
 */
#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"
#include "gi/stream/FileBinStream.h"
#include "platform/services/Files.h"

#include <benchmark/benchmark.h>

using namespace GI;

namespace {

// A large level: a million triangles with their strips, and 2000 light maps. About 250 MB.
Scene largeScene() {
    Scene scene;
    for (int c = 0; c < 100; ++c) {
        Cell& cell = scene.addCell();
        cell.vertices.resize(10000);
        cell.polygons.resize(10000);
        cell.strips.resize(5000);
        for (Polygon& polygon : cell.polygons) polygon.textureLayers.resize(1);
        for (Strip& strip : cell.strips) strip.polygonIndices = {0, 1};
    }
    // A new texture has one image in each list, so imagesF[0] exists.
    for (int i = 0; i < 2000; ++i) scene.addLightMap().imagesF[0].create(128, 64);
    return scene;
}

Lumigraph litLumigraph() {
    const M_Vector3 vertices[] = {{0, 0, 0}, {0, 8, 0}, {8, 8, 0}, {8, 0, 0}};
    LumigraphSettings settings;
    settings.vertices = vertices;
    settings.normal = {0, 0, 1};
    Lumigraph lumigraph;
    lumigraph.build(settings);
    return lumigraph;
}

void addLight(Lumigraph& lumigraph) {
    // The points run from 0 to 7.9 and 7.8, inside the portal of 8 by 8. The periods 80, 79 and 33
    // share no divisor, so a ray returns only after 208560 steps, more than the loop makes.
    for (int i = 0; i < 100000; ++i)
        lumigraph.addLight({float(i % 80) / 10, float(i % 79) / 10, 0}, {float(i % 33), 4, 5}, {1, 2, 3});
}

template <class T> void writeFile(benchmark::State& state, T value) {
    const std::string name = platform::temporaryFile("bench");
    for (auto _ : state) {
        OutFileBinStream out(name);
        out << value;
        // Closed by hand, since its result tells whether the writing worked.
        if (!out.close()) state.SkipWithError("the disk is full");
    }
    state.SetBytesProcessed(state.iterations() * std::int64_t(platform::fileInfo(name)->size));
    platform::removeFile(name);
}

template <class T> void readFile(benchmark::State& state, T value) {
    const std::string name = platform::temporaryFile("bench");
    // This temporary stream is destroyed at the end of the statement, before the loop opens the
    // file.
    OutFileBinStream(name) << value;
    for (auto _ : state) {
        InFileBinStream in(name);
        in >> value;
    }
    state.SetBytesProcessed(state.iterations() * std::int64_t(platform::fileInfo(name)->size));
    platform::removeFile(name);
}

void writeScene(benchmark::State& state) { writeFile(state, largeScene()); }
void readScene(benchmark::State& state) { readFile(state, largeScene()); }

void writeLumigraph(benchmark::State& state) {
    Lumigraph lumigraph = litLumigraph();
    addLight(lumigraph);
    writeFile(state, lumigraph);
}
void readLumigraph(benchmark::State& state) {
    Lumigraph lumigraph = litLumigraph();
    addLight(lumigraph);
    readFile(state, lumigraph);
}
void depositLight(benchmark::State& state) {
    Lumigraph lumigraph = litLumigraph();
    for (auto _ : state) addLight(lumigraph);
    // Must match the number of rays in addLight.
    state.SetItemsProcessed(state.iterations() * 100000);
}

BENCHMARK(writeScene)->Unit(benchmark::kMillisecond);
BENCHMARK(readScene)->Unit(benchmark::kMillisecond);
BENCHMARK(writeLumigraph)->Unit(benchmark::kMillisecond);
BENCHMARK(readLumigraph)->Unit(benchmark::kMillisecond);
BENCHMARK(depositLight)->Unit(benchmark::kMillisecond);

} // namespace
