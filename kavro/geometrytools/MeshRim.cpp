/*
 * Finds the sides of a mesh along which no neighbour comes back, and uses them to tell whether it
 * gapes, which way it looks and which flat faces would close it. Polygons are numbered by their
 * order in the mesh, and sides and regions share these numbers. Neighbours are matched by vertex
 * number first, and what is left is matched again by position. To close a mesh, the open sides are
 * grouped by piece, then by opening, then by plane; each plane gets one face, and a piece keeps
 * its faces only if all of them fit.
 */
#include "kavro/geometrytools/MeshRim.h"

#include "kavro/geometrytools/PlanarCut.h"
#include "kavro/geometrytools/Regions.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <span>
#include <utility>

namespace {

using Vector = M_Vector3d;

// Serves as a distance between places and from lines and planes, as a relative error of areas, and
// squared or cubed as the least area or volume that counts.
constexpr double Gap = 0.001;

// A side of a polygon.
struct Side {
    // The direction matters: a neighbour runs along the same two vertices the other way.
    int from, to; // vertices
    int polygon;  // its place in the mesh
    int low() const { return std::min(from, to); }
    int high() const { return std::max(from, to); }
};
using Sides = std::vector<Side>;
using Polygons = std::vector<const KV_Polygon*>;

// Of two polygons along the same side.
bool lieOnEachOther(const KV_Polygon& a, const KV_Polygon& b) {
    // The limit is negative: normals pass only if they are within the angle SameDirection of
    // pointing exactly against each other.
    static const double against = -std::cos(KV_Mesh::SameDirection);
    return a.m_normal.dot(b.m_normal) < against;
}

// Calls with all sides that run between the same two vertices.
template <class Function> void forEachPlace(std::size_t vertices, const Sides& sides, Function&& function) {
    // A counting sort by lower vertex. The offset of two lets the entries serve as write positions
    // first and as bounds afterwards. With three vertices and lower vertices 0, 0, 2 the sums are
    // 0, 0, 2, 2, 3; after the filling they are 0, 2, 2, 3, 3, so vertex 0 owns places 0 and 1,
    // vertex 1 none, and vertex 2 place 2.
    std::vector<int> first(vertices + 2); // at each lower vertex, in the next
    for (const Side& side : sides) ++first[side.low() + 2];
    std::partial_sum(first.begin(), first.end(), first.begin());
    Sides sorted(sides.size());
    for (const Side& side : sides) sorted[first[side.low() + 1]++] = side;
    for (std::size_t vertex = 0; vertex < vertices; ++vertex) {
        const auto end = sorted.begin() + first[vertex + 1];
        auto at = sorted.begin() + first[vertex];
        // Brings sides with the same upper vertex together; the polygon number only settles the
        // order among them.
        std::sort(at, end, [](const Side& a, const Side& b) {
            return a.high() < b.high() || (a.high() == b.high() && a.polygon < b.polygon);
        });
        while (at != end) {
            const auto next =
                std::find_if(at, end, [&](const Side& side) { return side.high() != at->high(); });
            function(std::span<const Side>(at, next));
            at = next;
        }
    }
}

// Two polygons that have a side to themselves hang together, unless they lie on each other: such a pair would
// seem closed. Gives all other sides.
Sides joinPairs(std::size_t vertices, const Polygons& polygons, const Sides& sides, KV_Regions& pieces) {
    Sides rest;
    forEachPlace(vertices, sides, [&](std::span<const Side> here) {
        // A side alone, three or more, or two that run the same way are left for the caller to
        // judge.
        if (here.size() == 2 && here[0].from == here[1].to &&
            !lieOnEachOther(*polygons[here[0].polygon], *polygons[here[1].polygon]))
            pieces.join(here[0].polygon, here[1].polygon);
        else
            rest.insert(rest.end(), here.begin(), here.end());
    });
    return rest;
}

// Polygons may have vertices of their own at the same place, or along the same line. Gives sides that run
// from one such place to the next.
Sides divide(const KV_Mesh& mesh, const Sides& sides) {
    KV_PointGrid places(mesh.getCellSize(Gap), 2 * sides.size());
    std::vector<int> same(mesh.m_vertices.size(), -1); // the first vertex at its place
    for (const Side& side : sides)
        for (const int vertex : {side.from, side.to}) {
            int& first = same[vertex];
            if (first >= 0) continue;
            const Vector& position = mesh.m_vertices[vertex].m_local;
            // Only the first vertex of a place enters the grid, so closeness does not spread along
            // a chain: with vertices at 0, 0.0008 and 0.0016, the second joins the first, but the
            // third becomes a place of its own.
            places.visitNear(position, Gap, [&](int near, const Vector&) {
                first = first < 0 ? near : std::min(first, near);
                return false;
            });
            if (first >= 0) continue;
            first = vertex;
            places.add(position, vertex);
        }

    Sides divided;
    std::vector<std::pair<double, int>> passed;
    for (const Side& side : sides) {
        int from = same[side.from];
        const int to = same[side.to];
        const Vector &a = mesh.m_vertices[from].m_local, &b = mesh.m_vertices[to].m_local;
        passed.clear();
        places.visitAlong(a, b, Gap, [&](int vertex, const Vector& position) {
            // The product is positive only for what lies between the two ends, which leaves out
            // vertices on the same line beyond them.
            if (vertex != from && vertex != to && (position - a).dot(b - position) > 0 &&
                pointLineDistance(position, a, b) < Gap)
                passed.emplace_back((position - a).dot(b - a), vertex);
            return false;
        });
        std::sort(passed.begin(), passed.end());
        // Added after the sorting, so its zero does not count and the end stays last. A side from
        // 0 to 5 that passes 9 and then 7 becomes 0 to 9, 9 to 7 and 7 to 5. Sides whose ends
        // share one place vanish.
        passed.emplace_back(0, to);
        for (const auto& [along, vertex] : passed)
            if (const int start = std::exchange(from, vertex); start != vertex)
                divided.push_back({start, vertex, side.polygon});
    }
    return divided;
}

// The sides along which none comes back from the same piece of the mesh, or from any.
Sides findRim(const KV_Mesh& mesh, KV_Regions& pieces, bool fromSamePiece) {
    const std::size_t vertices = mesh.m_vertices.size();
    Sides sides;
    Polygons polygons;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        const int place = static_cast<int>(polygons.size());
        for (const KV_Edge& edge : polygon.m_edges) sides.push_back({edge.index(0), edge.index(1), place});
        polygons.push_back(&polygon);
    }
    // Matching by number settles the sides with shared vertices, so the search by position in
    // divide has only the rest to look at.
    sides = joinPairs(vertices, polygons, sides, pieces);
    if (sides.empty()) return sides;
    sides = joinPairs(vertices, polygons, divide(mesh, sides), pieces);
    Sides rim;
    // The pieces must be complete by now, as they are compared here. Sides at one place cancel in
    // opposite pairs: of two that run one way and one that comes back, one remains.
    forEachPlace(vertices, sides, [&](std::span<const Side> here) {
        const std::size_t before = rim.size();
        for (const Side& side : here) {
            const auto back = std::find_if(
                rim.begin() + static_cast<std::ptrdiff_t>(before), rim.end(), [&](const Side& other) {
                    return other.from == side.to &&
                           (!fromSamePiece || pieces.find(other.polygon) == pieces.find(side.polygon));
                });
            if (back == rim.end())
                rim.push_back(side);
            else
                rim.erase(back);
        }
    });
    return rim;
}

