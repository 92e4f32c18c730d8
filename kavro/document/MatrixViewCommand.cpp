/*
 * Shows the rotation and position of the first selected entity in a dialog and moves the entity to
 * what was entered. The dialog edits its own copy of the matrix, so nothing in the level changes
 * before the command has checked the result. The checks come first, then the undo step, then the
 * move.
 */
#include "kavro/document/MatrixViewCommand.h"

#include "kavro/edits/ObjectMoveUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/LevelEntity.h"

#include <cmath>

// The edit fields of the template must be numbered from firstField without a gap, three to a row,
// since DoDataExchange() reckons row and column from the number.
enum : int { matrixDialog = 231, firstField = 1100 };

void MFC_Matrix4x3ViewerDlg::addTemplate() {
    resources<DialogTemplate>().add(matrixDialog, R"~(
        DIALOG "Matrix"
        GROUPBOX "Rotation" {
            CTEXT "X"; CTEXT "Y"; CTEXT "Z"
            EDITTEXT 1100; EDITTEXT 1101; EDITTEXT 1102
            EDITTEXT 1103; EDITTEXT 1104; EDITTEXT 1105
            EDITTEXT 1106; EDITTEXT 1107; EDITTEXT 1108
        }
        GROUPBOX "Translation" {
            EDITTEXT 1109; EDITTEXT 1110; EDITTEXT 1111
        }
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
}

MFC_Matrix4x3ViewerDlg::MFC_Matrix4x3ViewerDlg(const M_Matrix4x3d& matrix, CWnd* parent)
    : CDialog(matrixDialog, parent), m_matrix(matrix) {}

void MFC_Matrix4x3ViewerDlg::DoDataExchange(CDataExchange* dx) {
    CDialog::DoDataExchange(dx);
    // Fields 0 to 8 are the rotation, 9 to 11 the translation. Field 7, with the number 1107, is
    // row 2, column 1.
    for (int i = 0; i < 12; ++i) {
        double& value = m_matrix[i / 3][i % 3];
        // Six decimals are shown, so 0.70710678 appears as 0.707107. The entry is compared with
        // this rounded value, not with the exact one, which would seem changed each time.
        const double shown = std::round(value * 1e6) / 1e6;
        double entered = shown;
        DDX_Text(dx, firstField + i, entered);
        if (entered != shown) value = entered; // what nobody touches stays exact
    }
}

// The transposed matrix times the matrix is the identity for a rotation, here within 0.001. Two
// entries of 0.707 in a column give 0.999698 and pass; two of 0.7 give 0.98 and fail. The negated
// comparison also refuses values that are not numbers.
static bool isRotation(const M_Matrix3d& matrix) {
    const M_Matrix3d difference = matrix.transposed() * matrix - M_Matrix3d();
    for (const M_Vector3d& row : difference.rows)
        for (int column = 0; column < 3; ++column)
            if (!(std::abs(row[column]) <= 0.001)) return false;
    return matrix.determinant() > 0; // else it mirrors, which turns a mesh inside out
}

bool KV_MatrixViewCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // The count is tested before front(), which must not be called on an empty list.
    return document && document->accessSelection()->getCount() > 0 &&
           document->accessSelection()->getEntities().front()->getParent(); // the level itself stands still
}

KV_CommandResult KV_MatrixViewCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LevelEntity* const entity = document.accessSelection()->getEntities().front();
    const M_Matrix4x3d old(entity->getRotation(), entity->getPosition());
    MFC_Matrix4x3ViewerDlg dialog(old);
    // An unchanged matrix ends here, before the check for a rotation, so looking at a placement
    // brings no error message and no undo step.
    if (dialog.DoModal() != IDOK || dialog.getMatrix() == old) return KV_DONE;
    M_Matrix4x3d placement = dialog.getMatrix();
    if (!isRotation(placement.rotation)) {
        AfxMessageBox("Invalid rotation matrix.", MB_OK | MB_ICONERROR);
        return KV_DONE;
    }
    // Numbers like 0.707 are rounded, and would shrink what they turn.
    if (placement.rotation != old.rotation) placement.rotation.orthonormalize();
    if (!mayMoveWithAllBelow(entity)) {
        AfxMessageBox(whyRoomsStay, MB_OK | MB_ICONERROR);
        return KV_DONE;
    }
    // Nothing can be refused from here on, so a refusal leaves no undo step. prepare() gets the
    // store of that step before place() moves the entity.
    KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(this);
    KV_SelectionTransformer::instance().prepare(undo->getSaved());
    document.getUndoStack()->push(undo);
    KV_SelectionTransformer::instance().place(entity, placement);
    return KV_DOCUMENT_CHANGED;
}
