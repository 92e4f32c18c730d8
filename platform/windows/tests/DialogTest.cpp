/*
 * Runs dialogs made from text templates, and the ready-made ones for messages, files, folders and
 * colours, while callbacks play the user. A modal call blocks until its dialog closes, so what the
 * user does is handed over beforehand, through gui::whenModal or as the function given to
 * gui::run. The templates are put into a process-wide resource table before the tests start and
 * are found there by number. The tests then check the result code, the values moved between fields
 * and members, where the focus goes, and whether the window is still there.
 */
#include "platform/windows/Dialog.h"

#include "platform/services/DiskPath.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/Button.h"
#include "platform/windows/ColorDialog.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/FolderDialog.h"
#include "platform/windows/Keys.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/tests/Modal.h"

#include <gmock/gmock.h>

#include <QColorDialog>
#include <QFileDialog>
#include <QLineEdit>
#include <QScreen>
#include <atomic>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The first four are keys of the template table. mainCommand is a command that no control in these
// templates has as its number.
enum { scale = 162, keyframes = 198, exportOptions = 130, groups = 224, mainCommand = 0x9000 };

// The lambda is called at once to initialise this constant, so the templates are registered before
// a test body runs. The value itself carries nothing.
const bool templates = [] {
    ResourceTable<DialogTemplate>& dialogs = resources<DialogTemplate>();
    dialogs.add(scale, R"~(
        DIALOG "Scale selection"
        CHECKBOX "&Uniform", 1047
        GROUPBOX "Percent" {
            CHECKBOX "&X", 1041; EDITTEXT 1046; SPIN 1050
            CHECKBOX "&Y", 1042; EDITTEXT 1044
            LTEXT "&Rooms"; EDITTEXT 1045; LTEXT "at 90° and more"
        }
        GROUPBOX "New lightmap" {
            RADIOBUTTON "Rescale existing", 1999
            RADIOBUTTON "Solid colour", 2000
            RADIOBUTTON "Checkerboard", 2001
        }
        LTEXT "&Mode"; COMBOBOX 2002
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
    // This template gives places as x, y, width and height. "Close" covers 7 to 21 and "Add"
    // starts at 24, which leaves a gap of 3. The other two templates give no places.
    dialogs.add(keyframes, R"~(
        DIALOG "Keyframes", 295, 159
        LISTVIEW 1093, 7, 7, 224, 145, LVS_REPORT | LVS_SINGLESEL | LVS_SORTASCENDING
        DEFPUSHBUTTON "&Close", 1, 238, 7, 52, 14
        PUSHBUTTON "&Add", 1090, 238, 24, 52, 14
        PUSHBUTTON "&Delete", 1091, 238, 41, 52, 14
        PUSHBUTTON "&Rename", 1095, 238, 58, 52, 14
        PUSHBUTTON "&Goto", 1092, 238, 104, 52, 14
        PUSHBUTTON "&Make default", 1094, 238, 121, 52, 14
        PUSHBUTTON "Make &Lighting", 2037, 238, 138, 52, 14
    )~");
    dialogs.add(groups, R"~(
        DIALOG "AI Character Groups"
        LISTVIEW 2031, LVS_REPORT
        COLUMN
        PUSHBUTTON "&Add", 2033
        PUSHBUTTON "&Rename", 2032
        PUSHBUTTON "&Delete", 2034
        DEFPUSHBUTTON "&Close", 1
    )~");
    return true;
}();

class ScaleDialog : public CDialog {
public:
    ScaleDialog() : CDialog(scale) {}

    bool uniform = true, x = false;
    double percentX = 100;
    // Widened to double, 0.01f is about 0.0099999998, just under the limit of 0.01 in
    // DoDataExchange. A plain comparison in double would refuse this starting value.
    float percentY = 0.01f;
    UINT rooms = 3;
    int lightmap = 1, mode = 2;
    int changes = 0;

    // The same list runs in both directions, from the members to the fields at the start and back
    // on OK. Each DDV line has to follow the DDX line of its field directly, because a refusal
    // sends the focus to the field exchanged last.
    void DoDataExchange(CDataExchange* dx) override {
        DDX_Check(dx, 1047, uniform);
        DDX_Check(dx, 1041, x);
        DDX_Text(dx, 1046, percentX);
        DDV_MinMax(dx, percentX, 1, 1000000);
        DDX_Text(dx, 1044, percentY);
        DDV_MinMax(dx, percentY, 0.01, 10);
        DDX_Text(dx, 1045, rooms);
        DDV_MinMax(dx, rooms, 0, 20);
        // 1999 is the first button of the group and the member is the index counted from it, so 1
        // means 2000 and 2 means 2001.
        DDX_Radio(dx, 1999, lightmap);
        DDX_CBIndex(dx, 2002, mode);
    }
    BOOL OnInitDialog() override {
        // The entries must be there before the base class fills the fields, because mode 2 can
        // only select "Cubic" once it exists.
        for (const char* text : {"Linear", "Quadratic", "Cubic"})
            dynamic_cast<CComboBox&>(*GetDlgItem(2002)).AddString(text);
        return CDialog::OnInitDialog();
    }

private:
    DECLARE_MESSAGE_MAP()
    void OnChange() { ++changes; }
};
BEGIN_MESSAGE_MAP(ScaleDialog, CDialog)
ON_EN_CHANGE(1045, &ScaleDialog::OnChange)
END_MESSAGE_MAP()

// Its window is still there for a moment, and would take the next dialog along.
TEST(DialogTest, NoDialogBelongsToOneThatHasClosed) {
    QDialog closed;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations" // newer versions of Qt leave it to the desktop
    QApplication::setActiveWindow(&closed); // without a display nobody may have said otherwise yet
#pragma GCC diagnostic pop
    // The callback is set up before DoModal, which does not return until the callback has closed
    // the dialog. Rejecting it is what gives IDCANCEL.
    gui::whenModal([&](QWidget& files) {
        EXPECT_NE(files.parentWidget(), &closed);
        static_cast<QDialog&>(files).reject();
    });
    EXPECT_EQ(CFileDialog(TRUE).DoModal(), IDCANCEL);
}

TEST(DialogTest, ASheetGetsItsKeysBack) {
    // Each dialog is the child of the one before. Declared in this order they are destroyed from
    // the innermost outwards, so no parent deletes a child that lives on the stack.
    QDialog main, sheet(&main), message(&sheet);
    // Returns the window that is active once events have settled, which need not be the one asked
    // for.
    const auto activate = [](QWidget& window) {
        window.show();
        window.activateWindow();
        gui::settle();
        return QApplication::activeWindow();
    };
    activate(main);
    activate(sheet);
    message.setModal(true);
    activate(message);
    message.hide();
    // After the message hides, the first activation of main counts as the desktop's choice and is
    // turned over to the sheet that had the keys. The second one is respected, so the user can
    // still go to main.
    EXPECT_EQ(activate(main), &sheet) << "the desktop has chosen";
    EXPECT_EQ(activate(main), &main) << "the user has";
}

TEST(DialogTest, AThreadIsHeardDuringLongWork) {
    // Written by the worker and read by the loop on this thread, hence atomic.
    std::atomic<bool> heard = false;
    std::thread work([&] {
        platform::Message message;
        message.text = "It has failed.";
        platform::messageBox(message);
        heard = true;
    });
    // The worker's messageBox returns only after this thread has shown the box and this callback
    // has answered it. The loop below gives it the chance through wasPressedMeanwhile, which must
    // keep returning false because Return is pressed and not Escape.
    gui::whenModal([](QWidget& box) { QTest::keyClick(&box, Qt::Key_Return); });
    while (!heard) EXPECT_FALSE(wasPressedMeanwhile(VK_ESCAPE));
    work.join();
}

TEST(DialogTest, WorkLooksBusyAgainAfterAQuestion) {
    const CWaitCursor wait;
    gui::whenModal([](QWidget& box) {
        QTest::mouseMove(&box, {5, 5});
        gui::settle();
        // The wait cursor has to be lifted while the question is open, although the CWaitCursor
        // outside is still alive, and must be back after the answer.
        EXPECT_FALSE(QGuiApplication::overrideCursor());
        QTest::keyClick(&box, Qt::Key_Return);
    });
    platform::messageBox({"Shall it?", "", platform::Buttons::OkCancel});
    // An ASSERT and not an EXPECT, because the next line dereferences the pointer.
    ASSERT_TRUE(QGuiApplication::overrideCursor());
    EXPECT_EQ(QGuiApplication::overrideCursor()->shape(), Qt::WaitCursor);
}

TEST(DialogTest, AMessageGoesWithItsWindow) {
    CWnd owner;
    owner.Create(nullptr, "Owner", WS_OVERLAPPEDWINDOW, {0, 0, 100, 100}, nullptr, 0);
    gui::show(owner);
    gui::whenModal([&](QWidget&) {
        // Nobody answers the question; its owner is destroyed beneath it. The call must still
        // return, and with the default answer No.
        owner.DestroyWindow();
        gui::settle();
    });
    platform::Message question{"Shall it?", "", platform::Buttons::YesNo};
    question.defaultAnswer = platform::Answer::No;
    EXPECT_EQ(platform::messageBox(question), platform::Answer::No);
}

TEST(DialogTest, RefusesWhatIsOutOfRange) {
    testkit::Messages boxes;
    ScaleDialog dialog;
    const int result = gui::run(dialog, [&] {
        gui::picture(dialog, "scale");
        EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(1047));

        // Each row types a wrong value, expects one prompt, and then puts a valid value in the
        // same field. The last valid value for a field is the one stored: 1045 first takes "20"
        // and then "5", so rooms ends as 5.
        const struct {
            int id;
            const char *wrong, *prompt, *right;
        } cases[] = {
            {1046, "0.5", "Please enter a number between 1 and 1000000.", "250.5"},
            {1046, "one", "Please enter a number.", "250.5"},
            {1046, "nan", "Please enter a number.", "250.5"},
            {1046, "1,2,3", "Please enter a number.", "250,5"}, // as many number pads type it
            {1044, "11", "Please enter a number between 0.01 and 10.", "10"},
            {1045, "21", "Please enter a number between 0 and 20.", "20"},
            {1045, "-1", "Please enter a whole number that is not negative.", "5"},
        };
        for (const auto& test : cases) {
            boxes.texts.clear();
            gui::enter(dialog, test.id, test.wrong);
            dialog.GetDlgItem(1041)->SetFocus();
            // Cleared a second time so that only what OK itself reports is compared, and nothing
            // from entering the value or leaving the field.
            boxes.texts.clear();
            gui::press(dialog, IDOK);
            EXPECT_THAT(boxes.texts, ElementsAre(test.prompt));
            ASSERT_TRUE(dialog.IsWindowVisible());
            // A refusal keeps the dialog open and returns the focus to the faulty field. The next
            // line depends on that, since it types into whatever has the focus.
            EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(test.id));
            gui::type(*CWnd::GetFocus(), test.right); // over the wrong one, which is selected
        }
        gui::press(dialog, 1041);
        gui::press(dialog, 2001);
        // Moves from 2, "Cubic", to 1, "Quadratic", which is the mode expected at the end.
        gui::key(*dialog.GetDlgItem(2002), Qt::Key_Up);
        // Return in a field acts as the default button OK and ends the run.
        gui::key(*dialog.GetDlgItem(1045), Qt::Key_Return);
    });
    EXPECT_EQ(result, IDOK);
    EXPECT_TRUE(dialog.uniform && dialog.x);
    // The last text typed for this field was "250,5", so a single comma is read as a decimal
    // point, whereas "1,2,3" was refused.
    EXPECT_EQ(dialog.percentX, 250.5);
    EXPECT_EQ(dialog.percentY, 10);
    EXPECT_EQ(dialog.rooms, 5u);
    EXPECT_EQ(dialog.lightmap, 2);
    EXPECT_EQ(dialog.mode, 1);
}

