/*
 * Drives edits, buttons, combo boxes, lists, spins and a status bar with simulated clicks and
 * keys, and compares their text, state and notifications with what a Windows program expects. The
 * fixture shows a parent window first, then a test creates its controls inside it, acts as the
 * user or as the program, and reads the result back. The parent keeps a log of the commands it
 * receives, so a test can tell a change that must be reported from one that must stay silent. Some
 * checks look past the control at the Qt widget beneath it, where the text is Unicode and not the
 * program's bytes.
 */
#include "platform/windows/BitmapButton.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DC.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Keys.h"
#include "platform/windows/ListBox.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/RichEditCtrl.h"
#include "platform/windows/SpinButtonCtrl.h"
#include "platform/windows/StatusBarCtrl.h"
#include "platform/windows/tests/Gui.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QMimeData>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Owner : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    std::vector<std::string> log;

    BOOL OnCommand(WPARAM wParam, LPARAM lParam) override {
        // The low word is the control's number and the high word its notification code, so a click
        // (BN_CLICKED, 0) on button 5 is logged as "5:0".
        log.push_back(std::to_string(LOWORD(wParam)) + ":" + std::to_string(HIWORD(wParam)));
        return CWnd::OnCommand(wParam, lParam);
    }
    // Counts in tenths.
    void OnStep(NMHDR* header, LRESULT* result) {
        // The cast holds because an NMUPDOWN begins with its NMHDR, and the message map sends only
        // UDN_DELTAPOS of control 20 here.
        auto* const step = reinterpret_cast<NMUPDOWN*>(header);
        CString text;
        GetDlgItemText(1, text);
        // With "0.5" in field 1 and a step of -1 this gives 0.5 - 0.1, written as "0.4". The old
        // text is read before Format replaces it.
        text.Format("%.1f", std::atof(text) + step->iDelta * 0.1);
        SetDlgItemText(1, text);
        *result = TRUE;
    }
};
BEGIN_MESSAGE_MAP(Owner, CWnd)
ON_NOTIFY(UDN_DELTAPOS, 20, &Owner::OnStep)
END_MESSAGE_MAP()

struct ControlsTest : testing::Test {
    ControlsTest() {
        owner.Create(nullptr, "Controls", WS_OVERLAPPEDWINDOW, {0, 0, 400, 300}, nullptr, 0);
        gui::show(owner);
    }
    template <class Control>
    void make(Control& control, DWORD style, UINT id, CRect place = {10, 10, 160, 40}) {
        // A failed ASSERT leaves only this function, so the test that called it still runs on.
        ASSERT_TRUE(control.Create(WS_CHILD | WS_VISIBLE | style, place, &owner, id));
        gui::settle();
    }
    static CString textOf(const CWnd& window) {
        CString text;
        window.GetWindowText(text);
        return text;
    }
    // As a member of the fixture it outlives the controls, which are locals of the test bodies and
    // are destroyed first.
    Owner owner;
};

TEST_F(ControlsTest, ButtonsAreClickedAndChecked) {
    const struct {
        DWORD style;
        // A push button keeps no state, a radio button stays on at the second click, and the
        // three-state box goes through the indeterminate state before the checked one, as Qt's
        // does.
        std::vector<int> states; // after each click
    } cases[] = {
        {BS_PUSHBUTTON, {0, 0}},
        {BS_AUTOCHECKBOX, {1, 0}},
        {BS_AUTOCHECKBOX | BS_PUSHLIKE, {1, 0}},
        {BS_AUTO3STATE, {BST_INDETERMINATE, BST_CHECKED, BST_UNCHECKED}},
        {BS_AUTORADIOBUTTON, {1, 1}},
    };
    // A second radio button under the same parent makes a real group. Qt does not let the checked
    // button of such a group be unchecked by itself, yet SetCheck(BST_UNCHECKED) below has to
    // manage it.
    CButton other;
    other.Create("Other", WS_CHILD | BS_AUTORADIOBUTTON, {}, &owner, 6);
    for (const auto& test : cases) {
        owner.log.clear();
        CButton button;
        button.Create("&Button", WS_CHILD | WS_VISIBLE | test.style, {10, 10, 110, 40}, &owner, 5);
        std::vector<int> states;
        for (std::size_t i = 0; i != test.states.size(); ++i) {
            gui::click(button, {10, 15});
            states.push_back(button.GetCheck());
        }
        EXPECT_EQ(states, test.states) << test.style;
        // One "5:0" is expected for each click, so three for BS_AUTO3STATE and two for the other
        // styles.
        EXPECT_EQ(owner.log, std::vector<std::string>(test.states.size(), "5:0"));
        owner.log.clear();
        for (const int state : {BST_CHECKED, BST_UNCHECKED}) {
            button.SetCheck(state);
            EXPECT_EQ(button.GetCheck(), test.style == BS_PUSHBUTTON ? 0 : state);
        }
        EXPECT_THAT(owner.log, IsEmpty()); // which only the user's clicks are told
        EXPECT_EQ(textOf(button), "&Button");
    }
}

