/*
 * Checks how the exporter turns scene meshes and skins into chunks: places, triangle order, shared
 * and split vertices, normals, material groups, repeated geometry and bone influences. Each test
 * fills the scene of the fixture, exports it and compares the result with numbers worked out by
 * hand, or in the random test with a list built beside the mesh. Turning the first face of the
 * square makes its vertices come out in the order 2, 1, 0, 3, and many expected lists below follow
 * from that. The failing exports are checked by their messages and by the files they leave alone.
 */
#include "maxplugins/qmexport/tests/ExportedScene.h"

#include <gmock/gmock.h>

#include <random>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct MeshTest : ExportedScene {
    // Returns a copy, since the model goes away with the call. If there is no mesh at all, at()
    // throws and the test ends there.
    QM2::MeshChunk only() {
        const Model model = exported();
        EXPECT_EQ(model.meshes.size(), 1);
        return model.meshes.at(0);
    }
};

TEST_F(MeshTest, ComesOutMirroredWithItsFacesTurned) {
    TriObject* const object = square();
    object->mesh.verts[2].z = 5;
    INode& node = add("Square", object);
    node.transform = [](TimeValue) { return Matrix3({}, {10, 20, 30}); };
    node.userProperties = "weight = 3";
    const QM2::MeshChunk mesh = only();
    EXPECT_EQ(mesh.node.name, "Square");
    EXPECT_EQ(mesh.node.extraText, "weight = 3");
    // z points up in the scene, y in the engine, which also looks the other way along z.
    const M_Vector3 corner = M_Vector3(1, 1, -5) * mesh.node.transform;
    // In the scene the corner (1, 1, 5) moves by (10, 20, 30) to (11, 21, 35). With y and z
    // exchanged that is (11, 35, 21).
    EXPECT_NEAR(corner.x, 11, 1e-5);
    EXPECT_NEAR(corner.y, 35, 1e-5);
    EXPECT_NEAR(corner.z, 21, 1e-5);
    EXPECT_THAT(mesh.vertices->positions,
                ElementsAre(M_Vector3(1, 1, -5), M_Vector3(1, 0, 0), M_Vector3(0, 0, 0), M_Vector3(0, 1, 0)));
    // Mirroring would turn the faces inside out, so their corners are reversed: 0, 1, 2 becomes 2,
    // 1, 0 and 0, 2, 3 becomes 3, 2, 0. Vertices are numbered as they first appear, so scene
    // vertex 2 gets index 0, vertex 0 gets index 2, and the second face reads 3, 0, 2.
    EXPECT_THAT(mesh.triangles->indices, ElementsAre(0, 1, 2, 3, 0, 2));
    EXPECT_FALSE(mesh.channels[0]);
}

TEST_F(MeshTest, VerticesPartAtEdgesAndSeams) {
    const struct {
        const char* what;
        std::function<void(Mesh&)> change;
        // Starts from the four corners of the square, of which the faces share 0 and 2. If the
        // faces have no smoothing group in common, both part and 4 + 2 = 6 vertices result. Groups
        // are bits: 3 contains bit 1, which the other face has too, so nothing parts, while 0
        // smooths with nothing.
        std::size_t vertices;
    } cases[] = {
        {"smooth", [](Mesh&) {}, 4},
        {"an edge between the faces", [](Mesh& m) { m.faces[1].smGroup = 2; }, 6},
        {"flat faces", [](Mesh& m) { m.faces[0].smGroup = m.faces[1].smGroup = 0; }, 6},
        {"smooth in one of several groups", [](Mesh& m) { m.faces[1].smGroup = 3; }, 4},
        {"one place in the picture",
         [](Mesh& m) {
             m.tVerts = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
             m.tvFace = {{{0, 1, 2}}, {{0, 2, 3}}};
         },
         4},
        {"a seam in the picture",
         [](Mesh& m) {
             m.tVerts = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {5, 5, 0}};
             // Only corner 0 of the second face uses another coordinate, so one shared vertex
             // parts and 4 becomes 5.
             m.tvFace = {{{0, 1, 2}}, {{4, 2, 3}}};
         },
         5},
        {"a seam in the second picture",
         [](Mesh& m) {
             m.tVerts = {{0, 0, 0}};
             m.tvFace = {{{0, 0, 0}}, {{0, 0, 0}}};
             // The first channel is the same at all corners, so the split comes from the second
             // one alone. It differs between the faces at both shared vertices, which gives 6.
             m.vertCol = {{0, 0, 0}, {5, 5, 0}};
             m.vcFace = {{{0, 0, 0}}, {{1, 1, 1}}};
         },
         6},
        {"a loose vertex, removed", [](Mesh& m) { m.verts.emplace_back(9, 9, 9); }, 4},
    };
    for (const auto& test : cases) {
        TriObject* const object = square();
        test.change(object->mesh);
        // The root is a member of the scene, so it is destroyed and built again in place. Each
        // case starts with an empty tree, while the scene keeps its folder and range.
        scene.root.~INode();
        new (&scene.root) INode;
        // Makes add() create a new material instead of using the pointer from the tree that was
        // just destroyed.
        material = nullptr;
        add("Square", object);
        EXPECT_EQ(only().vertices->positions.size(), test.vertices) << test.what;
    }
    // The scene still holds the last case, whose loose vertex now stays: 4 + 1.
    settings.removeFloatingVertices = 0;
    EXPECT_EQ(only().vertices->positions.size(), 5);
}

