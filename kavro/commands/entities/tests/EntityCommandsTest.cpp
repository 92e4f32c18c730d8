/*
 * Drives the editor as a user would, by keys, mouse and dialog buttons, and checks what becomes of
 * the level. Most of it is about a door with keyframes and animations and a trigger whose messages
 * refer to them. A dialog blocks the key press that opens it, so what shall happen inside is
 * handed over first, through inDialog() or whenNested(). Many tests compare a LevelState from the
 * start with the level after undoing, and put back by hand what undo doesn't cover.
 */
#include "kavro/commands/entities/GraphWindow.h"
#include "kavro/commands/entities/tests/EntityEditor.h"
#include "kavro/edits/AnimationUndo.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/PropertyCtrl.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"

#include <gmock/gmock.h>

#include <numbers>

namespace {

using testing::ElementsAre;

constexpr int keyframes = 1093, animations = 2009;

class EntityCommandsTest : public EntityEditorTest {
protected:
    EntityCommandsTest() {
        // From the hall the exit hides the door, and its trigger does from everywhere.
        trigger->setPosition({-4, 1, -4});
        document()->accessCamera()->setPosition(0, 1.5, 4);
        document()->accessCamera()->setAngles(0, std::numbers::pi_v<float>, 0);
        (void)picture();
        // The keys act on what is under the mouse when nothing is selected, so a test begins with
        // the mouse on the door.
        pointAt(door);
        EXPECT_EQ(document()->getActiveEntity(), door);
    }

    // Aims at the middle of the bounding box, so nothing may stand in front of it as the camera
    // sees it.
    static void pointAt(const KV_LevelEntity* shown) {
        gui::move(view(), {5, 5}); // the level is new, and has not heard of the mouse yet
        gui::move(view(), placeOf((shown->getBBoxMin() + shown->getBBoxMax()) / 2));
    }
    // The texts come in the order shown, which is sorted by name and not the order of creation.
    static std::vector<std::string> column(int listId, int column) {
        std::vector<std::string> texts;
        for (int row = 0; row < list(listId).GetItemCount(); ++row)
            texts.emplace_back(list(listId).GetItemText(row, column));
        return texts;
    }
    // Opens a dialog on the door by its key, and does there what the test wants.
    static void inDialog(Qt::KeyboardModifiers modifiers, std::function<void()> act) {
        // Has to be set up before the key is pressed, as the key comes back only after the dialog
        // is closed.
        gui::whenModal([=](QWidget&) {
            act();
            // `act` may have closed the dialog itself; then there is nothing left to press.
            if (CWnd::fromWidget(QApplication::activeModalWidget())) gui::press(dialog(), IDOK);
        });
        // Qt reports Tab with Shift held as Key_Backtab.
        gui::key(view(), modifiers ? Qt::Key_Backtab : Qt::Key_Tab, modifiers);
        gui::show(frame());
    }
    static void choose(CComboBox& list, const char* entry) {
        list.SetCurSel(list.FindStringExact(-1, entry));
    }
    static void inKeyframes(std::function<void()> act) { inDialog({}, std::move(act)); }
    static void inAnimations(std::function<void()> act) { inDialog(Qt::ShiftModifier, std::move(act)); }
    // The window opened last is the last child, so this is the newest curve; null when its view is
    // of another kind.
    static KV_GraphEditView* graph() {
        return dynamic_cast<KV_GraphEditView*>(frame().children().back()->GetActiveView());
    }

