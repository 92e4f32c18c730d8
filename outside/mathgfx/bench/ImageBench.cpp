/*
 * Times the decoding of TGA, DXT1 and DXT5 data that is already in memory. The input is made from
 * the same noise before the timed loop starts, so neither its making nor any disk access counts.
 */
#include "outside/mathgfx/Image.h"

#include <benchmark/benchmark.h>

#include <cstring>

// A 1024 x 1024 texture in each of the forms that levels hold most.

static G_Image noise() {
    G_Image image(1024, 1024);
    // The start value is fixed, so every run measures the same picture. The state wraps around at
    // 32 bits.
    std::uint32_t state = 1;
    for (int i = 0; i < 1024 * 1024; ++i) {
        state = state * 1664525 + 1013904223;
        image.getPixels()[i] = G_Color(state >> 24, state >> 16, state >> 8, state >> 20);
    }
    return image;
}

static void tga(benchmark::State& state) {
    const G_Image::Buffer file = noise().saveBuffer(G_Image::TGA);
    for (auto _ : state) benchmark::DoNotOptimize(G_Image(G_Image::TGA, file.data(), int(file.size())));
}
BENCHMARK(tga)->Unit(benchmark::kMillisecond);

static void dds(benchmark::State& state, std::uint32_t fourCC, int blockSize) {
    std::uint32_t header[32] = {0x20534444, 124, 0x1007, 1024, 1024};
    header[19] = 32, header[20] = 4, header[21] = fourCC;
    // A block covers 4 x 4 pixels, which makes 256 a side: 512 KiB at 8 bytes each, well within
    // the 4 MiB of noise copied next.
    G_Image::Buffer file(sizeof header + 256 * 256 * blockSize);
    std::memcpy(file.data() + sizeof header, noise().getPixels(), file.size() - sizeof header);
    std::memcpy(file.data(), header, sizeof header);
    for (auto _ : state)
        benchmark::DoNotOptimize(G_Image(G_Image(G_Image::DDS, file.data(), int(file.size())), true));
}
BENCHMARK_CAPTURE(dds, DXT1, G_DdsHeader::DXT1, 8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(dds, DXT5, G_DdsHeader::DXT5, 16)->Unit(benchmark::kMillisecond);
