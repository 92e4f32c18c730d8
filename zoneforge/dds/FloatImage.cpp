/*
 * Converts pictures between bytes and floats and resizes them along cubic splines.
 * resampleImageSpline runs over the rows into a picture of the new width and the old height, then
 * over its columns into the result. Both passes use a RowResampler, which solves for the slopes at
 * the old pixels and then evaluates the cubic piece under each new one.
 */
#include "zoneforge/dds/FloatImage.h"

#include <algorithm>

namespace zoneforge {
namespace {

// The slopes of the cubic spline through the values, whose first two pieces are one cubic, as are the last
// two.
void solveSlopes(const std::vector<double>& values, std::vector<double>& slopes) {
    const std::size_t count = values.size();
    slopes.assign(count, 0);
    if (count < 3) {
        if (count == 2) slopes.assign(2, values[1] - values[0]);
        return;
    }
    const auto y = [&](std::size_t i) { return values[i]; };
    std::vector<double> above(count); // the factor of the next slope in each equation
    // Elimination from the front and substitution from the back solve the equations. For the
    // values 0, 1, 4 the slopes are 4, 4, 4 after the first pass and 0, 2, 4 after the second, as
    // on the parabola through them.
    slopes[0] = (-5 * y(0) + 4 * y(1) + y(2)) / 2;
    above[0] = 2;
    for (std::size_t i = 1; i + 1 < count; ++i) {
        const double pivot = 4 - above[i - 1];
        slopes[i] = (3 * (y(i + 1) - y(i - 1)) - slopes[i - 1]) / pivot;
        above[i] = 1 / pivot;
    }
    // With three values above[1] is 1 / (4 - 2) = 0.5, and the general divisor, 2 - 4 * 0.5, would
    // be 0.
    const std::size_t last = count - 1;
    // Three values leave the last equation without anything new: they lie on one parabola.
    slopes[last] = count == 3 ? (y(0) - 4 * y(1) + 3 * y(2)) / 2
                              : (5 * y(last) - 4 * y(last - 1) - y(last - 2) - 4 * slopes[last - 1]) /
                                    (2 - 4 * above[last - 1]);
    for (std::size_t i = last; i-- > 0;) slopes[i] -= above[i] * slopes[i + 1];
}

class RowResampler {
public:
    RowResampler(int from, int to) : m_values(std::size_t(from)), m_to(to) {}

    // Rows and columns alike: the next value lies `stride` further on.
    void resample(const float* from, std::size_t fromStride, float* to, std::size_t toStride) {
        for (std::size_t i = 0; i < m_values.size(); ++i) m_values[i] = from[i * fromStride];
        if (m_values.size() == 1) {
            for (int i = 0; i < m_to; ++i) to[std::size_t(i) * toStride] = from[0];
            return;
        }
        solveSlopes(m_values, m_slopes);
        // Lays the first new value on the first old one and the last on the last: 8 values made
        // into 4 lie 7 / 3 apart. A single new value takes the first old one.
        const float step = m_to > 1 ? float(m_values.size() - 1) / float(m_to - 1) : 0;
        float at = 0;
        for (int i = 0; i < m_to; ++i, at += step) {
            // The last new value falls on the last old one, where no piece begins, so it is taken
            // from the piece before, at u = 1.
            const std::size_t left = std::min(std::size_t(at), m_values.size() - 2);
            const double u = double(at) - double(left), rise = m_values[left + 1] - m_values[left];
            const double b = 3 * rise - 2 * m_slopes[left] - m_slopes[left + 1];
            const double a = m_slopes[left] + m_slopes[left + 1] - 2 * rise;
            to[std::size_t(i) * toStride] = float(((a * u + b) * u + m_slopes[left]) * u + m_values[left]);
        }
    }

private:
    // Overwritten by each call, so threads cannot share one resampler.
    std::vector<double> m_values, m_slopes;
    int m_to;
};

} // namespace

FloatImage::FloatImage(int imageWidth, int imageHeight) : width(imageWidth), height(imageHeight) {
    for (std::vector<float>& channel : channels) channel.resize(std::size_t(width) * std::size_t(height));
}

FloatImage::FloatImage(const DDSWorkImage& image) : FloatImage(image.width, image.height) {
    for (std::size_t c = 0; c < 4; ++c)
        for (std::size_t i = 0; i < image.pixels.size(); ++i)
            channels[c][i] = float(image.pixels[i][c]) / 255;
}

DDSWorkImage FloatImage::toWorkImage() const {
    // The spline can swing beyond 0 and 1 between pixels, so values are clamped before they are
    // rounded.
    DDSWorkImage image(width, height);
    for (std::size_t c = 0; c < 4; ++c)
        for (std::size_t i = 0; i < image.pixels.size(); ++i)
            image.pixels[i][c] = std::uint8_t(std::clamp(channels[c][i], 0.0f, 1.0f) * 255 + 0.5f);
    return image;
}

FloatImage resampleImageSpline(const FloatImage& image, int width, int height) {
    FloatImage wide(width, image.height), result(width, height);
    RowResampler rows(image.width, width), columns(image.height, height);
    const auto fromWidth = std::size_t(image.width), toWidth = std::size_t(width);
    for (std::size_t c = 0; c < 4; ++c) {
        for (std::size_t y = 0; y < std::size_t(image.height); ++y)
            rows.resample(&image.channels[c][y * fromWidth], 1, &wide.channels[c][y * toWidth], 1);
        for (std::size_t x = 0; x < toWidth; ++x)
            columns.resample(&wide.channels[c][x], toWidth, &result.channels[c][x], toWidth);
    }
    return result;
}

} // namespace zoneforge