TEST(DialogTest, ValuesThatNobodyTouchesStay) {
    ScaleDialog dialog;
    // 33.333... has more digits than a field is likely to show. If OK read the untouched text
    // back, the value would come out rounded.
    dialog.percentX = 1.0 / 3 * 100;
    gui::run(dialog, [&] {
        EXPECT_EQ(dialog.changes, 0); // filling in the fields is no change of the user's
        gui::press(dialog, IDOK);
    });
    EXPECT_EQ(dialog.percentX, 1.0 / 3 * 100);
    EXPECT_EQ(dialog.percentY, 0.01f);
    EXPECT_EQ(dialog.lightmap, 1);
}

TEST(DialogTest, EndsWithItsKeysAndItsCloseBox) {
    // Three ways to cancel: Escape in a field, the close box, and the Cancel button. They must
    // have the same outcome.
    const std::function<void(CDialog&)> cancels[] = {
        [](CDialog& dialog) { gui::key(*dialog.GetDlgItem(1046), Qt::Key_Escape); },
        [](CDialog& dialog) { dialog.widget()->close(); },
        [](CDialog& dialog) { gui::press(dialog, IDCANCEL); },
    };
    for (const auto& cancel : cancels) {
        ScaleDialog dialog;
        EXPECT_EQ(gui::run(dialog,
                           [&] {
                               // 7 lies within 1 to 1000000, so only the cancelling can keep it
                               // out of percentX.
                               gui::enter(dialog, 1046, "7");
                               cancel(dialog);
                           }),
                  IDCANCEL);
        EXPECT_EQ(dialog.percentX, 100);
        EXPECT_EQ(dialog.GetSafeHwnd(), nullptr);
    }
    // A number without a template gives -1, which cannot be confused with IDOK or IDCANCEL.
    EXPECT_EQ(CDialog(9999).DoModal(), -1);

    // Enter is OK where no button is the default one, and does not press any other.
    resources<DialogTemplate>().add(9000, R"(
        DIALOG "Names"
        EDITTEXT 10
        PUSHBUTTON "&Delete all", 11
    )");
    CDialog names(9000);
    EXPECT_EQ(gui::run(names, [&] { gui::key(*names.GetDlgItem(10), Qt::Key_Return); }), IDOK);

    // An exception from OnInitDialog has to reach the caller of DoModal, and the half-prepared
    // window must be gone by then.
    struct Failing : CDialog {
        using CDialog::CDialog;
        BOOL OnInitDialog() override { throw std::runtime_error("no driver"); }
    } failing(scale);
    EXPECT_THROW(failing.DoModal(), std::runtime_error);
    EXPECT_EQ(failing.GetSafeHwnd(), nullptr);
}

