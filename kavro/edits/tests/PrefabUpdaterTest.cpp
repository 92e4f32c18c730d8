/*
 * Checks how prefab files and their instances in a level keep in step: saving an instance writes
 * its file, refreshing one replaces its content by what the file holds, and undoing takes either
 * back. The fixture places two lamps that name the same Lamp.pre, and a warden whose message
 * points into the second. It writes no file itself, so a test saves a lamp before it refreshes the
 * other. A typical test notes the level in between, refreshes, looks at the result, then undoes
 * and expects no differences.
 */
#include "kavro/edits/PrefabUpdater.h"

#include "kavro/edits/PrefabRefresh.h"
#include "kavro/edits/tests/Prefabs.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/document/tests/NewerLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "testkit/FullDisk.h"

#include <algorithm>
#include <chrono>
#include <random>

using testkit::Messages;

namespace {

class PrefabUpdaterTest : public PrefabTest {
protected:
    PrefabUpdaterTest() {
        document.accessMaterials()->addCategory("Default")->add();
        document.accessMaterials()->addCategory("Stone")->add()->editName() = "Brick";
        one = addLamp("One", {2, 0, 2});
        two = addLamp("Two", {10, 0, 5});
        two->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 1));
        warden = add<KV_LevelEntityFSM>(hall, "Warden", {1, 1, 1});
        // The target lies in the content that a refresh of two replaces, so this message has to be
        // led over to the new bulb each time.
        say(warden, "::Two::prefab::Post::Bulb->FSM_Switch( lit );");
    }
    void save(KV_LevelEntityPrefab* prefab, bool weld = false) {
        // The scope gathers all that the save records into one step, so a single undo() takes it
        // back.
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        updater().savePrefab(prefab, prefab->getPrefabType().c_str(), weld, 0.001f);
    }
    bool refresh(KV_LevelEntityPrefab* prefab, bool takeName = false) {
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        return updater().refreshPrefab(prefab, takeName);
    }
    bool refreshAll(const std::vector<KV_LevelEntityPrefab*>& prefabs) {
        // No scope is opened here, because refreshPrefabs() has to make its own step, and to leave
        // none if it fails. The callback closes each prefab, so an instance that was being edited
        // is no longer editable afterwards.
        return updater().refreshPrefabs(prefabs, nullptr, "Failed.", [&](KV_LevelEntityPrefab* prefab) {
            updater().closePrefab(prefab);
            return true;
        });
    }
    KV_PrefabUpdater& updater() { return *document.getPrefabState(); }

    KV_LevelEntityPrefab *one, *two;
    KV_LevelEntityFSM* warden;
};

TEST_F(PrefabUpdaterTest, OtherInstancesFollowAFile) {
    // Both changes are made to one alone, after two was built, so two can get them only by way of
    // the file.
    addBox(one->accessPrefabContent(), "Foot", {2, 0, 2}, {3, 0.1, 3});
    one->setRadius(3);
    save(one);
    const std::map<std::string, std::string> written = files();
    const LevelState before = level();

    select({warden});
    ASSERT_TRUE(refresh(two));
    for (const char* name : {"Foot", "Post::Glow", "Post::Sides", "Post::Bulb"})
        EXPECT_TRUE(find((std::string("::Two::prefab::") + name).c_str())) << name;
    const auto& post = dynamic_cast<const KV_Mesh&>(*find("::Two::prefab::Post"));
    // addLamp() ties polygon 0 to a material, 1 to a light and 2 to a group. All three ties must
    // exist again on the polygons that were read from the file.
    EXPECT_STREQ(post.m_polygons[0].getMaterial()->name(), "Brick");
    EXPECT_TRUE(post.m_polygons[1].m_pVirtualNode);
    EXPECT_EQ(post.m_polygons[2].m_groups.size(), 1u);
    const KV_LevelEntity* const bulb = find("::Two::prefab::Post::Bulb");
    // The lamp stands at (10, 0, 5) and its bulb 2 above it. The fixture turned two about the
    // upright axis through that point, which leaves the bulb at (10, 2, 5).
    EXPECT_NEAR((bulb->getWorldPosition() - Vector(10, 2, 5)).length(), 0, 1e-6);
    EXPECT_EQ(said(warden)[0].m_pTarget, bulb);
    EXPECT_EQ(said(find("::Two::prefab::Switch"))[0].m_pTarget, bulb);
    EXPECT_EQ(two->getRadius(), 3);
    EXPECT_FALSE(two->isEditable());
    EXPECT_EQ(document.accessSelection()->getOnly(), warden);

    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(two->getRadius(), 0.25);
    EXPECT_EQ(files(), written);
}

