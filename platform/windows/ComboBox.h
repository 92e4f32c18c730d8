#pragma once

#include "platform/windows/Control.h"

class QComboBox;

inline constexpr DWORD CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3;
inline constexpr int CB_ERR = -1;

// A list that drops down, with CBS_DROPDOWN under a field to type in. The height that a combo box is given is
// that of its open list.
class CComboBox : public CControl {
    DECLARE_DYNAMIC(CComboBox)

public:
    int GetCount() const;
    int AddString(const char* text);               // its index
    int InsertString(int index, const char* text); // -1: at the end
    void ResetContent();

    int GetCurSel() const; // -1 when there is none
    int SetCurSel(int index);
    int FindStringExact(int after, const char* text) const; // letter case does not count
    int GetLBText(int index, CString& text) const;          // its length

    UINT_PTR GetItemData(int index) const;
    int SetItemData(int index, UINT_PTR data);
    void SetMinVisibleItems(int count); // of the open list, if it has as many

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    QString widgetText() const override;
    void setWidgetText(const QString& text) override;

private:
    QComboBox* box() const;
};
