/*
 * Checks undo and redo for typed numbers, for a held key and for edits made while other typing is
 * still pending. The commands come from the menu or as shortcuts to the focused window, so where
 * the focus is decides whether a field or the document takes something back. Results are read from
 * the field, the effect or the stored bytes.
 */
#include "particles/sparkedit/tests/Editor.h"

#include <gmock/gmock.h>

#include <QColorDialog>
#include <functional>

class UndoTest : public SparkEditTest {
protected:
    static constexpr int maximum = 1002, gravity = 1001;

    static void press(Qt::Key key) { // wherever the focus is
        CWnd* const focus = CWnd::GetFocus();
        // Without a focused window the key goes to the main frame.
        gui::key(focus ? *focus : frame(), key, Qt::ControlModifier);
        gui::settle();
    }
    static CString textOf(CWnd& page, int field) {
        CString text;
        page.GetDlgItemText(field, text);
        return text;
    }
};

TEST_F(UndoTest, TakesBackTheFirstNumberThatIsTyped) {
    openSample("fire.pse");
    EXPECT_FALSE(gui::choose(frame(), {"&Edit", "&Undo"}));
    gui::show(frame()); // the menu had the focus
    gui::enter(mainPage(), maximum, "8");
    // Moves the focus out of the field, so that Ctrl+Z reaches the document's undo and not the
    // field's own.
    gui::click(*mainPage().GetDlgItem(emissionTree), {50, 50});
    press(Qt::Key_Z);
    EXPECT_EQ(textOf(mainPage(), maximum), "300");
    EXPECT_EQ(effect().runtime.maximumParticles, 300u);
    press(Qt::Key_Y);
    EXPECT_EQ(effect().runtime.maximumParticles, 8u);
}

TEST_F(UndoTest, AFieldTakesBackItsOwnTypingFirst) {
    openSample("fire.pse");
    gui::enter(mainPage(), maximum, "8");
    // Makes the 8 an edit of the document. The "8x" that follows stays typing, which the field
    // itself can take back.
    ASSERT_TRUE(document()->finishTyping());
    gui::enter(mainPage(), maximum, "8x");
    press(Qt::Key_Z);
    EXPECT_EQ(textOf(mainPage(), maximum), "8");
    press(Qt::Key_Y);
    EXPECT_EQ(textOf(mainPage(), maximum), "8x");
    // The first press takes back the typing, from "8x" to "8", the second the edit, from 8 to the
    // sample's 300.
    press(Qt::Key_Z);
    press(Qt::Key_Z);
    EXPECT_EQ(textOf(mainPage(), maximum), "300");

    gui::enter(mainPage(), maximum, "8");
    gui::press(mainPage(), 1036); // "Apply All"
    // The focus returns to the field, where Ctrl+Z would first look for typing to take back.
    mainPage().GetDlgItem(maximum)->SetFocus();
    press(Qt::Key_Z);
    press(Qt::Key_Z);
    EXPECT_EQ(textOf(mainPage(), maximum), "300") << "what was applied is an edit, and no typing any more";
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

TEST_F(UndoTest, GoesOneStepForEachPress) {
    makeFire();
    activateMainPage();
    CWnd& tree = *mainPage().GetDlgItem(emissionTree);
    tree.SetFocus();
    // QTest::keyPress() sends no release, so the key counts as held when the next Ctrl+Z arrives.
    QTest::keyPress(tree.widget(), Qt::Key_Z, Qt::ControlModifier);
    press(Qt::Key_Z); // still the same press
    EXPECT_TRUE(effect().system.emissions.empty());
    // The emitter is still there, so only the latest edit, the emission, was undone.
    EXPECT_EQ(effect().emitters.at(0)->name, "Torch");
}

// However old it is, what was typed into a page and not applied is no later than the edit after it.
TEST_F(UndoTest, LeavesWhatWasTypedBeforeTheLatestEdit) {
    openSample("fire.pse");
    const auto choose = [](std::initializer_list<const char*> path) {
        ASSERT_TRUE(gui::choose(frame(), path));
    };
    openObject(1);
    CView& changed = activeView();
    document()->openGraph(*effect().particles.at(1), 0);
    // Changes particle 1 while its page is open, so that the "cancel" edit at the end of the table
    // has something to take back.
    choose({"&Graph", "&Reset"});
    document()->openGraph(*effect().particles.at(0), 0);
    CFrameWnd& curve = *frame().MDIGetActive();
    openObject(0);
    CView& page = activeView();
    // Each of these edits changes something other than the gravity field of particle 0, in which
    // text is pending when it runs.
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"curve",
         [&] {
             curve.ActivateFrame();
             choose({"&Graph", "Node &Texts"});
         }},
        {"samples",
         [&] {
             curve.ActivateFrame();
             choose({"&Graph", "&More Samples"});
         }},
        {"color",
         [&] {
             // Has to be set up before the menu command, which does not return until the dialog is
             // closed.
             gui::whenModal([](QWidget& dialog) {
                 dynamic_cast<QColorDialog&>(dialog).setCurrentColor(Qt::red);
                 dynamic_cast<QColorDialog&>(dialog).accept();
             });
             choose({"&Preview", "&Background Color"});
         }},
        {"camera", [] { document()->toggleCameraFollows(); }},
        {"emission", makeEmission},
        {"new", [] { makeObject(false); }},
        {"clone",
         [] {
             activateMainPage();
             gui::key(*mainPage().GetDlgItem(objectList), Qt::Key_End);
             gui::press(mainPage(), cloneObjects);
         }},
        {"cancel",
         [&] {
             changed.GetParentFrame()->ActivateFrame();
             gui::press(changed, IDCANCEL);
         }},
    };
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        const CEditorDocumentBackup before = bytes();
        // The first round applies the typing alone, to learn what the bytes look like with it, and
        // undoes it again.
        gui::enter(page, gravity, "-0.5");
        ASSERT_TRUE(document()->finishTyping());
        const CEditorDocumentBackup typed = bytes();
        choose({"&Edit", "&Undo"});
        ASSERT_TRUE(bytes() == before);

        // Now the text stays pending while the edit is made. The first undo must take back only
        // the edit and the second the typing, which also restores the starting state for the next
        // entry.
        gui::enter(page, gravity, "-0.5");
        edit();
        gui::settle();
        EXPECT_FALSE(bytes() == typed);
        choose({"&Edit", "&Undo"});
        EXPECT_TRUE(bytes() == typed);
        choose({"&Edit", "&Undo"});
        EXPECT_TRUE(bytes() == before);
    }
}
