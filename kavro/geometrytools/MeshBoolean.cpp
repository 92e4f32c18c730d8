#include "kavro/geometrytools/MeshBoolean.h"

#include "bedrock/System.h"
#include "kavro/geometrytools/PlanarCut.h"
#include "kavro/geometrytools/Solid.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"
#include "scenedoc/geometry/VertexIndex.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numeric>
#include <unordered_set>

namespace {

using Vector = M_Vector3d;
using Point = M_Vector2d;

constexpr double Near = 0.000001; // corners that are nearer than this are one

// Where a part of one surface lies: beside the other solid, in it, or on its boundary, with the two solids on
// the same side or on opposite ones.
enum class Place { Outside, Inside, OnSame, OnOpposite };

// Where the surfaces touch, the first operand's part always goes and the second's decides.
bool keepFragment(Place place, bool ofFirst, KV_BooleanKind kind) {
    switch (kind) {
    case KV_BooleanKind::Union:
        return place == Place::Outside || (!ofFirst && place == Place::OnSame);
    case KV_BooleanKind::Difference:
    case KV_BooleanKind::Cut:
        return ofFirst ? place == Place::Inside : place == Place::Outside || place == Place::OnOpposite;
    case KV_BooleanKind::Intersection:
        return place == Place::Inside || (!ofFirst && place == Place::OnSame);
    }
    return true;
}

// What becomes of one polygon: its convex parts, each with its place. One that the other surface does not
// come near to has no parts.
struct Division {
    std::vector<KV_PlanarRing> parts; // in the polygon's frame
    std::vector<Place> places;
    Place whole = Place::Outside;
};

// For each polygon of a mesh the number of the plane that it shares with polygons of the other mesh, or -1.
using SharedPlanes = std::vector<int>;

struct Side {
    Side(const KV_BooleanOperand& operand, SharedPlanes sharedPlanes)
        : mesh(operand.copy), original(operand.original), planes(std::move(sharedPlanes)),
          solid(mesh,
                [this](const KV_Polygon& polygon) { return polygon.getExitDestinationMesh() == &original; }) {
        for (KV_Polygon& polygon : mesh.m_polygons) polygons.push_back(&polygon);
    }

    KV_Mesh& mesh;
    const KV_Mesh& original;
    SharedPlanes planes;
    KV_Solid solid;
    std::vector<KV_Polygon*> polygons;
    std::vector<Division> divisions;
};

// The planes of a mesh, to find the one in which a face lies but for rounding.
class Planes {
public:
    Planes(const KV_Box& around, std::size_t expected)
        : m_from(around.low - (around.high - around.low) * 0.37),
          m_reach(reachIn((around.high - m_from).length())), m_feet(4 * m_reach, expected) {}

    // -1 when there is none.
    int find(const KV_Polygon& polygon) {
        int found = -1;
        m_feet.visitNear(footOn(polygon.getPlane()), m_reach, [&](int number, const Vector&) {
            if ((found < 0 || number < found) && liesIn(polygon, m_planes[number])) found = number;
            return false;
        });
        return found;
    }
    int findOrAdd(const KV_Polygon& polygon) {
        if (const int known = find(polygon); known >= 0) return known;
        M_Plane3d plane = polygon.getPlane();
        Vector unused = plane.origin;
        s_snapPlane(plane.normal, unused);
        if (!liesIn(polygon, plane)) plane = polygon.getPlane();
        m_feet.add(footOn(plane), static_cast<int>(m_planes.size()));
        m_planes.push_back(plane);
        return static_cast<int>(m_planes.size()) - 1;
    }
    const M_Plane3d& operator[](int number) const { return m_planes[number]; }

private:
    static constexpr double Tolerance = 0.0001;
    static constexpr double Turned = 0.001; // as a sine; a narrow strip may be turned on purpose

    // How far apart planes that are one may pass a point, seen from a distance.
    static double reachIn(double distance) {
        const double reach = Tolerance + 2 * Turned * distance;
        return std::isfinite(reach) ? reach : Tolerance;
    }
    // Planes that lie close together pass m_from at nearly the same place.
    Vector footOn(const M_Plane3d& plane) const {
        return m_from + plane.normal * plane.normal.dot(plane.origin - m_from);
    }
    static bool liesIn(const KV_Polygon& polygon, const M_Plane3d& plane) {
        return (plane.normal ^ polygon.m_normal).length() <= Turned &&
               std::all_of(polygon.m_edges.begin(), polygon.m_edges.end(),
                           [&](const KV_Edge& edge) { return plane.distance(edge.getLocal(0)) < Tolerance; });
    }

