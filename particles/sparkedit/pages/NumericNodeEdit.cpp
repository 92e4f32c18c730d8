/*
 * Lets the user type the values of one curve node, a field for each layer, within the value range
 * of the graph. The dialog works on the caller's graph and node by reference, so both must outlive
 * it.
 */
#include "particles/sparkedit/pages/NumericNodeEdit.h"

#include "particles/sparkedit/pages/Fields.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Resource.h"

#include <algorithm>

static constexpr UINT dialogId = 153;
// Indexed by layer, so a graph may have three layers at most.
static constexpr int layerFields[] = {1099, 1100, 1101};

CNumericNodeEdit::CNumericNodeEdit(T_GraphEdit& graph, T_GraphEditNode& node, CWnd* parent)
    : CDialog(dialogId, parent), m_graph(graph), m_node(node) {}

// As wide as its title needs.
void CNumericNodeEdit::addTemplate() {
    // The ids must match layerFields. Buttons 1 and 2 are IDOK and IDCANCEL, which end the dialog.
    resources<DialogTemplate>().add(dialogId, R"~(
        DIALOG "Numeric Data Entry", 170, 84
        LTEXT "Layer 0", 65535, 7, 9, 36, 10; EDITTEXT 1099, 46, 7, 117, 14
        LTEXT "Layer 1", 65535, 7, 27, 36, 10; EDITTEXT 1100, 46, 25, 117, 14
        LTEXT "Layer 2", 65535, 7, 45, 36, 10; EDITTEXT 1101, 46, 43, 117, 14
        DEFPUSHBUTTON "OK", 1, 59, 64, 50, 14; PUSHBUTTON "Cancel", 2, 113, 64, 50, 14
    )~");
}

// All layers or none.
void CNumericNodeEdit::DoDataExchange(CDataExchange* dx) {
    // A copy takes the input: if layer 1 refuses, the exception skips the assignment below, and
    // layer 0 keeps its old value too.
    T_GraphEditNode node = m_node;
    for (int layer = 0; layer != m_graph.layerCount; ++layer)
        fields::exchange(dx, layerFields[layer], node.values[layer], m_graph.valueRange[0],
                         m_graph.valueRange[1]);
    if (dx->m_bSaveAndValidate) m_node = node;
}

BOOL CNumericNodeEdit::OnInitDialog() {
    CDialog::OnInitDialog();
    for (int layer = m_graph.layerCount; layer < 3; ++layer)
        GetDlgItem(layerFields[layer])->EnableWindow(FALSE);
    auto& field = dynamic_cast<CEdit&>(*GetDlgItem(layerFields[m_graph.activeLayer]));
    field.SetFocus();
    field.SetSel(0, -1);
    // FALSE keeps the focus set here; TRUE would move it to the first field.
    return FALSE;
}
