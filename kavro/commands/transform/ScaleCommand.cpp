/*
 * Asks for percentages and stretches the selected meshes about one common pivot, all in one undo
 * step. The command chooses the pivot, runs the dialog with the values of the last time, and turns
 * the confirmed values into a factor for each axis. The same search for meshes decides whether the
 * command is available, which refusal is shown and what gets scaled.
 */
#include "kavro/commands/transform/ScaleCommand.h"

#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>

enum : UINT { scaleDialog = 162, uniformBox = 1047 };
// Indexed by axis, X, Y, Z. The field of X has the highest number, so the order here must not be
// sorted.
static constexpr int axisBoxes[] = {1041, 1042, 1043}, percentFields[] = {1046, 1044, 1045};

// --- the dialog

BEGIN_MESSAGE_MAP(MFC_ScaleSelectionDlg, CDialog)
ON_BN_CLICKED(uniformBox, &MFC_ScaleSelectionDlg::onCheck)
ON_BN_CLICKED(1041, &MFC_ScaleSelectionDlg::onCheck)
ON_BN_CLICKED(1042, &MFC_ScaleSelectionDlg::onCheck)
ON_BN_CLICKED(1043, &MFC_ScaleSelectionDlg::onCheck)
ON_EN_CHANGE(1046, &MFC_ScaleSelectionDlg::onPercentChange)
END_MESSAGE_MAP()

void MFC_ScaleSelectionDlg::addTemplate() {
    resources<DialogTemplate>().add(scaleDialog, R"~(
        DIALOG "Scale selection"
        CHECKBOX "Uniform", 1047
        GROUPBOX "Percent" {
            CHECKBOX "X", 1041; EDITTEXT 1046
            CHECKBOX "Y", 1042; EDITTEXT 1044
            CHECKBOX "Z", 1043; EDITTEXT 1045
        }
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
}

MFC_ScaleSelectionDlg::MFC_ScaleSelectionDlg(const Values& values, CWnd* parent)
    : CDialog(scaleDialog, parent), m_values(values) {}

// FALSE tells Windows that the focus was set here; with TRUE it would go to the first control
// instead. The base class comes first, as it fills the controls.
BOOL MFC_ScaleSelectionDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    enableFields();
    GetDlgItem(percentFields[0])->SetFocus();
    return FALSE;
}

// Runs in both directions, filling the controls and reading them. The limits hold for all three
// fields, even disabled ones, and keep out zero and negative sizes: factors lie between 0.01 and
// 10000.
void MFC_ScaleSelectionDlg::DoDataExchange(CDataExchange* dx) {
    CDialog::DoDataExchange(dx);
    DDX_Check(dx, uniformBox, m_values.uniform);
    for (int axis = 0; axis < 3; ++axis) {
        DDX_Check(dx, axisBoxes[axis], m_values.scales[axis]);
        DDX_Text(dx, percentFields[axis], m_values.percent[axis]);
        DDV_MinMax(dx, m_values.percent[axis], 1, 1000000);
    }
}

void MFC_ScaleSelectionDlg::enableFields() {
    for (int axis = 0; axis < 3; ++axis) {
        GetDlgItem(axisBoxes[axis])->EnableWindow(!m_values.uniform);
        GetDlgItem(percentFields[axis])->EnableWindow(m_values.uniform ? axis == 0 : m_values.scales[axis]);
    }
}

void MFC_ScaleSelectionDlg::onCheck() {
    // When a field holds no valid number UpdateData fails, and the fields stay enabled as they
    // were.
    if (UpdateData(TRUE)) enableFields();
}

// One number counts for all axes: the others follow it while it is typed.
void MFC_ScaleSelectionDlg::onPercentChange() {
    // Only the first field is in the message map, so setting the other two does not call this
    // again.
    if (!m_values.uniform) return;
    CString text;
    GetDlgItemText(percentFields[0], text);
    SetDlgItemText(percentFields[1], text);
    SetDlgItemText(percentFields[2], text);
}

// Uniform with 50 in the first field gives (0.5, 0.5, 0.5). Otherwise an axis that is not ticked
// keeps 1: 200 for X, Y not ticked and 50 for Z give (2, 1, 0.5).
M_Vector3d MFC_ScaleSelectionDlg::getFactors() const {
    M_Vector3d factors;
    for (int axis = 0; axis < 3; ++axis)
        factors[axis] = m_values.uniform        ? m_values.percent[0] / 100
                        : m_values.scales[axis] ? m_values.percent[axis] / 100
                                                : 1;
    return factors;
}

// --- the command

static std::vector<KV_LevelEntityMesh*> findMeshes(const MFC_KavroDoc& document) {
    std::vector<KV_LevelEntityMesh*> meshes;
    for (KV_LevelEntity* entity : document.accessSelection()->getEntities())
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
            mesh && !KV_HierarchyUtils::getParentPrefab(mesh, false))
            meshes.push_back(mesh);
    return meshes;
}

bool KV_ScaleSelectionCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getActiveEntity() && mayMoveSelectedRooms() &&
           !findMeshes(*document).empty();
}

const char* KV_ScaleSelectionCommand::getRefusal() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // With nothing selected, or with meshes that could be scaled, the reason lies elsewhere. Past
    // this point there is a selection without a single mesh to scale.
    if (!document || document->accessSelection()->getCount() == 0 || !findMeshes(*document).empty())
        return whySelectionDoesNotTurn();
    const bool isClosed =
        std::ranges::any_of(document->accessSelection()->getEntities(),
                            [](const auto* entity) { return entity->getEntityId() == KV_TYPE_PREFAB; });
    return isClosed ? "A closed prefab keeps its size: open it first (R)."
                    : "Only what was drawn in the editor can be scaled.";
}

KV_CommandResult KV_ScaleSelectionCommand::execute(KV_CommandParams*) {
    // Outlives the call, so the dialog opens with what was last confirmed. Cancel leaves it
    // untouched.
    static MFC_ScaleSelectionDlg::Values last;
    // The dialog lets events through, which pick anew.
    const M_Vector3d pivot = KV_SelectionTransformer::choosePivot();
    MFC_ScaleSelectionDlg dialog(last);
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    last = dialog.getValues();
    const M_Vector3d factors = dialog.getFactors();

    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const M_Matrix4x3d frame(document.getGrid()->basis, document.getGrid()->origin);
    const bool inGridSpace = KV_EditSettings::instance().getGridCoordinateSpace();
    const KV_UndoScope step(document.getUndoStack(), this);
    document.getUndoStack()->pushSelectionUndo();
    // Searched after the dialog has closed, so no list of meshes is held while events run. Each
    // mesh gets its undo operation before it is scaled, and the world pivot is converted into its
    // own space.
    for (KV_LevelEntityMesh* mesh : findMeshes(document)) {
        document.getUndoStack()->push(createMeshChangeUndo(mesh));
        mesh->scale(factors, mesh->worldToObject(pivot), inGridSpace ? &frame : nullptr);
    }
    return KV_DOCUMENT_CHANGED;
}
