#pragma once

#include "curvelib/GraphEdit.h"
#include "platform/windows/View.h"

class GraphPlot;

// Shows a curve and lets people edit it with mouse and keys. Hosts derive their own, give it a curve and lead
// their menu commands to the operations.
//
// A press selects a node of the active layer, which then follows the mouse; a double click adds one. Tab and
// 1 to 3 choose the layer, the arrow keys with Ctrl go through layers and nodes.
class CGraphEditView : public CView {
    DECLARE_DYNCREATE(CGraphEditView)
    DECLARE_MESSAGE_MAP()

public:
    // The view does not own its curve. Until there is one it shows an empty one.
    void setGraph(T_GraphEdit* graph);
    T_GraphEdit* getGraph() const { return m_graph; }

    void OnZoomIn() { zoom(0.5f, -1); } // along the values
    void OnZoomOut() { zoom(2, 1); }
    void OnHalveSampleRate();
    void OnDoubleSampleRate();
    void OnToggleCurveType();
    void OnToggleValueLabels();
    void OnToggleFilledNodes();
    void OnNextGridResolution();
    void setGridResolution(int resolution); // 0 to 4
    void OnReset();
    void OnDeleteNode();  // the selected one, unless it is the first or the last
    void OnChooseColor(); // of the selected node, in a graph whose layers are red, green and blue
    // A curve can be pasted into graphs of the same title.
    void OnEditCopy();
    void OnEditPaste();

    void OnUpdateZoomIn(CCmdUI* ui);
    void OnUpdateZoomOut(CCmdUI* ui);
    void OnUpdateHalveSampleRate(CCmdUI* ui);
    void OnUpdateDoubleSampleRate(CCmdUI* ui);
    void OnUpdateToggleCurveType(CCmdUI* ui);
    void OnUpdateToggleValueLabels(CCmdUI* ui);
    void OnUpdateToggleFilledNodes(CCmdUI* ui);
    void OnUpdateDeleteNode(CCmdUI* ui);
    void OnUpdateChooseColor(CCmdUI* ui);
    void OnUpdateEditPaste(CCmdUI* ui);

protected:
    // For hosts: the user has changed the curve or how it is shown. A drag counts once, when it ends.
    virtual void edited() {}

    void OnDraw(CDC* dc) override;

    virtual void OnLButtonDown(UINT flags, CPoint point); // and of the right button
    void OnLButtonUp(UINT flags, CPoint point);
    void OnLButtonDblClk(UINT flags, CPoint point);
    void OnRButtonDown(UINT flags, CPoint point);
    void OnRButtonUp(UINT flags, CPoint point);
    void OnMouseMove(UINT flags, CPoint point);
    void OnCaptureChanged(CWnd* window);
    void OnKeyDown(UINT key, UINT repeats, UINT flags);

    int m_maximumSampleRate = 256;

private:
    bool canZoom(float factor, int step) const;
    void scaleRange(float factor, int step);
    void zoom(float factor, int step);
    bool canDeleteNode() const;
    void changed(); // by a command, which ends a drag
    UINT clipboardFormat() const;

    float withinRange(float value) const;
    float xBetween(float x, float low, float high, const GraphPlot& plot) const;
    void startDrag(const GraphPlot& plot, int index, CPoint point); // of a node, or -1 for none
    void endDrag();

    T_GraphEdit m_none{"", 1, 0, 0, [](T_GraphEdit*) {}, 0, 0, 0};
    T_GraphEdit* m_graph = &m_none;

    bool m_dragging = false, m_moved = false, m_hasEdited = false;
    CPoint m_pressed;
    CSize m_grip; // from the node's middle to where it was pressed
};
