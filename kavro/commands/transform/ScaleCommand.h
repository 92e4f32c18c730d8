#pragma once

#include "kavro/commands/transform/SelectionCommands.h"
#include "platform/windows/Dialog.h"

// Stretches the selected meshes.
class KV_ScaleSelectionCommand : public KV_RoomMovingCommand {
public:
    KV_ScaleSelectionCommand() : KV_RoomMovingCommand("Scale", "Stretch the selected meshes") {}
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// How much, in percent: the same along all axes, or along those that are chosen.
class MFC_ScaleSelectionDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    struct Values {
        bool uniform = true;
        bool scales[3] = {true, true, true};
        double percent[3] = {100, 100, 100};
    };

    explicit MFC_ScaleSelectionDlg(const Values& values, CWnd* parent = nullptr);
    const Values& getValues() const { return m_values; }
    M_Vector3d getFactors() const;

    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange* dx) override;
    void onCheck();
    void onPercentChange();

private:
    void enableFields();

    Values m_values;
};
