/*
 * Builds small levels in an editor document, exports them and loads the result into the game's
 * runtime, to check that what was drawn is what the game gets. ContentTest sets up two rooms
 * joined by a doorway; a test then changes the document and calls exportLevel, which returns the
 * exported level as a string, or an empty one when the export has failed. Game is made from that
 * string and gives access to the loaded level. What the exporter says is gathered in lines, where
 * the tests look for warnings and errors. Document and messages are shared state within a test, so
 * a second export sees what the first one's steps have left.
 */
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/RigidBodyTrigger.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelMaterials.h"
#include "runtime/zonert/LevelMessages.h"
#include "runtime/zonert/LevelMirror.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "runtime/zonert/LevelTrigger.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/fsm/FSM.h"
#include "testkit/Source.h"
#include "zoneforge/export/tests/ExportedLevel.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Key;
using testing::Not;
using testing::StartsWith;

namespace {

// A room of ten by four by ten metres, and a closet behind it.
struct ContentTest : ExportedLevel {
    // By now the members below have been initialised, so both rooms exist and each has the outline
    // of the doorway in its wall. Connecting them is what makes the opening lead from one to the
    // other.
    ContentTest() { builder.connect(hall, closet, doorway); }

    // The category serves as the material's name as well, so messages show it twice, as in
    // "[Metal]/Metal". The export ends with an error at a category that the shared database lacks,
    // so tests that want a level must pass a known one. The picture is borrowed from the planks,
    // since a material without one causes a warning.
    KV_Material* addMaterial(const char* category) {
        KV_Material* const material = document.accessMaterials()->addCategory(category)->add();
        material->editName() = category;
        material->setDiffuseTextures(builder.planks->getDiffuseTextures());
        return material;
    }
    // Makes a model below the hall whose triangles all lie on top of each other: they share the
    // same three corners by index. That gives any number of triangles from three vertices. Callers
    // change the corners or indices afterwards for the shape they need.
    KV_LevelEntityTriMesh& addTriangles(int count, KV_Material* material) {
        auto* const mesh = hall.addNew<KV_LevelEntityTriMesh>(KV_TYPE_TRI_MESH, "Statue");
        mesh->accessVertices().resize(3);
        for (int i = 0; i < 3; ++i) {
            // Corner 0 is at (0, 0, 1), corner 1 at (1, 0, 1) and corner 2 at (0, 1, 1): a right
            // triangle in the plane z = 1, so the normal along z fits all three.
            mesh->accessVertices()[std::size_t(i)].m_position = {i == 1 ? 1.0 : 0.0, i == 2 ? 1.0 : 0.0, 1};
            mesh->accessVertices()[std::size_t(i)].m_normal = {0, 0, 1};
        }
        mesh->accessTriangles().resize(std::size_t(count));
        for (KV_TMTriangle& triangle : mesh->accessTriangles()) {
            triangle.setParent(mesh);
            triangle.setMaterial(material);
            for (int i = 0; i < 3; ++i) triangle.m_vertices[i] = i;
        }
        return *mesh;
    }
    // Detaches the entity before deleting it, so that its parent keeps no pointer to freed memory.
    // The caller's reference is dead afterwards, and so are hall or closet when they were passed
    // in.
    static void takeOut(KV_LevelEntity& entity) {
        entity.getParent()->remove(&entity);
        delete &entity;
    }
    // Looks a mesh up by the name of its state machine, which is the full path, such as
    // "::Hall::Lift". ADD_FAILURE marks the test as failed but lets it run on, so the result can
    // be null.
    static const X_LevelDynamicMesh* findMesh(const X_Level& level, const std::string& name) {
        for (int i = 0; i < level.getDynamicMeshCount(); ++i)
            if (level.getDynamicMesh(i)->getFSM()->getName() == name) return level.getDynamicMesh(i);
        ADD_FAILURE() << name;
        return nullptr;
    }