struct ColorButton : CButton {
    void DrawItem(DRAWITEMSTRUCT* item) override {
        // The fill depends on ODS_SELECTED, which is set while the button is held down, so one
        // pixel is enough to tell the two states apart.
        item->hDC->FillSolidRect(item->rcItem,
                                 item->itemState & ODS_SELECTED ? RGB(255, 0, 0) : RGB(0, 128, 0));
    }
};

TEST_F(ControlsTest, ButtonsShowWhatTheirProgramPaints) {
    ColorButton color;
    color.Create("", WS_CHILD | WS_VISIBLE | BS_OWNERDRAW, {10, 10, 60, 40}, &owner, 5);
    EXPECT_EQ(gui::picture(color).pixelColor(20, 20), QColor(0, 128, 0));
    // The press has no release yet, because the picture must be taken while the button is still
    // down.
    gui::press(color, {20, 20});
    EXPECT_EQ(gui::picture(color).pixelColor(20, 20), QColor(255, 0, 0));
    gui::release(color, {20, 20});

    QImage image(12, 12, QImage::Format_RGB32);
    image.fill(Qt::magenta);
    resources<QImage>().add(130, image);
    CBitmapButton button;
    // The button is 23 by 23 pixels (93 - 70), so the pixel at 11, 11 checked below is its middle.
    button.Create("S", WS_CHILD | WS_VISIBLE | BS_AUTOCHECKBOX | BS_PUSHLIKE, {70, 10, 93, 33}, &owner, 6);
    EXPECT_FALSE(button.LoadBitmaps(131));
    EXPECT_TRUE(button.LoadBitmaps(130));
    EXPECT_EQ(gui::picture(button).pixelColor(11, 11), QColor(Qt::magenta));
    // The table is shared by the whole process, so the image is taken out again before other tests
    // run.
    resources<QImage>() = {};
}

TEST_F(ControlsTest, EditsTellOfTheirTextAndFocus) {
    CEdit edit, lines;
    make(edit, ES_AUTOHSCROLL, 1);
    make(lines, ES_MULTILINE, 2, {10, 50, 200, 150});
    edit.SetWindowText("abc");
    EXPECT_FALSE(edit.GetModify());
    edit.SetFocus();
    edit.SetSel(1, 2);
    gui::type(edit, "X");
    EXPECT_EQ(textOf(edit), "aXc");
    EXPECT_TRUE(edit.GetModify());
    lines.SetFocus();
    // 768 is EN_CHANGE, 256 EN_SETFOCUS and 512 EN_KILLFOCUS. The first change comes from
    // SetWindowText, which an edit does report, the second from the typed X, and field 1 loses the
    // focus before field 2 gets it.
    EXPECT_THAT(owner.log, ElementsAre("1:768", "1:256", "1:768", "1:512", "2:256"));
    QApplication::clipboard()->setText("Stra\u00DFe 5 \u20AC\r\n");
    edit.SetSel(0, -1);
    gui::key(edit, Qt::Key_V, Qt::ControlModifier);
    // The paste arrives in code page 1252, with \xDF for the sharp s and \x80 for the euro sign,
    // and without the line break. The literal is split because the "e" would otherwise be read as
    // another hex digit.
    EXPECT_EQ(textOf(edit), "Stra\xDF"
                            "e 5 \x80");

    lines.SetWindowText("one\r\ntwo");
    EXPECT_EQ(textOf(lines), "one\r\ntwo");
    lines.SetSel(0, -1);
    int start = -1, end = -1;
    lines.GetSel(start, end);
    // A line break counts as one position here, 3 + 1 + 3 = 7, although GetWindowText returns it
    // as two characters.
    EXPECT_EQ(end - start, 7);
    gui::key(lines, Qt::Key_Return); // for the default button
    EXPECT_EQ(textOf(lines), "one\r\ntwo");
}