TEST_F(MeshTest, NormalsThatTheSceneHasStay) {
    TriObject* const object = square();
    object->mesh.normals = {{0, 0, 1}, {1, 0, 0}, {}, {0, 2, 0}}; // one is not set
    add("Square", object);
    // In the order 2, 1, 0, 3: vertex 2 has no normal of its own and gets that of the faces,
    // vertex 1 keeps its own, vertex 0 is mirrored along z, and vertex 3 is brought from length 2
    // to 1.
    EXPECT_THAT(only().vertices->normals, ElementsAre(M_Vector3(0, 0, -1), M_Vector3(1, 0, 0),
                                                      M_Vector3(0, 0, -1), M_Vector3(0, 1, 0)));
}

// Whatever a mesh is like, each corner keeps its place, its places in the pictures and its material.
TEST_F(MeshTest, NothingMovesInRandomMeshes) {
    // The fixed seed gives the same meshes in each run, so a failing round can be repeated.
    std::mt19937 random(7);
    const auto below = [&random](std::size_t count) { return DWORD(random() % count); };
    auto* const materials = new MultiMtl;
    for (const char* const name : {"A", "B", "C"}) materials->AddSubMtl(makeMaterial(name));
    materials->AddSubMtl(nullptr);
    INode& node = add("Mesh", nothing());
    node.SetMtl(materials);
    for (int round = 0; round < 60; ++round) {
        Mesh& mesh = static_cast<TriObject*>(node.GetObjectRef())->mesh;
        mesh = {};
        // At least one vertex, as below() divides by its argument.
        const std::size_t vertices = 1 + below(30);
        for (std::size_t i = 0; i < vertices; ++i)
            mesh.verts.emplace_back(float(i), float(below(9)), float(below(9)));
        // The x of a coordinate is its own index, like the x of each vertex above. Mirroring
        // leaves x alone, so an exported corner still tells which vertex and coordinates it came
        // from.
        for (DWORD i = 0; i < 9; ++i) mesh.tVerts.emplace_back(float(i), 0.0f, 1.0f);
        mesh.vertCol = mesh.tVerts;
        // Some faces are damaged.
        std::vector<std::array<float, 3>> expected; // of all corners: vertex and coordinates
        for (DWORD i = below(60); i; --i) {
            // The first corner may be one past the last vertex, and two corners may be the same.
            // Such faces are expected to be dropped, so the check below leaves them out of the
            // list.
            Face face{{below(vertices + 1), below(vertices), below(vertices)}, below(8), WORD(below(9))};
            mesh.faces.push_back(face);
            mesh.tvFace.push_back({{below(9), below(9), below(9)}});
            mesh.vcFace.push_back({{below(9), below(9), below(9)}});
            const auto& v = face.v;
            if (v[0] == vertices || v[0] == v[1] || v[1] == v[2] || v[2] == v[0]) continue;
            for (const std::size_t corner : {0, 1, 2})
                expected.push_back({float(v[corner]), float(mesh.tvFace.back().t[corner]),
                                    float(mesh.vcFace.back().t[corner])});
        }
        const QM2::MeshChunk result = only();
        ASSERT_TRUE(result.isConsistent());
        std::vector<std::array<float, 3>> corners;
        if (result.triangles)
            for (std::size_t group = 0; group < result.triangles->groups.size(); ++group)
                for (const unsigned short corner :
                     result.triangles->groups[group].of(result.triangles->indices)) {
                    // Indices count from the first vertex of their group, so the start of the
                    // group has to be added.
                    const std::size_t i = result.vertices->groups[group].first + corner;
                    corners.push_back({result.vertices->positions[i].x, result.channels[0]->coordinates[i].x,
                                       result.channels[1]->coordinates[i].x});
                    const M_Vector3& normal = result.vertices->normals[i];
                    // Accepts length 1 and also length 0, where the product is 0. A length of 0.5
                    // would give 0.25 and fail.
                    ASSERT_LT(std::abs(normal.length() - 1) * normal.length(), 1e-4);
                }
        // Grouping by material and turning the faces change the order of the corners, so both
        // lists are sorted before they are compared.
        std::ranges::sort(expected);
        std::ranges::sort(corners);
        ASSERT_EQ(corners, expected) << round;
    }
}

