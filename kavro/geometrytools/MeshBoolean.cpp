#include "kavro/geometrytools/MeshBoolean.h"

#include "kavro/geometrytools/CornerJoin.h"
#include "kavro/geometrytools/MeshRim.h"
#include "kavro/geometrytools/PlanarCut.h"
#include "kavro/geometrytools/Regions.h"
#include "kavro/geometrytools/Solid.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"
#include "scenedoc/geometry/VertexIndex.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <unordered_set>

namespace {

using Vector = M_Vector3d;
using Point = M_Vector2d;

constexpr double Near = KV_SameCorner;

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
    Side(KV_MeshShape meshShape, SharedPlanes sharedPlanes,
         const std::unordered_set<const KV_Polygon*>& boundNothing = {})
        : shape(std::move(meshShape)), planes(std::move(sharedPlanes)) {
        solid.emplace(shape, [&](const KV_Polygon& polygon) {
            return polygon.getExitDestinationMesh() == &shape.mesh || boundNothing.count(&polygon);
        });
    }

    KV_MeshShape shape;
    SharedPlanes planes;
    std::optional<KV_Solid> solid;
    std::vector<Division> divisions;
};

// The planes of a mesh, to find the one in which a face lies but for rounding.
class Planes {
public:
    Planes(const KV_Box& around, std::size_t expected)
        : m_from(around.low - (around.high - around.low) * 0.37),
          m_reach(reachIn((around.high - m_from).length())), m_feet(4 * m_reach, expected) {}