// Which keys press a button is up to the desktop; on some Enter is one. This one is everywhere.
TEST(DialogTest, AGroupLeavesAllKeysToItsDialog) {
    struct Keys : QObject {
        int pressed = 0;
        bool eventFilter(QObject*, QEvent* event) override {
            pressed += event->type() == QEvent::KeyPress;
            // Returning false lets the event go on to the dialog, so counting does not change what
            // is counted.
            return false;
        }
    } keys;
    ScaleDialog dialog;
    gui::run(dialog, [&] {
        dialog.widget()->installEventFilter(&keys);
        // The field lies inside the group "Percent", so a key it does not use climbs through the
        // group to the dialog. The press must arrive there exactly once; the release is not
        // counted.
        gui::key(*dialog.GetDlgItem(1046), Qt::Key_Select);
        gui::press(dialog, IDCANCEL);
    });
    EXPECT_EQ(keys.pressed, 1);
}

TEST(DialogTest, MayEndWhileItAppears) {
    struct Hasty : CDialog {
        using CDialog::CDialog;
        LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
            // A wParam that is not zero means the window is being shown. EndDialog thus comes
            // while the dialog is still appearing, and its 7 must not be lost.
            if (message == WM_SHOWWINDOW && wParam) EndDialog(7);
            return CDialog::WindowProc(message, wParam, lParam);
        }
    } hasty(scale);
    EXPECT_EQ(hasty.DoModal(), 7);

    struct Superfluous : CDialog { // finds that there is nothing to show
        BOOL OnInitDialog() override { return DestroyWindow(); }
        // The object deletes itself once its window is gone, so it has to be made with new. Create
        // must not rely on its members after OnInitDialog, yet still has to return FALSE.
        void PostNcDestroy() override { delete this; }
    };
    EXPECT_FALSE((new Superfluous)->Create(groups));
}