// Sides that hang together.
std::vector<Sides> separate(std::size_t vertices, const Sides& rim) {
    // Regions of vertices here, not of polygons. Openings that touch in a single vertex therefore
    // count as one.
    KV_Regions regions(vertices);
    for (const Side& side : rim) regions.join(side.from, side.to);
    std::vector<int> numbers(vertices, -1);
    std::vector<Sides> openings;
    for (const Side& side : rim) {
        int& number = numbers[regions.find(side.from)];
        if (number < 0) {
            number = static_cast<int>(openings.size());
            openings.emplace_back();
        }
        openings[number].push_back(side);
    }
    return openings;
}

struct Lid {
    M_Plane3d plane;
    Vector area; // twice its size, along its normal
    Sides rim;
};

// False when the opening is not flat.
bool addOpening(const KV_Mesh& mesh, const Sides& rim, std::vector<Lid>& lids) {
    const auto at = [&](int vertex) -> const Vector& { return mesh.m_vertices[vertex].m_local; };
    const Vector origin = at(rim.front().from);
    Vector area; // of a face whose sides run back along these
    // The order of the sides does not matter for this sum, nor does the choice of the origin as
    // long as the sides form closed rings.
    for (const Side& side : rim) area += (at(side.to) - origin) ^ (at(side.from) - origin);
    const M_Plane3d plane(Vector(area).normalizeSafe(), origin);
    const auto liesIn = [&](const M_Plane3d& other) {
        return std::all_of(rim.begin(), rim.end(),
                           [&](const Side& side) { return other.distance(at(side.from)) < Gap; });
    };
    // An opening with hardly any area has no normal to rely on, so it is refused like one that is
    // not flat.
    if (area.length() < Gap * Gap || !liesIn(plane)) return false;
    // Around a pillar a lid has a hole: the openings of one plane become one face.
    auto lid = std::find_if(lids.begin(), lids.end(), [&](const Lid& other) {
        return areParallel(other.plane.normal, plane.normal) && liesIn(other.plane);
    });
    if (lid == lids.end()) lid = lids.insert(lid, {plane, {}, {}});
    // Areas add up with their direction. An outline of 4 by 4 gives 32, a hole of 1 by 1 that runs
    // the other way takes 2 off, and the lid measures half of 30.
    lid->area += area;
    lid->rim.insert(lid->rim.end(), rim.begin(), rim.end());
    return true;
}

