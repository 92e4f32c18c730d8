/*
 * Writes meshes into binary records and reads them back, to check the reader against sound, old,
 * incomplete and damaged data. A record in the current layout comes from recordOf and goes in
 * through readRecord, while writeRoom and finish put one of an older layout together by hand;
 * finish has to come last, as it closes the chunk that writeRoom opened and turns the file to
 * reading. What the reader complains about ends up in the fixture's messages.
 */
#include "outside/mathgfx/Stream.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/tests/MeshFixture.h"
#include "testkit/Errors.h"

#include <random>

class MeshRecordTest : public MeshFixture {
protected:
    // A record of an old version, up to the polygons' count.
    static void writeRoom(R_MemoryFile& file, unsigned version, const KV_Mesh& room) {
        file.createChunk(0, version);
        file << false << static_cast<unsigned>(room.m_vertices.size());
        for (const KV_Vertex& vertex : room.m_vertices) vertex.save(file);
        file << static_cast<unsigned>(room.m_polygons.count());
        for (const KV_Polygon& polygon : room.m_polygons) polygon.save(file);
        file << false; // dynamic
        // Versions above 5 hold a whole properties object here, the earlier ones eight separate
        // flags.
        if (version > 5)
            KV_MeshProperties().save(file);
        else
            for (int flag = 0; flag < 8; ++flag) file << true;
    }
    static void finish(R_MemoryFile& file) {
        file.closeChunk();
        file.toRead();
    }
};

TEST_F(MeshRecordTest, KeepsEveryByte) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(-100, 100);
    for (int i = 0; i < 50; ++i) {
        const Vector corner(place(random), place(random), place(random));
        for (KV_Polygon* face : addRoom(*mesh, corner, corner + Vector(1, 2, 3))) {
            face->m_index = i;
            face->m_iUserValue = i;
            if (i % 2) face->addUVSpace(2);
        }
    }
    // A wall that was tilted keeps the direction in which it moves.
    mesh->m_polygons.front().m_referenceNormal = Vector(0.1, 0.7, -0.3).normalize();
    mesh->m_bFlipped = true;
    mesh->addPolygon(); // still without a ring: not stored

    const std::string record = recordOf(*mesh);
    KV_Mesh* copy = addMesh();
    readRecord(*copy, record);
    EXPECT_EQ(copy->m_polygons.count(), 300);
    EXPECT_EQ(recordOf(*copy), record);
    EXPECT_TRUE(messages.empty());
}

TEST_F(MeshRecordTest, OlderVersionsAreCompleted) {
    KV_Mesh* room = addMesh();
    KV_Polygon* exit = addRoom(*room, {0, 0, 0}, {1, 1, 1})[0];
    exit->m_exitDestinationIndex = 0; // which is a polygon like any other

    struct Case {
        unsigned version;
        bool trigger, critical;
    };
    for (const Case& is : {Case{2, false, true}, Case{7, true, true}, Case{9, true, false}}) {
        SCOPED_TRACE(is.version);
        R_MemoryFile file(1024);
        writeRoom(file, is.version, *room);
        if (is.version >= 3) {
            file << true;
            KV_TriggerProperties().save(file);
        }
        finish(file);
        KV_Mesh* loaded = addMesh();
        // Cleared beforehand to show who sets it: versions 2 and 7 come out as true, so the reader
        // fills it in, while version 9 leaves it as it was.
        loaded->accessGeneralProperties()->gameplayCritical = false;
        loaded->KV_Mesh::loadEntitySpecificData(file);
        EXPECT_EQ(loaded->isTrigger(), is.trigger);
        EXPECT_EQ(loaded->getGeneralProperties().gameplayCritical, is.critical);
        EXPECT_EQ(loaded->m_polygons.front().m_exitDestinationIndex, 0);
        EXPECT_FALSE(loaded->m_polygons.front().isExitPolygon()); // until the whole level has been read
        EXPECT_TRUE(loaded->getMeshProperties().physicalMaterial.empty());
    }
}

TEST_F(MeshRecordTest, DynamicMeshWithoutStateMachineGetsOne) {
    // Dynamic, but with no state machine made along with it, so the record has none either and the
    // reader has to supply one with its message handler.
    mesh->makeDynamic(false);
    const std::string record = recordOf(*mesh);
    KV_Mesh* loaded = addMesh();
    readRecord(*loaded, record);
    ASSERT_TRUE(loaded->hasFSM());
    EXPECT_TRUE(loaded->getFSM()->getMessageHandler("DO_MovedToInvalidPositionEnds"));
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_NE(messages[0].find("is dynamic but no FSM was stored with it!"), std::string::npos);
}

TEST_F(MeshRecordTest, RepairsWhatCanBeMadeAnew) {
    KV_Polygon* face = addRoom(*mesh, {0, 0, 0}, {1, 1, 1})[0];
    face->m_index = 5;
    face->m_referenceNormal = {0, std::nan(""), 0};
    face->m_triangles[0].m_corners[1].vertex = 4711;
    face->addUVSpace(2);
    face->m_uvSpaces[0].basis[1] = face->m_uvSpaces[0].basis[0]; // spans no space
    const std::string record = recordOf(*mesh);

    KV_Mesh* loaded = addMesh();
    readRecord(*loaded, record);
    const KV_Polygon& repaired = loaded->m_polygons.front();
    // Of the three kinds of damage only the texture space is reported. The NaN direction is
    // replaced by the face's normal and the triangle with vertex 4711 is built anew, both without
    // a message.
    EXPECT_EQ(messages, std::vector<std::string>{"Polygon 5 has an invalid texture space. Resetting..."});
    EXPECT_EQ(repaired.m_referenceNormal, repaired.m_normal);
    EXPECT_NEAR(repaired.calcArea(), 1, 1e-9);
    EXPECT_NEAR(std::abs(repaired.getUVSpace(0).basis.determinant()), 1, 1e-9);
    EXPECT_EQ(repaired.getUVSpace(2).basis, face->getUVSpace(2).basis); // which was sound
}

TEST_F(MeshRecordTest, DamagedRecordsAreErrors) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    // The eight corners of a room have the indices 0 to 7, so these are the nearest values outside
    // on either side. A wrong index in a ring cannot be made anew as one in a triangle can, so
    // reading ends with an error, which is thrown as a pointer.
    for (int bad : {-1, 8}) {
        const int good = std::exchange(mesh->m_polygons.front().m_edges[2].index(1), bad);
        EXPECT_THROW(readRecord(*addMesh(), recordOf(*mesh)), R_MemoryFileException_DataError*);
        mesh->m_polygons.front().m_edges[2].index(1) = good;
    }

    // Whatever a changed byte or a missing end does, it is an error or a mesh.
    const std::string record = recordOf(*mesh);
    std::mt19937 random(2);
    // One mesh takes all 3000 records in turn, so a read must also cope with whatever an earlier
    // one left when it broke off.
    KV_Mesh* victim = addMesh();
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = record;
        damaged[random() % damaged.size()] = static_cast<char>(random());
        if (i % 3 == 0) damaged.resize(random() % damaged.size());
        testkit::errorOf([&] { readRecord(*victim, damaged); });
    }
}