TEST_F(MeshTest, HasAGroupForEachMaterialAndOneForNone) {
    auto* const materials = new MultiMtl;
    materials->AddSubMtl(makeMaterial("A"));
    materials->AddSubMtl(makeMaterial("B"));
    materials->AddSubMtl(nullptr);
    TriObject* const object = square();
    object->mesh.faces.push_back({{0, 1, 3}, 1, 0});
    object->mesh.faces[0].matID = 4; // counts on from the first material again
    object->mesh.faces[1].matID = 2;
    add("Square", object).SetMtl(materials);
    const QM2::MeshChunk mesh = only();
    // Face 0 has material 4, and 4 % 3 = 1 is B. Face 2 uses A. Face 1 has the empty slot, and its
    // group comes last although its face lies between the others.
    EXPECT_THAT(mesh.materialNames->names, ElementsAre("B", "A", ""));
    EXPECT_EQ(mesh.triangles->groups, (QM2::GroupRuns{{0, 3}, {3, 3}, {6, 3}}));
    // Groups share no vertices: three faces give 3 * 3 = 9, though the square has four corners.
    EXPECT_EQ(mesh.vertices->groups, (QM2::GroupRuns{{0, 3}, {3, 3}, {6, 3}}));

    settings.materials = 0;
    const QM2::MeshChunk plain = only();
    EXPECT_FALSE(plain.materialNames);
    EXPECT_EQ(plain.triangles->groups, (QM2::GroupRuns{{0, 9}}));
}

TEST_F(MeshTest, IsRefusedWhenAGroupIsTooLarge) {
    auto* const object = new TriObject;
    for (DWORD i = 0; i < 65537; ++i) object->mesh.verts.emplace_back(float(i), float(i % 2), 0.0f);
    // Each new vertex forms a triangle with the two before it, so all 65537 are in use and, with
    // one smoothing group, none part. Indices of 16 bits reach 65536 vertices, one fewer.
    for (DWORD i = 2; i < 65537; ++i) object->mesh.faces.push_back({{i - 2, i - 1, i}, 1, 0});
    add("Strip", object);
    EXPECT_EQ(exportTo(), 0);
    EXPECT_THAT(messages, HasSubstr("ERROR: Object \"Strip\" has more than 65536 vertices"));
    // Without the last face vertex 65536 is loose and gets removed, which leaves exactly as many
    // as fit.
    object->mesh.faces.pop_back();
    EXPECT_EQ(exportTo(), 1) << messages;
}

