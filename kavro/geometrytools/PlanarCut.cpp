/*
 * Divides convex rings along segments and measures the pieces. KV_divide keeps a stack of rings,
 * each with the cuts that may still cross it; KV_reaches drops those that don't, and a ring with
 * none left is a finished piece. The signed area decides direction, middle and thinness, so rings
 * have to be counter-clockwise, which KV_counterClockwise sees to.
 */
#include "kavro/geometrytools/PlanarCut.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using Point = M_Vector2d;

double cross(const Point& a, const Point& b) { return a.x * b.y - a.y * b.x; }

// Sums a fan of triangles from the first corner: positive when counter-clockwise, zero for fewer
// than three corners.
double twiceAreaOf(const KV_PlanarRing& ring) {
    double twice = 0;
    for (std::size_t i = 2; i < ring.size(); ++i) twice += cross(ring[i - 1] - ring[0], ring[i] - ring[0]);
    return twice;
}

double lengthOf(const KV_PlanarRing& ring) {
    double length = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) length += (ring[(i + 1) % ring.size()] - ring[i]).length();
    return length;
}

} // namespace

KV_PlanarRing KV_counterClockwise(KV_PlanarRing ring) {
    if (twiceAreaOf(ring) < 0) std::reverse(ring.begin(), ring.end());
    return ring;
}

// Clips the cut, as a range from 0 to 1, against each side moved inwards by the depth. In a square
// from 0 to 4, a cut from (-2, 2) to (6, 2) at depth 0 enters at 0.25 and leaves at 0.75, which
// keeps 4 of its length 8. Below zero depth a single touching point is enough.
bool KV_reaches(const KV_PlanarRing& ring, const KV_PlanarCut& cut, double depth) {
    const Point along = cut.to - cut.from;
    double enter = 0, leave = 1;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Point &a = ring[i], side = ring[i + 1 < ring.size() ? i + 1 : 0] - a;
        const double length = side.length();
        if (length == 0) continue;
        const double start = cross(side, cut.from - a) / length - depth, change = cross(side, along) / length;
        if (start < 0 && start + change < 0) return false;
        // The change can't be zero here: both ends would then lie outside, and that has returned
        // already.
        if (start < 0) enter = std::max(enter, -start / change);
        if (start + change < 0) leave = std::min(leave, -start / change);
        if (enter > leave) return false;
    }
    return depth < 0 || (leave - enter) * along.length() > KV_SamePlace;
}

void KV_divide(KV_PlanarRing ring, std::vector<KV_PlanarCut> cuts, std::vector<KV_PlanarRing>& pieces) {
    struct Task {
        KV_PlanarRing ring;
        std::vector<KV_PlanarCut> cuts;
    };
    std::vector<Task> open;
    open.push_back({std::move(ring), std::move(cuts)});
    std::vector<double> distances;
    while (!open.empty()) {
        Task task = std::move(open.back());
        open.pop_back();
        std::erase_if(task.cuts,
                      [&](const KV_PlanarCut& cut) { return !KV_reaches(task.ring, cut, KV_SamePlace); });
        if (task.cuts.empty()) {
            pieces.push_back(std::move(task.ring));
            continue;
        }
        // One from the middle of the row halves it more often than the last would.
        const auto chosen = task.cuts.begin() + static_cast<std::ptrdiff_t>(task.cuts.size() / 2);
        const KV_PlanarCut cut = *chosen;
        // Each division uses up its cut, so the loop comes to an end.
        task.cuts.erase(chosen);

        distances.clear();
        for (const Point& corner : task.ring) {
            const double distance = cut.normal.dot(corner - cut.from);
            // A corner on the line counts as exactly on it and goes to both sides, so no second
            // corner arises right beside it.
            distances.push_back(std::abs(distance) < KV_SamePlace ? 0 : distance);
        }
        Task sides[2];
        for (std::size_t i = 0; i < task.ring.size(); ++i) {
            const std::size_t next = i + 1 < task.ring.size() ? i + 1 : 0;
            const double here = distances[i], there = distances[next];
            if (here >= 0) sides[0].ring.push_back(task.ring[i]);
            if (here <= 0) sides[1].ring.push_back(task.ring[i]);
            if ((here > 0 && there < 0) || (here < 0 && there > 0)) {
                // With distances 3 and -1 the new corner lies three quarters of the way along.
                const Point corner =
                    task.ring[i] + (task.ring[next] - task.ring[i]) * (here / (here - there));
                for (Task& side : sides) side.ring.push_back(corner);
            }
        }
        if (sides[0].ring.size() < 3 || sides[1].ring.size() < 3) { // it only grazes a corner
            // The ring is still whole, as it was only read; it goes back without this cut.
            open.push_back(std::move(task));
            continue;
        }
        sides[0].cuts = task.cuts;
        sides[1].cuts = std::move(task.cuts);
        for (Task& side : sides) open.push_back(std::move(side));
    }
}

// Weights each triangle's middle by its area. For (0, 0), (3, 0), (0, 3) the sum is (27, 27) and
// the doubled area 9, which gives (1, 1). Without area it is the first corner, so the ring mustn't
// be empty.
Point KV_middleOf(const KV_PlanarRing& ring) {
    Point sum;
    double area = 0;
    for (std::size_t i = 2; i < ring.size(); ++i) {
        const double part = cross(ring[i - 1] - ring[0], ring[i] - ring[0]);
        sum += (ring[i - 1] - ring[0] + ring[i] - ring[0]) * part;
        area += part;
    }
    return ring[0] + (area > 0 ? sum / (3 * area) : Point());
}

// A strip of 10 by 0.1 has 2 as doubled area and 20.2 around it: a sliver for width 0.2, since 2 <
// 2.02, but not for 0.1.
bool KV_isSliver(const KV_PlanarRing& ring, double width) {
    return twiceAreaOf(ring) < width * lengthOf(ring) / 2;
}
