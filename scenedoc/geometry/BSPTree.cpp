/*
 * Divides space by the planes of a mesh's triangles and uses the resulting tree to tell inside
 * from outside and to cut and classify polygons. build() lets findSplit() choose a plane for a
 * node, sorts the remaining pieces to its two sides and goes on with each side that has any. A
 * missing front child means inside and a missing back child outside, and the queries depend on
 * that when a walk down from the root ends. Trees can get deep, so the walks loop over lists of
 * open nodes instead of recursing from level to level.
 */
#include "scenedoc/geometry/BSPTree.h"

#include "bedrock/System.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Triangle.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <utility>

namespace {

using Vector = M_Vector3d;
using Plane = M_Plane3d;

// Pieces are measured with this whole value, single points in side() with half of it.
constexpr double OnPlane = 0.001;
// In longer lists a sample of the planes is tried, on a sample of the pieces: the best of them divides the
// list nearly as well as the best of all.
constexpr std::size_t Sample = 64, Candidates = 16;

// The sign of a distance; up to half a millimetre counts as 0.
int side(double distance) { return distance > OnPlane / 2 ? 1 : distance < -OnPlane / 2 ? -1 : 0; }

enum class Place { On, Front, Back, Spanning };

// A corner that reaches less than a millimetre through the plane is no reason to cut.
Place placeOf(const KV_Ngon& ngon, const Plane& plane) {
    double min, max;
    ngon.calcMinMax(plane, min, max, true);
    // Corners between -0.0004 and 0.3 give Front, between -0.2 and 0.0004 Back, and between
    // -0.0004 and 0.0004 On. A piece counts as Spanning when it reaches a full millimetre or more
    // to both sides.
    if (min > -OnPlane) return max < OnPlane ? Place::On : Place::Front;
    return max < OnPlane ? Place::Back : Place::Spanning;
}

// Rates a plane by the pieces counted against it; the lowest value is the best.
class Score {
public:
    explicit Score(const Plane& plane) : m_plane(plane) {}

    // Stricter than placeOf(): a piece from -0.0004 to 0.3 counts as spanning here, though it
    // would not be cut. The order of the tests matters, as a coplanar piece could also pass for
    // one of the others.
    void count(const KV_Ngon& piece) {
        double min, max;
        piece.calcMinMax(m_plane, min, max, false);
        ++(min > -OnPlane && max < OnPlane ? m_coplanar : min >= 0 ? m_front : max > 0 ? m_spanning : m_back);
    }
    // With 10 pieces in front, 4 behind, 2 spanning and 3 coplanar this is 6 + 4 * (2 - 3) = 2. A
    // cut costs as much as an imbalance of four, and a piece in the plane, which needs no further
    // node, earns as much.
    int value() const { return std::abs(m_front - m_back) + 4 * (m_spanning - m_coplanar); }

private:
    const Plane& m_plane;
    int m_front = 0, m_back = 0, m_spanning = 0, m_coplanar = 0;
};

// In the plane, but facing the other way.
bool liesAgainst(const KV_Ngon& ngon, const Plane& plane) {
    // For normals of length 1 the product is the cosine of the angle between them, so they may
    // miss being exactly opposite by less than one degree.
    static const double opposite = -std::cos(0.017453292522222223); // one degree
    return plane.normal.dot(ngon.m_plane.normal) < opposite && placeOf(ngon, plane) == Place::On;
}

// Counts where whole pieces lie, looking at one in `step`. Spanning pieces enter none of the
// counts.
struct Sides {
    std::size_t on = 0, front = 0, back = 0;

