/*
 * Checks the operations that build or change the faces of a mesh: lofting an outline into a solid,
 * joining two meshes, flipping, deleting, and copying out some polygons. The tests look past the
 * corners at what has to stay in step with them, namely normals, texture axes, exits and groups.
 * After a loft, the sign of the distance decides which way the faces look, and a solid that looks
 * outwards is flipped before its BSP is asked what is inside.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

using MeshEditingTest = MeshFixture;

TEST_F(MeshEditingTest, LoftsADrawnOutlineIntoASolid) {
    for (const double distance : {1.0, -1.0})
        for (const bool counterClockwise : {false, true}) {
            KV_Mesh* solid = addMesh();
            KV_Polygon* outline = solid->addPolygon();
            // Two corners do not define a plane, so a drawn outline brings its normal and texture
            // space along from the start. The axes are right-handed: the normal (0, 1, 0) crossed
            // with (1, 0, 0) gives (0, 0, -1).
            outline->m_normal = outline->m_referenceNormal = {0, 1, 0};
            outline->editUVSpace(0) = {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {}};
            std::vector<Vector> corners = {{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}};
            if (counterClockwise) std::reverse(corners.begin(), corners.end());
            outline->addVertex(corners[0]);
            outline->addVertex(corners[1]);
            solid->loftPolygon(outline, distance);
            EXPECT_EQ(solid->m_polygons.count(), 1); // nothing to loft yet

            outline->addVertex(corners[2]);
            outline->addVertex(corners[3]);
            solid->loftPolygon(outline, distance);
            ASSERT_EQ(solid->m_polygons.count(), 6);
            EXPECT_EQ(solid->m_vertices.size(), 8u);
            solid->handleOwnHierarchy();
            EXPECT_TRUE(solid->connected(nullptr));
            for (KV_Polygon& face : solid->m_polygons) {
                EXPECT_EQ(face.numVertices(), 4);
                // The outline and polygon 1, which lies opposite, measure 2 by 2; the four sides
                // measure 2 by 1.
                EXPECT_NEAR(face.calcArea(), &face == outline || &face == &solid->m_polygons[1] ? 4 : 2,
                            1e-9);
                EXPECT_TRUE(face.hasUVSpace(0));
                // All normals look to one side: in, or out when it grew backwards.
                Vector center;
                face.getCenter(center);
                // The vector runs from the face to the middle of the solid. Its product with the
                // normal is positive for faces that look in, and multiplying by the distance turns
                // the test round for the loft by -1. The drawing direction of the corners must
                // make no difference.
                EXPECT_GT(face.m_normal.dot(Vector(1, distance / 2, 1) - center) * distance, 0);
            }
            if (distance < 0) solid->flipFaces();
            ASSERT_TRUE(solid->getBoundingBSP());
            EXPECT_TRUE(solid->getBoundingBSP()->inside({1, distance / 2, 1}));
            EXPECT_FALSE(solid->getBoundingBSP()->inside({1, -distance / 2, 1}));
        }
    EXPECT_TRUE(messages.empty());
}

TEST_F(MeshEditingTest, HangsPicturesUprightOnWhatIsDrawnAnywhere) {
    for (const Vector& normal : {Vector(0, 1, 0), Vector(0, 0, 1), Vector(0, 0.6, 0.8)}) {
        KV_Mesh* solid = addMesh();
        KV_Polygon* outline = solid->addPolygon();
        // The second axis comes from the normal, so the corners below run counterclockwise seen
        // from the side the normal looks to.
        const Vector u(1, 0, 0), v = normal ^ u;
        outline->m_normal = outline->m_referenceNormal = normal;
        outline->editUVSpace(0) = {{u, v, normal}, {}};
        for (const Vector& corner : {Vector(), u, u + v, v}) outline->addVertex(corner);
        solid->loftPolygon(outline, 1);
        for (const char* from : {"inside", "outside"}) {
            for (const KV_Polygon& face : solid->m_polygons) {
                const M_Matrix3d& axes = face.getUVSpace(0).basis;
                // Positive means that the texture is not mirrored when seen from the front. A flip
                // turns the normal round, so it has to turn the axes as well.
                EXPECT_GT((axes[0] ^ axes[1]).dot(face.m_normal), 0) << "mirrored " << from;
                const bool isFlat = std::abs(face.m_normal.y) > 0.9;
                if (&face == outline || isFlat) continue; // as the grid lies
                // The second axis must point down, and more steeply than the first. On the tilted
                // solid, y parts of -0.8 and 0.6 would pass, while -0.6 and 0.8 would mean a
                // picture turned on its side.
                EXPECT_LT(axes[1].y, -std::abs(axes[0].y)) << normal.z;
            }
            solid->flipFaces();
        }
    }
}

TEST_F(MeshEditingTest, JoinTakesExitsAndGroupsAlong) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    KV_Mesh *other = addMesh(), *next = addMesh();
    other->setPosition({1, 0, 0});
    // Vectors stand to the left of the matrix, so with the position added a point (x, y, z) goes
    // to (1 - z, y, x). The corner (1, 0, 0) lands on (1, 0, 1), and the unit cube is mapped onto
    // itself.
    other->setRotation(M_Matrix3d(0, 0, 1, 0, 1, 0, -1, 0, 0)); // a quarter turn
    const auto faces = addRoom(*other, {0, 0, 0}, {1, 1, 1});
    const auto beyond = addRoom(*next, {1, 0, 0}, {2, 1, 1});
    faces[3]->m_pExitDestination = beyond[2];
    beyond[2]->m_pExitDestination = faces[3];
    // The portal and the group belong to this mesh but refer to polygons of the other one, so the
    // join has to redirect them to the copies.
    auto* portal = mesh->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, "Exit0");
    portal->setPortalPolygon(faces[3]);
    auto* group = mesh->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "");
    group->addPolygon(faces[0]);

    mesh->join(other);
    ASSERT_EQ(mesh->m_polygons.count(), 12);
    EXPECT_EQ(mesh->m_vertices.size(), 8u); // turned like this, the two are one and the same cube
    // The joined polygons are appended in their old order: number i of the other mesh becomes 6 +
    // i. Only vertices are merged; coinciding faces all stay.
    KV_Polygon &floor = mesh->m_polygons[6], &exit = mesh->m_polygons[9];
    EXPECT_EQ(portal->getPortalPolygon(), &exit);
    EXPECT_EQ(mesh->findExit("Exit0"), &exit);
    EXPECT_EQ(beyond[2]->m_pExitDestination, &exit);
    EXPECT_EQ(group->getSet(), std::set{&floor});
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const KV_Polygon& copy = mesh->m_polygons[static_cast<int>(6 + i)];
        EXPECT_LT((copy.m_normal - faces[i]->m_normal * other->getWorldRotation()).length(), 1e-12);
        for (const KV_Edge& edge : copy.m_edges) EXPECT_LT(copy.getPlane().distance(edge.getLocal(0)), 1e-12);
    }
}

TEST_F(MeshEditingTest, DeletesAndFlips) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    const Vector normal = faces[0]->m_normal;
    mesh->flipFaces();
    EXPECT_EQ(faces[0]->m_normal, -normal);
    EXPECT_TRUE(mesh->m_bFlipped);
    mesh->flipFaces();
    EXPECT_EQ(faces[0]->m_normal, normal);
    EXPECT_FALSE(mesh->m_bFlipped);

    // The result tells whether the mesh still has polygons, so it is false for the last one. An
    // empty mesh has no BSP.
    for (std::size_t i = 0; i < faces.size(); ++i)
        EXPECT_EQ(mesh->deletePolygon(faces[i]), i + 1 < faces.size());
    EXPECT_EQ(mesh->getBoundingBSP(), nullptr);
}

TEST_F(MeshEditingTest, BuildsAMeshFromSomePolygons) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    mesh->setPosition({3, 0, 0});
    mesh->m_bFlipped = true;
    auto* part = static_cast<KV_Mesh*>(KV_LevelEntityMesh().clone());
    // The new polygons follow the order of the list, not that of the source, and keep their local
    // corners because the position is taken over too. The six vertices are 4 + 4 less the 2 on the
    // common edge.
    part->buildFrom(mesh, {faces[2], faces[0]});
    EXPECT_EQ(part->getParent(), mesh->getParent());
    EXPECT_EQ(part->getPosition(), Vector(3, 0, 0));
    EXPECT_TRUE(part->m_bFlipped);
    EXPECT_EQ(part->m_vertices.size(), 6u); // the two share an edge
    EXPECT_EQ(cornersOf(part->m_polygons[0]), cornersOf(*faces[2]));
    EXPECT_NEAR(part->m_polygons[1].calcArea(), 1, 1e-9);
}
