/*
 * Runs a small MDI program with a child window for each entry of curves. The constructor fills
 * that vector and gives the curves their first nodes; InitInstance then registers the texts, menu
 * and keys, loads the main frame and opens the windows. A menu item or key sends a command number,
 * which the message map of CurveView passes to handlers inherited from CGraphEditView, and these
 * work on the curve given by setGraph. The views edit the elements of curves in place, so the
 * vector must not grow, shrink or move while windows are open.
 */
#include "samples/curves/CurvesApp.h"

#include "grapheditor/GraphEditFrame.h"
#include "grapheditor/GraphEditView.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/StatusBar.h"

namespace {

// The commands count up from 1000, so zoomOut is 1001 and resetCurve 1009. The same numbers tie
// together the message map, the menu, the keys and the status texts. mainFrame is no command: it
// is the one number under which LoadFrame looks up what belongs to the frame.
enum {
    mainFrame = 128,
    zoomIn = 1000,
    zoomOut,
    halveSamples,
    doubleSamples,
    curveType,
    nodeTexts,
    nodeFilling,
    gridResolution,
    nodeColor,
    resetCurve
};

// Exists to give the inherited editor handlers command numbers of this program. It must be
// creatable at run time, because InitInstance hands over only its runtime class and the child
// frame makes the object.
class CurveView : public CGraphEditView {
    DECLARE_DYNCREATE(CurveView)
    DECLARE_MESSAGE_MAP()
};
// gridResolution and resetCurve have a handler but no update handler, so MFC leaves their menu
// items enabled whenever a CurveView is active. The other commands ask the view first.
IMPLEMENT_DYNCREATE(CurveView, CGraphEditView)

BEGIN_MESSAGE_MAP(CurveView, CGraphEditView)
ON_COMMAND(zoomIn, &CurveView::OnZoomIn)
ON_COMMAND(zoomOut, &CurveView::OnZoomOut)
ON_COMMAND(halveSamples, &CurveView::OnHalveSampleRate)
ON_COMMAND(doubleSamples, &CurveView::OnDoubleSampleRate)
ON_COMMAND(curveType, &CurveView::OnToggleCurveType)
ON_COMMAND(nodeTexts, &CurveView::OnToggleValueLabels)
ON_COMMAND(nodeFilling, &CurveView::OnToggleFilledNodes)
ON_COMMAND(gridResolution, &CurveView::OnNextGridResolution)
ON_COMMAND(nodeColor, &CurveView::OnChooseColor)
ON_COMMAND(resetCurve, &CurveView::OnReset)
ON_COMMAND(ID_EDIT_CLEAR, &CurveView::OnDeleteNode)
ON_UPDATE_COMMAND_UI(zoomIn, &CurveView::OnUpdateZoomIn)
ON_UPDATE_COMMAND_UI(zoomOut, &CurveView::OnUpdateZoomOut)
ON_UPDATE_COMMAND_UI(halveSamples, &CurveView::OnUpdateHalveSampleRate)
ON_UPDATE_COMMAND_UI(doubleSamples, &CurveView::OnUpdateDoubleSampleRate)
ON_UPDATE_COMMAND_UI(curveType, &CurveView::OnUpdateToggleCurveType)
ON_UPDATE_COMMAND_UI(nodeTexts, &CurveView::OnUpdateToggleValueLabels)
ON_UPDATE_COMMAND_UI(nodeFilling, &CurveView::OnUpdateToggleFilledNodes)
ON_UPDATE_COMMAND_UI(nodeColor, &CurveView::OnUpdateChooseColor)
ON_UPDATE_COMMAND_UI(ID_EDIT_CLEAR, &CurveView::OnUpdateDeleteNode)
END_MESSAGE_MAP()

class MainFrame : public CMDIFrameWnd {
    DECLARE_MESSAGE_MAP()

    CStatusBar m_status;

