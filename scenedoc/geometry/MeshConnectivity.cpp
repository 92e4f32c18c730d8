/*
 * Decides which polygons of a mesh hang together, and takes a mesh apart accordingly. Two polygons
 * hang together when they share a stretch of edge that the edges of other exits do not wholly
 * cover; Walk spreads over such pairs, and separated and findPieces run on it. The two lists that
 * separated fills have the form in which separate takes them to build new meshes. A coarser test,
 * whether an edge has a partner at all, serves connected and the floating faces, while exitHangs
 * measures an outline against triangles. Free lengths are kept as intervals along an edge, which
 * s_subtractInterval cuts down.
 */
#include "bedrock/System.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Neighbourhood.h"

#include <algorithm>
#include <unordered_map>

namespace {

using Vector = M_Vector3d;
using Interval = M_Interval2Template<double>;

// Thrown by separate, before it has built anything, when a polygon group holds a polygon that
// neither list names.
class MeshException_ItemNotFound : public R_Exception {
public:
    explicit MeshException_ItemNotFound(const char* type) {
        setError("getPointerListIndex<%s>; item not found!", type);
    }
};

// Takes the intervals as disjoint; a part common to two of them would count twice.
double totalLength(const std::vector<Interval>& intervals) {
    double length = 0;
    for (const Interval& interval : intervals) length += interval.maximum - interval.minimum;
    return length;
}

// The ends of a shared stretch may come in either order along an edge, but s_subtractInterval
// needs the smaller one first.
Interval between(double a, double b) { return {std::min(a, b), std::max(a, b)}; }

// Measures the stretch common to both edges along the first of them and takes away what the exits
// cover. With a stretch from 0 to 2 and an exit over 0.5 to 1, the parts 0 to 0.5 and 1 to 2 stay
// free, 1.5 in all, and the edges are jumpable.
bool areJumpable(const KV_Edge& a, const KV_Edge& b, const std::vector<const KV_Polygon*>& exits) {
    Vector start, end;
    if (!a.sharesSpaceLocal(&b, start, end)) return false;
    const Vector origin = a.getLocal(0), direction = a.dir().normalizeSafe();
    const auto along = [&](const Vector& p, const Vector& q) {
        return between((p - origin).dot(direction), (q - origin).dot(direction));
    };
    std::vector<Interval> free{along(start, end)};
    for (const KV_Polygon* exit : exits) {
        const KV_Polygon *ofA = a.getParent(), *ofB = b.getParent(), *leadsTo = exit->m_pExitDestination;
        // An exit does not block its own polygon, nor the one it leads to; otherwise the edges of
        // an exit would be closed by the exit itself.
        if (exit == ofA || exit == ofB || leadsTo == ofA || leadsTo == ofB) continue;
        for (const KV_Edge& edge : exit->m_edges)
            if (edge.sharesSpaceLocal(&a, start, end) || edge.sharesSpaceLocal(&b, start, end)) {
                s_subtractInterval(free, along(start, end));
                // The limit is tested only after a subtraction, so a shared stretch that no exit
                // touches passes however short it is.
                if (totalLength(free) < 0.001) return false;
            }
    }
    return true;
}

// One passable pair of edges is enough.
bool areJumpable(const KV_Polygon& a, const KV_Polygon& b, const std::vector<const KV_Polygon*>& exits) {
    for (const KV_Edge& edge : a.m_edges)
        for (const KV_Edge& other : b.m_edges)
            if (areJumpable(edge, other, exits)) return true;
    return false;
}

// Goes from polygon to polygon through a mesh, and to each once.
class Walk {
public:
    explicit Walk(KV_Mesh& mesh)
        : m_mesh(mesh), m_exits(mesh.getExitList()), m_visited(m_mesh.polygons.size()) {}

    // Adds what hangs together with a polygon. False, and it ends there, when that reaches the destination.
    bool collect(int start, const KV_Polygon* destination, std::vector<KV_Polygon*>& reached) {
        // Serves as queue and as record: entries are read by position and never taken out, so it
        // may grow during the loop.
        std::vector<int> queue{start};
        m_visited[start] = true;
        for (std::size_t i = 0; i < queue.size(); ++i) {
            KV_Polygon* current = m_mesh.polygons[queue[i]];
            reached.push_back(current);
            // Matters only when the start is itself the destination; any other way to it ends
            // below, before it is queued.
            if (current == destination) return false;
            for (int number : m_mesh.near[queue[i]]) {
                const KV_Polygon* polygon = m_mesh.polygons[number];
                // A polygon that leads to the current one is the far side of an exit. The walk
                // does not step across there, and gets to it only by way of other polygons.
                if (m_visited[number] || polygon->m_pExitDestination == current ||
                    !polygon->neighbor(current) || !areJumpable(*polygon, *current, m_exits))
                    continue;
                if (polygon == destination) {
                    Sys->verbose("Reached dest from poly %d\n", static_cast<int>(current->m_index));
                    return false;
                }
                // Marked when queued, not when taken up, or a polygon with two neighbours in the
                // queue would be added twice.
                m_visited[number] = true;
                queue.push_back(number);
            }
        }
        return true;
    }
    const std::vector<KV_Polygon*>& getPolygons() const { return m_mesh.polygons; }
    bool hasVisited(std::size_t number) const { return m_visited[number]; }

private:
    // Must stay declared before m_visited, whose size is taken from it during construction.
    const KV_Neighbourhood m_mesh;
    const std::vector<const KV_Polygon*> m_exits;
    // Kept from one collect to the next, so a later walk leaves out what an earlier one has
    // reached.
    std::vector<bool> m_visited;
};

} // namespace

