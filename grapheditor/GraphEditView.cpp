/*
 * Turns commands, mouse and keys into changes of the T_GraphEdit that m_graph points to, and tells
 * the host through edited(). Commands change the curve and then call changed(), which repaints and
 * reports at once. A press goes through startDrag(), moves change the node and set m_hasEdited,
 * and the loss of the mouse capture ends the drag and reports it. Painting and the mouse handlers
 * build a short-lived GraphPlot to convert between pixels and places on the curve.
 */
#include "grapheditor/GraphEditView.h"

#include "grapheditor/GraphPlot.h"
#include "platform/mfc/Exception.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/ColorDialog.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

IMPLEMENT_DYNCREATE(CGraphEditView, CView)

BEGIN_MESSAGE_MAP(CGraphEditView, CView)
ON_WM_LBUTTONDOWN()
ON_WM_LBUTTONUP()
ON_WM_LBUTTONDBLCLK()
ON_WM_RBUTTONDOWN()
ON_WM_RBUTTONUP()
ON_WM_MOUSEMOVE()
ON_WM_CAPTURECHANGED()
ON_WM_KEYDOWN()
ON_COMMAND(ID_EDIT_COPY, &CGraphEditView::OnEditCopy)
ON_COMMAND(ID_EDIT_PASTE, &CGraphEditView::OnEditPaste)
ON_UPDATE_COMMAND_UI(ID_EDIT_PASTE, &CGraphEditView::OnUpdateEditPaste)
END_MESSAGE_MAP()

void CGraphEditView::setGraph(T_GraphEdit* graph) {
    // Has to come first: ReleaseCapture sends WM_CAPTURECHANGED before it returns, so the edit of
    // a drag is reported while m_graph still names the old curve. With m_none in place of null,
    // m_graph is never null.
    endDrag();
    m_graph = graph ? graph : &m_none;
    Invalidate();
}

void CGraphEditView::changed() {
    // Cleared before endDrag(), since OnCaptureChanged would otherwise report the drag too and the
    // host would hear of two edits.
    m_hasEdited = false; // the command's edit takes that of the drag along
    endDrag();
    Invalidate();
    edited();
}

void CGraphEditView::OnDraw(CDC* dc) { GraphPlot(*m_graph, *dc).draw(); }

// --------------------------------------------------------------------------------------------- operations

bool CGraphEditView::canZoom(float factor, int step) const {
    // The zoom stays within -16 and 16, and no node in any layer may fall outside the new range:
    // with a range of 0 to 1 and a value of 0.75, halving is refused.
    if (std::abs(m_graph->valueZoom + step) > 16) return false;
    const float low = m_graph->valueRange[0] * factor, high = m_graph->valueRange[1] * factor;
    return std::all_of(m_graph->nodes.begin(), m_graph->nodes.end(), [&](const T_GraphEditNode& node) {
        return std::all_of(node.values, node.values + m_graph->layerCount,
                           [&](float value) { return value >= low && value <= high; });
    });
}

// Both ends are multiplied, so -1 to 1 becomes -2 to 2. The factor and the step have to match, 2
// with 1 and 0.5 with -1, or valueZoom no longer tells how far the range was scaled.
void CGraphEditView::scaleRange(float factor, int step) {
    for (float& end : m_graph->valueRange) end *= factor;
    m_graph->valueZoom += step;
}

void CGraphEditView::zoom(float factor, int step) {
    if (!canZoom(factor, step)) return;
    scaleRange(factor, step);
    changed();
}

void CGraphEditView::OnHalveSampleRate() {
    if (m_graph->sampleRate <= 2) return;
    // An odd rate rounds down, and 3 would become 1 without the lower bound.
    m_graph->sampleRate = std::max(m_graph->sampleRate / 2, 2);
    changed();
}

void CGraphEditView::OnDoubleSampleRate() {
    if (m_graph->sampleRate >= m_maximumSampleRate) return;
    m_graph->sampleRate = std::min(m_graph->sampleRate * 2, m_maximumSampleRate);
    changed();
}