    Vector m_from; // beside the meshes, so that few planes run through it
    double m_reach;
    KV_PointGrid m_feet;
    std::vector<M_Plane3d> m_planes;
};

// What brings planes onto the grid leaves them up to a hundredth of a millimetre beside their corners. Here
// they run through them.
void layThroughCorners(KV_Mesh& mesh) {
    for (KV_Polygon& polygon : mesh.m_polygons) {
        if (polygon.m_edges.empty()) continue;
        double beside = 0;
        for (const KV_Edge& edge : polygon.m_edges)
            beside += polygon.m_normal.dot(edge.getLocal(0) - polygon.m_pointOnPlane);
        polygon.m_pointOnPlane += polygon.m_normal * (beside / static_cast<double>(polygon.m_edges.size()));
    }
}

// Faces of the two meshes that lie in one plane but for rounding come to lie exactly in it: then they touch,
// or they do not. Nothing else moves, for where walls stand at a fraction of a degree to each other, a
// thousandth of a millimetre across them is a millimetre along them.
void unifyPlanes(KV_Mesh& first, KV_Mesh& second, SharedPlanes& ofFirst, SharedPlanes& ofSecond) {
    KV_Box around;
    for (const KV_Mesh* mesh : {&first, &second})
        for (const KV_Vertex& vertex : mesh->m_vertices) around.include(vertex.m_local);
    Planes planes(around, second.m_polygons.size());
    for (const KV_Polygon& polygon : second.m_polygons) ofSecond.push_back(planes.findOrAdd(polygon));
    std::unordered_set<int> shared;
    for (const KV_Polygon& polygon : first.m_polygons) {
        ofFirst.push_back(planes.find(polygon));
        if (ofFirst.back() >= 0) shared.insert(ofFirst.back());
    }
    for (const auto& [mesh, numbers] : {std::pair(&first, &ofFirst), std::pair(&second, &ofSecond)}) {
        auto number = numbers->begin();
        for (KV_Polygon& polygon : mesh->m_polygons) {
            int& own = *number++;
            if (!shared.count(own)) {
                own = -1;
                continue;
            }
            const M_Plane3d& plane = planes[own];
            Vector point = polygon.m_pointOnPlane;
            plane.projectPoint(point);
            polygon.adjustPlane(plane.normal.dot(polygon.m_normal) < 0 ? -plane.normal : plane.normal, point);
            for (const KV_Edge& edge : polygon.m_edges)
                plane.projectPoint(mesh->m_vertices[edge.index(0)].m_local);
        }
    }
}

Point across(const Point& direction) { return Point(-direction.y, direction.x).normalizeSafe(); }

// Where a face meets a plane that it does not lie in: a stretch, or a single point.
bool meetPlane(const KV_Solid::Face& face, const M_Plane3d& plane, Vector& from, Vector& to) {
    constexpr double Flat = 1e-9;
    const Vector along = plane.normal ^ face.normal;
    bool met = false;
    double low = 0, high = 0;
    const auto add = [&](const Vector& point) {
        const double at = along.dot(point);
        if (!met || at < low) {
            low = at;
            from = point;
        }
        if (!met || at > high) {
            high = at;
            to = point;
        }
        met = true;
    };
    const auto heightOf = [&](const Vector& corner) {
        const double height = plane.normal.dot(corner - plane.origin);
        return std::abs(height) < Flat ? 0 : height;
    };
    double before = heightOf(face.corners.back());
    for (std::size_t i = 0; i < face.corners.size(); ++i) {
        const Vector &last = face.corners[i ? i - 1 : face.corners.size() - 1], &corner = face.corners[i];
        const double height = heightOf(corner);
        if (height == 0) add(corner);
        if ((before < 0 && height > 0) || (before > 0 && height < 0))
            add(last + (corner - last) * (before / (before - height)));
        before = height;
    }
    return met;
}

// What of the other surface comes near to one polygon, in the polygon's frame.
struct Contact {
    Contact(const Side& side, std::size_t number, const Side& other)
        : space(side.polygons[number]->getFrame()) {
        const KV_Polygon& polygon = *side.polygons[number];
        KV_Box box;
        for (const KV_Edge& edge : polygon.m_edges) box.include(edge.getLocal(0));
        const M_Plane3d plane = polygon.getPlane();
        std::vector<int> coplanar;
        other.solid.visitFaces(box, [&](const KV_Solid::Face& face) {
            Vector from, to;
            if (side.planes[number] >= 0 && other.planes[face.place] == side.planes[number]) {
                KV_PlanarRing ring;
                for (const Vector& corner : face.corners) ring.push_back(space.project(corner));
                touching.push_back(
                    {KV_counterClockwise(std::move(ring)), face.polygon->m_normal.dot(polygon.m_normal) > 0});
                coplanar.push_back(face.place);
            } else if (meetPlane(face, plane, from, to)) {
                const Vector line = plane.normal ^ face.normal;
                Point direction(line.dot(space.basis[0]), line.dot(space.basis[1]));
                const Point a = space.project(from), b = space.project(to);
                if (constexpr double Long = 0.01; (b - a).length() > Long) direction = b - a;
                cuts.push_back({a, b, across(direction)});
            }
        });
        std::sort(coplanar.begin(), coplanar.end());
        coplanar.erase(std::unique(coplanar.begin(), coplanar.end()), coplanar.end());
        for (const int place : coplanar)
            for (const KV_Edge& edge : other.polygons[place]->m_edges) {
                const Point a = space.project(edge.getLocal(0)), b = space.project(edge.getLocal(1));
                cuts.push_back({a, b, across(b - a)});
            }
    }

