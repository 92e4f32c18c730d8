/*
 * Fits a block of one colour by looking its ends up instead of searching for them. For each
 * channel depth a table knows which stored pair yields an 8-bit value at each of three palette
 * positions. fitSingleColour adds up the error of each position over the three channels, takes the
 * best one that the palette allows, and reads the ends for it back from the tables.
 */
#include "zoneforge/dds/ColourPalette.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

enum Position { End, Middle, Third, PositionCount };

// Which pair of ends gives each value at each position, the closest pair where several do.
class EndTable {
public:
    struct Pair {
        bool isReachable = false;
        std::uint8_t first = 0, second = 0; // as stored, in the lowest bits
    };

    explicit EndTable(int bits) {
        const ChannelGrid grid{bits};
        const int highest = (1 << bits) - 1;
        for (int a = highest; a >= 0; --a)
            for (int b = highest; b >= 0; --b)
                for (int position = 0; position < PositionCount; ++position) {
                    // Position + 1 is the entry of the palette: 1 and 2 of three colours for End
                    // and Middle, 3 of four for Third. fitSingleColour fills the block's indices
                    // with the same number, so the order of the enum matters.
                    const int value = paletteEntry(grid.expand(a * grid.step()), grid.expand(b * grid.step()),
                                                   position + 1, position == Third ? 4 : 3);
                    Pair& pair = m_pairs[position][value];
                    // Both loops run downwards and an equal gap does not replace a pair, so among
                    // equally close pairs the one with the larger first end stays.
                    if (pair.isReachable && std::abs(a - b) >= std::abs(pair.first - pair.second)) continue;
                    pair = {true, std::uint8_t(a), std::uint8_t(b)};
                }
    }

    // The value that comes closest to one between 0 and 255.
    int nearest(int position, double wanted) const {
        const auto& pairs = m_pairs[position];
        const int rounded = std::clamp(int(std::floor(wanted + 0.5)), 0, 255);
        int above = rounded, below = rounded;
        // Leaves the rounded value if it is unreachable or too low. For 100.4 with 100 reachable,
        // below stays at 100 and above walks on to the next reachable value, 101 at the earliest,
        // so 100 wins.
        if (!pairs[rounded].isReachable || rounded < wanted)
            while (above < 255 && (above == rounded || !pairs[above].isReachable)) ++above;
        if (!pairs[rounded].isReachable || rounded > wanted)
            while (below > 0 && (below == rounded || !pairs[below].isReachable)) --below;
        const double up = std::abs(above - wanted), down = std::abs(wanted - below);
        // An exact hit ends here too, with both still at the rounded value. Other ties go up from
        // an odd value and down from an even one.
        if (up == down) return rounded % 2 ? above : below;
        return up < down ? above : below;
    }
    Pair at(int position, int value) const { return m_pairs[position][value]; }

private:
    std::array<std::array<Pair, 256>, PositionCount> m_pairs;
};

const EndTable& endTable(int bits) {
    // The first call builds both tables, and threads that arrive meanwhile wait for it. Any depth
    // but 5 gets the table for 6 bits.
    static const EndTable five(5), six(6);
    return bits == 5 ? five : six;
}

} // namespace

DXTColourBlock fitSingleColour(const DXTColour& colour, const DXTColour& weights, DXTPalette palette,
                               const std::array<ChannelGrid, 3>& grids) {
    std::array<double, PositionCount> errors{};
    for (int position = 0; position < PositionCount; ++position)
        for (int c = 0; c < 3; ++c) {
            const int value = endTable(grids[c].bits).nearest(position, colour[c] * 255);
            const double difference = weights[c] * (colour[c] - value / 255.0);
            errors[position] += difference * difference;
        }

    // End is open to both palettes and wins ties. Middle must beat it outright, but where either
    // palette will do it only has to equal Third.
    int position = End;
    if (palette != DXTPalette::Three && errors[Third] < errors[End]) position = Third;
    if (palette != DXTPalette::Four && errors[Middle] < errors[End] &&
        (palette == DXTPalette::Three || errors[Middle] <= errors[Third]))
        position = Middle;

    DXTColourBlock block;
    block.paletteSize = position == Middle || palette == DXTPalette::Three ? 3 : 4;
    block.indices.fill(std::uint8_t(position + 1));
    std::array<EndTable::Pair, 3> pairs;
    for (int c = 0; c < 3; ++c) {
        const EndTable& table = endTable(grids[c].bits);
        pairs[c] = table.at(position, table.nearest(position, colour[c] * 255));
    }
    const auto& [red, green, blue] = pairs;
    block.ends = {packEnd(red.first, green.first, blue.first, grids),
                  packEnd(red.second, green.second, blue.second, grids)};
    return block;
}

} // namespace zoneforge