// Letters that the old code page has stay in it when they are typed; what nobody edits stays as it is.
TEST_F(ControlsTest, FieldsLoseNoLetters) {
    CEdit edit;
    make(edit, 0, 1);
    auto* const line = static_cast<QLineEdit*>(edit.widget());
    // The columns are the bytes the program sets, the text the widget shows, the text pasted over
    // it (null if nobody edits) and the bytes the program gets back. Bytes \xFC and \xC3\xBC both
    // show as ü and come back unchanged, but a pasted "Türen" comes back with the single byte
    // \xFC.
    const struct {
        const char *given, *shown, *pasted, *taken;
    } cases[] = {
        {"T\xFCr", "Tür", nullptr, "T\xFCr"},
        {"T\xC3\xBCr", "Tür", nullptr, "T\xC3\xBCr"},
        {"T\xC3\xBCr", "Tür", "Türen", "T\xFCren"},
        {"\\Игра\\T\xFCr;\xE9", "\\Игра\\Tür;é", nullptr, "\\Игра\\T\xFCr;\xE9"},
        {"", "", "/team/Игра/Tür", "/team/Игра/T\xFCr"},
        {"", "", "Ã¼", "Ã¼"}, // which would be shown as another letter next time
    };
    for (const auto& test : cases) {
        edit.SetWindowText(test.given);
        EXPECT_EQ(line->text().toStdString(), test.shown);
        if (test.pasted) {
            line->selectAll();
            QApplication::clipboard()->setText(test.pasted);
            gui::key(edit, Qt::Key_V, Qt::ControlModifier);
        }
        // In a mixed path, letters outside the code page stay UTF-8 while ü becomes \xFC. The
        // pasted "Ã¼" must remain UTF-8, since its code page bytes C3 BC would themselves read as
        // ü.
        EXPECT_EQ(textOf(edit), test.taken);
    }

    CComboBox list;
    make(list, CBS_DROPDOWNLIST, 2);
    for (const char* entry : {"Игра", "T\xFCr", "T\xC3\xBCr"}) {
        list.SetCurSel(list.AddString(entry));
        EXPECT_EQ(textOf(list), entry);
        // The second and third entries look the same on screen, so the search has to compare the
        // program's bytes. By the shown text, the third would be found at 1 and not at 2.
        EXPECT_EQ(list.FindStringExact(-1, entry), list.GetCurSel());
    }
    EXPECT_EQ(static_cast<QComboBox*>(list.widget())->itemText(0).toStdString(), "Игра");
}

TEST_F(ControlsTest, CombosAreChosenFromAndTypedIn) {
    CComboBox list, field;
    make(list, CBS_DROPDOWNLIST, 3, {10, 10, 160, 300});
    make(field, CBS_DROPDOWN, 4, {10, 50, 160, 80});
    CRect place;
    list.GetWindowRect(place);
    // The 290 pixels asked for include the opened list, as on Windows. The closed field itself
    // must stay much lower.
    EXPECT_LT(place.Height(), 50);

    for (const char* text : {"None", "Trilinear", "Auto"}) list.SetItemData(list.AddString(text), text[0]);
    // A QComboBox selects the first item it is given on its own, so this checks that adding
    // entries leaves nothing chosen.
    EXPECT_EQ(list.GetCurSel(), -1);
    // The search ignores case but needs the whole text: "none" finds "None", while "non" finds
    // nothing.
    EXPECT_EQ(list.GetItemData(list.FindStringExact(-1, "none")), UINT_PTR{'N'});
    EXPECT_EQ(list.FindStringExact(-1, "non"), CB_ERR);
    list.SetCurSel(2);
    EXPECT_THAT(owner.log, IsEmpty());
    gui::key(list, Qt::Key_Up);
    // Code 9 is CBN_SELENDOK and 1 is CBN_SELCHANGE, in that order. The key moves from index 2,
    // "Auto", to 1, "Trilinear"; SetCurSel before it was silent.
    EXPECT_THAT(owner.log, ElementsAre("3:9", "3:1"));
    EXPECT_EQ(textOf(list), "Trilinear");
    field.SetFocus();
    // 120 is one notch upwards, which would move the choice to "None" if a list without the focus
    // took it.
    QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(list.widget(), &wheel); // on its way through a form
    EXPECT_EQ(textOf(list), "Trilinear");
    list.EnableWindow(FALSE);
    EXPECT_FALSE(QApplication::sendEvent(list.widget(), &wheel)); // left to the form

    owner.log.clear();
    field.AddString("./textures");
    field.SetWindowText(".");
    QTest::keyClicks(static_cast<QComboBox*>(field.widget())->lineEdit(), "/t");
    EXPECT_EQ(textOf(field), "./t");
    // Code 5 is CBN_EDITCHANGE, once for each typed character, so SetWindowText on a combo box is
    // silent. The text must also stay "./t" and not be completed to the entry "./textures".
    EXPECT_THAT(owner.log, ElementsAre("4:5", "4:5"));
}

