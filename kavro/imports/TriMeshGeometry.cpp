/*
 * Builds the vertices and triangles of a mesh from a scene file, lays them into an entity and can
 * bring back what was there. The constructor does the costly part once; `copyTo` works on copies,
 * so one geometry serves several meshes. `copyTo` and the undo record share the helpers that swap
 * in geometry and lightmap. Lightmaps and materials count their users, and these counts must stay
 * in balance through each swap.
 */
#include "kavro/imports/TriMeshGeometry.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <map>
#include <tuple>

// The indices of the corners must lie within `source`, and those of the materials within
// `materials`.
KV_TriMeshGeometry::KV_TriMeshGeometry(const KV_AsciiScene::Mesh& source,
                                       const std::vector<KV_Material*>& materials,
                                       const KV_Document& document) {
    // The smoothing group is part of the key, so a hard edge gets vertices of its own. A cube with
    // 8 places and a group for each side has 24 vertices.
    std::map<std::tuple<int, double, double, int>, int> numbers; // of the vertices, as they come first
    // Texture coordinates are left out of this key: vertices on both sides of a texture seam get
    // the same normal, and the seam does not show in the shading.
    std::map<std::pair<int, int>, M_Vector3d> normals;           // sums, by place and smoothing group
    std::vector<std::pair<int, int>> smoothed;                   // the same, of each vertex
    for (const KV_AsciiScene::Triangle& from : source.triangles) {
        // The file turns the other way round; its colours do not follow the corners.
        const KV_AsciiScene::Corner corners[] = {from.corners[0], from.corners[2], from.corners[1]};
        const M_Vector3d &a = source.vertices[std::size_t(corners[0].vertex)],
                         &b = source.vertices[std::size_t(corners[1].vertex)],
                         &c = source.vertices[std::size_t(corners[2].vertex)];
        // Not brought to length 1: it is twice the area long, so large triangles weigh more in the
        // sums below.
        const M_Vector3d normal = (b - a) ^ (c - a);
        KV_TMTriangle& triangle = m_triangles.emplace_back();
        triangle.setMaterial(materials[std::size_t(from.material)]);
        triangle.m_value = from.smoothingGroup;
        bool opposite = false;
        for (int i = 0; i < 3; ++i) {
            const KV_AsciiScene::Corner& corner = corners[i];
            const M_Vector2d& uv = source.uvs[std::size_t(corner.uv)];
            // The size is the number that a new vertex will get below. The first triangle has 0, 1
            // and 2; a neighbour that shares two of them adds just 3.
            const auto [known, isNew] =
                numbers.try_emplace({corner.vertex, uv.x, uv.y, from.smoothingGroup}, int(m_vertices.size()));
            triangle.m_vertices[i] = known->second;
            if (isNew) {
                KV_TMVertex& vertex = m_vertices.emplace_back();
                vertex.m_position = source.vertices[std::size_t(corner.vertex)];
                vertex.m_texture = uv;
                // Goes by `i` in the order of the file, not by `corner`: the second corner here is
                // the file's third, but has the second colour. For a shared vertex the first
                // triangle decides.
                const auto& [r, g, blue] = from.corners[std::size_t(i)].colour;
                vertex.m_color = source.coloured ? G_Color(r, g, blue) : G_Color(127, 127, 127);
                smoothed.emplace_back(corner.vertex, from.smoothingGroup);
            }
            M_Vector3d& sum = normals[{corner.vertex, from.smoothingGroup}];
            sum += normal;
            // Two sides back to back cancel out: (0, 0, 1) and (0, 0, -1) leave no direction. The
            // sum then starts anew with the later triangle. One without an area has a zero normal
            // and does not count as opposite.
            if (sum == M_Vector3d() && normal != M_Vector3d()) {
                sum = normal;
                opposite = true;
            }
        }
        if (!opposite) continue;
        CString text;
        text.Format("Triangle %d: an identical triangle facing to opposite direction was found.",
                    static_cast<int>(m_triangles.size()));
        document.showMessage(2, text);
    }
    for (std::size_t i = 0; i < m_vertices.size(); ++i) {
        m_vertices[i].m_normal = normals[smoothed[i]].normalizeSafe();
        // Triangles without an area have no side to which they could look.
        if (m_vertices[i].m_normal == M_Vector3d()) m_vertices[i].m_normal = M_Vector3d::unitY();
    }
}

// Swaps, so the caller's vectors are used up. The triangles come from elsewhere and must be told
// their new parent.
static void replaceGeometry(KV_LevelEntityTriMesh& mesh, std::vector<KV_TMVertex>& vertices,
                            std::vector<KV_TMTriangle>& triangles) {
    mesh.discardGeometry(true);
    mesh.accessVertices().swap(vertices);
    mesh.accessTriangles().swap(triangles);
    for (KV_TMTriangle& triangle : mesh.accessTriangles()) triangle.setParent(&mesh);
    mesh.invalidateObject(true);
    mesh.handleOwnHierarchy();
}

