/*
 * Tests the editor from end to end: effects are made, edited, saved, opened, undone and exported
 * through its windows, and then checked in the model, on the screen or in the file. Most tests
 * start from one particle and one emitter joined by an emission. Two threads run through them:
 * what is typed but not yet applied must be neither lost nor kept against the user's will, and
 * pages must keep up with objects that undo takes away or brings back. The message boxes are
 * collected, so that an unexpected one can be noticed.
 */
#include "particles/sparkedit/pages/BaseFormView.h"
#include "particles/sparkedit/pages/GraphView.h"
#include "particles/sparkedit/tests/Editor.h"
#include "particles/sparklib/ParticleSystem.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <fstream>

using platform::Answer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class EffectTest : public SparkEditTest {
protected:
    static std::string read(const std::string& path) {
        // Opened as binary, so that two files are compared byte by byte, without any change to
        // line ends.
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    template <class View> static std::vector<View*> views() {
        std::vector<View*> found;
        // Looks at the active view of each child window and keeps those of the wanted class,
        // derived ones included. The main page is not among the CBaseFormView results.
        for (CMDIChildWnd* window : frame().children())
            if (auto* view = dynamic_cast<View*>(window->GetActiveView())) found.push_back(view);
        return found;
    }
    static bool undo() { return gui::choose(frame(), {"&Edit", "&Undo"}); }
    static bool redo() { return gui::choose(frame(), {"&Edit", "&Redo"}); }
};

TEST_F(EffectTest, MadeFromNothingItIsSavedAndOpenedAgain) {
    makeObject(false);
    name("Flame");
    gui::enter(activeView(), 1001, "-0.5");
    gui::key(*activeView().GetDlgItem(1028), Qt::Key_End); // its animation ends with it
    accept();
    makeObject(true);
    name("Torch");
    // Home picks the first shape, which the opened file must give back as a box.
    gui::key(*activeView().GetDlgItem(1041), Qt::Key_Home);
    gui::enter(activeView(), 1075, "2.5");
    gui::press(activeView(), 1085);
    accept();
    makeEmission();
    gui::enter(mainPage(), 1002, "250");
    const std::string first = folder / "first.pse", second = folder / "second.pse";
    saveAs(first);

    ASSERT_EQ(effect().system.emissions.size(), 1u);
    EXPECT_FALSE(document()->IsModified());
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&Close"}));
    EXPECT_EQ(document(), nullptr);
    // The file dialog comes up inside the menu command, so its answer is arranged first.
    chooseFile(first);
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&Open..."}));
    ASSERT_NE(document(), nullptr);
    EXPECT_EQ(effect().runtime.maximumParticles, 250u);
    const PSE_Emission& emission = *effect().system.emissions.at(0);
    EXPECT_EQ(emission.particle->name, "Flame");
    EXPECT_EQ(emission.particle->gravityMultiplier, -0.5f);
    EXPECT_EQ(emission.particle->animation, PS_Animation::OverLifetime);
    EXPECT_EQ(emission.emitter->values.shape, PS_EmitterShape::Box);
    EXPECT_EQ(emission.emitter->values.squareMaximum.x, 2.5f);
    EXPECT_TRUE(emission.emitter->useLight);
    auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
    // The text names particle and emitter, and the mark at its end stands for the light that was
    // switched on above.
    EXPECT_EQ(tree.GetItemText(tree.GetChildItem(tree.GetRootItem())), "Flame/Torch (L)");
    gui::picture(frame(), "fire");
    saveAs(second);
    // Saving what was just opened gives the same bytes, so nothing is lost or changed on the way
    // through the file.
    EXPECT_EQ(read(first), read(second));
    EXPECT_THAT(messages.texts, IsEmpty());
}

TEST_F(EffectTest, WhatIsTypedIsPartOfTheEffectWhenItIsSavedOrClosed) {
    makeFire();
    saveAs(folder / "fire.pse");
    openObject(0); // the emitter
    // Typed and not accepted: the save has to fetch the 7 from the field by itself.
    gui::enter(activeView(), 1039, "7");
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&Save"}));
    EXPECT_EQ(effect().emitters[0]->values.cycleLength, 7);
    gui::enter(activeView(), 1039, "8");
    messages.texts.clear();
    {
        // These answers count within the block. They say yes to saving, so the 8 that was merely
        // typed has to be in the file when it is opened again.
        const testkit::Messages answers{Answer::Yes};
        mainPage().GetParentFrame()->SendMessage(WM_CLOSE);
        gui::settle();
        EXPECT_THAT(answers.texts, ElementsAre(HasSubstr("Save changes")));
    }
    ASSERT_EQ(document(), nullptr);
    CEditorApp::getInstance().OpenDocumentFile((folder / "fire.pse").c_str());
    EXPECT_EQ(effect().emitters[0]->values.cycleLength, 8);
    // A field that refuses keeps everything open.
    chooseKind(1);
    openObject(0);
    // 0.01 lies below the allowed 0.05, so the window must refuse to close and the effect keeps
    // its 0.1.
    gui::enter(activeView(), 1079, "0.01");
    frame().SendMessage(WM_CLOSE);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("between 0.05 and 1000")));
    ASSERT_NE(document(), nullptr);
    EXPECT_EQ(effect().emitters[0]->values.falloff, 0.1f);
    // But another page can still be cancelled.
    chooseKind(0);
    openObject(0);
    // Kept just to be asked about with IsWindow(), which may be done after the window is gone.
    const HWND other = &activeView();
    gui::press(activeView(), IDCANCEL);
    EXPECT_FALSE(IsWindow(other));
}