    Sides(const Plane& plane, const std::vector<const KV_Ngon*>& pieces, std::size_t step = 1) {
        for (std::size_t i = 0; i < pieces.size(); i += step) {
            const Place place = placeOf(*pieces[i], plane);
            on += place == Place::On;
            front += place == Place::Front;
            back += place == Place::Back;
        }
    }
    // Above 0 if the plane has a whole piece on both sides.
    std::size_t lesser() const { return std::min(front, back); }
};

// The choice for one node. The kind decides how build() treats pieces that lie against the plane,
// and what its children assume about space that nothing bounds.
struct Split {
    enum Kind {
        Wall,    // what lies in front of it is inside, and behind it outside
        Divider, // pieces face both ways in it, or none lies there; others on both sides tell what is inside
        Crack    // it has such pieces, but nothing is left besides them that would tell
    };
    Kind kind;
    Plane plane;
    // Null for a plane that findMiddle() has laid, which belongs to no face.
    const KV_Polygon* polygon = nullptr; // that lies in it
};

// Looks through the complete list and not a sample: a single piece that faces the other way means
// that the front of the plane is not inside everywhere.
bool isWall(const KV_Ngon& piece, const KV_BSPTree::Ngons& ngons) {
    return std::none_of(ngons.begin(), ngons.end(),
                        [&](const KV_Ngon& ngon) { return liesAgainst(ngon, piece.m_plane); });
}

// With a whole piece on both sides, neither child can receive the complete list again.
bool divides(const KV_Ngon& piece, const std::vector<const KV_Ngon*>& pieces) {
    return Sides(piece.m_plane, pieces).lesser() > 0;
}

Split splitBy(const KV_Ngon& piece, Split::Kind kind) { return {kind, piece.m_plane, piece.m_pPolygon}; }

// The piece whose plane divides the list best.
Split findBestPiece(const KV_BSPTree::Ngons& ngons, const std::vector<const KV_Ngon*>& pieces) {
    // For 200 pieces the steps are 4 and 13, so 16 candidates are each tried on 50 pieces. The
    // list must not be empty, as the last resort below takes the first candidate.
    const std::size_t pieceStep = 1 + pieces.size() / Sample, candidateStep = 1 + pieces.size() / Candidates;
    std::vector<std::pair<int, const KV_Ngon*>> candidates;
    for (std::size_t i = 0; i < pieces.size(); i += candidateStep) {
        Score score(pieces[i]->m_plane);
        for (std::size_t k = 0; k < pieces.size(); k += pieceStep) score.count(*pieces[k]);
        candidates.emplace_back(score.value(), pieces[i]);
    }
    // Stable, so equal scores keep the order of the list and the same input gives the same tree.
    std::stable_sort(candidates.begin(), candidates.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    // Any wall goes before any divider, whatever their scores, because walls alone settle what is
    // inside.
    for (const auto& [score, piece] : candidates)
        if (isWall(*piece, ngons)) return splitBy(*piece, Split::Wall);
    for (const auto& [score, piece] : candidates)
        if (divides(*piece, pieces)) return splitBy(*piece, Split::Divider);
    return splitBy(*candidates.front().second, Split::Crack);
}

// Of walls that bulge the same way, each lies in front of all others: a tree of their planes alone would be
// as deep as they are many. A plane across the middle of such a list halves it. It bounds nothing,
// so there must be walls on both sides, and none in it.
bool findMiddle(const std::vector<const KV_Ngon*>& pieces, Plane& plane) {
    // An eighth of the pieces must lie wholly on either side, or the cut is not worth a node.
    const std::size_t enough = pieces.size() / 8;
    for (int axis = 0; axis < 3; ++axis) {
        std::vector<double> places;
        for (const KV_Ngon* piece : pieces)
            places.push_back((piece->m_vertices[0][axis] + piece->m_vertices[1][axis]) / 2);
        // Each piece stands at the middle of its first edge. nth_element puts the median of these
        // places here without sorting the rest.
        const auto middle = places.begin() + static_cast<std::ptrdiff_t>(places.size() / 2);
        std::nth_element(places.begin(), middle, places.end());
        Plane across;
        across.normal = across.origin = {};
        across.normal[axis] = 1;
        across.origin[axis] = *middle;
        const Sides sides(across, pieces);
        // A piece in the plane rules the axis out: build() drops what lies on a split plane, and
        // with it would go a face that this plane does not replace.
        if (sides.on > 0 || sides.lesser() < enough) continue;
        plane = across;
        return true;
    }
    return false;
}

// Takes the best piece, but for long lists it lays a plane across the middle if that piece leaves
// nearly everything on one side. If the sample has yielded only a crack, the whole list is
// searched.
Split findSplit(const KV_BSPTree::Ngons& ngons) {
    std::vector<const KV_Ngon*> pieces;
    for (const KV_Ngon& ngon : ngons) pieces.push_back(&ngon);
    const Split best = findBestPiece(ngons, pieces);
    // From 64 pieces on. With 640 the step is 11 and the limit 58 / 8 = 7: if fewer than 7 sampled
    // pieces lie in the plane or on its emptier side, the middle is tried.
    if (const std::size_t step = 1 + pieces.size() / Sample; step > 1) {
        const Sides sides(best.plane, pieces, step);
        Plane middle;
        if (sides.on + sides.lesser() < pieces.size() / step / 8 && findMiddle(pieces, middle))
            return {Split::Divider, middle, nullptr};
    }
    // The candidates were a sample, so a wall or divider may still be among the others. The first
    // one found will do, and a crack is accepted only when no piece is either.
    if (best.kind == Split::Crack) // among the candidates
        for (const KV_Ngon* piece : pieces) {
            if (isWall(*piece, ngons)) return splitBy(*piece, Split::Wall);
            if (divides(*piece, pieces)) return splitBy(*piece, Split::Divider);
        }
    return best;
}

// Of two faces that look at each other, or away from each other, less than a millimetre apart, each bounds
// what lies on its side. Where they cover each other they bound nothing: around a crack all is solid, or all
// is not.
Place placeAgainst(const KV_Ngon& ngon, const Split& split, bool isSolid) {
    constexpr double Rounding = 1e-6;
    double height = 0;
    // The sum of the distances is compared with 1e-6 for each corner, so it is the average that
    // decides. A face that averages 0.0002 in front of the plane goes to the front and keeps its
    // effect there.
    for (const Vector& corner : ngon.m_vertices) height += split.plane.signedDistance(corner);
    if (std::abs(height) > Rounding * ngon.size()) return height > 0 ? Place::Front : Place::Back;
    if (split.kind != Split::Crack) return Place::On;
    // In solid the opposite face goes to the front child, where it makes that side outside too,
    // and the missing back child is outside anyway. Otherwise it goes to the back child and makes
    // that inside, like the missing front child. So both sides come out alike.
    return isSolid ? Place::Front : Place::Back;
}

bool thin(const KV_Ngon& ngon) { return ngon.linear(OnPlane); }

void logUnsplittable(const KV_BSPTree::Ngons& ngons) {
    Sys->verbose("Couldn't find proper BSP split plane; ngons from polys:\n");
    for (const KV_Ngon& ngon : ngons)
        Sys->verbose("%d (normal = %s)\n", ngon.m_pPolygon ? static_cast<int>(ngon.m_pPolygon->m_index) : -1,
                     ngon.m_plane.normal.toString("%.9lf").GetString());
}

} // namespace

// Left to the unique_ptrs, the destruction would recurse as deep as the tree and could exhaust the
// stack. Here the children are moved to a list first, so a node has none left when it dies.
KV_BSPNode::~KV_BSPNode() {
    std::vector<std::unique_ptr<KV_BSPNode>> open;
    const auto take = [&](KV_BSPNode& node) {
        if (node.m_pFront) open.push_back(std::move(node.m_pFront));
        if (node.m_pBack) open.push_back(std::move(node.m_pBack));
    };
    take(*this);
    while (!open.empty()) {
        const std::unique_ptr<KV_BSPNode> node = std::move(open.back());
        open.pop_back();
        take(*node);
    }
}

// Has no tolerance, unlike placeOf(): the slightest reach to both sides counts, while merely
// touching the plane does not.
bool KV_BSPNode::intersects(const KV_Ngon& ngon) const {
    double min, max;
    ngon.calcMinMax(m_plane, min, max, false);
    return min < 0 && max > 0;
}

// Ends up to half a millimetre behind the plane still count as in front.
bool KV_BSPNode::isInside(const Vector& a, const Vector& b) const {
    return side(m_plane.signedDistance(a)) >= 0 && side(m_plane.signedDistance(b)) >= 0;
}

// The product is -1 only if the ends lie on opposite sides. An end in the plane makes it 0, so
// touching is not crossing.
bool KV_BSPNode::edgeIntersects(const Vector& a, const Vector& b) const {
    return side(m_plane.signedDistance(a)) * side(m_plane.signedDistance(b)) < 0;
}

bool KV_BSPTree::build(const KV_Mesh& mesh) {
    Ngons ngons;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        // An exit into the same room parts nothing from the outside.
        if (polygon.isExitPolygon() && polygon.getExitDestinationMesh() == &mesh) continue;
        for (const KV_Triangle& triangle : polygon.m_triangles) ngons.emplace_back(triangle, false);
    }
    const bool built = build(ngons);
    // Set afterwards, because the other build() resets it to null.
    m_pMesh = &mesh;
    return built;
}

