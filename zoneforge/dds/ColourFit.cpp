/*
 * Turns up to 16 samples into two stored ends, a palette size and an index for each sample. Equal
 * samples are gathered into weighted colours with shares, a line is laid through them, and its
 * ends go to a search that tries the storable values around them. When the colours take only two
 * or three places on the line, stretched versions of it are tried too. The search carries its best
 * result from one try to the next, so it is read only after the last of them, when each sample
 * picks its nearest palette colour.
 */
#include "zoneforge/dds/ColourFit.h"

#include "zoneforge/dds/ClusterFit.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

// Two doubles, which the processor handles at once.
using Pair = double __attribute__((vector_size(16)));
constexpr int MaxPairs = 8;

// Red, green and blue, each within two of the others once stored in eight bits.
bool isGrey(std::span<const DXTColour> samples) {
    return std::all_of(samples.begin(), samples.end(), [](const DXTColour& sample) {
        const auto [low, high] = std::minmax_element(sample.begin(), sample.end());
        return int(*high * 255 + 0.5) - int(*low * 255 + 0.5) <= 2;
    });
}

// The shares add up to 1, so errors are means over the samples whatever their number. Colours are
// compared after weighting: two that differ only in a channel of weight 0 count as one.
WeightedColours collectColours(std::span<const DXTColour> samples, const DXTColour& weights) {
    WeightedColours colours;
    for (const DXTColour& sample : samples) {
        const DXTColour weighted{sample[0] * weights[0], sample[1] * weights[1], sample[2] * weights[2]};
        int i = 0;
        while (i < colours.count && colours.at(i) != weighted) ++i;
        if (i == colours.count) {
            for (int c = 0; c < 3; ++c) colours.value[c][i] = weighted[c];
            ++colours.count;
        }
        colours.share[i] += 1.0 / double(samples.size());
    }
    return colours;
}

// Rounds ends to what a block can store, in the way that shows the colours best, and keeps the best of all
// ends that it was given.
class EndSearch {
public:
    EndSearch(const WeightedColours& colours, const DXTColour& weights,
              const std::array<ChannelGrid, 3>& grids)
        : m_colours(colours), m_weights(weights), m_grids(grids) {
        // Lies above any error that a try can give: with samples from 0 to 1, a channel misses by
        // at most its weight squared. The first try is therefore taken, unless all weights are 0.
        for (const double weight : weights) m_lowest += 32 * weight * weight;
    }

    void consider(const DXTColour& first, const DXTColour& second, int paletteSize);

    int paletteSize() const { return m_paletteSize; }
    // As a reader sees it, 0 to 255.
    int entry(int channel, int index) const {
        return paletteEntry(m_grids[channel].expand(m_ends[0][channel]),
                            m_grids[channel].expand(m_ends[1][channel]), index, m_paletteSize);
    }
    // The ends are kept as 8-bit values whose unused low bits are clear, so the shifts lose
    // nothing: a red of 248 becomes 31, a green of 252 becomes 63.
    std::uint16_t storedEnd(int end) const {
        const auto& [red, green, blue] = m_ends[end];
        return packEnd(red >> 3, green >> 2, blue >> 3, m_grids);
    }

private:
    using Distances = std::array<std::array<Pair, MaxPairs>, 4>; // from each colour of the palette
    struct Choice {
        int first, second;
        Distances distances;
        double error; // were there no other channel
    };