TEST_F(ControlsTest, ListBoxesSelect) {
    CListBox list;
    make(list, 0, 7, {10, 10, 160, 100});
    for (const char* text : {"server b", "server a"}) list.AddString(text);
    list.InsertString(0, "localhost");
    EXPECT_EQ(list.GetCurSel(), LB_ERR);
    list.SetCurSel(0);
    EXPECT_THAT(owner.log, IsEmpty());
    // The entries stand as localhost, server b, server a, because nothing sorts them. Down
    // therefore goes from 0 to "server b" at 1.
    gui::key(list, Qt::Key_Down);
    EXPECT_THAT(owner.log, ElementsAre("7:1"));
    CString text;
    list.GetText(list.GetCurSel(), text);
    EXPECT_EQ(text, "server b");
    list.ResetContent();
    EXPECT_EQ(list.GetCount(), 0);
}

TEST_F(ControlsTest, SpinsCountWhatStandsInTheField) {
    CEdit edit;
    CSpinButtonCtrl spin, tenths;
    make(edit, 0, 1);
    make(spin, UDS_SETBUDDYINT, 21, {160, 10, 176, 40});
    make(tenths, 0, 20, {180, 10, 196, 40});
    spin.SetBuddy(&edit);
    spin.SetRange(0, 12);
    // A position beyond the range is cut to its end, so 50 becomes 12 in the field.
    spin.SetPos(50);
    EXPECT_EQ(textOf(edit), "12");
    edit.SetWindowText("5");
    // The position is read from the field, so a number that the program or the user puts there
    // counts for the next step.
    EXPECT_EQ(spin.GetPos(), 5);
    gui::click(spin, {8, 5}); // its upper half
    EXPECT_EQ(textOf(edit), "6");
    gui::key(edit, Qt::Key_Down);
    gui::key(edit, Qt::Key_Down);
    EXPECT_EQ(textOf(edit), "4");
    // From the start (0 seconds) each step is 5, so two steps from 4 go to 9 and then to 12, where
    // the range ends, not to 14.
    const UDACCEL fast[] = {{0, 5}};
    spin.SetAccel(1, fast);
    gui::key(edit, Qt::Key_Up);
    gui::key(edit, Qt::Key_Up);
    EXPECT_EQ(textOf(edit), "12");

    edit.SetWindowText("0.5");
    // This is the lower half of a spin 30 pixels high. It has no buddy, so the field changes only
    // through Owner::OnStep.
    gui::click(tenths, {8, 25});
    EXPECT_EQ(textOf(edit), "0.4");
}