// Handles both mainCommand and 5, so the count shows which of them a dialog passed on to its
// owner.
class Commander : public CWnd {
    DECLARE_MESSAGE_MAP()
public:
    int commands = 0;
    void OnOwn() { ++commands; }
};
BEGIN_MESSAGE_MAP(Commander, CWnd)
ON_COMMAND(mainCommand, &Commander::OnOwn)
ON_COMMAND(5, &Commander::OnOwn)
END_MESSAGE_MAP()

TEST(DialogTest, HasItsButtonsOnTheScreen) {
    struct Tall : ScaleDialog {
        // The comma operator resizes first and then returns the result of the base class. 5000
        // pixels is meant to exceed the screen, so the dialog has to be made smaller before it is
        // used.
        BOOL OnInitDialog() override { return widget()->resize(300, 5000), ScaleDialog::OnInitDialog(); }
    } dialog;
    gui::run(dialog, [&] {
        EXPECT_LT(dialog.widget()->height(), dialog.widget()->screen()->availableSize().height());
        gui::press(dialog, IDCANCEL);
    });
}

TEST(DialogTest, ModelessLivesOnHidden) {
    Commander owner;
    owner.Create(nullptr, nullptr, WS_OVERLAPPEDWINDOW, {0, 0, 300, 200}, nullptr, 0);
    gui::show(owner);
    CDialog dialog;
    ASSERT_TRUE(dialog.Create(groups, &owner));
    EXPECT_FALSE(dialog.IsWindowVisible());
    gui::show(dialog);
    gui::picture(dialog, "groups");
    // Commands of the program go on to the owner, those of the dialog's controls do not.
    dialog.SendMessage(WM_COMMAND, mainCommand);
    // 5 is within the range of control numbers and stays with the dialog even though the owner has
    // a handler for it. The count therefore stops at 1.
    dialog.SendMessage(WM_COMMAND, 5);
    EXPECT_EQ(owner.commands, 1);
    // OK only hides a modeless dialog and its handle stays valid. Destroying the owner is what
    // ends the window.
    gui::press(dialog, IDOK);
    EXPECT_FALSE(dialog.IsWindowVisible());
    EXPECT_NE(dialog.GetSafeHwnd(), nullptr);
    owner.DestroyWindow();
    EXPECT_EQ(dialog.GetSafeHwnd(), nullptr);
}

