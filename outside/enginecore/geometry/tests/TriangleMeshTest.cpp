/*
 * Checks loading, growth, normals and skin data of meshes that the CPU driver creates, so that
 * driver must be initialized before these tests run. StoredMesh writes a small mesh in the stored
 * order, with values that show which array and vertex they came from. The loading tests compare
 * these after reading them with the same flags, or cut the data short and expect an exception.
 */
#include "bedrock/MemoryFile.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/geometry/SkinMesh.h"

#include <gtest/gtest.h>

namespace {

P_VertexFormat format(int code) { return P_VertexFormat::constructFromOldVertexFormat(code); }

// Two triangles of four vertices. Each number tells its array in the tens and its vertex in the ones.
struct StoredMesh {
    bool hasLightmap = false, hasDetail = false;
    std::vector<unsigned short> corners = {0, 1, 2, 0, 2, 3};

    // The order is triangle count, vertex count, positions, normals, first coordinates, the two
    // optional sets and last the corners. Nothing in the data tells which optional sets are there,
    // so the reader must be given the same flags.
    void write(R_MemoryFile& file) const {
        file << static_cast<unsigned short>(2) << static_cast<unsigned short>(4);
        const auto array = [&](int number, int floats) {
            for (int vertex = 0; vertex < 4; ++vertex)
                for (int i = 0; i < floats; ++i) {
                    // Vertex 2 of array 3 gets 32 in each of its floats, so a reader that is off
                    // by one array or vertex shows a wrong number.
                    const float value = float(number * 10 + vertex);
                    file.write(&value, sizeof(value));
                }
        };
        array(1, 3);
        array(2, 3);
        array(3, 2);
        if (hasLightmap) array(4, 2);
        if (hasDetail) array(5, 2);
        file.write(corners.data(), unsigned(corners.size() * 2));
    }
};

std::unique_ptr<P_TriangleMesh> createMesh(int code) {
    return P_CPUDriver::m_initializedCPUDriver->createTriangleMesh(format(code));
}

} // namespace

TEST(TriangleMesh, ReadsWhatLevelsStore) {
    struct Case {
        bool hasLightmap, hasDetail, useDetail;
        float lightmap, detail; // of vertex 2
    };
    // In the fourth case the detail coordinates are stored but not wanted, so they read as 0. In
    // the fifth there is no lightmap, and the detail must still go to set 2 rather than move up to
    // set 1.
    for (const Case& c :
         {Case{false, false, true, 0, 0}, Case{true, false, true, 42, 0}, Case{true, true, true, 42, 52},
          Case{true, true, false, 42, 0}, Case{false, true, true, 0, 52}}) {
        R_MemoryFile file(64u);
        StoredMesh{c.hasLightmap, c.hasDetail}.write(file);
        // Follows the mesh directly. Reading it back shows that loading took exactly the mesh's
        // bytes, also when the detail coordinates were passed over.
        file << 1234;
        file.toRead();

        // Three coordinate sets, so that both optional arrays have a place.
        const auto mesh = createMesh(0x30 | 3);
        mesh->loadFromMemoryFile(file, c.hasLightmap, c.hasDetail, c.useDetail);
        EXPECT_EQ(mesh->getVertexCount(), 4u);
        EXPECT_EQ(mesh->getTriangleCount(), 2u);
        EXPECT_EQ(mesh->getTriangleBuffer().getVertexIndex(1, 2), 3);
        const P_VertexBuffer& vertices = mesh->getVertexBuffer();
        EXPECT_EQ(vertices.getPosition(2), M_Vector3(12, 12, 12));
        EXPECT_EQ(vertices.getNormal(3), M_Vector3(23, 23, 23));
        EXPECT_EQ(vertices.getTextureCoordinate(0, 2), M_Vector4(32, 32, 0, 0));
        EXPECT_EQ(vertices.getTextureCoordinate(1, 2), M_Vector4(c.lightmap, c.lightmap, 0, 0));
        EXPECT_EQ(vertices.getTextureCoordinate(2, 2), M_Vector4(c.detail, c.detail, 0, 0));
        int next = 0;
        file >> next;
        EXPECT_EQ(next, 1234);
    }
}

TEST(TriangleMesh, SkipsCoordinatesThatItsMaterialDoesNotUse) {
    R_MemoryFile file(64u);
    StoredMesh{true, true}.write(file);
    file.toRead();
    // With one set there is no place for the two optional arrays. Their bytes must be passed over
    // all the same, or the corners would be read from the middle of them.
    const auto mesh = createMesh(0x30 | 1);
    mesh->loadFromMemoryFile(file, true, true, true);
    EXPECT_EQ(file.getRemaining(), 0u);
    EXPECT_EQ(mesh->getTriangleBuffer().getVertexIndex(1, 2), 3);
}

