// The stored form of every kind of entity, old versions of it and damaged ones.

#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/entities/tests/RecordOf.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "testkit/Errors.h"

using testing::ElementsAre;
using testing::HasSubstr;
using Vector = M_Vector3d;

namespace {

// The tests build their entities in `level`, write them with record() and read them with load()
// into `copy` or into a target of their own. Both levels use the one document, which is declared
// before them and so outlives them. `polygons` only points to the faces from createRoom(); the
// room itself holds them.
struct EntityRecord : LevelFixture {
    EntityRecord() {
        level.setDocument(&document);
        copy.setDocument(&document);
    }

    // Identities are assigned first and the bytes written afterwards. The round trip compares two
    // records byte for byte, so whatever identities go into them have to come out the same for the
    // original tree and for its loaded copy.
    static std::string record(KV_LevelEntity& root) {
        root.assignSavedIdentities();
        return recordOf(root);
    }
    // A record starts with its type number, for a reader that still has to create the entity. Here
    // `into` exists already, so the number is read and dropped before load() takes the rest. Bytes
    // left over at the end fail the test as well; otherwise a loader that stops too early would
    // look like a success.
    static void load(KV_LevelEntity& into, const std::string& record) {
        testkit::Reading file(record, "damaged.lv2");
        int typeId;
        file >> typeId;
        into.load(file);
        EXPECT_EQ(file.getRemaining(), 0u);
    }
    // Empty when it loads.
    static std::string errorOf(const std::string& record) {
        // Each record gets a new level, so what a failed load leaves behind reaches neither the
        // next record nor the levels of the fixture.
        KV_KavroLevel target;
        return testkit::errorOf([&] { load(target, record); });
    }

    // Three squares above each other, for everything that stands for polygons.
    KV_LevelEntityMesh* createRoom() {
        auto* room = level.addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Room");
        // The face at z = n gets index n in m_polygons as well as in `polygons`. The tests rely on
        // that when they compare polygons[2] here with m_polygons[2] of a loaded room.
        for (double z : {0.0, 1.0, 2.0})
            polygons.push_back(room->addFace({{0, 0, z}, {0, 4, z}, {4, 4, z}, {4, 0, z}}));
        return room;
    }

    KV_Document document;
    KV_KavroLevel level, copy;
    std::vector<KV_Polygon*> polygons;
};

} // namespace

