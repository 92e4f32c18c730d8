// Blocks against those of another encoder, on the same pictures in the same run: how long, and how far from
// the picture. Errors are mean squares, with each channel weighted as both encoders were told to.

#include "outside/mathgfx/Dds.h"
#include "outside/mathgfx/Image.h"
#include "zoneforge/dds/DDSWriter.h"

#include <benchmark/benchmark.h>
#include <squish.h>

#include <cmath>
#include <random>

using namespace zoneforge;

namespace {

constexpr int Side = 512;

// As lightmaps are: soft light of two colours, with the hard edges of shadows.
G_Image paintLight() {
    G_Image image(Side, Side);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            // 180 at the centre and half of that 100 pixels away. Even with both lights at their
            // peak no channel passes 224, so the casts to bytes cannot overflow.
            const float sun = 180 / (1 + std::hypot(float(x - 150), float(y - 90)) / 100);
            // The whole-number divisions cut the picture into tiles of 50 x 70, and each third one
            // along a row or column gets no light from the lamp. That makes the hard edges.
            const float lamp =
                (x / 50 + y / 70) % 3 ? 120 / (1 + std::hypot(float(x - 400), float(y - 300)) / 60) : 0;
            image.getPixel(x, y) =
                G_Color(std::uint8_t(20 + sun * 0.9f), std::uint8_t(20 + sun * 0.8f + lamp * 0.5f),
                        std::uint8_t(30 + sun * 0.5f + lamp * 0.8f));
        }
    return image;
}

// As textures are: many colours in each block.
G_Image paintRock() {
    G_Image image(Side, Side);
    // A fixed seed, so that both encoders get the same rock.
    std::mt19937 random(5);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            const float vein = 60 * std::sin(float(x) * 0.13f + 4 * std::sin(float(y) * 0.05f));
            // Each channel draws grain of its own, from 0 to 39. The results stay between 20 and
            // 219, inside a byte.
            const auto grain = [&](float base) { return std::uint8_t(base + vein + float(random() % 40)); };
            image.getPixel(x, y) = G_Color(grain(120), grain(100), grain(80));
        }
    return image;
}

struct Picture {
    G_Image image;
    std::vector<std::uint8_t> rgba; // as the other encoder takes it

    // 0 chooses the light and anything else the rock, as the first benchmark argument does. The
    // copy for the other encoder starts with red and is opaque.
    explicit Picture(std::int64_t number) : image(number ? paintRock() : paintLight()) {
        for (int i = 0; i < Side * Side; ++i) {
            const G_Color& pixel = image.getPixels()[i];
            rgba.insert(rgba.end(), {pixel.r, pixel.g, pixel.b, 255});
        }
    }
};

constexpr float Perceptual[3] = {0.309f, 0.609f, 0.082f}, Uniform[3] = {1, 1, 1};

// Dividing by the sum of the squared weights makes errors comparable between weightings: a
// difference of 3 in all channels gives 9 with either set.
double measureError(const Picture& picture, const std::vector<std::uint8_t>& file, const float* weights) {
    const G_Image shown = G_decodeDds(G_DdsHeader(file), file);
    double sum = 0, scale = 0;
    for (int c = 0; c < 3; ++c) scale += double(weights[c]) * double(weights[c]);
    for (int i = 0; i < Side * Side; ++i) {
        const G_Color &a = picture.image.getPixels()[i], &b = shown.getPixels()[i];
        const double difference[3] = {double(a.r) - b.r, double(a.g) - b.g, double(a.b) - b.b};
        for (int c = 0; c < 3; ++c) sum += std::pow(difference[c] * double(weights[c]), 2) / scale;
    }
    return sum / (Side * Side);
}

// The pixels go in as raw memory, so G_Color has to be four bytes in the order blue, green, red,
// alpha that the writer reads. The default options write DXT1.
std::vector<std::uint8_t> write(const Picture& picture, bool uniform) {
    DDSWriteOptions options;
    options.uniformWeights = uniform;
    std::vector<std::uint8_t> file;
    writeDDSTexture(reinterpret_cast<const std::uint8_t*>(picture.image.getPixels()), Side, Side, Side * 4,
                    options, 4, &file);
    return file;
}

// The first argument chooses the picture and the second the weights. Painting and measuring stay
// outside the timed loop; making the file with its header is inside it.
void writeDXT1(benchmark::State& state) {
    const Picture picture(state.range(0));
    std::vector<std::uint8_t> file;
    for (auto _ : state) file = write(picture, state.range(1));
    state.counters["error"] = measureError(picture, file, state.range(1) ? Uniform : Perceptual);
}

void squishIterativeClusterFit(benchmark::State& state) {
    const Picture picture(state.range(0));
    // CompressImage yields bare blocks. They overwrite those behind the header, which fit exactly
    // because both encoders use DXT1 at the same size, and measureError can then decode the result
    // like any other file.
    std::vector<std::uint8_t> file = write(picture, false); // for its header
    const float* const weights = state.range(1) ? Uniform : Perceptual;
    float metric[3]; // of the squares
    // 0.309 becomes about 0.095. measureError squares the weights along with the differences, so
    // both encoders are judged by what they were asked to do.
    for (int c = 0; c < 3; ++c) metric[c] = weights[c] * weights[c];
    for (auto _ : state)
        squish::CompressImage(picture.rgba.data(), Side, Side, file.data() + G_DdsHeader::size,
                              squish::kDxt1 | squish::kColourIterativeClusterFit, metric);
    state.counters["error"] = measureError(picture, file, weights);
}

// Runs all four pairs of picture and weights. Wall time is what counts, and the processor time
// covers the whole process, so that work on other threads is not missed.
#define ON_EACH_PICTURE                                                                                      \
    ArgNames({"rock", "uniform"})                                                                            \
        ->ArgsProduct({{0, 1}, {0, 1}})                                                                      \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()                                                                                      \
        ->MeasureProcessCPUTime()
BENCHMARK(writeDXT1)->ON_EACH_PICTURE;
BENCHMARK(squishIterativeClusterFit)->ON_EACH_PICTURE;

} // namespace