    // Members are initialised in the order of their declaration, and each of these needs the ones
    // above it: the rooms need builder and doorway, and builder needs the document of the base
    // class. The doorway lies at z = 10, where the hall ends and the closet begins, so the same
    // outline fits both rooms.
    RoomBuilder builder{document};
    const Doorway doorway{{5, 0, 10}, M_Vector3d::unitX()};
    KV_LevelEntityMesh& hall = *builder.addRoom("Hall", {0, 0, 0}, {10, 4, 10}, {doorway});
    KV_LevelEntityMesh& closet = *builder.addRoom("Closet", {0, 0, 10}, {10, 4, 12}, {doorway});
};

// Two rooms with a doorway, which someone has drawn in the editor.
TEST(DrawnRooms, AreAllThereInTheGame) {
    // This test loads a drawn level, so it takes the plain ExportedLevel without the two rooms
    // that ContentTest adds. The empty TestBody is there because a test fixture can't be created
    // without one.
    struct Drawn : ExportedLevel {
        void TestBody() override {}
    } fixture;
    KV_Document& document = fixture.document;
    R_MemoryFile file(testkit::source("zoneforge/export/tests/drawnrooms.lv2"), R_MemoryFile::FileMethod);
    document.load(file);
    // This first export is made for its warnings alone. It has to come before the polygons are
    // painted below, or there would be nothing to warn about.
    fixture.exportLevel();
    std::map<std::string, int> unpainted;
    KV_Material* const paint = RoomBuilder(document).plaster;
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons)
                if (!polygon.isExitPolygon()) {
                    // Adds 1 for a polygon without a material and 0 for others, and must come
                    // before the polygon is painted. A mesh gets its entry even if nothing is
                    // missing, and the loop below would then look for a warning with the count 0.
                    // So the drawn level needs an unpainted polygon in each mesh that has walls.
                    unpainted[KV_HierarchyUtils::getFullyQualifiedName(mesh)] += !polygon.getMaterial();
                    polygon.setMaterial(paint);
                }
    });
    for (const auto& [name, count] : unpainted)
        EXPECT_THAT(fixture.lines,
                    Contains("Warning: " + name +
                             ": polygons without a material are left out: " + std::to_string(count)));
    // The next check wants a warning to be absent, and the first export did give it.
    fixture.lines.clear();
    const ExportedLevel::Game game(fixture.exportLevel());
    EXPECT_THAT(fixture.lines, Not(Contains(HasSubstr("without a material")))) << "openings need none";
    ASSERT_TRUE(game.level.isConstructed());
    ASSERT_EQ(game.level.getRoomCount(), 2);
    EXPECT_EQ(game.level.getExitCount(), 2);
    for (int i = 0; i < 2; ++i) {
        const X_LevelRoom& room = *game.level.getRoom(i);
        const auto& mesh = dynamic_cast<KV_LevelEntityMesh&>(*fixture.find(room.getName().c_str()));
        unsigned drawn = 0, wanted = 0;
        for (int j = 0; j < room.getMesh()->getPrimitiveCount(); ++j)
            drawn += room.getMesh()->getTriangleMesh(j)->getTriangleCount();
        // A piece with n corners makes n - 2 triangles, so one with four corners counts as 2.
        // Openings have no material and aren't counted. The game may have more triangles than
        // this, but not fewer.
        for (const KV_Polygon& polygon : mesh.m_polygons)
            for (const KV_Triangle& piece : polygon.m_triangles)
                if (polygon.getMaterial()) wanted += unsigned(piece.size() - 2);
        EXPECT_GE(drawn, wanted);
        // Keeps the comparison above from passing because both sides are close to zero.
        EXPECT_GT(wanted, 10u);
        const X_LevelExit& exit = *game.level.getExit(i);
        // Going through an exit and back again must end at the same exit. An exit that led to
        // itself would pass this, too, so the next check wants the two exits to lead to different
        // rooms.
        EXPECT_EQ(game.level.getExit(exit.getDestinationExitIndex())->getDestinationExitIndex(), i);
        EXPECT_NE(exit.getDestinationRoomIndex(), game.level.getExit(1 - i)->getDestinationRoomIndex());
    }
}

// No room is left, so the exporter and the game both have to cope with empty lists.
TEST_F(ContentTest, AnEmptyLevelLoads) {
    takeOut(closet);
    takeOut(hall);
    const Game game(exportLevel());
    EXPECT_TRUE(game.level.isConstructed());
    EXPECT_EQ(game.level.getFSMCount(), 1) << "the player's";
}

// Its first triangle has no area, since a corner lies on a side.
TEST_F(ContentTest, AMirrorShowsAPictureAndReflects) {
    // The corner (3, 1) lies on the side from (2, 1) to (4, 1), so these three make a triangle
    // without area. The face hangs 0.1 in front of the hall's wall at z = 0.
    const M_Vector3d ring[] = {{2, 1, 0.1}, {3, 1, 0.1}, {4, 1, 0.1}, {4, 3, 0.1}, {2, 3, 0.1}};
    hall.addFace({std::rbegin(ring), std::rend(ring)}, addMaterial("Mirror"));
    const Game game(exportLevel());
    ASSERT_EQ(game.level.getMirrorCount(), 1);
    const X_LevelMirror& mirror = *game.level.getMirror(0);
    EXPECT_TRUE(mirror.getFresnel());
    EXPECT_EQ(game.level.getRoom(mirror.getRoomIndex())->getName(), "::Hall");
    // A normal taken from the triangle without area would have no direction, and this would fail.
    // Which of its two sides the plane faces is left open.
    EXPECT_NEAR(std::abs(mirror.getPlane().normal.z), 1, 1e-5);
    EXPECT_EQ(mirror.getBoundBoxMax(), M_Vector3(4, 3, 0.1f));
    for (const X_LevelMirror::Triangle& triangle : mirror.getGeometry())
        EXPECT_NE(mirror.getMap(triangle.material), nullptr);
}

