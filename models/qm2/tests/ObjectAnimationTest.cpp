/*
 * Builds animated models from script blocks and small QM2 files, poses them, and compares mesh
 * matrices, bounds, visibility and error texts with worked-out values. A test may first write
 * chunks to files, then calls load(), which reads a script block into a QM_ObjectAnimation, and
 * then drives the result directly. Many expected numbers rest on the figure's two animations:
 * number 0 holds the hips at height 1 with a straight arm, while number 1 has lifted them to 3 and
 * turned the arm by 90 degrees at frame 10. The loader and model callbacks are static, so a test
 * that sets one has to clear it before its local object dies.
 */
#include "models/qm2/AnimationLODs.h"
#include "models/qm2/ObjectAnimationState.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

#include <cmath>

using namespace qm2test;
using testing::HasSubstr;
using testkit::errorOf;

namespace {

// Adds to the figure's files a quick way from script text to a model, and a way to read a turn
// back out of a matrix.
struct Models : Figure {
    // Of the figure's bones, or of a script that is given.
    std::unique_ptr<QM_ObjectAnimation> load(const char* block, const char* text = nullptr) const {
        // Given text goes under one fixed name, so a later call replaces the script of an earlier
        // one.
        if (text) folder.write("other.qm", text);
        // The script ends with this function while the model lives on, so a model must not need
        // its script once it is constructed.
        R_Script script(text ? "other.qm" : "figure.qm");
        return std::make_unique<QM_ObjectAnimation>(&script, block, nullptr, true);
    }
    // The text has to name its block "model", since that is the one asked for here.
    std::string failure(const char* text) const {
        return errorOf([&] { load("model", text); });
    }

