/*
 * Runs a small note editor, built on window classes in the manner of MFC over Qt, and drives it
 * with menus, keys, clicks and messages. addResources stores the texts, menus, keys and tool bar
 * under the numbers that the frame and the document template load, so it runs before
 * NoteApp::InitInstance. The fixture starts the program for a test and stops it afterwards; some
 * tests do so again themselves to see what the next run restores. Many commands end in
 * Note::OnAddStar, so the length of the active note tells how many got through.
 */
#include "platform/mfc/Archive.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Settings.h"
#include "platform/windows/Button.h"
#include "platform/windows/DC.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/SizingControlBar.h"
#include "platform/windows/StatusBar.h"
#include "platform/windows/ToolBar.h"
#include "platform/windows/ToolBarTemplate.h"
#include "platform/windows/tests/Gui.h"

#include <gmock/gmock.h>

#include <QDockWidget>
#include <QMainWindow>
#include <QMessageBox>
#include <QTimer>
#include <functional>
#include <stdexcept>

using platform::Answer;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

enum {
    mainFrame = 128,
    noteKind = 129,
    graphKind = 130,
    addStar = 1000,
    forbidden = 1001,
    unhandled = 1002,
    noteList = 101,
    logPane = 102
};

// A little editor: each document is a text that commands make longer.
class Note : public CDocument {
    DECLARE_DYNCREATE(Note)
    DECLARE_MESSAGE_MAP()

public:
    CString text;

    void Serialize(CArchive& archive) override {
        archive.IsStoring() ? archive << text : archive >> text;
        // A file that holds just "!" can be written but not read back; DocumentsKeepWhatTheyHold
        // uses this to see that OpenDocumentFile lets such an exception through.
        if (archive.IsLoading() && text == "!") throw std::length_error("too long"); // no error of ours
    }
    void DeleteContents() override { text.Empty(); }
    // Sets the modified flag, without which closing would ask nothing, and passes null so that no
    // view is left out of the update.
    void OnAddStar() {
        text += "*";
        SetModifiedFlag();
        UpdateAllViews(nullptr);
    }
};
IMPLEMENT_DYNCREATE(Note, CDocument)
BEGIN_MESSAGE_MAP(Note, CDocument)
ON_COMMAND(addStar, &Note::OnAddStar)
END_MESSAGE_MAP()

class NoteView : public CView {
    DECLARE_DYNCREATE(NoteView)

    int updates = 0;

    void OnDraw(CDC*) override {}
    // The first update comes when the view is set up, so two added stars make three.
    void OnUpdate(CView*, LPARAM, CObject*) override { ++updates; }
};
IMPLEMENT_DYNCREATE(NoteView, CView)

class NoteFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(NoteFrame)
    DECLARE_MESSAGE_MAP()

public:
    const CWnd* focusBeforeClick = nullptr;
    std::string moves;
    std::vector<UINT> sizes;

    void OnSize(UINT type, int width, int height) {
        CMDIChildWnd::OnSize(type, width, height);
        sizes.push_back(type);
    }
    void OnEnterSizeMove() { moves += "begins "; }
    void OnExitSizeMove() { moves += "ends "; }

    int OnMouseActivate(CWnd* topLevel, UINT hit, UINT message) {
        focusBeforeClick = GetFocus();
        return CMDIChildWnd::OnMouseActivate(topLevel, hit, message);
    }
};
IMPLEMENT_DYNCREATE(NoteFrame, CMDIChildWnd)
BEGIN_MESSAGE_MAP(NoteFrame, CMDIChildWnd)
ON_WM_ENTERSIZEMOVE()
ON_WM_EXITSIZEMOVE()
ON_WM_SIZE()
ON_WM_MOUSEACTIVATE()
END_MESSAGE_MAP()

// As small tool windows are.
class FixedFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(FixedFrame)

    BOOL PreCreateWindow(CREATESTRUCT& create) override {
        // The bits have to be gone before the window is made. Without them the frame can neither
        // be maximized nor dragged to another size.
        create.style &= ~(WS_MAXIMIZEBOX | WS_THICKFRAME);
        return CMDIChildWnd::PreCreateWindow(create);
    }
};
IMPLEMENT_DYNCREATE(FixedFrame, CMDIChildWnd)

// Around a view of a certain size.
class FittingFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(FittingFrame)

    BOOL Create(const char* name, const char* text, DWORD style, const RECT& rect, CMDIFrameWnd* parent,
                CCreateContext* context) override {
        if (!CMDIChildWnd::Create(name, text, style, rect, parent, context)) return FALSE;
        RecalcLayout();
        CRect window, client;
        GetWindowRect(&window);
        GetClientRect(&client);
        // What the window has beyond its client area is border and caption, and is added to the
        // wanted size: a window of 208 x 130 around a client area of 200 x 100 would become 328 x
        // 270, which leaves 320 x 240 inside.
        MoveWindow(0, 0, 320 + window.Width() - client.Width(), 240 + window.Height() - client.Height());
        return TRUE;
    }
};
IMPLEMENT_DYNCREATE(FittingFrame, CMDIChildWnd)