    // -1 when there is none.
    int find(const KV_MeshShape& shape, const KV_MeshShape::Wall& wall) {
        int found = -1;
        m_feet.visitNear(footOn(wall.plane), m_reach, [&](int number, const Vector&) {
            if ((found < 0 || number < found) && liesIn(shape, wall, m_planes[number])) found = number;
            return false;
        });
        return found;
    }
    int findOrAdd(const KV_MeshShape& shape, const KV_MeshShape::Wall& wall) {
        if (const int known = find(shape, wall); known >= 0) return known;
        M_Plane3d plane = wall.plane;
        Vector unused = plane.origin;
        s_snapPlane(plane.normal, unused);
        if (!liesIn(shape, wall, plane)) plane = wall.plane;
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
    static bool liesIn(const KV_MeshShape& shape, const KV_MeshShape::Wall& wall, const M_Plane3d& plane) {
        const auto sides = shape.sidesOf(wall);
        return (plane.normal ^ wall.plane.normal).length() <= Turned &&
               std::all_of(sides.begin(), sides.end(), [&](const KV_MeshShape::Side& side) {
                   return plane.distance(shape.corners[side[0]]) < Tolerance;
               });
    }

    Vector m_from; // beside the meshes, so that few planes run through it
    double m_reach;
    KV_PointGrid m_feet;
    std::vector<M_Plane3d> m_planes;
};

KV_Box boxAround(const KV_MeshShape& shape, const KV_MeshShape::Wall& wall) {
    KV_Box box;
    for (const KV_MeshShape::Side& side : shape.sidesOf(wall)) box.include(shape.corners[side[0]]);
    return box;
}

// Faces of the two meshes that lie in one plane but for rounding come to lie exactly in it: then they touch,
// or they do not. Nothing else moves, for where walls stand at a fraction of a degree to each other, a
// thousandth of a millimetre across them is a millimetre along them.
void unifyPlanes(KV_MeshShape& first, KV_MeshShape& second, SharedPlanes& ofFirst, SharedPlanes& ofSecond) {
    KV_Box around[2], both;
    for (const KV_MeshShape* shape : {&first, &second}) {
        KV_Box& box = around[shape == &second];
        for (const Vector& corner : shape->corners) box.include(corner);
        box.grow(0.001);
        both.include(box);
    }
    // Only where the meshes come near to each other can faces touch.
    Planes planes(both, second.walls.size());
    for (const KV_MeshShape::Wall& wall : second.walls)
        if (around[0].overlaps(boxAround(second, wall))) planes.findOrAdd(second, wall);
    std::unordered_set<int> shared;
    for (const KV_MeshShape::Wall& wall : first.walls)
        if (around[1].overlaps(boxAround(first, wall)))
            if (const int number = planes.find(first, wall); number >= 0) shared.insert(number);

    ofFirst.assign(first.walls.size(), -1);
    ofSecond.assign(second.walls.size(), -1);
    if (shared.empty()) return;
    for (const auto& [shape, numbers] : {std::pair(&first, &ofFirst), std::pair(&second, &ofSecond)}) {
        auto number = numbers->begin();
        for (const KV_MeshShape::Wall& wall : shape->walls) {
            const int plane = planes.find(*shape, wall);
            *number++ = shared.count(plane) ? plane : -1;
        }
        number = numbers->begin();
        for (KV_MeshShape::Wall& wall : shape->walls) {
            const int own = *number++;
            if (own < 0) continue;
            const M_Plane3d& plane = planes[own];
            plane.projectPoint(wall.plane.origin);
            wall.plane.setNormalRaw(plane.normal.dot(wall.plane.normal) < 0 ? -plane.normal : plane.normal);
            for (const KV_MeshShape::Side& side : shape->sidesOf(wall))
                plane.projectPoint(shape->corners[side[0]]);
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
    Contact(const Side& side, std::size_t number, const Side& other) {
        const KV_MeshShape::Wall& wall = side.shape.walls[number];
        const M_Plane3d& plane = wall.plane;
        std::vector<int> coplanar;
        bool isFirst = true;
        other.solid->visitFaces(boxAround(side.shape, wall), [&](const KV_Solid::Face& face) {
            if (std::exchange(isFirst, false)) space = KV_Polygon::s_frameOf(plane.normal, plane.origin);
            Vector from, to;
            if (side.planes[number] >= 0 && other.planes[face.place] == side.planes[number]) {
                KV_PlanarRing ring;
                for (const Vector& corner : face.corners) ring.push_back(space.project(corner));
                touching.push_back({KV_counterClockwise(std::move(ring)),
                                    other.shape.walls[face.place].plane.normal.dot(plane.normal) > 0});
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
            for (const auto& [from, to] : other.shape.sidesOf(other.shape.walls[place])) {
                const Point a = space.project(other.shape.corners[from]),
                            b = space.project(other.shape.corners[to]);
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

std::vector<KV_PlanarRing> convexPartsOf(const KV_MeshShape& shape, const KV_Polygon& polygon,
                                         const M_PlanarSpace3d& space) {
    std::vector<KV_PlanarRing> parts;
    for (const KV_Triangle& triangle : polygon.m_triangles) {
        KV_PlanarRing ring;
        for (const KV_Triangle::Corner& corner : triangle.m_corners)
            ring.push_back(space.project(shape.corners[corner.vertex]));
        parts.push_back(KV_counterClockwise(std::move(ring)));
    }
    return parts;
}

// Cuts a polygon where the other surface meets it. False, and nothing has happened, when it stays clear of
// the polygon.
bool divide(const Side& side, std::size_t number, const Side& other, Division& division) {
    if (!other.solid->getBounds().overlaps(boxAround(side.shape, side.shape.walls[number]))) return false;
    const Contact contact(side, number, other);
    if (contact.cuts.empty()) return false;
    const std::vector<KV_PlanarRing> whole =
        convexPartsOf(side.shape, *side.shape.walls[number].polygon, contact.space);
    if (contact.touching.empty() && std::none_of(whole.begin(), whole.end(), [&](const KV_PlanarRing& ring) {
            return std::any_of(contact.cuts.begin(), contact.cuts.end(),
                               [&](const KV_PlanarCut& cut) { return KV_reaches(ring, cut, -KV_SamePlace); });
        }))
        return false;
    for (const KV_PlanarRing& ring : whole) KV_divide(ring, contact.cuts, division.parts);
    for (const KV_PlanarRing& part : division.parts)
        division.places.push_back(placeOf(KV_middleOf(part), contact, *other.solid));
    return true;
}

// Repairing a mesh that is hardly there leaves polygons without an outline.
bool isBroken(const KV_MeshShape::Wall& wall) {
    return wall.sideCount == 0 || wall.polygon->m_triangles.empty();
}

// Corners that lay a hair's breadth apart can fall together in a plane that both meshes share.
bool hasFoldedSide(const KV_MeshShape& shape, const KV_MeshShape::Wall& wall) {
    const auto sides = shape.sidesOf(wall);
    return std::any_of(sides.begin(), sides.end(), [&](const KV_MeshShape::Side& side) {
        return (shape.corners[side[1]] - shape.corners[side[0]]).lengthSquared() < Near * Near;
    });
}

void splitAgainst(Side& side, const Side& other) {
    const std::vector<KV_MeshShape::Wall>& walls = side.shape.walls;
    side.divisions.resize(walls.size());
    // Polygons that hang together, and of which the other surface stays clear, lie all inside or all outside.
    KV_Regions regions(side.shape.corners.size());
    std::vector<std::size_t> clear;
    for (std::size_t i = 0; i < walls.size(); ++i)
        if (!isBroken(walls[i]) && !divide(side, i, other, side.divisions[i])) {
            clear.push_back(i);
            for (const auto& [from, to] : side.shape.sidesOf(walls[i])) regions.join(from, to);
        }
    std::vector<signed char> inside(side.shape.corners.size(), -1); // of regions; -1 is unknown
    for (const std::size_t i : clear) {
        signed char& known = inside[regions.find(side.shape.sidesOf(walls[i]).front()[0])];
        if (known < 0) {
            const KV_Triangle& triangle = walls[i].polygon->m_triangles.front();
            Vector middle;
            for (const KV_Triangle::Corner& corner : triangle.m_corners)
                middle += side.shape.corners[corner.vertex];
            known = other.solid->contains(middle / triangle.size());
        }
        side.divisions[i].whole = known ? Place::Inside : Place::Outside;
    }
}

// Whoever looks into an open mesh is inside of it, however far away: a plane that cuts it has to meet the
// lids, too, which are the last walls of the mesh for so long. The plane reaches beyond the mesh: where that
// does not divide it, all of it is outside, though its middle may lie on a corner.
void splitPlane(Side& plane, Side& mesh, std::size_t lids) {
    const std::vector<KV_MeshShape::Wall>& walls = plane.shape.walls;
    plane.divisions.resize(walls.size());
    for (std::size_t i = 0; i < walls.size(); ++i)
        if (Division division;
            divide(plane, i, mesh, division) && division.parts.size() > walls[i].polygon->m_triangles.size())
            plane.divisions[i] = std::move(division);
    mesh.shape.walls.erase(mesh.shape.walls.end() - static_cast<std::ptrdiff_t>(lids),
                           mesh.shape.walls.end());
}

// Sorts the parts of a polygon into those that stay and the others. What is too thin to count decides
// nothing.
struct Verdict {
    Verdict(const Side& side, std::size_t number, bool ofFirst, KV_BooleanKind kind) {
        const Division& division = side.divisions[number];
        const double thin =
            side.shape.walls[number].polygon->isExitPolygon() ? KV_Polygon::s_dEdgeThickness : Near;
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

// Puts what stays of the operands together. What the cut comes near to is made anew and joined; polygons far
// from it are copied as they are.
class Assembly {
public:
    Assembly(const Side& first, const Side& second, KV_BooleanKind kind, KV_Mesh& result)
        : m_operands{{first, true, kind}, {second, false, kind}}, m_kind(kind), m_result(result) {}

    std::vector<KV_BooleanResult::Part> build(const KV_MovePivot& movePivot) {
        std::vector<KV_BooleanResult::Part> rebuilt, all;
        {
            const KV_VertexIndex index(m_result);
            for (Operand& operand : m_operands)
                for (std::size_t i = 0; i < operand.walls.size(); ++i)
                    if (operand.isNear[i]) rebuild(operand, i, rebuilt);
        }
        const std::unordered_set<const KV_Polygon*> lost = joinRebuilt();
        std::erase_if(rebuilt, [&](const auto& part) { return lost.count(part.polygon) != 0; });
        if (movePivot) m_moved = movePivot(middleOfCorners());

        R_DLList<KV_Polygon>& polygons = m_result.m_polygons;
        auto next = rebuilt.begin();
        for (Operand& operand : m_operands)
            for (std::size_t i = 0; i < operand.walls.size(); ++i) {
                const KV_Polygon* const source = operand.walls[i].polygon;
                for (; next != rebuilt.end() && next->source == source; ++next) {
                    polygons.take(polygons.end(), polygons, polygons.at(*next->polygon)); // into the order
                    all.push_back(*next);
                }
                if (operand.isKeptFar[i]) all.push_back({source, turn(operand, copyWall(operand, i))});
            }
        return all;
    }

private:
    struct Operand {
        Operand(const Side& side, bool isFirst, KV_BooleanKind kind)
            : side(side), walls(side.shape.walls), isFirst(isFirst), isNear(walls.size()),
              isKeptFar(walls.size()), vertices(side.shape.corners.size(), -1) {
            std::vector<bool> isMet(side.shape.corners.size());
            for (std::size_t i = 0; i < walls.size(); ++i)
                if (!side.divisions[i].parts.empty() || isBroken(walls[i]) ||
                    hasFoldedSide(side.shape, walls[i]))
                    for (const auto& [from, to] : side.shape.sidesOf(walls[i])) isMet[from] = true;
            for (std::size_t i = 0; i < walls.size(); ++i) {
                for (const auto& [from, to] : side.shape.sidesOf(walls[i]))
                    if (isMet[from]) isNear[i] = true;
                isKeptFar[i] =
                    !isNear[i] && !isBroken(walls[i]) && keepFragment(side.divisions[i].whole, isFirst, kind);
            }
        }

        const Side& side;
        const std::vector<KV_MeshShape::Wall>& walls;
        bool isFirst;
        std::vector<bool> isNear; // what the other surface comes to, and the polygons around that
        std::vector<bool> isKeptFar;
        std::vector<int> vertices; // their numbers in the result, or -1
    };

    // Calls function(vertex) for each corner of the polygons that will be copied.
    template <class Function> static void visitFarCorners(const Operand& operand, Function&& function) {
        for (std::size_t i = 0; i < operand.walls.size(); ++i)
            if (operand.isKeptFar[i])
                for (const auto& [from, to] : operand.side.shape.sidesOf(operand.walls[i])) function(from);
    }

    KV_Polygon* copyWall(Operand& operand, std::size_t number) {
        const KV_MeshShape& shape = operand.side.shape;
        const KV_MeshShape::Wall& wall = operand.walls[number];
        const auto need = [&](int corner) {
            int& vertex = operand.vertices[corner];
            if (vertex >= 0) return;
            Vector position = shape.corners[corner] * m_moved;
            s_snapVector(position, KV_Mesh::SnapStep, 1e-9); // rounding, no more
            vertex = m_result.addVertex(position)->m_index;
        };
        for (const auto& [from, to] : shape.sidesOf(wall)) need(from);
        for (const KV_Triangle& triangle :
             wall.polygon->m_triangles) // a file may hold others than the outline
            for (const KV_Triangle::Corner& corner : triangle.m_corners) need(corner.vertex);
        KV_Polygon* const copy = m_result.addCopy(*wall.polygon, operand.vertices, shape.toSpace * m_moved);
        if (operand.side.planes[number] >= 0 || operand.isNear[number]) {
            const M_Plane3d plane = KV_MeshShape::s_move(wall.plane, m_moved);
            copy->adjustPlane(plane.normal, plane.origin);
        }
        return copy;
    }

    // What is left of the first becomes the wall of a cavity.
    KV_Polygon* turn(const Operand& operand, KV_Polygon* part) const {
        if (operand.isFirst && (m_kind == KV_BooleanKind::Difference || m_kind == KV_BooleanKind::Cut))
            part->flip(false);
        return part;
    }

    void rebuild(Operand& operand, std::size_t number, std::vector<KV_BooleanResult::Part>& parts) {
        const Verdict verdict(operand.side, number, operand.isFirst, m_kind);
        if (!verdict.keeps) return;
        const KV_Polygon* const source = operand.walls[number].polygon;
        KV_Polygon* const whole = copyWall(operand, number);
        if (!verdict.loses) return parts.push_back({source, turn(operand, whole)});
        for (KV_Polygon* part : buildFrom(*whole, verdict.kept, m_result)) {
            part->m_lightmapMapping = whole->m_lightmapMapping;
            part->referenceLightmap(true);
            parts.push_back({source, turn(operand, part)});
        }
        m_result.m_polygons.remove(*whole);
    }

    // Gives the polygons that were too thin to stay.
    std::unordered_set<const KV_Polygon*> joinRebuilt() {
        const std::vector<int> shared = KV_shareVertices(m_result);
        std::vector<bool> isCorner(m_result.m_vertices.size());
        for (Operand& operand : m_operands) {
            for (int& vertex : operand.vertices)
                if (vertex >= 0) vertex = shared[vertex];
            visitFarCorners(operand, [&](int corner) {
                if (const int vertex = operand.vertices[corner]; vertex >= 0) isCorner[vertex] = true;
            });
        }
        return KV_joinCorners(m_result, std::move(isCorner));
    }

    Vector middleOfCorners() const {
        Vector sum;
        int count = 0;
        const auto add = [&](const Vector& corner) {
            sum += corner;
            ++count;
        };
        for (const KV_Polygon& polygon : m_result.m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) add(edge.getLocal(0));
        for (const Operand& operand : m_operands)
            visitFarCorners(operand, [&](int corner) { add(operand.side.shape.corners[corner]); });
        return count ? sum / count : sum;
    }

    Operand m_operands[2];
    KV_BooleanKind m_kind;
    KV_Mesh& m_result;
    M_Matrix4x3d m_moved; // the space of the result, since the operands were read
};

const KV_Polygon* findLostExit(const Side& side, bool ofFirst, KV_BooleanKind kind) {
    for (std::size_t i = 0; i < side.shape.walls.size(); ++i)
        if (const KV_Polygon* const polygon = side.shape.walls[i].polygon;
            polygon->isExitPolygon() && Verdict(side, i, ofFirst, kind).loses)
            return polygon;
    return nullptr;
}

} // namespace

KV_BooleanResult KV_combineMeshes(const KV_BooleanOperand& first, const KV_BooleanOperand& second,
                                  KV_BooleanKind kind, KV_Mesh& result, const KV_MovePivot& movePivot) {
    KV_BooleanResult outcome;
    KV_MeshShape shapes[2] = {{first.mesh, first.toResult}, {second.mesh, second.toResult}};
    KV_Closing closing;
    if (kind == KV_BooleanKind::Cut) {
        closing = KV_closeMesh(second.mesh);
        for (const KV_Polygon& lid : closing.lids->m_polygons) shapes[1].addWall(lid);
    }
    SharedPlanes planes[2];
    unifyPlanes(shapes[0], shapes[1], planes[0], planes[1]);
    Side a(std::move(shapes[0]), std::move(planes[0])),
        b(std::move(shapes[1]), std::move(planes[1]), closing.boundNothing);
    for (const Side* side : {&a, &b})
        if (side->solid->isEmpty() && (side == &a || closing.boundNothing.empty())) {
            outcome.error = CString("Boolean: m") + (side == &a ? "1" : "2") +
                            "'s bounding BSP cannot be built! -- Invalid geometry. Fetching is recommended.";
            return outcome;
        }
    if (kind == KV_BooleanKind::Cut)
        splitPlane(a, b, static_cast<std::size_t>(closing.lids->m_polygons.size()));
    else
        splitAgainst(a, b);
    splitAgainst(b, a);
    for (const Side* side : {&a, &b})
        if ((outcome.lostExit = findLostExit(*side, side == &a, kind))) return outcome;
    for (Side* side : {&a, &b}) side->solid.reset(); // the polygons to come can use its memory
    outcome.parts = Assembly(a, b, kind, result).build(movePivot);
    if (result.m_polygons.size() == 0) outcome.error = "Boolean: Nothing would be left!";
    outcome.gapes = KV_gapes(result);
    return outcome;
}