// Uses up the list, which is empty afterwards whatever the result. The result is true once a wall
// has been found; without one nothing tells inside from outside.
bool KV_BSPTree::build(Ngons& ngons) {
    m_pMesh = nullptr;
    m_pRoot = std::make_unique<KV_BSPNode>();
    // Slivers bound nothing, and from here on only cuts make new ones.
    if (std::all_of(ngons.begin(), ngons.end(), thin)) {
        logUnsplittable(ngons);
        ngons.clear();
        return false;
    }
    ngons.remove_if(thin);

    struct Task {
        // Owned by its parent node or the root. Nodes stay where they are in memory while the tree
        // grows, so this remains valid.
        KV_BSPNode* node;
        Ngons ngons;
        bool isSolid = false; // as far as nothing bounds it
    };
    std::vector<Task> open, cracks; // those wait until something bounds the mesh
    bool isBounded = false;
    open.push_back({m_pRoot.get(), std::move(ngons)});
    ngons.clear();
    while (!open.empty()) {
        Task task = std::move(open.back());
        open.pop_back();
        const Split split = findSplit(task.ngons);
        // Until a wall is found, isSolid is just its initial value, and a crack would be settled
        // by it at random. So the task waits, with its node still unset.
        if (split.kind == Split::Crack && !isBounded) {
            cracks.push_back(std::move(task));
            continue;
        }
        // The first wall puts the waiting cracks back among the open tasks. The flag stays set, so
        // this happens once and later cracks are dealt with directly.
        if (split.kind == Split::Wall && !std::exchange(isBounded, true))
            std::move(cracks.begin(), cracks.end(), std::back_inserter(open));
        const Plane& plane = split.plane;
        task.node->m_plane = plane;

        Ngons front, back;
        while (!task.ngons.empty()) {
            const KV_Ngon& ngon = task.ngons.front();
            const Place place =
                liesAgainst(ngon, plane) ? placeAgainst(ngon, split, task.isSolid) : placeOf(ngon, plane);
            // Other pieces of the same polygon go too, even if it is not quite flat. A plane taken
            // from a piece thus uses up at least that piece, which keeps the work finite.
            if (place == Place::On || (split.polygon && ngon.m_pPolygon == split.polygon)) {
                task.ngons.pop_front();
            } else if (place == Place::Spanning) {
                // The halves are written straight into both lists, and a half that is too thin is
                // taken off again. `ngon` refers into the task's list, so it may be popped only
                // after the cut.
                ngon.split(plane, front.emplace_back(), back.emplace_back());
                for (Ngons* pieces : {&front, &back})
                    if (thin(pieces->back())) pieces->pop_back();
                task.ngons.pop_front();
            } else {
                Ngons& to = place == Place::Front ? front : back;
                // Moves the list element over without copying the ngon.
                to.splice(to.end(), task.ngons, task.ngons.begin());
            }
        }
        // A side without pieces gets no child, which reads as inside in front and outside behind.
        // After a wall the side decides isSolid: false in front, true behind. Dividers and cracks
        // tell nothing, so their children inherit it.
        const auto goOn = [&](std::unique_ptr<KV_BSPNode>& child, Ngons& pieces, bool isBehind) {
            if (pieces.empty()) return;
            child = std::make_unique<KV_BSPNode>();
            open.push_back(
                {child.get(), std::move(pieces), split.kind == Split::Wall ? isBehind : task.isSolid});
        };
        goOn(task.node->m_pBack, back, true);
        goOn(task.node->m_pFront, front, false);
    }
    // With no wall at all the cracks were left unsettled, and they are logged as the cause.
    if (!isBounded)
        for (const Task& crack : cracks) logUnsplittable(crack.ngons);
    return isBounded;
}

