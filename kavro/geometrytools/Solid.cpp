#include "kavro/geometrytools/Solid.h"

#include "kavro/geometrytools/MeshRim.h"
#include "scenedoc/geometry/Mesh.h"

using Vector = M_Vector3d;

KV_Solid::KV_Solid(const KV_MeshShape& shape, const std::function<bool(const KV_Polygon&)>& open)
    : m_faces(facesOf(shape, open)), m_flipped(KV_looksOutwards(shape.mesh)), m_tree(boxes()) {}

std::vector<KV_Solid::Face> KV_Solid::facesOf(const KV_MeshShape& shape,
                                              const std::function<bool(const KV_Polygon&)>& open) {
    std::size_t corners = 0, count = 0;
    for (const KV_MeshShape::Wall& wall : shape.walls)
        for (const KV_Triangle& triangle : wall.polygon->m_triangles) {
            corners += triangle.m_corners.size();
            ++count;
        }
    m_corners.reserve(corners); // they must not move
    std::vector<Face> faces;
    faces.reserve(count);
    int place = -1;
    for (const KV_MeshShape::Wall& wall : shape.walls) {
        ++place;
        if (open(*wall.polygon)) continue;
        for (const KV_Triangle& triangle : wall.polygon->m_triangles) {
            Face face{place, {}, {}};
            const std::size_t first = m_corners.size();
            for (const KV_Triangle::Corner& corner : triangle.m_corners)
                m_corners.push_back(shape.corners[corner.vertex]);
            face.corners = std::span(m_corners).subspan(first);
            // The corners may lie beside the polygon's plane by a little.
            for (std::size_t i = 2; i < face.corners.size(); ++i)
                face.normal += (face.corners[i - 1] - face.corners[0]) ^ (face.corners[i] - face.corners[0]);
            if (face.normal.length() < 1e-12) continue;
            face.normal.normalize();
            if (face.normal.dot(wall.plane.normal) < 0) face.normal = -face.normal;
            faces.push_back(face);
        }
    }
    return faces;
}

std::vector<KV_Box> KV_Solid::boxes() const {
    std::vector<KV_Box> boxes;
    boxes.reserve(m_faces.size());
    for (const Face& face : m_faces) {
        KV_Box& box = boxes.emplace_back();
        for (const Vector& corner : face.corners) box.include(corner);
        box.grow(1e-6); // what only touches it counts
    }
    return boxes;
}

KV_Solid::Hit KV_Solid::findFirstHit(const Vector& origin, const Vector& direction) const {
    constexpr double EdgeWidth = 1e-7;
    Hit hit;
    double reach = 2; // the ray is aimed at a face at 1
    m_tree.visitAlong(origin, direction, reach, [&](int number) {
        const Face& face = m_faces[number];
        const double towards = face.normal.dot(direction);
        if (towards == 0) return;
        const double at = face.normal.dot(face.corners[0] - origin) / towards;
        if (!(at >= 0 && at < reach)) return;
        const Vector point = origin + direction * at;
        // The same sign beside all edges, whichever way they run.
        double low = KV_Box::Far, high = -KV_Box::Far;
        for (std::size_t i = 0; i < face.corners.size(); ++i) {
            const Vector &a = face.corners[i], &b = face.corners[i + 1 < face.corners.size() ? i + 1 : 0];
            const double length = (b - a).length();
            if (length == 0) continue;
            const double beside = ((b - a) ^ (point - a)).dot(face.normal) / length;
            low = std::min(low, beside);
            high = std::max(high, beside);
        }
        if (low < -EdgeWidth && high > EdgeWidth) return;
        reach = at;
        const bool steep = std::abs(towards) > 1e-6 * direction.length();
        hit = {towards < 0, steep && (low > EdgeWidth || high < -EdgeWidth)};
    });
    return hit;
}

// Rays are aimed at faces, so that each of them meets one. Where edges do not fit to a hair a ray may slip
// through: several must agree. One that runs along a face would follow such a gap for long.
bool KV_Solid::contains(const Vector& point) const {
    constexpr int Attempts = 30;
    int lead = 0;
    std::size_t target = 0;
    for (int attempt = 0; attempt < Attempts && std::abs(lead) < 4; ++attempt) {
        target = (target + 7919) % m_faces.size();
        const Face& face = m_faces[target];
        // Beside the middle, which other edges like to meet.
        const Vector direction =
            face.corners[0] * 0.29 + face.corners[1] * 0.37 + face.corners[2] * 0.34 - point;
        const bool flat = std::abs(face.normal.dot(direction)) < 0.05 * direction.length();
        if (flat && (lead != 0 || attempt < Attempts / 2)) continue;
        const Hit hit = findFirstHit(point, direction);
        lead += (hit.fromFront ? 1 : -1) * (hit.clear ? 2 : 1);
    }
    return (lead > 0) != m_flipped;
}