// Three prefabs hold the same box. Two are of type "Barrel" and one is of type "BARREL", so upper
// and lower case must not matter for the sharing. Only the one at x = 6 has lightmaps.
TEST_F(ContentTest, EqualPartsOfPrefabsShareTheirGeometry) {
    for (const double x : {2, 4, 6}) {
        auto* const prefab = hall.addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Barrels");
        prefab->setPrefabType(x < 5 ? "Barrel" : "BARREL");
        prefab->setPosition({x, 0, 5});
        KV_LevelEntityMesh* const barrel = builder.addBox(*prefab->createPrefabContent(), "Barrel",
                                                          {-0.5, 0, -0.5}, {0.5, 1, 0.5}, builder.planks);
        barrel->makeDynamic(false);
        barrel->m_meshProperties.useLightmaps = x > 5;
        if (x > 5) builder.lightUp(*barrel, {{6, 3, 5}});
    }
    const Game game(exportLevel());
    ASSERT_EQ(game.level.getDynamicMeshCount(), 3);
    const X_LevelDynamicMesh& first = *game.level.getDynamicMesh(0);
    std::set<float> places;
    for (int i = 0; i < 3; ++i) {
        const X_LevelDynamicMesh& mesh = *game.level.getDynamicMesh(i);
        // Shape and midpoint are the same for all three, so the place has to come from the matrix
        // of each state machine. A box has six sides of two triangles, hence the 12.
        EXPECT_EQ(mesh.getRigidBody()->getGeometry(0), first.getRigidBody()->getGeometry(0));
        EXPECT_EQ(mesh.getMeshMidpoint(), first.getMeshMidpoint());
        ASSERT_EQ(mesh.getMesh()->getPrimitiveCount(), 1);
        EXPECT_EQ(mesh.getMesh()->getTriangleMesh(0)->getTriangleCount(), 12u);
        // The box reaches from -0.5 to 0.5 around its prefab's origin, so its midpoint lands on
        // the prefab's own x: 2, 4 or 6. A set is used because the game may list the meshes in
        // another order than they were made. Whole numbers this small are exact as float, so no
        // tolerance is needed.
        places.insert((mesh.getMeshMidpoint() * mesh.getFSM()->getMatrix()).x);
    }
    EXPECT_EQ(places, (std::set<float>{2, 4, 6}));
    const auto lightOf = [&](int i) {
        const P_TriangleMesh& mesh = *game.level.getDynamicMesh(i)->getMesh()->getTriangleMesh(0);
        return mesh.getVertexBuffer().getTextureCoordinate(1, 0);
    };
    // Sharing ends at the light: the barrel with lightmaps needs its own coordinates, while the
    // two without have equal ones.
    EXPECT_NE(lightOf(0), lightOf(1)) << "the game lights those without lightmaps";
    EXPECT_EQ(lightOf(1), lightOf(2));
}

// One may have been changed in the level, or be older than the prefab's file.
TEST_F(ContentTest, UnequalPartsOfPrefabsKeepTheirOwn) {
    // The first and the last gate are equal and the middle one is twice as high, though all have
    // the same type and names. So the type alone must not decide what is shared. The indices below
    // hold for a reversed order of the meshes as well.
    for (const double height : {1, 2, 1}) {
        auto* const prefab = hall.addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Gate");
        prefab->setPrefabType("Gate");
        builder.addBox(*prefab->createPrefabContent(), "Wing", {0, 0, 0}, {1, height, 0.2}, builder.planks)
            ->makeDynamic(false);
    }
    const Game game(exportLevel());
    ASSERT_EQ(game.level.getDynamicMeshCount(), 3);
    const auto shapeOf = [&](int i) { return game.level.getDynamicMesh(i)->getRigidBody()->getGeometry(0); };
    EXPECT_NE(shapeOf(0), shapeOf(1));
    EXPECT_EQ(shapeOf(0), shapeOf(2));
}

// Keyframes that are gone, as in levels that an older editor has damaged.
TEST_F(ContentTest, AWayKeepsItsPlacesWithoutItsKeyframes) {
    KV_LevelEntityMesh* const lift = builder.addBox(hall, "Lift", {1, 0, 1}, {2, 0.2, 2}, builder.planks);
    lift->makeDynamic(false);
    const std::string below = lift->getDefaultKeyframe();
    // A keyframe keeps the place that the lift has when it is added, so the lift is moved up by 3
    // first. Going back to the default keyframe afterwards matters, since the start is read from
    // the lift's position below.
    lift->setPosition(lift->getPosition() + M_Vector3d(0, 3, 0));
    lift->addKeyframe("above");
    lift->gotoKeyframe(below);
    std::unique_ptr<KV_MeshAnimation> rise = lift->accessAnimations()->allocate();
    rise->setStartFrame(below);
    rise->setEndFrame("above");
    rise->setLength(2);
    rise->updateAllGraphs();
    lift->accessAnimations()->insert("rise", std::move(rise));
    const M_Vector3 start(lift->getWorldPosition());

    // The undamaged round must come first, because the erased keyframes don't come back. In the
    // second round the animation still names both of them, and the same places are expected.
    for (const bool damaged : {false, true}) {
        SCOPED_TRACE(damaged);
        if (damaged)
            for (const std::string& name : {below, std::string("above")})
                lift->accessKeyframes()->erase(name);
        const Game game(exportLevel());
        const X_LevelDynamicMesh* const mesh = findMesh(game.level, "::Hall::Lift");
        ASSERT_NE(mesh, nullptr);
        EXPECT_LT((mesh->getFSM()->getMatrix().translation - start).length(), 1e-5);
        const X_LevelDynamicMeshAnimation& way = *mesh->getAnimation(0);
        EXPECT_LT((way.getMatrixAt(0).translation - start).length(), 1e-5);
        // The way rises by 3 in a length of 2, so it is at 1.5 after 1. This place lies between
        // the keyframes and is calculated, hence the wider tolerance than at the two ends.
        EXPECT_LT((way.getMatrixAt(1).translation - start - M_Vector3(0, 1.5f, 0)).length(), 1e-3);
        EXPECT_LT((way.getMatrixAt(2).translation - start - M_Vector3(0, 3, 0)).length(), 1e-5);
    }
}