    // The base class goes first, since the status bar needs a created parent. The first step that
    // fails skips the rest, and -1 makes Windows give up creating the frame. The single
    // ID_SEPARATOR pane is the one in which MFC shows the idle message and the texts of menu
    // items.
    int OnCreate(CREATESTRUCT* create) {
        const UINT pane = ID_SEPARATOR;
        return CMDIFrameWnd::OnCreate(create) == 0 && m_status.Create(this) &&
                       m_status.SetIndicators(&pane, 1)
                   ? 0
                   : -1;
    }
};
BEGIN_MESSAGE_MAP(MainFrame, CMDIFrameWnd)
ON_WM_CREATE()
END_MESSAGE_MAP()

void addResources() {
    // The text under mainFrame names the frame. A text under a command number is the status bar's
    // help for that command, so it has to use the same number as the menu item.
    auto& texts = resources<CString>();
    texts.add(mainFrame, "Curves");
    texts.add(AFX_IDS_IDLEMESSAGE, "Double-click to add a node, drag to move it. Tab changes the layer.");
    texts.add(zoomIn, "Zoom into the graph by factor 2");
    texts.add(zoomOut, "Zoom out of the graph by factor 2");
    texts.add(curveType, "Switch curve representation that connects the nodes");
    texts.add(nodeTexts, "Toggle text describing exact node positions");
    texts.add(nodeFilling, "Toggle the filling of graph nodes");
    texts.add(gridResolution, "Cycle through different grid resolutions");

    // What follows \t is just a label. The key itself works through the accelerator table below,
    // so both have to be changed together.
    resources<MenuTemplate>().add(
        mainFrame, {{"&File", {{"E&xit", ID_APP_EXIT}}},
                    {"&Edit",
                     {{"&Copy\tCtrl+C", ID_EDIT_COPY},
                      {"&Paste\tCtrl+V", ID_EDIT_PASTE},
                      {"&Delete Node\tDel", ID_EDIT_CLEAR}}},
                    {"&Graph",
                     {{"Zoom &in\tNumpad +", zoomIn},
                      {"Zoom &out\tNumpad -", zoomOut},
                      {},
                      {"Node &Texts\tCtrl+T", nodeTexts},
                      {"Node &Filling\tCtrl+F", nodeFilling},
                      {"&Grid Resolution\tCtrl+G", gridResolution},
                      {"&Curve Representation\tCtrl+Q", curveType},
                      {},
                      {"&Fewer Samples\tCtrl+-", halveSamples},
                      {"&More Samples\tCtrl++", doubleSamples},
                      {"Node Co&lour...", nodeColor},
                      {},
                      {"&Reset\tCtrl+R", resetCurve}}},
                    {"&Window", {{"&Cascade", ID_WINDOW_CASCADE}, {"&Tile", ID_WINDOW_TILE_HORZ}}}});
    // With FVIRTKEY the letters are virtual key codes, so Caps Lock makes no difference. The
    // modifiers must match exactly, which is why doubleSamples has two entries for VK_OEM_PLUS: on
    // layouts where plus needs Shift, Ctrl and plus arrive with FSHIFT as well.
    constexpr BYTE key = FVIRTKEY, control = FVIRTKEY | FCONTROL;
    resources<AcceleratorTable>().add(mainFrame, {{control, 'C', ID_EDIT_COPY},
                                                  {control, 'V', ID_EDIT_PASTE},
                                                  {key, VK_DELETE, ID_EDIT_CLEAR},
                                                  {key, VK_ADD, zoomIn},
                                                  {key, VK_SUBTRACT, zoomOut},
                                                  {control, 'T', nodeTexts},
                                                  {control, 'F', nodeFilling},
                                                  {control, 'G', gridResolution},
                                                  {control, 'Q', curveType},
                                                  {control, VK_OEM_MINUS, halveSamples},
                                                  {control, VK_OEM_PLUS, doubleSamples},
                                                  {control | FSHIFT, VK_OEM_PLUS, doubleSamples},
                                                  {control, 'R', resetCurve}});
}

// setValueRange takes both bounds in one array, the lower one first.
void useRange(T_GraphEdit* graph, float low, float high) {
    const float range[] = {low, high};
    graph->setValueRange(range);
}

// Each node carries an upper and a lower value: at x = 0.2 they are 80 and 30. The third value is
// not needed and stays 0. The places run from 0 to 1, and the values must fit the range set first.
void resetRate(T_GraphEdit* graph) {
    useRange(graph, 0, 100);
    for (const auto& [x, most, least] : {std::tuple{0.f, 10.f, 5.f},
                                         {.2f, 80.f, 30.f},
                                         {.55f, 55.f, 40.f},
                                         {.8f, 70.f, 20.f},
                                         {1.f, 0.f, 0.f}})
        graph->addNode(x, most, least, 0);
}
// Uses all three values of a node, as red, green and blue from 0 to 255.
void resetColor(T_GraphEdit* graph) {
    useRange(graph, 0, 255);
    for (const auto& [x, red, green, blue] : {std::tuple{0.f, 255.f, 240.f, 190.f},
                                              {.3f, 255.f, 170.f, 40.f},
                                              {.7f, 200.f, 60.f, 20.f},
                                              {1.f, 60.f, 50.f, 50.f}})
        graph->addNode(x, red, green, blue);
}
// Uses just the first value, which may be negative here. Both Rotation curves start from these
// nodes.
void resetRotation(T_GraphEdit* graph) {
    useRange(graph, -180, 180);
    for (const auto& [x, angle] : {std::pair{0.f, 0.f}, {.25f, 120.f}, {.5f, -30.f}, {1.f, -150.f}})
        graph->addNode(x, angle, 0, 0);
}

} // namespace

