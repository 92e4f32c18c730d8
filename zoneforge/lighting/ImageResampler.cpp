/*
 * Halves images along width and height wherever the measured loss allows it. Each image is copied
 * to floats, and what a halving would take away along each axis becomes a quality in decibels. A
 * set ordered by that quality hands out one image at a time; it is halved along its better axis,
 * measured again, and put back if the other axis is still open. Images whose size has changed are
 * written back at the very end.
 */
#include "zoneforge/lighting/ImageResampler.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <memory>
#include <set>

namespace zoneforge {
namespace {

// Stands for no loss at all, where the ratio of energy to loss would divide by zero.
constexpr float Lossless = std::numeric_limits<float>::max();
constexpr int SmallestSide = 8;

// Texels lie row by row. Reading outside gives the nearest border texel, so the filters need no
// case of their own at the edges.
struct FloatImage {
    std::array<int, 2> size;
    std::vector<std::array<float, 4>> texels;

    const std::array<float, 4>& at(int x, int y) const {
        return texels[std::size_t(std::clamp(y, 0, size[1] - 1)) * std::size_t(size[0]) +
                      std::size_t(std::clamp(x, 0, size[0] - 1))];
    }
    // With the axis that is filtered first.
    const std::array<float, 4>& along(int axis, int first, int second) const {
        return axis == 0 ? at(first, second) : at(second, first);
    }
};

FloatImage makeFloatImage(const G_Image& image) {
    FloatImage result{{image.getWidth(), image.getHeight()}, {}};
    result.texels.reserve(std::size_t(image.getWidth()) * std::size_t(image.getHeight()));
    for (std::size_t i = 0; i < result.texels.capacity(); ++i) {
        const G_Color& texel = image.getPixels()[i];
        result.texels.push_back({float(texel.r), float(texel.g), float(texel.b), float(texel.a)});
    }
    return result;
}

G_Image makeImage(const FloatImage& source) {
    G_Image image(source.size[0], source.size[1]);
    for (std::size_t i = 0; i < source.texels.size(); ++i) {
        const auto& [r, g, b, a] = source.texels[i];
        image.getPixels()[i] = G_Color(G_FColor(r, g, b, a));
    }
    return image;
}

// A new texel lies between two old ones: number 5 reads old texels 7 to 14, most of it from 10 and
// 11. The weights add up to 1, which keeps flat areas as they are, though the negative ones can
// overshoot the old range. An odd last texel gets no partner, so 9 become 4. Alpha is not filtered
// but set to 255.
FloatImage halve(const FloatImage& image, int axis) {
    static constexpr float weights[] = {-3 / 128.f, -9 / 128.f, 19 / 128.f, 57 / 128.f,
                                        57 / 128.f, 19 / 128.f, -9 / 128.f, -3 / 128.f};
    FloatImage result{image.size, {}};
    result.size[std::size_t(axis)] /= 2;
    for (int y = 0; y < result.size[1]; ++y)
        for (int x = 0; x < result.size[0]; ++x) {
            const int along = axis == 0 ? x : y, across = axis == 0 ? y : x;
            std::array<float, 4> sum{0, 0, 0, 255};
            for (int tap = 0; tap < 8; ++tap)
                for (std::size_t channel = 0; channel < 3; ++channel)
                    sum[channel] += image.along(axis, 2 * along - 3 + tap, across)[channel] * weights[tap];
            result.texels.push_back(sum);
        }
    return result;
}

// What halving would take away, by the high-pass filter of Daubechies' wavelet; of the channel that loses
// most.
float measureDetail(const FloatImage& image, int axis) {
    static constexpr float kernel[] = {-0.4829629f, 0.8365163f, -0.2241439f, -0.1294095f};
    const int length = image.size[std::size_t(axis)], width = image.size[std::size_t(1 - axis)];
    std::array<float, 3> sums{};
    // Stays inside the image so that no tap is clamped: with a length of 8, along is 1 or 2 and
    // the taps reach texels 1 to 6. An image less than 3 texels across adds nothing and counts as
    // free of loss.
    for (int across = 1; across <= width - 2; ++across)
        for (int along = 1; along <= length / 2 - 2; ++along)
            for (std::size_t channel = 0; channel < 3; ++channel) {
                float difference = 0;
                for (int tap = 0; tap < 4; ++tap)
                    difference += kernel[tap] * image.along(axis, 2 * along - 1 + tap, across)[channel];
                sums[channel] += difference * difference;
            }
    return *std::max_element(sums.begin(), sums.end());
}

float measureEnergy(const FloatImage& image) {
    std::array<float, 3> sums{};
    for (const std::array<float, 4>& texel : image.texels)
        for (std::size_t channel = 0; channel < 3; ++channel)
            sums[channel] += texel[channel] * texel[channel];
    return *std::max_element(sums.begin(), sums.end());
}

struct Candidate {
    std::size_t image; // which one it stands for
    std::array<float, 2> quality, detail;
    std::array<int, 2> halvings{};
    float error = 0; // of the halvings so far
    float energy;    // of the image as it came