// What hangs on something that moves stands in the game where the editor shows it.
TEST_F(ContentTest, WhatIsCarriedKnowsItsCarrier) {
    // Hall, wagon and lever each have a rotation of their own, and the lever turns around another
    // axis than the others. Rotations around different axes can't be swapped, so matrices
    // multiplied in the wrong order would show.
    hall.setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.3));
    hall.setPosition({1, 0, -2});
    KV_LevelEntityMesh* const wagon = builder.addBox(hall, "Wagon", {2, 0, 2}, {4, 1, 3}, builder.planks);
    wagon->setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.5));
    wagon->makeDynamic(false);
    KV_LevelEntityMesh* const lever =
        builder.addBox(*wagon, "Lever", {0, 1, 0}, {0.1, 2, 0.3}, builder.planks);
    lever->setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitX(), 0.4));
    lever->makeDynamic(false);

    const Game game(exportLevel());
    for (KV_LevelEntityMesh* mesh : {wagon, lever}) {
        const X_LevelDynamicMesh* const found = findMesh(game.level, mesh->getQualifiedName().c_str());
        ASSERT_NE(found, nullptr);
        // Starts with an inverted box, so that the first corner replaces both ends on each axis.
        // The corners are read in the mesh's own space, without its place in the level.
        M_Vector3d min(1e9, 1e9, 1e9), max = -min;
        for (const KV_Polygon& polygon : mesh->m_polygons)
            for (const KV_Edge& edge : polygon.m_edges)
                for (int axis = 0; axis < 3; ++axis) {
                    min[axis] = std::min(min[axis], edge.getLocal(0)[axis]);
                    max[axis] = std::max(max[axis], edge.getLocal(0)[axis]);
                }
        // Where the editor has the mesh in the level, through all of its parents. The midpoint is
        // compared twice: alone, in the mesh's own space, and after the game's matrix has moved it
        // into the level. Errors in the two that cancel out are found that way.
        const M_Matrix4x3d place(mesh->getWorldRotation(), mesh->getWorldPosition());
        EXPECT_LT((found->getMeshMidpoint() - M_Vector3((min + max) / 2)).length(), 1e-5);
        EXPECT_LT(
            (found->getMeshMidpoint() * found->getFSM()->getMatrix() - M_Vector3((min + max) / 2 * place))
                .length(),
            1e-5);
    }
    const X_LevelFSM& carried = *findMesh(game.level, "::Hall::Wagon::Lever")->getFSM();
    const X_LevelFSM& carrier = *findMesh(game.level, "::Hall::Wagon")->getFSM();
    ASSERT_EQ(carried.getParentDynamicMeshFSM(), &carrier);
    // A point with three different coordinates, so that mixed-up axes show. It must land on the
    // same spot whether it goes through the carrier or straight through the carried mesh's own
    // matrix. The matrix on the left is applied first.
    const M_Vector3 tip(0.1f, 0.2f, 0.3f);
    EXPECT_LT((tip * carried.getObjectToParent() * carrier.getMatrix() - tip * carried.getMatrix()).length(),
              1e-5);
}

// Neither on where a wagon with all that it carries is shown, nor on anything else of the view.
TEST_F(ContentTest, DoesNotDependOnWhatTheEditorShows) {
    KV_LevelEntityMesh* const wagon = builder.addBox(hall, "Wagon", {1, 0, 1}, {2, 1, 2}, builder.planks);
    KV_Material* const layered = addMaterial("Wood");
    layered->setDetailTexture(builder.planks->getDiffuseTextures().front());
    layered->setLightTexture(builder.planks->getDiffuseTextures().front());
    layered->setBlendType(BLEND_DETAIL);
    for (KV_Polygon& side :
         builder.addBox(*wagon, "Crate", {1.1, 1, 1.1}, {1.4, 1.3, 1.4}, layered)->m_polygons) {
        side.addUVSpace(2);
        side.editUVSpace(0).offset = {5.3, -7.1};
    }
    builder.addBox(*wagon, "Glass", {1.6, 1, 1.1}, {1.7, 1.4, 1.8}, addMaterial("Mirror"));
    builder.addBox(*wagon, "Lever", {1.8, 1, 1.8}, {1.9, 1.5, 1.9}, builder.planks)->makeDynamic(false);
    KV_LevelEntityMesh* const step = builder.addBox(*wagon, "Step", {1, 1, 1}, {2, 2, 2}, builder.planks);
    step->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    step->createFSM();
    // All of these stand on the same spot of the wagon. So whichever of them is found by the name
    // "Carried" later tells the place of them all.
    for (const int type : {KV_TYPE_TRIGGER, KV_TYPE_WAYPOINT, KV_TYPE_JUMPPOINT, KV_TYPE_ITEM, KV_TYPE_ENEMY,
                           KV_TYPE_DYN_POINTLIGHT, KV_TYPE_FLARE, KV_TYPE_FSM})
        wagon->addNew(type, "Carried")->setPosition({0.1, 0.7, 0.3});
    // Regrouping goes by where a mesh stands, so the wagon would change its room if the export
    // used the place that the editor shows.
    wagon->accessGeneralProperties()->exportRegroupingEnabled = true;
    const M_Matrix4x3d away({M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.7)}, {3.3, 0.1, 11.1});
    builder.letMove(*wagon, "away", away, "leave", "return"); // into the closet
    document.accessPreferences()->setRenderingMode(RM_LIGHT_LAYER_ONLY);
    const std::string exported = exportLevel();
    // Failed exports all return an empty string and would be equal to each other, so the
    // comparisons below prove something only if this one holds.
    ASSERT_NE(exported, "") << testing::PrintToString(lines);

    // The wagon is now shown in the closet, and a waypoint is put exactly where the carried ones
    // appear to be. If the export took the shown places, it would complain about nodes that are
    // too close. The wagon's real place is that of its default keyframe, in the hall.
    wagon->gotoKeyframe("away");
    closet.addNew(KV_TYPE_WAYPOINT, "Waiting")
        ->setPosition(find("::Hall::Wagon::Carried")->getWorldPosition());
    const std::string shownAway = exportLevel();
    EXPECT_THAT(lines, Not(Contains("Following nodes are too close to another node:")));
    wagon->gotoKeyframe(wagon->getDefaultKeyframe());
    // Comparing inside EXPECT_TRUE keeps the contents of two whole levels out of the message when
    // they differ.
    EXPECT_TRUE(exportLevel() == shownAway);
    // Without the extra waypoint the document holds the same level as at the first export, so the
    // last comparison can be made with that one.
    takeOut(*find("::Closet::Waiting"));

    document.accessSelection()->add(&closet);
    document.accessKVCamera()->setPosition(1, 2, 3);
    document.accessPreferences()->setRenderingMode(RM_DIFFUSE_ONLY);
    document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        entity->setVisible(false);
        entity->setExpanded(true);
    });
    EXPECT_TRUE(exportLevel() == exported);
}

