/*
 * Checks what a polygon keeps up with beyond its outline: use counts of materials and lightmaps,
 * its place in groups, lights and portals, its texture spaces and its change into an exit and
 * back. Before each test the fixture builds a mesh with one square floor and two materials, one of
 * them with a light texture. The tests change the floor through its own methods or through the
 * mesh and then read the counts, flags and pointers that other objects hold.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <cfloat>

namespace {

class PolygonTest : public MeshFixture {
protected:
    PolygonTest() {
        // A square of side 2 at y = 0, so a point of the floor has a known place in the mesh and
        // its distance to the plane is 0.
        floor = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}});
        KV_MaterialsCategory* category = document.accessMaterials()->addCategory("Walls");
        plain = category->add();
        lit = category->add();
        lit->setLightTexture(document.accessTextures()->addNew());
    }

    KV_Polygon* floor;
    KV_Material *plain, *lit;
};

TEST_F(PolygonTest, CountsItsMaterialAndLightmap) {
    KV_LightmapPool* pool = document.accessLightmapPool();
    pool->allocateNew(5);
    floor->setMaterial(plain);
    // Cleared by hand, so that the second call shows that setting the same material again neither
    // marks the lighting as changed nor counts a second use.
    floor->m_bLightingDirty = false;
    floor->setMaterial(plain);
    EXPECT_FALSE(floor->m_bLightingDirty);
    EXPECT_EQ(plain->getUseCount(), 1);
    floor->m_lightmapMapping.setValidLightmapID(5);
    // The mapping takes the number alone here, so the test adds the reference that the floor gives
    // back when it is deleted.
    pool->referenceLightmap(5);
    {
        KV_Polygon copy = *floor, another(mesh);
        another = copy;
        // The target already uses the material when it is assigned again, so its old use has to be
        // released: floor, copy and another make 3, not 4.
        another = *floor;
        EXPECT_EQ(plain->getUseCount(), 3);
        // Edges and triangles point back at their polygon. Copied as they are, these pointers
        // would still lead to the floor.
        EXPECT_EQ(copy.m_edges[0].getParent(), &copy);
        EXPECT_EQ(copy.m_triangles[0].m_pParent, &copy);
    }
    EXPECT_EQ(plain->getUseCount(), 1);
    EXPECT_EQ(pool->getCount(), 1);
    mesh->deletePolygon(floor);
    EXPECT_EQ(plain->getUseCount(), 0);
    EXPECT_EQ(pool->getCount(), 0);
}

TEST_F(PolygonTest, KeepsASpaceForTheLightLayer) {
    floor->editUVSpace(0).offset = {3, 4};
    // A material with a light texture brings space 2, which starts out as a copy of space 0.
    floor->setMaterial(lit);
    ASSERT_TRUE(floor->hasUVSpace(2));
    EXPECT_EQ(floor->getUVSpace(2).offset, floor->getUVSpace(0).offset);
    EXPECT_EQ(floor->getUVSpaceID(), 0);
    document.accessPreferences()->setRenderingMode(RM_LIGHT_LAYER_ONLY);
    EXPECT_EQ(floor->getUVSpaceID(), 2);
    floor->setMaterial(plain);
    // The space goes with the light texture, and the number falls back to 0 although the rendering
    // mode still asks for the light layer.
    EXPECT_FALSE(floor->hasUVSpace(2));
    EXPECT_EQ(floor->getUVSpaceID(), 0);
}

TEST_F(PolygonTest, LeavesGroupsAndItsLightWhenItDies) {
    auto* group = mesh->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "group");
    auto* light = mesh->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "light");
    group->addPolygon(floor);
    group->setSmooth(true);
    light->setRadiosityPolygon(floor);
    EXPECT_TRUE(floor->isSmoothed() && floor->isLight());
    {
        const KV_Polygon copy = *floor; // only the polygon itself is a member
        EXPECT_FALSE(copy.isSmoothed() || copy.isLight());
    }
    // The end of the copy must not take the light away from the original.
    EXPECT_EQ(light->getRadiosityPolygon(), floor);
    mesh->deletePolygon(floor);
    EXPECT_TRUE(group->getSet().empty());
    EXPECT_EQ(light->getRadiosityPolygon(), nullptr);
}

TEST_F(PolygonTest, CopiesPropertiesIntoWorldSpace) {
    mesh->setPosition({10, 0, 0});
    M_Matrix3d turned;
    // A quarter turn about the x axis and a shift by 10, so neither the plane nor the texture
    // space can be right if taken over unchanged.
    mesh->setRotation(turned.makeRotation({1, 0, 0}, M_PI_2));
    KV_Polygon world;
    world.copyProperties(floor, false);
    // The same texture at the same places.
    for (const Vector& point : {Vector(1, 0, 1), {2, 0, 0}}) {
        const auto there = world.getUVSpace(0).project(mesh->worldTransform(point)),
                   here = floor->getUVSpace(0).project(point);
        EXPECT_NEAR((there - here).length(), 0, 1e-6);
        EXPECT_NEAR(world.distLocal(mesh->worldTransform(point)), 0, 1e-6);
    }
}

TEST_F(PolygonTest, TextureCoordinatesStayNearTheFirstRepeat) {
    const auto corner = [&](int i) { return floor->m_triangles[0].m_corners[i].texture; };
    M_PlanarSpace3d& space = floor->editUVSpace(0);
    // The texture runs along z in its first direction and along x in its second, so on the floor
    // both span 2 units from the offset.
    space = {{{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}, {}};
    space.offset = {5.2, -3.7};
    // The shift is by whole repeats, which leaves the picture in place: 5.2 - 6 = -0.8 and -1.7 +
    // 3 = 1.3.
    floor->calculateUVCoordinates();
    EXPECT_TRUE(floor->m_bUVRangesValid);
    EXPECT_NEAR(floor->m_uvMin[0].x, -0.8f, 1e-6); // 5.2 to 7.2, around 6.2
    EXPECT_NEAR(floor->m_uvMax[0].y, 1.3f, 1e-6);  // -3.7 to -1.7, around -2.7
    const M_Vector2Template<float> before = corner(2);
    floor->calculateUVCoordinates(); // the space has been shifted too
    EXPECT_NEAR((corner(2) - before).length(), 0, 1e-6);

    // Without triangles there is no range to centre, so the offset stays where the first call left
    // it.
    floor->m_triangles.clear();
    floor->calculateUVCoordinates();
    EXPECT_NEAR(space.offset.x, -0.8, 1e-9);
}

TEST_F(PolygonTest, MapsATextureFromAPlane) {
    mesh->setPosition({0, 7, 0});
    // From above, at a slant.
    const Vector down = Vector(1, -1, 0).normalize();
    // The first two axes are at right angles to the direction of the mapping, so a step along that
    // direction does not change the texture coordinates.
    const M_PlanarSpace3d plane({{0, 0, 2}, down ^ Vector(0, 0, 2), down}, {3, 9, 1});
    floor->m_bUVDirty = false;
    // This mapping looks along z, which lies in the plane of the floor. It is refused and leaves
    // the flag alone.
    floor->planarMap({{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {}});
    EXPECT_FALSE(floor->m_bUVDirty); // from the side there is nothing to see
    floor->planarMap(plane);
    EXPECT_TRUE(floor->m_bUVDirty);
    // A point gets what lies before it in the direction of the mapping.
    const Vector point(1, 0, 0.5);
    const auto there = plane.project(mesh->worldTransform(point) - down * 5),
               here = floor->getUVSpace(0).project(point);
    EXPECT_NEAR((there - here).length(), 0, 1e-9);
}

TEST_F(PolygonTest, Exits) {
    mesh->setPosition({5, 0, 0});
    const std::vector<Vector> outline = {
        {0, 0, 0}, {0, 0, 2}, {0, 2, 2}, {0, 2, 0}}; // two corners of the floor
    // The grid is in world space and the outline in that of the mesh: x = 5 out there is x = 0 in
    // here.
    M_PlanarSpace3d grid({{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {5, 0, 0});
    const std::size_t vertices = mesh->m_vertices.size();
    KV_Polygon* pair[2];
    for (int side = 0; side < 2; ++side) {
        KV_Polygon* exit = pair[side] = mesh->addPolygon();
        // An exit has no material, so createExitPolygon has to release this one; the use count is
        // back at 0 after the loop.
        exit->setMaterial(plain);
        exit->createExitPolygon(outline, side == 0, false, grid);
        EXPECT_EQ(exit->m_edges.size(), 4u);
        EXPECT_EQ(exit->m_normal, Vector(side ? 1 : -1, 0, 0));
        EXPECT_EQ(exit->m_pointOnPlane.x, 0);
        EXPECT_EQ(exit->getMaterial(), nullptr);
        EXPECT_NEAR(exit->calcArea(), 4, 1e-12);
    }
    // The first exit shares two corners with the floor and adds two; the second finds its four
    // corners already there.
    EXPECT_EQ(mesh->m_vertices.size(), vertices + 2);
    EXPECT_EQ(plain->getUseCount(), 0);

    // The link goes one way, so the second exit has no destination.
    pair[0]->m_pExitDestination = pair[1];
    auto* portal = mesh->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, "Hatch");
    portal->setPortalPolygon(pair[0]);
    EXPECT_EQ(pair[0]->getExitName(), "HATCH");
    EXPECT_EQ(pair[0]->getExitDestinationMesh(), mesh);
    EXPECT_EQ(pair[1]->getExitDestinationMesh(), nullptr);
    pair[0]->sealExit(lit);
    EXPECT_FALSE(pair[0]->isExitPolygon());
    EXPECT_EQ(pair[0]->getMaterial(), lit);
    pair[1]->sealExit(nullptr); // in a level without a default material, which is painted later
    for (const KV_Polygon* wall : pair) {
        const M_Matrix3d& picture = wall->getUVSpace(0).basis;
        EXPECT_LT(picture[1].y, 0) << "upside down";
        EXPECT_GT((picture[0] ^ picture[1]).dot(wall->m_normal), 0) << "mirrored";
    }
    // Sealing the exit has also taken it away from its portal.
    EXPECT_EQ(portal->getPortalPolygon(), nullptr);
    // It is no exit any more, so sealing it again changes nothing.
    pair[0]->sealExit(plain);
    EXPECT_EQ(pair[0]->getMaterial(), lit);
}

// Their plane goes onto round numbers only where the outline lies there, too.
TEST_F(PolygonTest, ExitsLieOnTheirPlane) {
    // The grid stands at 0.2494 both times. The outline decides: one at 0.2494 keeps the plane
    // there, one at 0.25 has it at exactly 0.25.
    for (const double at : {0.2494, 0.25}) {
        KV_Polygon* exit = mesh->addPolygon();
        exit->createExitPolygon({{at, 0, 0}, {at, 0, 2}, {at, 2, 2}, {at, 2, 0}}, true, false,
                                {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {0.2494, 0, 0}});
        EXPECT_EQ(exit->m_pointOnPlane.x, at);
        for (const Vector& corner : cornersOf(*exit)) EXPECT_EQ(corner.x, at);
    }
}

} // namespace