    // Reads the turn about z from where the x axis has gone: a first row of (1, 0, 0) gives 0
    // degrees and (0, 1, 0) gives 90. The length of the row cancels out in atan2, so a wrong scale
    // does not show here and has to be checked apart.
    static float angleOf(const P_VirtualObject& mesh) {
        const M_Vector3& row = mesh.getObjectMatrix().rotation[0];
        return std::atan2(row.y, row.x) * 180 / std::numbers::pi_v<float>;
    }
};

TEST_F(Models, HaveTheirMeshesAndMaterials) {
    const auto bones = load("bones"), skin = load("skin");
    ASSERT_EQ(bones->getTotalMeshes(), 2);
    // The mesh is called "Arm". This lookup ignores case, and the case-sensitive one below must
    // miss the same spelling.
    P_VirtualObject* const arm = bones->getMeshByName("ARM");
    ASSERT_EQ(arm, bones->getMesh(1));
    EXPECT_EQ(bones->getMeshByNameCaseSensitive("ARM"), nullptr);
    EXPECT_EQ(arm->getPosition(), M_Vector3(1, 1, 0));
    // The bone's index is the same as that of its mesh, which was 1 above.
    EXPECT_EQ(bones->getBoneHandle("arm").getBoneIndex(), 1);
    EXPECT_THAT(errorOf([&] { bones->getBoneHandle("Leg"); }),
                HasSubstr("Bone \"Leg\" not found from object"));

    P_VirtualObject& body = *skin->getMesh(0);
    ASSERT_EQ(body.getPrimitiveCount(), 2);
    P_TriangleMesh& cloth = *body.getTriangleMesh(1);
    EXPECT_EQ(cloth.getVertexBuffer().getPosition(2), M_Vector3(2, 2, 0));
    EXPECT_EQ(cloth.getVertexBuffer().getTextureCoordinate(0, 2), M_Vector4(2, 0.5f, 0, 0));
    EXPECT_EQ(cloth.getTriangleBuffer().getVertexIndex(0, 2), 2);
    // Compares pointers: the mesh has to use the very material that the manager holds, not an
    // equal copy of it.
    EXPECT_EQ(body.getPrimitiveInstance(1)->getMaterial(),
              skin->getMaterialManager()->findMaterial("Cloth")->getMaterial());
}

TEST_F(Models, FindTheirTexturesFromTheirOwnFolder) {
    folder.write("hero/skins/none.txt", "");
    savePicture("hero/skins/coat.tga", {1, 2, 3});
    QMMaterialChunk coat = material("coat");
    // The first folder of the list does not exist, so the search has to go on to the second, which
    // is taken relative to hero/, where the model lies.
    save("hero/hero.qm2", MaterialListChunk{"missing;skins", {coat}}, skinMesh("Body", {"coat"}));
    const auto model = load("model", "[model] { [geometry] exportdata = \"hero/hero.qm2\"; }");
    EXPECT_NE(model->getMesh(0)->getPrimitiveInstance(0)->getMaterial()->getTexture(0), nullptr);
    // The name is that of the picture with its ending, not that of the material, which is just
    // "coat".
    EXPECT_STREQ(model->getMesh(0)->getPrimitiveInstance(0)->getName(), "coat.tga");
}

// A plain colour takes texture coordinates of its own, of which the file holds none.
TEST_F(Models, GiveEachLayerItsCoordinates) {
    QMMaterialChunk paint = material("Skin");
    paint.diffuseLightingMode = 1;
    paint.vertexAlpha = true;
    paint.vertexAlphaValue = 0.5f;
    // The reflection layer gets the same settings as the diffuse one, so the two can be told apart
    // by their coordinates alone.
    paint.layers[QMMaterialChunk::ReflectionLayer] = paint.layers[QMMaterialChunk::DiffuseLayer];
    paint.reflectionMode = 2;
    MeshChunk mesh = skinMesh("Body", {"Skin"});
    mesh.channels[1].fill() = *mesh.channels[0];
    // Changes one entry of the copied channel. Vertex 2 has (2, 0.5) in the first channel and (7,
    // 8) in the second, which shows which channel each layer was given.
    mesh.channels[1].fill().coordinates[2] = {7, 8, 0};
    save("painted.qm2", MaterialListChunk{"", {paint}}, mesh);
    const auto model = load("model", "[model] { [geometry] exportdata = \"painted.qm2\"; }");
    const P_VertexBuffer& vertices = model->getMesh(0)->getTriangleMesh(0)->getVertexBuffer();
    // Three sets come from two channels: set 0 is the file's first channel, set 1 the zeros for
    // the plain colour, and set 2 the file's second channel, moved up by one.
    ASSERT_EQ(vertices.getFormat().getTextureCoordinateCount(), 3);
    EXPECT_EQ(vertices.getTextureCoordinate(0, 2), M_Vector4(2, 0.5f, 0, 0));
    EXPECT_EQ(vertices.getTextureCoordinate(1, 2), M_Vector4(0, 0, 0, 0));
    EXPECT_EQ(vertices.getTextureCoordinate(2, 2), M_Vector4(7, 8, 0, 0));
    // An alpha of 0.5 is 127.5 of 255. The tolerance lets it be stored as either 127 or 128.
    EXPECT_NEAR(vertices.getAlpha(2), 127.5f, 0.6f);
}

TEST_F(Models, PlayAndBlendTheirAnimations) {
    const auto model = load("bones");
    P_VirtualObject &hips = *model->getMesh(0), &arm = *model->getMesh(1);
    EXPECT_FLOAT_EQ(model->getAnimationLength(1), 1.1f);
    // At ten frames a second, half a second is frame 5, midway between heights 1 and 3, hence the
    // 2 below.
    EXPECT_TRUE(model->animateObject(1, 0.5f, nullptr));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 2, 0));
    EXPECT_FALSE(model->animateObject(7, 0.5f, nullptr));
    // The first animation exists and would lift the hips to 3 by itself. As the second does not,
    // the call has to refuse before it moves a mesh, so the height stays 2.
    EXPECT_FALSE(model->crossAnimateObjectFrame(1, 10, 0.5f, 7, 0, nullptr));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 2, 0));

    // Half a weight halves the turn.
    EXPECT_TRUE(model->crossAnimateObjectFrame(0, 0, 0.5f, 1, 10, nullptr));
    EXPECT_NEAR(angleOf(arm), 45, 1e-3f);
    // The plain mean of (1, 0, 0) and (0, 1, 0) is only 0.707 long, so this fails if a blended
    // rotation is not brought back to length. The angle above would not notice.
    EXPECT_NEAR(arm.getObjectMatrix().rotation[0].length(), 1, 1e-5f);
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 2, 0));
    // The third pose gets the weight that the first two leave, here 0.5. The height is 0.25 * 1 +
    // 0.25 * 3 + 0.5 * 1 = 1.5.
    EXPECT_TRUE(model->crossAnimateObjectFrame(0, 0, 0.25f, 1, 10, 0.25f, 0, 0, nullptr));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 1.5f, 0));
    // Back to the straight arm first, because the next call blends with the pose that the mesh has
    // at that moment.
    model->animateObjectFrame(0, 0, nullptr);
    // Takes a mesh index, a time and a weight: second 1 is frame 10, where the arm is turned by 90
    // degrees, and half of that is 45.
    EXPECT_TRUE(model->subAnimateObject(1, 1, 0.5f));
    EXPECT_NEAR(angleOf(arm), 45, 1e-3f);

    // Twice the speed needs half the time: 0.25 s * 20 is frame 5 again, so the hips must come to
    // the same height as at the start.
    model->setAnimationFPS(1, 20);
    EXPECT_TRUE(model->animateObject(1, 0.25f, nullptr));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 2, 0));
}