    int choose(int channel, double first, double second, int paletteSize,
               std::array<Choice, 4>& choices) const;
    // Five colours take three pairs. The odd place holds a colour with a share of 0, which adds
    // nothing to the error.
    int pairCount() const { return (m_colours.count + 1) / 2; }
    Distances add(const Distances& a, const Distances& b, int paletteSize) const {
        Distances sum;
        for (int index = 0; index < paletteSize; ++index)
            for (int i = 0; i < pairCount(); ++i) sum[index][i] = a[index][i] + b[index][i];
        return sum;
    }
    // When each colour takes the nearest of the palette.
    double errorOf(const Distances& distances, int paletteSize) const {
        Pair error{};
        for (int i = 0; i < pairCount(); ++i) {
            Pair nearest = distances[0][i];
            for (int index = 1; index < paletteSize; ++index)
                nearest = distances[index][i] < nearest ? distances[index][i] : nearest;
            error += nearest * Pair{m_colours.share[2 * i], m_colours.share[2 * i + 1]};
        }
        return error[0] + error[1];
    }

    const WeightedColours& m_colours;
    const DXTColour& m_weights;
    const std::array<ChannelGrid, 3>& m_grids;
    double m_lowest = 0;
    int m_paletteSize = 4;
    std::array<std::array<int, 3>, 2> m_ends{};
};

// The stored values on both sides of each end.
int EndSearch::choose(int channel, double first, double second, int paletteSize,
                      std::array<Choice, 4>& choices) const {
    const ChannelGrid grid = m_grids[channel];
    const double unit = m_weights[channel] / 255; // of the 8-bit values
    // The highest stored value that a reader doesn't see above the end, or 0. In five bits an end
    // at 130 is cut to 128, which reads as 132 and is too high, so the result is 120, which reads
    // as 123; the caller then tries 120 and 128.
    const auto below = [&](double end) {
        // A channel of weight 0 has no unit to divide by, and any value does for it.
        const double value = unit > 0 ? end / unit : 0;
        const int stored = int(std::clamp(value, 0.0, 255.0)) & -grid.step();
        return grid.expand(stored) > value && stored > 0 ? stored - grid.step() : stored;
    };
    const int low[2] = {below(first), below(second)};
    int count = 0;
    for (const int b : {low[1], low[1] + grid.step()})
        for (const int a : {low[0], low[0] + grid.step()}) {
            // Above the highest stored value there is no next one: 248 + 8 would no longer fit in
            // eight bits. At least one choice is left, and at most four.
            if (a > 255 || b > 255) continue;
            Choice& choice = choices[count++];
            choice.first = a;
            choice.second = b;
            for (int index = 0; index < paletteSize; ++index) {
                const double shown = unit * paletteEntry(grid.expand(a), grid.expand(b), index, paletteSize);
                for (int i = 0; i < pairCount(); ++i) {
                    const Pair difference =
                        Pair{m_colours.value[channel][2 * i], m_colours.value[channel][2 * i + 1]} - shown;
                    choice.distances[index][i] = difference * difference;
                }
            }
            choice.error = errorOf(choice.distances, paletteSize);
        }
    return count;
}

void EndSearch::consider(const DXTColour& first, const DXTColour& second, int paletteSize) {
    // Nothing can beat an exact fit. With all weights 0 the search also stops here and keeps its
    // initial ends.
    if (m_lowest == 0) return;
    std::array<std::array<Choice, 4>, 3> choices;
    std::array<int, 3> counts;
    for (int c = 0; c < 3; ++c) counts[c] = choose(c, first[c], second[c], paletteSize, choices[c]);

    // Together the channels miss at least what each misses by itself, so most choices need no closer look.
    for (int blue = 0; blue < counts[2]; ++blue)
        for (int green = 0; green < counts[1]; ++green) {
            const Choice &b = choices[2][blue], &g = choices[1][green];
            // If two entries miss a colour by 1 and 4 in green and by 4 and 1 in blue, each
            // channel alone misses by 1, but together they miss by 5. The sum of 2 is thus a
            // floor, and skipping on it loses no better choice. Of equal errors the earlier one
            // stays.
            if (b.error + g.error >= m_lowest) continue;
            const Distances both = add(b.distances, g.distances, paletteSize);
            for (int red = 0; red < counts[0]; ++red) {
                const Choice& r = choices[0][red];
                if (r.error + b.error + g.error >= m_lowest) continue;
                const double error = errorOf(add(both, r.distances, paletteSize), paletteSize);
                if (error >= m_lowest) continue;
                m_lowest = error;
                m_paletteSize = paletteSize;
                m_ends = {{{r.first, g.first, b.first}, {r.second, g.second, b.second}}};
            }
        }
}