TEST_F(EntityRecord, NothingIsLostOfAnyKind) {
    KV_LevelEntityMesh* room = createRoom();
    room->setPosition({1, 2, 3});
    auto* group = room->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "");
    group->setPolygroupProperties({true, true, 0.5f, 30, true, true});
    // Face 2 goes in before face 0, yet getSorted() on the copy has to give 0 before 2: its order
    // is that of the room's faces, not that of adding.
    group->addPolygon(polygons[2]);
    group->addPolygon(polygons[0]);
    auto* portal = room->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, "Exit0");
    portal->setPortalPolygon(polygons[1]);
    portal->setAlwaysClosed(true);
    auto* light = room->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "");
    // Face 2 is in the group already. A face can belong to a group and carry a light at the same
    // time, and both links have to survive the record.
    light->setRadiosityPolygon(polygons[2]);
    light->setRLightProperties({{1, 2, 3, 4}, 5, 6, 7});
    auto* prefab = room->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "");
    prefab->setPrefabType("barrels\\red");
    prefab->setRadius(3);
    prefab->createPrefabContent()->addNew(KV_TYPE_FSM, "");
    auto* trigger = room->addNew<KV_LevelEntityTrigger>(KV_TYPE_TRIGGER, "");
    trigger->setTriggerProperties({true, false, true, false, true, true, 7.5, "use_lever"});
    trigger->accessFSM()->addState("Open");
    auto* enemy = room->addNew<KV_LevelEntityEnemy>(KV_TYPE_ENEMY, "");
    enemy->setGroup("Guards");
    enemy->setCustomAnimationName("use_chair");
    enemy->setSharedDBName("cleaner", false);
    auto* lamp = room->addNew<KV_LevelEntityDynPointlight>(KV_TYPE_DYN_POINTLIGHT, "");
    lamp->setDynLightProperties({{1.5f, 2.5f, 3.5f, 4.5f}, 6, 7});
    auto* box = room->addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "");
    box->setSize({2, 4, 6});
    box->setResolution(3);
    auto* mesh = level.addNew<KV_LevelEntityTriMesh>(KV_TYPE_TRI_MESH, "");
    // The smallest mesh that has a triangle: vertex 0 stays as resize() made it, the other two lie
    // one unit along x and y, and the triangle takes the corners 0, 1, 2. A triangle made by
    // resize() cannot know its mesh, so the parent is set by hand.
    mesh->accessVertices().resize(3);
    mesh->accessVertices()[1].m_position = {1, 0, 0};
    mesh->accessVertices()[2].m_position = {0, 1, 0};
    mesh->accessTriangles().resize(1);
    for (int i = 0; i < 3; ++i) mesh->accessTriangles()[0].m_vertices[i] = i;
    mesh->accessTriangles()[0].setParent(mesh);
    mesh->setSourceFileName("props.asi");
    mesh->makeDynamic(true);
    for (int typeId : {KV_TYPE_WAYPOINT, KV_TYPE_JUMPPOINT, KV_TYPE_ITEM, KV_TYPE_PLAYER, KV_TYPE_AI_NODE,
                       KV_TYPE_FLARE}) {
        KV_LevelEntity* marker = level.addNew(typeId, "");
        // The z of each marker is its own type number, so places that get mixed up between two
        // kinds change the second record.
        marker->setPosition({0, 0, double(typeId)});
        marker->accessGeneralProperties()->excludedFromLighting = true;
    }
    static_cast<KV_UISphereEntity*>(level.hasChildNamed("Waypoint_00"))->setRadius(2);

    level.handleParenting(true);
    const std::string saved = record(level);
    load(copy, saved);
    // Writing the copy again has to give the same bytes. The comparison stands inside EXPECT_TRUE
    // because EXPECT_EQ would print both binary records when they differ. It cannot notice a value
    // that is never written, since that is absent from both records; this is why single values are
    // compared with the originals below.
    EXPECT_TRUE(record(copy) == saved);

    auto* copiedRoom = dynamic_cast<KV_LevelEntityMesh*>(copy.hasChildNamed("Room"));
    ASSERT_TRUE(copiedRoom);
    EXPECT_EQ(copiedRoom->getWorldPosition(), Vector(1, 2, 3));
    auto* copiedGroup = static_cast<KV_LevelEntityPolygonGroup*>(copiedRoom->hasChildNamed("Polygroup_00"));
    // Compared by address: the loaded group has to refer to the faces of the copied room, not to
    // equal ones elsewhere.
    EXPECT_THAT(copiedGroup->getSorted(),
                ElementsAre(&copiedRoom->m_polygons[0], &copiedRoom->m_polygons[2]));
    EXPECT_EQ(copiedGroup->getPolygroupProperties(), group->getPolygroupProperties());
    auto* copiedPortal = static_cast<KV_LevelEntityPortal*>(copiedRoom->hasChildNamed("Exit0"));
    // The link is checked from the face to the portal, the opposite direction to
    // setPortalPolygon() above. A load that restored only the portal's side would fail here.
    EXPECT_EQ(copiedRoom->m_polygons[1].m_pVirtualNode, copiedPortal);
    EXPECT_TRUE(copiedPortal->isAlwaysClosed());
    EXPECT_EQ(copiedRoom->m_polygons[2].getRadiosityLight()->getRLightProperties(),
              light->getRLightProperties());
    auto* copiedTrigger = static_cast<KV_LevelEntityTrigger*>(copiedRoom->hasChildNamed("Trigger_00"));
    EXPECT_EQ(copiedTrigger->getTriggerProperties(), trigger->getTriggerProperties());
    EXPECT_TRUE(copiedTrigger->getFSM()->hasState("Open"));
    EXPECT_EQ(static_cast<KV_LevelEntityDynPointlight*>(copiedRoom->hasChildNamed("Dynamic_Pointlight_00"))
                  ->getDynLightProperties(),
              lamp->getDynLightProperties());
    EXPECT_EQ(static_cast<KV_UISphereEntity*>(copy.hasChildNamed("Waypoint_00"))->getRadius(), 2);
    EXPECT_THAT(messages, testing::IsEmpty());
}

