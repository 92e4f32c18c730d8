/*
 * Makes triangles with shared vertices out of the polygons of an object's meshes and has them cut
 * where their edges are too long. The collector takes mesh after mesh, moves each corner into the
 * object's space and the level's, and merges corners that agree in everything.
 * buildRenderGeometry() then runs the passes of tesselate() over the result and counts vertices
 * and triangles before and after, which works only if the repeated corners are counted before the
 * cutting starts.
 */
#include "zoneforge/geometry/RenderGeometry.h"

#include "outside/commonstore/Records.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

namespace zoneforge {
namespace {

// A pass cuts an edge at most once, so this limits how fine a large face can get: what is still
// too long after the last pass stays that way.
constexpr int Passes = 5;

// A polygon's own groups come before its material.
float findMaxEdgeLength(const LevelExport& level, const KV_Polygon& polygon, const KV_Material& material) {
    float length = material.getX_SharedDBSurfaceMaterial()->getDefaultMaxEdgeLength();
    int latest = -1; // of several groups the last one in the level counts
    for (const KV_LevelEntityPolygonGroup* group : polygon.m_groups) {
        const int order = level.objects.getTreeOrder(group);
        // A group with length 0 sets nothing and does not hide the others. With groups at 3
        // (length 2), 7 (length 0) and 5 (length 1), the result is 1.
        if (group->getMaxEdgeLength() == 0 || order < latest) continue;
        latest = order;
        length = group->getMaxEdgeLength();
    }
    return length;
}

// Leaves out the normal, the detail coordinates and the position in the level. Vertices that
// differ in these alone share a bucket, and the comparison of all members keeps them apart.
struct VertexHash {
    std::size_t operator()(const TessVertex& vertex) const {
        const float values[] = {vertex.position.x, vertex.position.y, vertex.position.z, vertex.texture.x,
                                vertex.texture.y,  vertex.lightmap.x, vertex.lightmap.y};
        std::size_t hash = 0;
        for (const float value : values) hash = hash * 31 + std::hash<float>()(value);
        return hash;
    }
};

class PolygonCollector {
public:
    PolygonCollector(const LevelExport& level, RenderGeometry& geometry)
        : m_level(level), m_geometry(geometry) {}

    void add(const KV_LevelEntityMesh& mesh, const KV_LevelEntity& object) {
        // Both have to be set before the polygons are added, because the other add() reads them.
        m_toLevel = getPlacement(&mesh);
        m_toObject = getPlacementIn(&mesh, &object);
        std::map<KV_Polygon*, KV_Mesh::VertexNormals> normals;
        const_cast<KV_LevelEntityMesh&>(mesh).calculateVertexNormals(normals, false); // reads only
        for (const KV_Polygon& polygon : mesh.m_polygons) {
            const KV_Material* const material = m_level.objects.getPolygonMaterial(polygon);
            // Such a polygon gives neither vertices nor triangles, so it is missing from the
            // counts as well.
            if (!material) continue;
            add(polygon, *material, normals[const_cast<KV_Polygon*>(&polygon)]);
        }
    }

private:
    void add(const KV_Polygon& polygon, const KV_Material& material, const KV_Mesh::VertexNormals& normals) {
        // The triangles carry half of the length that was set: 8 becomes 4.
        const float maxEdgeLength = findMaxEdgeLength(m_level, polygon, material) / 2;
        const M_PlanarSpace3d& textureSpace = polygon.getUVSpace(0); // whatever the editor shows now
        const auto* const lightmap = m_level.lightmaps.coordinatesOf(polygon);
        // The polygon is part of the comparison, so entries of an earlier one could not match
        // anyway. Indices go on from the vertices of the whole geometry, not from the size of this
        // map.
        m_known.clear(); // polygons share no vertices
        for (std::size_t i = 0; i < polygon.m_triangles.size(); ++i) {
            const KV_Triangle& piece = polygon.m_triangles[i];
            std::vector<int> corners;
            for (int corner = 0; corner < piece.size(); ++corner) {
                const KV_Triangle::Corner& stored = piece.m_corners[std::size_t(corner)];
                const M_Vector3d& position = piece.getVertexLocal(corner);
                // The normals belong to a vertex within this polygon. Where there is none for it,
                // the flat normal of the polygon is used.
                const auto normal = normals.find(stored.vertex);
                TessVertex vertex;
                vertex.position = M_Vector3(position * m_toObject);
                vertex.normal = M_Vector3((normal == normals.end() ? polygon.m_normal : normal->second) *
                                          m_toObject.rotation);
                vertex.levelPosition = M_Vector3(position * m_toLevel);
                vertex.texture = M_Vector2(textureSpace.project(position));
                // Otherwise left at its default, so that stored values that the material does not
                // use cannot keep equal corners apart.
                if (usesDetailTexture(material)) vertex.detail = stored.detail;
                // The lightmap coordinates run parallel to the polygon's pieces and their corners,
                // so both indices must follow the stored order.
                if (lightmap) vertex.lightmap = (*lightmap)[i][std::size_t(corner)];
                vertex.polygon = &polygon;
                corners.push_back(indexOf(vertex));
            }
            // Cuts a piece into a fan. The neighbours keep their -1 here.
            for (std::size_t j = 2; j < corners.size(); ++j)
                m_geometry.triangles.push_back({.corners = {corners[0], corners[j - 1], corners[j]},
                                                .polygon = &polygon,
                                                .maxEdgeLength = maxEdgeLength});
        }
    }

    int indexOf(const TessVertex& vertex) {
        // Counts every corner, also one that turns out to be known; the difference to the number
        // of vertices tells how many were merged.
        ++m_geometry.cornerCount;
        const auto [known, isNew] = m_known.try_emplace(vertex, int(m_geometry.vertices.size()));
        if (isNew) m_geometry.vertices.push_back(vertex);
        return known->second;
    }

    const LevelExport& m_level;
    RenderGeometry& m_geometry;
    M_Matrix4x3d m_toLevel, m_toObject; // from the mesh
    std::unordered_map<TessVertex, int, VertexHash> m_known;
};

} // namespace

RenderGeometry collectPolygons(const LevelExport& level, const KV_LevelEntity& object,
                               const std::vector<const KV_LevelEntity*>& meshes) {
    RenderGeometry geometry;
    PolygonCollector collector(level, geometry);
    for (const KV_LevelEntity* entity : meshes)
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity))
            collector.add(*mesh, object);
    return geometry;
}

RenderGeometry buildRenderGeometry(LevelExport& level, const KV_LevelEntity& object,
                                   const std::vector<const KV_LevelEntity*>& meshes) {
    RenderGeometry geometry = collectPolygons(level, object, meshes);
    GeometryStatistics& statistics = level.statistics;
    // Two triangles with a common side have 6 corners and, if those match, 4 vertices: 2 are
    // repeated. Should the cutting bring them to 9 vertices, 11 are noted as tesselated and 9 as
    // welded.
    const int repeated = geometry.cornerCount - int(geometry.vertices.size());
    statistics.verticesBefore += geometry.cornerCount;
    statistics.trianglesBefore += int(geometry.triangles.size());
    for (int pass = 0; pass < Passes; ++pass) tesselate(geometry);
    statistics.trianglesTesselated += int(geometry.triangles.size());
    statistics.verticesTesselated += int(geometry.vertices.size()) + repeated;
    statistics.verticesWelded += int(geometry.vertices.size());
    return geometry;
}

} // namespace zoneforge
