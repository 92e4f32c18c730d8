/*
 * Drives the entity properties dialog over a level with rooms, doors, lights, enemies and prefabs,
 * and checks which rows appear, what apply() writes and what undo() restores. Tests open a
 * selection, type or click in rows and apply; the viewer's undo record turns successive applies
 * into one step as long as nothing else is pushed in between. Several tests change the selection
 * or the level behind the open sheet, which must keep to the entities it was opened for. Equality
 * of levelBytes() is the strictest check, as it also catches values altered merely by being shown
 * and read back.
 */
#include "SheetTest.h"
#include "kavro/properties/NodeOptions.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/fsm/FSM.h"

#include <algorithm>
#include <ctime>
#include <random>

using namespace node_options;
using testing::ElementsAre;

namespace {

using NodeSheetTest = SheetTest;

TEST_F(NodeSheetTest, ShowsTheGroupsOfWhatIsSelected) {
    auto* const enemy = add<KV_LevelEntityEnemy>("Thug");
    enemy->setSharedDBName("Guard", false);
    open({entity("::Store::Door"), enemy});
    EXPECT_EQ(title(), "Entity Properties - 2 Objects");
    EXPECT_THAT(groups(), ElementsAre("General", "Enemy", "BNC", "Physics", "Visuals", "FSM Update Logic",
                                      "Mesh", "Activator's Use Animation"));
    // The names differ, so there is no common one. Skin shows the enemy's value although the door
    // is selected too, for a row takes its value from the entities that have it.
    EXPECT_EQ(text(Name), "---");
    EXPECT_EQ(text(Skin), "Guard");
    viewer.accessDialog().MoveWindow(0, 0, 520, 900);
    list().EnsureVisible(0);
    gui::settle();
    gui::picture(viewer.accessDialog(), "door and enemy");

    open({entity("::Hall")});
    EXPECT_THAT(groups(), ElementsAre("General", "BNC", "Physics", "Visuals", "Room", "Mesh"));
    EXPECT_FALSE(list().hasRow(BoxHull));
    EXPECT_FALSE(field(Collisions).IsWindowEnabled());
    gui::picture(viewer.accessDialog(), "room");

    open({entity("::Store"), entity("::Store::Door")}); // as a click on the room takes them
    EXPECT_TRUE(list().hasRow(SoundEnvironment));
    type(Name, "Shop");
    EXPECT_TRUE(viewer.apply());
    EXPECT_NE(entity("::Shop::Door"), nullptr) << "only the room has another name";
    undo();
    // Lamp and Store have different parents, so both can become Shop. The door's parent is itself
    // selected, so the door keeps its name, as in the case above.
    open({entity("::Hall::Lamp"), entity("::Store"), entity("::Store::Door")});
    type(Name, "Shop");
    EXPECT_TRUE(viewer.apply());
    EXPECT_NE(entity("::Hall::Shop"), nullptr);
    EXPECT_NE(entity("::Shop::Door"), nullptr);
    undo();

    open({enemy, entity("::Store::WorkbenchLight")});
    EXPECT_FALSE(list().hasRow(BoxHull));
    open({entity("::Hall::Lamp"), entity("::Hall::DoorTrigger")});
    EXPECT_TRUE(list().hasRow(BoxHull));
    EXPECT_TRUE(field(BulletCollisions).IsWindowEnabled());
    // The click turns collisions off for both entities, and the rows that depend on them are
    // disabled with it but stay in the list.
    click(Collisions);
    EXPECT_FALSE(field(BulletCollisions).IsWindowEnabled());
    EXPECT_FALSE(field(BoxHull).IsWindowEnabled());

    // Gives an ordinary mesh the properties of a trigger, so that the rows are shown to depend on
    // these and not only on the class of the entity.
    dynamic_cast<KV_LevelEntityMesh&>(*entity("::Hall::Lamp")).m_pTriggerProperties =
        std::make_unique<KV_TriggerProperties>();
    open({entity("::Hall::Lamp")});
    EXPECT_FALSE(list().hasRow(GameplayCritical)) << "a trigger always is, and has no value there";
}

TEST_F(NodeSheetTest, RowsAndWindowGrowWithTheFont) {
    const QFont usual = QApplication::font();
    for (const int points : {usual.pointSize(), 15}) {
        QApplication::setFont(QFont(usual.family(), points));
        open({entity("::Hall::wp1")});
        gui::picture(viewer.accessDialog(), "waypoint" + std::to_string(points));
        CRect room, last;
        list().GetClientRect(&room);
        ASSERT_TRUE(list().GetItemRect(list().GetItemCount() - 1, &last));
        EXPECT_GE(last.Height(), QFontMetrics(QApplication::font()).height());
        EXPECT_LE(last.bottom, room.bottom) << "nothing is to be scrolled to";
        // The window is destroyed so that the next round builds it anew with the larger font.
        viewer.accessDialog().DestroyWindow();
    }
    QApplication::setFont(usual);
}

TEST_F(NodeSheetTest, NewEntitiesTakeWhatTheLastOneWasGiven) {
    viewer.setApplyDefaults(true);
    const auto isCritical = [](const KV_LevelEntity* entity) {
        return entity->getGeneralProperties().gameplayCritical;
    };
    // Both values are tried, so that neither round can pass merely because new entities happen to
    // start with the expected one.
    for (const bool critical : {true, false}) {
        auto* const first = add<KV_LevelEntityTriMesh>("Barrel");
        open({first});
        // A click flips the box, so it is made only where the barrel does not yet have the wanted
        // value.
        if (isCritical(first) != critical) click(GameplayCritical);
        click(ExcludeFromGame);
        EXPECT_TRUE(viewer.apply());
        auto* const next = add<KV_LevelEntityTriMesh>("Barrel");
        auto* const node = add<KV_LevelEntityAINode>("Node");
        auto* const waypoint = add<KV_LevelEntityWaypoint>("Way");
        open({next, node, waypoint});
        EXPECT_EQ(isCritical(next), critical);
        // In the first round the barrels are critical, so false here shows that what a barrel was
        // given does not reach an entity of another type.
        EXPECT_FALSE(isCritical(node));
        EXPECT_TRUE(isCritical(waypoint)); // whose sheet does not ask
        // Compared with the first barrel and not with a constant, because the click only flips
        // whatever that one started with.
        EXPECT_EQ(next->isExcludedFromGame(), first->isExcludedFromGame());
    }
}

TEST_F(NodeSheetTest, AppliedUntouchedItChangesNoByte) {
    std::vector<KV_LevelEntity*> all;
    // The fixed seed gives the same entities on every run, so a failure can be repeated.
    std::mt19937 random(7);
    for (int i = 0; i < 100; ++i) {
        auto* const light = add<KV_LevelEntityDynPointlight>("Light");
        // Dividing by 397 yields values up to about 251.9, mostly with more digits than a field
        // would show. Reading the shown text back into an untouched light would therefore change
        // its bytes.
        const auto any = [&] { return static_cast<float>(random() % 100000) / 397; };
        light->setDynLightProperties({{any(), any(), any(), any()}, any() * 100, any()});
        auto* const mesh = static_cast<KV_LevelEntityMesh*>(document()->accessLevel()->getNewMesh());
        KV_MeshProperties properties;
        properties.collisions = random() % 2;
        properties.castNoShadows = random() % 2;
        properties.setBoundingBoxHull(random() % 2);
        // Every third mesh, starting with the first, names a material the database lacks. Opening
        // and applying must keep that name and not replace it by one that can be chosen.
        properties.physicalMaterial = i % 3 ? "Steel" : "Not in the database";
        mesh->setMeshProperties(properties);
        mesh->setDynamic(random() % 2);
        // Lights land on even places and meshes on odd ones, so all[0] and all[2] below are the
        // first two lights.
        all.insert(all.end(), {light, mesh});
    }
    const std::string before = levelBytes();
    open(all);
    EXPECT_TRUE(viewer.apply());
    EXPECT_TRUE(undoStack().isEmpty());
    EXPECT_TRUE(levelBytes() == before);

    // A colour alone is written, and to all.
    open({all[0], all[2]});
    // The colour row is reset without a new choice, and the typed falloff must still reach both
    // lights.
    list().resetOption(LightColor);
    type(LightFalloff, "2.5");
    EXPECT_TRUE(viewer.apply());
    for (const int i : {0, 2}) {
        const auto& light = dynamic_cast<KV_LevelEntityDynPointlight&>(*all[std::size_t(i)]);
        EXPECT_EQ(light.getFalloff(), 2.5f);
    }
    undo();
    EXPECT_TRUE(levelBytes() == before);
}

TEST_F(NodeSheetTest, WhatIsAppliedIsOneStepUntilSomethingElseHappens) {
    auto* const light = dynamic_cast<KV_LevelEntityDynPointlight*>(entity("::Store::WorkbenchLight"));
    auto* const bystander = add<KV_LevelEntityWaypoint>("Bystander");
    const KV_DynPointlightProperties before = light->getDynLightProperties();
    open({light});
    // Moves the selection to another entity behind the open sheet; the values typed next must
    // still go to the light.
    document()->accessSelection()->clear();
    document()->accessSelection()->add(bystander); // which is none of the sheet's business
    type(LightIntensity, "5");
    viewer.apply();
    type(LightFalloff, "7");
    viewer.apply();
    EXPECT_EQ(undoStack().getStepCount(), 1);
    EXPECT_EQ(light->getIntensity(), 5);
    EXPECT_EQ(light->getFalloff(), 7);
    undo();
    EXPECT_EQ(light->getDynLightProperties(), before);

    viewer.apply(); // once more, as the sheet still says
    EXPECT_EQ(light->getIntensity(), 5);
    undoStack().pushSelectionUndo();
    type(LightIntensity, "6");
    viewer.apply();
    // The three are the apply after the undo, the selection step pushed by hand, and the apply of
    // 6. The hand-pushed step keeps the last two applies from merging, so one undo goes back to 5
    // and not further.
    EXPECT_EQ(undoStack().getStepCount(), 3);
    undo();
    EXPECT_EQ(light->getIntensity(), 5);

    // Nor does Cancel take back what others did.
    undoStack().pushSelectionUndo();
    viewer.cancel();
    EXPECT_EQ(undoStack().getStepCount(), 3);
    viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>());
    // With true, Cancel may take back the step that was on top when the sheet was shown. Here
    // another step is pushed over it, so the count rises from 3 to 4 and stays there; in the
    // second showing nothing comes between, and Cancel brings 4 down to 3.
    viewer.show(sheet, true);
    undoStack().pushSelectionUndo();
    viewer.cancel();
    EXPECT_EQ(undoStack().getStepCount(), 4);
    viewer.show(sheet, true);
    viewer.cancel();
    EXPECT_EQ(undoStack().getStepCount(), 3);
}