// A point in a plane, give or take half a millimetre, goes to the front, so the boundary counts as
// inside. Without a tree everything is inside.
bool KV_BSPTree::inside(const Vector& point) const {
    for (const KV_BSPNode* node = m_pRoot.get(); node;) {
        const bool front = side(node->m_plane.signedDistance(point)) >= 0;
        node = (front ? node->m_pFront : node->m_pBack).get();
        if (!node) return front;
    }
    return true;
}

// Differs from inside() in that a point in a plane goes to the back, so the boundary counts as
// outside.
bool KV_BSPTree::strictlyInside(const Vector& point) const {
    for (const KV_BSPNode* node = m_pRoot.get(); node;) {
        const bool front = side(node->m_plane.signedDistance(point)) > 0;
        node = (front ? node->m_pFront : node->m_pBack).get();
        if (!node) return front;
    }
    return true;
}

// Tests the corners alone; what lies between them is not looked at.
bool KV_BSPTree::inside(const KV_Ngon& ngon) const {
    return std::all_of(ngon.m_vertices.begin(), ngon.m_vertices.end(),
                       [this](const Vector& corner) { return inside(corner); });
}

// The ngon goes down whole, to one side of each plane, and is not cut on the way.
bool KV_BSPTree::isInsideSubtree(const KV_BSPNode* node, const KV_Ngon& ngon) const {
    while (node) {
        const bool front = node->isInside(ngon);
        node = (front ? node->m_pFront : node->m_pBack).get();
        if (!node) return front;
    }
    return true;
}

