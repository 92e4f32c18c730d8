/*
 * Checks that skinned figures follow their bones, by working out where single vertices end up in
 * the world and comparing that with places found by hand. The fixture supplies a small figure on
 * disk, with a skeleton, a skin and one bending animation; tests overwrite its files where they
 * need other bones, levels of detail or damage. The usual course is to load a model, animate it,
 * draw one frame and then look at its vertices. Much of it is about ownership: skeletons that are
 * shared, copied, or handed back to the very model that holds them.
 */
#include "models/qm2/AnimationLODs.h"
#include "models/qm2/ObjectAnimationState.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

#include <random>

using namespace qm2test;
using testing::HasSubstr;
using testkit::errorOf;

namespace {

// Adds to the fixture what is needed to look at a drawn figure and to catch the error of one that
// does not load.
struct Skins : Figure {
    // Where a vertex is drawn, in the world.
    static M_Vector3 placeOf(const QM_VertexAnimation& model, unsigned mesh, int primitive, unsigned vertex) {
        const P_VirtualObject& object = *model.getSkin()->getMesh(mesh);
        // Casting to a reference throws if the primitive is not a skin mesh, so a wrong kind
        // cannot go unnoticed.
        const auto& skin = dynamic_cast<const P_SkinMesh&>(*object.getPrimitive(primitive));
        const P_VertexBuffer& buffer = skin.getVertexBuffer();
        M_Vector3 place;
        // The same resting position goes through the matrix of each bone that holds the vertex,
        // and the results are added up by weight. Weights that sum to 1 thus give a place between
        // those of the bones.
        for (int k = 0; k < skin.getInfluenceCount(vertex); ++k)
            place += buffer.getPosition(vertex) *
                     *object.getBoneMatrices()[buffer.getMatrixIndex(vertex, k)] *
                     buffer.getWeight(vertex, k);
        return place * object.getObjectToWorldMatrix();
    }
    static void expectNear(const M_Vector3& place, const M_Vector3& expected) {
        EXPECT_LT((place - expected).maxNorm(), 1e-3f) << place.x << ", " << place.y << ", " << place.z;
    }