TEST_F(EffectTest, AnotherOneAsksOnlyForChanges) {
    const std::string path = folder / "fire.pse";
    makeFire();
    saveAs(path);
    CEditorApp::getInstance().OpenDocumentFile(path.c_str());
    CEditorApp::getInstance().OpenDocumentFile(path.c_str());
    // Neither opening the same file twice nor the save before it may bring up a question, as
    // nothing has changed.
    EXPECT_THAT(messages.texts, IsEmpty());
    gui::enter(mainPage(), 1002, "250"); // and not applied
    const testkit::Messages answers{Answer::Yes};
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&New"}));
    // A value that stands in a field counts as a change already. The answer is yes, so the file
    // holds the 250 when it is opened below.
    EXPECT_THAT(answers.texts, ElementsAre(HasSubstr("Save changes")));
    CEditorApp::getInstance().OpenDocumentFile(path.c_str());
    EXPECT_EQ(effect().runtime.maximumParticles, 250u);
}

TEST_F(EffectTest, WindowsFollowTheirObjectsThroughUndoAndRedo) {
    makeFire();
    chooseKind(0);
    openObject(0);
    gui::enter(activeView(), 1001, "-0.5"); // and not applied
    gui::press(activeView(), 1062);
    gui::settle();
    CGraphView& graph = dynamic_cast<CGraphView&>(activeView());
    CRect place;
    graph.GetClientRect(place);
    // A double click on the curve adds a node, which makes three of the two.
    gui::doubleClick(graph, place.CenterPoint());
    gui::settle();
    ASSERT_EQ(effect().particles[0]->size.nodes.count(), 3);
    const CEditorDocumentBackup edited = bytes();

    ASSERT_TRUE(undo());
    EXPECT_EQ(effect().particles[0]->size.nodes.count(), 2);
    // The undo takes back the node alone. The -0.5 typed before it stays, so it must have reached
    // the effect before the node did.
    EXPECT_EQ(effect().particles[0]->gravityMultiplier, -0.5f);
    // Undo may put other objects in the place of the old ones, so the open windows have to point
    // at those that the effect holds now.
    EXPECT_EQ(graph.getGraph(), &effect().particles[0]->size);
    EXPECT_EQ(views<CBaseFormView>().at(0)->getObject(), effect().particles[0].get());
    ASSERT_TRUE(redo());
    EXPECT_EQ(bytes(), edited);
    EXPECT_EQ(graph.getGraph(), &effect().particles[0]->size);

    // Goes on until the menu refuses, back to the empty effect. The pages of the objects that
    // vanish have to close, which leaves the window of the main page.
    while (undo()) {
    }
    EXPECT_TRUE(effect().particles.empty());
    EXPECT_EQ(frame().children().size(), 1u);
    while (redo()) {
    }
    EXPECT_EQ(bytes(), edited);
    EXPECT_TRUE(document()->IsModified());
}

