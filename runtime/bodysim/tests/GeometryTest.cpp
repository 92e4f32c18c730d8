/*
 * Tests geometries by themselves and the character bones made from the meshes of models. The first
 * tests write a geometry's search tree to a memory file, damage the bytes or the triangles, and
 * read it back, comparing the triangles hit by a fixed set of lines. Others check the clean-up of
 * vertices and the refusal of flat or oversized shapes. The bones test takes the longer way from
 * render meshes through createBones to a body in a World, which it then shoots at. Errors arrive
 * as thrown pointers, so the handlers catch pointer types.
 */
#include "platform/physics/Geometry.h"

#include "bedrock/MemoryFile.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/CharacterBones.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/RigidBodyCharacterBones.h"
#include "runtime/bodysim/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace bodysimtest;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Frees its geometry itself, because no body takes it over here as in World.
struct Geometry {
    explicit Geometry(const std::vector<Triangle>& triangles) : geometry(makeGeometry(triangles, 1)) {}
    ~Geometry() { X_HavokGeometry::freeGeometryAndArrays(geometry); }
    X_HavokGeometry* operator->() const { return geometry; }
    X_HavokGeometry* const geometry;
};

std::vector<Triangle> makeBoxes(int count) {
    std::vector<Triangle> triangles;
    for (int i = 0; i < count; ++i) {
        // Unit boxes stand 2 apart, four to a row, so box 5 has its corner at (2, 2, 0).
        const M_Vector3 corner(static_cast<float>(i % 4) * 2, static_cast<float>(i / 4) * 2, 0);
        for (const Triangle& triangle : makeBox(corner, corner + M_Vector3(1, 1, 1)))
            triangles.push_back(triangle);
    }
    return triangles;
}

// Which triangle each of many lines hits.
std::vector<int> hitTriangles(const X_HavokGeometry& geometry) {
    std::vector<int> hits;
    for (int x = 0; x < 20; ++x)
        for (int y = 0; y < 10; ++y) {
            // The lines run from z = -1 to z = 2, right through the boxes between 0 and 1. They
            // slant a little, so they can also meet the sides of the boxes and not just their
            // faces towards z.
            const M_Vector3 start(static_cast<float>(x) * 0.37f, static_cast<float>(y) * 0.39f, -1);
            hits.push_back(geometry.findTriangle(start, start + M_Vector3(0.3f, 0.2f, 3)));
        }
    return hits;
}

TEST(Geometry, StoresItsTreeInABareFrame) {
    const Geometry geometry(makeBoxes(8));
    std::vector<std::string> written;
    // The bytes have to come out the same with and without tags in the file.
    for (const bool tags : {true, false}) {
        R_MemoryFile file(10);
        file.enableTags(tags);
        geometry->writeMopp(file);
        // Writing must not leave a tree behind on the geometry.
        EXPECT_FALSE(geometry->accessBVTree());
        std::int32_t size;
        // The length of the tree's data stands at byte 16 and takes four bytes, so the data starts
        // at byte 20 and the whole is 20 bytes longer than that number.
        std::memcpy(&size, file.getAddress() + 16, sizeof size);
        EXPECT_EQ(file.getSize(), 20u + size);
        written.emplace_back(reinterpret_cast<const char*>(file.getAddress()), file.getSize());
    }
    EXPECT_EQ(written[0], written[1]);
}