// Keeps of each interval what lies before and what lies after the part taken away: 0 to 5 without
// 2 to 3 becomes 0 to 2 and 3 to 5. An interval wholly to one side stays whole, and one that is
// covered vanishes.
void s_subtractInterval(std::vector<Interval>& intervals, const Interval& away) {
    std::vector<Interval> rest;
    for (const Interval& interval : intervals) {
        if (interval.minimum < away.minimum)
            rest.push_back({interval.minimum, std::min(interval.maximum, away.minimum)});
        if (interval.maximum > away.maximum)
            rest.push_back({std::max(interval.minimum, away.maximum), interval.maximum});
    }
    intervals = std::move(rest);
}

// Gathers the exits anew on each call; Walk gathers them once for its whole run.
bool KV_Mesh::edgesAreJumpable(const KV_Edge* a, const KV_Edge* b) const {
    return areJumpable(*a, *b, getExitList());
}

bool KV_Polygon::jumpable(const KV_Polygon* other) const {
    return neighbor(other) && areJumpable(*this, *other, m_pParent->getExitList());
}

// Splits the polygons into those that hang together with the start and the others. Start must
// belong to this mesh, and reached must come in empty, as its size is compared with that of the
// mesh. On false, reached is filled as far as the walk came and rest is untouched.
bool KV_Mesh::separated(KV_Polygon* start, std::vector<KV_Polygon*>& reached,
                        std::vector<KV_Polygon*>& rest) {
    Walk walk(*this);
    const std::vector<KV_Polygon*>& polygons = walk.getPolygons();
    const auto place = std::find(polygons.begin(), polygons.end(), start) - polygons.begin();
    // When the far side of the start's exit can be reached another way, cutting there divides
    // nothing.
    if (!walk.collect(static_cast<int>(place), start->m_pExitDestination, reached) ||
        reached.size() == polygons.size())
        return false;
    for (std::size_t i = 0; i < polygons.size(); ++i)
        if (!walk.hasVisited(i)) rest.push_back(polygons[i]);
    return true;
}

// With no destination a walk runs until nothing more hangs on, and the shared marks put each
// polygon into exactly one piece.
std::vector<std::vector<KV_Polygon*>> KV_Mesh::findPieces() {
    Walk walk(*this);
    std::vector<std::vector<KV_Polygon*>> pieces;
    for (std::size_t i = 0; i < walk.getPolygons().size(); ++i)
        if (!walk.hasVisited(i)) walk.collect(static_cast<int>(i), nullptr, pieces.emplace_back());
    return pieces;
}

// Builds new meshes from copies and leaves the polygons of this one in place. A mesh that is not
// dynamic gives two, in the order of the lists; a dynamic one gives only the part that holds the
// start, and the second pointer is null.
std::pair<KV_Mesh*, KV_Mesh*> KV_Mesh::separate(KV_Polygon* start, std::vector<KV_Polygon*>& first,
                                                std::vector<KV_Polygon*>& second, double step) {
    struct Part {
        const std::vector<KV_Polygon*>& polygons;
        KV_Mesh* mesh = nullptr;
    };
    const bool startsInFirst = std::find(first.begin(), first.end(), start) != first.end();
    std::vector<Part> parts;
    if (startsInFirst || !m_bDynamic) parts.push_back({first});
    if (!startsInFirst || !m_bDynamic) parts.push_back({second});

    // Before anything changes: every member of a group must be in one of the lists.
    std::unordered_map<const KV_Polygon*, KV_Polygon*> copies; // null for those that get none
    for (const auto* list : {&first, &second})
        for (KV_Polygon* polygon : *list) copies[polygon] = nullptr;
    for (KV_LevelEntityPolygonGroup* group : m_polygonGroups)
        for (KV_Polygon* polygon : group->getSet())
            if (!copies.count(polygon)) R_throw<MeshException_ItemNotFound>("KV_Polygon");

    for (Part& part : parts) {
        part.mesh =
            static_cast<KV_Mesh*>(KV_EntityFactory::instance()->createEntity(KV_TYPE_MESH, getDocument()));
        part.mesh->buildFrom(this, part.polygons);
        // Pairs originals with copies by position, which holds because buildFrom adds the copies
        // in the order of the list.
        auto copy = part.mesh->m_polygons.begin();
        for (KV_Polygon* polygon : part.polygons) copies[polygon] = &*copy++;
    }

    // The two sides of an exit lead to each other again, whether the far side has been copied or not.
    for (const Part& part : parts)
        for (KV_Polygon* polygon : part.polygons) {
            // Runs after all parts are built, since the far side may have its copy in the other
            // part.
            KV_Polygon* far = polygon->m_pExitDestination;
            if (!far) continue;
            const auto farCopy = copies.find(far);
            // An entry can be present and still null: that polygon is in a list whose part is not
            // built, so the original far side is turned to the copy.
            if (farCopy != copies.end() && farCopy->second)
                copies[polygon]->m_pExitDestination = farCopy->second;
            else
                far->m_pExitDestination = copies[polygon];
        }

    for (const Part& part : parts) {
        for (KV_LevelEntityPolygonGroup* group : m_polygonGroups) {
            KV_LevelEntityPolygonGroup* newGroup = nullptr;
            for (KV_Polygon* polygon : part.polygons) {
                if (!group->isMember(polygon)) continue;
                // Made at the first member found, so a part without members gets no empty group.
                if (!newGroup) newGroup = part.mesh->addNewPolygroup(group, false);
                newGroup->addPolygon(copies[polygon]);
            }
        }
        part.mesh->relocateCenter(step);
        part.mesh->handleOwnHierarchy();
        part.mesh->m_meshProperties = m_meshProperties;
    }
    return {parts.front().mesh, parts.size() > 1 ? parts.back().mesh : nullptr};
}