// Glowing surfaces have none. Those that reflect are solid, here as in the editor.
TEST_F(ContentTest, ReflectingSurfacesKeepTheirLightmap) {
    // Both materials are blended by adding and have a reflection texture. They differ only in
    // whether the reflection is used, so that alone must decide about the lightmap.
    for (const bool reflects : {false, true}) {
        KV_Material* const material = addMaterial("Metal");
        material->setBlendType(BLEND_ADD);
        material->setReflectionTexture(builder.plaster->getDiffuseTextures().front());
        material->setUsesReflection(reflects);
        builder.addBox(hall, reflects ? "Solid" : "Glowing", {2, 1, 2}, {3, 2, 3}, material)
            ->makeDynamic(false);
    }
    const Game game(exportLevel());
    const auto hasLightmap = [&](const char* name) {
        const P_Material& material =
            *findMesh(game.level, name)->getMesh()->getPrimitiveInstance(0)->getMaterial();
        // The count is asked first, since a material with one texture has none at index 1.
        return material.getTextureCount() > 1 && material.getTexture(1);
    };
    EXPECT_FALSE(hasLightmap("::Hall::Glowing"));
    EXPECT_TRUE(hasLightmap("::Hall::Solid"));
}

// The frames of a picture that moves follow each other, also when other materials show some of them alone.
// Each of two equal things shows its own frame.
TEST_F(ContentTest, MovingPicturesShowTheirFrames) {
    KV_Material* const fire = addMaterial("Concrete");
    std::vector<KV_Texture*> frames;
    for (KV_Material* material : {builder.plaster, builder.bricks, builder.lamp})
        frames.push_back(material->getDiffuseTextures().front());
    fire->setDiffuseTextures(frames);
    // More than fits into the 8 bits that 255 suggests: the rate has to be cut off at the top,
    // since 1000 would otherwise wrap around to 232.
    fire->setFramerate(1000);
    for (int i = 0; i < 2; ++i) {
        auto* const prefab = hall.addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Lantern");
        prefab->setPrefabType("Lantern");
        KV_LevelEntityMesh* const handle =
            builder.addBox(*prefab->createPrefabContent(), "Handle", {2, 2, 2}, {3, 2.1, 3}, builder.planks);
        handle->makeDynamic(false);
        // The flame isn't dynamic itself, so it becomes a part of the handle's mesh. That is why
        // two lanterns give two dynamic meshes and not four.
        builder.addBox(*handle, "Flame", {2, 1, 2}, {3, 2, 3}, fire);
    }

    const Game game(exportLevel());
    ASSERT_EQ(game.level.getDynamicMeshCount(), 2);
    // Returns the name of the first picture that isn't the planks of the handle, which leaves the
    // flame's. It is read from the material at the time of the call, so it follows the current
    // frame.
    const auto pictureOf = [&](int lantern) {
        P_VirtualObject& mesh = *game.level.getDynamicMesh(lantern)->getMesh();
        for (int i = 0; i < mesh.getPrimitiveCount(); ++i) {
            const std::string name = mesh.getPrimitiveInstance(i)->getMaterial()->getTexture(0)->getName();
            if (!name.ends_with("planks.dds")) return name;
        }
        return std::string();
    };
    for (const int lantern : {0, 1}) {
        const X_LevelMesh& mesh = *game.level.getDynamicMesh(lantern)->getLevelMesh();
        ASSERT_EQ(mesh.getTextureAnimationFrameCount(), 3);
        EXPECT_EQ(mesh.getTextureAnimationFPS(), 255) << "the most that the game knows";
    }
    for (unsigned char i = 0; i < 3; ++i) {
        // Only the first lantern is changed. The second must stay at frame 0, though both are
        // equal prefabs that could share what they have.
        game.level.getDynamicMesh(0)->getLevelMesh()->setTextureAnimationFrame(i);
        EXPECT_EQ(pictureOf(0), std::string("LDB: ") + frames[i]->name().GetString());
        EXPECT_EQ(pictureOf(1), std::string("LDB: ") + frames[0]->name().GetString());
    }
}

