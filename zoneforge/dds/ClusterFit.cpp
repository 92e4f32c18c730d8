/*
 * Fits a line of two to four evenly spaced points to weighted colours. fitLine moves the mean to
 * zero and starts two searches, one along the principal axis and one along the longest distance. A
 * search sorts the colours along its axis, lets findSplit try the ways to cut that order into
 * points, and goes on with the direction of the best split until no new order turns up. SplitLine
 * turns the winner into ends, and keepInside fits them again if they leave the range that can be
 * stored.
 */
#include "zoneforge/dds/ClusterFit.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

// An order holds at most 16 colours. The rounds bound the searches and the refits, and History
// takes its size from them.
constexpr int MaxColours = 16, MaxRounds = 16, MaxBoundedRounds = 8;

using Order = std::array<std::uint8_t, MaxColours>;

double dot(const DXTColour& a, const DXTColour& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// Along which the colours spread most. Squaring the matrix of their products leaves only that direction.
DXTColour principalAxis(const WeightedColours& colours) {
    double matrix[3][3] = {};
    // This gives the spread around the mean only because fitLine has subtracted the mean.
    for (int i = 0; i < colours.count; ++i)
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                matrix[row][column] += colours.share[i] * colours.value[row][i] * colours.value[column][i];
    for (int step = 0; step < 3; ++step) {
        // Three times four squarings raise the matrix to the power 4096. With a trace of 3.5 the
        // largest eigenvalue lies between 1.17 and 3.5, so after four squarings it is between
        // about 12 and 5.1e8, and scaling again in time avoids overflow and a vanishing matrix.
        // Colours that are all equal would make the trace zero.
        const double scale = 3.5 / (matrix[0][0] + matrix[1][1] + matrix[2][2]);
        for (auto& row : matrix)
            for (double& value : row) value *= scale;
        for (int squaring = 0; squaring < 4; ++squaring) {
            double square[3][3];
            for (int row = 0; row < 3; ++row)
                for (int column = 0; column < 3; ++column)
                    square[row][column] = matrix[row][0] * matrix[0][column] +
                                          matrix[row][1] * matrix[1][column] +
                                          matrix[row][2] * matrix[2][column];
            std::copy_n(&square[0][0], 9, &matrix[0][0]);
        }
    }
    // Each column is now a multiple of the axis. The one with the largest diagonal element avoids
    // dividing by almost nothing. The result is not of unit length, which sorting does not need.
    int largest = 0;
    for (int i = 1; i < 3; ++i)
        if (matrix[i][i] > matrix[largest][largest]) largest = i;
    const double length = std::sqrt(matrix[largest][largest]);
    return {matrix[0][largest] / length, matrix[1][largest] / length, matrix[2][largest] / length};
}

// Between the two colours that lie farthest apart.
DXTColour longestAxis(const WeightedColours& colours) {
    DXTColour axis{};
    double longest = 0;
    for (int i = 0; i < colours.count; ++i)
        for (int j = i + 1; j < colours.count; ++j) {
            const DXTColour a = colours.at(i), b = colours.at(j);
            const DXTColour difference{b[0] - a[0], b[1] - a[1], b[2] - a[2]};
            if (const double length = dot(difference, difference); length > longest) {
                longest = length;
                axis = difference;
            }
        }
    // Needs two different colours, else the longest distance is zero.
    for (double& value : axis) value /= std::sqrt(longest);
    return axis;
}

// The colours along an axis; which one of equals comes first is all that the two variants differ in.
Order sortAlong(const WeightedColours& colours, const DXTColour& axis, bool lastOfEqualsFirst) {
    // An insertion sort. Places 2, 5, 2 give the order 0, 2, 1, or 2, 0, 1 with the last of equals
    // first. Entries behind the number of colours are not set, so they must not be compared.
    std::array<double, MaxColours> places;
    Order order;
    for (int i = 0; i < colours.count; ++i) {
        const double place = dot(colours.at(i), axis);
        int at = i;
        for (; at > 0 && (places[at - 1] > place || (lastOfEqualsFirst && places[at - 1] == place)); --at) {
            places[at] = places[at - 1];
            order[at] = order[at - 1];
        }
        places[at] = place;
        order[at] = std::uint8_t(i);
    }
    return order;
}

class History {
public:
    explicit History(int colours) : m_colours(colours) {}

    // False for an order that was tried before: from either end it leads to the same line.
    bool add(const Order& order) {
        // The second comparison reads the stored order backwards from its last used entry: 2, 0, 1
        // also matches 1, 0, 2.
        for (int i = 0; i < m_count; ++i)
            if (std::equal(order.begin(), order.begin() + m_colours, m_orders[i].begin()) ||
                std::equal(order.begin(), order.begin() + m_colours, m_orders[i].rend() - m_colours))
                return false;
        m_orders[m_count++] = order;
        return true;
    }

private:
    int m_colours, m_count = 0;
    // Has room for one new order in each round of two searches. add does not check this, so a
    // third search on the same history would need more.
    std::array<Order, 2 * MaxRounds> m_orders;
};

// How the sorted colours fall onto the points of the line: each of the ends is the number of colours before a
// point other than the first.
struct Split {
    double gain = 0, spread = 1; // their quotient is the error that the line takes away
    // Ascending, and the number of colours where a point stays empty. With five colours, 2, 3, 5
    // puts two on the first point, one on the second, two on the third and none on the fourth.
    std::array<int, 3> ends{};
    Order order;

    // Multiplies crosswise instead of dividing, which is valid because spread is above zero.
    bool isBetterThan(const Split& other) const { return gain * other.spread > other.gain * spread; }
};

// Gives each colour a step from 0 to 3 and rates the split by its squared covariance with the
// colours over the variance of the steps. Running sums make each split cheap to rate. It needs
// shares that add up to 1 and colours with a mean of zero.
Split findSplit(const WeightedColours& colours, const Order& order, int places) {
    // Of the first colours in the order.
    std::array<double, MaxColours + 1> share{}, red{}, green{}, blue{};
    const int count = colours.count;
    for (int i = 0; i < count; ++i) {
        const int colour = order[i];
        share[i + 1] = share[i] + colours.share[colour];
        red[i + 1] = red[i] + colours.share[colour] * colours.value[0][colour];
        green[i + 1] = green[i] + colours.share[colour] * colours.value[1][colour];
        blue[i + 1] = blue[i] + colours.share[colour] * colours.value[2][colour];
    }
    // Set exactly, so that rounding leaves no rest behind the last colour.
    share[count] = 1;

    Split best;
    best.order = order;
    // At least one colour stays on the first point, since without any the same split would merely
    // start a step later.
    for (int first = count; first > 0; --first)
        for (int second = count; second >= first; --second) {
            // As the colours add up to zero, the sum before an end is the negative of the sum
            // behind it. The sign is lost when R, G and B are squared.
            const double r = red[first] + red[second], g = green[first] + green[second],
                         b = blue[first] + blue[second];
            // Squares of the steps 0, 1, 4, 9 grow by 1, 3 and 5, so colours behind the first end
            // add 1, those behind the second 3 more and those behind the third 5 more.
            const double sum = 2 - share[first] - share[second],
                         squares = 4 - share[first] - 3 * share[second];
            // Without a fourth point no colour lies on it.
            for (int third = count; third >= (places == 4 ? second : count); --third) {
                const double R = r + red[third], G = g + green[third], B = b + blue[third];
                const double rest = 1 - share[third], S = sum + rest;
                const double gain = R * R + G * G + B * B, spread = squares + 5 * rest - S * S;
                // The spread is zero when all colours fall onto one point, which gives no line. On
                // a tie the later split wins, so even a gain of zero sets valid ends.
                if (gain * best.spread >= best.gain * spread && spread > 0) {
                    best.gain = gain;
                    best.spread = spread;
                    best.ends = {first, second, third};
                }
            }
        }
    return best;
}

// The line of a split, and where on it each colour lies: 0 for the first end, 1 for the second.
struct SplitLine {
    LineFit line;
    DXTColour direction;
    std::array<double, MaxColours> places;

    SplitLine(const WeightedColours& colours, const Split& split) {
        DXTColour sum{};
        double mean = 0;
        std::array<int, MaxColours> steps{};
        int used = 1;
        for (int i = 0; i < colours.count; ++i) {
            const int colour = split.order[i];
            // The number of ends at or before this position is the step: with ends 2, 3, 5 the
            // colour at position 3 gets step 2.
            const int step =
                int(std::count_if(split.ends.begin(), split.ends.end(), [&](int end) { return end <= i; }));
            if (i > 0 && step != steps[split.order[i - 1]]) ++used;
            steps[colour] = step;
            mean += colours.share[colour] * step;
            for (int c = 0; c < 3; ++c) sum[c] += colours.share[colour] * step * colours.value[c][colour];
        }
        // The highest step in use becomes the second end, even if the split had room for more. It
        // is above zero, as findSplit accepts no split without spread.
        const int last = steps[split.order[colours.count - 1]];
        for (int i = 0; i < colours.count; ++i) places[i] = double(steps[i]) / last;
        for (int c = 0; c < 3; ++c) {
            // Covariance over variance is the slope for one step. The line passes through zero,
            // the mean of the colours, at the mean step, which gives both ends.
            direction[c] = sum[c] / split.spread;
            line.first[c] = -mean * direction[c];
            line.second[c] = (last - mean) * direction[c];
        }
        // Steps 0 and 3 alone need no points between them and make a line of two; steps 0, 1, 3
        // need all four.
        line.places = used == 2 ? 2 : last + 1;
    }
};

Split searchFrom(const WeightedColours& colours, DXTColour axis, int places, History& history) {
    Split best;
    for (int round = 0; round < MaxRounds; ++round) {
        Order order = sortAlong(colours, axis, false);
        // A known order gets a second chance with equal places the other way round; if that is
        // known too, the search has come full circle.
        if (!history.add(order)) {
            order = sortAlong(colours, axis, true);
            if (!history.add(order)) break;
        }
        const Split split = findSplit(colours, order, places);
        if (!best.isBetterThan(split)) best = split;
        axis = SplitLine(colours, split).direction;
    }
    // If no order was new, this is still the empty split with a gain of zero, which fitLine cannot
    // prefer to another.
    return best;
}

// One channel's ends between 0 and `highest` that come closest to the colours at their places.
std::array<double, 2> fitBounded(const WeightedColours& colours, int channel,
                                 const std::array<double, MaxColours>& places, double highest) {
    // Sums for weighted least squares, with a and b as the shares of the first and second end. The
    // places must hold at least two different values, else the determinant is zero.
    double aa = 0, ab = 0, bb = 0, ax = 0, bx = 0;
    for (int i = 0; i < colours.count; ++i) {
        const double b = places[i], a = 1 - b, share = colours.share[i], x = colours.value[channel][i];
        aa += share * a * a, ab += share * a * b, bb += share * b * b;
        ax += share * a * x, bx += share * b * x;
    }
    const auto isInside = [&](double value) { return value >= 0 && value <= highest; };
    const double determinant = aa * bb - ab * ab;
    const std::array<double, 2> free{(ax * bb - bx * ab) / determinant, (bx * aa - ax * ab) / determinant};
    // The free solution is the best there is, so if it can be stored nothing else needs trying.
    if (isInside(free[0]) && isInside(free[1])) return free;

    // Otherwise the best pair lies on the border of the allowed square. Each try fixes one end at
    // 0 or `highest` and solves for the other, clamped to the range.
    std::array<double, 2> best{};
    double lowest = HUGE_VAL;
    const auto consider = [&](double a, double b) {
        // Leaves out the sum of the squared colours, which is the same for all pairs.
        const double error = a * a * aa + 2 * a * b * ab + b * b * bb - 2 * a * ax - 2 * b * bx;
        if (error >= lowest) return;
        lowest = error;
        best = {a, b};
    };
    for (const double edge : {0.0, highest}) {
        consider(edge, std::clamp((bx - edge * ab) / bb, 0.0, highest));
        consider(std::clamp((ax - edge * ab) / aa, 0.0, highest), edge);
    }
    return best;
}

// Moves the ends to where they can be stored, and the colours to the points that are then nearest.
void keepInside(const WeightedColours& colours, const DXTColour& weights, SplitLine& split) {
    // The number of points stays as the split chose it; only the ends and the places on them
    // change.
    const int last = split.line.places - 1;
    for (int round = 0; round < MaxBoundedRounds; ++round) {
        for (int c = 0; c < 3; ++c) {
            const auto [first, second] = fitBounded(colours, c, split.places, weights[c]);
            split.line.first[c] = first;
            split.line.second[c] = second;
            split.direction[c] = second - first;
        }
        const double length = dot(split.direction, split.direction);
        // Both ends are the same colour, so there is no direction to project onto.
        if (length == 0) return;
        auto places = split.places;
        for (int i = 0; i < colours.count; ++i) {
            const DXTColour colour = colours.at(i);
            const double along =
                (dot(colour, split.direction) - dot(split.line.first, split.direction)) / length;
            // Snaps to the nearest point: with four points, 0.4 becomes round(1.2) / 3, a third.
            places[i] = std::round(std::clamp(along, 0.0, 1.0) * last) / last;
        }
        // Stops when nothing moves any more, or when all colours would share one point, with which
        // fitBounded could not solve for two ends.
        const auto [low, high] = std::minmax_element(places.begin(), places.begin() + colours.count);
        if (*low == *high || std::equal(places.begin(), places.begin() + colours.count, split.places.begin()))
            return;
        split.places = places;
    }
}

} // namespace