// In the state in which it was left.
class MaximizedFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(MaximizedFrame)

    BOOL Create(const char* name, const char* text, DWORD style, const RECT& rect, CMDIFrameWnd* parent,
                CCreateContext* context) override {
        const BOOL created = CMDIChildWnd::Create(name, text, style, rect, parent, context);
        if (created) MDIMaximize();
        return created;
    }
};
IMPLEMENT_DYNCREATE(MaximizedFrame, CMDIChildWnd)

class MainFrame : public CMDIFrameWnd {
    DECLARE_MESSAGE_MAP()

public:
    AcceleratorTable ownKeys; // which change while the program runs

    BOOL PreTranslateMessage(MSG* message) override {
        // The base class has the first say. ownKeys is looked up only for a message that it left,
        // and is read anew each time, so a test may replace the table while the frame runs.
        return CMDIFrameWnd::PreTranslateMessage(message) || TranslateAccelerator(this, &ownKeys, message);
    }

    CStatusBar status;
    CToolBar tools;
    CSizingControlBar list, log;

    // Builds the bars, docks the panes at their usual places and then lays the saved state over
    // that. The bars have to exist before LoadBarState can place them, and without a usable state
    // the usual places remain. Returning -1 gives up the creation of the window.
    int OnCreate(CREATESTRUCT* create) {
        if (CMDIFrameWnd::OnCreate(create) == -1) return -1;
        const UINT indicators[] = {ID_SEPARATOR, ID_INDICATOR_CAPS};
        if (!tools.Create(this) || !tools.LoadToolBar(mainFrame) || !status.Create(this) ||
            !status.SetIndicators(indicators, 2) || !list.Create("Notes", this, {200, 200}, TRUE, noteList) ||
            !log.Create("Log", this, {400, 80}, TRUE, logPane))
            return -1;
        EnableDocking(CBRS_ALIGN_ANY);
        list.EnableDocking(CBRS_ALIGN_ANY);
        log.EnableDocking(CBRS_ALIGN_ANY);
        DockControlBar(&list, AFX_IDW_DOCKBAR_LEFT);
        DockControlBar(&log, AFX_IDW_DOCKBAR_RIGHT);
        list.LoadState("Bars\\List");
        log.LoadState("Bars\\Log");
        LoadBarState("Bars\\Frame");
        return 0;
    }
    // The state has to be saved before the base class destroys the bars along with the frame. The
    // names match those that OnCreate loads.
    BOOL DestroyWindow() override {
        list.SaveState("Bars\\List");
        log.SaveState("Bars\\Log");
        SaveBarState("Bars\\Frame");
        return CMDIFrameWnd::DestroyWindow();
    }
    // The handler exists so that the update handler below is the one thing that holds the command
    // back; the test fails if the menu or F9 gets here.
    void OnForbidden() { FAIL() << "the command is disabled"; }
    void OnUpdateForbidden(CCmdUI* ui) { ui->Enable(FALSE); }
};
BEGIN_MESSAGE_MAP(MainFrame, CMDIFrameWnd)
ON_WM_CREATE()
ON_COMMAND(forbidden, &MainFrame::OnForbidden)
ON_UPDATE_COMMAND_UI(forbidden, &MainFrame::OnUpdateForbidden)
END_MESSAGE_MAP()

class NoteApp : public CWinApp {
    DECLARE_MESSAGE_MAP()

public:
    NoteApp() : CWinApp("Notes") { m_pszProfileName = "notes"; }

    bool isPlaying = false; // like an editor that shows an animation
    int frames = 0;

    BOOL OnIdle(LONG count) override {
        ++frames;
        // The base class does its work first, whatever isPlaying says. A nonzero result asks for
        // another call, so isPlaying keeps the idle calls coming, and frames counts them.
        return CWinApp::OnIdle(count) || isPlaying;
    }
    BOOL InitInstance() override {
        LoadStdProfileSettings(4);
        AddDocTemplate(new CMultiDocTemplate(noteKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(NoteFrame),
                                             RUNTIME_CLASS(NoteView)));
        auto* const frame = new MainFrame;
        m_pMainWnd = frame;
        if (!frame->LoadFrame(mainFrame)) return FALSE;
        gui::show(*frame);
        return TRUE;
    }
};
BEGIN_MESSAGE_MAP(NoteApp, CWinApp)
ON_COMMAND(ID_FILE_NEW, &NoteApp::OnFileNew)
END_MESSAGE_MAP()