void CGraphEditView::OnToggleCurveType() {
    m_graph->curveType = m_graph->curveType == 0;
    changed();
}

void CGraphEditView::OnToggleValueLabels() {
    m_graph->showValueLabels = !m_graph->showValueLabels;
    changed();
}

void CGraphEditView::OnToggleFilledNodes() {
    m_graph->filledNodes = !m_graph->filledNodes;
    changed();
}

void CGraphEditView::OnNextGridResolution() { setGridResolution((m_graph->gridResolution + 1) % 5); }

void CGraphEditView::setGridResolution(int resolution) {
    m_graph->gridResolution = std::clamp(resolution, 0, 4);
    changed();
}

void CGraphEditView::OnReset() {
    m_graph->reset();
    changed();
}

bool CGraphEditView::canDeleteNode() const {
    // Also false for -1, no selection, and for any curve of fewer than three nodes.
    return m_graph->selectedNode > 0 && m_graph->selectedNode < m_graph->nodes.count() - 1;
}

void CGraphEditView::OnDeleteNode() {
    if (!canDeleteNode()) return;
    m_graph->nodes.remove(*m_graph->getSelectedNode());
    // The old index would now stand for the node that followed, or for none.
    m_graph->selectedNode = -1;
    changed();
}

void CGraphEditView::OnChooseColor() {
    T_GraphEditNode* const node = m_graph->getSelectedNode();
    if (!node || !m_graph->colourMode) return;
    const auto channel = [node](int layer) {
        return static_cast<int>(std::clamp(node->values[layer], 0.f, 255.f));
    };
    CColorDialog dialog(RGB(channel(0), channel(1), channel(2)), this);
    if (dialog.DoModal() != IDOK) return;
    const COLORREF color = dialog.GetColor();
    node->values[0] = GetRValue(color);
    node->values[1] = GetGValue(color);
    // The loop doubles a range that ends at 50 twice for a channel of 200. The limit of 16 also
    // ends it where the range ends at 0 or below and doubling cannot help. One changed() then
    // covers the colour and all steps.
    node->values[2] = GetBValue(color);
    // What lies beyond the range would not count.
    const float brightest = *std::max_element(node->values, node->values + 3);
    while (brightest > m_graph->valueRange[1] && m_graph->valueZoom < 16) scaleRange(2, 1);
    changed();
}

void CGraphEditView::OnUpdateZoomIn(CCmdUI* ui) { ui->Enable(canZoom(0.5f, -1)); }
void CGraphEditView::OnUpdateZoomOut(CCmdUI* ui) { ui->Enable(canZoom(2, 1)); }
void CGraphEditView::OnUpdateHalveSampleRate(CCmdUI* ui) { ui->Enable(m_graph->sampleRate > 2); }
void CGraphEditView::OnUpdateDoubleSampleRate(CCmdUI* ui) {
    ui->Enable(m_graph->sampleRate < m_maximumSampleRate);
}
void CGraphEditView::OnUpdateToggleCurveType(CCmdUI* ui) { ui->SetCheck(m_graph->curveType != 0); }
void CGraphEditView::OnUpdateToggleValueLabels(CCmdUI* ui) { ui->SetCheck(m_graph->showValueLabels != 0); }
void CGraphEditView::OnUpdateToggleFilledNodes(CCmdUI* ui) { ui->SetCheck(m_graph->filledNodes != 0); }
void CGraphEditView::OnUpdateDeleteNode(CCmdUI* ui) { ui->Enable(canDeleteNode()); }
void CGraphEditView::OnUpdateChooseColor(CCmdUI* ui) {
    ui->Enable(m_graph->colourMode && m_graph->selectedNode != -1);
}

// ---------------------------------------------------------------------------------------------- clipboard

UINT CGraphEditView::clipboardFormat() const {
    // Windows gives the same number for the same name in every program, so the title in the name
    // decides which graphs can exchange curves.
    CString name;
    name.Format("Zorvel Particle Editor 'Graph %s'", m_graph->title.GetString());
    return m_graph->clipboardFormat = RegisterClipboardFormat(name);
}

