/*
 * Gathers what an object's meshes show into groups by material and writes them to the body of the
 * level. The constructor does all the gathering: polygons come tesselated from
 * buildRenderGeometry(), triangle meshes are added as they are, and both widen the same bounds.
 * write() then puts out the bounds, the centre and one block for each group. Rooms keep their
 * vertices where they are, while those of moving objects are first shifted so that the centre
 * becomes their origin, which is why callers get the centre back.
 */
#include "zoneforge/geometry/RenderMesh.h"

#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"
#include "zoneforge/geometry/AscDump.h"
#include "zoneforge/geometry/RenderGeometry.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

namespace zoneforge {
namespace {

// Counts and corner indices are written as 16 bits, and this is the largest count that fits. The
// highest index in use is thus 65534.
constexpr std::size_t MaximumCount = 65535; // of vertices in a group, and of triangles

struct Bounds {
    // Inside out at first, so that any point replaces both. Without a point the two still cancel
    // out, and middle() gives the origin.
    M_Vector3 min = M_Vector3(1, 1, 1) * std::numeric_limits<float>::max(), max = -min;

    void include(const M_Vector3& point) {
        for (int axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], point[axis]);
            max[axis] = std::max(max[axis], point[axis]);
        }
    }
    M_Vector3 middle() const { return (min + max) * 0.5f; }
};

// An object of this class is good for one write(): for moving objects that shifts the vertices and
// the bounds, after which findCentre() no longer gives the place in the object.
class MeshWriter {
public:
    MeshWriter(LevelExport& level, const KV_LevelEntity& object,
               const std::vector<const KV_LevelEntity*>& meshes, bool isDynamic)
        : m_level(level), m_object(object), m_isDynamic(isDynamic) {
        const RenderGeometry geometry = buildRenderGeometry(m_level, m_object, meshes);
        gatherPolygons(geometry);
        for (const KV_LevelEntity* entity : meshes)
            if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
                gatherTriMesh(*mesh);
    }

    M_Vector3 findCentre() const { return m_bounds.middle(); }

    M_Vector3 write() {
        const std::string name(m_object.getName());
        R_MemoryFile& body = m_level.body;
        const unsigned start = body.getSize();
        // Has to be taken before moveTo(), which starts the bounds anew.
        const M_Vector3 centre = findCentre();
        if (m_isDynamic) moveTo(centre);
        // For a moving object that reaches from x = 2 to x = 6, the bounds are written as -2 and 2
        // and the centre as 4.
        body << m_bounds.min << m_bounds.max << centre << int(m_groups.size());
        if (m_isDynamic) checkAnimations(name);
        for (const auto& [material, group] : m_groups) writeGroup(material, group);
        // Comes after the shift, so the dump shows the same positions as the body.
        if (m_level.ascDump && !m_groups.empty()) writeAscDump(*m_level.ascDump, name, m_groups);
        // Bounds and centre are counted too, not the groups alone.
        m_level.statistics.renderBytes += int(body.getSize() - start);
        return centre;
    }

private:
    // Bounds of a room lie in the level, those of a moving object in its own space, though the
    // vertices are written in the object's space for both.
    void include(const RenderVertex& vertex) {
        m_bounds.include(m_isDynamic ? vertex.position : vertex.levelPosition);
    }
    RenderGroup& groupOf(const MaterialKey& key) {
        RenderGroup& group = m_groups[m_level.materials.indexOf(key)];
        group.material = key.material;
        group.hasLightmap = key.lightmap != CombinedLightmaps::None;
        return group;
    }