TEST_F(EffectTest, ModelsOfThePreviewAreNoEditAndGoWithTheirFolder) {
    openSample("smoke.pse");
    const unsigned before = effect().runtime.maximumParticles;
    gui::enter(mainPage(), 1002, "400");
    gui::press(mainPage(), 1036); // "Apply All"
    chooseFile(folder.write("torch.qm", ""));
    gui::press(mainPage(), 1016);
    // Takes back the 400 that was applied, although the model was chosen after it: the choice is
    // no step of the history and stays.
    ASSERT_TRUE(undo());
    EXPECT_EQ(effect().runtime.maximumParticles, before);
    EXPECT_TRUE(platform::fileInfo(effect().preview.objectScript));
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&Save"}));

    close();
    const std::filesystem::path moved = folder / "moved";
    std::filesystem::create_directory(moved);
    // The new folder lies in the one that is walked through, so it is passed over and not moved
    // into itself.
    for (const auto& file : std::filesystem::directory_iterator(folder.path()))
        if (file.is_regular_file()) std::filesystem::rename(file, moved / file.path().filename());
    CEditorApp::getInstance().OpenDocumentFile((moved / "smoke.pse").c_str());
    // The file was saved with the model beside it, so the model is looked for beside the file
    // again and found in the new folder. No box may complain about the old path.
    EXPECT_EQ(platform::diskPath(effect().preview.objectScript), moved / "torch.qm");
    EXPECT_THAT(messages.texts, IsEmpty());
}

TEST_F(EffectTest, CancelTakesBackWhatWasNotApplied) {
    makeObject(false);
    gui::type(*CWnd::GetFocus(), "Mistake");
    EXPECT_EQ(effect().particles.at(0)->name, "Mistake");
    // The object was new and never accepted, so Cancel removes it from the effect and the list,
    // although its name was already in both.
    gui::press(activeView(), IDCANCEL);
    gui::settle();
    EXPECT_TRUE(effect().particles.empty());
    EXPECT_EQ(dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList)).GetItemCount(), 0);
    makeObject(true);
    // Undoes the new emitter. The history must not hold the cancelled particle either, or it would
    // turn up again here.
    ASSERT_TRUE(undo());
    EXPECT_TRUE(effect().emitters.empty());
    EXPECT_TRUE(effect().particles.empty()); // does not come back with another edit

    makeFire();
    chooseKind(0);
    openObject(0);
    name("Ember");
    auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
    // The tree follows the name while it is typed, before anything is accepted, and has to follow
    // it back when the page is cancelled.
    EXPECT_EQ(tree.GetItemText(tree.GetChildItem(tree.GetRootItem())), "Ember/Torch");
    gui::press(activeView(), IDCANCEL);
    gui::settle();
    EXPECT_EQ(effect().particles.at(0)->name, "Flame");
    EXPECT_EQ(tree.GetItemText(tree.GetChildItem(tree.GetRootItem())), "Flame/Torch");
    EXPECT_EQ(views<CBaseFormView>().size(), 0u);
}

