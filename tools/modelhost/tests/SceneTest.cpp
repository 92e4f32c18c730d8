/*
 * Checks what becomes of glTF files in the host, mostly by building scenes from altered copies of
 * one small file and asking their nodes for their state at chosen times. A test alters the text or
 * the buffer and then makes a Built: without a clip for the rest pose, or with the name of one
 * where movement counts. Expected places have z up, and times are in ticks, 4800 to the second.
 * The test of joined vertices goes without a scene: it writes a mesh of its own and hands it
 * straight to MeshReader.
 */
#include "tools/modelhost/tests/SceneFile.h"

using namespace max;
using testing::HasSubstr;
using testing::StartsWith;
using testkit::errorOf;

// The copy evaluates the point once, which matters where the argument builds a whole scene. The
// braces let one test use the macro several times without a clash over p.
#define EXPECT_PLACE(point, X, Y, Z)                                                                         \
    {                                                                                                        \
        const Point3 p = point;                                                                              \
        EXPECT_NEAR(p.x, X, 1e-5);                                                                           \
        EXPECT_NEAR(p.y, Y, 1e-5);                                                                           \
        EXPECT_NEAR(p.z, Z, 1e-5);                                                                           \
    }

TEST_F(HostTest, BuildsTheSceneOfTheFile) {
    change("\"name\": \"Body\",", R"("name": "Body", "extras": {"hot": 1},)");
    {
        Built still(*this, "");
        // z is up in the scene.
        for (const TimeValue t : {0, 2400}) {
            // In glTF y is up. The third corner lies at (0, 1, 0) in the file, so its height has
            // to turn up as z. Without a clip, half a second changes nothing.
            EXPECT_PLACE(still.corner(1, t), 1, 0, 0);
            EXPECT_PLACE(still.corner(2, t), 0, 0, 1);
        }
        EXPECT_TRUE(still.node("Empty").IsGroupHead());
        // The file gives this joint no mesh, yet a bone needs an object to be seen and exported
        // by.
        EXPECT_EQ(still.node("Arm").EvalWorldState(0).obj->SuperClassID(), GEOMOBJECT_CLASS_ID);
        EXPECT_GT(still.node("Arm").GetNodeTM(0).rotation.determinant(), 0); // only its object is mirrored
        EXPECT_LT(still.node("Arm").GetObjectTM(0).rotation.determinant(), 0);
        auto& material = static_cast<QMMaterial&>(*still.node("Body").GetMtl());
        EXPECT_TRUE(material.m_twoSided && material.m_alphaCompare && material.m_opacityOn);
        // The material asks for MASK without a cutoff, for which glTF sets 0.5, half of the range
        // of a byte.
        EXPECT_EQ(material.m_alphaReference, 128);
        auto* const map = static_cast<BitmapTex*>(material.GetSubTexmap(QMMaterial::Diffuse));
        // The image calls itself "../../red". Only the last part of that may go into the path, or
        // the picture would land outside the folder of the scene.
        EXPECT_THAT(map->GetMapName(), StartsWith(folder / "scene_textures/red_")); // and nowhere else
        BMM_Color_64 pixel;
        ASSERT_NE(map->GetBitmap(0), nullptr);
        map->GetBitmap(0)->GetPixels(0, 0, 1, &pixel);
        EXPECT_GT(pixel.r, 0xF000);
        EXPECT_LT(pixel.b, 0x1000);
        // Has to come before showOnly, since the advice depends on what is hidden: with only the
        // bones shown there is none left to give.
        EXPECT_EQ(still.builder->adviceOnFigure(), "A figure takes two exports: one of its skin, with -only "
                                                   "\"Body\", and one of its bones, with -only \"Hips\".\n");
        EXPECT_EQ(still.node("Body").userProperties, R"({"hot":1})");
        // Gives back the names it did not find. What hangs below a shown node is shown with it, as
        // Arm is here, while its parent is hidden.
        EXPECT_EQ(showOnly(still.scene.root, {"Hips", "Lost"}), "Lost");
        EXPECT_EQ(still.builder->adviceOnFigure(), "");
        EXPECT_TRUE(still.node("Empty").isHidden && still.node("Body").isHidden);
        EXPECT_FALSE(still.node("Arm").isHidden);
    }
    Built turning(*this, "Turn");
    EXPECT_EQ(turning.scene.animRange.End(), 15 * 160);
    EXPECT_PLACE(turning.corner(1, 0), 1, 0, 0);
    // The arm stands at (0, 2, 0) and turns the corner about it; the third one only by three quarters.
    EXPECT_PLACE(turning.corner(1, 2400), -2, 0, 1);
    // The arm alone would take this corner to (-1, 0, 2), while Hips leaves it at (0, 0, 1). Three
    // quarters of the one and a quarter of the other give the place expected.
    EXPECT_PLACE(turning.corner(2, 2400), -0.75f, 0, 1.75f);
    EXPECT_EQ(int(turning.scene.ambient.x * 255), 48); // as where there is no scene
}

