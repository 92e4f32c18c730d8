#pragma once

#include "platform/mfc/String.h"

class KV_PropertyViewer;

// A property sheet: fills the list with what it edits, and applies what has been edited. It remembers where
// its window stood.
class KV_Preferences {
public:
    virtual ~KV_Preferences() = default;

    virtual bool createOptions(KV_PropertyViewer& viewer) = 0;
    virtual bool applyOptions(KV_PropertyViewer& viewer) = 0; // false keeps the window open
    // Such a sheet closes with the document, and marks it as changed.
    virtual bool belongsToDocument() const { return true; }

    void restoreLayout(KV_PropertyViewer& viewer, bool fitHeightToRows);
    void storeLayout(KV_PropertyViewer& viewer); // for later runs, too, where it was read
    void writeLayout(const char* name) const;
    void readLayout(const char* name);

private:
    int x = 100, y = 100, width = 500, height = 350;
    int optionColumnWidth = 220, valueColumnWidth = 240;
    CString m_name; // of the section that holds these
};