// Regrouped meshes belong to the room that they stand in, if the game has it.
TEST_F(ContentTest, RegroupedMeshesMoveToTheirRoom) {
    // The crate belongs to the hall in the document, but from z = 10.5 to 11.5 it stands in the
    // closet.
    KV_LevelEntityMesh* const crate =
        builder.addBox(hall, "Crate", {2, 0, 10.5}, {3, 1, 11.5}, builder.planks);
    crate->accessGeneralProperties()->exportRegroupingEnabled = true;
    const auto countTriangles = [](const X_Level& level) {
        std::map<std::string, unsigned> counts;
        for (int i = 0; i < level.getRoomCount(); ++i)
            for (int j = 0; j < level.getRoom(i)->getMesh()->getPrimitiveCount(); ++j)
                counts[level.getRoom(i)->getName()] +=
                    level.getRoom(i)->getMesh()->getTriangleMesh(j)->getTriangleCount();
        return counts;
    };
    // The temporary Game lives until the end of the statement, long enough for the counting, and
    // the result is a copy. Both rooms are boxes with one doorway and have equally many triangles,
    // so the closet is ahead by the 12 of the crate.
    const auto whole = countTriangles(Game(exportLevel()).level);
    EXPECT_EQ(whole.at("::Closet"), whole.at("::Hall") + 12);

    document.accessSelection()->clear();
    document.accessSelection()->add(&hall);
    document.accessSelection()->add(crate);
    // With "-p" only the selected hall and crate are exported. The closet is missing, so the crate
    // stays with the hall and adds its 12 triangles there, and the wall that fills the doorway
    // adds more.
    const auto part = countTriangles(Game(exportLevel({"-p"})).level);
    EXPECT_EQ(part.size(), 1u);
    EXPECT_GT(part.at("::Hall"), whole.at("::Hall") + 12) << "and the doorway is closed";
    closet.accessGeneralProperties()->excludedFromGame = true;
    // Leaving the closet out of the game has to give the same as not selecting it.
    EXPECT_EQ(countTriangles(Game(exportLevel()).level), part);
}

// The floor of the hall is the ceiling of the cellar, so a lamp at y = 0 touches both rooms. Its
// parent decides: the hall's lamp stays in the hall, while the closet's lamp, which isn't in its
// own room, goes to the cellar.
TEST_F(ContentTest, ARegroupedLampOnTheFloorStaysInItsRoom) {
    builder.connect(hall, *builder.addRoom("Cellar", {0, -4, 0}, {10, 0, 10}, {}),
                    {{8, 0, 8}, {9, 0, 8}, {9, 0, 9}, {8, 0, 9}});
    for (KV_LevelEntity* const parent : {&hall, &closet}) {
        KV_LevelEntity* const lamp = parent->addNew(KV_TYPE_DYN_POINTLIGHT, "Lamp");
        // Positions are relative to the parent, so the point is converted to put both lamps on the
        // same spot of the level.
        lamp->setPosition(parent->worldToObject({2, 0, 2}));
        lamp->accessGeneralProperties()->exportRegroupingEnabled = true;
    }
    const Game game(exportLevel());
    std::vector<std::string> rooms;
    for (int i = 0; i < game.level.getPointLightCount(); ++i)
        rooms.push_back(game.level.getRoom(game.level.getPointLight(i)->getRoomIndex())->getName());
    EXPECT_THAT(rooms, testing::UnorderedElementsAre("::Hall", "::Cellar")) << "others hang from its ceiling";
}

// Without the category "Default" a material of the room's own must do. Water or a barrier would not.
TEST_F(ContentTest, ADoorwayIntoAnExcludedRoomIsWall) {
    closet.accessGeneralProperties()->excludedFromGame = true;
    // The first two polygons of the hall get the unsuitable materials, so a search that took the
    // first one it met would choose water.
    auto polygon = hall.m_polygons.begin();
    for (const char* category : {"Water", "Barrier"}) (polygon++)->setMaterial(addMaterial(category));
    // The order matters: the first round renames "Default" to itself, and so the second round
    // still finds it and turns it into "Metal". From then on there is no category "Default".
    for (const char* category : {"Default", "Metal"}) {
        SCOPED_TRACE(category);
        document.accessMaterials()->find("Default")->editName() = category;
        const Game game(exportLevel());
        ASSERT_EQ(game.level.getRoomCount(), 1);
        const X_LevelRoom& room = *game.level.getRoom(0);
        // The line test sees only bodies that are in the world. They have to be taken out again
        // before this round's Game is destroyed, and the wall of the first round would otherwise
        // block the line in the second. The check between is an EXPECT, so a failure doesn't skip
        // that.
        for (int i = 0; i < room.getRigidBodyCount(); ++i) room.getRigidBody(i)->addToWorld({});
        // The line runs from z = 9 to z = 11 through the middle of the doorway at x = 5, so it is
        // blocked only if the opening has been filled.
        constexpr unsigned Player = 2;
        EXPECT_FALSE(X_LineSegmentTest::getInstance()->hasLineOfSight({{5, 1, 9}, {5, 1, 11}}, Player, 0,
                                                                      nullptr, nullptr));
        for (int i = 0; i < room.getRigidBodyCount(); ++i) room.getRigidBody(i)->removeFromWorld();
    }
}