TEST(DialogTest, PlacesGrowWithTheFont) {
    struct Keyframes : CDialog {
        CListCtrl list;
        // Ties the member to the list that the template creates, so GetDlgItem(1093) returns this
        // very object. The list can be filled only after Create.
        void DoDataExchange(CDataExchange* dx) override { DDX_Control(dx, 1093, list); }
    };
    const QFont usual = QApplication::font();
    for (const int points : {8, 18}) {
        // The font belongs to the whole application, so the usual one is set again after the loop.
        QApplication::setFont(QFont(usual.family(), points));
        Keyframes dialog;
        ASSERT_TRUE(dialog.Create(keyframes));
        dialog.list.InsertColumn(0, "Name", LVCFMT_LEFT, 128);
        dialog.list.InsertItem(0, "Keyframe_0");
        gui::show(dialog);
        gui::picture(dialog, "keyframes" + std::to_string(points));
        EXPECT_EQ(dialog.GetDlgItem(1093), &dialog.list);

        CRect above;
        // The numbers follow the buttons from top to bottom, not by value, so each one can be
        // compared with the bottom edge of the one before. The first is compared with an empty
        // rectangle.
        for (const int id : {1, 1090, 1091, 1095, 1092, 1094, 2037}) {
            CRect place;
            dialog.GetDlgItem(id)->GetWindowRect(place);
            // A button must be at least as wide as its label needs, at 8 points as well as at 18.
            EXPECT_GE(place.Width(), dialog.GetDlgItem(id)->widget()->sizeHint().width());
            EXPECT_GE(place.top, above.bottom);
            above = place;
        }
    }
    QApplication::setFont(usual);
}

TEST(DialogTest, PluginsNumberTheirOwn) {
    static const AFX_MODULE_STATE plugin;
    resources<CString>().add(1, "the program's");
    resources<CString>().add(2, "everybody's");
    {
        // The plug-in's state holds until the end of this block. Within it, number 1 is the
        // plug-in's own text while 2, which it does not define, is found among the program's.
        AFX_MANAGE_STATE(&plugin);
        resources<CString>().add(1, "the plug-in's");
        EXPECT_EQ(AfxLoadString(1), "the plug-in's");
        EXPECT_EQ(AfxLoadString(2), "everybody's");
        EXPECT_EQ(AfxLoadString(3), "");
    }
    EXPECT_EQ(AfxLoadString(1), "the program's");
}