// Searches both subtrees of each node, whether or not the ngon reaches into them, so it may find a
// plane that crosses the ngon only when extended. The front is searched first, being pushed last.
// Null means that no plane crosses it.
const KV_BSPNode* KV_BSPTree::getsSplit(const KV_Ngon& ngon) const {
    std::vector<const KV_BSPNode*> open = {m_pRoot.get()};
    while (!open.empty()) {
        const KV_BSPNode* node = open.back();
        open.pop_back();
        if (!node) continue;
        if (node->intersects(ngon)) return node;
        open.push_back(node->m_pBack.get());
        open.push_back(node->m_pFront.get());
    }
    return nullptr;
}

void KV_BSPTree::gatherSplitPlanes(const Vector& point, double radius, std::set<const KV_BSPNode*>& nodes,
                                   const KV_BSPNode* from) const {
    // A null `from` means the complete tree.
    std::vector<const KV_BSPNode*> open = {from ? from : m_pRoot.get()};
    while (!open.empty()) {
        const KV_BSPNode* node = open.back();
        open.pop_back();
        if (!node) continue;
        const double distance = node->m_plane.signedDistance(point);
        // Within the radius both sides are followed, otherwise only the one that has the point.
        // With a radius of 0.5 a plane 0.2 away is gathered and both its children visited; one at
        // distance 2 is skipped and its front alone visited.
        const bool near = M_roundToStep(std::abs(distance), OnPlane) <= radius;
        if (near) nodes.insert(node);
        if (near || distance > 0) open.push_back(node->m_pFront.get());
        if (near || distance <= 0) open.push_back(node->m_pBack.get());
    }
}

// Replaces the polygon's ngons by pieces with a classification. Cutting comes first, because a
// classification is given to a whole piece.
void KV_BSPTree::classify2(KV_Polygon* polygon, bool removeSlivers) const {
    std::vector<KV_Ngon> pieces;
    for (const KV_Triangle& triangle : polygon->m_triangles)
        splitIfNecessary(KV_Ngon(triangle, true), pieces);
    if (removeSlivers) std::erase_if(pieces, [](const KV_Ngon& ngon) { return ngon.linear(0.0001); });
    // A forced classification other than 0 overrules the tree.
    for (KV_Ngon& ngon : pieces)
        ngon.m_classification =
            ngon.m_forcedClassification ? ngon.m_forcedClassification : classify2(m_pRoot.get(), ngon, false);
    polygon->m_ngons = std::move(pieces);
}