TEST_F(NodeSheetTest, AnErrorLeavesAStepOfWhatHasChanged) {
    // Does the real work first and throws afterwards, so the entities are already changed when the
    // error passes through apply().
    struct FailingSheet : KV_NodePropertiesDlg {
        bool applyOptions(KV_PropertyViewer& viewer) override {
            KV_NodePropertiesDlg::applyOptions(viewer);
            throw 1;
        }
    } failing;
    open({entity("::Store")});
    viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>());
    viewer.show(failing, false);
    // Cleared so that the modified state seen below can only come from what follows, that is, from
    // the apply that fails.
    document()->SetModifiedFlag(FALSE);
    click(ExcludeFromGame);
    EXPECT_ANY_THROW(viewer.apply());
    EXPECT_TRUE(document()->IsModified());
    EXPECT_TRUE(entity("::Store")->isExcludedFromGame());
    undo();
    EXPECT_FALSE(entity("::Store")->isExcludedFromGame());
    viewer.close(); // before its sheet goes
}

TEST_F(NodeSheetTest, HoldsOnToEntitiesThatAreThereAndClosesWithTheDocument) {
    auto* const gone = add<KV_LevelEntityWaypoint>("Gone");
    auto* const stays = add<KV_LevelEntityWaypoint>("Stays");
    open({gone, stays});
    document()->accessSelection()->clear();
    // Removing only takes the entity out of the level. The object still exists, so the check below
    // may read it and find it untouched.
    document()->accessLevel()->remove(gone);
    document()->SetModifiedFlag(FALSE);
    click(ExcludeFromGame);
    viewer.apply();
    EXPECT_FALSE(gone->isExcludedFromGame());
    EXPECT_TRUE(stays->isExcludedFromGame());
    EXPECT_TRUE(document()->IsModified());
    // Now the object itself is gone while the sheet was opened with it. The next apply must not
    // reach for it.
    R_delete(gone);
    click(ExcludeFromLighting);
    viewer.apply();

    EXPECT_TRUE(viewer.accessDialog().IsWindowVisible());
    close();
    EXPECT_FALSE(viewer.accessDialog().IsWindowVisible());
    // With the document closed there is nothing left to write to, and apply() reports that with
    // false.
    EXPECT_FALSE(viewer.apply());
}

