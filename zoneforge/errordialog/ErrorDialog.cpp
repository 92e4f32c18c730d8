/*
 * Shows a text in a read-only box with two buttons, from a template that is built in code.
 */
#include "zoneforge/errordialog/ErrorDialog.h"

#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Resource.h"

namespace zoneforge {

enum : UINT { errorDialog = 71101, errorText = 1002 }; // far from the dialogs of the program that uses it

static UINT addTemplate() {
    // Control 1002 must match errorText. Buttons 1 and 2 are IDOK and IDCANCEL, which end the
    // dialog by default.
    resources<DialogTemplate>().add(errorDialog, R"~(
        DIALOG "zoneforge Error Window", 340, 271
        EDITTEXT 1002, 7, 7, 326, 236, ES_MULTILINE | ES_READONLY
        DEFPUSHBUTTON "OK", 1, 107, 250, 50, 14
        PUSHBUTTON "Open in &Editor", 2, 171, 250, 61, 14
    )~");
    return errorDialog;
}

ErrorDialog::ErrorDialog(const std::string& text) : CDialog(addTemplate()), m_text(text) {}

BOOL ErrorDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    // The edit box exists only from here on, so m_text keeps the text until then.
    SetDlgItemText(errorText, m_text.c_str());
    return TRUE;
}

} // namespace zoneforge