TEST_F(EffectTest, CancelTakesBackWhatWasUndoneAndMadeAgain) {
    // Opens the curve from the page, adds a node, undoes and redoes it, and closes the curve. The
    // page is then in front again, and its object has been through the history once.
    const auto editSizes = [] {
        gui::press(activeView(), 1062);
        gui::settle();
        CRect place;
        activeView().GetClientRect(place);
        gui::doubleClick(activeView(), place.CenterPoint());
        gui::settle();
        EXPECT_TRUE(undo() && redo());
        activeView().GetParentFrame()->SendMessage(WM_CLOSE);
        gui::settle();
    };
    makeFire();
    chooseKind(0);
    openObject(0);
    editSizes();
    EXPECT_EQ(effect().particles.at(0)->size.nodes.count(), 3);
    gui::press(activeView(), IDCANCEL);
    gui::settle();
    // Cancel goes back to the state in which the page was opened, with 2 nodes, even though the
    // redo brought the third one back after that.
    EXPECT_EQ(effect().particles.at(0)->size.nodes.count(), 2);

    makeObject(false);
    editSizes();
    gui::press(activeView(), IDCANCEL);
    gui::settle();
    // The page still has to know after undo and redo that its object is new, and take it away.
    // Flame alone is left.
    EXPECT_EQ(effect().particles.size(), 1u);
}

// Two new ones are alike.
TEST_F(EffectTest, UndoClosesThePageOfWhatItTakesAway) {
    makeObject(false);
    makeObject(false);
    ASSERT_EQ(views<CBaseFormView>().size(), 2u);
    ASSERT_TRUE(undo());
    EXPECT_EQ(effect().particles.size(), 1u);
    // As the two objects have the same contents, the page to close cannot be found by comparing
    // them.
    EXPECT_EQ(views<CBaseFormView>().size(), 1u);
}

TEST_F(EffectTest, CopiesArePartsOfTheListWithNamesOfTheirOwn) {
    makeFire();
    chooseKind(0);
    const auto click = [](CWnd& list, CRect place) {
        gui::click(list, {place.left + 5, place.CenterPoint().y});
    };
    auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
    auto& list = dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList));
    CRect emission, particle;
    // Both places are measured before the clicks, while the items are known to be where they are
    // shown.
    tree.GetItemRect(tree.GetChildItem(tree.GetRootItem()), emission, TRUE);
    list.GetItemRect(0, particle);
    click(list, particle);
    click(tree, emission);
    // The particle in the list was clicked first, but the tree was clicked last, and the commands
    // go by that. An emission can't be copied, so the menu must not fall back on the list.
    EXPECT_FALSE(gui::choose(frame(), {"&Edit", "&Copy"}));
    EXPECT_FALSE(gui::choose(frame(), {"&Edit", "Propert&ies"}));
    gui::show(frame()); // the menu had the focus
    click(list, particle);
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "&Copy"}));
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
    EXPECT_EQ(effect().particles.at(1)->name, "(Clone 1) Flame");
}

// Its name is in the effect while it is typed.
TEST_F(EffectTest, WhatAPageAppliesIsOneStep) {
    makeObject(false);
    // Counted after the object was made, so that just the edits below are measured. A name and a
    // number changed on one page must add a single step.
    const std::size_t steps = document()->getHistory().getUndoCount();
    name("Ember");
    gui::enter(activeView(), 1001, "-0.5");
    accept();
    EXPECT_EQ(document()->getHistory().getUndoCount(), steps + 1);
}

TEST_F(EffectTest, ACurveIsNamedAfterItsParticle) {
    makeFire();
    chooseKind(0);
    openObject(0);
    CView& page = activeView();
    gui::press(page, 1062);
    gui::settle();
    CString title;
    const auto titleOf = [&](const CView& view) {
        // The comma fills the string first and then returns it.
        return view.GetParentFrame()->GetWindowText(title), title;
    };
    CView& graph = activeView();
    EXPECT_EQ(titleOf(graph), "Flame: Size m");
    gui::enter(page, 1026, "Ember");
    EXPECT_EQ(titleOf(graph), "Ember: Size m");
    // The title has to follow the name in both directions: while it is typed and when it is
    // undone.
    ASSERT_TRUE(undo());
    EXPECT_EQ(titleOf(graph), "Flame: Size m");
}

