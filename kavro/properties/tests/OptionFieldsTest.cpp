/*
 * Checks the rows of the property list by themselves, with a small made-up sheet in place of a
 * real one. The sheet offers the values of three objects row by row; the list merges them and
 * reports no value where they differ, until an edit gives one for all. On apply() the viewer first
 * checks the edited rows and calls applyOptions() only if they are valid, which the sheet's
 * counter makes visible. Further tests cover choices, validators and the way the Tab key takes.
 */
#include "SheetTest.h"

namespace {

// The values run on without gaps from 300 to 307; createOptions() relies on that when it adds the
// rows in a loop.
enum : int { Number = 300, Real, Text, Check, Choice, Colour, Thickness, Folder };

// Three objects with a row for each kind of value.
struct ThreeObjects : KV_Preferences {
    // Chosen so that 5 alone checks the box and 1 alone changes text and colour. Number, Text,
    // Check and Colour thus differ among the objects, while the remaining rows agree.
    std::vector<int> numbers{5, 7, 1};

    bool belongsToDocument() const override { return false; }
    bool createOptions(KV_PropertyViewer& viewer) override {
        MFC_PropertyCtrl& list = viewer.accessList();
        for (int id = Number; id <= Folder; ++id) list.addRow("   Row", id);
        const std::vector<CString> choices{"Oak", "Steel"};
        for (const int number : numbers) {
            list.addIntOption(Number, number, 0, 10);
            // The lower bound is excluded and the upper one included, so 0 is refused and 1
            // accepted.
            list.addRealOption(Real, 0.25, {0, 1, false, true});
            list.addTextOption(Text, number == 1 ? "b" : "a", [](int) { return false; });
            list.addCheckOption(Check, number == 5);
            list.addEnumOption(Choice, "Lead", choices);
            list.addColorOption(Colour, number == 1 ? RGB(255, 0, 0) : RGB(255, 255, 255));
            list.addRealOption(Thickness, 0.0001f, {0.0001f, 1});
            list.addFileOption(Folder, "levels\\old", {});
        }
        return true;
    }
    bool applyOptions(KV_PropertyViewer&) override {
        ++applied;
        return true;
    }
    int applied = 0;
};

class OptionFieldsTest : public SheetTest {
protected:
    OptionFieldsTest() {
        viewer.show(objects, false);
        gui::settle();
    }
    ~OptionFieldsTest() override { viewer.close(); } // before its sheet goes
    ThreeObjects objects;
};

TEST_F(OptionFieldsTest, WhatDiffersHasNoValueUntilItIsEdited) {
    int number = -1;
    CString text;
    bool check = false;
    COLORREF colour = 0;
    EXPECT_FALSE(list().getIntOption(Number, number));
    EXPECT_FALSE(list().getTextOption(Text, text));
    EXPECT_FALSE(list().getCheckOption(Check, check));
    EXPECT_FALSE(list().getColorOption(Colour, colour));
    // Needs this-> because the local CString of the same name hides the fixture's text().
    EXPECT_EQ(::testing::PrintToString(this->text(Number)), "\"---\"");
    EXPECT_FALSE(list().getTextOption(Number, text)) << "another kind";
    gui::picture(viewer.accessDialog(), "differing");

    type(Number, "7");
    click(Check);
    ASSERT_TRUE(viewer.apply());
    EXPECT_TRUE(list().getIntOption(Number, number) && number == 7);
    EXPECT_TRUE(list().getCheckOption(Check, check) && check);
    EXPECT_FALSE(list().isEdited(Real));
}

TEST_F(OptionFieldsTest, RefusesWhatIsNoValue) {
    const struct {
        int id;
        const char *typed, *complaint;
    } cases[] = {{Number, "11", "Value not valid!\nValue should be in range 0 to 10"},
                 {Number, "2x", "Value not valid!\nValue should be in range 0 to 10"},
                 {Number, "", "Insert a value!"},
                 {Number, "2 ", nullptr}, // as it comes from a spreadsheet
                 {Real, "0.1.2", "Invalid value!"},
                 {Real, "-", "Invalid value!"},
                 {Real, "0", "Invalid value!"}, // the bound itself is not allowed
                 {Real, "1 ", nullptr},
                 {Real, "0,5", nullptr},         // as many number pads type it
                 {Thickness, "0.0001", nullptr}, // although its bound is a little larger
                 {Thickness, "0.00009", "Invalid value!"}};
    for (const auto& [id, typed, complaint] : cases) {
        SCOPED_TRACE(typed);
        const testkit::Messages messages;
        objects.applied = 0;
        type(id, typed);
        // A case without a complaint must be accepted and reach the sheet once; one with a
        // complaint must not reach it at all.
        EXPECT_EQ(viewer.apply(), !complaint);
        EXPECT_EQ(objects.applied, complaint ? 0 : 1);
        EXPECT_EQ(messages.texts,
                  complaint ? std::vector<std::string>{complaint} : std::vector<std::string>());
        // Leaves a value that is valid in the tested rows, so that the next case can fail only by
        // its own text.
        type(id, "1");
    }
}

TEST_F(OptionFieldsTest, ChoicesAndValidators) {
    CString value;
    EXPECT_TRUE(list().getTextOption(Choice, value) && value == "Lead") << "though it is no choice";
    // Lead is no choice and takes an entry of its own at the front, which makes Steel number 2.
    // Brass further down is among its choices, so nothing is put in front and Tin is number 1.
    choose(Choice, 2);
    EXPECT_TRUE(list().getTextOption(Choice, value) && value == "Steel");

    list().resetOption(Choice); // as a command does that has changed what there is to choose
    list().addEnumOption(Choice, "Brass", {"Brass", "Tin"});
    choose(Choice, 1);
    EXPECT_TRUE(list().getTextOption(Choice, value) && value == "Tin");

    type(Text, "c"); // which its validator refuses
    EXPECT_FALSE(viewer.apply());
    // The refused text is dropped and the row shows again that the objects differ. With no edit
    // left, the second apply succeeds.
    EXPECT_EQ(text(Text), "---");
    EXPECT_TRUE(viewer.apply());
}

TEST_F(OptionFieldsTest, TabVisitsEveryRowAndThenTheButtons) {
    list().enableOption(Text, false);
    list().focusOption(Number);
    gui::settle();
    std::vector<int> visited;
    // The limit of 20 ends the walk should the focus go round in circles inside the list. The
    // first control outside it is still recorded, which is how the OK button comes last.
    for (CWnd* focused = CWnd::GetFocus(); focused && visited.size() < 20; focused = CWnd::GetFocus()) {
        visited.push_back(focused->GetDlgCtrlID());
        if (focused->GetParent() != &list()) break;
        gui::key(*focused, Qt::Key_Tab);
        gui::settle();
    }
    EXPECT_EQ(visited, (std::vector{int(Number), int(Real), int(Check), int(Choice), int(Colour),
                                    int(Thickness), int(Folder), int(IDOK)}));
}

} // namespace