TEST_F(PrefabUpdaterTest, MessagesToWhatIsGoneGoAndComeBack) {
    two->accessFSM()->addState("normal");
    say(warden, "::Two->FSM_Switch( normal );");
    // With its bulb taken out before the save, the file has no target for the warden's first
    // message. Refreshing two therefore drops that one, while the second, which aims at two
    // itself, stays: two messages become one, until undo() brings the other back.
    KV_LevelEntity* const bulb = find("::One::prefab::Post::Bulb");
    bulb->getParent()->remove(bulb);
    R_delete(bulb);
    save(one);
    const LevelState before = level();
    ASSERT_TRUE(refresh(two));
    ASSERT_EQ(said(warden).size(), 1u);
    EXPECT_EQ(said(warden)[0].m_pTarget, two);
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(PrefabUpdaterTest, AMistakeInTheDefinitionsCostsNoMessage) {
    save(one);
    // Moving the root alone changes no definitions. The controller has to be made to read them
    // again, which the validation does.
    const auto readDefinitionsIn = [&](const std::string& place) {
        enter(place);
        CString report;
        KV_FSMMsgEditorController::instance().validateFSMs(root, nullptr, report);
        EXPECT_EQ(report, "");
    };
    const std::string usual = std::filesystem::current_path();
    // The entry for FSM_Switch says "Nam", which is the mistake meant here. The warden's message
    // is of just that kind and must outlive a refresh all the same.
    folder.write("messages.txt", "[Kill] { [Msg] Name = \"Kill\"; [Receiver] Type = 5; }"
                                 "[FSM_Switch] { [Msg] Nam = \"FSM_Switch\"; [Receiver] Type = 2; }");
    readDefinitionsIn(folder.path());
    ASSERT_TRUE(refresh(two));
    EXPECT_EQ(said(warden).size(), 1u);
    // The controller is shared by the whole program, so later tests would otherwise work with the
    // mistaken definitions.
    readDefinitionsIn(usual);
}

// Somebody may rename a record while the level is open, or just be writing the list.
TEST_F(PrefabUpdaterTest, ARecordThatIsGoneCostsNoMessage) {
    useSampleDatabase();
    for (KV_LevelEntityPrefab* const prefab : {one, two})
        add<KV_LevelEntityEnemy>(prefab->accessPrefabContent(), "Guard", prefab->getWorldPosition());
    save(one);
    say(warden, "::Two::prefab::Guard->LI_CreateLevelItemToBone( \"First Aid\", Hand );");
    // The message was parsed while the list still had its record. Now the list is replaced and
    // opened again, so the refresh meets a message whose argument names nothing.
    folder.write("db/LevelItem.txt", "[LevelItem] name = \"Medkit\";");
    KV_SharedDB::openInstance(folder / "db");
    ASSERT_TRUE(refresh(two));
    ASSERT_EQ(said(warden).size(), 2u);
    EXPECT_EQ(said(warden)[1].m_pTarget, find("::Two::prefab::Guard"));
    // The database is shared as well and must not outlast the test, whose folder it was read from.
    KV_SharedDB::deleteInstance();
}

// Names that begin with "pre_" belong to the file, all others to the instance.
TEST_F(PrefabUpdaterTest, MachinesOfferTheNamesOfTheFile) {
    // The file brings PRE_dark, pre_break, pre_blink and own; the instance has pre_old and mine.
    // The refresh takes the first three, whatever the case of the prefix, leaves out own, drops
    // pre_old and keeps mine. Of the warden's three messages the one that names pre_old goes with
    // it.
    E_FSM &source = *one->accessFSM(), &machine = *two->accessFSM();
    source.addState("PRE_dark");
    source.addCustomEvent("pre_break");
    source.addTimer("pre_blink", true, 1);
    source.addState("own");
    machine.addState("pre_old");
    machine.addState("mine");
    say(warden, "::Two->FSM_Switch( pre_old );");
    say(warden, "::Two->FSM_Switch( mine );");
    save(one);
    const LevelState before = level();

    ASSERT_TRUE(refresh(two));
    EXPECT_TRUE(machine.hasState("pre_dark") && machine.hasCustomEvent("pre_break") &&
                machine.hasTimer("pre_blink") && machine.hasState("mine"));
    EXPECT_FALSE(machine.hasState("pre_old") || machine.hasState("own"));
    EXPECT_EQ(machine.getDefaultState(), "mine") << "in place of the one that is gone";
    ASSERT_EQ(said(warden).size(), 2u);
    EXPECT_EQ(said(warden)[1].m_arguments[0], "mine");
    undo();
    EXPECT_TRUE(machine.hasState("pre_old"));
    EXPECT_FALSE(machine.hasState("pre_dark"));
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(PrefabUpdaterTest, DamagedFilesChangeNothing) {
    save(one);
    const std::string path = folder / "Lamp.pre", data = testkit::readFile(path);
    const LevelState before = level();
    select({warden});
    const Messages ignored;
    // The fixed seed gives the same damage in every run, so the pass number that a failure prints
    // is enough to find it again.
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 1500; ++i) {
        std::string damaged = data;
        // Every third file is cut short. In the others one to four bytes are overwritten: two for
        // i = 1, one for i = 4, four for i = 7.
        if (i % 3 == 0)
            damaged.resize(random() % data.size());
        else
            for (int bytes = 0; bytes <= i % 4; ++bytes) damaged[random() % data.size()] = char(random());
        folder.write("Lamp.pre", damaged);
        const bool refreshed = refresh(two);
        refused += !refreshed;
        undo();
        // The whole level is compared on every eighth pass. As before is never taken anew,
        // something left behind by a pass in between still shows at the next comparison.
        if (i % 8 == 0) {
            ASSERT_EQ(differences(level(), before), "") << i;
        }
        ASSERT_EQ(document.accessSelection()->getEntities(), KV_EntityList{warden}) << i;
        // Damaged names could bring in categories of their own. After undo() only the two of the
        // fixture may remain, and no lightmaps.
        ASSERT_EQ(document.accessMaterials()->categories().count(), 2) << i;
        ASSERT_EQ(document.getDocument()->accessLightmapPool()->getCount(), 0) << i;
        // Neither the refresh nor undo() may write to the file, however little of it could be
        // read.
        ASSERT_EQ(testkit::readFile(path), damaged) << i;
    }
    // 500 of the files are cut short, so more than 500 refusals cannot come from those alone.
    EXPECT_GT(refused, 500);
}

TEST_F(PrefabUpdaterTest, AFullDiskLosesNoFile) {
    save(one);
    const std::map<std::string, std::string> written = files();
    const LevelState before = level();
    // With no room the write fails at its start, with more it breaks off later. Either way the
    // file from before must still be there whole, with no remains beside it.
    for (const rlim_t room : {0, 1000, 3000}) {
        const testkit::FullDisk full(room);
        EXPECT_THROW(save(one, true), R_Exception*);
        undo();
        EXPECT_EQ(files(), written);
        EXPECT_EQ(differences(level(), before), "");
    }
}

TEST_F(PrefabUpdaterTest, ReplacesPrefabsAlone) {
    // A file that is no prefab must not be overwritten, be it plain text or, further down, a whole
    // level that the same program has saved.
    const std::string other = folder.write("letter.txt", "Dear player");
    one->setPrefabType(other.c_str());
    EXPECT_THROW(save(one), R_Exception*);
    {
        R_MemoryFile file(100, (folder / "level.lv2").c_str());
        document.getDocument()->save(file);
    }
    one->setPrefabType((folder / "level.lv2").c_str());
    EXPECT_THROW(save(one), R_Exception*);
    EXPECT_EQ(testkit::readFile(other), "Dear player");

    folder.write("Lamp.pre", ""); // of a disk that was full
    save(two);
    const std::map<std::string, std::string> first = files();
    two->setRadius(5);
    save(two);
    save(two);
    // Each save keeps a copy of the file it replaces beside it, from which undo() restores it. Two
    // saves therefore add two files.
    EXPECT_EQ(files().size(), first.size() + 2);
    undo();
    undo();
    EXPECT_EQ(files(), first);
    document.getUndoStack()->clear(); // and the copies with it
    // What is left is letter.txt, level.lv2 and Lamp.pre.
    EXPECT_EQ(files().size(), 3u);
}

TEST_F(PrefabUpdaterTest, KeepsWhatANewerEditorHasAdded) {
    save(one);
    const std::string newer = withNewerRecord(testkit::readFile(folder / "Lamp.pre"), "Switch");
    folder.write("Lamp.pre", newer);
    ASSERT_TRUE(refresh(two));
    // Reading such a file is allowed, but writing it again would lose the record that this editor
    // does not know. Under another name there is nothing to lose.
    EXPECT_THROW(save(two), R_Exception*);
    EXPECT_EQ(testkit::readFile(folder / "Lamp.pre"), newer);
    two->setPrefabType((folder / "Own.pre").c_str());
    save(two);
    save(two); // it lacks nothing
    EXPECT_NE(testkit::readFile(folder / "Own.pre"), newer);
}

TEST_F(PrefabUpdaterTest, FollowsMaterials) {
    KV_Material* const brick = document.accessMaterials()->find("Stone", "Brick");
    addLamp("New", {15, 0, 15})->setPrefabType(""); // never saved
    std::vector<KV_LevelEntityPrefab*> users;
    Messages messages({platform::Answer::Cancel});
    // No prefab uses a material just added, so the answer is yes without a question, although
    // Cancel lies ready.
    EXPECT_TRUE(updater().confirmMaterialChange({document.accessMaterials()->find("Stone")->add()}, users));
    EXPECT_TRUE(messages.texts.empty());
    EXPECT_FALSE(updater().confirmMaterialChange({brick}, users));
    // The lamp called New has brick on its post too, but without a file there is nothing to
    // update.
    EXPECT_EQ(users, (std::vector{one, two}));
}

TEST_F(PrefabUpdaterTest, WhatLiesInAnotherGoesWithItsContent) {
    save(one);
    KV_LevelEntityPrefab* const inner = addLamp("Inner", {11, 0, 6});
    two->setEditable(true);
    two->accessPrefabContent()->add(inner, true);
    const LevelState before = level();
    EXPECT_TRUE(refreshAll({one, two, inner}));
    // Refreshing two replaces the content that holds inner, so inner leaves the level although it
    // was in the list itself. The undo step keeps it alive to be asked here.
    EXPECT_EQ(inner->getParent(), nullptr);
    for (const KV_LevelEntity* entity : document.accessSelection()->getEntities())
        EXPECT_TRUE(entity->isParent(root)) << entity->getName();
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(PrefabUpdaterTest, WhatLiesInAFileFollowsItsOwn) {
    KV_LevelEntityPrefab* const inner = addPrefab("Inner", {11, 0, 6}, "Inner.pre");
    KV_LevelEntityPrefab* const innermost = addPrefab("Innermost", {11, 0, 6}, "Innermost.pre");
    addBox(inner->accessPrefabContent(), "Old", {11, 0, 6}, {12, 1, 7})->add(innermost, true);
    find("::One::prefab::Post")->add(inner, true);
    // The order of the saves matters. Lamp.pre is written first and knows only Old, Inner.pre then
    // adds New, and Innermost.pre adds Newest last. A refresh of two has to read all three files
    // to show the newest state of each level of nesting.
    save(one);
    addBox(inner->accessPrefabContent(), "New", {11, 1, 6}, {12, 2, 7});
    save(inner);
    addBox(innermost->accessPrefabContent(), "Newest", {11, 1, 6}, {12, 2, 7});
    save(innermost);
    const LevelState before = level();
    ASSERT_TRUE(refresh(two));
    EXPECT_TRUE(find("::Two::prefab::Post::Inner::prefab::New"));
    EXPECT_TRUE(find("::Two::prefab::Post::Inner::prefab::Old::Innermost::prefab::Newest"));
    undo();
    EXPECT_EQ(differences(level(), before), "");

    folder.write("Inner.pre", "damaged");
    const Messages messages;
    // An inner file that cannot be read does not stop the outer ones: the content stored in
    // Lamp.pre stays, and one message serves for both lamps.
    EXPECT_TRUE(refreshAll({one, two}));
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_TRUE(find("::Two::prefab::Post::Inner::prefab::Old"));
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// One machine speaks to all of them, and is copied for the first that changes it.
TEST_F(PrefabUpdaterTest, AMachineComesBackAfterSeveralRefreshes) {
    save(one);
    std::string damaged = testkit::readFile(folder / "Lamp.pre");
    std::fill(damaged.end() - 300, damaged.end(), '\xff');
    KV_LevelEntityPrefab* const broken = addLamp("Broken", {15, 0, 15});
    broken->setPrefabType(folder.write("Broken.pre", damaged).c_str());
    for (const char* line : {"::One::prefab::Post::Bulb->FSM_Switch( lit );",
                             "::Broken::prefab::Post::Bulb->FSM_Switch( lit );"})
        say(warden, line);
    const LevelState before = level();
    {
        const Messages messages;
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        KV_PrefabRefresh refresh(&document);
        // The broken lamp comes first on purpose. When it fails, the copy of the warden's machine
        // made for it is withdrawn, so the next refresh has to make another, or undo() could not
        // bring the messages back.
        EXPECT_FALSE(refresh.refresh(broken, false)); // takes its copy along
        EXPECT_TRUE(refresh.refresh(one, false));
        EXPECT_TRUE(refresh.refresh(two, false));
    }
    EXPECT_EQ(said(warden)[0].m_pTarget, find("::Two::prefab::Post::Bulb"));
    EXPECT_EQ(said(warden)[1].m_pTarget, find("::One::prefab::Post::Bulb"));
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(PrefabUpdaterTest, AllOrNone) {
    save(one);
    two->setEditable(true);
    // Nothing has written Lost.pre, so this refresh must fail, and with it those of one and two,
    // which could have succeeded alone.
    KV_LevelEntityPrefab* const lost = addPrefab("Lost", {15, 0, 15}, "Lost.pre");
    const LevelState before = level();
    const std::uint64_t newest = document.getUndoStack()->getLastNumber();
    const Messages messages;
    EXPECT_FALSE(refreshAll({one, two, lost}));
    EXPECT_EQ(messages.texts.size(), 1u);
    // An unchanged number shows that no step was made at all, not even one that was taken back.
    EXPECT_EQ(document.getUndoStack()->getLastNumber(), newest);
    EXPECT_EQ(document.getUndoStack()->getMacroDepth(), 0);
    EXPECT_TRUE(two->isEditable());
    EXPECT_EQ(differences(level(), before), "");

    // The content of an instance may have been deleted alone.
    KV_LevelEntity* const content = two->accessPrefabContent();
    two->remove(content);
    // Once removed, the content no longer belongs to the level, so the test has to own it.
    const std::unique_ptr<KV_LevelEntity> deleted(content);
    EXPECT_TRUE(refreshAll({one, two}));
    EXPECT_FALSE(two->isEditable());
    EXPECT_NE(find("::Two::prefab::Post::Bulb"), nullptr);
    undo();
    EXPECT_TRUE(two->isEditable());
    EXPECT_EQ(two->accessPrefabContent(), nullptr);
}

} // namespace