void addResources() {
    resources<CString>().add(mainFrame, "Notes");
    resources<CString>().add(AFX_IDS_IDLEMESSAGE, "Ready");
    // The parts are separated by line breaks. The first, the title of the window, is empty; the
    // second gives new documents their names, Note1 and Note2; the fourth and fifth are the file
    // filter and its extension.
    resources<CString>().add(noteKind, "\nNote\nNote\nNotes (*.note)\n.note\nNote.Document\nNote");
    resources<CString>().add(addStar, "Makes the text longer\nAdd star (Ctrl+T)");
    // Empty braces make a separator. The entry for ID_FILE_MRU_FILE1 holds the place where the
    // recent files are put.
    const MenuTemplate::Line file("&File", {{"&New\tCtrl+N", ID_FILE_NEW},
                                            {"&Close", ID_FILE_CLOSE},
                                            {"&Save\tCtrl+S", ID_FILE_SAVE},
                                            {},
                                            {"Recent File", ID_FILE_MRU_FILE1},
                                            {"E&xit", ID_APP_EXIT}});
    resources<MenuTemplate>().add(mainFrame, {file, {"&Help", {{"&Nothing", unhandled}}}});
    resources<MenuTemplate>().add(noteKind,
                                  {file,
                                   {"&Edit", {{"Add &Star\tCtrl+T", addStar}, {"&Forbidden", forbidden}}},
                                   {"&Window", {{"&Cascade", ID_WINDOW_CASCADE}}}});
    resources<AcceleratorTable>().add(mainFrame, {{FVIRTKEY | FCONTROL, 'T', addStar},
                                                  {FVIRTKEY | FCONTROL, 'N', ID_FILE_NEW},
                                                  {FVIRTKEY, VK_F9, forbidden}});
    // The separator counts as an entry, so the button for addStar has the index 2, which
    // BarsFollowTheCommands relies on.
    resources<ToolBarTemplate>().add(mainFrame, {{{ID_FILE_NEW}, {}, {addStar}}});
}

// Holds one running program. The pointer frame is valid between start and stop, and a test that
// calls both has to fetch again what it took from the earlier run.
struct FrameTest : testing::Test {
    FrameTest() {
        addResources();
        start();
    }
    ~FrameTest() override { stop(); }

    void start() {
        app = std::make_unique<NoteApp>();
        ASSERT_TRUE(app->InitInstance());
        frame = static_cast<MainFrame*>(app->m_pMainWnd);
    }
    // The main window may have gone already, in which case there is nothing to destroy.
    // DestroyWindow, unlike WM_CLOSE, asks nothing about changed documents, and it saves the bars.
    // Pending events are let through while the program still exists.
    void stop() {
        if (app->m_pMainWnd) app->m_pMainWnd->DestroyWindow();
        gui::settle();
        app->ExitInstance();
        app.reset();
    }
    Note* note() { return dynamic_cast<Note*>(frame->GetActiveDocument()); }
    CString caption() {
        CString text;
        frame->GetWindowText(text);
        return text;
    }

    testkit::TemporaryFolder folder;
    std::unique_ptr<NoteApp> app;
    MainFrame* frame = nullptr;
};

TEST_F(FrameTest, CommandsFindTheirHandlers) {
    EXPECT_EQ(caption(), "Notes");
    EXPECT_FALSE(gui::choose(*frame, {"&Help", "&Nothing"})); // nobody handles it
    ASSERT_TRUE(gui::choose(*frame, {"&File", "&New"}));
    ASSERT_TRUE(note());
    EXPECT_EQ(caption(), "Note1 - Notes");

    EXPECT_TRUE(gui::choose(*frame, {"&Edit", "Add &Star"}));
    EXPECT_FALSE(gui::choose(*frame, {"&Edit", "&Forbidden"}));
    CView* const view = frame->GetActiveFrame()->GetActiveView();
    gui::key(*view, Qt::Key_T, Qt::ControlModifier);
    gui::key(*view, Qt::Key_F9);
    EXPECT_EQ(note()->text, "**");
    EXPECT_EQ(static_cast<NoteView*>(view)->updates, 3);
    gui::picture(*frame, "frame");

    // What is open over the frame has the keys: a message box, a menu.
    QMessageBox box(frame->widget());
    box.show();
    QTest::keyClick(&box, Qt::Key_T, Qt::ControlModifier);
    box.hide();
    auto& bar = *frame->widget()->findChild<QMenuBar*>();
    // Opens the Edit menu, the second of the bar. Like the message box before it, the popup must
    // keep Ctrl+T from the frame's key table, so the text stays at two stars.
    QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.actionGeometry(bar.actions()[1]).center());
    ASSERT_TRUE(QApplication::activePopupWidget());
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_T, Qt::ControlModifier);
    QApplication::activePopupWidget()->close();
    EXPECT_EQ(note()->text, "**");
}

// Qt leaves the focus with the menu bar after a look into its menus when no window had it before.
TEST_F(FrameTest, KeysWorkAfterALookIntoTheMenu) {
    auto& bar = *frame->widget()->findChild<QMenuBar*>();
    bar.setFocus();
    ASSERT_EQ(QApplication::focusWidget(), &bar);
    // The key goes to the native window, so Qt sends it on to the menu bar, which has the focus,
    // as it would with a real one.
    QTest::keyClick(frame->widget()->windowHandle(), Qt::Key_N, Qt::ControlModifier);
    gui::settle();
    EXPECT_TRUE(note());
}