TEST(Geometry, FindsTheSameWhateverHappenedToItsStoredTree) {
    const Geometry geometry(makeBoxes(4));
    const std::vector<int> expected = hitTriangles(*geometry.geometry); // without a tree
    R_MemoryFile file(1000);
    geometry->writeMopp(file);
    // A value behind the tree shows later whether reading stopped exactly at the tree's end.
    file << 77;
    std::vector<std::uint8_t> bytes(file.getAddress(), file.getAddress() + file.getSize());
    int refused = 0;
    for (std::size_t i = 0; i < bytes.size() - 2; ++i)
        for (const int change : {0, 1, 0x80}) {
            // The undamaged bytes need only one pass, at i = 0.
            if (change == 0 && i > 0) continue;
            bytes[i] ^= change;
            R_MemoryFile damaged(bytes.data(), static_cast<unsigned>(bytes.size()), false);
            try {
                geometry->readMoppAndBuildBVTree(damaged);
                // Damage that is not refused must not change the answer to a single line.
                EXPECT_EQ(hitTriangles(*geometry.geometry), expected) << i;
            } catch (R_MemoryFileException_DataError*) {
                ++refused;
                EXPECT_TRUE(i >= 16 && i < 20) << i; // the length
            }
            if (change == 0) {
                int next;
                damaged >> next;
                EXPECT_EQ(next, 77);
            }
            // A second XOR with the same bits restores the byte, so just one byte is wrong at a
            // time.
            bytes[i] ^= change;
        }
    // Four length bytes with two changes each make eight attempts, of which at least five must be
    // refused.
    EXPECT_GT(refused, 4);
}

TEST(Geometry, RefusesTrianglesWithoutTheirVertices) {
    const Geometry geometry(makeBoxes(1));
    R_MemoryFile file(1000);
    geometry->writeMopp(file);
    // One box has 12 triangles with three vertices each, numbered 0 to 35, so 36 is the first that
    // does not exist.
    geometry->setTriangleIndices(3, 0, 1, 36);
    file.toRead();
    EXPECT_THROW(geometry->readMoppAndBuildBVTree(file), R_MemoryFileException_DataError*);
    geometry->setTriangles(geometry->getTriangles(), 40000); // as a level may promise
    EXPECT_THROW(geometry->readMoppAndBuildBVTree(file), R_MemoryFileException_DataError*);
}

TEST(Geometry, KeepsOneOfEqualVertices) {
    const Geometry box(makeBox({0, 0, 0}, {1, 1, 1}));
    EXPECT_TRUE(box->testIsValidPolytope() & hkLooseVertices);
    // Of the 36 vertices the 8 corners remain, and the result is the count that is left.
    EXPECT_EQ(box->removeDuplicateVertices(), 8);
    EXPECT_EQ(box->getVertexCount(), 8);
    EXPECT_EQ(box->testIsValidPolytope(), 0u);
    EXPECT_TRUE(box->testIsApproximatelyConvex());
    // The first triangle brought the first three vertices.
    EXPECT_THAT(box->getTriangles()[0].corners, ElementsAre(0, 1, 2));

    // The second triangle has its corners at x = 0, 1 and 2 on one line, so its area is zero.
    const Geometry flat(
        {{M_Vector3(0, 0, 0), {1, 0, 0}, {0, 1, 0}}, {M_Vector3(0, 0, 0), {1, 0, 0}, {2, 0, 0}}});
    // The old entry 5 must be gone afterwards, as the list is replaced and not extended.
    std::vector<int> triangles{5};
    EXPECT_TRUE(flat->testContainsZeroAreaTriangles(&triangles));
    EXPECT_THAT(triangles, ElementsAre(1));
    EXPECT_TRUE(flat->testContainsZeroAreaTriangles(nullptr));
}

TEST(Geometry, HullsNeedMoreThanAPlane) {
    const Geometry flat(
        {{M_Vector3(0, 0, 0), {1, 0, 0}, {0, 1, 0}}, {M_Vector3(0, 0, 0), {1, 0, 0}, {1, 1, 0}}});
    // Both triangles lie in the plane z = 0, so there is no volume to wrap a hull around.
    try {
        X_HavokHelpers::createConvexShape(flat.geometry, "plate");
        FAIL();
    } catch (const X_HavokHelpers_InvalidObject_Exception* exception) {
        EXPECT_STREQ(exception->getErrorMessage(), "Object \"plate\" is too small for convex hull creation");
    }
}