    // Draws the model once in a scene of its own. The model outlives that scene and is therefore
    // taken out again before the scene goes.
    static void frame(QM_VertexAnimation& model) {
        P_Scene scene;
        P_Camera camera;
        model.addTo(&scene);
        scene.render(&camera);
        model.remove();
    }
    std::string failure() const {
        return errorOf([&] { QM_VertexAnimation model("figure.qm", "bones", "skin"); });
    }
};

TEST_F(Skins, FollowTheirBones) {
    QM_VertexAnimation model("figure.qm", "bones", "skin");
    model.setPosition(0, 0, 20);
    frame(model);
    // At rest, vertex number v of primitive p lies at (v, 1 + p). The first mesh has two
    // primitives, the second has one.
    for (const auto& [mesh, primitive] : {std::pair(0u, 0), {0u, 1}, {1u, 0}})
        for (unsigned vertex = 0; vertex < 3; ++vertex)
            expectNear(placeOf(model, mesh, primitive, vertex), {float(vertex), 1.0f + float(primitive), 20});

    // The arm has turned about (1, 3); the hips have risen by 2.
    ASSERT_TRUE(model.animateObjectFrame(1, 10, nullptr));
    frame(model);
    // Vertices 0 and 1 come out as if just lifted by 2. Vertex 2 goes from (2, 1) to (2, 3), one
    // to the right of the pivot (1, 3), and the quarter turn takes it above the pivot, to (1, 4).
    for (const unsigned mesh : {0u, 1u}) {
        expectNear(placeOf(model, mesh, 0, 0), {0, 3, 20});
        expectNear(placeOf(model, mesh, 0, 1), {1, 3, 20});
        expectNear(placeOf(model, mesh, 0, 2), {1, 4, 20});
    }
    // This vertex hangs on two bones. From (1, 2) the hips lift it to (1, 4), and the arm turns
    // that to (0, 3). Weighted by a quarter and three quarters, it ends at (0.25, 3.25).
    expectNear(placeOf(model, 0, 1, 1), M_Vector3(1, 4, 20) * 0.25f + M_Vector3(0, 3, 20) * 0.75f);
    // The meshes of the model itself are its bones, which are not drawn; what is seen belongs to
    // the skin.
    EXPECT_FALSE(model.getMesh(0)->isEnabled());
    EXPECT_EQ(model.getTotalMeshes(), 2);
    EXPECT_TRUE(model.getSkinData()->boneHasVerticesWeighted("ARM"));
}

TEST_F(Skins, TellBonesApartByTheirLetterCase) {
    // Two bones that differ in nothing but a capital letter, both at the same place below the
    // hips.
    save("rest.qm2", bone("Hips", nullptr, at(0, 1, 0)), bone("arm", "Hips", at(1, 0, 0)),
         bone("Arm", "Hips", at(1, 0, 0)));
    save("bend.qm2", moves("Arm", {{0, at(1, 0, 0)}, {10, at(1, 5, 0)}}));
    folder.write("figure.qm", "[bones] { [geometry] exportdata = \"rest.qm2\"; "
                              "[animation] index = 1; filename = \"bend.qm2\"; }\n"
                              "[skin] { [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\"; }");
    SkinChunk skin = skinOf({"Body", "Hat"}, {6, 3});
    // The last vertex of each triangle hangs on the first bone, which rises by 5 when it is "Arm".
    for (const auto& [name, height] : {std::pair("Arm", 6), {"arm", 1}}) {
        skin.boneNames[0] = name;
        // The skin has to be on disk before the model is made, since the model reads it from
        // there.
        saveSkin(skin);
        QM_VertexAnimation model("figure.qm", "bones", "skin");
        ASSERT_TRUE(model.animateObjectFrame(1, 10, nullptr));
        frame(model);
        // Vertex 2 rests at (2, 1), so the moving bone takes it to 1 + 5 = 6 and the other one
        // leaves it at 1.
        expectNear(placeOf(model, 0, 0, 2), {2, float(height), 0});
        EXPECT_STREQ(model.getMesh(model.getBoneHandle(name).getBoneIndex())->getName(), name);
    }
}

TEST_F(Skins, AreHiddenByTheirAnimations) {
    // Shown on frame 0 and hidden on frame 1. The animation stands in the block of the skin, not
    // in that of the bones.
    KeyframeAnimationChunk blink = moves("Hat", {{0, {}}});
    blink.visibilityKeys = {{0, 1}, {1, 0}};
    blink.totalFrames = 2;
    save("blink.qm2", blink);
    folder.write("figure.qm", "[bones] { [geometry] exportdata = \"rest.qm2\"; }\n"
                              "[skin] { [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\"; "
                              "[animation] index = 2; filename = \"blink.qm2\"; }");
    QM_VertexAnimation model("figure.qm", "bones", "skin");
    // The third pass checks that a hidden mesh comes back. The frame is 1 - shown, so 1 asks for
    // frame 0.
    for (const float shown : {1.0f, 0.0f, 1.0f}) {
        EXPECT_TRUE(model.updateVisibilityFrame(2, 1 - shown));
        frame(model);
        EXPECT_EQ(model.getSkin()->getMesh(1)->isEnabled(), shown == 1);
        EXPECT_TRUE(model.getSkin()->getMesh(0)->isEnabled());
    }
    R_Script script("figure.qm");
    // Both levels use block 1 of the script, the skin; block 0 holds the bones.
    const int blocks[] = {1, 1};
    QM_VertexAnimationLODs levels(&script, 0, 2, &script, blocks);
    // One call on the levels has to reach the skins of both, here without a frame being drawn.
    EXPECT_TRUE(levels.updateVisibilityFrame(2, 1));
    for (int level = 0; level < 2; ++level)
        EXPECT_FALSE(levels.getLODObject(level)->getSkin()->getMesh(1)->isEnabled()) << level;
}

TEST_F(Skins, ShareASkeletonThatOutlivesItsFirstOwner) {
    R_Script script("figure.qm");
    auto first = std::make_unique<QM_VertexAnimation>(&script, 0, &script, 1);
    // Takes over the skeleton of the first model, whereas the copy below gets one of its own.
    QM_VertexAnimation second(first.get(), &script, 1);
    const QM_VertexAnimation copy(*first);
    EXPECT_EQ(second.getSkeleton(), first->getSkeleton());
    EXPECT_NE(copy.getSkeleton(), first->getSkeleton());
    QM_ObjectAnimationState state(second);
    EXPECT_EQ(state.accessMatrixVector().size(), 2);
    // The shared skeleton is moved away and its first owner emptied. The second model must still
    // animate it, and sets a position of its own.
    first->setPosition(0, 0, 70);
    first->destruct();
    ASSERT_TRUE(second.animateObjectFrame(1, 10, nullptr));
    second.setPosition(0, 0, 20);
    frame(second);
    expectNear(placeOf(second, 0, 0, 2), {1, 4, 20});
    first.reset();
    // A copy of the copy, made when the first model is gone altogether. Its height of 0 is that
    // from before the move to 70.
    QM_VertexAnimation again(copy);
    ASSERT_TRUE(again.animateObjectFrame(1, 10, nullptr));
    frame(again);
    expectNear(placeOf(again, 0, 0, 2), {1, 4, 0});
}

TEST_F(Skins, AreBuiltAgainFromTheirOwnParts) {
    R_Script script("figure.qm");
    const QM_VertexAnimation other("figure.qm", "bones", "skin");
    QM_VertexAnimation model(other);
    // What is passed in belongs to the model being rebuilt, so it must not be let go before it has
    // been used.
    model.construct(*model.getSkeleton(), &script, 1);
    model.construct(&model, model, nullptr);
    ASSERT_TRUE(model.animateObjectFrame(1, 10, nullptr));
    frame(model);
    expectNear(placeOf(model, 0, 0, 2), {1, 4, 0});
    // Nothing is animated or drawn between this and the check, so the bent pose has to survive the
    // rebuilding.
    model.construct(model.getSkeleton(), model.getSkin());
    expectNear(placeOf(model, 0, 0, 2), {1, 4, 0});

    const int blocks[] = {1};
    QM_VertexAnimationLODs levels(&script, 0, 1, &script, blocks);
    P_Scene scene;
    P_Camera camera;
    // The scene is drawn once before the levels join it. A level must then be in use as soon as
    // they are added, and again after they are rebuilt within the scene, without another drawing.
    scene.render(&camera);
    levels.addTo(&scene);
    EXPECT_TRUE(levels.getUsedLODObject());
    levels.construct(*levels.getSkeleton(), 1, &script, blocks);
    EXPECT_TRUE(levels.getUsedLODObject());
    EXPECT_TRUE(levels.animateObjectFrame(1, 10, nullptr));
}

// Who puts on armour in the middle of a step goes on with it, whether the game moves him before or
// afterwards.
TEST_F(Skins, ChangeInTheMiddleOfAStep) {
    R_Script script("figure.qm");
    QM_VertexAnimation model("figure.qm", "bones", "skin"), other("figure.qm", "bones", "skin");
    P_BaseObject sword;
    sword.addTo(model.getMesh(1));
    model.getSkeleton()->setPosition(0, 0, 5);
    model.animateObjectFrame(1, 10, nullptr);
    // Looks at the vertex both before and after a frame is drawn, as a new skin must fit the pose
    // right away.
    const auto expectBent = [](QM_VertexAnimation& built, float z, const char* way) {
        SCOPED_TRACE(way);
        expectNear(placeOf(built, 0, 0, 2), {1, 4, z}); // also when the scene is just being drawn
        frame(built);
        expectNear(placeOf(built, 0, 0, 2), {1, 4, z});
    };
    // The model gets a new skin on the skeleton it already has, so its place, its pose and the
    // sword on its bone must all stay.
    model.construct(&model, &script, 1);
    expectBent(model, 5, "another skin");
    EXPECT_EQ(sword.getParent(), model.getMesh(1));
    // Now two models share one skeleton, and the first must not notice.
    other.construct(&model, other, nullptr);
    expectBent(model, 5, "beside a second skin");
    QM_VertexAnimation copy(model);
    // A copy takes over the pose but not the place: it stands at 0 although its source is at 5.
    expectBent(copy, 0, "a copy");
    copy.construct(*model.getSkeleton(), &script, 1);
    expectBent(copy, 0, "on a copy of its bones");
}

TEST_F(Skins, AreRefusedWhenTheyBelongToOtherMeshesOrBones) {
    // Saves the skin and expects the next loading to fail with the given words. Each case starts
    // from a good skin and spoils one thing, so that no other check can answer first.
    const auto refused = [this](const SkinChunk& skin, const char* expected) {
        saveSkin(skin);
        EXPECT_THAT(failure(), HasSubstr(expected));
    };
    refused(skinOf({"Body"}, {6}), "number of skin objects don't match(skin 2, skd 1)");
    refused(skinOf({"Body", "hat"}, {6, 3}), "names don't match(skin \"Hat\", skd \"hat\")");
    refused(skinOf({"Body", "Hat"}, {6, 4}), "number of vertices don't match(skin 3, skd 4)");
    SkinChunk skin = skinOf({"Body", "Hat"}, {6, 3});
    skin.boneNames[0] = "Leg";
    refused(skin, "undefined skeleton bone");
    skin = skinOf({"Body", "Hat"}, {6, 3});
    skin.boneIndices[2] = 2;
    refused(skin, "that it does not hold");
    skin = skinOf({"Body", "Hat"}, {6, 3});
    // Starting at influence 0 leaves room for five of them, so the count itself is what gets
    // refused.
    skin.firstInfluence[4] = 0;
    skin.boneCount[4] = 5;
    refused(skin, "only 4 bones per vertex");
    folder.write(
        "figure.qm",
        "[bones] { [geometry] exportdata = \"rest.qm2\"; } [skin] { [geometry] exportdata = \"skin.qm2\"; }");
    EXPECT_THAT(failure(), HasSubstr("SkinData"));
}

TEST_F(Skins, ChangeTheirDetailOnOneSkeleton) {
    folder.write("lods.qm",
                 "[near] { [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\"; distance = 10; }\n"
                 "[far] { [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\"; }");
    R_Script bones("figure.qm"), skins("lods.qm");
    const int blocks[] = {0, 1};
    QM_VertexAnimationLODs first(&bones, 0, 2, &skins, blocks);
    // Animates once and then moves the model through both levels. Each must show the same bend,
    // although nothing is animated anew when the level changes.
    const auto expectMoving = [](QM_VertexAnimationLODs& model) {
        P_Scene scene;
        P_Camera camera;
        model.addTo(&scene);
        ASSERT_TRUE(model.animateObjectFrame(1, 10, nullptr));
        // The near level reaches to a distance of 10, so 5 gets the first level and 500 the
        // second.
        for (const auto& [z, level] : {std::pair(5.0f, 0), {500.0f, 1}}) {
            model.setPosition(0, 0, z);
            scene.render(&camera);
            ASSERT_EQ(model.getUsedLODObject(), model.getLODObject(level));
            expectNear(placeOf(*model.getUsedLODObject(), 0, 0, 2), {1, 4, z});
        }
        model.remove();
    };
    expectMoving(first);
    QM_VertexAnimationLODs copy(first);
    // The copy must go on without anything of the original.
    first.destruct();
    expectMoving(copy);
}

TEST_F(Skins, TakeWhatTheyCarryAlongWhenTheyAreTooFarAway) {
    struct Torch : P_BaseObject {
        // Assigns and returns true at once, so the torch remembers that it was drawn.
        bool executeVisible() override { return isSeen = true; }
        bool isSeen = false;
    } torch;
    // The second round has a bounding sphere of 100, more than the distances used below, so being
    // out of sight cannot be what hides the torch.
    for (const char* const bounds : {"", "boundingSphereRadius = 100; enableBoundingBox = 0;"}) {
        folder.write("bones.qm",
                     "[bones] { [geometry] exportdata = \"rest.qm2\"; " + std::string(bounds) + "}");
        R_Script bones("bones.qm"), skins("figure.qm");
        const int block = 1;
        // Passed by address like the block, as an array with one entry for the one level.
        const float distance = 30;
        QM_VertexAnimationLODs model(&bones, 0, 1, &skins, &block, &distance);
        torch.addTo(model.getMesh(1));
        P_Scene scene;
        P_Camera camera;
        model.addTo(&scene);
        // Near, beyond the limit of 30, and near again, to see that the torch also comes back.
        for (const float z : {20.0f, 40.0f, 20.0f}) {
            torch.isSeen = false;
            model.setPosition(0, 0, z);
            scene.render(&camera);
            EXPECT_EQ(torch.isSeen, z < distance) << bounds;
        }
    }
}

// Who dresses a figure with levels of detail may give the nearest one other bones, or fail to.
TEST_F(Skins, ChangeTheirBonesBelowLevelsOfDetail) {
    R_Script script("figure.qm");
    const int blocks[] = {1};
    QM_VertexAnimationLODs levels(&script, 0, 1, &script, blocks);
    P_Scene scene;
    P_Camera camera;
    levels.addTo(&scene);
    // Replaces bones and skin of a level while it hangs in the scene; drawing must still find a
    // level to use.
    levels.getLODObject(0)->construct("figure.qm", "bones", "skin");
    scene.render(&camera);
    EXPECT_TRUE(levels.getUsedLODObject());
    // There is no block named "none", so this fails halfway through a rebuild. The drawing after
    // it has no expectation but to get through.
    EXPECT_NE(errorOf([&] { levels.getLODObject(0)->construct("figure.qm", "bones", "none"); }), "");
    scene.render(&camera);
}

// Whatever damage the files of a model have, loading it ends in an error or in a model that plays.
TEST_F(Skins, SurviveDamage) {
    std::mt19937 random(3);
    const char* const names[] = {"rest.qm2", "bend.qm2", "skin.qm2", "skin.skd", "figure.qm"};
    int loaded = 0;
    for (int round = 0; round < 300; ++round) {
        const char* const name = names[round % 5];
        // Read anew each round and written back at its end, so that just one file is damaged at a
        // time.
        const std::string whole = testkit::readFile(folder / name);
        // One time in eight the file is also cut short, possibly to nothing.
        std::string bytes = random() % 8 ? whole : whole.substr(0, random() % whole.size());
        // Flips one to three bits; an emptied file has none to flip.
        for (int i = random() % 3; i >= 0 && !bytes.empty(); --i)
            bytes[random() % bytes.size()] ^= char(1 << random() % 8);
        folder.write(name, bytes);
        try {
            QM_VertexAnimation model("figure.qm", "bones", "skin");
            // The result does not matter, since the animation may be what was lost. Frames run
            // from -5 to 24, on both sides of the keys.
            model.animateObjectFrame(1, float(random() % 30) - 5, nullptr);
            frame(model);
            ++loaded;
        } catch (const R_Exception*) {
        }
        folder.write(name, whole);
    }
    // Guards against a test that passes because every loading is refused.
    EXPECT_GT(loaded, 0);
}

} // namespace