// Others take them as they are, and nobody needs to have drawn the entity there.
TEST_F(EntityRecord, BoundsAreThoseOfItsPlace) {
    KV_LevelEntityMesh* const room = createRoom();
    EXPECT_EQ(room->getBBoxMin(), Vector());
    room->setPosition({1, 2, 3});
    // Only the common part of the room is written, again with the type number in front. That part
    // alone has to carry the bounds, so that another kind of entity can read them.
    const std::string saved = testkit::written([&](R_MemoryFile& file) { room->saveCommonEntityData(file); });
    testkit::Reading file(saved);
    int typeId;
    file >> typeId;
    KV_LevelEntityPolygonGroup reader; // which has no bounds of its own
    reader.loadCommonEntityData(file);
    // The faces reach from (0, 0, 0) to (4, 4, 2). Moved by the position (1, 2, 3), that gives (1,
    // 2, 3) to (5, 6, 5), so the stored bounds include the place of the entity and are not local
    // ones.
    EXPECT_EQ(reader.getBBoxMin(), Vector(1, 2, 3));
    EXPECT_EQ(reader.getBBoxMax(), Vector(5, 6, 5));
}

TEST_F(EntityRecord, OldVersionsGetTheDefaultsOfTheirTime) {
    // The last two columns are the expected flags. Regrouping is stored from version 3 on and is
    // false before that. The critical flag is stored from version 4 on; before that it depends on
    // the kind, so the AI node of version 3 gets false and the waypoint of version 2 gets true.
    const struct {
        int typeId, version;
        bool regrouping, critical;
    } cases[] = {
        {KV_TYPE_AI_NODE, 1, false, false}, {KV_TYPE_AI_NODE, 3, true, false},
        {KV_TYPE_WAYPOINT, 2, false, true}, {KV_TYPE_WAYPOINT, 4, true, false},
        {KV_TYPE_WAYPOINT, 5, true, false}, // 5: of a later program
    };
    // Loading enters each entity that has a stored identity into this map. It is static and
    // outlives a single load, so it is cleared before each case to make the count below that of
    // one entity.
    auto& read = KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.version);
        read.clear();
        const std::string old = testkit::written([&](R_MemoryFile& file) {
            file << c.typeId;
            file.createChunk(0, c.version);
            if (c.version > 1) file << R_ULong(77);
            file << Vector(1, 2, 3) << M_Matrix3d() << Vector() << Vector() << 0.25;
            // These three are the first three general properties, in the order in which the
            // comparison below lists them.
            file << true << true << false;
            if (c.version > 2) file << true;
            if (c.version > 3) file << false;
            file << CString("Old") << false;
            // A value the reader does not know, still inside the chunk. It has to be skipped by
            // the end of the chunk; otherwise it would be taken for the number of children, which
            // follows outside.
            if (c.version > 4) file << 12;
            file.closeChunk();
            file << 0u; // children
        });
        std::unique_ptr<KV_LevelEntity> entity(KV_EntityFactory::instance()->createEntity(c.typeId, nullptr));
        load(*entity, old);
        EXPECT_EQ(entity->getGeneralProperties(),
                  (KV_GeneralEntityProperties{true, true, false, c.regrouping, c.critical}));
        // Version 1 has no identity, so there is nothing to enter. The entity still lives at this
        // point; it is destroyed at the end of the pass, and its entry has to go with it.
        EXPECT_EQ(read.size(), c.version > 1 ? 1u : 0u);
    }
    EXPECT_TRUE(read.empty()); // messages find no entity that is gone
}