// A document can have windows of other kinds, which bring their own menu and keys.
TEST_F(FrameTest, AWindowBringsTheMenuOfItsKind) {
    resources<MenuTemplate>().add(graphKind, {{"&Graph", {{"Add &Star", addStar}}}});
    resources<AcceleratorTable>().add(graphKind, {{FVIRTKEY, 'G', addStar}});
    CMultiDocTemplate graphs(graphKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(CMDIChildWnd),
                             RUNTIME_CLASS(NoteView));
    app->OnFileNew();
    // The existing note gets a second window, so both stars below go into the same text, one
    // through the graph's menu and one through its key.
    CFrameWnd* const graph = graphs.CreateNewFrame(note(), nullptr);
    graphs.InitialUpdateFrame(graph, note());
    EXPECT_TRUE(gui::choose(*frame, {"&Graph", "Add &Star"}));
    gui::key(*graph->GetActiveView(), Qt::Key_G);
    EXPECT_EQ(note()->text, "**");

    // Its place counts from the corner of the room for documents.
    CRect before, after;
    graph->GetWindowRect(before);
    CRect place = before;
    graph->GetParent()->ScreenToClient(place);
    graph->MoveWindow(place);
    graph->GetWindowRect(after);
    EXPECT_EQ(before, after);

    graph->SendMessage(WM_CLOSE); // asks nothing, since the other window stays
    gui::settle();
    EXPECT_TRUE(gui::choose(*frame, {"&Edit", "Add &Star"}));
}

TEST_F(FrameTest, MenusDoNotGrow) {
    const auto countEntries = [&] { return frame->widget()->findChildren<QAction*>().size(); };
    gui::choose(*frame, {"&File", "&New"});
    qsizetype first = 0;
    for (int i = 0; i != 10; ++i) {
        EXPECT_TRUE(gui::choose(*frame, {"&Edit", "Add &Star"}));
        // The count is taken after the second star, when what is made once is there; eight more
        // stars must not add an entry.
        if (i == 1) first = countEntries();
    }
    EXPECT_EQ(countEntries(), first);
    EXPECT_EQ(note()->text, "**********");
}

TEST_F(FrameTest, IdleWorkGoesOnAfterADialog) {
    app->isPlaying = true;
    QMessageBox box;
    QTimer::singleShot(5, &box, &QDialog::accept);
    box.exec();
    // Idle calls from before or during the dialog do not count. More than one is needed, since a
    // single one could come without isPlaying.
    app->frames = 0;
    EXPECT_TRUE(QTest::qWaitFor([&] { return app->frames > 1; }));
}

TEST_F(FrameTest, TheProgramEndsWithItsMainWindow) {
    // A visible window that ignores WM_CLOSE. It stays open, so Run must end because the main
    // window is gone and not because no window is left.
    struct Stubborn : CWnd {
        LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
            return message == WM_CLOSE ? 0 : CWnd::WindowProc(message, wParam, lParam);
        }
    } other;
    other.Create(nullptr, nullptr, WS_VISIBLE, {0, 0, 50, 50}, nullptr, 0);
    QTimer::singleShot(0, qApp, [&] { frame->SendMessage(WM_CLOSE); });
    app->Run();
    EXPECT_FALSE(app->m_pMainWnd);
}

// Closing the document takes the window along, in the middle of the window's own handler.
TEST_F(FrameTest, TheMainWindowMayBeADocumentsOwn) {
    app->AddDocTemplate(new CMultiDocTemplate(graphKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(CFrameWnd),
                                              RUNTIME_CLASS(NoteView)));
    POSITION position = app->GetFirstDocTemplatePosition();
    // The first call steps over the note template from InitInstance, the second returns the one
    // just added.
    app->GetNextDocTemplate(position);
    const CDocument* const document = app->GetNextDocTemplate(position)->OpenDocumentFile(nullptr);
    ASSERT_TRUE(document);
    app->m_pMainWnd = document->frames().front();
    app->m_pMainWnd->SendMessage(WM_CLOSE);
    EXPECT_FALSE(app->m_pMainWnd);
    app->m_pMainWnd = frame;
}