TEST_F(HostTest, ClipsBeginWithTheirFirstKey) {
    setNumbers(59, {2, 2.5f}); // where the clip lies in its program's timeline
    Built turning(*this, "Turn");
    // The keys are still half a second apart, so length and places are those of a clip that begins
    // at 0.
    EXPECT_EQ(turning.scene.animRange.End(), 15 * 160);
    EXPECT_PLACE(turning.corner(1, 0), 1, 0, 0);
    EXPECT_PLACE(turning.corner(1, 2400), -2, 0, 1);
}

TEST_F(HostTest, WhatJumpsDoesSoInTheFrameOfItsKey) {
    // A tenth of a second is three frames, or 480 ticks. The frame before, at 320, must show
    // nothing yet of the turn, where a blend would be two thirds through it.
    setNumbers(59, {0, 0.1f});
    change("\"output\": 5", "\"output\": 5, \"interpolation\": \"STEP\"");
    Built turning(*this, "Turn");
    EXPECT_PLACE(turning.corner(1, 320), 1, 0, 0);
    EXPECT_PLACE(turning.corner(1, 480), -2, 0, 1);
}

// The skin and its animations are exported one by one, and must agree about each joint.
TEST_F(HostTest, JointsAreMirroredAsTheirSkinSays) {
    std::string text = scene;
    text.replace(text.find("[-1, 1, 1]"), 10, "[1, 1, 1]"); // now only the matrices of the skin mirror
    folder.write("scene.gltf", text);
    for (const char* const animation : {"", "Turn"}) {
        Built built(*this, animation);
        // Both the rest pose and the clip have to find the mirroring in the matrices of the skin,
        // as the nodes no longer tell of it.
        EXPECT_EQ(built.node("Hips").objOffsetScale.s.x, -1) << animation;
        EXPECT_EQ(built.node("Arm").objOffsetScale.s.x, -1) << animation;
    }
}

TEST_F(HostTest, TellsOfWhatHangsOnBones) {
    // Hangs two nodes on the arm: Sword has a mesh and Lamp has none. The advice is to name only
    // the first, because nothing is lost with the other.
    change("\"name\": \"Arm\"", "\"name\": \"Arm\", \"children\": [4, 5]");
    change("\"skin\": 0}", "\"skin\": 0}, {\"name\": \"Sword\", \"mesh\": 0}, {\"name\": \"Lamp\"}");
    EXPECT_THAT(Built(*this, "").builder->adviceOnFigure(), testing::EndsWith("is not drawn: \"Sword\".\n"));
}