TEST_F(MeshTest, RepeatsGeometryOnlyWhereItLooksTheSame) {
    TriObject* const object = square();
    add("First", object);
    add("Same", object);
    add("Offset", object).objOffsetPos = {1, 0, 0};
    add("Painted", object).SetMtl(makeMaterial("Other"));
    add("PaintedToo", object).SetMtl(scene.root.GetChildNode(3)->GetMtl());
    const auto sources = [this] {
        std::vector<std::string> names;
        // The loop may run over a member of the returned model, as binding to the member keeps the
        // whole temporary alive.
        for (const QM2::MeshChunk& mesh : exported().meshes)
            names.emplace_back(mesh.instanceSource ? mesh.instanceSource->c_str() : "");
        return names;
    };
    // An empty name means that the mesh has its own geometry. Offset has other vertices and
    // Painted another material, so neither can refer to First, but PaintedToo matches Painted in
    // both.
    EXPECT_THAT(sources(), ElementsAre("", "First", "", "", "Painted"));
    settings.saveReferencesOnce = 0;
    EXPECT_THAT(sources(), ElementsAre("", "", "", "", ""));
}

// A mirrored object keeps the order of its corners, as the mirroring goes into its vertices.
TEST_F(MeshTest, TakesTheObjectsPlaceIntoTheVertices) {
    INode& node = add("Square", square());
    node.objOffsetPos = {10, 0, 0};
    node.objOffsetScale.s.x = -1;
    const QM2::MeshChunk pivot = only();
    // The offset and the scale of -1 turn x = 0 into 10 and x = 1 into 10 - 1 = 9. This second
    // mirroring cancels the one along z, so the corners keep the order 0, 1, 2, 3 here.
    EXPECT_THAT(pivot.vertices->positions, ElementsAre(M_Vector3(10, 0, 0), M_Vector3(9, 0, 0),
                                                       M_Vector3(9, 1, 0), M_Vector3(10, 1, 0)));
    EXPECT_EQ(pivot.node.transform.translation, M_Vector3());
    settings.pivotAsMeshCenter = 0;
    const QM2::MeshChunk plain = only();
    // Now the node carries the offset, while the mirroring stays in the vertices: x = 1 becomes
    // -1.
    EXPECT_EQ(plain.node.transform.translation, M_Vector3(10, 0, 0));
    EXPECT_GT(plain.node.transform.rotation.determinant(), 0); // or its front would not be drawn
    EXPECT_THAT(plain.vertices->positions, ElementsAre(M_Vector3(0, 0, 0), M_Vector3(-1, 0, 0),
                                                       M_Vector3(-1, 1, 0), M_Vector3(0, 1, 0)));
    EXPECT_EQ(plain.triangles->indices, pivot.triangles->indices);
}

// ---- skins

struct SkinTest : ExportedScene {
    // The outer list has one entry for each vertex of the square. Each bone that is named also
    // gets an entry in meshToBone.
    INode& skinned(const char* name, std::vector<std::vector<Physique::Influence>> vertices) {
        auto* const physique = new Physique;
        physique->vertices = std::move(vertices);
        for (const auto& vertex : physique->vertices)
            for (const auto& influence : vertex) physique->meshToBone[influence.bone] = {};
        auto* const object = new IDerivedObject(square());
        object->AddModifier(physique);
        return add(name, object);
    }
};

TEST_F(SkinTest, BonesAreTheMeshesOfTheSkeleton) {
    INode& top = add("Top", new HelperObject);
    INode& hips = add("Hips", nothing(), &top);
    INode& joint = add("Joint", new HelperObject, &hips);
    INode& leg = add("Leg", nothing(), &joint);
    INode& lamp = add("Lamp", new LightObject([](TimeValue) { return LightState(); }), &leg);
    INode& arm = add("Arm", nothing(), &hips);
    // Skinned meshes cannot be exported beside other visible objects, so the skeleton is hidden.
    // It still supplies the bones.
    top.isHidden = hips.isHidden = joint.isHidden = leg.isHidden = lamp.isHidden = arm.isHidden = true;
    skinned("Body", {{{&lamp, 1}}, {{&arm, 0.25f}, {&joint, 0.75f}}, {{&top, 1}}, {{&leg, 1}}});
    skinned("Head", {{{&arm, 1}}, {{&arm, 1}}, {{&arm, 1}}, {{&arm, 1}}});

    const Model model = exported();
    const QM2::SkinChunk skin = exportedSkin();
    EXPECT_THAT(skin.boneNames, ElementsAre("Hips", "Leg", "Arm"));
    EXPECT_THAT(skin.names, ElementsAre("Body", "Head"));
    EXPECT_THAT(skin.primitiveFirstVertex, ElementsAre(0, 4));
    EXPECT_THAT(skin.primitiveVertexCount, ElementsAre(4, 4));
    // The vertices lie in the order of the model's: 2, 1, 0, 3 of the square.
    EXPECT_THAT(skin.boneCount, ElementsAre(1, 2, 1, 1, 1, 1, 1, 1));
    EXPECT_THAT(skin.firstInfluence, ElementsAre(0, 1, 3, 4, 5, 6, 7, 8));
    // Nodes that are no meshes pass their weight on: Lamp to Leg (1) and Joint to Hips (0), the
    // nearest mesh above, and Top, with none above, to Hips. In the order 2, 1, 0, 3, Body gives
    // 0, then 2 and 0, then 1, then 1. The four vertices of Head all give Arm (2).
    EXPECT_THAT(skin.boneIndices, ElementsAre(0, 2, 0, 1, 1, 2, 2, 2, 2));
    EXPECT_THAT(skin.weights, ElementsAre(1, 0.25f, 0.75f, 1, 1, 1, 1, 1, 1));
}