TEST_F(FrameTest, DocumentsKeepWhatTheyHold) {
    const CString path = platform::storedName(folder / "a.note");
    app->OnFileNew();
    frame->SendMessage(WM_COMMAND, addStar);
    {
        // Cancel has to keep both the document and the main window, so the note is still there to
        // be saved.
        testkit::Messages cancel{Answer::Cancel};
        frame->SendMessage(WM_CLOSE);
        gui::settle();
        ASSERT_THAT(cancel.texts, ElementsAre("Save changes to Note1?"));
        ASSERT_TRUE(note());
    }
    ASSERT_TRUE(note()->DoSave(path));
    EXPECT_FALSE(note()->IsModified());
    EXPECT_EQ(caption(), "a.note - Notes");
    frame->SendMessage(WM_COMMAND, ID_FILE_CLOSE);
    EXPECT_FALSE(note());

    // What cannot be saved stays open.
    app->OnFileNew();
    frame->SendMessage(WM_COMMAND, addStar);
    {
        testkit::Messages boxes;
        EXPECT_FALSE(note()->DoSave("missing folder/a.note"));
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("missing folder")));
        // The path leads to a folder that does not exist, so answering Yes fails. The two messages
        // are the question and the error, after which the close is given up and the note is still
        // modified. FALSE keeps the path out of the recent files.
        note()->SetPathName("missing folder/a.note", FALSE);
        testkit::Messages save{Answer::Yes};
        frame->SendMessage(WM_CLOSE);
        gui::settle();
        ASSERT_EQ(save.texts.size(), 2u);
        EXPECT_THAT(save.texts[0], HasSubstr("missing folder/a.note?"));
        ASSERT_TRUE(app->m_pMainWnd && note());
        EXPECT_TRUE(note()->IsModified());
        note()->OnCloseDocument();
    }

    // The recent files take the place of their entry, and go when they are gone.
    gui::settle();
    ASSERT_TRUE(gui::choose(*frame, {"&File", ("&1 " + (folder / "a.note")).c_str()}));
    ASSERT_TRUE(note());
    EXPECT_EQ(note()->text, "*");
    EXPECT_EQ(app->OpenDocumentFile(path), note());
    // Writes to the same settings as the program, as a second instance would. The program must
    // take in what it finds there: its own entry becomes File1 and the other run's moves to File2.
    platform::Settings otherRun(std::string_view(app->m_pszProfileName));
    otherRun.setString("Recent File List", "File1", "opened in another run");
    app->AddToRecentFileList("opened in this one");
    EXPECT_EQ(app->GetProfileString("Recent File List", "File2"), "opened in another run");
    otherRun.setString("Recent File List", "File1", "opened there later");
    {
        const testkit::Messages missing;
        // The menu still offers the entry of this run, though File1 has been overwritten since.
        // The file cannot be opened, and dropping its entry must leave the other run's newer one
        // alone.
        ASSERT_TRUE(gui::choose(*frame, {"&File", "&1 opened in this one"}));
    }
    EXPECT_EQ(app->GetProfileString("Recent File List", "File1"), "opened there later");

    folder.write("broken.note", "\x7f");
    testkit::Messages boxes;
    // A failed opening returns null and shows one message, whether the content is incomplete or
    // the file is missing.
    EXPECT_FALSE(app->OpenDocumentFile(CString(platform::storedName(folder / "broken.note"))));
    EXPECT_FALSE(app->OpenDocumentFile("missing.note"));
    ASSERT_EQ(boxes.texts.size(), 2u);
    EXPECT_THAT(boxes.texts[0], HasSubstr("broken.note"));
    CFile strange(CString(platform::storedName(folder / "strange.note")),
                  CFile::modeCreate | CFile::modeWrite);
    CArchive archive(&strange, CArchive::store);
    archive << CString("!");
    // The archive is closed before the file, since closing writes out what it still buffers.
    archive.Close();
    strange.Close();
    EXPECT_THROW(app->OpenDocumentFile(strange.GetFilePath()), std::length_error);
    EXPECT_EQ(frame->children().size(), 1u);
}

// As when somebody clicks the close box once more while a slow program still shows the question.
TEST_F(FrameTest, ADocumentIsClosedOnce) {
    app->OnFileNew();
    frame->SendMessage(WM_COMMAND, addStar);
    int questions = 0;
    // The hook runs in place of the message box. During the first question it sends two more
    // requests to close, which have to return without asking again and without closing the main
    // window. The earlier hook is kept in outer and put back afterwards.
    const auto outer = platform::setMessageBoxHook([&](const platform::Message&) {
        if (++questions == 1) {
            frame->SendMessage(WM_COMMAND, ID_FILE_CLOSE);
            frame->SendMessage(WM_CLOSE);
        }
        return Answer::No;
    });
    frame->SendMessage(WM_COMMAND, ID_FILE_CLOSE);
    platform::setMessageBoxHook(outer);
    EXPECT_EQ(questions, 1);
    EXPECT_FALSE(note());
    EXPECT_TRUE(app->m_pMainWnd);
}

// As when somebody logs out.
TEST_F(FrameTest, TheEndOfTheSessionLeavesACommandItsWindows) {
    const std::function<void()> commands[] = {
        [&] { QMessageBox({}, "", "Go on?", QMessageBox::Cancel, frame->widget()).exec(); },
        [] { wasPressedMeanwhile(VK_ESCAPE); }, // as long work asks
    };
    for (const auto& command : commands) {
        bool isThere = false;
        QTimer::singleShot(0, qApp, [&] {
            // The quit is queued, so it arrives while the command itself lets events through. The
            // window and the note have to last until the command has returned, and the question
            // about the changes may come only once.
            QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
            command();
            isThere = app->m_pMainWnd && note();
        });
        app->OnFileNew();
        frame->SendMessage(WM_COMMAND, addStar);
        const testkit::Messages save{Answer::No};
        app->Run();
        ASSERT_TRUE(isThere);
        EXPECT_EQ(save.texts.size(), 1u);
        stop();
        start();
    }
}