TEST_F(EffectTest, OnlyWhatNobodyUsesIsDeleted) {
    makeFire();
    chooseKind(0);
    auto& list = dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList));
    openObject(0);
    accept();
    activateMainPage();
    gui::press(mainPage(), cloneObjects);
    gui::press(mainPage(), cloneObjects);
    ASSERT_EQ(effect().particles.size(), 3u);
    EXPECT_EQ(effect().particles[2]->name, "(Clone 2) Flame");
    list.SetFocus();
    gui::key(list, Qt::Key_End);
    // From the last of three up to the one in the middle, the first clone.
    gui::key(list, Qt::Key_Up);
    // The second press must delete nothing: one of three goes, and the selection must not slip on
    // to its neighbour.
    for (int click = 0; click != 2; ++click) gui::press(mainPage(), deleteObjects);
    ASSERT_EQ(effect().particles.size(), 2u);
    EXPECT_EQ(effect().particles[1]->name, "(Clone 2) Flame");
    list.SetFocus();
    gui::key(list, Qt::Key_A, Qt::ControlModifier);
    gui::press(mainPage(), deleteObjects);
    // With everything selected, the remaining clone goes. Flame is used by the emission, so it
    // stays and is named in the message.
    EXPECT_EQ(effect().particles.size(), 1u);
    EXPECT_THAT(
        messages.texts,
        ElementsAre("\"Flame\" can't be\ndeleted as long as it is used\nin the Emission Control Tree."));

    // Not even a page that thinks its object is new takes it away from an emission.
    makeObject(true);
    // Points the emission at the new emitter behind the page's back. Cancel would normally remove
    // an object that was never accepted, but here it has to refuse with a second message.
    effect().system.emissions[0]->emitter = effect().emitters[1].get();
    gui::press(activeView(), IDCANCEL);
    gui::settle();
    EXPECT_EQ(effect().emitters.size(), 2u);
    EXPECT_EQ(messages.texts.size(), 2u);
}

TEST_F(EffectTest, EmissionsAreMadeDisabledAndDeleted) {
    gui::press(mainPage(), newEmission);
    selectRoot();
    gui::press(mainPage(), newEmission);
    // The first press finds nothing selected in the tree. The second has the root but neither a
    // particle nor an emitter to join, which is another message.
    EXPECT_THAT(messages.texts,
                ElementsAre("Select insertion point first.", HasSubstr("There must be at least")));
    makeFire();
    auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
    const auto text = [&] { return tree.GetItemText(tree.GetSelectedItem()); };
    CString button;
    EXPECT_EQ(text(), "Flame/Torch");
    gui::press(mainPage(), toggleEmission);
    EXPECT_EQ(text(), "(X) Flame/Torch");
    mainPage().GetDlgItemText(toggleEmission, button);
    EXPECT_EQ(button, "Enable");
    // The pair leaves the emission disabled as it was, so the next press enables it again.
    for (const char* step : {"&Undo", "&Redo"}) ASSERT_TRUE(gui::choose(frame(), {"&Edit", step}));
    gui::show(frame());
    gui::press(mainPage(), toggleEmission);
    EXPECT_EQ(text(), "Flame/Torch");
    gui::press(mainPage(), deleteEmission);
    EXPECT_TRUE(effect().system.emissions.empty());
    // The selection falls back to the root, which can't be deleted, so the button goes grey.
    EXPECT_EQ(text(), "Particle System Root");
    EXPECT_FALSE(mainPage().GetDlgItem(deleteEmission)->IsWindowEnabled());
}

TEST_F(EffectTest, AnErrorIsShownAndTheEffectStays) {
    makeFire();
    const CEditorDocumentBackup before = bytes();
    chooseKind(0);
    openObject(0);
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // before the dialog picks it.
    std::ofstream(folder / "broken.pml")
        << "[settings]\n    extension = \".tga\";\n[container]\n    missing;\n";
    chooseFile(folder / "broken.pml");
    gui::press(activeView(), 1052);
    gui::settle();
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("missing")));
    EXPECT_EQ(bytes(), before);

    // One page that refuses keeps its old values, all of them.
    gui::enter(activeView(), 1001, "3");
    // The 3 alone would be accepted, but the 20 beside it is refused, so neither may reach the
    // effect. With 5 in its place both go through.
    gui::enter(activeView(), 1105, "20");
    accept();
    EXPECT_EQ(messages.texts.back(), "Invalid looping FPS value");
    EXPECT_EQ(bytes(), before);
    gui::enter(activeView(), 1105, "5");
    accept();

    // A field that refuses is shown, also when another page asks.
    gui::show(frame()); // the dialog had the focus
    // Not a number, and left in the field of the main page. A button on the page of the particle
    // makes it come to light, and the focus has to go to the faulty field and not stay where the
    // button is.
    gui::enter(mainPage(), 1002, "x");
    openObject(0);
    gui::press(activeView(), 0x3021);
    gui::settle();
    EXPECT_EQ(CWnd::GetFocus(), mainPage().GetDlgItem(1002));
}

