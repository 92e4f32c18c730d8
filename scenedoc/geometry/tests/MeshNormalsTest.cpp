/*
 * Checks the normals that a mesh works out for the corners of its polygons once some of them are
 * joined in a smoothing group. Both tests build faces, group them through addGroup and then look
 * into the map that the mesh fills, keyed by polygon in one and by triangle in the other.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

class MeshNormalsTest : public MeshFixture {
protected:
    KV_LevelEntityPolygonGroup* addGroup(const std::vector<KV_Polygon*>& polygons) {
        auto* group = mesh->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "");
        for (KV_Polygon* polygon : polygons) group->addPolygon(polygon);
        return group;
    }
};

TEST_F(MeshNormalsTest, SmoothGroupsShareTheirNormals) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    addGroup({faces[0], faces[2]})->setSmoothGeometry(true);
    const int common = faces[0]->m_edges[0].index(0), alone = faces[0]->m_edges[2].index(0);
    for (const bool geometry : {false, true}) {
        std::map<KV_Polygon*, KV_Mesh::VertexNormals> normals;
        const Vector kept(9, 9, 9);
        // A polygon that is already a key is passed over: its one normal does not grow to four,
        // while the other five faces are added.
        normals[faces[1]][0] = kept;
        mesh->calculateVertexNormals(normals, geometry);
        ASSERT_EQ(normals.size(), 6u);
        EXPECT_EQ(normals[faces[1]].size(), 1u); // was there before
        EXPECT_EQ(normals[faces[3]].size(), 4u);
        EXPECT_EQ(normals[faces[0]].at(alone), faces[0]->m_normal);
        const Vector wanted =
            geometry ? (faces[0]->m_normal + faces[2]->m_normal).normalize() : Vector(faces[0]->m_normal);
        EXPECT_LT((normals[faces[0]].at(common) - wanted).length(), 1e-12);
        EXPECT_EQ(normals[faces[2]].at(common) == normals[faces[0]].at(common), geometry);
    }
}

TEST_F(MeshNormalsTest, FacesBackToBackKeepANormal) {
    KV_Polygon* front = mesh->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}});
    // Wound the other way round, so the two normals cancel: their sum is zero and has no
    // direction. The back then takes the front's normal.
    KV_Polygon* back = mesh->addFace({{0, 0, 0}, {1, 0, 0}, {0, 0, 1}});
    addGroup({front, back})->setSmooth(true);
    std::map<const KV_Triangle*, std::vector<Vector>> normals;
    mesh->calculateVertexNormalsForTriangles(normals);
    ASSERT_EQ(normals.size(), 2u);
    EXPECT_EQ(normals[&back->m_triangles[0]], std::vector<Vector>(3, front->m_normal));
}
