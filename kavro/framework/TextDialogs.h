#pragma once

#include "platform/windows/Dialog.h"

#include <string>
#include <vector>

class MFC_TextInputValidator {
public:
    virtual ~MFC_TextInputValidator() = default;
    // False, with the reason in `error`, keeps the dialog open.
    virtual bool validate(const std::string& text, std::string& error) = 0;
};

// Asks for a text.
class MFC_TextInputDlg : public CDialog {
public:
    MFC_TextInputDlg(const CString& title, const CString& prompt, const CString& text = "",
                     MFC_TextInputValidator* validator = nullptr, CWnd* parent = nullptr);
    const CString& getText() const { return m_text; }
    void setTextLimit(int characters) { m_limit = characters; }

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;

private:
    CString m_title, m_prompt, m_text;
    MFC_TextInputValidator* m_validator;
    int m_limit = 0; // 0: none
};

// Asks to choose one of several texts.
class MFC_TextSelDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    MFC_TextSelDlg(const CString& title, const CString& prompt, CWnd* parent = nullptr);
    // Without `selected` it begins with the first choice as given here, wherever that one is sorted to. With
    // an empty one nothing is chosen, and there is no "OK" until something is.
    void setChoices(const std::vector<CString>& choices, const char* selected = nullptr, bool sort = true);
    const CString& getSelection() const { return m_selection; }

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnChosen();

private:
    CString m_title, m_prompt, m_selection;
    std::vector<CString> m_choices;
};

// Shows a long report. "Open in &Editor" answers IDOK, "OK" IDCANCEL.
class ErrorDialog : public CDialog {
public:
    explicit ErrorDialog(const CString& text, CWnd* parent = nullptr);

protected:
    BOOL OnInitDialog() override;

private:
    CString m_text;
};

// The templates of these dialogs, for the start of the program.
void KV_addTextDialogs();

// Shows a report and, when the user wants it in an editor, writes it to a folder of this user and opens it.
void KV_showReport(const CString& text, const char* fileName);