    struct Touching {
        KV_PlanarRing ring;
        bool same;
    };
    M_PlanarSpace3d space;
    std::vector<KV_PlanarCut> cuts;
    std::vector<Touching> touching; // faces in the same plane
};

// A point on the side counts: it may lie on the one between two faces of the same polygon.
bool containsPoint(const KV_PlanarRing& ring, const Point& point) {
    constexpr double Rounding = 1e-9;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Point &a = ring[i], &b = ring[(i + 1) % ring.size()];
        if (across(b - a).dot(point - a) < -Rounding) return false;
    }
    return true;
}

Place placeOf(const Point& point, const Contact& contact, const KV_Solid& solid) {
    for (const auto& [ring, same] : contact.touching)
        if (containsPoint(ring, point)) return same ? Place::OnSame : Place::OnOpposite;
    return solid.contains(contact.space.unproject(point)) ? Place::Inside : Place::Outside;
}

std::vector<KV_PlanarRing> convexPartsOf(const KV_Polygon& polygon, const M_PlanarSpace3d& space) {
    std::vector<KV_PlanarRing> parts;
    for (const KV_Triangle& triangle : polygon.m_triangles) {
        KV_PlanarRing ring;
        for (int i = 0; i < triangle.size(); ++i) ring.push_back(space.project(triangle.getVertexLocal(i)));
        parts.push_back(KV_counterClockwise(std::move(ring)));
    }
    return parts;
}

// Cuts a polygon where the other surface meets it. False, and nothing has happened, when it stays clear of
// the polygon.
bool divide(const Side& side, std::size_t number, const Side& other, Division& division) {
    const Contact contact(side, number, other);
    if (contact.cuts.empty()) return false;
    const std::vector<KV_PlanarRing> whole = convexPartsOf(*side.polygons[number], contact.space);
    if (contact.touching.empty() && std::none_of(whole.begin(), whole.end(), [&](const KV_PlanarRing& ring) {
            return std::any_of(contact.cuts.begin(), contact.cuts.end(),
                               [&](const KV_PlanarCut& cut) { return KV_touches(ring, cut); });
        }))
        return false;
    for (const KV_PlanarRing& ring : whole) KV_divide(ring, contact.cuts, division.parts);
    for (const KV_PlanarRing& part : division.parts)
        division.places.push_back(placeOf(KV_middleOf(part), contact, other.solid));
    return true;
}

