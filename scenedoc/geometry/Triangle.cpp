/*
 * Measures, joins, clips against and stores the convex pieces that a polygon is drawn with. A
 * piece holds vertex numbers and reads positions through its polygon from the mesh, so measuring
 * needs both in place. sharesEdge finds a common side and formsConvexRegion builds on it to judge
 * whether a join stays convex; unify joins without asking either, so the caller has to.
 */
#include "scenedoc/geometry/Triangle.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/RingUnion.h"

#include <algorithm>
#include <cmath>

namespace {

using Vector = M_Vector3d;
using Point = M_Vector2d;

// What a polygon record holds, by its feature bits.
constexpr unsigned WithoutNormal = 0x1000, WithCornerCount = 0x2000;

// Above 0 to the right of the line from a to b, which is where a triangle lies.
double signedLineDistance(const Point& point, const Point& a, const Point& b) {
    // The line's direction turned right is (b.y - a.y, a.x - b.x). From (0,0) to (0,2) that is
    // (1,0) once normalised, and the point (3,1) lies at 3.
    return Point(b.y - a.y, a.x - b.x).normalizeSafe().dot(point - a);
}

} // namespace

const Vector& KV_Triangle::getNormal() const { return m_pParent->m_normal; }

const Vector& KV_Triangle::getVertexLocal(int corner) const {
    return m_pParent->getParent()->m_vertices[m_corners[corner].vertex].m_local;
}

const Vector& KV_Triangle::getVertex(int corner) const {
    return m_pParent->getParent()->m_vertices[m_corners[corner].vertex].m_world;
}

int KV_Triangle::hasVertex(int vertex) const {
    const auto found = std::find_if(m_corners.begin(), m_corners.end(),
                                    [&](const Corner& corner) { return corner.vertex == vertex; });
    return found == m_corners.end() ? -1 : static_cast<int>(found - m_corners.begin());
}

double KV_Triangle::area() const {
    double twice = 0;
    // A fan from corner 0, which is right for convex pieces; fewer than three corners give 0. A 2
    // by 2 square adds 4 and 4, and half of that is 4.
    for (int i = 1; i + 1 < size(); ++i) {
        const Vector& first = getVertexLocal(0);
        twice += ((getVertexLocal(i) - first) ^ (getVertexLocal(i + 1) - first)).length();
    }
    return twice / 2;
}

void KV_Triangle::flip() { std::reverse(m_corners.begin(), m_corners.end()); }

bool KV_Triangle::sharesEdge(const KV_Triangle& other, int* i, int* j) const {
    for (int k = 0; k < size(); ++k) {
        const int next = (k + 1) % size();
        for (int m = 0; m < other.size(); ++m)
            if (m_corners[k].vertex == other.m_corners[(m + 1) % other.size()].vertex &&
                m_corners[next].vertex == other.m_corners[m].vertex) {
                // Both numbers are corners of this piece, not of the other: 5, 6, 7 against 6, 5,
                // 8 gives 0 and 1.
                if (i) *i = k;
                if (j) *j = next;
                return true;
            }
    }
    return false;
}

// Testing one way is enough for two convex pieces: their union can bend inward just at the ends of
// the shared side, and there the neighbouring sides of this piece are tested. A corner exactly on
// a side's line passes.
bool KV_Triangle::formsConvexRegion(const KV_Triangle& other) const {
    int shared;
    if (!sharesEdge(other, &shared)) return false;
    const auto space = m_pParent->getFrame();
    for (int k = 0; k < size(); ++k) {
        if (k == shared) continue;
        const Point a = space.project(getVertexLocal(k)), b = space.project(getVertexLocal((k + 1) % size()));
        for (int m = 0; m < other.size(); ++m)
            if (signedLineDistance(space.project(other.getVertexLocal(m)), a, b) < 0) return false;
    }
    return true;
}

void KV_Triangle::unify(const KV_Triangle& a, const KV_Triangle& b) {
    const auto allIn = [](const KV_Triangle& one, const KV_Triangle& other) {
        return std::all_of(one.m_corners.begin(), one.m_corners.end(),
                           [&](const Corner& corner) { return other.hasVertex(corner.vertex) >= 0; });
    };
    if (allIn(a, b) && allIn(b, a)) {
        const KV_Mesh* mesh = a.m_pParent->getParent();
        if (const KV_Document* document = mesh->getDocument())
            document->showMessage(2, R_STR("Two identical triangles found in %s",
                                           KV_HierarchyUtils::getFullyQualifiedName(mesh)));
    }

    // Built apart, so that a or b may be this very piece. 1, 2, 3 and 3, 2, 4 give 1, 2, 4, 3. The
    // texture coordinates are not carried over and must be worked out again.
    std::vector<Corner> corners;
    for (const RingCorner& at : uniteRings(
             a.size(), b.size(), [&](int corner) { return a.hasVertex(b.m_corners[corner].vertex); },
             [&](int corner) { return b.hasVertex(a.m_corners[corner].vertex); }))
        corners.push_back({(at.ring == 0 ? a : b).m_corners[at.corner].vertex, {}, {}, {}});
    m_pParent = a.m_pParent;
    m_corners = std::move(corners);
}

bool KV_Triangle::intersectEdge(Vector& start, Vector& end, const Vector& p, const Vector& q,
                                double tolerance) const {
    if (p == q) {
        start = p;
        end = q;
        // A single point is tested against the whole polygon, not this piece.
        return m_pParent->pointInPoly(p, true);
    }
    const auto space = m_pParent->getFrame();
    Point from = space.project(p), to = space.project(q);
    const Point direction = to - from;
    for (int i = 0; i < size(); ++i) {
        const Point a = space.project(getVertexLocal(i)), b = space.project(getVertexLocal((i + 1) % size()));
        const double before = signedLineDistance(from, a, b), after = signedLineDistance(to, a, b);
        if (before <= -tolerance && after <= -tolerance) return false;
        if (std::abs(before - after) < 0.0001) continue; // along the side
        // With distances of -1 and 3 the side is met at -1 / -4 = 0.25 of the way, and from moves
        // there because it was outside.
        const Point crossing = from + (to - from) * (before / (before - after));
        if (before < 0 && after > -0.0001)
            from = crossing;
        else if (before > -0.0001 && after < 0)
            to = crossing;
    }
    const double length = (to - from).length();
    if (length < 0.00001) {
        Sys->verbose("Intersectedge failed because length was %.12lf\n", length);
        return false;
    }
    // When the segment misses the piece, clipping can carry from past to, which turns the
    // direction round.
    if ((to - from).dot(direction) < 0) return false;
    start = space.unproject(from);
    end = space.unproject(to);
    return true;
}

void KV_Triangle::load(R_MemoryFile& file) {
    // A stored normal is read over, since getNormal takes the polygon's.
    if (!(KV_Polygon::m_loadFeatures & WithoutNormal)) {
        double unused;
        file >> unused >> unused >> unused;
    }
    const int count = KV_Polygon::m_loadFeatures & WithCornerCount ? file.readCount() : 3;
    m_corners.clear(); // and not made at once: the count may be damaged
    for (int i = 0; i < count; ++i) file >> m_corners.emplace_back().vertex;
}

void KV_Triangle::save(R_MemoryFile& file) const {
    if (!(KV_Polygon::m_saveFeatures & WithoutNormal)) {
        const Vector& normal = getNormal();
        file << normal.x << normal.y << normal.z;
    }
    // Written whatever m_saveFeatures holds, so load needs WithCornerCount set to read the record
    // back.
    file << size();
    for (const Corner& corner : m_corners) file << corner.vertex;
}