// Skeletons that were made in centimetres hang below a scale of a hundredth.
TEST_F(Models, KeepTheirSizeWhileTheyAreBlended) {
    // Takes the matrix by value and scales its rotation part, so the translation keeps its size.
    const auto scaled = [](M_Matrix4x3 place, const M_Vector3& scale) {
        applyScale(place.rotation, scale);
        return place;
    };
    // The y size differs from the other two, so a blend that puts back one common scale for all
    // axes is caught as well.
    const M_Vector3 small(0.01f, 0.02f, 0.01f);
    save("small.qm2", moves("Hips", {{0, scaled(at(0, 1, 0), small)}}),
         moves("Arm", {{0, scaled(turned(90, {1, 0, 0}), small * 3)}}));
    // The rows are about a hundredth long here, so a mode that makes them unit length has to give
    // the size back afterwards.
    for (const char* const mode : {"linear", "normalized", "orthonormalized"}) {
        const auto model =
            load("model", R_STR("[model] { [geometry] exportdata = \"rest.qm2\"; crossmode = \"%s\"; "
                                "[animation] index = 0; filename = \"rest.qm2\"; "
                                "[animation] index = 1; filename = \"small.qm2\"; }",
                                mode));
        const auto expectSize = [&](unsigned mesh, const M_Vector3& size) {
            const M_Vector3 found = getScale(model->getMesh(mesh)->getObjectMatrix().rotation);
            // Names the mode and the sizes found, since the same check runs for several modes and
            // several ways of blending.
            EXPECT_LT((found - size).maxNorm(), 1e-5f) << mode << ", " << found.x << ", " << found.y;
        };
        QM_ObjectAnimationState pose(*model), other(*model);
        // Both states are frozen from the same frame of the small animation, so mixing them at any
        // weight must give that pose again.
        model->animateObjectFrame(1, 0, nullptr);
        model->freezeAnimationState(&pose, nullptr);
        model->freezeAnimationState(&other, nullptr);
        const QM_BoneHandle hips = model->getBoneHandle("Hips");
        QM_BoneGroupHandle group(1, &hips);
        group.attach(model.get());
        // Each way blends the small pose with itself, through another function and with other
        // weights. The size must therefore come out unchanged, and any drift is the fault of the
        // blending. The last one mixes with whatever the way before it left on the meshes, which
        // is the small pose too.
        const std::function<bool()> ways[] = {
            [&] { return model->crossAnimateObjectFrame(1, 0, 0.5f, 1, 0, nullptr); },
            [&] { return model->crossAnimateObjectFrame(1, 0, 0.5f, 1, 0, 0.2f, 1, 0, nullptr); },
            [&] { return model->crossAnimateObjectFrame(&pose, 0.3f, 1, 0, nullptr); },
            [&] { return model->crossAnimateObject(&pose, 0.3f, &other, nullptr); },
            [&] { return model->crossAnimateObject(&pose, 0.3f, &other, hips, &group); },
            [&] { return model->subAnimateObject(1, 0, 0.5f); },
        };
        for (const auto& way : ways) {
            EXPECT_TRUE(way());
            expectSize(0, small);
            expectSize(1, small * 3);
        }
        // From one size to another it grows evenly.
        model->crossAnimateObjectFrame(0, 0, 0.25f, 1, 0, nullptr);
        // For x this is 0.25 * 1 + 0.75 * 0.01 = 0.2575, and for y 0.25 + 0.75 * 0.02 = 0.265.
        expectSize(0, M_Vector3(1, 1, 1) * 0.25f + small * 0.75f);
    }
}