bool KV_Mesh::exitHangs(const std::vector<Vector>& outline, std::vector<KV_Polygon*>& touched) {
    bool hangs = false;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vector &from = outline[i], &to = outline[(i + 1) % outline.size()];
        const Vector direction = (to - from).normalizeSafe();
        std::vector<Interval> free{{0, (to - from).length()}};
        for (KV_Polygon& polygon : m_polygons) {
            const M_Plane3d plane = polygon.getPlane();
            if (!plane.containsPoint(from, 0.0005) || !plane.containsPoint(to, 0.0005)) continue;
            for (const KV_Triangle& triangle : polygon.m_triangles) {
                Vector start, end;
                if (!triangle.intersectEdge(start, end, from, to, 0.0001)) continue;
                const Interval covered = between((start - from).dot(direction), (end - from).dot(direction));
                // A triangle met at a mere point covers nothing, and its polygon is not to count
                // as touched.
                if (covered.maximum - covered.minimum <= 0.0001) continue;
                s_subtractInterval(free, covered);
                if (std::find(touched.begin(), touched.end(), &polygon) == touched.end())
                    touched.push_back(&polygon);
            }
        }
        if (const double length = totalLength(free); length > 0.001) {
            Sys->verbose("hanging, free length = %.6lf\n", length);
            // The loop goes on, so that touched is complete for the whole outline.
            hangs = true;
        }
    }
    Sys->verbose("-----\n");
    for (const KV_Polygon* polygon : touched) Sys->verbose("%d\n", static_cast<int>(polygon->m_index));
    Sys->verbose("Exit splitup (hanging=%s), %d touched polys\n", hangs ? "YES" : "NO",
                 static_cast<int>(touched.size()));
    return hangs;
}

bool KV_Mesh::connected(std::set<KV_Polygon*>* loose) {
    const KV_Neighbourhood mesh(*this);
    bool whole = true;
    for (std::size_t i = 0; i < mesh.polygons.size(); ++i) {
        KV_Polygon* polygon = mesh.polygons[i];
        // A polygon without edges passes here, but counts as floating in findFloatingFaces,
        // because both tests hold for an empty range.
        if (std::all_of(polygon->m_edges.begin(), polygon->m_edges.end(),
                        [&](const KV_Edge& edge) { return mesh.hasPartner(edge, static_cast<int>(i)); }))
            continue;
        whole = false;
        if (loose) loose->insert(polygon);
    }
    return whole;
}

// Candidates that are not polygons of this mesh are passed over, as the loop goes through the mesh
// and not the set.
std::set<KV_Polygon*> KV_Mesh::findFloatingFaces(const std::set<KV_Polygon*>& candidates) {
    std::set<KV_Polygon*> floating;
    if (candidates.empty()) return floating;
    const KV_Neighbourhood mesh(*this);
    for (std::size_t i = 0; i < mesh.polygons.size(); ++i) {
        KV_Polygon* polygon = mesh.polygons[i];
        if (candidates.count(polygon) &&
            std::none_of(polygon->m_edges.begin(), polygon->m_edges.end(),
                         [&](const KV_Edge& edge) { return mesh.hasPartner(edge, static_cast<int>(i)); }))
            floating.insert(polygon);
    }
    return floating;
}

// The candidates still hold the addresses of the erased polygons afterwards and must not be
// followed. The mesh may be left without any polygon.
int KV_Mesh::deleteFloatingFaces(const std::set<KV_Polygon*>& candidates) {
    const std::set<KV_Polygon*> floating = findFloatingFaces(candidates);
    for (KV_Polygon* polygon : floating) erase(m_polygons.at(*polygon));
    removeUnusedVertices();
    return static_cast<int>(floating.size());
}
