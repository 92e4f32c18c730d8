/*
 * Drives the display filter through keys, mouse and the dialog's controls, and checks that the
 * filter, the scene view, the status bar and the stored profile agree. One dialog instance holds
 * the filter for the whole test program, so a test notes the filter first, changes it and puts it
 * back. Input goes through the gui helpers into the windows, and results are read from the dialog,
 * the document and the status text.
 */
#include "kavro/framework/DisplayFilter.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/tests/Editor.h"
#include "scenedoc/entities/KavroLevel.h"

#include <QScreen>
#include <utility>

class DisplayFilterTest : public EditorTest {
protected:
    static MFC_DisplayFilterDlg& dialog() { return MFC_DisplayFilterDlg::instance(); }
};

TEST_F(DisplayFilterTest, KeysAndControlsDoTheSame) {
    const KV_LevelEntity* const trigger = document()->accessLevel()->mapNameToObject("::Hall::DoorTrigger");
    const KV_DisplayFilter before = dialog().getFilter();
    gui::key(view(), Qt::Key_F5);
    (void)picture();
    gui::move(view(), placeOf(trigger->getWorldPosition()));
    // The checks come before the key press, so the passes see the trigger shown, hidden and shown
    // again. The third press leaves it hidden, which the steps after the loop start from.
    for (const bool hidden : {false, true, false}) {
        EXPECT_EQ(dialog().isFilteredOut(trigger), hidden);
        // The mouse does not move inside the loop: the active entity has to follow the filter by
        // itself.
        EXPECT_EQ(document()->getActiveEntity() != trigger, hidden) << "the mouse rests on it";
        gui::key(view(), Qt::Key_6, Qt::KeypadModifier);
    }
    EXPECT_TRUE(dialog().isFilteredOut(trigger));

    // It was on a screen that is gone.
    AfxGetApp()->WriteProfileInt("Local preferences\\Display Filter", "xpos", 5000);
    dialog().readProfile();
    gui::key(view(), Qt::Key_F1);
    ASSERT_TRUE(dialog().IsWindowVisible());
    EXPECT_TRUE(dialog().widget()->screen()->geometry().contains(dialog().widget()->geometry()));
    constexpr int triggers = 1085, names = 1009;
    EXPECT_FALSE(dialog().GetDlgItem(names)->IsWindowEnabled());
    // The trigger is still hidden at this point, so the press shows it again and enables the names
    // control.
    gui::press(dialog(), triggers);
    EXPECT_FALSE(dialog().isFilteredOut(trigger));
    EXPECT_TRUE(dialog().GetDlgItem(names)->IsWindowEnabled());
    gui::key(dialog(), Qt::Key_6, Qt::KeypadModifier);
    EXPECT_TRUE(dialog().isFilteredOut(trigger));
    gui::key(dialog(), Qt::Key_6, Qt::KeypadModifier);
    EXPECT_EQ(dialog().getFilter(), before);

    constexpr int exits = 1021, roomsCount = 1006;
    const testkit::Messages messages;
    gui::enter(dialog(), roomsCount, "25");
    EXPECT_EQ(dialog().GetDlgItemInt(roomsCount), 20u) << "the most that there can be, not 2";
    EXPECT_EQ(dialog().roomsCount(), 20);
    gui::enter(dialog(), roomsCount, "x");
    gui::press(dialog(), exits);
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_EQ(dialog().getFilter().Exits, before.Exits) << "what is refused changes nothing";
    EXPECT_EQ(dialog().roomsCount(), 20);
    dialog().accessFilter() = before;
    gui::key(dialog(), Qt::Key_F1);
    EXPECT_FALSE(dialog().IsWindowVisible());
}

// From outside, the rooms that it hides look like lost ones.
TEST_F(DisplayFilterTest, TheStatusBarTellsOfHiddenRooms) {
    const KV_DisplayFilter before = dialog().getFilter();
    gui::key(view(), Qt::Key_F3);
    dialog().accessFilter().RoomsCount = 0;
    for (const bool outside : {false, true}) {
        if (outside) document()->accessCamera()->setPosition(0, 50, 0);
        document()->getRenderingContext()->accessRooms().requestTest();
        (void)picture();
        // The point differs by one pixel between the passes, so the second one is a real move,
        // too.
        gui::move(view(), {5, outside ? 5 : 6});
        EXPECT_EQ(statusText().starts_with("Rooms hidden by the display filter (F1): 1. "), outside);
    }
    double& reach = MFC_KavroApp::accessPreferences().distanceHidingOffset;
    // This preference belongs to the whole program and is put back below. The check between is an
    // EXPECT, since a failed ASSERT would return before that.
    const double usual = std::exchange(reach, 10);
    gui::move(view(), {5, 6});
    EXPECT_NE(statusText().find("Too far away to be shown"), std::string::npos) << statusText();
    reach = usual;
    dialog().accessFilter() = before;
}

TEST_F(DisplayFilterTest, OldProfilesAreUnderstood) {
    const KV_DisplayFilter before = dialog().getFilter();
    CWinApp& app = *AfxGetApp();
    constexpr char section[] = "Local preferences\\Display Filter";
    app.WriteProfileInt(section, "NonColliding", 1);
    dialog().readProfile();
    EXPECT_TRUE(dialog().getFilter().NonCollidingChar && dialog().getFilter().NonCollidingBullet);
    dialog().accessFilter() = before;
    dialog().writeProfile(); // its own values count more from now on
    dialog().readProfile();
    EXPECT_EQ(dialog().getFilter(), before);

    app.WriteProfileInt(section, "Triggers", 0); // as another editor does when it ends
    // Only Grid changes in this dialog. The zero stored for Triggers has to survive the writing,
    // so unchanged values must not be written over it.
    dialog().accessFilter().Grid = false;
    dialog().writeProfile();
    dialog().readProfile();
    EXPECT_FALSE(dialog().getFilter().Triggers || dialog().getFilter().Grid);
    dialog().accessFilter() = before;
    dialog().writeProfile();
}