// Cutting a room along a plane that passes a corner leaves such faces. Fine models have them, too, and so has
// the box around a flat one.
TEST_F(ContentTest, AFaceOfOneMillimetreKeepsNoLevelFromTheGame) {
    hall.addFace({{2, 1, 2}, {2.001, 1, 2}, {2, 1.001, 2}}, builder.bricks);
    KV_LevelEntityTriMesh& leaf = addTriangles(2, builder.planks);
    // The second triangle now has the corners 0, 1 and 0, and so no area. The whole model lies in
    // the plane z = 1, so the box around it has no depth.
    leaf.accessTriangles()[1].m_vertices[2] = 0;
    KV_MeshProperties properties;
    properties.setBoundingBoxHull(true);
    leaf.setMeshProperties(properties);
    EXPECT_NE(exportLevel(), "") << testing::PrintToString(lines);
}

// The game makes it from its corners, and reads no level with one that is thinner than a millimetre.
TEST_F(ContentTest, WhatMovesMayBeSmallButNotFlat) {
    // Its edges are 0.0012 long, just above the limit of a millimetre.
    KV_LevelEntityMesh* thing =
        builder.addBox(hall, "Bead", {2, 1, 2}, {2.0012, 1.0012, 2.0012}, builder.planks);
    thing->makeDynamic(false);
    KV_LevelEntityTriMesh& cone = addTriangles(6, builder.planks);
    cone.setDynamic(true);
    cone.createFSM();
    std::vector<KV_TMVertex>& corners = cone.accessVertices();
    corners.resize(5, corners.front());
    corners[3].m_position = corners[4].m_position = {0.3, 0.3, 2}; // its tip, twice
    // The first four triangles form a closed body with three corners below and the tip above. The
    // last two use both copies of the tip and have no area, which must not keep the body from
    // being accepted.
    constexpr int sides[][3] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}, {0, 3, 4}, {1, 4, 3}};
    for (std::size_t i = 0; i < 6; ++i) std::ranges::copy(sides[i], cone.accessTriangles()[i].m_vertices);
    const Game game(exportLevel());
    EXPECT_EQ(game.level.getDynamicMeshCount(), 2);

    // The card is 0.0005 thick, below the limit. Bead and cone are still there and have just been
    // exported, so the failure is due to the card.
    thing = builder.addBox(hall, "Card", {2, 1, 2}, {3, 2, 2.0005}, builder.planks);
    thing->makeDynamic(false);
    EXPECT_EQ(exportLevel(), "");
    EXPECT_THAT(lines, Contains("- vertices are coplanar"));
    EXPECT_THAT(lines, Contains(StartsWith("...left out"))) << "the ways of enemies take long";
}

// The rooms end at a height of 4 and the trigger is at 50, so regrouping finds no room for it.
TEST_F(ContentTest, AThingOutsideOfAllRoomsIsToldBeforeTheLongCalculation) {
    KV_LevelEntity& trigger = *hall.addNew(KV_TYPE_TRIGGER, "Lost");
    trigger.accessGeneralProperties()->exportRegroupingEnabled = true;
    trigger.setPosition({0, 50, 0});
    EXPECT_EQ(exportLevel(), "");
    EXPECT_THAT(lines, AllOf(Contains("::Hall::Lost"), Contains(StartsWith("...left out"))));
}

TEST_F(ContentTest, ACornerBeyondAllNumbersIsTold) {
    // Refers into the model's list of vertices, so the list must not be resized while the loop
    // uses it.
    double& x = addTriangles(1, builder.planks).accessVertices().front().m_position.x;
    // The first is too large for a float and the second fits into one but is far from any room.
    // The third compares as false with everything, so a check that only asks whether a value is
    // above a limit would let it through.
    for (const double damaged : {1e300, 1e7, std::nan("")}) {
        x = damaged;
        // Each round expects the same message, which would already be there from the round before.
        lines.clear();
        EXPECT_EQ(exportLevel({"-x"}), "");
        EXPECT_THAT(lines, Contains(StartsWith("::Hall has corners"))) << damaged;
    }
}

// The game counts a material's vertices in 16 bits.
TEST_F(ContentTest, TooManyVerticesAreToldAndLeftOut) {
    // Every triangle takes three vertices of its own in the game, so 21845 triangles need 65535,
    // exactly the limit. The material is used by nothing else in the level, which would add to the
    // count.
    constexpr int Most = 65535 / 3;
    KV_LevelEntityTriMesh& statue = addTriangles(Most, addMaterial("Metal"));
    KV_MeshProperties properties = statue.getMeshProperties();
    properties.collisions = false;
    statue.setMeshProperties(properties);
    const auto countMost = [](const X_Level& level) {
        unsigned most = 0;
        for (int room = 0; room < level.getRoomCount(); ++room)
            for (int i = 0; i < level.getRoom(room)->getMesh()->getPrimitiveCount(); ++i)
                most = std::max(
                    most, unsigned(level.getRoom(room)->getMesh()->getTriangleMesh(i)->getTriangleCount()));
        return most;
    };
    {
        const Game game(exportLevel());
        ASSERT_TRUE(game.level.isConstructed());
        EXPECT_EQ(countMost(game.level), unsigned(Most));
    }
    // One triangle more makes 65538 vertices. The plain export then fails, while "-x" gives a
    // level in which the surplus is missing and the count is back at the limit.
    statue.accessTriangles().push_back(statue.getTriangles().back());
    EXPECT_EQ(exportLevel(), "");
    EXPECT_THAT(lines, Contains("Some of the objects didn't fit into vertex buffer."));
    EXPECT_THAT(lines, Contains(StartsWith("::Hall: ")));
    const Game game(exportLevel({"-x"}));
    EXPECT_EQ(countMost(game.level), unsigned(Most));
}

