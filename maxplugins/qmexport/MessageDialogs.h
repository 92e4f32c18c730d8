#pragma once

#include "maxplugins/qmexport/Resources.h"
#include "platform/windows/Dialog.h"

class QMAboutDialog : public CDialog {
public:
    QMAboutDialog() : CDialog(AboutDialog) {}
};

// Shows what an export has to say, line by line.
class QMExportInfoDialog : public CDialog {
public:
    explicit QMExportInfoDialog(CWnd* parent = nullptr) : CDialog(ExportInfoDialog, parent) {}

    CString text;

private:
    BOOL OnInitDialog() override {
        SetDlgItemText(ExportInfoText, text);
        return CDialog::OnInitDialog();
    }
};