// Null when no face fits there.
KV_Polygon* addFace(const Lid& lid, KV_Mesh& lids) {
    constexpr double Tolerance = 0.00001;
    KV_Polygon* const face = lids.addPolygon();
    // If the hole came first, the plane has its normal, and the sum points the other way.
    face->m_normal = lid.area.dot(lid.plane.normal) < 0 ? -lid.plane.normal : lid.plane.normal;
    face->m_pointOnPlane = lid.plane.origin;
    // Turned round, so that the face runs against its neighbours. The numbers are those of the
    // mesh, whose vertices must already have been copied to the lids.
    for (const Side& side : lid.rim) face->addEdge(side.to, side.from, false);
    KV_2DPolygon flat(face, Tolerance);
    const std::vector<int>& corners = flat.triangulate();
    double area = 0;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
        const auto vertex = [&](std::size_t corner) { return flat.sourceVertex(corners[i + corner]); };
        area += face->m_triangles.emplace_back(face, vertex(0), vertex(1), vertex(2)).area();
    }
    // Outlines that cross or overlap do not yield the area that their sides promise. A
    // triangulation that gives nothing fails as well, since the comparison with zero is strict.
    if (std::abs(area - lid.area.length() / 2) < Gap * area) return face;
    lids.m_polygons.remove(*face);
    return nullptr;
}

// Whether some polygon runs through a lid.
bool isCrossed(const KV_Polygon& lid, const Polygons& polygons) {
    const M_PlanarSpace3d space = KV_Polygon::s_frameOf(lid.m_normal, lid.m_pointOnPlane);
    std::vector<KV_PlanarRing> parts;
    for (const KV_Triangle& triangle : lid.m_triangles) {
        KV_PlanarRing ring;
        for (int corner = 0; corner < 3; ++corner)
            ring.push_back(space.project(triangle.getVertexLocal(corner)));
        parts.push_back(KV_counterClockwise(std::move(ring)));
    }
    const M_Plane3d plane = lid.getPlane();
    for (const KV_Polygon* polygon : polygons)
        for (const KV_Triangle& triangle : polygon->m_triangles) {
            double low = 0, high = 0;
            std::vector<M_Vector2d> met;
            for (int corner = 0; corner < triangle.size(); ++corner) {
                const Vector &a = triangle.getVertexLocal(corner),
                             &b = triangle.getVertexLocal((corner + 1) % triangle.size());
                const double here = plane.signedDistance(a), there = plane.signedDistance(b);
                low = std::min(low, here);
                high = std::max(high, here);
                // Going round a triangle the sign changes twice or not at all. With distances 2
                // and -1 the plane is met at two thirds of the way.
                if ((here < 0) != (there < 0))
                    met.push_back(space.project(a + (b - a) * (here / (here - there))));
            }
            // A triangle that merely touches the plane or lies in it does not count. One that
            // reaches beyond both sides has met it twice, so both points exist when they are read.
            if (low < -Gap && high > Gap &&
                std::any_of(parts.begin(), parts.end(), [&](const KV_PlanarRing& part) {
                    return KV_reaches(part, {met[0], met[1], {}}, Gap);
                }))
                return true;
        }
    return false;
}