TEST_F(EntityRecord, EnemiesOnceHadTheirGroupInTheirName) {
    // The group is what follows "_g", in either letter case, if it is a number: "Guard_g3" gives
    // "3". Number 0 stands for PLAYER_GROUP. "Guard_gx" has no number and "g1" no underscore, so
    // both enemies stay without a group.
    const std::pair<const char*, const char*> cases[] = {
        {"Guard_g3", "3"}, {"Boss_G0", "PLAYER_GROUP"}, {"Guard_gx", ""}, {"g1", ""}};
    for (const auto& [name, group] : cases) {
        KV_LevelEntityEnemy enemy;
        // The name has to be set before the data is loaded, because the group is derived from it
        // during the load.
        enemy.setName(name, true);
        // The handlers are changed so that the load has something to undo: for such an old record
        // OnUse has to be back afterwards and OnSpecial gone.
        enemy.accessFSM()->deleteMessageHandler("OnUse");
        enemy.accessFSM()->createMessageHandler("OnSpecial");
        R_MemoryFile file(512);
        file.createChunk(0, 1);
        file << std::string("cleaner") << 0.5;
        file.closeChunk();
        file << 0u; // children, where later files have the enemy's own chunk
        file.toRead();
        enemy.loadEntitySpecificData(file);
        EXPECT_STREQ(enemy.getGroup().c_str(), group);
        EXPECT_TRUE(enemy.getFSM()->getMessageHandler("OnUse"));
        EXPECT_FALSE(enemy.getFSM()->getMessageHandler("OnSpecial"));
    }
}

TEST_F(EntityRecord, MeshPropertiesOfOldMeshesStandInTheMesh) {
    for (int version : {1, 2, 4, 5}) {
        SCOPED_TRACE(version);
        R_MemoryFile file(512);
        // Each version adds values to those of the one before, and not only at the end: from
        // version 2 on, one flag stands in front of the lightmap flag. A reader that ignored the
        // version would take that false for useLightmaps.
        if (version > 1) file << false;
        file << true;
        if (version > 1) file << true << false << false << true << false << false;
        if (version > 3) file << true << true;
        // Stored as UTF-8, where the two bytes C3 B6 are one letter; in memory the same letter is
        // the single byte F6.
        if (version > 4) file << std::string("h\xC3\xB6hle");
        file.toRead();
        KV_MeshProperties properties;
        properties.load(file, version);
        EXPECT_EQ(file.getRemaining(), 0u);
        EXPECT_TRUE(properties.useLightmaps);
        // Version 1 does not store this flag and gets true by default, while the later records
        // here store false. For castNoShadows it is the other way round: false by default, true
        // from the record.
        EXPECT_EQ(properties.characterCollisions, version == 1);
        EXPECT_EQ(properties.castNoShadows, version > 1);
        EXPECT_EQ(properties.noDecals, version > 3);
        EXPECT_EQ(properties.soundEnvironment, version > 4 ? "h\xF6hle" : "");
    }
}