    void gatherPolygons(const RenderGeometry& geometry) {
        // All vertices of a polygon go into the group of its material.
        std::unordered_map<const KV_Polygon*, RenderGroup*> groups;
        // Remembers null as well, for polygons that have no material to draw. The pointers into
        // m_groups are kept while more groups are added, so that container must not move its
        // elements.
        const auto groupOfPolygon = [&](const KV_Polygon* polygon) {
            const auto [known, isNew] = groups.try_emplace(polygon);
            if (!isNew) return known->second;
            const MaterialKey key = materialKeyOf(m_level, *polygon);
            return known->second = key.material ? &groupOf(key) : nullptr;
        };
        // From the number of a vertex in the geometry to the one in its group: vertices of groups
        // A, B, A get 0, 0, 1. The -1 of those not drawn is never read, as the triangles of their
        // polygon have no group either.
        std::vector<int> indices;
        indices.reserve(geometry.vertices.size());
        for (const TessVertex& vertex : geometry.vertices) {
            // The values follow the order of the members of RenderVertex, in which the position in
            // the level comes before the normal.
            const RenderVertex rendered{vertex.position, vertex.levelPosition, vertex.normal,
                                        vertex.texture,  vertex.lightmap,      vertex.detail};
            include(rendered); // what is not drawn belongs to the room all the same
            RenderGroup* const group = groupOfPolygon(vertex.polygon);
            indices.push_back(group ? int(group->vertices.size()) : -1);
            if (group) group->vertices.push_back(rendered);
        }
        for (const TessTriangle& triangle : geometry.triangles)
            if (RenderGroup* const group = groupOfPolygon(triangle.polygon))
                group->triangles.push_back({indices[std::size_t(triangle.corners[0])],
                                            indices[std::size_t(triangle.corners[1])],
                                            indices[std::size_t(triangle.corners[2])]});
    }

    // Nothing is shared here: each triangle brings three vertices of its own, so 10 triangles need
    // 30. Unlike polygons, triangles that are not drawn do not widen the bounds, since they are
    // skipped before include().
    void gatherTriMesh(const KV_LevelEntityTriMesh& mesh) {
        const M_Matrix4x3d toLevel = getPlacement(&mesh), toObject = getPlacementIn(&mesh, &m_object);
        for (const KV_TMTriangle& triangle : mesh.getTriangles()) {
            const MaterialKey key = materialKeyOf(m_level, mesh, triangle);
            if (!key.material) continue;
            RenderGroup& group = groupOf(key);
            const int first = int(group.vertices.size());
            for (std::size_t corner = 0; corner < 3; ++corner) {
                const KV_TMVertex& vertex = mesh.getVertices()[std::size_t(triangle.m_vertices[corner])];
                // By the order of the members, the triangle's own coordinates for the corner land
                // in the lightmap, and the detail coordinates stay empty.
                group.vertices.push_back({M_Vector3(vertex.m_position * toObject),
                                          M_Vector3(vertex.m_position * toLevel),
                                          M_Vector3(vertex.m_normal * toObject.rotation),
                                          M_Vector2(vertex.m_texture),
                                          triangle.m_texture[corner],
                                          {}});
                include(group.vertices.back());
            }
            group.triangles.push_back({first, first + 1, first + 2});
        }
    }

    // The new bounds come from the vertices in the groups. Polygons that are not drawn had a say
    // in the centre, but not in these.
    void moveTo(const M_Vector3& centre) {
        m_bounds = {};
        for (auto& [material, group] : m_groups)
            for (RenderVertex& vertex : group.vertices) {
                vertex.position -= centre;
                include(vertex);
            }
    }

    // The game shows one frame for all of them.
    void checkAnimations(const std::string& name) {
        const X_LevelMaterialInfo* shown = nullptr;
        for (const auto& [material, group] : m_groups) {
            const X_LevelMaterialInfo& info = m_level.materials.getInfo(material);
            // First and last being the same means there is just one frame, hence nothing to
            // animate.
            if (info.firstTexture == info.lastTexture) continue;
            // Compares with the animated material before it, not with all of them: A, A is fine,
            // A, B is reported once and A, B, A twice.
            if (shown &&
                (shown->firstTexture != info.firstTexture || shown->lastTexture != info.lastTexture)) {
                std::vector<std::string>& errors = m_level.errors.miscellaneous;
                errors.push_back("Mesh '" + name + "' uses more than one texture animation");
                errors.push_back("");
            }
            shown = &info;
        }
    }