TEST_F(Models, KeepPosesOfSomeBonesWithoutMovingTheOthers) {
    const auto model = load("bones");
    P_VirtualObject &hips = *model->getMesh(0), &arm = *model->getMesh(1);
    const QM_BoneHandle handle = model->getBoneHandle("Arm");
    QM_BoneGroupHandle group(1, &handle);
    // A group made from handles knows no meshes until it is attached to a model, so attach has to
    // come before its use.
    EXPECT_FALSE(group.hasMesh(&arm));
    group.attach(model.get());

    QM_ObjectAnimationState rest(*model), bent(*model);
    model->animateObjectFrame(0, 0, nullptr);
    model->freezeAnimationState(&rest, nullptr);
    model->animateObjectFrame(1, 10, nullptr);
    // With the group given, this state holds the arm alone. The hips, at height 3 in this frame,
    // are left out of it.
    model->freezeAnimationState(&bent, &group);

    model->restoreAnimationState(&rest);
    EXPECT_EQ(angleOf(arm), 0);
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 1, 0));
    // Only one side has the hips: it counts fully, at any weight.
    for (const float weight : {0.0f, 0.5f, 1.0f}) {
        // The weight belongs to the first state, so the arm turns by 90 * weight. At weight 1 the
        // second state counts for nothing on the arm, yet the hips still have to come from it.
        EXPECT_TRUE(model->crossAnimateObject(&bent, weight, &rest, nullptr));
        EXPECT_EQ(hips.getObjectMatrix(), at(0, 1, 0)) << weight;
        EXPECT_NEAR(angleOf(arm), 90 * weight, 1e-3f);
    }
    model->animateObjectFrame(0, 0, nullptr);
    // Without the group this frame would lift the hips to 3. They have to stay at 1 while the arm
    // turns in full.
    EXPECT_TRUE(model->animateObjectFrame(1, 10, &group));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 1, 0));
    EXPECT_NEAR(angleOf(arm), 90, 1e-3f);

    // Laid over a pose that stands elsewhere, the root stays where it was, and the arm on it.
    model->animateObjectFrame(1, 10, nullptr);
    // Frozen again without a group, so from here on the state holds the hips as well.
    model->freezeAnimationState(&bent, nullptr);
    const QM_BoneHandle both[] = {model->getBoneHandle("Hips"), handle};
    QM_BoneGroupHandle all(2, both);
    all.attach(model.get());
    // A plain half would put the hips at 2, between 1 and 3. Given as the root, they keep the
    // place of the first state. The model itself stands at 3 just before the call, so the 1 cannot
    // be left over from its meshes.
    EXPECT_TRUE(model->crossAnimateObject(&rest, 0.5f, &bent, both[0], &all));
    EXPECT_EQ(hips.getPosition(), M_Vector3(0, 1, 0));
    EXPECT_EQ(arm.getPosition(), M_Vector3(1, 1, 0));
}

TEST_F(Models, ShowAndHideMeshes) {
    KeyframeAnimationChunk blink = moves("Arm", {{0, at(1, 0, 0)}});
    // Pairs of a frame and a visibility: the arm is shown at frame 0 and hidden at frame 1. The
    // hips get no such keys and must stay enabled throughout.
    blink.visibilityKeys = {{0, 1}, {1, 0}};
    blink.totalFrames = 2;
    save("blink.qm2", blink, moves("Hips", {{0, at(0, 1, 0)}}));
    const auto model = load("bones");
    model->appendSingleAnimation(2, "blink.qm2", true);
    EXPECT_TRUE(model->updateVisibilityFrame(2, 1));
    EXPECT_FALSE(model->getMesh(1)->isEnabled());
    EXPECT_TRUE(model->getMesh(0)->isEnabled());
    // Shows the arm again before the animation is replaced. Otherwise the last check would see it
    // still hidden from frame 1.
    EXPECT_TRUE(model->updateVisibilityFrame(2, 0));
    EXPECT_TRUE(model->getMesh(1)->isEnabled());
    model->appendSingleAnimation(2, "blink.qm2", false); // in its place, without visibility
    EXPECT_TRUE(model->updateVisibilityFrame(2, 1));
    EXPECT_TRUE(model->getMesh(1)->isEnabled());
}