// Expects shares that add up to 1 and at least two different colours. The weights are the upper
// bounds of the channels.
LineFit fitLine(const WeightedColours& colours, const DXTColour& weights, int places) {
    DXTColour mean{};
    // A copy, because keepInside needs the colours where they were: the bounds do not hold for
    // centred ones.
    WeightedColours centred = colours;
    for (int c = 0; c < 3; ++c) {
        for (int i = 0; i < colours.count; ++i) mean[c] += colours.share[i] * colours.value[c][i];
        for (int i = 0; i < colours.count; ++i) centred.value[c][i] -= mean[c];
    }

    // What the first search has tried, the second would only find again.
    History history(colours.count);
    Split best = searchFrom(centred, principalAxis(centred), places, history);
    if (const Split other = searchFrom(centred, longestAxis(centred), places, history);
        other.isBetterThan(best))
        best = other;

    // The ends are relative to the mean and get it back below, before they are compared with the
    // bounds. The refit is skipped when they fit, as it could not improve on them.
    SplitLine split(centred, best);
    bool isInside = true;
    for (int c = 0; c < 3; ++c)
        for (double* end : {&split.line.first[c], &split.line.second[c]}) {
            *end += mean[c];
            isInside = isInside && *end >= 0 && *end <= weights[c];
        }
    if (!isInside) keepInside(colours, weights, split);
    return split.line;
}

} // namespace zoneforge
