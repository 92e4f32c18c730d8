#pragma once

#include "platform/windows/Dialog.h"

class CComboBox;
namespace Q7T {
struct Settings;
}

// Asks at the start of the program how the engine is to draw: its drivers, and what they offer.
class CQ7TestDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    // What is chosen goes into the settings, whichever button ends the dialog.
    explicit CQ7TestDlg(Q7T::Settings& settings, CWnd* parent = nullptr);
    static void addTemplate();

private:
    BOOL OnInitDialog() override;
    void OnDestroy();
    void OnDriverChosen();
    CComboBox& listOf(int id) const;

    Q7T::Settings& m_settings;
};