TEST_F(Models, TakeAnimationsForMeshesThatCameLater) {
    const auto model = load("bones");
    auto* const hat = new P_VirtualObject(0);
    hat->setName("Hat");
    model->addMesh(hat);
    auto* const animation = new QM_KeyframeAnimation(moves("Hat", {{0, at(5, 0, 0)}}), false);
    EXPECT_TRUE(model->insertAnimation("Hat", 1, animation));
    // Gives up the test's own reference. The pointer stays usable just because the model has taken
    // one.
    animation->release();
    // Puts the animation in the place it already has. If the old entry were let go before the new
    // one is taken, the last reference would be gone and the pointer dead.
    EXPECT_TRUE(model->insertAnimation("Hat", 1, animation)); // which the model alone holds now
    EXPECT_TRUE(model->animateObjectFrame(1, 0, nullptr));
    EXPECT_EQ(hat->getPosition(), M_Vector3(5, 0, 0));
    model->deleteAnimation("Hat", 1);
    // The hat came after loading and was given an animation at index 1 only, so there is nothing
    // to delete at 0, which has to pass quietly.
    model->deleteAnimation("Hat", 0);
}

TEST_F(Models, AreCopiedWithAllThatHangsOnThem) {
    auto model = load("bones");
    QM_ObjectAnimation copy(*model);
    const auto skin = load("skin");
    QM_ObjectAnimation dressed(*skin);
    // The original goes before the copy is used, so the copy must own or share whatever it needs
    // for playing.
    model.reset();
    EXPECT_TRUE(copy.animateObjectFrame(1, 10, nullptr));
    // The hips stand at height 3 at frame 10, and the arm sits one unit beside them.
    EXPECT_EQ(copy.getMesh(1)->getPosition(), M_Vector3(1, 3, 0));

    // Materials that the new file lacks stay.
    QMMaterialChunk cloth = material("Cloth");
    cloth.twoSided = true;
    save("clothes.qm2", MaterialListChunk{"", {cloth}});
    save("bare.qm2", HelperChunk());
    dressed.loadMaterials("clothes.qm2");
    // Being two-sided shows as culling turned off, which tells the new cloth from the old one.
    EXPECT_EQ(dressed.getMesh(0)->getPrimitiveInstance(1)->getMaterial()->getBackfaceCullingMode(),
              P_Material::CULL_NONE);
    EXPECT_NE(dressed.getMesh(0)->getPrimitiveInstance(0)->getMaterial()->getTexture(0), nullptr);
    EXPECT_EQ(errorOf([&] { dressed.loadMaterials("bare.qm2"); }),
              "QM2: File \"bare.qm2\" didn't contain any materials");
}