    KV_LevelEntityMesh* const door = entity<KV_LevelEntityMesh>("::Store::Door");
    KV_LevelEntity* const trigger = entity("::Hall::DoorTrigger");
};

TEST_F(EntityCommandsTest, ANewEntityStandsWhereTheMousePoints) {
    gui::key(view(), Qt::Key_F3);
    ASSERT_EQ(modeName(), "Build Mode");
    const LevelState before = level();
    for (const char* kind : {"Waypoint", "Prefab Parent", "Trigger", "Enemy"}) {
        gui::move(view(), {5, 5});
        gui::move(view(), placeOf({1, 0, 1}));
        // Noted before the dialog opens, since the mouse moves on inside it and the entity must
        // still stand here.
        const M_Vector3d place = document()->getGrid()->getCursorPoint();
        gui::whenModal([&](QWidget&) {
            choose(dynamic_cast<CComboBox&>(*dialog().GetDlgItem(1002)), kind);
            gui::picture(dialog(), "new entity");
            gui::move(view(), {50, 50});
            gui::press(dialog(), IDOK);
        });
        gui::key(view(), Qt::Key_N);
        ASSERT_GT(document()->accessSelection()->getCount(), 0) << kind;
        KV_LevelEntity* const created = document()->accessSelection()->getEntities().front();
        EXPECT_EQ(created->getParent(), entity("::Store"));
        const auto* const trigger = dynamic_cast<const KV_LevelEntityTrigger*>(created);
        const double above = trigger ? trigger->getRadius() : 0; // it stands there instead of sinking in
        // A waypoint must be at the cursor point itself, a trigger of radius r exactly r above it.
        EXPECT_NEAR((created->getWorldPosition() - place - M_Vector3d(0, above, 0)).length(), 0, 1e-9);
        if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(created)) {
            EXPECT_NE(prefab->getPrefabContent(), nullptr);
        }
        CWnd& sheet = *openSheet();
        gui::picture(sheet, "new " + std::string(kind));
        // Three cases for the modified flag. Cancel takes the new entity back, which leaves a
        // level that had no other change unmodified. After markChanged() there is another change,
        // so the flag stays. After saving, the file holds the entity and the level no longer does,
        // so Cancel makes the level modified.
        const bool isChangedBesides = kind == std::string("Enemy"), isSaved = kind == std::string("Trigger");
        if (isChangedBesides) document()->markChanged();
        if (isSaved) gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        EXPECT_EQ(document()->IsModified(), !isSaved) << kind;
        gui::press(sheet, IDCANCEL);
        EXPECT_EQ(differences(level(), before), "") << kind;
        EXPECT_EQ(document()->IsModified(), isChangedBesides || isSaved) << kind;
        document()->SetModifiedFlag(FALSE);
        gui::show(frame());
    }
}

// A sheet of what is under the mouse selects it for as long as the user selects nothing else.
TEST_F(EntityCommandsTest, ASheetLetsGoOnlyOfWhatItTook) {
    KV_LevelEntity* const store = entity("::Store");
    KV_Selection& selection = *document()->accessSelection();
    // First the sheet is closed with its own selection in place, then after a click on the floor
    // has selected the store.
    for (const bool selectsAnother : {false, true}) {
        selection.clear();
        pointAt(door);
        gui::key(view(), Qt::Key_Return);
        EXPECT_EQ(selection.getOnly(), door);
        CWnd& sheet = *openSheet();
        gui::show(frame());
        if (selectsAnother) {
            const CPoint floor = placeOf(M_Vector3d(1, 0, 0.7));
            gui::move(view(), floor);
            gui::click(view(), floor);
            ASSERT_EQ(selection.getOnly(), store);
        }
        gui::press(sheet, IDCANCEL);
        // The door that the sheet selected goes with it; the store that the user selected stays.
        EXPECT_EQ(selection.getOnly(), selectsAnother ? store : nullptr);
        gui::show(frame());
    }

    // Typing alone makes no step, which is why the count is still 0 in the second round, with the
    // door's sheet edited. Opening the store's sheet then applies that edit and makes the one
    // step. The edit in the store's sheet is thrown away by Cancel.
    for (KV_LevelEntity* const shown : {static_cast<KV_LevelEntity*>(door), store}) {
        EXPECT_EQ(document()->getUndoStack()->getStepCount(), 0);
        selection.clear();
        selection.add(shown);
        gui::key(view(), Qt::Key_Return); // the second time it applies what was typed into the first sheet
        auto& rows = dynamic_cast<MFC_PropertyCtrl&>(*openSheet()->GetDlgItem(1000));
        rows.editOption(node_options::ExcludeFromGame, true);
        gui::show(frame());
    }
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
    gui::press(*openSheet(), IDCANCEL);
}