    // The worse of the two axes counts while both can be halved, else the one that is left: {20,
    // 30} ranks as 20, {0, 30} as 30.
    float rank() const {
        const auto [low, high] = std::minmax(quality[0], quality[1]);
        return low > 0 ? low : high;
    }
    // In decibels, 0 for what cannot be halved.
    void measure(const FloatImage& picture) {
        for (int axis = 0; axis < 2; ++axis) {
            const std::size_t i = std::size_t(axis);
            detail[i] = measureDetail(picture, axis) * float(1 << halvings[i]);
            // An energy 1000 times the loss gives 30. A loss above the energy gives a negative
            // quality, which resampleImages treats like 0: that axis is not halved.
            const float loss = error + detail[i];
            quality[i] = picture.size[i] < SmallestSide ? 0
                         : loss > 0                     ? 10 * std::log10(energy / loss)
                                                        : Lossless;
        }
    }
};

struct BetterFirst {
    bool operator()(const Candidate& a, const Candidate& b) const { return a.rank() > b.rank(); }
};

} // namespace

void resampleImages(std::vector<G_Image>& images) {
    std::vector<FloatImage> pictures;
    // Equal ranks are common, as with several lossless images, and a plain set would drop all but
    // one of them.
    std::multiset<Candidate, BetterFirst> candidates;
    for (std::size_t i = 0; i < images.size(); ++i) {
        const FloatImage& picture = pictures.emplace_back(makeFloatImage(images[i]));
        Candidate candidate{};
        candidate.image = i;
        candidate.energy = measureEnergy(picture);
        candidate.measure(picture);
        if (candidate.quality[0] > 0 || candidate.quality[1] > 0) candidates.insert(candidate);
    }
    while (!candidates.empty()) {
        Candidate candidate = *candidates.begin();
        candidates.erase(candidates.begin());
        const auto& [alongX, alongY] = candidate.quality;
        // At least one axis is above 0 for everything in the set. A tie goes to the height.
        const std::size_t axis = alongX > 0 && (alongY <= 0 || alongX > alongY) ? 0 : 1;
        FloatImage& picture = pictures[candidate.image];
        picture = halve(picture, int(axis));
        ++candidate.halvings[axis];
        if (candidate.halvings[1 - axis]) continue;
        candidate.error += candidate.detail[axis];
        candidate.measure(picture);
        if (candidate.quality[1 - axis] <= 0) continue;
        // Measuring has rated the halved axis anew; 0 closes it, so that rank() and the choice of
        // axis see only the other one.
        candidate.quality[axis] = 0;
        candidates.insert(candidate);
    }
    // An image of unchanged size is left alone and so keeps its own alpha.
    for (std::size_t i = 0; i < images.size(); ++i)
        if (pictures[i].size != std::array{images[i].getWidth(), images[i].getHeight()})
            images[i] = makeImage(pictures[i]);
}

} // namespace zoneforge