// Polygons that hang together, and of which the other surface stays clear, lie all inside or all outside.
class ClearRegions {
public:
    explicit ClearRegions(const KV_Mesh& mesh) : m_first(mesh.m_vertices.size()) {
        std::iota(m_first.begin(), m_first.end(), 0);
    }
    void add(const KV_Polygon& polygon) {
        for (const KV_Edge& edge : polygon.m_edges) {
            const int a = find(edge.index(0)), b = find(edge.index(1));
            m_first[std::max(a, b)] = std::min(a, b);
        }
    }
    int of(const KV_Polygon& polygon) { return find(polygon.m_edges.front().index(0)); }

private:
    int find(int vertex) {
        while (m_first[vertex] != vertex) vertex = m_first[vertex] = m_first[m_first[vertex]];
        return vertex;
    }
    std::vector<int> m_first;
};

void splitAgainst(Side& side, const Side& other) {
    side.divisions.resize(side.polygons.size());
    ClearRegions regions(side.mesh);
    std::vector<std::size_t> clear;
    for (std::size_t i = 0; i < side.polygons.size(); ++i)
        // Repairing a mesh that is hardly there leaves polygons without an outline.
        if (!side.polygons[i]->m_triangles.empty() && !side.polygons[i]->m_edges.empty() &&
            !divide(side, i, other, side.divisions[i])) {
            clear.push_back(i);
            regions.add(*side.polygons[i]);
        }
    std::vector<signed char> inside(side.mesh.m_vertices.size(), -1);
    for (const std::size_t i : clear) {
        const KV_Polygon& polygon = *side.polygons[i];
        signed char& known = inside[regions.of(polygon)];
        if (known < 0) {
            const KV_Triangle& triangle = polygon.m_triangles.front();
            Vector middle;
            for (int corner = 0; corner < triangle.size(); ++corner)
                middle += triangle.getVertexLocal(corner);
            known = other.solid.contains(middle / triangle.size());
        }
        side.divisions[i].whole = known ? Place::Inside : Place::Outside;
    }
}

// Whoever looks into an open mesh is inside of it, however far away. A plane that cuts it ends within the
// outline of what it meets there; for a closed mesh that changes nothing.
void endWithMesh(Side& plane, const Side& mesh) {
    for (std::size_t i = 0; i < plane.polygons.size(); ++i) {
        const Contact contact(plane, i, mesh);
        std::vector<Point> met;
        for (const KV_PlanarCut& cut : contact.cuts) met.insert(met.end(), {cut.from, cut.to});
        const KV_PlanarRing outline = KV_ringAround(std::move(met));
        const bool isFlat = outline.size() < 3 || KV_isSliver(outline, Near);
        std::vector<KV_PlanarCut> sides;
        for (std::size_t from = 0; from < outline.size(); ++from) {
            const Point &a = outline[from], &b = outline[(from + 1) % outline.size()];
            sides.push_back({a, b, across(b - a)});
        }
        const Division whole = std::exchange(plane.divisions[i], {});
        Division& ended = plane.divisions[i];
        for (std::size_t part = 0; part < whole.parts.size(); ++part) {
            const std::size_t first = ended.parts.size();
            KV_divide(whole.parts[part], sides, ended.parts);
            const bool isDivided = ended.parts.size() > first + 1;
            for (std::size_t piece = first; piece < ended.parts.size(); ++piece) {
                const Point middle = KV_middleOf(ended.parts[piece]);
                ended.places.push_back(isFlat || !containsPoint(outline, middle) ? Place::Outside
                                       : isDivided ? placeOf(middle, contact, mesh.solid)
                                                   : whole.places[part]);
            }
        }
    }
}

// Sorts the parts of a polygon into those that stay and the others. What is too thin to count decides
// nothing.
struct Verdict {
    Verdict(const Side& side, std::size_t number, bool ofFirst, KV_BooleanKind kind) {
        const Division& division = side.divisions[number];
        const double thin = side.polygons[number]->isExitPolygon() ? KV_Polygon::s_dEdgeThickness : Near;
        if (division.parts.empty()) {
            (keepFragment(division.whole, ofFirst, kind) ? keeps : loses) = true;
            return;
        }
        for (std::size_t i = 0; i < division.parts.size(); ++i) {
            const bool keep = keepFragment(division.places[i], ofFirst, kind);
            if (keep) kept.push_back(&division.parts[i]);
            if (!KV_isSliver(division.parts[i], thin)) (keep ? keeps : loses) = true;
        }
    }
    bool keeps = false, loses = false;
    std::vector<const KV_PlanarRing*> kept;
};

