/*
 * Drives menus, message boxes, accelerator tables, opened files and dropped files through Qt
 * events and compares the results with what Windows programs expect. TrackPopupMenu and
 * AfxMessageBox return only when the user has answered, so each answer is queued with a zero timer
 * beforehand and runs in the event loop of the waiting call. Target is the window that menus and
 * drops report to. It records what its handlers receive, and the tests read that record
 * afterwards.
 */
#include "platform/windows/Menu.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Accelerators.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/tests/Gui.h"

#include <gmock/gmock.h>

#include <QDesktopServices>
#include <QDropEvent>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QTextBrowser>
#include <QTimer>

using testing::ElementsAre;

namespace {

class Target : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    std::vector<UINT> chosen;
    DroppedFiles dropped;

    void OnChosen(UINT id) { chosen.push_back(id); }
    // Runs before the menu is shown, so command 3 is already grey when the user's click arrives.
    void OnInitMenuPopup(CMenu* popup, UINT, BOOL) { popup->EnableMenuItem(3, MF_BYCOMMAND | MF_GRAYED); }
    // Copies the list out of the handle, so the test can read it after the handler has returned.
    void OnDropFiles(HDROP files) { dropped = *files; }
};
BEGIN_MESSAGE_MAP(Target, CWnd)
ON_COMMAND_RANGE(1, 9, &Target::OnChosen)
ON_WM_INITMENUPOPUP()
ON_WM_DROPFILES()
END_MESSAGE_MAP()

CString textOf(const CMenu& menu) {
    // Calls itself for submenus and puts their entries in brackets, as in "first(four three two)".
    // The space after the last entry is trimmed at each level.
    CString all;
    for (int i = 0; i != menu.GetMenuItemCount(); ++i) {
        CString text;
        menu.GetMenuString(static_cast<UINT>(i), text, MF_BYPOSITION);
        all += text + (menu.GetSubMenu(i) ? "(" + textOf(*menu.GetSubMenu(i)) + ")" : CString()) + " ";
    }
    return all.TrimRight();
}

TEST(MenuTest, EntriesAreFoundByCommandAndByPosition) {
    CMenu bar, other;
    bar.CreateMenu();
    {
        // This object ends with the block while both menus still show its entries, so the handle
        // has to outlive the CMenu that made it.
        CMenu popup;
        popup.CreatePopupMenu();
        popup.AppendMenu(MF_STRING, 1, "one");
        popup.AppendMenu(MF_STRING, 2, "two");
        bar.AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(popup.m_hMenu), "first");
        other.CreateMenu();
        other.AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(popup.m_hMenu), "shared");
    }
    // The bar has no command 2 itself. Looking up by command goes down into submenus, so "three"
    // lands before "two" in the popup.
    EXPECT_TRUE(bar.InsertMenu(2, MF_BYCOMMAND | MF_STRING, 3, "three"));
    EXPECT_TRUE(bar.ModifyMenu(1, MF_BYCOMMAND | MF_STRING, 4, "four"));
    // The result is the state before the call, hence still enabled. An unknown command gives ~0u.
    EXPECT_EQ(bar.EnableMenuItem(2, MF_BYCOMMAND | MF_GRAYED), MF_ENABLED);
    EXPECT_EQ(bar.EnableMenuItem(9, MF_BYCOMMAND | MF_GRAYED), ~0u);
    // Looking up by position stays in the menu itself: the bar has one entry, at 0, so 1 finds
    // nothing.
    EXPECT_FALSE(bar.RemoveMenu(1, MF_BYPOSITION));
    EXPECT_EQ(textOf(bar), "first(four three two)");
    EXPECT_EQ(bar.GetMenuItemID(0), ~0u);
    EXPECT_EQ(bar.GetSubMenu(0)->GetMenuState(2, MF_BYPOSITION), MF_GRAYED);
    // The popup also hangs in the other menu and must survive the end of the bar.
    bar.DestroyMenu();
    EXPECT_EQ(textOf(other), "shared(four three two)");
}