    // Beyond the numbers of the format the rest is left out, so that what is written still loads.
    void writeGroup(int material, const RenderGroup& group) {
        const std::size_t vertices = std::min(group.vertices.size(), MaximumCount);
        std::vector<std::uint16_t> corners;
        for (const auto& triangle : group.triangles) {
            // The list grows by three at a time and so meets this number exactly, at 196605
            // corners.
            if (corners.size() == 3 * MaximumCount) break;
            // A triangle is left out whole if one corner lies beyond the vertices that are
            // written. With 70000 vertices, {65533, 65534, 65535} is dropped, as 65535 is the
            // first that is missing. This also keeps the narrowing below from changing a number.
            if (std::size_t(*std::max_element(triangle.begin(), triangle.end())) >= vertices) continue;
            for (const int corner : triangle) corners.push_back(static_cast<std::uint16_t>(corner));
        }
        // True when either vertices or triangles were left out; the message gives the full counts,
        // not those that are written.
        if (vertices < group.vertices.size() || corners.size() < 3 * group.triangles.size())
            m_level.errors.brokenGeometry.push_back(
                getEntityPath(&m_object) + ": its meshes have " + std::to_string(group.triangles.size()) +
                " triangles with " + std::to_string(group.vertices.size()) + " corners of the material '" +
                std::string(group.material->name()) + "' (max " + std::to_string(MaximumCount) + ")");

        R_MemoryFile& body = m_level.body;
        const bool hasDetail = usesDetailTexture(*group.material);
        const auto triangles = static_cast<unsigned short>(corners.size() / 3);
        // The two flags tell a reader which of the arrays below follow, so they must agree with
        // the conditions there.
        body << static_cast<unsigned short>(material) << group.hasLightmap << hasDetail << triangles
             << static_cast<unsigned short>(vertices);
        // Writes one member of all vertices in a row, so that the body has all positions, then all
        // normals and so on, instead of vertex after vertex.
        const auto writeAll = [&](auto RenderVertex::*value) {
            for (std::size_t i = 0; i < vertices; ++i)
                body.write(&(group.vertices[i].*value), sizeof(group.vertices[i].*value));
        };
        writeAll(&RenderVertex::position);
        writeAll(&RenderVertex::normal);
        writeAll(&RenderVertex::texture);
        if (group.hasLightmap) writeAll(&RenderVertex::lightmap);
        if (hasDetail) writeAll(&RenderVertex::detail);
        body.write(corners.data(), unsigned(corners.size() * sizeof(std::uint16_t)));
        // Counts what was written, without the part left out.
        m_level.statistics.vertices += int(vertices);
        m_level.statistics.triangles += triangles;
    }

    LevelExport& m_level;
    const KV_LevelEntity& m_object;
    const bool m_isDynamic;
    Bounds m_bounds;
    RenderGroups m_groups;
};

} // namespace

void writeRoomMesh(LevelExport& level, const KV_LevelEntity& room,
                   const std::vector<const KV_LevelEntity*>& meshes) {
    // The centre is not needed: nothing in a room was shifted by it.
    MeshWriter(level, room, meshes, false).write();
}

// The vertices are written relative to the result, so the object has to be placed with it.
M_Vector3 writeDynamicMesh(LevelExport& level, const KV_LevelEntity& object,
                           const std::vector<const KV_LevelEntity*>& meshes) {
    return MeshWriter(level, object, meshes, true).write();
}

M_Vector3 findCentre(LevelExport& level, const KV_LevelEntity& object,
                     const std::vector<const KV_LevelEntity*>& meshes) {
    // Gathers the same way as writeDynamicMesh(), so for the same meshes both give the same
    // centre. Nothing is written to the body.
    return MeshWriter(level, object, meshes, true).findCentre();
}

} // namespace zoneforge
