/*
 * Builds the smaller levels of a picture with one of several filters, until the limit is reached
 * or a side gets too short. The box, spline and frequency filters halve the level before, so
 * losses carry on down the chain. The Kaiser filters work out each level from the full picture,
 * with a kernel that doubles in length from level to level; they convert the source to floats
 * once, and the squared variety squares it beforehand and takes roots at the end.
 */
#include "zoneforge/dds/MipChain.h"

#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/dds/FloatImage.h"
#include "zoneforge/dds/FourierTransform.h"
#include "zoneforge/dds/MipEdits.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace zoneforge {
namespace {

// A picture of 16 x 16 gives levels of 8, 4 and 2 pixels, and 2 is too short to go on. This also
// spares halveByFrequency a side of 2, for which isFast would drop wave 0, the mean.
constexpr int SmallestSide = 3;

DDSWorkImage halveByBox(const DDSWorkImage& image) { return averageSquares(image, false); }

DDSWorkImage halveBySpline(const DDSWorkImage& image) {
    constexpr int fewestPixels = 5;
    if (std::min(image.width, image.height) < fewestPixels) return halveByBox(image);
    return resampleImageSpline(FloatImage(image), image.width / 2, image.height / 2).toWorkImage();
}

// Leaves only the slow waves, which half as many pixels can show.
DDSWorkImage halveByFrequency(const DDSWorkImage& image) {
    const FloatImage source(image);
    FloatImage half(image.width / 2, image.height / 2);
    const auto width = std::size_t(image.width), height = std::size_t(image.height);
    // Of 8 waves, 2 to 5 go, while 0, 1, 6 and 7 stay: the upper ones are the slow waves of
    // negative frequency.
    const auto isFast = [](std::size_t wave, std::size_t count) {
        return wave >= count / 4 && wave < count / 4 + count / 2;
    };
    for (std::size_t c = 0; c < 4; ++c) {
        std::vector<float> real = source.channels[c], imaginary(real.size());
        std::vector<float> columnReal(height), columnImaginary(height);
        for (std::size_t y = 0; y < height; ++y)
            transformFourier({&real[y * width], width}, {&imaginary[y * width], width}, false);
        // Each column goes forward, loses its fast waves and comes back before the next one, so
        // buffers for one column are enough.
        for (std::size_t x = 0; x < width; ++x) {
            for (std::size_t y = 0; y < height; ++y) {
                columnReal[y] = real[y * width + x];
                columnImaginary[y] = imaginary[y * width + x];
            }
            transformFourier(columnReal, columnImaginary, false);
            for (std::size_t y = 0; y < height; ++y)
                if (isFast(x, width) || isFast(y, height)) columnReal[y] = columnImaginary[y] = 0;
            transformFourier(columnReal, columnImaginary, true);
            for (std::size_t y = 0; y < height; ++y) {
                real[y * width + x] = columnReal[y];
                imaginary[y * width + x] = columnImaginary[y];
            }
        }
        // Every second pixel of every second row is kept, so the odd rows need no way back.
        for (std::size_t y = 0; y < height; y += 2) {
            transformFourier({&real[y * width], width}, {&imaginary[y * width], width}, true);
            for (std::size_t x = 0; x < width; x += 2)
                half.channels[c][y / 2 * (width / 2) + x / 2] = real[y * width + x];
        }
    }
    return half.toWorkImage();
}

// The modified Bessel function of order 0.
double bessel(double z) {
    double sum = 1, term = 1;
    // Adds the squares of (z / 2)^k / k!: for z = 4 the sum begins 1 + 4 + 4 + 1.78. Terms may
    // grow at first, so the end is judged against the sum.
    for (int k = 1;; ++k) {
        term *= z / 2 / k;
        sum += term * term;
        if (term * term < 1e-16 * sum) return sum;
    }
}

// What a pixel of a level takes from those of the picture around it.
std::vector<double> makeKaiserKernel(int level) {
    constexpr double shape = 4;
    // The kernel spans five pixels of the new level: 10 taps for level 1, 20 for level 2. At level
    // 1, x runs from -2.25 to 2.25 in steps of 0.5.
    std::vector<double> taps(std::size_t(10) << (level - 1));
    const double half = double(taps.size() / 2), scale = std::ldexp(1.0, -level), top = bessel(shape);
    double sum = 0;
    for (std::size_t i = 0; i < taps.size(); ++i) {
        const double x = (double(i) - half + 0.5) * scale, angle = std::numbers::pi * x;
        const double sinc = x == 0 ? 1 : std::sin(angle) / angle;
        taps[i] = sinc * bessel(shape * std::sqrt(1 - x / half * (x / half))) / top;
        sum += taps[i];
    }
    // With a sum of 1, a flat area keeps its value.
    for (double& tap : taps) tap /= sum;
    return taps;
}

// One pixel of a row or column from the whole of it, which is mirrored at its ends.
float filterAt(std::span<const double> taps, const float* row, int count, std::size_t stride, int level,
               int at) {
    // Each level below the second keeps the later one of two pixels.
    const int centre = std::min(((at + 1) << (level - 1)) - 1, (count - 1) / 2) * 2;
    // Spreads the taps evenly around the pair that begins at centre: at level 1, pixel 3 of a long
    // row has centre 6 and reads 2 to 11.
    int position = centre + 1 - int(taps.size() / 2), step = 1;
    // The row and its mirror image repeat after 2 * count. With 4 pixels, -3 becomes 5 and then 2,
    // stepping backwards, so the taps read 2, 1, 0, 0, 1 and the end pixel comes twice.
    position %= 2 * count;
    if (position < 0) position += 2 * count;
    if (position >= count) {
        position = 2 * count - 1 - position;
        step = -1;
    }
    double sum = 0;
    for (const double tap : taps) {
        sum += tap * double(row[std::size_t(position) * stride]);
        position += step;
        if (position == count || position < 0) {
            step = -step;
            position += step;
        }
    }
    return float(sum);
}

DDSWorkImage reduceByKaiser(const FloatImage& image, int level, bool isSquared) {
    const std::vector<double> taps = makeKaiserKernel(level);
    FloatImage narrow(std::max(image.width >> level, 1), image.height);
    FloatImage result(narrow.width, std::max(image.height >> level, 1));
    const auto width = std::size_t(image.width), narrowWidth = std::size_t(narrow.width);
    for (std::size_t c = 0; c < 4; ++c) {
        tbb::parallel_for(0, image.height, [&](int y) {
            for (int x = 0; x < narrow.width; ++x)
                narrow.channels[c][std::size_t(y) * narrowWidth + std::size_t(x)] =
                    filterAt(taps, &image.channels[c][std::size_t(y) * width], image.width, 1, level, x);
        });
        tbb::parallel_for(0, result.height, [&](int y) {
            for (int x = 0; x < narrow.width; ++x) {
                float value =
                    filterAt(taps, &narrow.channels[c][std::size_t(x)], image.height, narrowWidth, level, y);
                // The kernel has negative taps, so a value can fall below 0, where there is no
                // root.
                if (isSquared) value = std::sqrt(std::max(value, 0.0f));
                result.channels[c][std::size_t(y) * narrowWidth + std::size_t(x)] = value;
            }
        });
    }
    return result.toWorkImage();
}

} // namespace

std::vector<DDSWorkImage> makeMipChain(const DDSWorkImage& image, int filter, int limit) {
    std::vector<DDSWorkImage> levels;
    const auto hasNext = [&] {
        const DDSWorkImage& last = levels.empty() ? image : levels.back();
        return int(levels.size()) < limit && std::min(last.width, last.height) >= SmallestSide;
    };
    if (filter == FILTER_KAISER || filter == FILTER_KAISER_SQUARED) {
        const bool isSquared = filter == FILTER_KAISER_SQUARED;
        FloatImage source(image);
        if (isSquared)
            for (std::vector<float>& channel : source.channels)
                for (float& value : channel) value *= value;
        while (hasNext()) levels.push_back(reduceByKaiser(source, int(levels.size()) + 1, isSquared));
        return levels;
    }
    const auto halve = filter == FILTER_CUBIC       ? halveBySpline
                       : filter == FILTER_FREQUENCY ? halveByFrequency
                                                    : halveByBox;
    while (hasNext()) levels.push_back(halve(levels.empty() ? image : levels.back()));
    return levels;
}

} // namespace zoneforge
