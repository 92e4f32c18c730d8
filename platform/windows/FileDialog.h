#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Types.h"

#include <vector>

class CWnd;

inline constexpr DWORD OFN_OVERWRITEPROMPT = 0x00000002, OFN_HIDEREADONLY = 0x00000004,
                       OFN_ALLOWMULTISELECT = 0x00000200, OFN_FILEMUSTEXIST = 0x00001000,
                       OFN_EXPLORER = 0x00080000, OFN_ENABLESIZING = 0x00800000;

// Asks for a file to open, or for a name to save under.
class CFileDialog {
public:
    // `filter` has pairs of a name and its patterns: "Levels|*.lv2;*.lvl|All Files (*.*)|*.*||". A name that
    // is saved without an ending gets `defaultEnding`.
    explicit CFileDialog(BOOL open, const char* defaultEnding = nullptr, const char* fileName = nullptr,
                         DWORD flags = OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, const char* filter = nullptr,
                         CWnd* parent = nullptr);

    struct {
        CString lpstrTitle;      // the desktop has one of its own
        CString lpstrInitialDir; // unless the file name has a folder
        DWORD Flags;
    } m_ofn;

    int DoModal(); // IDOK or IDCANCEL

    // What was chosen, with folders, as the system writes names.
    CString GetPathName() const { return m_paths.empty() ? m_fileName : m_paths.front(); }
    const std::vector<CString>& GetPathNames() const { return m_paths; } // with OFN_ALLOWMULTISELECT

private:
    BOOL m_open;
    CString m_defaultEnding, m_fileName, m_filter;
    CWnd* m_parent;
    std::vector<CString> m_paths;
};