TEST(DialogTest, TemplatesSayWhereTheyAreWrong) {
    const std::pair<const char*, const char*> cases[] = {
        {"CHECKBOX \"a\", 1", "line 1: DIALOG expected"},
        {"DIALOG \"a\"\nCHEKBOX \"a\", 1", "line 2: no such control: CHEKBOX"},
        {"DIALOG \"a\"\n\nEDITTEXT 1, ES_READ", "line 3: no such style: ES_READ"},
        {"DIALOG \"a\nEDITTEXT 1", "line 1: a text does not end"},
        {"DIALOG \"a\"\nGROUPBOX \"b\" {\nEDITTEXT 1", "line 3: a group does not end"},
        {"DIALOG \"a\"\n}", "line 2: too many closing brackets"},
        {"DIALOG \"a\"\nEDITTEXT 1 { }", "line 2: only groups hold others"},
        {"DIALOG \"a\"\nLTEXT \"b\", 65535; LTEXT \"c\", 65535; LTEXT \"d\"\nGROUPBOX \"e\" {\nEDITTEXT "
         "1\n}\nCHECKBOX \"f\", 1",
         "line 6: the number 1 is taken"},
    };
    for (const auto& [text, expected] : cases) {
        try {
            const DialogTemplate dialog(text);
            // Reached only if the constructor accepted the faulty template.
            ADD_FAILURE() << text;
        } catch (const std::invalid_argument& error) {
            EXPECT_THAT(error.what(), HasSubstr(expected));
        }
    }
}

