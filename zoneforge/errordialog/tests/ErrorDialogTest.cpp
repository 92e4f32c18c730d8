/*
 * Runs the dialog once for each button and expects DoModal's result to be that button.
 */
#include "zoneforge/errordialog/ErrorDialog.h"

#include "platform/windows/tests/Modal.h"

namespace {

TEST(ErrorDialog, ShowsTheListAndTellsWhatTheUserWants) {
    for (const int button : {IDOK, IDCANCEL}) { // the second one opens an editor
        zoneforge::ErrorDialog dialog("FATAL ERRORS\r\n\r\nToo large\r\n");
        EXPECT_EQ(gui::run(dialog,
                           [&] {
                               CString text;
                               // 1002 is the edit box of the template. Finding part of the text
                               // proves that it was filled before the press.
                               dialog.GetDlgItemText(1002, text);
                               EXPECT_GE(text.Find("Too large"), 0);
                               gui::press(dialog, button);
                           }),
                  button);
    }
}

} // namespace