// Out of the copy, which needs it no longer.
KV_Polygon* moveWhole(KV_Polygon& polygon, KV_Mesh& from, KV_Mesh& result, int vertexOffset) {
    result.m_polygons.take(result.m_polygons.end(), from.m_polygons, from.m_polygons.at(polygon));
    polygon.setParent(&result);
    for (KV_Edge& edge : polygon.m_edges)
        edge.set(edge.index(0) + vertexOffset, edge.index(1) + vertexOffset);
    return &polygon;
}

// The outline around the parts that stay.
std::vector<KV_Polygon*> buildFrom(KV_Polygon& polygon, const std::vector<const KV_PlanarRing*>& parts,
                                   KV_Mesh& result) {
    gpc_polygon pieces = {0, nullptr, nullptr};
    std::vector<gpc_vertex> corners;
    for (const KV_PlanarRing* part : parts) {
        corners.clear();
        for (const Point& corner : *part) corners.push_back({corner.x, corner.y});
        const gpc_vertex_list contour = {static_cast<int>(corners.size()), corners.data()};
        gpc_add_contour(&pieces, &contour, 0);
    }
    polygon.m_ngons.clear();
    KV_2DPolygon outline(&polygon, Near);
    outline.createFrom(&pieces); // sides between two parts cancel out
    gpc_free_polygon(&pieces);
    return outline.outputPolygons(&result, false, true);
}

void appendOperandPolygons(const Side& side, bool ofFirst, KV_BooleanKind kind, int vertexOffset,
                           KV_Mesh& result, std::vector<std::vector<KV_Polygon*>>& made) {
    made.resize(side.polygons.size());
    for (std::size_t i = 0; i < side.polygons.size(); ++i) {
        KV_Polygon& polygon = *side.polygons[i];
        const Verdict verdict(side, i, ofFirst, kind);
        if (!verdict.keeps) continue;
        if (!verdict.loses) {
            made[i] = {moveWhole(polygon, side.mesh, result, vertexOffset)};
        } else {
            made[i] = buildFrom(polygon, verdict.kept, result);
            for (KV_Polygon* part : made[i]) {
                part->m_lightmapMapping = polygon.m_lightmapMapping;
                part->referenceLightmap(true);
            }
        }
        for (KV_Polygon* part : made[i])
            if (ofFirst && (kind == KV_BooleanKind::Difference || kind == KV_BooleanKind::Cut))
                part->flip(false); // the wall of a cavity
    }
}

using Ring = std::vector<int>; // the corners of an outline or a hole, by their vertices

std::vector<Ring> ringsOf(const KV_Polygon& polygon) {
    std::vector<Ring> rings;
    const KV_Edge* last = nullptr;
    for (const KV_Edge& edge : polygon.m_edges) {
        if (!last || last->index(1) != edge.index(0)) rings.emplace_back().reserve(polygon.m_edges.size());
        rings.back().push_back(edge.index(0));
        last = &edge;
    }
    return rings;
}

// Sides without length, and those that run back where they came from, go.
void clean(KV_Polygon& polygon) {
    const std::vector<KV_Edge>& edges = polygon.m_edges;
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const KV_Edge &edge = edges[i], &next = edges[i + 1 < edges.size() ? i + 1 : 0];
        if (edge.index(0) == edge.index(1) || edge.index(0) == next.index(1)) return polygon.killNullEdges();
    }
}

void setRings(KV_Polygon& polygon, const std::vector<Ring>& rings) {
    polygon.m_edges.clear();
    for (const Ring& ring : rings)
        for (std::size_t i = 0; i < ring.size(); ++i)
            polygon.addEdge(ring[i], ring[i + 1 < ring.size() ? i + 1 : 0], false);
    polygon.m_numVertices = static_cast<int>(polygon.m_edges.size());
}

