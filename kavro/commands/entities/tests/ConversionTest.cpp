/*
 * Checks which entities can turn into static, dynamic or trigger meshes, what the change does to
 * materials, messages and position, and how the command asks about it. The tests share one box
 * under the root of the level. Apart from the plain table of cases they take a LevelState,
 * convert, look at the mesh, undo and then expect no difference to that state.
 */
#include "kavro/commands/entities/Conversion.h"

#include "kavro/commands/entities/ConversionCommand.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <gmock/gmock.h>

namespace {

using enum KV_MeshKind;

class ConversionTest : public LevelTest {
protected:
    void convert(KV_LevelEntity* mesh, KV_MeshKind kind) {
        // The scope makes the conversion one step, so that a single undo() takes it back.
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        KV_convertMeshes({mesh}, kind);
    }
    KV_LevelEntity& root = *document.accessLevel();
    KV_LevelEntityMesh* const box = addBox(&root, "Box", {0, 0, 0}, {1, 1, 1});
};

TEST_F(ConversionTest, WhatCanBeConverted) {
    KV_LevelEntityMesh* const rooms[] = {addBox(&root, "Left", {0, 0, 0}, {4, 4, 4}),
                                         addBox(&root, "Right", {4, 0, 0}, {8, 4, 4})};
    // Joined meshes can't be converted, though each of the two could be as a plain box.
    join(rooms[0], rooms[1]);
    auto* const prefab = add<KV_LevelEntityPrefab>(&root, "Prefab");
    prefab->setEditable(false);
    auto* const dynamic = addBox(&root, "Dynamic", {0, 0, 0}, {1, 1, 1});
    dynamic->makeDynamic(false);
    auto* const trigger = addBox(&root, "Trigger", {0, 0, 0}, {1, 1, 1});
    trigger->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    // The three flags are what KV_canConvert() has to answer. A kind that the mesh already has
    // counts as no: a static box can't become static. Triangles can become dynamic but no trigger,
    // and the part sits in a closed prefab, which rules out all three.
    const struct {
        KV_LevelEntity* entity;
        bool toDynamic, toTrigger, toStatic;
    } cases[] = {{box, true, true, false},
                 {dynamic, false, false, true},
                 {trigger, false, false, true},
                 {add<KV_LevelEntityTriMesh>(&root, "Triangles"), true, false, false},
                 {rooms[0], false, false, false},
                 {addBox(prefab->createPrefabContent(), "Part", {0, 0, 0}, {1, 1, 1}), false, false, false},
                 {add<KV_LevelEntityFSM>(&root, "Machine"), false, false, false}};
    for (const auto& [entity, toDynamic, toTrigger, toStatic] : cases) {
        EXPECT_EQ(KV_canConvert(entity, Dynamic), toDynamic) << entity->getName();
        EXPECT_EQ(KV_canConvert(entity, Trigger), toTrigger) << entity->getName();
        EXPECT_EQ(KV_canConvert(entity, Static), toStatic) << entity->getName();
    }
}

TEST_F(ConversionTest, ATriggerHasNothingToSee) {
    KV_MaterialController& materials = *document.getMaterialController();
    // The comma discards the category; the call is there to run before getDefaultMaterial().
    KV_Material* const standard = (materials.getDefaultCategory(), materials.getDefaultMaterial());
    ASSERT_NE(standard, nullptr);
    KV_MaterialsCategory* const category = materials.addCategory("Walls");
    KV_Material* const brick = category->add();
    // One polygon has no material and the rest have brick: both kinds must end up with the
    // standard one.
    for (KV_Polygon& polygon : box->m_polygons)
        polygon.setMaterial(&polygon == &box->m_polygons[0] ? nullptr : brick);
    box->accessGeneralProperties()->gameplayCritical = false;
    const LevelState before = level();

    convert(box, Trigger);
    EXPECT_TRUE(box->isTrigger());
    EXPECT_TRUE(box->hasFSM());
    EXPECT_TRUE(box->getMeshProperties().castNoShadows);
    EXPECT_TRUE(box->getGeneralProperties().gameplayCritical);
    for (const KV_Polygon& polygon : box->m_polygons) EXPECT_EQ(polygon.getMaterial(), standard);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_FALSE(box->hasFSM());
}

TEST_F(ConversionTest, MessagesToWhatBecomesStaticGoAndComeBack) {
    for (const KV_MeshKind kind : {Dynamic, Trigger}) {
        convert(box, kind);
        auto* const caller = add<KV_LevelEntityFSM>(&root, "Caller");
        tell(caller, box);
        tell(box, caller);
        tell(box, box);
        if (kind == Dynamic) {
            // The second keyframe is made at x = 5, and the box still stands there when it becomes
            // static.
            box->setPosition({5, 0, 0});
            box->addKeyframe("Away"); // it goes back to the first one
        }
        const LevelState before = level();
        convert(box, Static);
        EXPECT_FALSE(box->isDynamic() || box->isTrigger() || box->hasFSM());
        EXPECT_TRUE(caller->getFSM()->isEmpty());
        EXPECT_EQ(box->getPosition(), Vector(0, 0, 0));
        undo();
        EXPECT_EQ(differences(level(), before), "");
        // undo() left the box converted and, in the dynamic round, at x = 5. It is put at the
        // origin and made static for the next kind.
        box->setPosition({0, 0, 0});
        convert(box, Static);
    }
}

TEST_F(ConversionTest, TheCommandAsksAndIsOneStep) {
    KV_MakeDynamicOrStaticCommand command(0);
    KV_LevelEntityMesh* const second = addBox(&root, "Second", {2, 0, 0}, {3, 1, 1});
    // The machine can't be converted, so the command has to pass over it and still work on the two
    // boxes.
    select({box, second, add<KV_LevelEntityFSM>(&root, "Machine")});
    const LevelState before = level();
    {
        // A No to the first question must leave no step on the undo stack.
        const testkit::Messages answers{platform::Answer::No};
        EXPECT_EQ(command.execute(nullptr), KV_NOT_EXECUTED);
        EXPECT_TRUE(document.getUndoStack()->isEmpty());
    }
    const testkit::Messages answers{platform::Answer::Yes, platform::Answer::No};
    EXPECT_EQ(command.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(answers.texts, (std::vector<std::string>{"Make dynamic; sure?", "Keep lightmaps?"}));
    EXPECT_TRUE(box->isDynamic() && second->isDynamic());
    EXPECT_FALSE(box->getMeshProperties().useLightmaps);
    // Both boxes are dynamic by now and the machine can't be, so nothing is left to do.
    EXPECT_FALSE(command.canExecute());
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    EXPECT_EQ(document.getUndoStack()->getLast()->command, &command);
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

} // namespace