// Modelling programs lay an axis along each bone. This arm points down, and has a mesh of its own.
TEST_F(HostTest, JointsHaveTheAxesOfTheirFigure) {
    // Float 43 begins the matrix of Arm. The new one undoes a half turn about x at the height of
    // 2, along with the mirroring, so that it agrees with the rotation that the next change gives
    // to the node.
    setNumbers(27 + 16, {-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 2, 0, 1});
    change("\"name\": \"Arm\", ", "\"name\": \"Arm\", \"mesh\": 0, \"rotation\": [1, 0, 0, 0], ");
    Built built(*this, "");
    const Matrix3 hips = built.node("Hips").GetNodeTM(0), arm = built.node("Arm").GetNodeTM(0);
    // The half turn must not show in the axes of the bone, which are those of Hips. It goes into
    // the object's own matrix instead, as the place of the arm's mesh shows further down.
    for (int row = 0; row < 3; ++row) EXPECT_LT((arm[row] - hips[row]).length(), 1e-6);
    EXPECT_PLACE(built.corner(1, 0), 1, 0, 0);
    EXPECT_PLACE(Point3(M_Vector3d(1, 1, 0) * built.node("Arm").GetObjectTM(0)), -1, 0, 1);
    // The clip's first key is no rotation at all and replaces the half turn. From the arm the
    // corner is (-1, 2, 0); its height of 2 and the mirroring make that (1, 4, 0), or (1, 0, 4)
    // with z up.
    EXPECT_PLACE(Built(*this, "Turn").corner(1, 0), 1, 0, 4); // where the arm points up
}

// Some modelling programs hang skeletons below a node that the matrices of the skin leave out.
TEST_F(HostTest, StandsInItsRestPoseAsLargeAsItMoves) {
    const struct {
        const char *above, *arm; // the scene's nodes; the arm begins at (0, 2, 0) and holds the second corner
        M_Vector3 corner;        // at rest
    } cases[] = {
        {"[-1, 1, 1]", "", {1, 0, 0}},
        {"[-100, 100, 100]", "", {100, 0, 0}},
        {"[-100, 100, 100], \"translation\": [0, 5, 0]", "", {100, 0, 5}},
        // A pose is no place, and the rest pose is without it.
        {"[-1, 1, 1]", "\"rotation\": [0, 0, 1, 0], ", {1, 0, 0}},
        {"[-100, 100, 100]", "\"rotation\": [0, 0, 1, 0], ", {100, 0, 0}},
    };
    for (const auto& [above, arm, corner] : cases) {
        // Changes add up in text, so each case has to begin with the scene as it was.
        text = scene;
        change("[-1, 1, 1]", above);
        change("\"name\": \"Arm\", ", std::string("\"name\": \"Arm\", ") + arm);
        // The last two cases turn the arm by half about z. If the rest pose took that from the
        // node, the corner would stand at (-1, 0, 4) in the first of them, and not at (1, 0, 0).
        EXPECT_PLACE(Built(*this, "").corner(1, 0), corner.x, corner.y, corner.z);
        EXPECT_PLACE(Built(*this, "Turn").corner(1, 0), corner.x, corner.y, corner.z); // which begins so
    }
}