TEST_F(EntityCommandsTest, KeysConvertTheSelection) {
    const LevelState before = level();
    KV_LevelEntityMesh* const lamp = entity<KV_LevelEntityMesh>("::Hall::Lamp");
    // D asks twice, and the second Yes is the one that keeps the lightmaps.
    const testkit::Messages yes{platform::Answer::Yes, platform::Answer::Yes, platform::Answer::Yes};
    document()->accessSelection()->add(lamp);
    gui::key(view(), Qt::Key_D);
    EXPECT_TRUE(lamp->isDynamic());
    EXPECT_TRUE(lamp->getMeshProperties().useLightmaps);
    gui::key(view(), Qt::Key_D, Qt::ShiftModifier);
    EXPECT_FALSE(lamp->isDynamic());
    gui::key(view(), Qt::Key_D, Qt::ControlModifier);
    EXPECT_TRUE(lamp->isTrigger());
    CWnd& sheet = *openSheet();
    gui::picture(sheet, "new trigger");
    gui::press(sheet, IDCANCEL);
    EXPECT_FALSE(lamp->isTrigger());
    // Cancel already took the trigger back, so two steps are left: made dynamic and made static.
    undo();
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// What was ticked for the last new entity is meant for the new triggers alone.
TEST_F(EntityCommandsTest, NewTriggersTakeTheDefaultsAndNothingElse) {
    const auto isExcluded = [](const char* path) { return entity(path)->isExcludedFromGame(); };
    // Makes an entity through the dialogs and confirms it, so that the ticked option becomes what
    // the new triggers start with.
    const auto makeNew = [&](const char* kind, bool excluded) {
        gui::key(view(), Qt::Key_F3);
        gui::whenModal([&](QWidget&) {
            choose(dynamic_cast<CComboBox&>(*dialog().GetDlgItem(1002)), kind);
            gui::press(dialog(), IDOK);
        });
        gui::key(view(), Qt::Key_N);
        auto& rows = dynamic_cast<MFC_PropertyCtrl&>(*openSheet()->GetDlgItem(1000));
        rows.editOption(node_options::ExcludeFromGame, excluded);
        gui::settle();
        gui::press(*openSheet(), IDOK);
        gui::show(frame());
        gui::key(view(), Qt::Key_F5);
    };
    makeNew("AIN", true); // which is not gameplay critical
    const LevelState before = level();
    KV_Selection& selection = *document()->accessSelection();
    selection.clear();
    // The guard is selected as well, to show that the defaults for new triggers don't reach it.
    for (const char* path : {"::Hall::guard1", "::Hall::Lamp"}) selection.add(entity(path));
    for (const int button : {IDCANCEL, IDOK}) {
        gui::key(view(), Qt::Key_D, Qt::ControlModifier);
        EXPECT_TRUE(isExcluded("::Hall::Lamp"));
        EXPECT_TRUE(entity("::Hall::Lamp")->getGeneralProperties().gameplayCritical);
        EXPECT_FALSE(isExcluded("::Hall::guard1"));
        gui::settle();
        gui::press(*openSheet(), button);
        gui::show(frame());
        // Cancel has taken the conversion back by itself, whereas OK leaves a step that has to be
        // undone.
        if (button == IDOK) undo();
        EXPECT_FALSE(isExcluded("::Hall::Lamp"));
        EXPECT_EQ(differences(level(), before), "");
    }
    makeNew("Waypoint", false); // for the tests that follow
}

TEST_F(EntityCommandsTest, KeyframesAreOneStepForEachDialog) {
    const LevelState before = level();
    const testkit::Messages messages;
    inKeyframes([&] {
        EXPECT_THAT(column(keyframes, 0), ElementsAre("Keyframe_0", "Keyframe_Open"));
        EXPECT_THAT(column(keyframes, 1), ElementsAre("YES", ""));
        selectRow(keyframes, 1);
        gui::press(dialog(), 1092);
        EXPECT_EQ(door->getCurrentKeyframe(), "Keyframe_Open");
        // The first name exists, so the nested dialog shows an error and stays open; the second is
        // accepted and closes it.
        whenNested([] {
            for (const char* name : {"Keyframe_0", "Ajar"}) {
                gui::enter(dialog(), 1001, name);
                gui::press(dialog(), IDOK);
            }
        });
        gui::press(dialog(), 1090);
        EXPECT_EQ(door->getCurrentKeyframe(), "Ajar");
        // The new keyframe is selected after being added, so this button makes Ajar the lighting
        // keyframe. It sorts to row 0.
        gui::press(dialog(), 2037);
        EXPECT_THAT(column(keyframes, 2), ElementsAre("YES", "", ""));
        gui::picture(dialog(), "keyframes");
        gui::press(dialog(), 1091); // it is the lighting keyframe
        // Row 1 is Keyframe_0, which is both the default and used by an animation. whyNotDelete()
        // tests for use first, hence that message.
        selectRow(keyframes, 1);
        gui::press(dialog(), 1091); // the default one is in use as well
        // Set up before the button, whose handler waits for the name. Renaming must carry the
        // default mark and the animation's start along.
        answer("Closed");
        gui::press(dialog(), 1095);
        EXPECT_THAT(column(keyframes, 0), ElementsAre("Ajar", "Closed", "Keyframe_Open"));
        EXPECT_EQ(door->getDefaultKeyframe(), "Closed");
        // The animation is found whatever the case of its letters.
        EXPECT_EQ(door->accessAnimations()->find("OPEN")->getStartFrame(), "Closed");
    });
    EXPECT_THAT(messages.texts,
                ElementsAre("A keyframe by that name already exists!", "Cannot delete lighting keyframe!",
                            "Keyframe 'Keyframe_0' is in use, cannot delete!"));
    EXPECT_EQ(steps(), 1);
    inKeyframes([] {
        answer("Other");
        gui::press(dialog(), 1090);
        // Other is row 3 of four. Deleting it leaves three rows, so row 0 is selected and the door
        // goes to Ajar.
        gui::press(dialog(), 1091);
        EXPECT_EQ(list(keyframes).GetNextItem(-1, LVNI_SELECTED), 0); // it was the last one
    });
    EXPECT_EQ(door->getCurrentKeyframe(), "Ajar");
    inKeyframes([] {}); // nothing changed: no step
    EXPECT_EQ(steps(), 2);
    undo();
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// After a playback the thing is not where the mouse is any more.
TEST_F(EntityCommandsTest, DialogsOpenForTheSelectionWhenTheMouseIsBesideIt) {
    gui::click(view(), placeOf((door->getBBoxMin() + door->getBBoxMax()) / 2));
    ASSERT_TRUE(door->selected());
    gui::move(view(), {5, 5});
    ASSERT_NE(document()->getActiveEntity(), door);
    inKeyframes([] { EXPECT_THAT(column(keyframes, 0), ElementsAre("Keyframe_0", "Keyframe_Open")); });
    // Expectations inside a dialog that never opens wouldn't run, so the count proves that it did.
    int opened = 0;
    inAnimations([&] { ++opened; });
    EXPECT_EQ(opened, 1);
    document()->accessSelection()->add(trigger);
    EXPECT_FALSE(modes().executeCommand("KV_ShowKeyFrameMgrCommand")) << "which of them?";
}

TEST_F(EntityCommandsTest, InAClosedPrefabKeyframesCanOnlyBeLookedAt) {
    auto* const prefab = static_cast<KV_LevelEntityPrefab*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_PREFAB, document()->getDocument()));
    entity("::Store")->add(prefab, true);
    // The door goes in before the prefab is closed, and the flag is cleared after that, so that a
    // change made by the dialog would show at the end.
    prefab->createPrefabContent()->add(door, true);
    prefab->setEditable(false);
    document()->SetModifiedFlag(FALSE);
    document()->notifyDocObservers(nullptr);
    pointAt(door);
    const LevelState before = level();
    inKeyframes([&] {
        // Goto, 1092, is missing here because it stays enabled.
        for (const int id : {1090, 1091, 1094, 1095, 2037})
            EXPECT_FALSE(dialog().GetDlgItem(id)->IsWindowEnabled()) << id;
        selectRow(keyframes, 1);
        gui::press(dialog(), 1092);
        EXPECT_NE(differences(level(), before), "");
    });
    // Going to a keyframe moved the door, but that doesn't count as work: closing the dialog puts
    // the door back and leaves neither a step nor a modified level.
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(steps(), 0);
    EXPECT_FALSE(document()->IsModified());
}