TEST_F(EffectTest, OneEffectIsOpenAtATime) {
    makeFire();
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&New"})); // the default answer keeps it
    EXPECT_NE(document(), nullptr);
    const testkit::Messages answers{Answer::No};
    // On an open effect this command just closes it, here without saving. The same command has to
    // be given once more to make a new one.
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&New"}));
    EXPECT_EQ(document(), nullptr);
    EXPECT_EQ(CWnd::GetFocus(), &frame()); // which knows the keys of the menus
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&New"}));
    EXPECT_TRUE(effect().particles.empty());
}

TEST_F(EffectTest, WhatIsExportedIsPlayedByTheLibraryAlone) {
    makeObject(false);
    chooseFile(testkit::source("samples/effects/fire.pml"));
    gui::press(activeView(), 1052);
    gui::settle();
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("16 * 1 * 1 = 16 bitmaps")));
    CString button;
    activeView().GetDlgItemText(1052, button);
    EXPECT_EQ(button, "fire.pml");
    accept();
    makeObject(true, "Torch");
    makeEmission();

    const std::string target = folder / "torch.rps";
    chooseFile(target);
    ASSERT_TRUE(gui::choose(frame(), {"&File", "&Export..."}));
    // Reads the exported file with the particle library and no part of the editor. 30 steps of 0.1
    // play 3 seconds, time enough for more than 10 particles.
    PS_ParticleSystem particles(target.c_str(), 9.81f);
    particles.setManualUpdate(true);
    for (int i = 0; i != 30; ++i) particles.update(0.1f, {});
    EXPECT_GT(particles.getAliveParticles(), 10u);

    // A file that is there is replaced only when the user says so.
    const std::string before = read(target);
    // Changes the effect, so that a file written in spite of the answer would differ from the one
    // read before.
    gui::enter(mainPage(), 1002, "50");
    {
        const testkit::Messages answers{Answer::No};
        // After the no, the file dialog stays for another name, and Escape ends it. This has to be
        // arranged once the name is entered, as it is meant for the dialog after that.
        chooseFile(target, [] { // it asks again, after the box
            gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
        });
        ASSERT_TRUE(gui::choose(frame(), {"&File", "&Export..."}));
        EXPECT_THAT(answers.texts,
                    ElementsAre(HasSubstr("already exists. Do you want to replace the file?")));
    }
    EXPECT_EQ(read(target), before);
}

TEST_F(EffectTest, ADamagedFileOpensNothing) {
    const std::string whole = read(testkit::source("samples/effects/smoke.pse")),
                      path = folder / "damaged.pse";
    // The effect made for each test has to go first, so that a window or document found below
    // could come from nothing but the damaged file.
    close();
    // Nothing at all, three bytes, half of the file, and all but its last byte, so that even the
    // smallest loss has to be noticed.
    for (const std::size_t length : {std::size_t(0), std::size_t(3), whole.size() / 2, whole.size() - 1}) {
        std::ofstream(path, std::ios::binary) << whole.substr(0, length);
        messages.texts.clear();
        EXPECT_EQ(CEditorApp::getInstance().OpenDocumentFile(path.c_str()), nullptr) << length;
        EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("Failed to open document")));
        EXPECT_EQ(document(), nullptr);
        EXPECT_TRUE(frame().children().empty());
    }
}