TEST_F(EntityRecord, PolygonsThatAreGoneLeaveTheOthersInPlace) {
    KV_LevelEntityMesh* room = createRoom();
    auto* portal = room->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, "Exit0");
    auto* light = room->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "Light");
    auto* group = room->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "Group");
    portal->setPortalPolygon(polygons[0]);
    light->setRadiosityPolygon(polygons[2]);
    for (KV_Polygon* polygon : polygons) group->addPolygon(polygon);
    room->m_polygons.remove(*polygons[0]);
    EXPECT_EQ(portal->getPortalPolygon(), nullptr);
    // A face without edges is left out of the record. With face 0 removed as well, only face 2 is
    // written, and the copy has it at index 0. References to faces have to follow that shift: the
    // light moves from 2 to 0, and the group keeps one of its three faces.
    polygons[1]->m_edges.clear(); // which no record holds

    load(copy, record(level));
    auto* copied = static_cast<KV_LevelEntityMesh*>(copy.hasChildNamed("Room"));
    ASSERT_EQ(copied->m_polygons.size(), 1);
    // A portal without a face does not come back, while the light and the group, which still have
    // one, do.
    EXPECT_EQ(copied->hasChildNamed("Exit0"), nullptr);
    EXPECT_EQ(copied->m_polygons[0].getRadiosityLight(), copied->hasChildNamed("Light"));
    EXPECT_THAT(static_cast<KV_LevelEntityPolygonGroup*>(copied->hasChildNamed("Group"))->getSet(),
                ElementsAre(&copied->m_polygons[0]));
}

TEST_F(EntityRecord, WhatCannotBeReadIsADataError) {
    const std::string empty = record(level);
    // One child, of a type number that no kind has. The error has to name both the file and that
    // number.
    const std::string unknown = testkit::written([](R_MemoryFile& file) { file << 1u << 121; });
    EXPECT_THAT(errorOf(empty.substr(0, empty.size() - 2) + unknown), // in place of "no children"
                testing::AllOf(HasSubstr("damaged.lv2"), HasSubstr("121")));

    KV_LevelEntity* deepest = &level;
    // The level counts as depth 0, so the last entity stands at MaximumDepth. addNew() lets the
    // tree grow that far; it is the writing that refuses it.
    for (int i = 0; i < KV_LevelEntity::MaximumDepth; ++i) deepest = deepest->addNew(KV_TYPE_FSM, "");
    // It could not be read again.
    EXPECT_THAT(testkit::errorOf([&] { record(level); }), HasSubstr("nested deeper than 512"));
    // The parent is kept because `deepest` has none after remove(). It stands at MaximumDepth - 1
    // and may take no child, while its own parent, one higher, may. remove() gives up ownership,
    // hence the delete.
    KV_LevelEntity* const parent = deepest->getParent();
    parent->remove(deepest);
    EXPECT_FALSE(parent->canAdd(deepest));
    EXPECT_TRUE(parent->getParent()->canAdd(deepest));
    delete deepest;
    EXPECT_EQ(errorOf(record(level)), "");
}

// Whatever happens to a record, it loads or says that it cannot.
TEST_F(EntityRecord, DamageIsNoticedOrHarmless) {
    KV_LevelEntityMesh* room = createRoom();
    room->addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, "")->setPortalPolygon(polygons[1]);
    room->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "")->addPolygon(polygons[0]);
    auto* mesh = level.addNew<KV_LevelEntityTriMesh>(KV_TYPE_TRI_MESH, "");
    mesh->accessVertices().resize(3);
    mesh->accessTriangles().resize(1);
    mesh->accessTriangles()[0].setParent(mesh);
    level.addNew(KV_TYPE_ENEMY, "");
    level.addNew(KV_TYPE_VOL_LIGHTING_BOX, "");

    const std::string saved = record(level);
    for (std::size_t i = 0; i < saved.size(); ++i) {
        // No beginning of a record may pass for a whole one, not even the empty one at i = 0.
        EXPECT_NE(errorOf(saved.substr(0, i)), "") << "cut at " << i;
        // Flips the lowest bit, the highest bit and all bits of one byte: small changes of a
        // number, changes of sign or size, and values far out of range.
        for (int change : {0x01, 0x80, 0xFF}) {
            std::string changed = saved;
            changed[i] = static_cast<char>(changed[i] ^ change);
            testkit::Reading file(changed);
            KV_KavroLevel target;
            // The result is ignored, as an error and a successful load are both fine; what counts
            // is that the call comes back. The load() of the fixture would not do here, because it
            // also fails when bytes are left over, which a changed record may well cause.
            testkit::errorOf([&] {
                int typeId;
                file >> typeId;
                target.load(file);
            });
        }
    }
}