// --- of models

P_VirtualObject& addMesh(P_VirtualObject& object, const char* name, unsigned vertices,
                         const std::vector<Triangle>& triangles) {
    object.setName(name);
    object.setPrimitiveCount(1);
    P_VertexFormat format;
    format.setHasPosition();
    P_TriangleMesh& mesh = *object.createTriangleMesh(0, nullptr, format);
    // The vertex count is given apart from the triangles, so a mesh can claim 40000 vertices
    // without having a triangle. Otherwise it must be at least three per triangle, as no vertex is
    // shared.
    mesh.allocate(static_cast<unsigned>(triangles.size()), vertices, false);
    mesh.lock();
    for (unsigned i = 0; i < triangles.size(); ++i) {
        for (int corner = 0; corner < 3; ++corner)
            mesh.getVertexBuffer().setPosition(3 * i + corner, triangles[i][corner]);
        mesh.getTriangleBuffer().setVertexIndices(i, int(3 * i), int(3 * i + 1), int(3 * i + 2));
    }
    mesh.unlock();
    return object;
}

TEST(CharacterBones, MakeATargetOfAModelsMeshes) {
    World world;
    P_VirtualObject arm, plate, huge;
    addMesh(arm, "Arm", 36, makeBox({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.5f}));
    addMesh(plate, "Plate", 3, {{M_Vector3(0, 0, 0), {1, 0, 0}, {0, 1, 0}}});
    addMesh(huge, "Huge", 40000, {});

    X_CharacterBones bones;
    EXPECT_THAT(bones.createBones({&arm, &plate}),
                ElementsAre("Warning: mesh \"Plate\" is not valid Havok geometry\n"));
    // Both bones use mesh 0, the arm, and the next line moves the second one by 1 along x.
    X_RigidBodyCharacterBones* const target = bones.allocateRigidBodyBones({0, 0}, nullptr);
    target->setLocalBoneTransformation(1, at(1, 0, 0));
    target->addToWorld(at(0, 5, 0));
    EXPECT_TRUE(target->isGeometric());
    EXPECT_EQ(target->getGeometryCount(), 2);
    X_LineSegmentTestResult hit;
    // The lines pass at the body's height of 5. The arms reach 0.1 to either side of x = 0 and x =
    // 1, so x = 0.5 goes between them.
    const auto shootAt = [&](float x) {
        X_LineSegmentTest::getInstance()->findClosestPointOfCollision(&hit, {{x, 5, -3}, {x, 5, 3}},
                                                                      L::CharacterBones, 0, nullptr, nullptr);
        return hit.hasCollided();
    };
    EXPECT_TRUE(shootAt(0));
    EXPECT_FALSE(shootAt(0.5f));
    EXPECT_TRUE(shootAt(1));
    ASSERT_TRUE(hit.getCollidingGeometry());
    EXPECT_STREQ(static_cast<const char*>(hit.getCollidingGeometry()->getUserData()), "Arm");
    // The line starts at z = -3 and the arm begins at z = 0.
    EXPECT_NEAR(hit.getCollisionDistance(), 3, 1e-4f);
    // Given back while the World it was added to still exists.
    bones.freeRigidBodyBones(target);

    // Without bones there is still a body to hold, but one without geometry.
    X_RigidBodyCharacterBones* const placeholder = bones.allocateRigidBodyBones({}, nullptr);
    EXPECT_FALSE(placeholder->isGeometric());
    bones.freeRigidBodyBones(placeholder);

    try {
        bones.createBones({&arm, &huge});
        FAIL();
    } catch (const X_HavokGeometry_TooLarge_Exception* exception) {
        // The message has to name the mesh at fault, not the valid one before it.
        EXPECT_THAT(exception->getErrorMessage(), HasSubstr("\"Huge\""));
    }
    EXPECT_TRUE(bones.createBones({}).empty());
}

} // namespace