// Corners at one place become one vertex.
void shareVertices(KV_Mesh& mesh) {
    KV_PointGrid grid(mesh.getCellSize(Near), mesh.m_vertices.size());
    std::vector<int> shared(mesh.m_vertices.size(), -1); // in the new list
    std::deque<KV_Vertex> vertices;
    const auto share = [&](int old) {
        if (shared[old] >= 0) return shared[old];
        Vector position = mesh.m_vertices[old].m_local;
        int found = -1;
        grid.visitNear(position, Near, [&](int near, const Vector&) {
            found = found < 0 ? near : std::min(found, near);
            return false;
        });
        if (found < 0) {
            s_snapVector(position, KV_Mesh::SnapStep, 1e-9); // rounding, no more
            found = static_cast<int>(vertices.size());
            vertices.emplace_back(position).m_index = found;
            grid.add(position, found);
        }
        return shared[old] = found;
    };
    for (KV_Polygon& polygon : mesh.m_polygons) {
        for (KV_Edge& edge : polygon.m_edges) edge.set(share(edge.index(0)), share(edge.index(1)));
        polygon.m_triangles.clear();
    }
    mesh.m_vertices.swap(vertices);
    for (KV_Polygon& polygon : mesh.m_polygons) clean(polygon);
}

// Leaves out corners that a side passes straight.
void straighten(const KV_Mesh& mesh, Ring& ring, Ring& kept) {
    const auto at = [&](int vertex) -> const Vector& { return mesh.m_vertices[vertex].m_local; };
    kept.clear();
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const int last = kept.empty() ? ring.back() : kept.back();
        const int next = i + 1 < ring.size() ? ring[i + 1] : kept.empty() ? ring[0] : kept[0];
        const Vector &a = at(last), &b = at(next), &corner = at(ring[i]);
        const bool passed = (corner - a).dot(b - corner) > 0 && pointLineDistance(corner, a, b) < Near / 10;
        if (!passed) kept.push_back(ring[i]);
    }
    if (kept.size() >= 3) ring.swap(kept);
}

// Whether it can be cut into triangles, if need be without corners that lie close together.
bool mendShape(KV_Polygon& polygon) {
    constexpr double Short = 0.0001, Close = 0.00002, Tolerance = 0.00001;
    const auto isFine = [&] {
        return polygon.m_edges.size() >= 3 && !KV_2DPolygon(&polygon, Tolerance).triangulate().empty();
    };
    if (polygon.m_edges.size() < 3) return false;
    if (std::none_of(polygon.m_edges.begin(), polygon.m_edges.end(),
                     [&](const KV_Edge& edge) { return edge.dir().length() < Short; }) &&
        !polygon.linear())
        return true;
    if (isFine()) return true;
    std::vector<Ring> rings = ringsOf(polygon);
    for (Ring& ring : rings) {
        const Ring whole = std::exchange(ring, {});
        const auto isClose = [&](int a, int b) {
            return (polygon.getParent()->m_vertices[a].m_local - polygon.getParent()->m_vertices[b].m_local)
                       .length() < Close;
        };
        for (const int vertex : whole)
            if (ring.empty() || (!isClose(vertex, ring.back()) && !isClose(vertex, ring.front())))
                ring.push_back(vertex);
    }
    std::erase_if(rings, [](const Ring& ring) { return ring.size() < 3; });
    setRings(polygon, rings);
    return isFine();
}

