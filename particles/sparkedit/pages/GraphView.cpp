/*
 * Shows one curve of a particle or emitter in its own window and passes the user's edits to the
 * document. Mouse presses and the mapped commands go ahead only once the document's finishTyping()
 * has agreed. Around an undo, finish() notes the layer and node in use, and setObject() puts them
 * back on the curve of the object's successor. Keys open the numeric entry or scale the frame,
 * whose title names the object and the curve.
 */
#include "particles/sparkedit/pages/GraphView.h"

#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/pages/NumericNodeEdit.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <cmath>
#include <utility>

IMPLEMENT_DYNCREATE(CGraphView, CGraphEditView)
IMPLEMENT_DYNCREATE(CGraphFrame, CGraphEditFrame)

BEGIN_MESSAGE_MAP(CGraphView, CGraphEditView)
ON_WM_KEYDOWN()
ON_WM_KEYUP()
ON_COMMAND(PSE_GRAPH_ZOOM_IN, &CGraphView::edit<&CGraphView::OnZoomIn>)
ON_COMMAND(PSE_GRAPH_ZOOM_OUT, &CGraphView::edit<&CGraphView::OnZoomOut>)
ON_COMMAND(PSE_GRAPH_NODE_TEXTS, &CGraphView::edit<&CGraphView::OnToggleValueLabels>)
ON_COMMAND(PSE_GRAPH_NODE_FILLING, &CGraphView::edit<&CGraphView::OnToggleFilledNodes>)
ON_COMMAND(PSE_GRAPH_GRID_RESOLUTION, &CGraphView::edit<&CGraphView::OnNextGridResolution>)
ON_COMMAND(PSE_GRAPH_CURVE, &CGraphView::edit<&CGraphView::OnToggleCurveType>)
ON_COMMAND(PSE_GRAPH_FEWER_SAMPLES, &CGraphView::edit<&CGraphView::OnHalveSampleRate>)
ON_COMMAND(PSE_GRAPH_MORE_SAMPLES, &CGraphView::edit<&CGraphView::OnDoubleSampleRate>)
ON_COMMAND(PSE_GRAPH_NODE_COLOR, &CGraphView::edit<&CGraphView::OnChooseColor>)
ON_COMMAND(PSE_GRAPH_RESET, &CGraphView::edit<&CGraphView::OnReset>)
ON_COMMAND(ID_EDIT_PASTE, &CGraphView::edit<&CGraphView::OnEditPaste>)
ON_COMMAND(ID_EDIT_CLEAR, &CGraphView::edit<&CGraphView::OnDeleteNode>)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_ZOOM_IN, &CGraphView::OnUpdateZoomIn)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_ZOOM_OUT, &CGraphView::OnUpdateZoomOut)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_NODE_TEXTS, &CGraphView::OnUpdateToggleValueLabels)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_NODE_FILLING, &CGraphView::OnUpdateToggleFilledNodes)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_CURVE, &CGraphView::OnUpdateToggleCurveType)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_FEWER_SAMPLES, &CGraphView::OnUpdateHalveSampleRate)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_MORE_SAMPLES, &CGraphView::OnUpdateDoubleSampleRate)
ON_UPDATE_COMMAND_UI(PSE_GRAPH_NODE_COLOR, &CGraphView::OnUpdateChooseColor)
ON_UPDATE_COMMAND_UI(ID_EDIT_CLEAR, &CGraphView::OnUpdateDeleteNode)
END_MESSAGE_MAP()

void CGraphView::showGraph(PSE_Base& object, std::size_t index) {
    // Neither pointer nor curve outlives an undo. The index does, and lets setObject() find the
    // same curve in the new object.
    m_object = &object;
    m_index = index;
    setGraph(object.getGraphs()[index]);
}

// Ends a drag.
void CGraphView::finish() {
    setGraph(getGraph());
    // Noted here because setObject() gets a different graph, which knows nothing of the user's
    // selection.
    m_layer = getGraph()->activeLayer;
    m_node = getGraph()->selectedNode;
    m_nodeCount = getGraph()->nodes.count();
}