TEST(MenuTest, PopupSendsWhatWasChosen) {
    Target target;
    target.Create(nullptr, nullptr, WS_VISIBLE, {0, 0, 100, 100}, nullptr, 0);
    CMenu menu;
    menu.CreatePopupMenu();
    for (UINT id = 1; id != 5; ++id) menu.AppendMenu(MF_STRING, id, "entry");

    const auto clickEntry = [](int index) {
        QTimer::singleShot(0, qApp, [index] {
            auto* const popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(popup);
            QTest::mouseClick(popup, Qt::LeftButton, {},
                              popup->actionGeometry(popup->actions()[index]).center());
            // A click on a grey entry chooses nothing and leaves the menu open, so without this
            // TrackPopupMenu would go on waiting.
            popup->close();
        });
    };
    // Entries count from 0 and commands from 1, so index 1 sends command 2.
    clickEntry(1);
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, 10, 10, &target);
    clickEntry(2); // greyed when the menu opened
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, 10, 10, &target);
    clickEntry(3);
    // TPM_RETURNCMD hands the choice back as the result, and Target hears nothing of it.
    EXPECT_EQ(menu.TrackPopupMenu(TPM_RETURNCMD, 10, 10, &target), 4);

    QTimer::singleShot(0, qApp, [] { // the click that has opened it, with a hand that trembles
        QWidget* const popup = QApplication::activePopupWidget();
        ASSERT_TRUE(popup);
        const auto send = [&](QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held) {
            QMouseEvent event(type, popup->rect().center(), QCursor::pos(), button, held, {});
            QApplication::sendEvent(popup, &event);
        };
        for (int i = 0; i != 10; ++i) send(QEvent::MouseMove, Qt::NoButton, Qt::MiddleButton);
        send(QEvent::MouseButtonRelease, Qt::MiddleButton, {});
        popup->close();
    });
    EXPECT_EQ(menu.TrackPopupMenu(TPM_RETURNCMD, 10, 10, &target), 0);
    gui::settle();
    // One command in all: the second menu met a grey entry, the third returned its choice and the
    // fourth had none.
    EXPECT_THAT(target.chosen, ElementsAre(2u));
}

TEST(MenuTest, AKeyStandsForOneCommand) {
    auto& tables = resources<AcceleratorTable>();
    // The same key may be listed twice for the same command, and Ctrl makes it another key. Two
    // commands for one key are refused, and then nothing of table 8 is kept.
    tables.add(7, {{FVIRTKEY, 'A', 1}, {FVIRTKEY | FCONTROL, 'A', 2}, {FVIRTKEY, 'A', 1}});
    EXPECT_THROW(tables.add(8, {{FVIRTKEY, 'A', 1}, {FVIRTKEY, 'A', 2}}), std::invalid_argument);
    EXPECT_EQ(tables.find(8), nullptr);
}

TEST(DesktopTest, MessageBoxesShowAndAnswer) {
    QTimer::singleShot(0, qApp, [] {
        auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_TRUE(box);
        EXPECT_EQ(box->text(), QString::fromUtf8("Größe <b>?"));
        EXPECT_EQ(box->standardButton(box->defaultButton()), QMessageBox::No);
        box->button(QMessageBox::Yes)->click();
    });
    // The literal is split because a hex escape takes in all hex digits that follow, and the "e"
    // is one. The tag must show as plain text.
    EXPECT_EQ(AfxMessageBox("Gr\xF6\xDF"
                            "e <b>?",
                            MB_YESNO | MB_DEFBUTTON2),
              IDYES);
    QTimer::singleShot(0, qApp, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Escape); });
    EXPECT_EQ(AfxMessageBox("Sure?", MB_OKCANCEL), IDCANCEL);
}

TEST(DesktopTest, FilesOpenInTheirProgram) {
    QTextBrowser viewer; // stands for the desktop
    // The handler holds for the whole process and points to a local object, so it is removed
    // before the test ends.
    QDesktopServices::setUrlHandler("file", &viewer, "setSource");
    const testkit::TemporaryFolder folder;
    folder.write("state report.txt", "The door has no default state.");
    EXPECT_TRUE(openWithDesktop(platform::storedName(folder / "state report.txt").c_str()));
    EXPECT_EQ(viewer.toPlainText(), "The door has no default state.");
    QDesktopServices::unsetUrlHandler("file");
}

TEST(DesktopTest, DroppedFilesArriveWithTheirPlace) {
    Target target;
    target.Create(nullptr, nullptr, WS_VISIBLE, {0, 0, 100, 100}, nullptr, 0);
    target.DragAcceptFiles();
    QMimeData files;
    // Of these two only the local file may arrive. The web address is dropped from the list.
    files.setUrls({QUrl::fromLocalFile("/tmp/a level.lv2"), QUrl("https://example.org/x")});
    QDragEnterEvent enter({1, 1}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(target.widget(), &enter);
    EXPECT_TRUE(enter.isAccepted());
    QDropEvent event({30, 40}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(target.widget(), &event);
    EXPECT_TRUE(event.isAccepted());
    ASSERT_EQ(target.dropped.files.size(), 1u);
    EXPECT_EQ(target.dropped.files[0], "\\tmp\\a level.lv2");
    EXPECT_EQ(target.dropped.point, CPoint(30, 40));
}

} // namespace