// Ends may lie beyond the colours, so that these fall on what lies between. How far beyond: the first and the
// second end, in lengths of the line.
struct Stretch {
    double first, second;
    int paletteSize;
};
// For colours at 100 and 130, {1, 0, 3} tries the ends 70 and 130, whose middle is 100, and {1, 1,
// 4} tries 70 and 160, whose thirds are 100 and 130. A colour that no end can store exactly may be
// met this way.
constexpr Stretch TwoPlaces[] = {{1, 0, 3}, {0, 1, 3}, {0, 0, 4},   {0, 2, 4},
                                 {2, 0, 4}, {1, 1, 4}, {0.5, 0, 4}, {0, 0.5, 4}};
// With places at 100, 115 and 130, the first entry tries 85 and 130: the thirds fall on 100 and
// 115, and the second end on 130.
constexpr Stretch ThreePlaces[] = {{0.5, 0, 4}, {0, 0.5, 4}};

} // namespace

DXTColourBlock fitColours(std::span<const DXTColour> samples, const DXTColour& weights, DXTPalette palette) {
    // Grey samples get a green as coarse as red and blue, so that the three channels round alike
    // and no tint appears.
    const std::array<ChannelGrid, 3> grids{{{5}, {isGrey(samples) ? 5 : 6}, {5}}};
    const WeightedColours colours = collectColours(samples, weights);
    // One colour makes no line, and fitLine needs at least two.
    if (colours.count == 1) return fitSingleColour(samples[0], weights, palette, grids);

    const LineFit line = colours.count == 2 ? LineFit{colours.at(0), colours.at(1), 2}
                                            : fitLine(colours, weights, palette == DXTPalette::Three ? 3 : 4);
    EndSearch search(colours, weights, grids);
    search.consider(line.first, line.second, palette == DXTPalette::Four ? 4 : std::max(line.places, 3));
    const std::span<const Stretch> stretches = line.places == 2   ? std::span<const Stretch>(TwoPlaces)
                                               : line.places == 3 ? std::span<const Stretch>(ThreePlaces)
                                                                  : std::span<const Stretch>();
    for (const Stretch& stretch : stretches) {
        // A palette of fixed size takes only the stretches made for that size; ThreeOrFour tries
        // them all and lets the error decide.
        if (palette != DXTPalette::ThreeOrFour && (stretch.paletteSize == 4) != (palette == DXTPalette::Four))
            continue;
        DXTColour first = line.first, second = line.second;
        for (int c = 0; c < 3; ++c) {
            const double length = line.second[c] - line.first[c];
            // Each stretch starts from the unstretched line, and the length is taken before either
            // end moves. Ends that leave the range are clamped when the search rounds them.
            first[c] -= stretch.first * length;
            second[c] += stretch.second * length;
        }
        search.consider(first, second, stretch.paletteSize);
    }

    DXTColourBlock block;
    block.paletteSize = search.paletteSize();
    block.ends = {search.storedEnd(0), search.storedEnd(1)};
    for (std::size_t i = 0; i < samples.size(); ++i) {
        double lowest = HUGE_VAL;
        for (int index = 0; index < block.paletteSize; ++index) {
            double distance = 0;
            for (int c = 0; c < 3; ++c) {
                const double difference = weights[c] * (samples[i][c] - search.entry(c, index) / 255.0);
                distance += difference * difference;
            }
            // Of equally near entries the lowest index wins. Places beyond the last sample keep
            // index 0.
            if (distance >= lowest) continue;
            lowest = distance;
            block.indices[i] = std::uint8_t(index);
        }
    }
    return block;
}

} // namespace zoneforge
