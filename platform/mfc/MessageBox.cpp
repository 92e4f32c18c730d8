/*
 * Splits a style number into buttons, icon and default button, asks through platform::messageBox,
 * and turns the answer back into an ID number.
 */
#include "platform/mfc/MessageBox.h"

#include "platform/services/MessageBox.h"

#include <algorithm>
#include <vector>

int AfxMessageBox(const char* text, unsigned style) {
    using namespace platform;
    struct Layout {
        Buttons buttons;
        std::vector<Answer> answers; // in the order of the box
    };
    // The order matters: the lowest four bits of the style are the index, from MB_OK at 0 to
    // MB_RETRYCANCEL at 5.
    static const Layout layouts[] = {
        {Buttons::Ok, {Answer::Ok}},
        {Buttons::OkCancel, {Answer::Ok, Answer::Cancel}},
        {Buttons::AbortRetryIgnore, {Answer::Abort, Answer::Retry, Answer::Ignore}},
        {Buttons::YesNoCancel, {Answer::Yes, Answer::No, Answer::Cancel}},
        {Buttons::YesNo, {Answer::Yes, Answer::No}},
        {Buttons::RetryCancel, {Answer::Retry, Answer::Cancel}},
    };
    // Indexed by the next four bits, so MB_ICONQUESTION (0x20) finds entry 2.
    static constexpr Icon icons[] = {Icon::None, Icon::Error, Icon::Question, Icon::Warning,
                                     Icon::Information};

    // Values beyond a table's end take its last entry. The style 0x124 gives YesNo (4), the
    // question icon (2) and answer 1, No, as the default.
    const Layout& layout = layouts[std::min<unsigned>(style & 0xF, std::size(layouts) - 1)];
    const std::size_t defaultButton = std::min<std::size_t>(style >> 8 & 0xF, layout.answers.size() - 1);
    const Icon icon = icons[std::min<unsigned>(style >> 4 & 0xF, std::size(icons) - 1)];

    switch (messageBox({text, "", layout.buttons, icon, layout.answers[defaultButton]})) {
    case Answer::Ok:
        return IDOK;
    case Answer::Cancel:
        return IDCANCEL;
    case Answer::Abort:
        return IDABORT;
    case Answer::Retry:
        return IDRETRY;
    case Answer::Ignore:
        return IDIGNORE;
    case Answer::Yes:
        return IDYES;
    case Answer::No:
        return IDNO;
    }
    return IDOK;
}