KV_Ngon::CLASSIFICATION KV_BSPTree::classify2(const KV_BSPNode* node, const KV_Ngon& ngon,
                                              bool checked) const {
    while (node) {
        // For a piece in the node's plane both sides are asked. These inner calls pass `checked`,
        // which skips this test further down, so the recursion goes one level deep and yields just
        // inside or outside.
        if (!checked && node->contained(ngon)) {
            const auto front =
                node->m_pFront ? classify2(node->m_pFront.get(), ngon, true) : KV_Ngon::CL_INSIDE;
            const auto back =
                node->m_pBack ? classify2(node->m_pBack.get(), ngon, true) : KV_Ngon::CL_OUTSIDE;
            // Both sides are alike, so the plane bounds nothing where the piece lies.
            if (front == back) return front;
            // The boundary looks into the solid, which may lie behind a plane with walls that face both ways.
            const bool alike = node->m_plane.normal.dot(ngon.m_plane.normal) > 0;
            // At a node without children the front is inside and the back outside: a piece facing
            // as the plane does is ON_SAME, one facing the other way ON_OPPOSITE. If the back is
            // the inside, as can happen at a divider, the two swap.
            return alike == (front == KV_Ngon::CL_INSIDE) ? KV_Ngon::CL_ON_SAME : KV_Ngon::CL_ON_OPPOSITE;
        }
        const bool front = node->isInside(ngon);
        node = (front ? node->m_pFront : node->m_pBack).get();
        // The walk has left the tree at the back. Leaving at the front ends the loop with a null
        // node instead, which means inside.
        if (!node && !front) return KV_Ngon::CL_OUTSIDE;
    }
    return KV_Ngon::CL_INSIDE;
}

// Cuts a piece until no plane that it meets divides it. What lies in a node's plane is cut by both sides of
// the node, one after the other, since either may bound a part of it.
void KV_BSPTree::splitIfNecessary(const KV_Ngon& ngon, std::vector<KV_Ngon>& pieces) const {
    // An entry of a linked list that is kept in a vector, with -1 as its end. Entries are neither
    // changed nor removed, so both halves of a cut piece can share one list, and indexes stay
    // valid when the vector grows.
    struct Later {
        const KV_BSPNode* node;
        int next;
    };
    struct Task {
        KV_Ngon ngon;
        const KV_BSPNode* node;
        int later; // the subtrees that the piece still has to pass: a list within `waiting`
    };
    std::vector<Later> waiting;
    std::vector<Task> open;
    open.push_back({ngon, m_pRoot.get(), -1});
    while (!open.empty()) {
        Task task = std::move(open.back());
        open.pop_back();
        while (task.node || task.later >= 0) {
            // The piece has reached the end of a subtree and takes up the next one that waits.
            // This may be null as well, in which case the loop simply comes by again.
            if (!task.node) {
                task.node = waiting[task.later].node;
                task.later = waiting[task.later].next;
                continue;
            }
            const KV_BSPNode& node = *task.node;
            switch (placeOf(task.ngon, node.m_plane)) {
            case Place::On:
                // The back subtree is put off and the front one passed first. A cut made there
                // leaves both halves with the back still to pass.
                waiting.push_back({node.m_pBack.get(), task.later});
                task.later = static_cast<int>(waiting.size()) - 1;
                task.node = node.m_pFront.get();
                break;
            case Place::Front:
                task.node = node.m_pFront.get();
                break;
            case Place::Back:
                task.node = node.m_pBack.get();
                break;
            case Place::Spanning:
                KV_Ngon front, back;
                task.ngon.split(node.m_plane, front, back);
                // The back half waits as a task of its own, with the same subtrees still to pass,
                // while the front half goes on at once.
                open.push_back({std::move(back), node.m_pBack.get(), task.later});
                task.ngon = std::move(front);
                task.node = node.m_pFront.get();
                break;
            }
        }
        pieces.push_back(std::move(task.ngon));
    }
}

