/*
 * Drives the editor as a user would, by menus, keys and clicks, and gives tests short names for
 * the usual steps. The application is started by the first suite and kept for the later ones,
 * while each test begins with a new effect and closes it at its end. Dialogs block the call that
 * opens them, so the answer to one is always arranged before the step that brings it up.
 */
#pragma once

#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/model/Records.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/tests/Modal.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <QLineEdit>
#include <filesystem>

// The whole editor for tests, with an effect made from nothing. The program is started once.
class SparkEditTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // Runs for each suite, so an application that is already there is kept.
        if (AfxGetApp()) return;
        static CEditorApp app;
        gui::whenModal([](QWidget& dialog) {
            gui::picture(*CWnd::fromWidget(&dialog), "drivers");
            gui::press(*CWnd::fromWidget(&dialog), IDOK);
        });
        ASSERT_TRUE(app.InitInstance());
        atSessionEnd([] { app.ExitInstance(); });
        app.m_pMainWnd->ShowWindow(SW_RESTORE);
        app.m_pMainWnd->MoveWindow(0, 0, 1600, 1000);
        gui::show(*app.m_pMainWnd);
    }

    SparkEditTest() {
        // EXPECT and not ASSERT, as the latter returns a value-less result that a constructor does
        // not allow.
        EXPECT_TRUE(gui::choose(frame(), {"&File", "&New"}));
        EXPECT_NE(document(), nullptr);
    }
    ~SparkEditTest() override { close(); }

    static void close() {
        if (!document()) return;
        // Without the flag, closing asks nothing and drops the changes.
        document()->SetModifiedFlag(FALSE);
        document()->OnCloseDocument();
        gui::settle();
    }

    testkit::TemporaryFolder folder;
    testkit::Messages messages; // what boxes say, with their default answers

    static CMDIFrameWnd& frame() { return dynamic_cast<CMDIFrameWnd&>(*AfxGetApp()->m_pMainWnd); }
    static CEditorDoc* document() { return CEditorDoc::getOpen(); }
    static PSE_Configuration& effect() { return document()->getEffect(); }
    static CConfigurationFormView& mainPage() { return *document()->getMainPage(); }
    static CView& activeView() { return *frame().MDIGetActive()->GetActiveView(); }
    static CEditorDocumentBackup bytes() { return PSE_store(effect()); }

    using enum CConfigurationFormView::Control;

    static void activateMainPage() {
        mainPage().GetParentFrame()->ActivateFrame();
        gui::settle();
    }
    static void chooseKind(int index) {
        auto& list = dynamic_cast<CComboBox&>(*mainPage().GetDlgItem(kind));
        list.SetFocus();
        // Picks the first or the last entry. The particles come first and the emitters last, so
        // makeObject() can pass its flag on as the index.
        gui::key(list, index ? Qt::Key_End : Qt::Key_Home);
    }
    // By the buttons of the main page; its page is in front then.
    static void makeObject(bool emitter) {
        activateMainPage();
        chooseKind(emitter);
        gui::press(mainPage(), newObject);
        gui::settle();
    }
    static void name(const char* text) { gui::enter(activeView(), 1026, text); }
    static void accept() {
        gui::press(activeView(), IDOK);
        gui::settle();
    }
    static void makeObject(bool emitter, const char* text) {
        makeObject(emitter);
        name(text);
        accept();
    }
    static void selectRoot() {
        activateMainPage();
        auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
        // Clicks where the item is drawn, so that the selection changes as it does for a user,
        // notifications included.
        CRect place;
        tree.GetItemRect(tree.GetRootItem(), place, TRUE);
        gui::click(tree, place.CenterPoint());
    }
    static void makeEmission() { // of what is first in the lists
        selectRoot();
        gui::whenModal([](QWidget& dialog) {
            gui::picture(*CWnd::fromWidget(&dialog), "emission");
            gui::press(*CWnd::fromWidget(&dialog), IDOK);
        });
        gui::press(mainPage(), newEmission);
        gui::settle();
    }
    static void makeFire() {
        // The order matters: an emission needs a particle and an emitter to join, and takes the
        // first of each list.
        makeObject(false, "Flame");
        makeObject(true, "Torch");
        makeEmission();
    }
    static void openObject(int row) { // of the list, with a double click
        activateMainPage();
        auto& list = dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList));
        CRect place;
        list.GetItemRect(row, place);
        gui::click(list, {20, place.CenterPoint().y});
        gui::doubleClick(list, {20, place.CenterPoint().y});
        gui::settle();
    }

    // A copy, with its pictures.
    void openSample(const std::string& name) {
        // The samples are copied together the first time. A later call finds the file and opens it
        // as the test has left it, with what was saved in between.
        if (!std::filesystem::exists(folder / name))
            for (const auto& file : std::filesystem::directory_iterator(testkit::source("samples/effects")))
                if (file.is_regular_file()) std::filesystem::copy(file, folder.path());
        close();
        CEditorApp::getInstance().OpenDocumentFile((folder / name).c_str());
        ASSERT_NE(document(), nullptr);
        gui::settle();
    }

    // Answers the next dialog for a file.
    static void chooseFile(
        const std::string& path, std::function<void()> then = [] {}) {
        // The path is captured by value, since the handler runs after this function has returned.
        // What the caller wants done next comes last, when the name has been entered, for example
        // to answer a dialog that follows.
        gui::whenModal([path, then = std::move(then)](QWidget& dialog) {
            auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
            ASSERT_NE(field, nullptr);
            field->setText(QString::fromStdString(path));
            QTest::keyClick(field, Qt::Key_Return);
            then();
        });
    }
    static void saveAs(const std::string& path) {
        chooseFile(path);
        EXPECT_TRUE(gui::choose(frame(), {"&File", "Save &As..."}));
    }
};