TEST_F(SkinTest, FailsAsAWholeAndTouchesNoFile) {
    INode& bone = add("Bone", nothing());
    bone.isHidden = true;
    skinned("Body", {{{&bone, 1}}, {{&bone, 1}}, {{&bone, 1}}, {{&bone, 1}}});
    ASSERT_EQ(exportTo(), 1) << messages;
    const std::string model = bytes("model.qm2"), skin = bytes("model.skd");

    INode& stiff = add("Stiff", square());
    std::vector<INode*> others;
    for (const char* const name : {"A", "B", "C", "D"}) others.push_back(&add(name, nothing()));
    EXPECT_EQ(exportTo(), 0);
    // Five objects are in the way; the message names three and counts the rest.
    EXPECT_EQ(messages, "ERROR: Skinned meshes are exported without other objects. Hide them or the others: "
                        "\"Stiff\", \"A\", \"B\" and 2 more\n"
                        "Export process canceled due to error(s) encountered.\n");
    for (INode* const other : others) other->isHidden = true;
    EXPECT_EQ(bytes("model.qm2"), model);
    EXPECT_EQ(bytes("model.skd"), skin);
    stiff.isHidden = true;
    ASSERT_EQ(exportTo(), 1) << messages;
    EXPECT_EQ(bytes("model.qm2"), model);

    // Without any skin the option counts as off.
    scene.root.GetChildNode(1)->isHidden = true;
    // Child 1 is Body, added after Bone, so no visible node has a skin now and Stiff is exported
    // as a plain mesh.
    stiff.isHidden = false;
    EXPECT_EQ(exportTo("stiff.qm2"), 1) << messages;
    EXPECT_EQ(bytes("stiff.skd"), "");
}

TEST_F(SkinTest, TellsOfMoreBonesThanTheGameMoves) {
    INode& bone = add("Bone", nothing());
    bone.isHidden = true;
    skinned("Body", {{{&bone, 1}}, {{&bone, 1}}, {{&bone, 1}}, {{&bone, 1}}});
    // Counting starts at 1 because Bone itself is the first, so the loop fills the skeleton
    // exactly to the limit.
    for (int i = 1; i < QM2::MostBones; ++i) add(std::to_string(i).c_str(), nothing(), &bone).isHidden = true;
    EXPECT_EQ(exportTo(), 1) << messages;
    add("One more", nothing(), &bone).isHidden = true;
    EXPECT_EQ(exportTo(), 0);
    EXPECT_THAT(messages, HasSubstr("ERROR: The skeleton has 257 bones, and the game moves 256 at most."));
}

TEST_F(SkinTest, TellsOfVerticesWithoutABone) {
    INode& bone = add("Bone", nothing());
    bone.isHidden = true;
    skinned("Body", {{{&bone, 1}}, {}, {{&bone, 1}}});
    EXPECT_EQ(exportTo(), 0);
    EXPECT_THAT(messages, HasSubstr("ERROR: Could not find vertex export 1 for skinning (object \"Body\")"));
    EXPECT_EQ(bytes("model.qm2"), "");
}

} // namespace