void CGraphEditView::OnEditCopy() {
    const platform::GlobalMemory record = m_graph->copyToGlobalMemory();
    // Until SetClipboardData takes the record it belongs to this method, which has to free it when
    // the clipboard is not available.
    if (!OpenClipboard()) return platform::freeGlobal(record);
    EmptyClipboard();
    SetClipboardData(clipboardFormat(), record);
    CloseClipboard();
}

void CGraphEditView::OnUpdateEditPaste(CCmdUI* ui) {
    ui->Enable(IsClipboardFormatAvailable(clipboardFormat()));
}

void CGraphEditView::OnEditPaste() {
    if (!OpenClipboard()) return;
    // The memory stays the clipboard's and is not freed here. The exception is caught inside, so
    // that CloseClipboard() is reached and other programs can use the clipboard again.
    if (const platform::GlobalMemory memory = GetClipboardData(clipboardFormat())) {
        try {
            m_graph->pasteFromGlobalMemory(memory);
            changed();
        } catch (CException*) { // what another version of the program has copied changes nothing
        }
    }
    CloseClipboard();
}

// -------------------------------------------------------------------------------------------------- mouse

void CGraphEditView::startDrag(const GraphPlot& plot, int index, CPoint point) {
    m_graph->selectedNode = index;
    Invalidate();
    const T_GraphEditNode* const node = m_graph->getSelectedNode();
    // An index of -1 only clears the selection; no drag starts and the mouse is not captured.
    if (!node) return;
    m_dragging = true;
    m_moved = false;
    m_pressed = point;
    // With the node at pixel (100, 50) and a press at (103, 48) the grip is (3, -2). OnMouseMove
    // subtracts it, so the node does not jump to the mouse.
    m_grip = point - plot.pixelOf({node->x, node->values[m_graph->activeLayer]});
    SetCapture();
}

void CGraphEditView::endDrag() {
    // The flags are left to OnCaptureChanged, so a drag ends the same way when another window
    // takes the mouse.
    if (m_dragging) ReleaseCapture();
}

void CGraphEditView::OnCaptureChanged(CWnd*) {
    m_dragging = false;
    // The flag is reset before the host is called, so whatever edited() does, the same drag is not
    // reported again.
    if (std::exchange(m_hasEdited, false)) edited();
}

void CGraphEditView::OnLButtonDown(UINT, CPoint point) {
    CClientDC dc(this);
    const GraphPlot plot(*m_graph, dc);
    startDrag(plot, plot.nodeAt(point), point);
}
void CGraphEditView::OnLButtonUp(UINT, CPoint) { endDrag(); }
// Goes through the virtual method, so a host's override gets both buttons.
void CGraphEditView::OnRButtonDown(UINT flags, CPoint point) { OnLButtonDown(flags, point); }
void CGraphEditView::OnRButtonUp(UINT, CPoint) { endDrag(); }

// The curves of the other layers keep their values there.
void CGraphEditView::OnLButtonDblClk(UINT flags, CPoint point) {
    CClientDC dc(this);
    const GraphPlot plot(*m_graph, dc);
    auto [x, value] = plot.positionOf(point);
    if (plot.nodeAt(point) != -1 || x < m_graph->xRange[0] || x > m_graph->xRange[1]) {
        OnLButtonDown(flags, point);
        return;
    }
    auto& nodes = m_graph->nodes;
    // Between the ends the new node keeps a pixel away from them. Left or right of them x is used
    // as it is, and the node becomes the new end.
    const int last = nodes.count() - 1;
    if (last > 0 && x >= nodes[0].x && x <= nodes[last].x) x = xBetween(x, nodes[0].x, nodes[last].x, plot);
    // Room for three layers, so layerCount must not exceed 3.
    float values[3] = {};
    for (int layer = 0; layer != m_graph->layerCount; ++layer) values[layer] = m_graph->evaluate(layer, x);
    values[m_graph->activeLayer] = withinRange(value);
    const T_GraphEditNode* const added = m_graph->addNode(x, values[0], values[1], values[2]);
    startDrag(plot, static_cast<int>(std::distance(nodes.begin(), nodes.at(*added))), point);
    // The new node counts as an edit even if the mouse does not move before the button goes up.
    m_hasEdited = true;
}