// What is typed then may wait in a field, of which the document does not know yet.
TEST_F(FrameTest, TheEndOfTheSessionAsksAgainWhereWorkWentOn) {
    for (const bool goesOn : {false, true}) {
        app->OnFileNew();
        frame->SendMessage(WM_COMMAND, addStar);
        const testkit::Messages save{Answer::No, Answer::No};
        QTimer::singleShot(0, qApp, [&] {
            // Asks about the changed note for the first time and gets No. If nothing happens after
            // that, the end of the session must not ask again; a key pressed in between makes it
            // ask a second time.
            app->SaveAllModified();
            if (goesOn) gui::key(*frame, Qt::Key_A);
            QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
        });
        app->Run();
        EXPECT_EQ(save.texts.size(), goesOn ? 2u : 1u);
        stop();
        start();
    }
}

TEST_F(FrameTest, AClickBringsADocumentToTheFront) {
    app->OnFileNew();
    app->OnFileNew();
    ASSERT_EQ(frame->children().size(), 2u);
    CMDIChildWnd& first = *frame->children()[0];
    CMDIChildWnd& second = *frame->children()[1];
    frame->MDITile();
    gui::settle();
    EXPECT_EQ(frame->MDIGetActive(), &second);
    EXPECT_EQ(CWnd::GetFocus(), second.GetActiveView());

    gui::click(*first.GetActiveView(), {5, 5});
    EXPECT_EQ(static_cast<NoteFrame&>(first).focusBeforeClick, second.GetActiveView());
    EXPECT_EQ(frame->MDIGetActive(), &first);
    EXPECT_EQ(CWnd::GetFocus(), first.GetActiveView());
    EXPECT_EQ(caption(), "Note1 - Notes");
    ASSERT_TRUE(gui::choose(*frame, {"&Window", "&2 Note2"}));
    EXPECT_EQ(note(), second.GetActiveDocument());
    gui::click(first, {60, -10}); // its caption
    EXPECT_EQ(note(), first.GetActiveDocument());
    gui::picture(*frame, "documents");
}

TEST_F(FrameTest, DocumentsHaveWindowsOfFixedSizeToo) {
    frame->ShowControlBar(&frame->log, FALSE, FALSE);
    app->OnFileNew();
    CMDIChildWnd& ordinary = *frame->children()[0];
    ordinary.MDIMaximize();
    CMultiDocTemplate(noteKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(FixedFrame), RUNTIME_CLASS(NoteView))
        .OpenDocumentFile(nullptr);
    CMDIChildWnd& fixed = *frame->children()[1];
    // A maximized window normally passes its state on to the next one that becomes active. A frame
    // without a maximize box must not take it over.
    EXPECT_FALSE(fixed.IsZoomed()); // with no way back
    fixed.MoveWindow(10, 10, 200, 150);
    ordinary.MoveWindow(50, 180, 200, 150);
    gui::settle();
    gui::picture(*frame, "fixed");
    for (CMDIChildWnd* window : {&fixed, &ordinary}) {
        CRect client, view, place;
        window->GetClientRect(client);
        window->GetActiveView()->GetClientRect(view);
        window->GetWindowRect(place);
        EXPECT_EQ(client, view);
        EXPECT_GT(place.Height(), view.Height() + 10);

        // One pixel beyond the client area's lower right corner lies on the border. Dragging it by
        // 30 and 20 must enlarge the ordinary window by just that and leave the fixed one as it
        // is.
        const CPoint corner(client.right + 1, client.bottom + 1);
        gui::move(*window, corner);
        gui::drag(*window, corner, corner + CSize(30, 20));
        const CSize before = place.Size();
        window->GetWindowRect(place);
        EXPECT_EQ(place.Size(), window == &fixed ? before : before + CSize(30, 20));
    }
    EXPECT_EQ(static_cast<NoteFrame&>(ordinary).moves, "begins ends ");
}

// Its program remembers the sizes of windows that are not.
TEST_F(FrameTest, AMaximizedDocumentHearsThatItIsWheneverItIsSized) {
    app->OnFileNew();
    auto& window = static_cast<NoteFrame&>(*frame->children()[0]);
    window.MDIMaximize();
    gui::settle();
    // Drops the sizes from creation and maximizing, so that what remains comes from the two
    // changes of the main frame.
    window.sizes.clear();
    frame->MoveWindow(10, 10, 700, 500);
    gui::settle();
    frame->MoveWindow(10, 10, 640, 480);
    gui::settle();
    EXPECT_GT(window.sizes.size(), 1u);
    EXPECT_THAT(window.sizes, testing::Each(SIZE_MAXIMIZED));
    window.MDIRestore();
    gui::settle();
    EXPECT_EQ(window.sizes.back(), SIZE_RESTORED);
}

TEST_F(FrameTest, AWindowFitsAroundItsViewBeforeItIsSeen) {
    CMultiDocTemplate(noteKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(FittingFrame), RUNTIME_CLASS(NoteView))
        .OpenDocumentFile(nullptr);
    gui::settle();
    CRect view;
    frame->children().front()->GetActiveView()->GetClientRect(view);
    EXPECT_EQ(view.Size(), CSize(320, 240));
}

