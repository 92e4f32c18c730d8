#pragma once

#include "kavro/framework/Command.h"
#include "outside/maths/Matrix4x3.h"
#include "platform/windows/Dialog.h"

// Shows a placement as numbers, to be edited.
class MFC_Matrix4x3ViewerDlg : public CDialog {
public:
    explicit MFC_Matrix4x3ViewerDlg(const M_Matrix4x3d& matrix, CWnd* parent = nullptr);
    const M_Matrix4x3d& getMatrix() const { return m_matrix; }

    static void addTemplate(); // at the start of the program

protected:
    void DoDataExchange(CDataExchange* dx) override;

private:
    M_Matrix4x3d m_matrix;
};

// How the first selected entity stands in its parent's space.
class KV_MatrixViewCommand : public KV_Command {
public:
    KV_MatrixViewCommand() : KV_Command("View Rotation and Position Matrix") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