// Two triangles with an edge in common, whose normals differ there.
TEST_F(HostTest, JoinsVerticesOfOneSurface) {
    // Four vertices mean that the two ends of the edge were joined, six that nothing was. The
    // limit for normals lies between a slant of 0.05 and one of 0.06; a different joint or a
    // normal missing on one side keeps vertices apart as well.
    const struct {
        M_Vector3 first, second;
        float joint;
        std::size_t vertices;
    } cases[] = {
        {{0, 0, 1}, {0, 0, 1}, 0, 4},
        {{0, 0, 1}, {0, 0.0001f, 1}, 0, 4}, // as programs write them along seams
        {{0, 0, 1}, {0, 0.05f, 1}, 0, 4},
        {{0, 0, 1}, {0, 0.06f, 1}, 0, 6}, // a real edge
        {{0, 0, 1}, {0, 0, -1}, 0, 6},
        {{0, 0, 1}, {0, 0, 1}, 1, 6}, // lips that touch
        {{0, 0, 0}, {0, 0, 0}, 0, 4},
        {{0, 0, 0}, {0, 0, 1}, 0, 6},
    };
    text = R"~({"asset": {"version": "2.0"}, "buffers": [{"uri": "mesh.bin", "byteLength": 336}],
        "bufferViews": [{"buffer": 0, "byteLength": 336, "byteStride": 56}], "accessors": [
        {"bufferView": 0, "byteOffset": 0, "componentType": 5126, "count": 6, "type": "VEC3"},
        {"bufferView": 0, "byteOffset": 12, "componentType": 5126, "count": 6, "type": "VEC3"},
        {"bufferView": 0, "byteOffset": 24, "componentType": 5126, "count": 6, "type": "VEC4"},
        {"bufferView": 0, "byteOffset": 40, "componentType": 5126, "count": 6, "type": "VEC4"}],
        "meshes": [{"primitives": [{"attributes":
        {"POSITION": 0, "NORMAL": 1, "JOINTS_0": 2, "WEIGHTS_0": 3}}]}]})~";
    folder.write("scene.gltf", text);
    for (const auto& [first, second, joint, vertices] : cases) {
        std::string data;
        // The third and fourth corner share a place, and so do the second and fifth. The first
        // three make up one triangle, the others the second.
        for (const auto& [x, y] : {std::pair(0.f, 0.f), {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}}) {
            const bool isSecond = data.size() >= 3 * 56;
            const M_Vector3& normal = isSecond ? second : first;
            const float vertex[] = {x, y, 0, normal.x, normal.y, normal.z, isSecond ? joint : 0,
                                    0, 0, 0, 1,        0,        0,        0};
            data.append(reinterpret_cast<const char*>(vertex), sizeof(vertex));
        }
        folder.write("mesh.bin", data);
        const GltfFile from(file);
        MeshReader reader(from);
        reader.add(from.model().meshes[0].primitives[0], 0);
        EXPECT_EQ(reader.mesh.verts.size(), vertices) << &vertices - &cases[0].vertices;
    }
}

