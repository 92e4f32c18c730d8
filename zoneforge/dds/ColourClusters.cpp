/*
 * Reduces the colours of a picture to a limited number by merging near ones, round after round.
 * Equal pixels are first counted into one cluster for each different colour. Each round then
 * splits the clusters into small parts, takes one candidate merge from each, carries out the
 * cheaper ones and drops what was emptied. The merges hold pointers into the cluster vector, so
 * nothing may be added or erased between finding and applying them.
 */
#include "zoneforge/dds/ColourClusters.h"

#include <algorithm>
#include <span>

namespace zoneforge {
namespace {

constexpr std::size_t LeafSize = 8;

struct Cluster {
    PaletteColour colour;            // the mean
    std::array<std::int64_t, 4> sum; // means of means would drift away from the colours
    std::int64_t pixels;

    void add(const Cluster& other) {
        pixels += other.pixels;
        for (std::size_t c = 0; c < 4; ++c) {
            sum[c] += other.sum[c];
            // Adding half the count rounds to the nearest whole: a sum of 20 over 3 pixels gives
            // (20 + 1) / 3 = 7.
            colour[c] = int((sum[c] + pixels / 2) / pixels);
        }
    }
};

// Two clusters, and how much the picture loses when they become one.
struct Merge {
    double cost;
    Cluster *kept, *gone;
};

std::vector<Cluster> countColours(std::vector<PaletteColour> colours) {
    std::sort(colours.begin(), colours.end());
    std::vector<Cluster> clusters;
    for (const PaletteColour& colour : colours) {
        const Cluster pixel{colour, {colour[0], colour[1], colour[2], colour[3]}, 1};
        if (!clusters.empty() && clusters.back().colour == colour)
            clusters.back().add(pixel);
        else
            clusters.push_back(pixel);
    }
    return clusters;
}

// How much the squared error grows when both take their common mean. At a squared distance of 100,
// two single pixels cost 50, but two clusters of 100 pixels cost 5000, which is why rare colours
// go first.
double costOf(const Cluster& a, const Cluster& b) {
    double distance = 0;
    for (std::size_t c = 0; c < 4; ++c)
        distance += double(a.colour[c] - b.colour[c]) * double(a.colour[c] - b.colour[c]);
    return double(a.pixels) * double(b.pixels) / double(a.pixels + b.pixels) * distance;
}

// Halves the space until few colours are left in each part, so that only neighbours are compared. Each part
// offers its cheapest merge.
void findMerges(std::span<Cluster> clusters, std::vector<Merge>& merges) {
    if (clusters.size() > LeafSize) {
        PaletteColour lowest = clusters[0].colour, highest = lowest;
        for (const Cluster& cluster : clusters)
            for (std::size_t c = 0; c < 4; ++c) {
                lowest[c] = std::min(lowest[c], cluster.colour[c]);
                highest[c] = std::max(highest[c], cluster.colour[c]);
            }
        std::size_t widest = 0;
        for (std::size_t c = 1; c < 4; ++c)
            if (highest[c] - lowest[c] > highest[widest] - lowest[widest]) widest = c;
        // Clusters of one and the same colour can't be split and go on to the pairs below.
        // Otherwise both parts get at least one cluster, so the recursion ends: for 10 and 11 the
        // threshold is 10, which parts them.
        if (const int threshold = (highest[widest] + lowest[widest]) / 2; threshold < highest[widest]) {
            const auto middle = std::partition(clusters.begin(), clusters.end(), [&](const Cluster& cluster) {
                return cluster.colour[widest] <= threshold;
            });
            const auto lower = std::size_t(middle - clusters.begin());
            findMerges(clusters.first(lower), merges);
            findMerges(clusters.subspan(lower), merges);
            return;
        }
    }
    Merge cheapest{};
    for (std::size_t i = 0; i < clusters.size(); ++i)
        for (std::size_t j = i + 1; j < clusters.size(); ++j)
            if (const double cost = costOf(clusters[i], clusters[j]); !cheapest.kept || cost < cheapest.cost)
                cheapest = {cost, &clusters[i], &clusters[j]};
    if (cheapest.kept) merges.push_back(cheapest);
}

} // namespace

std::vector<PaletteColour> mergeColours(std::vector<PaletteColour> colours, std::size_t limit) {
    std::vector<Cluster> clusters = countColours(std::move(colours));
    while (clusters.size() > limit) {
        std::vector<Merge> merges;
        findMerges(clusters, merges);
        // Only the cheaper half: the next round may find cheaper ones than the rest.
        const std::size_t count =
            std::min(clusters.size() - limit, std::max<std::size_t>(merges.size() / 2, 1));
        std::stable_sort(merges.begin(), merges.end(),
                         [](const Merge& a, const Merge& b) { return a.cost < b.cost; });
        // No cluster is in two merges of a round, as each part offers only one. With 300 colours,
        // a limit of 256 and 40 merges, 20 are carried out; in the last round the count stops
        // exactly at the limit.
        for (std::size_t i = 0; i < count; ++i) {
            merges[i].kept->add(*merges[i].gone);
            merges[i].gone->pixels = 0;
        }
        std::erase_if(clusters, [](const Cluster& cluster) { return !cluster.pixels; });
    }
    std::vector<PaletteColour> palette;
    for (const Cluster& cluster : clusters) palette.push_back(cluster.colour);
    return palette;
}

} // namespace zoneforge
