/*
 * Sorts polygons into groups that lie in one plane within tolerances, and gives each group a
 * common plane. For each polygon, s_matchPlanes straightens the normal, asks the finder for a
 * matching group, then joins it or opens a new one. Groups passed in are kept and extended, so
 * later calls can match against earlier ones. s_createFinalPlanes then averages each group, in the
 * same order.
 */
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

using Vector = M_Vector3d;
using Plane = M_Plane3d;

} // namespace

// Snapping

void s_snapVector(Vector& v, double step, double tolerance) {
    for (int axis = 0; axis < 3; ++axis) {
        // Each axis is judged alone: with a step of 0.25 and a tolerance of 0.001, 1.2496 becomes
        // 1.25 but 1.248 stays.
        const double snapped = M_roundToStep(v[axis], step);
        if (std::abs(snapped - v[axis]) < tolerance) v[axis] = snapped;
    }
}

void s_snapPlane(Vector& normal, Vector& point) {
    if (normal.maxNorm() > 0.99999) {
        for (int axis = 0; axis < 3; ++axis) {
            if (std::abs(normal[axis]) <= 0.9) continue;
            // Both values are saved before the vectors are cleared. A normal close to (0,0,-1)
            // with point (3,4,5) ends as (0,0,-1) and (0,0,5).
            const double facing = normal[axis] > 0 ? 1 : -1, at = point[axis];
            normal = point = {};
            normal[axis] = facing;
            point[axis] = at;
            break;
        }
    } else {
        for (int axis = 0; axis < 3; ++axis) {
            if (std::abs(normal[axis]) >= 0.00001) continue;
            // The plane runs practically along this axis, so its point can slide to zero there and
            // stay in the plane. A unit normal has at most one such component here; two would have
            // taken the branch above.
            normal[axis] = point[axis] = 0;
            break;
        }
    }
    s_snapVector(point, KV_Mesh::SnapStep, 0.001);
}

// Matching

bool s_planesMatch(const Plane& a, const Plane& b, double angleTolerance, double distanceTolerance) {
    // Planes that face opposite ways match too. Without the cap, rounding could push the dot
    // product above 1 and acos would give NaN, which fails the comparison.
    const double angle = std::acos(std::min(std::abs(a.normal.dot(b.normal)), 1.0));
    return angle < angleTolerance && (a.origin - b.origin).projectedOn(a.normal).length() < distanceTolerance;
}

namespace {

// A wall that was turned by less than a degree is no part of the wall beside it, and runs along no axis.
bool liesIn(const KV_Polygon& polygon, const Plane& plane, double tolerance) {
    // The angle alone is not enough: a wall 10 long, turned by half a degree about one end, is off
    // by 0.087 at the other.
    return std::all_of(polygon.m_edges.begin(), polygon.m_edges.end(),
                       [&](const KV_Edge& edge) { return plane.distance(edge.getLocal(0)) < tolerance; });
}

// Finds the first group whose reference plane matches a polygon's. Groups lie under the normal of their
// reference, in the order of its distance from the origin; only those with a normal within a degree are
// looked at.
class GroupFinder {
public:
    GroupFinder(const KV_Mesh::PlaneGroups& groups, double tolerance)
        : m_groups(groups), m_tolerance(tolerance), m_normals(KV_Mesh::SameDirection, 1024) {
        for (std::size_t group = 0; group < groups.size(); ++group) add(static_cast<int>(group));
    }

    void add(int group) {
        if (m_groups[group].empty()) return;
        const Plane& reference = m_groups[group].front();
        m_extent = std::max(m_extent, reference.origin.length());
        int bucket = -1;
        m_normals.visitNear(reference.normal, SameNormal, [&](int number, const Vector&) {
            bucket = number;
            return false;
        });
        if (bucket < 0) {
            bucket = static_cast<int>(m_buckets.size());
            m_buckets.push_back({reference.normal, {}});
            m_normals.add(reference.normal, bucket);
        }
        // The distance is taken along the bucket's normal, not the group's own, so that all keys
        // in a bucket can be compared.
        m_buckets[bucket].groups.emplace(m_buckets[bucket].normal.dot(reference.origin), group);
    }