// A file may give a name to several things, or none.
TEST_F(HostTest, GivesEachThingANameOfItsOwn) {
    change("\"name\": \"Arm\"", "\"name\": \"Hips\"");
    change("\"name\": \"Empty\", ", "");
    change("\"name\": \"Body\"", "\"name\": \"Hips\""); // from which no joint loses its name
    // Body now comes first in the scene and is called Hips too. If it were served first, Hips 2
    // would be the upper joint, whose grandparent is not Node 0.
    change("[0, 3]", "[3, 0]");
    change("\"animations\": [{\"name\": \"Turn\", ", R"("animations": [{"channels": [], "samplers": []},
        {"name": "Turn", "channels": [], "samplers": []}, {"name": "Turn", )");
    Built built(*this, "Turn 2");
    // Only the third animation has keys, so its length tells that the second Turn was picked and
    // not the first, which is empty.
    EXPECT_EQ(built.scene.animRange.End(), 15 * 160);
    EXPECT_EQ(built.node("Hips 2").GetParentNode()->GetParentNode(), &built.node("Node 0"));
    EXPECT_EQ(Built(*this, "Animation 0").scene.animRange.End(), 0);
    EXPECT_THAT(errorOf([this] { Built(*this, "Run"); }),
                HasSubstr("no animation \"Run\"; the scene has \"Animation 0\", \"Turn\", \"Turn 2\""));
}

// Two of one kind share their animations, which ask for bones by name.
TEST_F(HostTest, FiguresOfOneSceneHaveTheSameBones) {
    change("\"nodes\": [0, 3]", "\"nodes\": [0, 3, 4]");
    change("{\"name\": \"Body\", \"mesh\": 0, \"skin\": 0}", R"({"name": "Body", "mesh": 0, "skin": 0},
        {"name": "Hips", "children": [5, 6]}, {"name": "Arm"}, {"name": "Twin", "mesh": 0, "skin": 1})");
    // The old list of skins goes on under the key "x", which keeps the JSON whole without cutting
    // the list out.
    change("\"skins\": [",
           R"("skins": [{"joints": [1, 2], "inverseBindMatrices": 3}, {"joints": [4, 5]}], "x": [)");
    const std::pair<std::vector<std::string>, const char*> cases[] = {
        {{"Hips 2"}, "Arm"}, {{"Twin"}, "Arm"}, {{"Hips", "Hips 2"}, "Arm 2"}, {{}, "Arm 2"}};
    for (const auto& [only, name] : cases) {
        Built built(*this, "");
        // Looked up before the renaming, after which this name may be gone; the reference stays
        // with the node.
        const INode& arm = built.node("Arm 2");
        EXPECT_EQ(showOnly(built.scene.root, only), "");
        // With one figure shown, by its bones or by its mesh, its bones take the plain names that
        // shared animations ask for. With both shown, the number has to stay to tell them apart.
        built.builder->nameShownAlone();
        EXPECT_STREQ(arm.GetName(), name) << testing::PrintToString(only);
    }
}

// Some converters make the node of a skinned mesh one of its joints.
TEST_F(HostTest, ASkinnedMeshMayHangOnItsOwnNode) {
    change("\"joints\": [1, 2]", "\"joints\": [1, 3]");
    Built built(*this, "");
    // The joint and the mesh come from one node of the file but need two in the scene. The mesh
    // keeps the name, and the joint gets the longer one.
    EXPECT_EQ(built.node("Body (place)").EvalWorldState(0).obj->SuperClassID(), GEOMOBJECT_CLASS_ID);
    // The matrix puts this joint at a height of 2 while its node lies at the origin. Taken from
    // the node, the corner would be at (-1, 0, -2).
    EXPECT_PLACE(built.corner(1, 0), 1, 0, 0);
}

TEST_F(HostTest, RefusesWhatCannotBePlaced) {
    // The first matrix flattens all to a point and cannot be inverted; the number in the second
    // case fits a double but no float.
    const std::pair<const char*, const char*> cases[] = {
        {R"("matrix": [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1])", "node 0 has no size"},
        {R"("translation": [1e300, 0, 0])", "too large"},
    };
    for (const auto& [place, error] : cases) {
        std::string text = scene;
        text.replace(text.find("\"scale\": [-1, 1, 1]"), 19, place);
        folder.write("scene.gltf", text);
        EXPECT_THAT(errorOf([this] { Built(*this, ""); }), HasSubstr(error));
    }
}

// However wide the scene's own picture is.
TEST_F(HostTest, CamerasShowTheHeightThatTheyHave) {
    change("\"scene\": 0,", R"("scene": 0, "cameras": [{"type": "perspective",
        "perspective": {"aspectRatio": 1.7777778, "yfov": 0.6435011, "znear": 0.1}}],)");
    change("{\"name\": \"Empty\",", "{\"name\": \"Empty\", \"camera\": 0,");
    change("[-1, 1, 1]", "[-0.01, 0.01, 0.01]");
    Built built(*this, "");
    EXPECT_NEAR(built.node("Empty").GetNodeTM(0)[0].length(), 1, 1e-6); // small ones see as far as others
    CameraState state;
    Interval valid = FOREVER;
    static_cast<CameraObject*>(built.node("Empty").EvalWorldState(0).obj)->EvalCameraState(0, valid, &state);
    // The file gives the angle from bottom to top, whose half has a tangent of 1/3. The state
    // holds the angle across: 1/3 * 4/3 = 4/9, where the file's own ratio would give 16/27.
    EXPECT_FLOAT_EQ(std::tan(state.fov / 2), 4 / 9.0f); // a third up, in a picture of four to three
}