TEST_F(Models, HaveTheBoundsOfTheirScript) {
    const auto sphere =
        load("model", "[model] { [geometry] exportdata = \"rest.qm2\"; enableBoundingBox = 0; "
                      "boundingSphereRadius = 2; }");
    EXPECT_EQ(sphere->getBoundingRadius(), 2);
    // With the box turned off, it is made from the sphere as the cube that fits inside it: 2 /
    // sqrt(3) = 1.1547 to each side.
    EXPECT_NEAR(sphere->getBoundingBoxMax().y, 1.1547f, 1e-4f);
    const auto box =
        load("model", "[model] { [geometry] exportdata = \"rest.qm2\"; enableBoundingSphere = 0; "
                      "boundingBoxMin = (0,0,-3); boundingBoxMax = (4,0,3); }");
    // The radius reaches from the origin to the farthest corner, (4, 0, 3): sqrt(16 + 9) = 5.
    EXPECT_EQ(box->getBoundingRadius(), 5);
    EXPECT_EQ(box->getBoundingBoxMin(), M_Vector3(0, 0, -3));
    EXPECT_TRUE(load("bones")->hasFlag(P_BaseObject::BOUNDS_CALCULATED));

    // Out of sight, all of it is hidden.
    P_Scene scene;
    P_Camera camera;
    sphere->addTo(&scene);
    // The camera stands at the origin and looks along positive z, so the second place is behind
    // it.
    for (const float z : {10.0f, -10.0f}) {
        sphere->setPosition(0, 0, z);
        scene.render(&camera);
        EXPECT_EQ(sphere->hasFlag(P_BaseObject::VISIBLE), z > 0);
    }
    // The original is hidden at this point, and a copy has to start out visible instead of taking
    // that over.
    EXPECT_TRUE(QM_ObjectAnimation(*sphere).hasFlag(P_BaseObject::VISIBLE));
    // The model is still behind the camera. Without its manual sphere it is no longer hidden as a
    // whole, so the flag has to come back.
    sphere->setUseManualBoundingSphere(false);
    scene.render(&camera);
    EXPECT_TRUE(sphere->hasFlag(P_BaseObject::VISIBLE));

    // What reaches into the view is seen wherever its origin is, also when only one of the two is given.
    for (const char* bounds :
         {"boundingBoxMin = (-50,-1,-1); boundingBoxMax = (50,1,1);", "boundingSphereRadius = 50;"}) {
        const auto wide =
            load("model", R_STR("[model] { [geometry] exportdata = \"rest.qm2\"; %s }", bounds));
        wide->addTo(&scene);
        // With an extent of 50, a model at x = 40 reaches from -10 to 90 and crosses the middle of
        // the view. At 400 it begins at 350, far to the side at a depth of 10.
        for (const float x : {40.0f, 400.0f}) {
            wide->setPosition(x, 0, 10);
            scene.render(&camera);
            EXPECT_EQ(wide->hasFlag(P_BaseObject::VISIBLE), x == 40) << bounds;
        }
    }
}

TEST_F(Models, ThatCannotBeLoadedLeaveEverythingAsItWas) {
    // Does nothing by itself. Its address serves as a mark that must still be set after each
    // failure.
    struct : QM_LightCallback {
    } lights;
    QM_Loader::setLightCallback(&lights);
    const R_String directory = R_File::getCurrentDirectory();
    // Each script is paired with a part of the message it must cause. The first one fails by a
    // capital letter alone, as "linear" is accepted elsewhere.
    const std::pair<const char*, const char*> cases[] = {
        {"[model] { [geometry] exportdata = \"rest.qm2\"; crossmode = \"Linear\"; }", "can only take values"},
        {"[model] { [geometry] crossmode = \"linear\"; }", "exportdata"},
        {"[model] { [geometry] exportdata = \"folder/none.qm2\"; }", "folder"},
        {"[model] { [geometry] exportdata = \"rest.qm2\"; [geometry] exportdata = \"rest.qm2\"; }",
         "maximum"},
        {"[model] { [geometry] exportdata = \"rest.qm2\"; [animation] index = 3; filename = \"bend.qm2\"; "
         "[animation] index = 3; filename = \"bend.qm2\"; }",
         "defines animation index 3 more than once."},
        {"[model] { [geometry] exportdata = \"skin.qm2\"; [animation] index = 0; filename = \"bend.qm2\"; }",
         "Target name \"Hips\""}};
    for (const auto& [text, expected] : cases) {
        EXPECT_THAT(failure(text), HasSubstr(expected));
        EXPECT_EQ(QM_Loader::getLightCallback(), &lights);
        EXPECT_EQ(R_File::getCurrentDirectory(), directory);
    }
    // The callback is a local object, so the loader must not keep its address beyond this test.
    QM_Loader::setLightCallback(nullptr);
}