// It counts much else in 16 bits, too.
TEST_F(ContentTest, MoreThanTheGameCanCountEndsTheExport) {
    // The loop includes 65535 and so adds 65536 nodes, one too many. Here "-x" doesn't help,
    // unlike with too many vertices.
    for (int i = 0; i <= 65535; ++i) hall.addNew(KV_TYPE_AI_NODE, "Node");
    EXPECT_EQ(exportLevel({"-x"}), "");
    EXPECT_THAT(lines, Contains("The level has 65536 waypoints and nodes (max 65535)"));
}

TEST_F(ContentTest, MaterialsThatTheDatabaseLacksEndTheExport) {
    KV_LevelEntityTriMesh& statue = addTriangles(1, addMaterial("Cheese"));
    for (const bool ofPolygon : {false, true}) {
        if (ofPolygon) {
            // The model has to go, so that the error in the second round can only come from the
            // room's polygon. It isn't touched again afterwards.
            takeOut(statue);
            hall.m_polygons.front().setMaterial(addMaterial("Cheese"));
        }
        lines.clear();
        EXPECT_EQ(exportLevel(), "");
        EXPECT_EQ(result, 1);
        EXPECT_THAT(lines, Contains("Error: Could not find material category [Cheese] from shared DB"));
    }
}

// Messages name events and states as the editor shows them.
TEST_F(ContentTest, HandlersKeepTheBracketsInTheirNames) {
    KV_LevelEntity* const entity = hall.addNew(KV_TYPE_FSM, "Machine");
    entity->createFSM();
    entity->accessFSM()->addState("half (open)");
    entity->accessFSM()->addCustomEvent("open (2) now");
    const Game game(exportLevel());
    const X_LevelFSM* machine = nullptr;
    for (int i = 0; i < game.level.getFSMCount(); ++i)
        if (game.level.getFSM(i)->getName() == std::string("::Hall::Machine")) machine = game.level.getFSM(i);
    ASSERT_NE(machine, nullptr);
    EXPECT_THAT(machine->getStates(), Contains("half (open)"));
    // Handlers are looked up by state in one list and by event in the other. Names cut off or
    // split at a bracket would be missing here.
    EXPECT_THAT(X_LevelMessages::readHandlers(machine->getSwitchMessagesID()), Contains(Key("half (open)")));
    EXPECT_THAT(X_LevelMessages::readHandlers(machine->getSendMessagesID()), Contains(Key("open (2) now")));
}

// The same material is used in two rooms with different lightmaps, yet the warning must appear
// exactly once. A missing picture doesn't stop the export.
TEST_F(ContentTest, MaterialsWithoutAPictureAreNamedOnce) {
    KV_Material* const bare = addMaterial("Metal");
    bare->setDiffuseTextures(std::vector<KV_Texture*>());
    for (KV_LevelEntityMesh* room : {&hall, &closet}) // which have a lightmap each
        room->m_polygons.front().setMaterial(bare);
    EXPECT_NE(exportLevel(), "");
    EXPECT_EQ(std::ranges::count(lines, "Warning: Material [Metal]/Metal has no picture; "
                                        "the level shows a placeholder."),
              1);
}

// A trigger is as large as the box around its mesh where that is asked for.
TEST_F(ContentTest, TriggersOfMeshesHaveTheirShapeOrABox) {
    // Four corners and the four triangles between them, so the body is closed and clearly differs
    // from its box.
    const M_Vector3d pyramid[] = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 0}};
    constexpr int faces[][3] = {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {1, 3, 2}};
    for (const char* name : {"Plain", "Boxed", "Empty"}) {
        auto* const mesh = hall.addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, name);
        for (const auto& [a, b, c] : faces)
            mesh->addFace({pyramid[a], pyramid[b], pyramid[c]}, builder.planks);
        mesh->setPosition({5, 1, 5});
        mesh->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
        mesh->createFSM();
        // The first letter of the name chooses the case: "Boxed" asks for the box, "Empty" has no
        // collisions and "Plain" keeps its own shape.
        mesh->m_meshProperties.setBoundingBoxHull(name[0] == 'B');
        mesh->m_meshProperties.collisions = name[0] != 'E';
    }
    const Game game(exportLevel());
    ASSERT_EQ(game.level.getTriggerCount(), 3);
    std::map<std::string, int> pieces;
    for (int i = 0; i < 3; ++i) {
        const X_LevelTrigger& trigger = *game.level.getTrigger(i);
        // Collected by name, so the order of the triggers in the game doesn't matter. The one
        // without collisions is still a trigger with a body, but one of 0 pieces.
        pieces[trigger.getFSM()->getName()] = trigger.getRigidBody()->getGeometryCount();
        for (int j = 0; j < trigger.getRigidBody()->getGeometryCount(); ++j)
            EXPECT_EQ(trigger.getRigidBody()->getGeometry(j)->getCollisionMask(), 0x2000000u);
    }
    EXPECT_EQ(pieces,
              (std::map<std::string, int>{{"::Hall::Boxed", 2}, {"::Hall::Empty", 0}, {"::Hall::Plain", 1}}));
}

} // namespace