// Adds to the tree one triangle after another, without choosing among planes as build() does. The
// first triangle's plane becomes the root if there is none.
void KV_BSPTree::insertBounding(const KV_Polygon& polygon) {
    for (const KV_Triangle& triangle : polygon.m_triangles) {
        const KV_Ngon ngon(triangle, false);
        if (m_pRoot)
            insertBounding(*m_pRoot, ngon);
        else
            m_pRoot = std::make_unique<KV_BSPNode>(ngon.m_plane);
    }
}

void KV_BSPTree::insertBounding(KV_BSPNode& root, const KV_Ngon& ngon) {
    std::vector<std::pair<KV_BSPNode*, KV_Ngon>> open = {{&root, ngon}};
    while (!open.empty()) {
        // Taken out by value, since insert() may enlarge the list and move its elements.
        const auto [node, piece] = std::move(open.back());
        open.pop_back();
        // Where a child exists the part goes on down from it; otherwise the part's plane becomes
        // the new child.
        const auto insert = [&](std::unique_ptr<KV_BSPNode>& child, const KV_Ngon& part) {
            if (child)
                open.emplace_back(child.get(), part);
            else
                child = std::make_unique<KV_BSPNode>(part.m_plane);
        };
        // The plane is in the tree already, so a piece that faces the same way adds nothing.
        if (node->contained(piece)) {
            // A piece that faces the other way bounds what lies behind the plane.
            if (side(piece.m_plane.normal.dot(node->m_plane.normal)) < 0 && node->m_pBack)
                open.emplace_back(node->m_pBack.get(), piece);
        } else if (node->intersects(piece)) {
            KV_Ngon front, back;
            piece.split(node->m_plane, front, back);
            // Halves that are nearly a line are dropped, as their planes would bound nothing.
            if (!back.linear(1e-5)) insert(node->m_pBack, back);
            if (!front.linear(1e-5)) insert(node->m_pFront, front);
        } else {
            insert(node->isInside(piece) ? node->m_pFront : node->m_pBack, piece);
        }
    }
}

// Cuts the ngon by the planes from index `from` on and appends the pieces to `out`. With `from` at
// or past the end the ngon is appended uncut.
void KV_BSPTree::insertSplit(Ngons& out, const KV_Ngon& ngon, const std::vector<Plane>& planes,
                             std::size_t from) {
    Ngons pieces = {ngon};
    for (std::size_t i = from; i < planes.size(); ++i) {
        const KV_BSPNode node(planes[i]);
        const Vector& normal = node.m_plane.normal;
        // Logs the planes whose normal has no component near 0, which are thus parallel to none of
        // the axes.
        if (std::min({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)}) >= 0.0001)
            Sys->verbose("nca %d\n", ngon.m_pPolygon ? static_cast<int>(ngon.m_pPolygon->m_index) : -1);
        for (auto piece = pieces.begin(); piece != pieces.end();) {
            if (!node.intersects(*piece)) {
                ++piece;
                continue;
            }
            KV_Ngon halves[2];
            piece->split(node.m_plane, halves[0], halves[1]);
            // The halves are inserted before the current piece, so this pass does not meet them
            // again, but the next plane does. Inserting into a list leaves `piece` valid until it
            // is erased.
            for (KV_Ngon& half : halves)
                if (!half.linear(1e-5)) pieces.insert(piece, std::move(half));
            piece = pieces.erase(piece);
        }
    }
    out.splice(out.end(), pieces);
}

// Lists the front subtree of a node, then the node, then its back subtree: a root with two
// children gives front, root, back.
void KV_BSPTree::enumerateNodes(std::vector<const KV_BSPNode*>& nodes) const {
    std::vector<const KV_BSPNode*> open;
    for (const KV_BSPNode* node = m_pRoot.get(); node || !open.empty();) {
        for (; node; node = node->m_pFront.get()) open.push_back(node);
        // Not empty here: either the inner loop has just pushed a node, or the outer condition has
        // found one waiting.
        node = open.back();
        open.pop_back();
        nodes.push_back(node);
        node = node->m_pBack.get();
    }
}
