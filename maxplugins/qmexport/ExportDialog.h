#pragma once

#include "maxplugins/qmexport/ExportSettings.h"
#include "platform/max/Controls.h"
#include "platform/windows/Dialog.h"

// Asks what is to be exported, and how. Its settings come from the file of the last export and go back there
// when the user has said OK.
class QMExportDialog : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    explicit QMExportDialog(const std::string& configurationFolder, CWnd* parent = nullptr);
    ~QMExportDialog() override;

    ExportSettings settings;
    int lastSampleRate = 0; // of the last export, where the dialog offers the scene's; 0 before the first one
    int startFrame = 0, endFrame = 0, loopToFrame = 0; // set them before the dialog is shown

private:
    enum Spinner { Rotation, Position, Rescale, SampleRate, Start, End, LoopTo, SpinnerCount };

    BOOL OnInitDialog() override;
    void OnOK() override;
    void DoDataExchange(CDataExchange* dx) override;

    LRESULT OnSpinnerChange(WPARAM id, LPARAM spinner);
    void OnInterpolation();
    void enable(); // what has a meaning with the other settings
    bool isChecked(int id) const;

    std::string m_fileName;
    max::ISpinnerControl* m_spinners[SpinnerCount] = {};
    bool m_savesOnClose = false;
};
