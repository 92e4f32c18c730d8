/*
 * Carries the title, start folder and parent of a folder prompt; m_folder first holds the start
 * and, after IDOK, the choice.
 */
#pragma once

#include "platform/mfc/String.h"

class CWnd;

// Asks for a folder.
class CFolderDialog {
public:
    explicit CFolderDialog(const char* title, const char* folder = nullptr, CWnd* parent = nullptr)
        : m_title(title), m_folder(folder), m_parent(parent) {}

    int DoModal(); // IDOK or IDCANCEL
    const CString& GetPathName() const { return m_folder; }

private:
    CString m_title, m_folder;
    CWnd* m_parent;
};
