#pragma once

#include "platform/windows/Control.h"

class QListWidget;

inline constexpr DWORD LBS_SORT = 2;
inline constexpr int LB_ERR = -1;

// A list of texts of which one can be selected.
class CListBox : public CControl {
    DECLARE_DYNAMIC(CListBox)

public:
    int GetCount() const;
    int AddString(const char* text);               // its index, where the order puts it with LBS_SORT
    int InsertString(int index, const char* text); // -1: at the end
    void ResetContent();
    int GetCurSel() const; // -1 when there is none
    int SetCurSel(int index);
    void GetText(int index, CString& text) const;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;

private:
    QListWidget* list() const;
};