TEST_F(ControlsTest, RichEditGuardsWhatIsProtected) {
    CRichEditCtrl edit;
    make(edit, ES_MULTILINE, 8, {10, 10, 390, 150});
    CHARFORMAT2 header;
    // Only what the mask names is applied. CFE_AUTOBACKCOLOR is left out of the effects, so
    // crBackColor takes effect.
    header.dwMask = CFM_BOLD | CFM_PROTECTED | CFM_BACKCOLOR;
    header.dwEffects = CFE_BOLD | CFE_PROTECTED;
    header.crBackColor = RGB(192, 224, 128);
    const auto write = [&](const char* text, const CHARFORMAT2& format) {
        const int start = edit.GetTextLength();
        edit.SetSel(start, start);
        edit.ReplaceSel(text);
        edit.SetSel(start, -1);
        edit.SetSelectionCharFormat(format);
    };
    CHARFORMAT2 plain;
    // The same mask with fewer effects switches bold and protection off again, in case appended
    // text takes on the format of the heading before it.
    plain.dwMask = header.dwMask;
    plain.dwEffects = CFE_AUTOBACKCOLOR;
    write("%%  Always:\n", header);
    write("door->Open();\n\n", plain);
    write("%%  After:\n", header);
    write("x", plain);
    // Without this the undo below could reach back into the text written as preparation.
    edit.EmptyUndoBuffer();
    edit.SetFocus();
    const CString before = textOf(edit);

    const int second = edit.LineIndex(1), third = edit.LineIndex(3);
    // Positions are caught on both sides of a heading's edges: Backspace at second and Delete at
    // second - 1 would each remove the protected line break before the plain line. A selection
    // that merely includes protected text is refused too. Each row relies on the text being
    // unchanged by the one before.
    const struct {
        int start, end;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
    } refused[] = {
        {0, 0, Qt::Key_A, {}},
        {0, 0, Qt::Key_Return, {}},
        {2, 2, Qt::Key_A, {}},
        {2, 2, Qt::Key_Delete, {}},
        {second, second, Qt::Key_Backspace, {}},
        {0, -1, Qt::Key_Delete, {}},
        {0, -1, Qt::Key_X, Qt::ControlModifier},
        {third, third, Qt::Key_Return, {}},
        {0, 3, Qt::Key_V, Qt::ControlModifier},
        {second - 1, second - 1, Qt::Key_Delete, {}},
    };
    QApplication::clipboard()->setText("pasted");
    for (const auto& test : refused) {
        edit.SetSel(test.start, test.end);
        gui::key(edit, test.key, test.modifiers);
        EXPECT_EQ(textOf(edit), before) << test.start << " " << test.key;
    }

    edit.SetSel(second, second);
    // Colouring what is typed is nothing that Undo would have to take back first.
    CHARFORMAT2 blue;
    blue.dwMask = CFM_COLOR;
    blue.crTextColor = RGB(0, 0, 255);
    for (const char* letter : {"m", "y", " "}) {
        gui::type(edit, letter);
        int caret = 0, end = 0;
        edit.GetSel(caret, end);
        // Colouring needs a selection of its own, so the caret is saved before and put back after
        // it. Otherwise the next letter would replace the selected seven characters.
        edit.SetSel(second, second + 7);
        edit.SetSelectionCharFormat(blue);
        edit.SetSel(caret, end);
    }
    EXPECT_EQ(edit.GetLine(1), "my door->Open();");
    gui::picture(edit, "richedit");
    // One undo has to take back the three letters together, though a colour change came after each
    // of them.
    gui::key(edit, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(textOf(edit), before);
    int caret = 0, end = 0;
    edit.GetSel(caret, end);
    EXPECT_EQ(caret, second);

    EXPECT_EQ(edit.GetLineCount(), 5);
    EXPECT_EQ(edit.LineFromChar(second + 3), 1);
    // LineLength takes a character position and not a line number; "door->Open();" has 13
    // characters.
    EXPECT_EQ(edit.LineLength(second), 13);
    EXPECT_GT(edit.GetCharPos(second).y, edit.GetCharPos(0).y);
}

// As after login.
TEST_F(ControlsTest, AnEmptyClipboardPastesNothing) {
    CRichEditCtrl rich;
    CEdit lines, line;
    make(rich, ES_MULTILINE, 1, {10, 10, 390, 60});
    make(lines, ES_MULTILINE, 2, {10, 70, 390, 120});
    make(line, 0, 3, {10, 130, 390, 160});
    // This clipboard holds no format at all, which is different from holding a text of no length.
    // The clipboard takes ownership of the object.
    QApplication::clipboard()->setMimeData(new QMimeData);
    for (CWnd* const field : std::initializer_list<CWnd*>{&rich, &lines, &line}) {
        field->SetWindowText("text");
        field->SetFocus();
        gui::key(*field, Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(textOf(*field), "text");
    }
}

// A list of completions takes no keys from the field that it belongs to.
TEST_F(ControlsTest, PopupsLeaveTheFocus) {
    CEdit edit;
    make(edit, 0, 1);
    edit.SetFocus();
    CWnd popup;
    CListCtrl list;
    ASSERT_TRUE(popup.CreateEx(0, nullptr, nullptr, WS_POPUP | WS_BORDER, {50, 60, 200, 160}, &owner, 0));
    list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SINGLESEL, {0, 0, 150, 100},
                &popup, 1);
    list.InsertColumn(0, "Type", LVCFMT_LEFT, 150);
    list.InsertItem(0, "FSM_Switch");
    list.SetItemState(0, LVIS_SELECTED, LVIS_SELECTED);
    popup.ShowWindow(SW_SHOW);
    gui::settle();
    EXPECT_TRUE(list.IsWindowVisible());
    // Neither showing the popup nor selecting a row in its list may take the focus from the edit.
    EXPECT_EQ(CWnd::GetFocus(), &edit);
}

TEST_F(ControlsTest, StatusBarsHaveParts) {
    CStatusBarCtrl bar;
    make(bar, 0, 9, {0, 270, 400, 300});
    // These are right edges: the first part ends at 150 and -1 stretches the second to the end of
    // the bar. Valid parts are therefore 0 and 1, and SetText on 2 fails.
    const int edges[] = {150, -1};
    bar.SetParts(2, edges);
    EXPECT_TRUE(bar.SetText("Ln 1", 0));
    EXPECT_TRUE(bar.SetText("hint", 1));
    EXPECT_FALSE(bar.SetText("none", 2));
    EXPECT_EQ(bar.GetText(1), "hint");
}

} // namespace