// What polygons that look inwards bound together.
double volumeOf(const Polygons& polygons) {
    const Vector& from = polygons.front()->m_pointOnPlane;
    double volume = 0;
    for (const KV_Polygon* polygon : polygons) {
        const Vector& at = polygon->m_pointOnPlane;
        Vector area;
        for (const KV_Edge& edge : polygon->m_edges)
            area += (edge.getLocal(0) - at) ^ (edge.getLocal(1) - at);
        // Each polygon counts as a pyramid with its tip at the starting point, six times its
        // volume being this product. In a unit cube that looks inwards, starting in the middle of
        // one face, the opposite face adds 1/3 and the four others 1/6 each, which makes 1. Needs
        // at least one polygon, and means something only for a closed surface.
        volume -= area.dot(at - from) / 6;
    }
    return volume;
}

// Adds flat faces that close a piece of a mesh. False when there are none.
bool close(const KV_Mesh& mesh, Polygons piece, const Sides& rim, const Polygons& polygons, KV_Mesh& faces) {
    std::vector<Lid> lids;
    for (const Sides& opening : separate(mesh.m_vertices.size(), rim))
        if (!addOpening(mesh, opening, lids)) return false;
    const std::size_t size = piece.size();
    const auto fits = [&](const Lid& lid) {
        const KV_Polygon* const face = addFace(lid, faces);
        if (!face) return false;
        // Joins the piece before it is judged, so that the volume includes it, later lids are
        // tested against it, and a failure finds it for removal.
        piece.push_back(face);
        // Flat ground lies against it, and hilly ground comes through.
        const auto isGround = [&](const Side& side) {
            return lieOnEachOther(*polygons[side.polygon], *face);
        };
        return std::none_of(lid.rim.begin(), lid.rim.end(), isGround) && !isCrossed(*face, piece);
    };
    // Below a hill it would close what nobody looks into.
    if (std::all_of(lids.begin(), lids.end(), fits) && (volumeOf(piece) > 0) != mesh.m_bFlipped) return true;
    // One lid that does not fit takes back those already added for this piece; lids of other
    // pieces stay.
    for (std::size_t i = size; i < piece.size(); ++i) faces.m_polygons.remove(*piece[i]);
    return false;
}

} // namespace

bool KV_gapes(const KV_Mesh& mesh) {
    // Only findRim needs the pieces here: a side is closed if any polygon comes back along it,
    // whatever piece that belongs to.
    KV_Regions pieces(static_cast<std::size_t>(mesh.m_polygons.size()));
    return !findRim(mesh, pieces, false).empty();
}

bool KV_looksOutwards(const KV_Mesh& mesh) {
    constexpr double Nothing = Gap * Gap * Gap;
    Polygons polygons;
    for (const KV_Polygon& polygon : mesh.m_polygons) polygons.push_back(&polygon);
    const double volume = polygons.empty() ? 0 : volumeOf(polygons);
    // The volume of an open mesh says nothing about its direction, so that one, like a flat or
    // empty one, keeps the flag it has.
    return std::abs(volume) < Nothing || KV_gapes(mesh) ? mesh.m_bFlipped : volume < 0;
}

KV_Closing KV_closeMesh(const KV_Mesh& mesh) {
    KV_Closing closing{std::make_unique<KV_LevelEntityMesh>(), {}};
    KV_Regions pieces(static_cast<std::size_t>(mesh.m_polygons.size()));
    const Sides rim = findRim(mesh, pieces, true);
    if (rim.empty()) return closing;

    struct Open {
        Polygons polygons;
        Sides rim;
    };
    std::map<int, Open> open; // by the piece
    for (const Side& side : rim) open[pieces.find(side.polygon)].rim.push_back(side);
    Polygons polygons;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        // The count so far is the number of this polygon, just as findRim assigned it. Pieces
        // without a rim are not in the map and are passed over.
        if (const auto piece = open.find(pieces.find(static_cast<int>(polygons.size()))); piece != open.end())
            piece->second.polygons.push_back(&polygon);
        polygons.push_back(&polygon);
    }
    closing.lids->m_vertices = mesh.m_vertices;
    // The polygons reported here still belong to the mesh, so the pointers last only as long as
    // they do.
    for (const auto& [number, piece] : open)
        if (!close(mesh, piece.polygons, piece.rim, polygons, *closing.lids))
            closing.boundNothing.insert(piece.polygons.begin(), piece.polygons.end());
    return closing;
}