static KV_LightmapPoolInterface& lightmapsOf(KV_LevelEntityTriMesh& mesh) {
    return *mesh.getDocument()->accessLightmaps();
}

static void replaceLightmap(KV_LevelEntityTriMesh& mesh, std::uint32_t id) {
    // The new one is referenced first; if both are the same, its count does not drop to zero in
    // between.
    lightmapsOf(mesh).referenceLightmap(id);
    lightmapsOf(mesh).dereferenceLightmap(mesh.getLightmapID());
    mesh.setLightmapID(id);
}

void KV_TriMeshGeometry::copyTo(KV_LevelEntityTriMesh& mesh) const {
    std::vector<KV_TMVertex> vertices = m_vertices;
    std::vector<KV_TMTriangle> triangles = m_triangles;
    // Older levels hold meshes that are scaled by their placement, or by that of what they hang on. It stays
    // where something else hangs on it, or moves by it.
    const M_Matrix3d former = mesh.getWorldRotation();
    if (mesh.getChildren().empty() && !mesh.isDynamic()) mesh.setRotation(KV_turnOf(mesh.getRotation()));
    // `placement` refers to the rotation after the change above, while `former` is a copy from
    // before it.
    const M_Matrix3d &placement = mesh.getWorldRotation(), turn = KV_turnOf(placement);
    if (turn != placement && placement.determinant() != 0) {
        // Makes up for what `turn` leaves out, so that `vertex * placement` lands where the vertex
        // times `turn` would. If `placement` doubles and `turn` is the identity, (4, 0, 0) is
        // stored as (2, 0, 0) and appears at (4, 0, 0).
        const M_Matrix3d toMesh = turn * M_Matrix3d(placement).invert();
        for (KV_TMVertex& vertex : vertices) {
            vertex.m_position *= toMesh;
            vertex.m_normal = (vertex.m_normal * toMesh).normalizeSafe();
        }
    }
    // Each triangle has its own place in the lightmap: light of another shape would lie anywhere on this one.
    const auto isSame = [&](const KV_TMTriangle& now, const KV_TMTriangle& before) {
        // Compares places as turned and scaled in the world, each with its own matrix, so a mesh
        // that has just lost its scale can still be the same. Numbers of vertices may differ.
        const auto stays = [&](int number, int old) {
            return (vertices[std::size_t(number)].m_position * placement -
                    mesh.getVertices()[std::size_t(old)].m_position * former)
                       .length() < 1e-6;
        };
        return std::ranges::equal(now.m_vertices, before.m_vertices, stays);
    };
    // Equal means as many triangles too, so the index below fits both. Must come before the old
    // triangles are replaced.
    if (std::ranges::equal(triangles, mesh.getTriangles(), isSame))
        for (std::size_t i = 0; i < triangles.size(); ++i)
            std::ranges::copy(mesh.getTriangles()[i].m_texture, triangles[i].m_texture);
    else
        replaceLightmap(mesh, KV_LightmapMapping::NoLightmap);
    replaceGeometry(mesh, vertices, triangles);
}

// --- undo

KV_TriMeshGeometryUndo::KV_TriMeshGeometryUndo(KV_LevelEntityTriMesh* mesh)
    : m_mesh(mesh), m_rotation(mesh->getRotation()), m_vertices(mesh->getVertices()),
      m_triangles(mesh->getTriangles()), m_lightmaps(lightmapsOf(*mesh)), m_lightmap(mesh->getLightmapID()) {
    countUses(false); // a record is no user: its materials may be deleted
    // Unlike the materials, the lightmap is held, so that it is still there when the mesh has
    // given it up.
    m_lightmaps.referenceLightmap(m_lightmap);
}

KV_TriMeshGeometryUndo::~KV_TriMeshGeometryUndo() {
    countUses(true); // which its own end takes back
    m_lightmaps.dereferenceLightmap(m_lightmap);
}

void KV_TriMeshGeometryUndo::countUses(bool add) const {
    for (const KV_TMTriangle& triangle : m_triangles)
        if (KV_Material* const material = triangle.getMaterial())
            add ? material->addUse() : material->removeUse();
}

void KV_TriMeshGeometryUndo::undo() {
    // The triangles go back into the mesh, where they must count as users again.
    countUses(true);
    replaceLightmap(*m_mesh, m_lightmap);
    m_mesh->setRotation(m_rotation);
    replaceGeometry(*m_mesh, m_vertices, m_triangles);
    // After the swap `m_triangles` is what the mesh left behind. It too must not count until the
    // destructor, which adds its uses again.
    countUses(false);
    destroy();
}