void CGraphView::setObject(PSE_Base& object) {
    // Must come first: from here on getGraph() is the new curve, to which the layer and node are
    // applied.
    showGraph(object, m_index);
    getGraph()->activeLayer = m_layer;
    // With node 3 of 5 selected and 4 nodes after the undo, index 3 could be a different node, so
    // the selection is not restored.
    if (m_nodeCount == getGraph()->nodes.count()) getGraph()->selectedNode = m_node; // or it is another one
    GetParentFrame()->OnUpdateFrameTitle(TRUE); // it may have another name
}

CEditorDoc& CGraphView::document() const { return static_cast<CEditorDoc&>(*GetDocument()); }

void CGraphView::edited() { document().curveEdited(); }

template <void (CGraphEditView::*Command)()> void CGraphView::edit() {
    // Wraps a command of the base so that each entry of the message map gets the same check. When
    // finishTyping() returns false, the command does not run at all.
    if (document().finishTyping()) (this->*Command)();
}

void CGraphView::OnLButtonDown(UINT flags, CPoint point) {
    // Checked before the base sees the press, so that no drag starts while a field refuses.
    if (document().finishTyping()) CGraphEditView::OnLButtonDown(flags, point);
}

void CGraphView::OnKeyDown(UINT key, UINT repeats, UINT flags) {
    // Remembered for OnKeyUp(), which would otherwise scale a second time for the same stroke.
    m_hasScaled = scaleFrame(key);
    if (m_hasScaled) return;
    // GetKeyState() is negative while a key is down, so this is N without Ctrl; Ctrl+N goes to the
    // base.
    if (key == 'N' && GetKeyState(VK_CONTROL) >= 0)
        enterNumbers();
    else
        CGraphEditView::OnKeyDown(key, repeats, flags);
}

// While Ctrl and Alt are held, X11 keeps it to itself that such a key is pressed, and tells only of its
// release.
void CGraphView::OnKeyUp(UINT key, UINT repeats, UINT flags) {
    // If the press was seen and has scaled, this only clears the flag. If it never arrived, the
    // flag is false and the release does the scaling.
    if (!std::exchange(m_hasScaled, false)) scaleFrame(key);
    CGraphEditView::OnKeyUp(key, repeats, flags);
}

void CGraphView::enterNumbers() {
    // A drag under way ends first, so that the dialog starts from settled values.
    finish();
    if (!document().finishTyping()) return;
    T_GraphEditNode* const node = getGraph()->getSelectedNode();
    if (!node) {
        AfxMessageBox("No node selected");
        return;
    }
    // The dialog keeps references to graph and node, and on OK writes straight into the node.
    // Cancel leaves it as it was, so nothing is reported then.
    CNumericNodeEdit dialog(*getGraph(), *node, this);
    if (dialog.DoModal() != IDOK) return;
    // The view has no part in what the dialog writes, so it is redrawn and the document told by
    // hand.
    Invalidate();
    edited();
}

bool CGraphView::scaleFrame(UINT key) {
    if (GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) >= 0 || (key != VK_ADD && key != VK_SUBTRACT))
        return false;
    // The factors undo each other up to rounding: a width of 401 grows to 602 and shrinks back to
    // 401.
    const double factor = key == VK_ADD ? 1.5 : 1 / 1.5;
    CFrameWnd* const frame = GetParentFrame();
    CRect place;
    frame->GetWindowRect(place);
    // SWP_NOMOVE makes the two zeros meaningless: the upper left corner stays in place.
    frame->SetWindowPos(nullptr, 0, 0, static_cast<int>(std::lround(place.Width() * factor)),
                        static_cast<int>(std::lround(place.Height() * factor)),
                        SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    return true;
}

// --------------------------------------------------------------------------------------------------- frame

void CGraphFrame::OnUpdateFrameTitle(BOOL addToTitle) {
    // Set by closing(). From then on neither the view nor its object is asked for a name.
    if (m_keepsTitle) return;
    CGraphEditFrame::OnUpdateFrameTitle(addToTitle);
    const auto* const view = dynamic_cast<CGraphView*>(GetActiveView());
    // Before showGraph() there is no object, and the title of the base stays.
    if (!view || !view->getObject()) return;
    // An object "Sparks" with a curve "Size" gives "Sparks: Size".
    SetWindowText(view->getObject()->name + ": " + view->getGraph()->title);
}