    int find(const KV_Polygon& polygon, const Plane& plane) {
        int first = -1;
        // Must not be narrower than the exact test below, or matches get lost. The second term
        // covers normals that differ slightly within a bucket, which counts for more far from the
        // origin.
        const double reach = 1.01 * m_tolerance + SameNormal * (m_extent + plane.origin.length());
        for (const Vector& facing : {plane.normal, -plane.normal})
            m_normals.visitNear(facing, 1.01 * KV_Mesh::SameDirection, [&](int bucket, const Vector& normal) {
                const double distance = normal.dot(plane.origin);
                const auto& groups = m_buckets[bucket].groups;
                for (auto at = groups.lower_bound(distance - reach);
                     at != groups.end() && at->first <= distance + reach; ++at) {
                    // The lowest group number wins, whatever order the buckets come in.
                    if (first >= 0 && at->second > first) continue;
                    const Plane& reference = m_groups[at->second].front();
                    if (s_planesMatch(reference, plane, KV_Mesh::SameDirection, m_tolerance) &&
                        liesIn(polygon, reference, m_tolerance))
                        first = at->second;
                }
                return false;
            });
        return first;
    }

private:
    static constexpr double SameNormal = 1e-8; // but for rounding

    struct Bucket {
        Vector normal;
        std::multimap<double, int> groups;
    };

    const KV_Mesh::PlaneGroups& m_groups;
    double m_tolerance, m_extent = 0;
    KV_PointGrid m_normals; // of the buckets
    std::vector<Bucket> m_buckets;
};

} // namespace

void KV_Mesh::s_matchPlanes(KV_Mesh* mesh, double tolerance, PlaneGroups& groups, PolygonPlanes& polygons) {
    GroupFinder finder(groups, tolerance);
    for (KV_Polygon& polygon : mesh->m_polygons) {
        Vector normal = polygon.m_normal, unused = polygon.m_pointOnPlane;
        s_snapPlane(normal, unused);
        Plane plane(normal, polygon.m_pointOnPlane);
        // On a wide polygon even a slight straightening can lift corners off the plane; then its
        // own plane is used.
        if (!liesIn(polygon, plane, tolerance)) plane = polygon.getPlane();

        int group = finder.find(polygon, plane);
        bool against = false;
        if (group < 0) {
            group = static_cast<int>(groups.size());
            groups.push_back({plane});
            // Only after the push, since the finder reads the group's first plane.
            finder.add(group);
        } else {
            // The first normal stands for all: in a mean, a narrow strip would turn a wide wall.
            against = groups[group].front().normal.dot(polygon.m_normal) < 0;
            // Members take on the reference's facing but keep their own origin; the flag records
            // which polygons face the other way.
            plane.setNormalRaw(groups[group].front().normal);
            groups[group].push_back(plane);
        }
        polygons[&polygon] = {group, against};
    }
}

void KV_Mesh::s_createFinalPlanes(const PlaneGroups& groups, std::vector<Plane>& finals) {
    for (const std::vector<Plane>& group : groups) {
        Vector normal, point;
        for (const Plane& plane : group) {
            // Groups built above hold one normal throughout, so opposite facings cannot cancel
            // here and only the origins really get averaged: heights 1.000 and 1.004 give 1.002.
            normal += plane.normal;
            point += plane.origin;
        }
        if (!group.empty()) {
            normal /= static_cast<double>(group.size());
            point /= static_cast<double>(group.size());
        }
        // The normals are clean.
        finals.emplace_back().setNormalRaw(normal.normalizeSafe());
        finals.back().origin = point;
    }
}