float CGraphEditView::withinRange(float value) const {
    // Unlike std::clamp this is also defined for a range whose ends are reversed; the result is
    // then the first end.
    return std::max(m_graph->valueRange[0], std::min(value, m_graph->valueRange[1]));
}

// The curve ends in its first and last node. One in the same place would hide them, and be the end instead: a
// pixel stays free.
float CGraphEditView::xBetween(float x, float low, float high, const GraphPlot& plot) const {
    x = std::max(low, std::min(x, high));
    const auto& nodes = m_graph->nodes;
    // The width of one pixel along x. With neighbours at 0 and 10, ends at 0 and 100 and a pixel
    // of 0.5, x may lie from 0.5 to 10. If the ends leave no room for this, x is merely kept
    // between the neighbours.
    const float pixel = plot.positionOf({1, 0}).x - plot.positionOf({0, 0}).x;
    low = std::max(low, nodes[0].x + pixel);
    high = std::min(high, nodes[nodes.count() - 1].x - pixel);
    return low <= high ? std::clamp(x, low, high) : x;
}

// Between its neighbours, and the ends of the curve only up and down.
void CGraphEditView::OnMouseMove(UINT, CPoint point) {
    T_GraphEditNode* const node = m_graph->getSelectedNode();
    if (!m_dragging || !node) return; // a host's command may have changed the curve
    constexpr int tremble = 2;        // of a hand that only clicks
    // Once set it stays set, so a node that was really moved can also be put back to within two
    // pixels of the press.
    m_moved |= std::abs(point.x - m_pressed.x) > tremble || std::abs(point.y - m_pressed.y) > tremble;
    if (!m_moved) return;

    CClientDC dc(this);
    const GraphPlot plot(*m_graph, dc);
    const auto [x, value] = plot.positionOf(point - m_grip);
    auto& nodes = m_graph->nodes;
    const int index = m_graph->selectedNode;
    if (index > 0 && index < nodes.count() - 1)
        node->x = xBetween(x, nodes[index - 1].x, nodes[index + 1].x, plot);
    node->values[m_graph->activeLayer] = withinRange(value);
    m_hasEdited = true;
    Invalidate();
}

// --------------------------------------------------------------------------------------------------- keys

void CGraphEditView::OnKeyDown(UINT key, UINT repeats, UINT flags) {
    // Another layer or node would otherwise become the one that the mouse is moving.
    if (m_dragging) return;
    int& layer = m_graph->activeLayer;
    int& node = m_graph->selectedNode;
    // The remainders wrap around: with three layers, going up from 0 gives (0 + 3 - 1) % 3 = 2.
    // From no selection, -1, right leads to the first node and left to the last. Without nodes the
    // arrows fall through to CView.
    const int layers = m_graph->layerCount, nodes = m_graph->nodes.count();
    const bool control = GetKeyState(VK_CONTROL) < 0;
    if (control ? key == VK_DOWN : key == VK_TAB)
        layer = (layer + 1) % layers;
    else if (control && key == VK_UP)
        layer = (layer + layers - 1) % layers;
    else if (!control && key >= '1' && key < '1' + static_cast<UINT>(layers))
        layer = static_cast<int>(key - '1');
    else if (control && key == VK_RIGHT && nodes)
        node = (node + 1) % nodes;
    else if (control && key == VK_LEFT && nodes)
        node = (std::max(node, 0) + nodes - 1) % nodes;
    else
        return CView::OnKeyDown(key, repeats, flags);
    // Choosing a layer or node is no edit, so the host is not told.
    Invalidate();
}