// Lets polygons share the vertices where they meet, also where a corner of one lies on a side of another.
// Welding would bring corners onto the grid too, and where walls stand at a fraction of a degree to each
// other that would tear them open. Gives the polygons that were too thin to stay.
std::unordered_set<const KV_Polygon*> joinCorners(KV_Mesh& mesh) {
    constexpr double Beside =
        5 * Near; // where an outline lost nearly straight corners, its neighbour did not
    shareVertices(mesh);
    std::vector<std::vector<Ring>> rings;
    rings.reserve(mesh.m_polygons.size());
    std::vector<bool> isCorner(mesh.m_vertices.size());
    Ring whole; // lends its memory
    for (KV_Polygon& polygon : mesh.m_polygons)
        for (Ring& ring : rings.emplace_back(ringsOf(polygon))) {
            straighten(mesh, ring, whole);
            for (const int vertex : ring) isCorner[vertex] = true;
        }
    KV_PointGrid grid(mesh.getCellSize(Near), mesh.m_vertices.size());
    for (const KV_Vertex& vertex : mesh.m_vertices)
        if (isCorner[vertex.m_index]) grid.add(vertex.m_local, vertex.m_index);

    std::unordered_set<const KV_Polygon*> thin;
    auto ofPolygon = rings.begin();
    std::vector<std::pair<double, int>> passed;
    for (KV_Polygon& polygon : mesh.m_polygons) {
        for (Ring& ring : *ofPolygon) {
            whole.clear();
            for (std::size_t i = 0; i < ring.size(); ++i) {
                const int from = ring[i], to = ring[i + 1 < ring.size() ? i + 1 : 0];
                const Vector start = mesh.m_vertices[from].m_local, end = mesh.m_vertices[to].m_local;
                passed.clear();
                grid.visitAlong(start, end, Beside, [&](int vertex, const Vector& position) {
                    if (vertex != from && vertex != to && (position - start).dot(end - position) > 0 &&
                        pointLineDistance(position, start, end) < Beside)
                        passed.emplace_back((position - start).dot(end - start), vertex);
                    return false;
                });
                std::sort(passed.begin(), passed.end());
                whole.push_back(from);
                for (const auto& [along, vertex] : passed) whole.push_back(vertex);
            }
            ring.swap(whole);
        }
        setRings(polygon, *ofPolygon++);
        clean(polygon);
        if (!mendShape(polygon)) thin.insert(&polygon);
    }
    for (auto polygon = mesh.m_polygons.begin(); polygon != mesh.m_polygons.end();)
        if (KV_Polygon* const each = &*polygon++; thin.count(each)) mesh.deletePolygon(each);
    mesh.handleOwnHierarchy();
    mesh.triangulizeAll(false);
    return thin;
}

const KV_Polygon* findLostExit(const Side& side, bool ofFirst, KV_BooleanKind kind) {
    for (std::size_t i = 0; i < side.polygons.size(); ++i)
        if (side.polygons[i]->isExitPolygon() && Verdict(side, i, ofFirst, kind).loses)
            return side.polygons[i];
    return nullptr;
}

} // namespace

KV_BooleanResult KV_combineMeshes(KV_BooleanOperand first, KV_BooleanOperand second, KV_BooleanKind kind,
                                  KV_Mesh& result) {
    KV_BooleanResult outcome;
    const auto fail = [&](const CString& error) {
        outcome.error = error;
        return std::move(outcome);
    };
    for (KV_Mesh* mesh : {&first.copy, &second.copy}) layThroughCorners(*mesh);
    SharedPlanes planes[2];
    unifyPlanes(first.copy, second.copy, planes[0], planes[1]);
    Side a(first, std::move(planes[0])), b(second, std::move(planes[1]));
    for (const Side* side : {&a, &b})
        if (side->solid.isEmpty())
            return fail(CString("Boolean: m") + (side == &a ? "1" : "2") +
                        "'s bounding BSP cannot be built! -- Invalid geometry. Fetching is recommended.");
    splitAgainst(a, b);
    splitAgainst(b, a);
    if (kind == KV_BooleanKind::Cut) endWithMesh(a, b);
    for (const Side* side : {&a, &b})
        if (const KV_Polygon* const exit = findLostExit(*side, side == &a, kind))
            return fail(
                R_STR("Boolean: Exits would be affected (exit poly %d)", static_cast<int>(exit->m_index)));

    const int offset = static_cast<int>(a.mesh.m_vertices.size());
    for (const Side* side : {&a, &b})
        for (const KV_Vertex& vertex : side->mesh.m_vertices) result.addVertex(vertex.m_local);
    {
        const KV_VertexIndex index(result);
        appendOperandPolygons(a, true, kind, 0, result, outcome.made[0]);
        appendOperandPolygons(b, false, kind, offset, result, outcome.made[1]);
    }
    const std::unordered_set<const KV_Polygon*> lost = joinCorners(result);
    if (result.m_polygons.size() == 0) return fail("Boolean: Nothing would be left!");
    for (auto& made : outcome.made)
        for (auto& polygons : made)
            std::erase_if(polygons, [&](const KV_Polygon* polygon) { return lost.count(polygon) != 0; });
    return outcome;
}