TEST_F(EntityCommandsTest, AnimationsTakeTheirMessagesAlong) {
    const LevelState before = level();
    // Tells whether any message in the trigger's FSM contains the text, which is how it names the
    // animation to play.
    const auto mentions = [&](const char* text) {
        return trigger->getFSM()->anyMessage(
            [&](const E_FSM::Message& message) { return message.m_text.find(text) != E_FSM::Name::npos; });
    };
    // The answers are used in order: three for the lengths that are refused, then one for the
    // equal keyframes and two for the deletion.
    const testkit::Messages messages{platform::Answer::Ok,  platform::Answer::Ok,  platform::Answer::Ok,
                                     platform::Answer::Yes, platform::Answer::Yes, platform::Answer::Yes};
    inAnimations([&] {
        EXPECT_THAT(column(animations, 0), ElementsAre("close", "open"));
        selectRow(animations, 1);
        answer("swing");
        gui::press(dialog(), 2010);
        EXPECT_THAT(column(animations, 0), ElementsAre("close", "swing"));
        EXPECT_TRUE(mentions("( swing )"));
        whenNested([] {
            // The first three are refused: 0, a length so small that it counts as 0, and one too
            // large to end. The last shows that a comma is read as the decimal point, giving
            // 2.500.
            for (const char* length : {"0", "1e-60", "1e60", "2,5"}) {
                gui::enter(dialog(), 1001, length);
                gui::press(dialog(), IDOK);
            }
        });
        gui::press(dialog(), 2004);
        EXPECT_THAT(column(animations, 1), ElementsAre("1.500", "2.500"));
        whenNested([] { // from the first keyframe to the first one, which needs a word
            gui::picture(dialog(), "keyframe selection");
            gui::press(dialog(), IDOK);
        });
        gui::press(dialog(), 2002);
        EXPECT_THAT(column(animations, 0), ElementsAre("Animation_0", "close", "swing"));
        EXPECT_THAT(column(animations, 2), ElementsAre("Keyframe_0", "Keyframe_Open", "Keyframe_0"));
        gui::picture(dialog(), "animations");
        selectRow(animations, 2);
        gui::press(dialog(), 2008);
        EXPECT_THAT(column(animations, 0), ElementsAre("Animation_0", "close"));
        // Deleting an animation must remove the trigger's messages that play it as well.
        EXPECT_FALSE(mentions("( swing )"));
    });
    EXPECT_THAT(messages.texts,
                ElementsAre("AnimationLength cannot be <= 0!", "AnimationLength cannot be <= 0!",
                            "An animation must end!", "Same keyframes selected; are you sure?",
                            "Delete animation: Are you sure?",
                            "This animation is being referenced by other objects: Are you absolutely sure?"));
    // The door's own handler for the deleted animation goes too, while that of the other one
    // stays.
    EXPECT_NE(door->getFSM()->getMessageHandler("Animation(close)"), nullptr);
    EXPECT_EQ(door->getFSM()->getMessageHandler("Animation(swing)"), nullptr);
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_NE(door->getFSM()->getMessageHandler("Animation(close)"), nullptr);
}

