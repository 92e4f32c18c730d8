#pragma once

#include "kavro/document/CharacterGroups.h"
#include "kavro/framework/Command.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/windows/ListCtrl.h"

class MFC_GroupValidator : public MFC_TextInputValidator {
public:
    explicit MFC_GroupValidator(const KV_Document& document) : m_document(document) {}
    bool validate(const std::string& text, std::string& error) override;

private:
    const KV_Document& m_document;
};

// The groups of a level. Every button changes the level at once.
class MFC_AICharacterGroupsDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    MFC_AICharacterGroupsDlg(KV_Document& document, KV_UndoRecords& records, CWnd* parent = nullptr);
    const CString& getSelectedGroup() const { return m_selected; } // when it was closed; empty for none

    static void addTemplate(); // at the start of the program

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override { OnOK(); } // there is nothing to give up
    void OnAdd();
    void OnRename();
    void OnDelete();

private:
    void fill(const CString& selected);
    CString selected() const;
    // A group that people have made; tells the user when it is none. Empty without a selected row, too.
    CString selectedOwn(const char* refusal) const;
    bool askName(const char* title, CString& name);

    KV_Document& m_document;
    KV_UndoRecords& m_records;
    CListCtrl m_list;
    CString m_selected;
};

// Opens the dialog, and shows the groups as they are then in the property sheet that it was opened from.
class KV_ManageAICharacterGroupsCommand : public KV_Command {
public:
    KV_ManageAICharacterGroupsCommand() : KV_Command("Manage AI Character Groups") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};