// As when the program starts with a file.
TEST_F(FrameTest, TheCaptionNamesADocumentThatWasMaximizedBefore) {
    stop();
    app = std::make_unique<NoteApp>();
    // Done by hand instead of with start, because InitInstance shows the main frame, and here the
    // document has to be open and maximized before that. A maximized document goes in brackets
    // behind the program's name.
    app->m_pMainWnd = frame = new MainFrame;
    ASSERT_TRUE(frame->LoadFrame(mainFrame));
    CMultiDocTemplate(noteKind, RUNTIME_CLASS(Note), RUNTIME_CLASS(MaximizedFrame), RUNTIME_CLASS(NoteView))
        .OpenDocumentFile(nullptr);
    gui::show(*frame);
    EXPECT_EQ(caption(), "Notes - [Note1]");
}

TEST_F(FrameTest, KeysGoThroughTheDocuments) {
    for (int i = 0; i != 3; ++i) app->OnFileNew();
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers more = {}) {
        gui::key(*frame->MDIGetActive()->GetActiveView(), key, Qt::ControlModifier | more);
        gui::settle();
        return note()->GetTitle();
    };
    // Note3 was opened last and is active, so Ctrl+F6 goes round to Note1 and on to Note2; Shift
    // turns back to Note1.
    EXPECT_EQ(press(Qt::Key_F6), "Note1");
    EXPECT_EQ(press(Qt::Key_F6), "Note2");
    EXPECT_EQ(press(Qt::Key_F6, Qt::ShiftModifier), "Note1");
    // Pressed but not released: Note1 closes, and the next F4 counts as a repeat that must not
    // close another window, so two of three remain.
    QTest::keyPress(frame->MDIGetActive()->GetActiveView()->widget(), Qt::Key_F4, Qt::ControlModifier);
    gui::settle();
    press(Qt::Key_F4); // still the same press
    EXPECT_EQ(frame->children().size(), 2u);
    press(Qt::Key_W); // Qt's own, of which no program knows
    EXPECT_EQ(frame->children().size(), 2u);
}

TEST_F(FrameTest, ATextKeepsTheKeysThatItIsEditedWith) {
    struct Labels : CListCtrl {
        // Receives the new text, or nothing when the edit was given up, as after Escape.
        void labelEditEnds(const std::optional<CString>& text) override { edited = text; }
        std::optional<CString> edited;
    } list;
    app->OnFileNew();
    list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT, {0, 0, 100, 100}, &frame->list, 1);
    list.InsertColumn(0, "Name");
    list.InsertItem(0, "Door");
    // Plain keys without Ctrl, which a label editor needs itself. A key that slips through to this
    // table adds a star, so the note's text shows it at once.
    frame->ownKeys = {
        {FVIRTKEY, 'H', addStar}, {FVIRTKEY, VK_RETURN, addStar}, {FVIRTKEY, VK_ESCAPE, addStar}};
    CEdit* field = list.EditLabel(0);
    ASSERT_TRUE(field);
    field->SetWindowText("");
    gui::type(*field, "hch");
    gui::key(*field, Qt::Key_Return);
    gui::settle();
    EXPECT_EQ(list.edited, "hch");
    field = list.EditLabel(0);
    ASSERT_TRUE(field);
    gui::key(*field, Qt::Key_Escape);
    gui::settle();
    EXPECT_FALSE(list.edited);
    EXPECT_EQ(note()->text, "");
    // The same three keys, sent to the list when no label is being edited, are commands again and
    // add a star each.
    for (const Qt::Key key : {Qt::Key_H, Qt::Key_Return, Qt::Key_Escape}) gui::key(list, key);
    EXPECT_EQ(note()->text, "***");
}

TEST_F(FrameTest, PanesComeBackWhereTheyWere) {
    const auto area = [&](CControlBar& bar) {
        return static_cast<QMainWindow*>(frame->widget())
            ->dockWidgetArea(static_cast<QDockWidget*>(bar.widget()));
    };
    EXPECT_EQ(area(frame->list), Qt::LeftDockWidgetArea);
    gui::picture(*frame, "panes-before");

    frame->DockControlBar(&frame->list, AFX_IDW_DOCKBAR_BOTTOM);
    frame->log.widget()->close(); // its button
    frame->ShowControlBar(&frame->status, FALSE, FALSE);
    gui::settle();
    EXPECT_FALSE(frame->log.IsVisible());
    gui::picture(*frame, "panes-moved");
    // Stopping saves the places and starting loads them into new bars, so from here on frame is
    // another window.
    stop();
    start();
    EXPECT_EQ(area(frame->list), Qt::BottomDockWidgetArea);
    EXPECT_FALSE(frame->log.IsVisible());
    EXPECT_FALSE(frame->status.IsVisible());
    gui::picture(*frame, "panes-restored");

    frame->ShowControlBar(&frame->log, TRUE, FALSE);
    EXPECT_EQ(area(frame->log), Qt::RightDockWidgetArea);
    frame->FloatControlBar(&frame->log, {10, 20});
    stop();
    start();
    EXPECT_TRUE(frame->log.IsFloating());
    EXPECT_TRUE(frame->log.IsVisible());

    // A damaged state, on which Qt would crash, leaves them where the program puts them.
    CString state = app->GetProfileString("Bars\\Frame", "Bars");
    // The program has to end before the state is damaged, since stopping saves a good one over it.
    stop();
    // Every seventh character from 60 on is overwritten. The intact state had the log floating, so
    // a docked log below shows that the damaged one was refused.
    for (int i = 60; i < state.GetLength(); i += 7) state.SetAt(i, 'x');
    app = std::make_unique<NoteApp>();
    app->WriteProfileString("Bars\\Frame", "Bars", state);
    app->WriteProfileInt("Bars\\List", "Width", -7);
    start();
    EXPECT_FALSE(frame->log.IsFloating());
    EXPECT_TRUE(frame->list.IsVisible());
}

