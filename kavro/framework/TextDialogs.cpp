/*
 * Provides three modal dialogs, for entering a text, choosing from a list and reading a report,
 * together with their templates. The constructors name a template only by its number, so
 * KV_addTextDialogs has to run before a dialog is opened. The first two take over the user's input
 * in OnOK, so cancelling leaves their earlier value. KV_showReport runs the third and can pass the
 * report on to an outside program.
 */
#include "kavro/framework/TextDialogs.h"

#include "platform/services/Files.h"
#include "platform/services/Process.h"
#include "platform/services/Text.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

// The controls count up from 1000 to 1003. The templates below repeat these numbers as digits, so
// both must change together.
enum {
    textInputDialog = 170,
    textSelectionDialog = 153,
    errorDialog = 228,
    promptText = 1000,
    inputField,
    choiceList,
    reportText
};

void KV_addTextDialogs() {
    auto& dialogs = resources<DialogTemplate>();
    dialogs.add(textInputDialog, R"~(
        DIALOG ""
        LTEXT "", 1000
        EDITTEXT 1001
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
    dialogs.add(textSelectionDialog, R"~(
        DIALOG ""
        LTEXT "", 1000
        COMBOBOX 1002, CBS_DROPDOWNLIST
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
    // The numbers are exchanged on purpose: "OK" has 2, which is IDCANCEL, so it closes just as
    // Escape does. Only the editor button gives IDOK, which KV_showReport waits for.
    dialogs.add(errorDialog, R"~(
        DIALOG "Error Window"
        EDITTEXT 1003, ES_MULTILINE | ES_READONLY
        DEFPUSHBUTTON "OK", 2; PUSHBUTTON "Open in &Editor", 1
    )~");
}

MFC_TextInputDlg::MFC_TextInputDlg(const CString& title, const CString& prompt, const CString& text,
                                   MFC_TextInputValidator* validator, CWnd* parent)
    : CDialog(textInputDialog, parent), m_title(title), m_prompt(prompt), m_text(text),
      m_validator(validator) {}

BOOL MFC_TextInputDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    SetWindowText(m_title);
    SetDlgItemText(promptText, m_prompt);
    SetDlgItemText(inputField, m_text);
    if (auto* const field = dynamic_cast<CEdit*>(GetDlgItem(inputField))) {
        field->SetSel(0, -1);
        field->SetFocus();
    }
    // FALSE keeps the focus set above; with TRUE Windows would set it to the default control
    // itself.
    return FALSE;
}

void MFC_TextInputDlg::OnOK() {
    CString text;
    GetDlgItemText(inputField, text);
    // Cut before validation, so that the validator judges the text that will be kept. A limit of 0
    // cuts nothing.
    if (m_limit > 0) text = text.Left(m_limit);
    std::string reason;
    if (m_validator && !m_validator->validate(std::string(text), reason)) {
        AfxMessageBox(reason.c_str(), MB_OK | MB_ICONERROR);
        // Without the base class's OnOK the dialog stays open, and the user can correct the text.
        return;
    }
    m_text = text;
    CDialog::OnOK();
}

BEGIN_MESSAGE_MAP(MFC_TextSelDlg, CDialog)
ON_CBN_SELCHANGE(choiceList, &MFC_TextSelDlg::OnChosen)
END_MESSAGE_MAP()

MFC_TextSelDlg::MFC_TextSelDlg(const CString& title, const CString& prompt, CWnd* parent)
    : CDialog(textSelectionDialog, parent), m_title(title), m_prompt(prompt.Left(50)) {}

void MFC_TextSelDlg::setChoices(const std::vector<CString>& choices, const char* selected, bool sort) {
    m_choices = choices;
    // The default is the first choice as passed, before sorting: from "b", "a" it is "b", though a
    // sorted list begins with "a".
    m_selection = selected ? CString(selected) : choices.empty() ? CString() : choices.front();
    if (sort)
        std::sort(m_choices.begin(), m_choices.end(),
                  [](const CString& a, const CString& b) { return a.CompareNoCase(b) < 0; });
}

BOOL MFC_TextSelDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    SetWindowText(m_title);
    SetDlgItemText(promptText, m_prompt);
    if (auto* const list = dynamic_cast<CComboBox*>(GetDlgItem(choiceList))) {
        for (const CString& choice : m_choices) list->AddString(choice);
        list->SetMinVisibleItems(15);
        // An empty selection selects nothing, while a name that is not in the list falls back to
        // the first entry, as -1 is raised to 0.
        list->SetCurSel(m_selection.IsEmpty() ? -1 : std::max(list->FindStringExact(-1, m_selection), 0));
        // OK stays disabled until OnChosen reports a choice. With an empty list that could never
        // happen, so the button is left alone.
        if (!m_choices.empty()) GetDlgItem(IDOK)->EnableWindow(list->GetCurSel() >= 0);
    }
    return TRUE;
}

void MFC_TextSelDlg::OnChosen() { GetDlgItem(IDOK)->EnableWindow(TRUE); }

void MFC_TextSelDlg::OnOK() {
    GetDlgItemText(choiceList, m_selection);
    CDialog::OnOK();
}

ErrorDialog::ErrorDialog(const CString& text, CWnd* parent) : CDialog(errorDialog, parent), m_text(text) {}

BOOL ErrorDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    SetDlgItemText(reportText, m_text);
    return TRUE;
}

void KV_showReport(const CString& text, const char* fileName) {
    if (text.IsEmpty() || ErrorDialog(text).DoModal() != IDOK) return;
    const std::string file = platform::privateTemporaryFolder("kavro") + "/" + fileName;
    std::ofstream stream(file, std::ios::binary);
    stream << platform::readable(text);
    // Closing flushes the file, so a failed write shows in the stream's state before the file is
    // opened.
    stream.close();
    if (!stream || !platform::openWithDesktop(file))
        AfxMessageBox(("Couldn't open " + file + ": " + platform::lastError()).c_str());
}