CurvesApp::CurvesApp() : CWinApp("Curves") {
    constexpr COLORREF red = RGB(208, 32, 32), green = RGB(24, 144, 48), blue = RGB(32, 80, 208);
    // The number after the title agrees with how many values the reset function gives a node: 2, 3
    // and 1. The order matters too, as windows are opened in it and the test picks curves by
    // index. Two curves share the title Rotation so that there is a pair between which nodes can
    // be pasted.
    curves = {{"Emission Rate", 2, 0, 1, resetRate, blue, green, red},
              {"RGB Color", 3, 1, 0, resetColor, red, green, blue},
              {"Rotation", 1, 0, 0, resetRotation, blue, green, red},
              {"Rotation", 1, 0, 0, resetRotation, red, green, blue}};
    // Goes by reference, so that the elements themselves get their nodes and not copies. This
    // happens before a view can show them.
    for (T_GraphEdit& curve : curves) curve.reset();
}

BOOL CurvesApp::InitInstance() {
    // Has to come before LoadFrame, which looks up the title, menu and keys under mainFrame.
    addResources();
    auto* const frame = new MainFrame;
    m_pMainWnd = frame;
    if (!frame->LoadFrame(mainFrame)) return FALSE;
    frame->ShowWindow(SW_SHOW);
    for (T_GraphEdit& curve : curves) {
        // There is no document here, so the context names nothing but the class of view that the
        // child frame shall create.
        CCreateContext context;
        context.m_pNewViewClass = RUNTIME_CLASS(CurveView);
        auto* const window = new CGraphEditFrame;
        if (!window->Create(nullptr, curve.title, WS_CHILD | WS_OVERLAPPEDWINDOW,
                            CRect(CW_USEDEFAULT, 0, 0, 0), frame, &context))
            return FALSE;
        window->SetTitle(curve.title);
        window->InitialUpdateFrame(nullptr, TRUE);
        // InitialUpdateFrame has to run first, as it makes the new view the active one if there is
        // none yet. The cast relies on the class named in the context.
        static_cast<CurveView*>(window->GetActiveView())->setGraph(&curve);
    }
    // Tiling arranges the windows that exist, so it waits until the loop has opened them.
    frame->MDITile();
    return TRUE;
}