TEST(TriangleMesh, RefusesDamagedData) {
    R_MemoryFile whole(64u);
    StoredMesh{true, true}.write(whole);
    // The whole mesh takes 208 bytes: 4 for the counts, 192 for 48 floats and 12 for the corners.
    // Every shorter length from 6 on must throw, wherever the cut falls.
    for (unsigned size = 6; size < whole.getSize();
         ++size) { // the counts are there, and not all that they promise
        R_MemoryFile file(whole.getAddress(), size, false);
        EXPECT_THROW(createMesh(0x30 | 3)->loadFromMemoryFile(file, true, true, true),
                     R_MemoryFileException_DataError*);
    }

    R_MemoryFile file(64u);
    // Four vertices have the indices 0 to 3, so 4 is the first that points outside.
    StoredMesh{false, false, {0, 1, 2, 0, 4, 3}}.write(file); // vertex 4 of 4
    file.toRead();
    const auto mesh = createMesh(0x30 | 1);
    EXPECT_THROW(mesh->loadFromMemoryFile(file, false, false, false), R_MemoryFileException_DataError*);
    // After the failure no triangle may be left that refers to a missing vertex.
    EXPECT_EQ(mesh->getTriangleCount(), 0u);
}

TEST(TriangleMesh, KeepsItsContentsWhenItGrows) {
    const auto mesh = createMesh(0x30 | 1);
    mesh->allocate(1, 2, false);
    mesh->getVertexBuffer().setPosition(1, {1, 2, 3});
    mesh->getVertexBuffer().setTextureCoordinate(0, 1, M_Vector2(4, 5));
    mesh->getTriangleBuffer().setVertexIndices(0, 0, 1, 1);
    // With true the old contents move over, and the vertex that is added starts at zero.
    mesh->allocate(2, 3, true);
    EXPECT_EQ(mesh->getVertexCount(), 3u);
    EXPECT_EQ(mesh->getVertexBuffer().getPosition(1), M_Vector3(1, 2, 3));
    EXPECT_EQ(mesh->getVertexBuffer().getTextureCoordinate(0, 1), M_Vector4(4, 5, 0, 0));
    EXPECT_EQ(mesh->getTriangleBuffer().getVertexIndex(0, 1), 1);
    EXPECT_EQ(mesh->getVertexBuffer().getPosition(2), M_Vector3());
    // The counts are the same, but false clears what was there.
    mesh->allocate(2, 3, false);
    EXPECT_EQ(mesh->getVertexBuffer().getPosition(1), M_Vector3());
    // 0x10001 is 65537 vertices, one more than 16-bit indices can tell apart.
    EXPECT_THROW(mesh->allocate(1, 0x10001, false), R_MemoryException_Allocation*);
}

TEST(TriangleMesh, WeighsNormalsByArea) {
    const auto mesh = createMesh(0x30);
    mesh->allocate(2, 5, false);
    const M_Vector3 positions[] = {{0, 0, 0}, {0, 0, 3}, {1, 0, 0}, {0, 1, 0}, {7, 7, 7}};
    for (int i = 0; i < 5; ++i) mesh->getVertexBuffer().setPosition(i, positions[i]);
    mesh->getTriangleBuffer().setVertexIndices(0, 0, 1, 2); // faces up
    mesh->getTriangleBuffer().setVertexIndices(1, 0, 2, 3); // faces forward, a third as large
    // The cross products of the edges are (0, 3, 0) and (0, 0, 1). Their sum (0, 3, 1) keeps the
    // areas as weights, hence the ratio of 3 below. Normals made unit length before adding would
    // give 1 instead.
    mesh->calculateVertexNormals();
    const M_Vector3& shared = mesh->getVertexBuffer().getNormal(0);
    EXPECT_NEAR(shared.y / shared.z, 3, 1e-5);
    EXPECT_NEAR(shared.length(), 1, 1e-5);
    EXPECT_EQ(mesh->getVertexBuffer().getNormal(1), M_Vector3(0, 1, 0));
    // A sum of zero has no direction, and must stay zero rather than be divided by its length.
    EXPECT_EQ(mesh->getVertexBuffer().getNormal(4), M_Vector3()); // in no triangle
}

TEST(SkinMesh, SharesAWordBetweenWeightAndMatrix) {
    P_CPUDriver& driver = *P_CPUDriver::m_initializedCPUDriver;
    const auto skin = driver.createSkinMesh(format(0x30 | 2 << 8));
    skin->allocate(1, 3, false);
    P_VertexBuffer& vertices = skin->getVertexBuffer();
    // Weight, matrix and weight again are written for the same influence, so that each write has
    // the chance to spoil the other value.
    vertices.setWeight(1, 1, 0.75f);
    vertices.setMatrixIndex(1, 1, 200);
    vertices.setWeight(1, 1, 0.3f);
    EXPECT_EQ(vertices.getMatrixIndex(1, 1), 200);
    // The tolerance allows for a weight that is stored more coarsely than a float.
    EXPECT_NEAR(vertices.getWeight(1, 1), 0.3f, 1e-4);

    // Before any counts are set, a vertex has as many influences as the format offers.
    EXPECT_EQ(skin->getInfluenceCount(1), 2);
    // One count for each of the three vertices; the 9 is beyond the two that the format has.
    const int counts[] = {1, 2, 9};
    skin->setInfluenceCounts(counts);
    const auto copy = skin->createDuplicate(&driver);
    // Throws if the duplicate is an ordinary mesh, which would have lost the influence counts.
    const P_SkinMesh& copied = dynamic_cast<P_SkinMesh&>(*copy);
    EXPECT_EQ(copied.getInfluenceCount(0), 1);
    EXPECT_EQ(copied.getInfluenceCount(2), 2); // no more than the vertices have
    EXPECT_EQ(copied.getVertexBuffer().getMatrixIndex(1, 1), 200);
}