TEST_F(Models, GiveAProgramWhatTheyHaveNoPlaceFor) {
    // One parent does not exist and one bone names itself as its parent. Both have to be reported
    // as not found, and the second must not hang the model below itself.
    save("lights.qm2", SpotLightChunk{node("Lamp")}, bone("Hips", "Nobody", {}), bone("Self", "Self", {}),
         EnvironmentChunk());
    save("shine.qm2", moves("Lamp", {{0, {}}}));
    struct : QM_LightCallback, QM_MeshParentNotFoundCallback, QM_ObjectKeyframeAnimationCallback {
        using QM_LightCallback::operator();
        void operator()(const SpotLightChunk& light) override {
            heard += "light " + std::string(light.node.name) + ", ";
        }
        void operator()(P_VirtualObject*, const R_String& parent) override {
            heard += std::string(parent) + ", ";
        }
        void operator()(int index, QM_KeyframeAnimation* animation) override {
            heard += std::to_string(index) + " " + animation->getAnimationTargetName().c_str();
        }
        std::string heard;
    } program;
    // The callbacks are called during loading, so they have to be in place before load().
    QM_Loader::setLightCallback(&program);
    QM_ObjectAnimation::setMeshParentNotFoundCallback(&program);
    QM_ObjectAnimation::setKeyframeAnimationCallback(&program);
    load("model", "[model] { [geometry] exportdata = \"lights.qm2\"; [animation] index = 4; filename = "
                  "\"shine.qm2\"; }");
    QM_Loader::setLightCallback(nullptr);
    QM_ObjectAnimation::setMeshParentNotFoundCallback(nullptr);
    QM_ObjectAnimation::setKeyframeAnimationCallback(nullptr);
    // Also fixes the order: lights first, then the missing parents, then the animation with its
    // index from the script. The environment chunk adds nothing.
    EXPECT_EQ(program.heard, "light Lamp, Nobody, Self, 4 Lamp");
}

// The exporter writes a track for every node: ends of bones, lamps and cameras have one too.
TEST_F(Models, LeaveOutAnimationsOfWhatIsNoMesh) {
    // A target without a mesh stands on either side of the hips, so loading has to go on after the
    // first one it cannot place.
    save("all.qm2", moves("Bone end", {{0, {}}}), moves("Hips", {{0, at(0, 7, 0)}}),
         moves("Lamp", {{0, {}}}));
    const auto model = load("model", "[model] { [geometry] exportdata = \"rest.qm2\"; [animation] index = 2; "
                                     "filename = \"all.qm2\"; }");
    EXPECT_TRUE(model->animateObject(2, 0, nullptr));
    EXPECT_EQ(model->getMeshByName("Hips")->getPosition().y, 7);
}

TEST_F(Models, ChangeTheirDetailWithTheDistance) {
    folder.write("lods.qm", "[near] { [geometry] exportdata = \"rest.qm2\"; distance = 10; "
                            "[animation] index = 1; filename = \"bend.qm2\"; }\n"
                            "[far] { [geometry] exportdata = \"far.qm2\"; }");
    save("far.qm2", bone("Hips", nullptr, at(0, 1, 0)));
    R_Script script("lods.qm");
    const int blocks[] = {0, 1};
    // The levels are given from near to far. The near one is used up to its distance of 10, the
    // far one beyond it.
    QM_ObjectAnimationLODs model(&script, 2, blocks, true);
    EXPECT_EQ(model.getTotalAnimations(), 0); // those of the last level
    QM_ObjectAnimationState pose(model);      // and its meshes, of which a nearer one has more
    P_Scene scene;
    P_Camera camera;
    model.addTo(&scene);
    // Goes out and back again, so the change is checked in both directions. 5 and 9 lie within the
    // range of 10, and 500 beyond it.
    for (const auto& [z, level] : {std::pair(5.0f, 0), {500.0f, 1}, {9.0f, 0}}) {
        model.setPosition(0, 0, z);
        scene.render(&camera);
        EXPECT_EQ(model.getUsedLODObject(), model.getLODObject(level));
    }
    // The near level is in use now, and with it the one animation that its block lists.
    EXPECT_EQ(model.getTotalAnimations(), 1);
    EXPECT_TRUE(model.animateObjectFrame(1, 10, nullptr));
    // The state was made for the far level with its single mesh and now has to take in the two of
    // the near one.
    model.freezeAnimationState(&pose, nullptr);
    // At weight 1 the frozen pose counts in full and frame 0 of the animation not at all.
    EXPECT_TRUE(model.crossAnimateObjectFrame(&pose, 1, 1, 0, nullptr));
    EXPECT_EQ(model.getMesh(1)->getObjectMatrix().rotation[0].y, 1); // the arm is still bent
    const QM_ObjectAnimationLODs copy(model);
    EXPECT_EQ(copy.getEngineLODObject()->getRange(0), 10);
    EXPECT_EQ(copy.getLODObject(0)->getMesh(0)->getObjectMatrix(), at(0, 3, 0));
    model.destruct();
    EXPECT_FALSE(model.isConstructed());
    // The destructed model must have left the scene, or this would still reach it.
    scene.render(&camera);
}

} // namespace