TEST(FileDialogTest, ChoosesFilesAndFolders) {
    EXPECT_TRUE(QApplication::testAttribute(Qt::AA_DontUseNativeDialogs))
        << "those of some desktops replace files without a question";
    const testkit::TemporaryFolder folder;
    for (const char* name : {"b.lv2", "a.lv2", "c.txt"}) folder.write(name, name);
    const CString stored = platform::storedName(folder.path().string());

    CFileDialog open(TRUE, nullptr, nullptr, OFN_FILEMUSTEXIST | OFN_ALLOWMULTISELECT,
                     "Kavro files (*.lv2)|*.lv2;*.lvl|All Files (*.*)|*.*||");
    open.m_ofn.lpstrInitialDir = stored;
    gui::whenModal([&](QWidget& widget) {
        auto& dialog = dynamic_cast<QFileDialog&>(widget);
        // The part between the bars becomes the pattern: "*.lv2;*.lvl" replaces the shorter one in
        // the label, with a space for the semicolon, and "*.*" becomes "*".
        EXPECT_EQ(dialog.nameFilters(), QStringList({"Kavro files (*.lv2 *.lvl)", "All Files (*)"}));
        EXPECT_EQ(dialog.directory().path().toStdString(), folder.path().string());
        // Several names are typed in quotes with spaces between, and come back as full paths in
        // the same order.
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText("\"a.lv2\" \"b.lv2\"");
        QTest::keyClick(dialog.findChild<QLineEdit*>("fileNameEdit"), Qt::Key_Return);
    });
    EXPECT_EQ(open.DoModal(), IDOK);
    EXPECT_THAT(open.GetPathNames(), ElementsAre(stored + "\\a.lv2", stored + "\\b.lv2"));

    CFileDialog save(FALSE, "lv2", stored + "\\new");
    gui::whenModal([&](QWidget& widget) {
        QTest::keyClick(widget.findChild<QLineEdit*>("fileNameEdit"), Qt::Key_Return);
    });
    EXPECT_EQ(save.DoModal(), IDOK);
    EXPECT_EQ(save.GetPathName(), stored + "\\new.lv2");
    const std::string wholePath = folder / "Cellar 1.4.lv2";
    // The ".2" of "Cellar 1.2" is no file type, so ".lv2" is added. "Cellar 1.3.LV2" already has
    // it in capitals and stays, and a whole path typed in is not put behind the folder again.
    for (const auto& [typed, saved] :
         {std::pair("Cellar 1.2", "Cellar 1.2.lv2"), std::pair("Cellar 1.3.LV2", "Cellar 1.3.LV2"),
          std::pair(wholePath.c_str(), "Cellar 1.4.lv2")}) {
        CFileDialog numbered(FALSE, "lv2", stored + "\\new", 0, "Kavro files|*.lv2||");
        // The name is captured by an initialiser because a structured binding cannot be captured
        // directly before C++20.
        gui::whenModal([&, name = typed](QWidget& widget) {
            auto* const edit = widget.findChild<QLineEdit*>("fileNameEdit");
            edit->setText(name);
            QTest::keyClick(edit, Qt::Key_Return);
        });
        EXPECT_EQ(numbered.DoModal(), IDOK);
        EXPECT_EQ(numbered.GetPathName(), stored + "\\" + saved);
    }

    // Nothing is saved beside the program unless its like is there.
    const testkit::TemporaryFolder documents, elsewhere;
    const QByteArray settings = qgetenv("XDG_CONFIG_HOME");
    // Qt looks for user-dirs.dirs in this folder, so the file written next makes the temporary
    // folder the user's documents folder.
    qputenv("XDG_CONFIG_HOME", documents.path().c_str());
    documents.write("user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + documents.path().string() + "\"\n");
    const QString program = QDir::currentPath();
    // The first folder holds .lv2 files and is kept as the place to save. The second is empty, so
    // the dialog has to open in the documents folder.
    for (const auto& [current, expected] :
         {std::pair(folder.path(), folder.path()), std::pair(elsewhere.path(), documents.path())}) {
        ASSERT_TRUE(QDir::setCurrent(QString::fromStdString(current.string())));
        CFileDialog untold(FALSE, "lv2", nullptr, 0, "Kavro files|*.lv2||");
        gui::whenModal([&](QWidget& widget) {
            EXPECT_EQ(dynamic_cast<QFileDialog&>(widget).directory().path().toStdString(), expected.string());
            dynamic_cast<QDialog&>(widget).reject();
        });
        EXPECT_EQ(untold.DoModal(), IDCANCEL);
    }
    QDir::setCurrent(program);
    // Nor where this user may not write.
    std::filesystem::permissions(elsewhere.path(), std::filesystem::perms(0555));
    const uid_t user = ::getuid(), nobody = 65534, same = static_cast<uid_t>(-1);
    // Write permission means nothing to root. For root only the real user becomes 65534 while the
    // effective one stays, so the ids can be set back below; for other users nothing changes. A
    // check made with the real id, as access() does, then finds the folder read-only.
    ASSERT_EQ(::setreuid(user == 0 ? nobody : user, same), 0);
    CFileDialog sample(FALSE, "lv2", nullptr, 0, "Kavro files|*.lv2||");
    // Even a folder named outright gives way to the documents folder when it cannot be written to.
    sample.m_ofn.lpstrInitialDir = platform::storedName(elsewhere.path().string());
    gui::whenModal([&](QWidget& widget) {
        EXPECT_EQ(dynamic_cast<QFileDialog&>(widget).directory().path().toStdString(),
                  documents.path().string());
        dynamic_cast<QDialog&>(widget).reject();
    });
    EXPECT_EQ(sample.DoModal(), IDCANCEL);
    ASSERT_EQ(::setreuid(user, same), 0);
    qputenv("XDG_CONFIG_HOME", settings);

    CFolderDialog choose("Browse for shared database", stored);
    gui::whenModal([&](QWidget& widget) {
        EXPECT_EQ(widget.windowTitle(), "Browse for shared database");
        dynamic_cast<QDialog&>(widget).reject();
    });
    EXPECT_EQ(choose.DoModal(), IDCANCEL);

    CColorDialog color(RGB(102, 110, 150));
    gui::whenModal([&](QWidget& widget) {
        auto& dialog = dynamic_cast<QColorDialog&>(widget);
        EXPECT_EQ(dialog.currentColor(), QColor(102, 110, 150));
        // The three channels differ, so red and blue swapped on the way into the COLORREF, which
        // keeps red in its lowest byte, would be noticed.
        dialog.setCurrentColor(QColor(1, 2, 3));
        dialog.accept();
    });
    EXPECT_EQ(color.DoModal(), IDOK);
    EXPECT_EQ(color.GetColor(), RGB(1, 2, 3));
}

} // namespace