TEST_F(HostTest, LightsReachAsFarAsTheyAreStrong) {
    std::string text = scene;
    text.replace(text.find("\"nodes\": [0, 3]"), 15, "\"nodes\": [0, 3, 4, 5, 6, 7, 8]");
    text.replace(text.find("\"skin\": 0}"), 11, R"("skin": 0},
        {"name": "Lamp", "extensions": {"KHR_lights_punctual": {"light": 0}}},
        {"name": "Candle", "extensions": {"KHR_lights_punctual": {"light": 1}}},
        {"name": "Torch", "extensions": {"KHR_lights_punctual": {"light": 2}}},
        {"name": "Sun", "extensions": {"KHR_lights_punctual": {"light": 3}}},
        {"name": "Moon", "extensions": {"KHR_lights_punctual": {"light": 4}}})");
    text.replace(text.rfind('}'), 1, R"(, "extensionsUsed": ["KHR_lights_punctual"],
        "extensions": {"KHR_lights_punctual": {"lights": [{"type": "point", "intensity": 64},
            {"type": "point", "intensity": 0.5}, {"type": "spot", "intensity": 9, "range": 20, "spot": {}},
            {"type": "directional", "intensity": 4}, {"type": "directional", "intensity": 1}]}}})");
    folder.write("scene.gltf", text);
    Built built(*this, "");
    // Strength ends at 1, and what is beyond goes into the range: 64 reaches 8, its square root.
    // Candle keeps its 0.5 and a range of 1, and Torch the 20 that its file states. The
    // directional lights have no range and are measured by the strongest, so that 1 beside 4 gives
    // 0.25.
    const std::tuple<const char*, float, float> lights[] = {
        {"Lamp", 1, 8}, {"Candle", 0.5f, 1}, {"Torch", 1, 20}, {"Sun", 1, 0}, {"Moon", 0.25f, 0}};
    for (const auto& [name, strength, range] : lights) {
        LightState state;
        Interval valid = FOREVER;
        static_cast<LightObject*>(built.node(name).EvalWorldState(0).obj)->EvalLightState(0, valid, &state);
        EXPECT_FLOAT_EQ(state.intens, strength) << name;
        EXPECT_FLOAT_EQ(state.attenEnd, range) << name;
    }
}

TEST_F(HostTest, MeshesHaveTheCoordinatesOfTheirParts) {
    std::string text = scene;
    // Each call writes the text as it is by then and builds anew. The mesh is returned as a copy
    // because the scene that owns it ends with the call.
    const auto mesh = [&] {
        folder.write("scene.gltf", text);
        Built built(*this, "");
        return static_cast<TriObject*>(built.node("Body").EvalWorldState(0).obj)->mesh;
    };
    EXPECT_EQ(mesh().tVerts.size(), 3);
    EXPECT_TRUE(mesh().vertCol.empty());
    const std::size_t picture = text.find("{\"index\": 0}");
    text.replace(picture, 12, "{\"index\": 0, \"texCoord\": 1}");
    EXPECT_EQ(mesh().vertCol.size(), 3); // the picture lies by the other set, which is not there
    text.replace(picture, 27, "{\"index\": 0}");
    // Parts without any before and after one that has the second set.
    const std::size_t part = text.find("{\"material\": 0"), end = text.find("}}", part) + 2;
    std::string bare = text.substr(part, end - part), second = bare;
    bare.erase(bare.find("\"TEXCOORD_0\": 1, "), 17);
    second.replace(second.find("\"TEXCOORD_0\""), 12, "\"TEXCOORD_1\"");
    text.replace(part, end - part, bare + ", " + second + ", " + bare);
    const Mesh mixed = mesh();
    // The one texture uses the first set, which no part has now, so that channel is left out
    // entirely instead of being filled up.
    EXPECT_TRUE(mixed.tVerts.empty() && mixed.tvFace.empty());
    EXPECT_EQ(mixed.vertCol.size(), 3);
    // Once a part has the second set, the faces of the others need entries too, or the numbers of
    // faces would no longer match. The middle face still points at its own three coordinates.
    ASSERT_EQ(mixed.vcFace.size(), 3);
    EXPECT_EQ(mixed.vcFace[1].t[2], 2);
}