TEST_F(NodeSheetTest, NamesMustDifferAndMessagesFollowThem) {
    auto* const door = entity("::Store::Door");
    auto* const other = add<KV_LevelEntityWaypoint>("Taken", door->getParent());
    // Joins the receivers of the messages in the trigger's state machine. The const_cast is there
    // because forEachMessage() hands out changeable messages; the lambda only reads them.
    const auto messageText = [] {
        const auto& machine = *entity("::Hall::DoorTrigger")->getFSM();
        std::string text;
        const_cast<E_FSM&>(machine).forEachMessage(
            [&](E_FSM::Message& m) { text += m.getReceiver().c_str(); });
        return text;
    };
    const std::string before = messageText();
    open({door});
    // Differs from the sibling "Taken" in case alone and is refused all the same. The other edit
    // of that apply must then be left out too.
    type(Name, "taken");
    click(ExcludeFromGame);
    testkit::Messages messages;
    EXPECT_FALSE(viewer.apply());
    ASSERT_EQ(messages.texts.size(), 1u);
    // A search that may start no later than position 0 can match only at the beginning, so this
    // tests the prefix.
    EXPECT_EQ(messages.texts[0].rfind("Not a valid entity name! ", 0), 0u) << messages.texts[0];
    EXPECT_FALSE(door->isExcludedFromGame());
    const std::string fault = messages.texts[0];
    open({door, other, add<KV_LevelEntityWaypoint>("Third", door->getParent())});
    type(Name, "a b");
    EXPECT_FALSE(viewer.apply());
    ASSERT_EQ(messages.texts.size(), 2u);
    // The text is refused for three entities, yet the message has as many lines as the one for a
    // single entity: the reason is not repeated for each of them.
    EXPECT_EQ(std::ranges::count(messages.texts[1], '\n'), std::ranges::count(fault, '\n')) << "told once";
    open({door});
    type(Name, "Gate");
    EXPECT_TRUE(viewer.apply());
    EXPECT_EQ(door->getName(), "Gate");
    // The trigger sends its messages to the door by name, so renaming the door has to rewrite the
    // receiver, and undo has to put the old one back.
    EXPECT_NE(messageText().find("Gate"), std::string::npos) << messageText();
    undo();
    EXPECT_EQ(messageText(), before);
    EXPECT_EQ(other->getName(), "Taken");
}