TEST_F(EntityCommandsTest, APlaybackEndsAtItsKeyframeOrWithItsStep) {
    MFC_KavroApp& app = *MFC_KavroApp::getInstance();
    KV_MeshAnimation& animation = *door->accessAnimations()->find("open");
    // So long that the playback can't end before the test has looked at it.
    animation.setLength(100);
    const LevelState before = level();
    // Plays the animation in row 1 by a double click. It counts as played if it is still running
    // or has already arrived.
    const auto play = [&] {
        inAnimations([] {
            CListCtrl& rows = list(animations);
            CRect row;
            rows.GetItemRect(1, &row);
            const CPoint middle(20, (row.top + row.bottom) / 2);
            gui::click(rows, middle);
            gui::doubleClick(rows, middle);
        });
        return door->getCurrentKeyframe() == "Keyframe_Open" || app.getPlayingAnimation() == &animation;
    };
    ASSERT_TRUE(play());
    const QImage onItsWay = picture("door on its way");
    // What is saved or moved meanwhile stands where it arrives.
    EXPECT_EQ(door->getRotation(), door->getKeyframes()->find("Keyframe_Open")->getMatrix().rotation);
    ASSERT_TRUE(play()); // which one step takes back, too
    // Undo has to stop the running playback as well as put the door back.
    undo();
    EXPECT_EQ(app.getPlayingAnimation(), nullptr);
    EXPECT_EQ(differences(level(), before), "");

    animation.setLength(0.05);
    ASSERT_TRUE(play());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !app.getPlayingAnimation(); }, 10000));
    EXPECT_EQ(door->getCurrentKeyframe(), "Keyframe_Open");
    EXPECT_NE(picture("open door"), onItsWay);
    EXPECT_TRUE(modes().executeCommand("KV_GotoDefaultKeyframesCommand"));
    EXPECT_EQ(door->getCurrentKeyframe(), "Keyframe_0");
    // Going to the default keyframes is a step of its own, so the first undo opens the door again
    // and the second takes back the playback.
    undo();
    EXPECT_EQ(door->getCurrentKeyframe(), "Keyframe_Open");
    undo();
    // The state to compare with was taken at a length of 100, and setLength() here makes no step
    // that undo could take back.
    animation.setLength(100);
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(EntityCommandsTest, WhoLooksAtThingsKeepsTheWorkFromBefore) {
    const LevelState before = level();
    document()->accessSelection()->add(entity("::Hall::Lamp"));
    gui::key(view(), Qt::Key_Delete);
    ASSERT_EQ(entity("::Hall::Lamp"), nullptr);
    // Twelve rounds of playing, going to a keyframe and pressing H and Ctrl+A, none of which is
    // work on the level. However many steps they make, the deletion from before must still be on
    // the stack, or the lamp would be missing at the end.
    for (int i = 0; i < 12; ++i) {
        const char* const animation = i % 2 ? "close" : "open";
        KV_CommandParams params;
        params.parent = door;
        params.animation = door->accessAnimations()->find(animation);
        EXPECT_TRUE(modes().executeCommand("KV_PlayAnimationCommand", &params));
        pointAt(door);
        inKeyframes([] {
            selectRow(keyframes, 1);
            gui::press(dialog(), 1092);
        });
        for (const Qt::KeyboardModifier held : {Qt::NoModifier, Qt::ShiftModifier})
            gui::key(view(), Qt::Key_H, held);
        gui::key(view(), Qt::Key_A, Qt::ControlModifier);
    }
    while (steps()) undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(EntityCommandsTest, APastedCurveGoesAsFarAsItsAnimation) {
    KV_MeshAnimation& animation = *door->accessAnimations()->find("open");
    // Sets the end `metres` above the start, not above the present end, so that a second call
    // doesn't add up.
    const auto move = [&](float metres) {
        M_Matrix4x3 end = animation.getStartMatrix();
        end.translation.y += metres;
        animation.setEndMatrix(end);
        animation.updateAllGraphs();
    };
    move(2);
    KV_GraphEditView::open(door, &animation, false);
    gui::key(*graph(), Qt::Key_C, Qt::ControlModifier);
    move(4);
    // Copied with the end at 2 m and pasted where the end is at 4 m: half of the way must be 2 m.
    // A curve that kept its old height would give 1 m.
    gui::key(*graph(), Qt::Key_V, Qt::ControlModifier);
    const M_Matrix4x3 halfway = animation.getMatrixAt(float(animation.getLength()) / 2);
    EXPECT_NEAR(halfway.translation.y - animation.getStartMatrix().translation.y, 2, 0.01);
}

TEST_F(EntityCommandsTest, UndoLeavesThePointOfACurveChosen) {
    KV_MeshAnimation& animation = *door->accessAnimations()->find("open");
    KV_GraphEditView::open(door, &animation, false);
    gui::settle();
    CRect area;
    graph()->GetClientRect(area);
    // A third and two thirds along the curve, so the two points can be told apart by x afterwards.
    const CPoint first(area.Width() / 3, area.Height() / 3), second(area.Width() * 2 / 3, area.Height() / 2);
    for (const CPoint place : {first, second}) {
        gui::doubleClick(*graph(), place);
        gui::release(*graph(), place);
    }
    // Dragging chooses the first point, although the second was made last. Undoing the drag must
    // keep that choice, as Delete acts on it.
    gui::drag(*graph(), first, first + CSize(20, 40));
    gui::key(*graph(), Qt::Key_Z, Qt::ControlModifier);
    gui::key(*graph(), Qt::Key_Delete);
    const auto& nodes = animation.getPositionGraph()->nodes;
    // Two ends and two new points make four, and one is deleted. With the first gone, nodes[1] is
    // the point right of the middle.
    ASSERT_EQ(nodes.count(), 3);
    EXPECT_GT(nodes[1].x, 0.5f) << "the first one is gone, not the one that was made last";
}

TEST_F(EntityCommandsTest, ACurveLeavesTheEditsOfAnotherAlone) {
    KV_MeshAnimation& animation = *door->accessAnimations()->find("open");
    KV_GraphEditView::open(door, &animation, false);
    // Kept as a reference, since graph() means the newest window and the next open() makes
    // another.
    KV_GraphEditView& position = *graph();
    KV_GraphEditView::open(door, &animation, true);
    gui::settle();
    CRect area;
    graph()->GetClientRect(area);
    gui::doubleClick(*graph(), area.CenterPoint());
    gui::release(*graph(), area.CenterPoint());
    ASSERT_EQ(animation.getRotationGraph()->nodes.count(), 3);
    position.GetParentFrame()->ActivateFrame();
    gui::key(position, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(animation.getRotationGraph()->nodes.count(), 3);
}

TEST_F(EntityCommandsTest, ACurveIsEditedInAWindowOfItsOwn) {
    const LevelState before = level();
    // A step from before the window opens; the undo of this window must stop in front of it.
    KV_UndoOperation* const earlier = createChangeAnimationsUndo(door);
    document()->getUndoStack()->push(earlier);
    const auto open = [&] {
        inAnimations([] {
            selectRow(animations, 1);
            gui::press(dialog(), 2005);
        });
        return graph() != nullptr;
    };
    ASSERT_TRUE(open());
    const KV_MeshAnimation& animation = *door->getAnimations()->find("open");
    EXPECT_EQ(graph()->getGraph(), animation.getPositionGraph());
    document()->SetModifiedFlag(FALSE);
    CRect area;
    graph()->GetClientRect(area);
    EXPECT_NE(statusText().find("A double click makes a point"), std::string::npos) << statusText();
    gui::doubleClick(*graph(), {area.Width() / 2, area.Height() / 3});
    gui::release(*graph(), {area.Width() / 2, area.Height() / 3});
    EXPECT_EQ(animation.getPositionGraph()->nodes.count(), 3);
    EXPECT_TRUE(document()->IsModified());
    gui::picture(frame(), "curve");
    const std::function<void()> deletions[] = {[] { gui::key(*graph(), Qt::Key_Delete); },
                                               [] {
                                                   gui::choose(frame(), {"&Edit", "&Delete Point"});
                                               }};
    // Once by key and once by menu. The undo at the end brings the third point back for the next
    // way.
    for (const auto& deletePoint : deletions) {
        deletePoint();
        EXPECT_EQ(animation.getPositionGraph()->nodes.count(), 2);
        gui::show(frame());
        gui::key(*graph(), Qt::Key_Z, Qt::ControlModifier);
    }
    EXPECT_TRUE(gui::choose(frame(), {"&Graph", "&More Samples"}));
    gui::show(frame());
    EXPECT_EQ(animation.getPositionGraph()->sampleRate, 32);
    gui::key(*graph(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_FALSE(document()->IsModified()) << "the level is saved from here, too";
    // Back to a plain curve with just its two ends; the length isn't touched.
    gui::key(*graph(), Qt::Key_R, Qt::ControlModifier);
    EXPECT_EQ(animation.getPositionGraph()->nodes.count(), 2);
    EXPECT_EQ(animation.getLength(), 1.5);
    gui::key(*graph(), Qt::Key_G, Qt::ControlModifier); // of the lines behind it
    // Held down, the key undoes once: just the reset of the curve, so three points are back.
    QTest::keyPress(graph()->widget(), Qt::Key_Z, Qt::ControlModifier);
    gui::key(*graph(), Qt::Key_Z, Qt::ControlModifier); // still the same press
    EXPECT_EQ(animation.getPositionGraph()->nodes.count(), 3) << "each edit is a step";
    // This takes back the sample rate and the next key the point. After that the menu has nothing
    // for this window, although `earlier` is still on the stack.
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "&Undo"}));
    gui::key(*graph(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_FALSE(gui::choose(frame(), {"&Edit", "&Undo"}));
    gui::show(frame()); // without a display nobody else gives the focus back
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(document()->getUndoStack()->getLast(), earlier) << "of which this window shows nothing";
    EXPECT_NE(graph(), nullptr); // the animation is still there

    const testkit::Messages yes{platform::Answer::Yes};
    document()->accessSelection()->add(door);
    frame().MDIActivate(frame().children().front());
    // A static door has no animation to show, so its curve window must close and leave the level
    // as the one child.
    gui::key(view(), Qt::Key_D, Qt::ShiftModifier);
    gui::settle();
    EXPECT_FALSE(door->isDynamic());
    ASSERT_EQ(frame().children().size(), 1u);
    EXPECT_TRUE(frame().children().front()->IsZoomed());
    undo();
    EXPECT_EQ(differences(level(), before), "");

    ASSERT_TRUE(open());
    close();
    EXPECT_TRUE(frame().children().empty());
    EditorTest::open(file);
    EXPECT_TRUE(frame().children().front()->IsZoomed()) << "as the level was before the curve came";
}

} // namespace
