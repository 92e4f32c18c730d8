/*
 * Checks that a mesh keeps its ties to exits, lightmaps, groups and its state machine right while
 * it is copied, changed and deleted. Several tests do what undo does: copy the mesh, change it,
 * and assign the copy back into the same object. Such an assignment makes new polygons, so they
 * are then looked up by number and not by an old pointer. An exit has its partner in another mesh,
 * whose pointer must follow as well.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

class MeshModelTest : public MeshFixture {
protected:
    // This sets one side only, so a working exit takes a second call with the polygons exchanged.
    // Both sides may have the same name if they lie in different meshes.
    void addExit(KV_Polygon* polygon, KV_Polygon* partner, const char* name) {
        polygon->m_pExitDestination = partner;
        polygon->m_type = KV_Polygon::PT_EXIT;
        polygon->getParent()->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, name)->setPortalPolygon(polygon);
    }
};

TEST_F(MeshModelTest, AddsFinishedFaces) {
    KV_Material* material = document.accessMaterials()->addCategory("Walls")->add();
    // The first three corners do not suffice for the normal. In the ring that turns in, they go
    // along (1, 0, 0) and then (0, 0, 1), whose cross product points down although the face looks
    // up; in the last ring they lie on one line. The first of those has an area of 3 by 1 plus 2
    // by 1, which is 5.
    const struct {
        std::vector<Vector> ring;
        Vector normal, right;
        double area;
    } cases[] = {
        {{{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}}, {0, 1, 0}, {1, 0, 0}, 4},
        {{{2, 1, 0}, {2, 1, 2}, {0, 1, 2}, {0, 1, 0}}, {0, -1, 0}, {1, 0, 0}, 4},
        {{{0, 0, 5}, {0, 3, 5}, {4, 3, 5}, {4, 0, 5}}, {0, 0, -1}, {1, 0, 0}, 12},
        {{{0, 0, 0}, {0, 3, 4}, {1, 3, 4}, {1, 0, 0}}, {0, 0.8, -0.6}, {1, 0, 0}, 5},
        // The ring turns in at its first corner, and runs on straight there.
        {{{0, 0, 1}, {1, 0, 1}, {1, 0, 2}, {3, 0, 2}, {3, 0, 0}, {0, 0, 0}}, {0, 1, 0}, {1, 0, 0}, 5},
        {{{0, 0, 0}, {0, 0, 1}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}}, {0, 1, 0}, {1, 0, 0}, 4},
    };
    for (const auto& is : cases) {
        SCOPED_TRACE(&is - cases);
        const KV_Polygon* face = mesh->addFace(is.ring, material);
        EXPECT_EQ(cornersOf(*face), is.ring);
        EXPECT_LT((face->m_normal - is.normal).length(), 1e-12);
        EXPECT_LT((face->getUVSpace(0).basis[0] - is.right).length(), 1e-12);
        EXPECT_NEAR(face->getUVSpace(0).basis.determinant(), 1, 1e-12); // or it would be a mirror image
        EXPECT_NEAR(face->calcArea(), is.area, 1e-12);
        EXPECT_EQ(face->getMaterial(), material);
    }
    // Corners on a single line have no plane. The exception is thrown as a pointer, and the count
    // below shows that no half-made polygon stays behind.
    EXPECT_THROW(mesh->addFace({{0, 0, 0}, {1, 1, 1}, {3, 3, 3}}), M_PlanarSpace3Exception_Singular*);
    EXPECT_EQ(mesh->m_polygons.size(), std::size(cases));
    EXPECT_TRUE(messages.empty());
}

TEST_F(MeshModelTest, NamesExits) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    EXPECT_EQ(mesh->getNextExitName(), "Exit0");

    addExit(faces[0], faces[1], "Exit0");
    addExit(faces[1], faces[0], "Exit2");
    // The lowest free number is taken, so the gap between 0 and 2 is filled first. Looking up a
    // name ignores case.
    EXPECT_EQ(mesh->getNextExitName(), "Exit1");
    EXPECT_EQ(mesh->findExit("EXIT2"), faces[1]);
    EXPECT_EQ(mesh->findExit("Exit1"), nullptr);
    EXPECT_EQ(mesh->getExitList().size(), 2u);
    EXPECT_FALSE(mesh->hasExits()); // both lead back into the same mesh
}

TEST_F(MeshModelTest, AssignmentKeepsExitsOfOtherRoomsAlive) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    KV_Mesh* next = addMesh();
    const auto others = addRoom(*next, {1, 0, 0}, {2, 1, 1});
    addExit(faces[3], others[2], "Exit0");
    addExit(others[2], faces[3], "Exit0");

    // As undo does: a snapshot, a change, the snapshot back into the same mesh.
    KV_LevelEntityMesh snapshot(*mesh);
    // Deleting polygon 0 moves the exit from number 3 to number 2, and the snapshot brings it back
    // to 3. The partner in the other mesh has to point to the restored polygon, not to the one in
    // the snapshot.
    mesh->deletePolygon(faces[0]);
    *mesh = snapshot;
    EXPECT_EQ(mesh->m_polygons.count(), 6);
    EXPECT_EQ(others[2]->m_pExitDestination, &mesh->m_polygons[3]);
    EXPECT_EQ(mesh->m_polygons[3].m_pExitDestination, others[2]);

    *mesh = KV_LevelEntityMesh();
    // Assigning an empty mesh removes the exit, so the partner must not keep a pointer to it.
    EXPECT_FALSE(others[2]->isExitPolygon());
}

TEST_F(MeshModelTest, UndoJoinsBothSidesOfAnExitAgain) {
    KV_LevelEntityMesh* next = addMesh();
    KV_Polygon *here = addRoom(*mesh, {0, 0, 0}, {1, 1, 1})[3],
               *there = addRoom(*next, {1, 0, 0}, {2, 1, 1})[2];
    addExit(here, there, "Exit0");
    addExit(there, here, "Exit0");

    // One room changes after the other; then the exit is deleted, which changes both.
    const KV_LevelEntityMesh first(*mesh);
    // This delete moves the exit here from number 3 to 2. The one in the next room stays at number
    // 2, because the polygon deleted there comes after it.
    mesh->deletePolygon(&mesh->m_polygons[0]);
    const KV_LevelEntityMesh second(*next);
    next->deletePolygon(&next->m_polygons[5]);
    const KV_LevelEntityMesh third(*mesh), fourth(*next);
    mesh->deletePolygon(here);
    EXPECT_FALSE(there->isExitPolygon());
    next->deletePolygon(there);

    // The old pointers are of no use after the deletes, so both sides are looked up by number. The
    // snapshots go back in reverse order, and this must hold although between two steps the rooms
    // come from different moments: here the exit is number 2 until the first snapshot returns,
    // then 3.
    const auto expectExit = [&](int numberHere) {
        KV_Polygon *one = &mesh->m_polygons[numberHere], *other = &next->m_polygons[2];
        EXPECT_EQ(one->m_pExitDestination, other);
        EXPECT_EQ(other->m_pExitDestination, one);
    };
    *next = fourth;
    *mesh = third;
    expectExit(2);
    *next = second;
    expectExit(2);
    *mesh = first;
    expectExit(3);

    // The mesh is taken from its parent before it is deleted. Snapshots with the exit still exist
    // at this point, but they must not keep the other room's side alive.
    mesh->getParent()->remove(mesh);
    R_delete(mesh);
    EXPECT_FALSE(next->hasExits());
}

TEST_F(MeshModelTest, UndoOfASeparationJoinsExitsOfOtherRoomsAgain) {
    KV_LevelEntityMesh* next = addMesh();
    KV_Polygon *here = addRoom(*mesh, {0, 0, 0}, {1, 1, 1})[3],
               *there = addRoom(*next, {1, 0, 0}, {2, 1, 1})[2];
    // This second room touches nothing of the first, so the mesh falls into two parts. Its
    // polygons come after the first six, and the exit keeps number 3.
    addRoom(*mesh, {-5, 0, 0}, {-4, 1, 1});
    addExit(here, there, "Exit0");
    addExit(there, here, "Exit0");

    const KV_LevelEntityMesh snapshot(*mesh);
    std::vector<KV_Polygon*> first, second;
    ASSERT_TRUE(mesh->separated(&mesh->m_polygons.front(), first, second));
    const auto parts = mesh->separate(&mesh->m_polygons.front(), first, second, 0.5);
    EXPECT_EQ(there->getExitDestinationMesh(), parts.first);

    // Undo removes the parts before the snapshot returns, so for a while the exit in the other
    // room leads nowhere. The assignment has to find that polygon again and link it. The old mesh
    // object must outlive the separation for this.
    for (KV_Mesh* part : {parts.first, parts.second}) {
        part->getParent()->remove(part);
        R_delete(part);
    }
    *mesh = snapshot;
    EXPECT_EQ(there->m_pExitDestination, &mesh->m_polygons[3]);
    EXPECT_EQ(mesh->m_polygons[3].m_pExitDestination, there);
}

TEST_F(MeshModelTest, UndoGivesTheSameRecord) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    mesh->texturize(document.accessMaterials()->addCategory("Walls")->add(), false);
    mesh->mirror({{1, 0, 0}, {}}, false); // which leaves all texture spaces to every polygon
    const std::string record = recordOf(*mesh);
    const KV_LevelEntityMesh snapshot(*mesh);
    // Any change will do here; comparing whole records then shows whether the snapshot restores
    // all that is saved.
    mesh->flipFaces();
    *mesh = snapshot;
    EXPECT_EQ(recordOf(*mesh), record);
}

TEST_F(MeshModelTest, LightmapLivesAsLongAsAPolygonShowsIt) {
    KV_Polygon* face = addRoom(*mesh, {0, 0, 0}, {1, 1, 1})[0];
    KV_LightmapPool* lightmaps = document.accessLightmapPool();
    lightmaps->allocateNew(7);
    // The reference is counted by hand for the face, which is given its number directly in the
    // next step. Deleting the face gives that reference back.
    lightmaps->referenceLightmap(7);
    face->m_lightmapMapping.setValidLightmapID(7);

    const std::string record = recordOf(*mesh);
    KV_LevelEntityMesh* loaded = addMesh();
    readRecord(*loaded, record);
    {
        // Three polygons show the lightmap now: the original, the loaded one and the copy in the
        // snapshot. Once the first two are deleted, the snapshot alone keeps it alive, until the
        // end of this block.
        const KV_LevelEntityMesh snapshot(*loaded);
        mesh->deletePolygon(face);
        loaded->deletePolygon(&loaded->m_polygons.front());
        EXPECT_TRUE(lightmaps->getLightmap(7));
    }
    EXPECT_FALSE(lightmaps->getLightmap(7));

    // Another document has no such lightmap, unless its polygons are given new numbers later.
    readRecord(*loaded, record);
    EXPECT_EQ(loaded->m_polygons.front().m_lightmapMapping.getLightmapID(), KV_LightmapMapping::NoLightmap);
    // While this is false, a number is kept without a matching lightmap in the pool. The flag is
    // static, so it is set back straight after reading, or it would change what later tests load.
    KV_Polygon::s_bLightmapIDsAreValidAtLoadTime = false;
    readRecord(*loaded, record);
    KV_Polygon::s_bLightmapIDsAreValidAtLoadTime = true;
    EXPECT_EQ(loaded->m_polygons.front().m_lightmapMapping.getLightmapID(), 7u);
}

TEST_F(MeshModelTest, AssignmentTakesTheTriggerStateAndTheDynamicState) {
    KV_LevelEntityMesh* other = addMesh();
    // The object behind this pointer makes the mesh a trigger. A unique_ptr cannot be shared, so
    // the assignment has to give the target its own object, and to drop that again when the source
    // has none.
    other->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    other->m_pTriggerProperties->radius = 7;
    *mesh = *other;
    ASSERT_TRUE(mesh->isTrigger());
    EXPECT_EQ(mesh->m_pTriggerProperties->radius, 7);

    other->m_pTriggerProperties.reset();
    other->makeDynamic(false);
    *mesh = *other;
    EXPECT_FALSE(mesh->isTrigger());
    EXPECT_TRUE(mesh->isDynamic());
    EXPECT_TRUE(mesh->accessKeyframes());
}

TEST_F(MeshModelTest, StateMachineGetsTheHandlersOfItsKind) {
    // The state machine is used without a check, so this may only be called while the mesh has
    // one.
    const auto has = [&](const char* message) {
        return mesh->getFSM()->getMessageHandler(message) != nullptr;
    };
    mesh->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    mesh->createFSM();
    EXPECT_TRUE(has("T_Activate"));
    EXPECT_FALSE(has("DO_OnDeath"));

    mesh->deleteFSM();
    // No createFSM is needed here, as becoming dynamic brings a state machine along. The trigger
    // properties from above are still set, and yet the trigger handler must be missing.
    mesh->makeDynamic(true);
    EXPECT_TRUE(mesh->getMeshProperties().useLightmaps);
    EXPECT_TRUE(has("DO_OnDeath") && has("DO_MovedToInvalidPosition"));
    EXPECT_FALSE(has("T_Activate")); // what moves is no trigger
    mesh->makeStatic();
    EXPECT_FALSE(mesh->hasFSM());
}

TEST_F(MeshModelTest, KnowsItsPolygonGroups) {
    KV_Polygon* face = addRoom(*mesh, {0, 0, 0}, {1, 1, 1})[0];
    auto* group = mesh->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "");
    group->addPolygon(face);
    group->setSmooth(true);
    KV_LevelEntityPolygonGroup* copy = mesh->addNewPolygroup(group, true);
    EXPECT_EQ(mesh->m_polygonGroups.size(), 2u);
    EXPECT_TRUE(copy->isSmooth());
    EXPECT_TRUE(copy->isMember(face));

    // The group must not keep a pointer to a deleted polygon, so the delete also takes it out of
    // the sets.
    mesh->deletePolygon(face);
    EXPECT_TRUE(copy->getSet().empty());
    mesh->remove(copy);
    EXPECT_EQ(mesh->m_polygonGroups, std::set{group});
    // Removing the group only unlinks it from the mesh, which leaves the deletion to the caller.
    R_delete(copy);
}

TEST_F(MeshModelTest, TellsWhatLiesInside) {
    addRoom(*mesh, {0, 0, 0}, {4, 4, 4});
    KV_Mesh* inside = addMesh();
    // The pivot at the origin is a corner of the large room, so the answer has to come from the
    // geometry between 1 and 2. With the large room moved to 9 it spans 9 to 13 and the small one
    // is outside; moved by 9 as well, that one lies between 10 and 11 and is inside again.
    addRoom(*inside, {1, 1, 1}, {2, 2, 2}); // with its pivot on the border
    inside->handleOwnHierarchy();
    EXPECT_TRUE(mesh->isParentableNonRoom(inside));
    mesh->setPosition({9, 0, 0}); // the solid moves along
    EXPECT_FALSE(mesh->isParentableNonRoom(inside));
    inside->setPosition({9, 0, 0});
    EXPECT_TRUE(mesh->isParentableNonRoom(inside));
}