TEST_F(FrameTest, PanesGrowBackWithTheirFrame) {
    auto& window = *static_cast<QMainWindow*>(frame->widget());
    const QWidget& pane = *frame->list.clientWidget();
    const QSize size = window.size();
    // Squeezes the window to the given size and back to the first one, and returns the width that
    // the pane has then.
    const auto widthAfter = [&](QSize between) {
        window.resize(between);
        gui::settle();
        window.resize(size);
        gui::settle();
        return pane.width();
    };
    const int width = pane.width();
    window.resize(1, 1);
    gui::settle();
    EXPECT_LT(pane.width(), width);
    EXPECT_EQ(widthAfter({1, 1}), width);

    // Two pixels beyond the pane's right edge, on the line that separates it from the middle. For
    // a pane 200 wide, 99 + 102 gives column 201, and the last of its own is 199.
    const QPoint edge = pane.mapTo(&window, pane.rect().center()) + QPoint(pane.width() / 2 + 2, 0);
    QWindow* const hand = window.windowHandle();
    QTest::mousePress(hand, Qt::LeftButton, {}, edge);
    QTest::mouseMove(hand, edge - QPoint(40, 0));
    QTest::mouseRelease(hand, Qt::LeftButton, {}, edge - QPoint(40, 0));
    gui::settle();
    const int dragged = pane.width();
    EXPECT_NEAR(dragged, width - 40, 3);
    EXPECT_EQ(widthAfter({1, 1}), dragged);

    // One behind its tab does not pull at it, though it had more room where it was.
    auto* const shown = static_cast<QDockWidget*>(frame->list.widget());
    window.tabifyDockWidget(static_cast<QDockWidget*>(frame->log.widget()), shown);
    shown->raise();
    gui::settle();
    const int tabbed = pane.width();
    EXPECT_EQ(widthAfter({1, 1}), tabbed);

    // Elsewhere it does not ask for what it had before.
    for (const auto side : {Qt::BottomDockWidgetArea, Qt::LeftDockWidgetArea}) {
        window.addDockWidget(side, shown);
        gui::settle();
        const int moved = pane.width();
        EXPECT_EQ(widthAfter({1, 1}), moved);
    }
}

// A bar's controls stand for commands of the frame.
TEST_F(FrameTest, BarsPassOnWhatTheyDoNotAnswer) {
    gui::choose(*frame, {"&File", "&New"});
    CButton button;
    // The button's id is a command that the tool bar does not know; it has to travel on to the
    // frame and from there to the active note.
    button.Create("*", WS_CHILD | WS_VISIBLE, {0, 0, 20, 20}, &frame->tools, addStar);
    gui::settle();
    gui::click(button, {5, 5});
    EXPECT_EQ(note()->text, "*");
}

TEST_F(FrameTest, BarsFollowTheCommands) {
    EXPECT_EQ(frame->status.GetPaneText(0), "Ready");
    frame->updateBars();
    EXPECT_FALSE(frame->tools.widget()->actions()[2]->isEnabled()); // there is no document
    gui::choose(*frame, {"&File", "&New"});
    EXPECT_TRUE(frame->tools.widget()->actions()[2]->isEnabled());
    EXPECT_EQ(frame->tools.widget()->actions()[2]->text(), "Add star (Ctrl+T)");
    gui::settle();
    app->frames = 0;
    frame->tools.widget()->actions()[2]->trigger();
    gui::settle();
    EXPECT_GT(app->frames, 0);

    // A control takes the room of a separator, and keeps it when the bar changes.
    CWnd control;
    CRect room, place;
    // For a separator the last number is its width. The control created below has the same id, 5,
    // and so takes this place.
    frame->tools.SetButtonInfo(1, 5, TBBS_SEPARATOR, 120);
    frame->tools.GetItemRect(1, room);
    control.Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, room, &frame->tools, 5);
    gui::settle();
    // The longer text pushes the separator to the right, so its place is read again and the
    // control must have moved along.
    frame->tools.SetButtonText(0, "A long text before it");
    gui::settle();
    frame->tools.GetItemRect(1, room);
    control.GetWindowRect(place);
    frame->tools.ScreenToClient(place);
    EXPECT_EQ(place, room);
    EXPECT_EQ(room.Width(), 120);
    EXPECT_EQ(control.GetParent(), &frame->tools);

    frame->SendMessage(WM_MENUSELECT, addStar);
    EXPECT_EQ(frame->status.GetPaneText(0), "Makes the text longer");
}

} // namespace