TEST_F(NodeSheetTest, PrefabsOfATypeShareTheirRadiusAndHideAsAWhole) {
    std::vector<KV_LevelEntityPrefab*> prefabs;
    // The first two types differ only in case and count as the same, while the third is the
    // counterexample that must keep its radius.
    for (const char* const type : {"crate", "Crate", "barrel"}) {
        auto* const prefab = add<KV_LevelEntityPrefab>("Prefab");
        prefab->setPrefabType(type);
        add<KV_LevelEntityWaypoint>("Inside", prefab->createPrefabContent());
        prefabs.push_back(prefab);
    }
    // A prefab closed to editing still takes the radius of its type.
    prefabs[1]->setEditable(false);
    open({prefabs[0]});
    type(PrefabRadius, "3");
    viewer.apply();
    EXPECT_EQ(prefabs[1]->getRadius(), 3);
    EXPECT_NE(prefabs[2]->getRadius(), 3);
    undo();
    EXPECT_NE(prefabs[1]->getRadius(), 3);

    open({prefabs[1]});
    click(Hidden);
    viewer.apply();
    KV_LevelEntity* const inside = prefabs[1]->accessPrefabContent()->getChildren().front();
    EXPECT_FALSE(inside->isVisible());
    // The three are the prefab, its content and the waypoint inside. Hiding reaches down through
    // them, and undo has to show them again.
    EXPECT_EQ(document()->getDocument()->getLastHidden().size(), 3u);
    undo();
    EXPECT_TRUE(inside->isVisible());
}

// In a second where nothing slows the program down. A walk over all for each of them would take minutes.
TEST_F(NodeSheetTest, TenThousandEntitiesAreNoBurden) {
    std::vector<KV_LevelEntity*> all;
    for (int i = 0; i < 10000; ++i)
        all.push_back(add<KV_LevelEntityEnemy>(("e" + std::to_string(i)).c_str()));
    std::clock_t start = std::clock();
    open(all);
    click(ExcludeFromGame);
    std::printf("opened in %.2f s\n", double(std::clock() - start) / CLOCKS_PER_SEC);
    // The clock is started again, so the limit of five seconds is for the apply alone; opening is
    // only printed.
    start = std::clock();
    EXPECT_TRUE(viewer.apply());
    const double taken = double(std::clock() - start) / CLOCKS_PER_SEC;
    std::printf("applied in %.2f s\n", taken);
    EXPECT_TRUE(all.back()->isExcludedFromGame());
    EXPECT_LT(taken, 5);
}

// Whatever is edited through the sheets, undo brings back the same bytes.
TEST_F(NodeSheetTest, RandomEditsAreUndoneWhole) {
    std::mt19937 random(20);
    std::vector<KV_LevelEntity*> all;
    for (KV_PreIterator i = document()->accessLevel()->createIterator(); !i.end(); ++i)
        if ((*i)->getEntityId() != KV_TYPE_PLAYER) all.push_back(*i);
    for (int round = 0; round < 6; ++round) {
        const std::string before = levelBytes();
        for (int step = 0; step < 10; ++step) {
            std::vector<KV_LevelEntity*> some;
            // The limit is drawn anew at each pass. The first pass succeeds whatever is drawn, and
            // index 4 is above the largest draw of 3, so between one and four entities are taken,
            // possibly the same one twice.
            for (unsigned i = 0; i <= random() % 4; ++i) some.push_back(all[random() % all.size()]);
            open(some);
            for (int edit = 0; edit < 3; ++edit) {
                const unsigned place = random() % unsigned(list().GetItemCount());
                const int id = static_cast<int>(list().GetItemData(static_cast<int>(place)));
                CWnd* const row = id < Name || id == EditGroups ? nullptr : findField(id);
                if (!row || !row->IsWindowEnabled()) continue;
                // The kind of control decides the edit: a random entry for a combo box, text for
                // an edit field, a click for the rest. A name gets a random number so that it
                // seldom collides, and other fields get 3.
                if (auto* const box = qobject_cast<QComboBox*>(row->widget()))
                    choose(id, static_cast<int>(random() % unsigned(box->count())));
                else if (dynamic_cast<CEdit*>(row))
                    type(id, id == Name ? ("n" + std::to_string(random())).c_str() : "3");
                else if (id != LightColor && id != RadiosityColor) // which open a dialog
                    click(id);
            }
            // Random edits may well be refused; the messages are caught here and not looked at,
            // since only the way back matters.
            const testkit::Messages ignored;
            viewer.apply();
        }
        // Ten applies are tried in a round. More than five steps prove that enough of them changed
        // something for the undo check to mean anything.
        EXPECT_GT(undoStack().getStepCount(), 5);
        while (!undoStack().isEmpty()) undo();
        EXPECT_TRUE(levelBytes() == before) << round;
    }
}

} // namespace
