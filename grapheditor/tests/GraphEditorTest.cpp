/*
 * Drives a graph view with simulated mouse, keys and commands, and then checks the graph that the
 * view edits in place. GraphEditorTest gives each test a fresh curve with four nodes and a window
 * on it. Window::at() asks GraphPlot for the pixel of a position or a node, so tests aim in units
 * of the graph and not in pixels. Window also counts the calls of edited(), by which a host hears
 * of changes. The last test stands apart: it puts the view into an MDI frame without a document.
 */
#include "grapheditor/GraphEditFrame.h"
#include "grapheditor/GraphEditView.h"
#include "grapheditor/GraphPlot.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/tests/Gui.h"

#include <QColorDialog>
#include <QTimer>

namespace {

// The layers differ: the first rises from 0 to 1, the second falls from 1 to 0 and the third stays
// at .5. Node 1 thus has the values .25, .75 and .5, which tests below rely on.
void resetNodes(T_GraphEdit* graph) {
    for (const float x : {0.f, .25f, .5f, 1.f}) graph->addNode(x, x, 1 - x, .5f);
}

T_GraphEdit curve(const char* title, int layers = 3) {
    T_GraphEdit graph(title, layers, 0, 0, resetNodes, RGB(200, 0, 0), RGB(0, 150, 0), RGB(0, 0, 200));
    graph.reset();
    return graph;
}

// A window with a curve, and where its nodes are on the screen.
struct Window : CGraphEditView {
    // Keeps only a reference, so the graph must outlive the window.
    explicit Window(T_GraphEdit& graph) : graph(graph) {
        Create(nullptr, "", WS_POPUP, CRect(0, 0, 600, 400), nullptr, 0);
        setGraph(&graph);
        gui::show(*this);
    }
    // MFC's view deletes itself here. These windows are members or locals, so that must not
    // happen.
    void PostNcDestroy() override {}
    void edited() override { ++edits; }

    // Makes a new plot for each call, so the answer fits the ranges and the window as they are
    // now, also after a zoom.
    CPoint at(float x, float value) {
        CClientDC dc(this);
        return GraphPlot(graph, dc).pixelOf({x, value});
    }
    // Reads the node's present place in the active layer. After a drag or a change of layer the
    // same call gives another pixel.
    CPoint at(int node) { return at(graph.nodes[node].x, graph.nodes[node].values[graph.activeLayer]); }

    // Takes the place of a menu item and records what an update handler says. A handler that never
    // calls Enable() leaves the command enabled, and -1 means that no check was set, which neither
    // 0 nor 1 could tell.
    struct Command : CCmdUI {
        void Enable(BOOL on) override { enabled = on; }
        void SetCheck(int state) override { checked = state; }
        BOOL enabled = TRUE;
        int checked = -1;
    };
    Command update(void (CGraphEditView::*update)(CCmdUI*)) {
        Command command;
        (this->*update)(&command);
        return command;
    }
    bool enables(void (CGraphEditView::*handler)(CCmdUI*)) { return update(handler).enabled; }

    T_GraphEdit& graph;
    int edits = 0;
};

// The order of the members matters: the window refers to the graph, so the graph is made first and
// destroyed last.
struct GraphEditorTest : testing::Test {
    T_GraphEdit graph = curve("Size");
    Window window{graph};

    // Looks at the first layer only. The mouse moves by whole pixels: in a window 400 pixels high,
    // one is at least 1/400 = .0025 of a range from 0 to 1, so a node can't land exactly where it
    // was sent.
    void expectNode(int index, float x, float value) {
        EXPECT_NEAR(graph.nodes[index].x, x, .003) << index;
        EXPECT_NEAR(graph.nodes[index].values[0], value, .003) << index;
    }
};

} // namespace

TEST_F(GraphEditorTest, ANodeFollowsTheMouseBetweenItsNeighbours) {
    // The press is 3 pixels right of the node and 2 below, and the release is off by as much. The
    // node must keep its distance from the mouse: 3 pixels are at least 3/600 = .005, more than
    // expectNode() forgives.
    gui::drag(window, window.at(1) + CSize(3, 2), window.at(.3f, .8f) + CSize(3, 2));
    expectNode(1, .3f, .8f);
    EXPECT_EQ(graph.nodes[1].values[1], .75f); // of another layer
    EXPECT_EQ(graph.selectedNode, 1);
    // Past the next node and above the range: x stops at the neighbour's .5 and the value at 1.
    gui::drag(window, window.at(1), window.at(.9f, 2));
    expectNode(1, .5f, 1);
    gui::drag(window, window.at(0), window.at(.2f, .6f)); // the ends stay where they are
    expectNode(0, 0, .6f);
    gui::drag(window, window.at(3), window.at(.7f, -1));
    expectNode(3, 1, 0);

    // A click, or a drag of nothing, changes nothing.
    const std::vector<float> before = {graph.nodes[1].x, graph.nodes[1].values[0]};
    // The mouse goes 2 pixels each way, too little for a drag. The comparison is exact, since even
    // a shift by a fraction of a pixel would be a change.
    gui::drag(window, window.at(1), window.at(1) + CSize(2, -2));
    EXPECT_EQ(before, (std::vector{graph.nodes[1].x, graph.nodes[1].values[0]}));
    // A press where no node stands drops the selection, and the drag after it neither moves nor
    // adds a node.
    gui::drag(window, window.at(.75f, .2f), window.at(.8f, .9f));
    EXPECT_EQ(graph.selectedNode, -1);
    EXPECT_EQ(graph.nodes.count(), 4);
}

TEST_F(GraphEditorTest, ADoubleClickAddsANodeThatCanBeDeletedAgain) {
    // Taken before the node is added. The double click sets a value in the active layer only; in
    // the others the node must take the value that the curve already had at .7.
    const float second = graph.evaluate(1, .7f), third = graph.evaluate(2, .7f);
    const CPoint place = window.at(.7f, .3f);
    // Windows sends a double click's first press as a plain one, so a click comes first here too.
    gui::click(window, place);
    gui::doubleClick(window, place);
    ASSERT_EQ(graph.nodes.count(), 5);
    // Nodes are in the order of x: 0, .25, .5, .7, 1. The new one is therefore number 3, and the
    // old end moves on to 4.
    EXPECT_EQ(graph.selectedNode, 3);
    expectNode(3, .7f, .3f);
    EXPECT_NEAR(graph.nodes[3].values[1], second, .003);
    EXPECT_NEAR(graph.nodes[3].values[2], third, .003);

    gui::doubleClick(window, place);    // there is one already
    gui::doubleClick(window, {2, 100}); // beside the graph
    EXPECT_EQ(graph.nodes.count(), 5);

    gui::click(window, place);
    EXPECT_TRUE(window.enables(&CGraphEditView::OnUpdateDeleteNode));
    window.OnDeleteNode();
    EXPECT_EQ(graph.nodes.count(), 4);
    // With four nodes again, 0 and 3 are the ends. They can be selected but not deleted, neither
    // through the command's state nor by calling the handler directly.
    for (const int end : {0, 3}) {
        gui::click(window, window.at(end));
        EXPECT_EQ(graph.selectedNode, end);
        EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateDeleteNode));
        window.OnDeleteNode();
    }
    EXPECT_EQ(graph.nodes.count(), 4);
}

// Where another node stands, the curve would not reach its own end any more.
TEST_F(GraphEditorTest, NodesKeepApartFromTheEndsOfTheCurve) {
    // An inner node may reach the x of another inner one, but must stop short of 1 here, and of 0
    // below.
    gui::drag(window, window.at(2), window.at(1.5f, .5f));
    EXPECT_LT(graph.nodes[2].x, 1);
    gui::drag(window, window.at(1), window.at(-.5f, .5f));
    EXPECT_GT(graph.nodes[1].x, 0);
    // Both double clicks add a node, 4 + 2 = 6, but beside the end and not on it. Had one taken
    // the end's place, evaluate() would give about .7 there instead of 0 or 1.
    for (const float x : {0.f, 1.f}) {
        const CPoint place = window.at(x, .7f);
        gui::click(window, place);
        gui::doubleClick(window, place);
    }
    EXPECT_EQ(graph.nodes.count(), 6);
    EXPECT_EQ(graph.evaluate(0, 0), 0);
    EXPECT_EQ(graph.evaluate(0, 1), 1);
}

TEST_F(GraphEditorTest, HostsHearOfEachEditOnce) {
    // Returns the count and sets it back to 0, so each check sees only the edits since the one
    // before.
    const auto edits = [&] { return std::exchange(window.edits, 0); };
    gui::press(window, window.at(1));
    // However many moves a drag has, the host hears of it once, at the release.
    gui::move(window, window.at(.3f, .6f));
    gui::move(window, window.at(.3f, .8f));
    EXPECT_EQ(edits(), 0);
    gui::release(window, window.at(.3f, .8f));
    EXPECT_EQ(edits(), 1);
    gui::click(window, window.at(1)); // only selects
    gui::key(window, Qt::Key_Tab);
    EXPECT_EQ(edits(), 0);
    const CPoint place = window.at(.7f, .2f);
    gui::click(window, place);
    gui::doubleClick(window, place);
    EXPECT_EQ(edits(), 1);
    window.OnDeleteNode();
    EXPECT_EQ(edits(), 1);
    window.OnDeleteNode(); // none is selected
    window.OnZoomIn();     // which the nodes do not allow
    EXPECT_EQ(edits(), 0);

    // The reset comes while the button is down. It ends the drag, so the release adds no second
    // edit.
    gui::press(window, window.at(1));
    gui::move(window, window.at(.3f, .5f));
    window.OnReset();
    gui::release(window, window.at(.3f, .5f));
    EXPECT_EQ(edits(), 1);
}

TEST_F(GraphEditorTest, TogglesShowTheirState) {
    // Each command is paired with the handler that shows its state. The loop needs all three
    // settings to be on in a new graph: it expects 1 before the toggle and 0 after.
    const struct {
        void (CGraphEditView::*toggle)();
        void (CGraphEditView::*update)(CCmdUI*);
    } toggles[] = {{&CGraphEditView::OnToggleCurveType, &CGraphEditView::OnUpdateToggleCurveType},
                   {&CGraphEditView::OnToggleValueLabels, &CGraphEditView::OnUpdateToggleValueLabels},
                   {&CGraphEditView::OnToggleFilledNodes, &CGraphEditView::OnUpdateToggleFilledNodes}};
    for (const auto& test : toggles) {
        EXPECT_EQ(window.update(test.update).checked, 1);
        (window.*test.toggle)();
        EXPECT_EQ(window.update(test.update).checked, 0);
    }
}

TEST_F(GraphEditorTest, ACommandDuringADragEndsIt) {
    gui::press(window, window.at(1));
    gui::key(window, Qt::Key_2); // is not for now
    EXPECT_EQ(graph.activeLayer, 0);
    // Deletes the node that is being dragged, so the old node 2 at (.5, .5) becomes node 1. If the
    // drag went on, the move below would take that one to (.6, .6).
    window.OnDeleteNode();
    gui::move(window, window.at(.6f, .6f));
    gui::release(window, window.at(.6f, .6f));
    EXPECT_EQ(graph.nodes.count(), 3);
    expectNode(1, .5f, .5f);
}

TEST_F(GraphEditorTest, KeysGoThroughLayersAndNodes) {
    // Each step starts from where the last one ended. Ctrl+Down goes from layer 2 round to 0 and
    // Ctrl+Up back again, while Up alone does nothing. Ctrl+Left with no node selected takes the
    // last, 3, and Ctrl+Right goes on from there to 0.
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        int layer, node;
    } steps[] = {
        {Qt::Key_Tab, {}, 1, -1},
        {Qt::Key_3, {}, 2, -1},
        {Qt::Key_Down, Qt::ControlModifier, 0, -1},
        {Qt::Key_Up, Qt::ControlModifier, 2, -1},
        {Qt::Key_Up, {}, 2, -1},
        {Qt::Key_1, {}, 0, -1},
        {Qt::Key_Left, Qt::ControlModifier, 0, 3},
        {Qt::Key_Right, Qt::ControlModifier, 0, 0},
        {Qt::Key_Left, Qt::ControlModifier, 0, 3},
        {Qt::Key_Left, Qt::ControlModifier, 0, 2},
    };
    for (const auto& step : steps) {
        gui::key(window, step.key, step.modifiers);
        EXPECT_EQ(graph.activeLayer, step.layer) << &step - steps;
        EXPECT_EQ(graph.selectedNode, step.node) << &step - steps;
    }
    graph.selectedNode = -1;
    gui::key(window, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_EQ(graph.selectedNode, 0);
    // What is drawn on top is what the mouse takes.
    gui::key(window, Qt::Key_2);
    // All three layers have node 2 at (.5, .5), on the same pixel. Only the active one, now the
    // second, may move.
    gui::drag(window, window.at(2), window.at(.5f, .1f));
    EXPECT_NEAR(graph.nodes[2].values[1], .1, .003);
}

TEST_F(GraphEditorTest, ZoomStopsAtTheNodesAndRatesAtTheirLimits) {
    // The highest node is at 1, the top of the range, so zooming in would cut it off.
    EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateZoomIn));
    window.OnZoomIn();
    EXPECT_EQ(graph.valueRange[1], 1);
    window.OnZoomOut();
    // Each step out doubles the top of the range, 1 to 2 to 4, and a step in halves it. valueZoom
    // counts the steps: it is 1 at a top of 2, and stops at 16 though 21 are asked for.
    window.OnZoomOut();
    EXPECT_EQ(graph.valueRange[1], 4);
    window.OnZoomIn();
    EXPECT_EQ(graph.valueRange[1], 2);
    EXPECT_EQ(graph.valueZoom, 1);
    for (int i = 0; i != 20; ++i) window.OnZoomOut();
    EXPECT_EQ(graph.valueZoom, 16);
    EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateZoomOut));

    // Twice 200 would be 400, but the rate stops at 256. Below, half of 3 is held at 2. At either
    // limit the command is disabled.
    graph.sampleRate = 200;
    window.OnDoubleSampleRate();
    EXPECT_EQ(graph.sampleRate, 256);
    EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateDoubleSampleRate));
    graph.sampleRate = 3;
    window.OnHalveSampleRate();
    EXPECT_EQ(graph.sampleRate, 2);
    EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateHalveSampleRate));
}

// Where the curve and the grid are found in the picture.
TEST_F(GraphEditorTest, ThePictureShowsTheCurveThroughItsNodesOnTheGrid) {
    graph.nodes.clear();
    // The nodes at .2 and .203 are less than two pixels apart, as .003 * 600 = 1.8, while the
    // value falls from .9 to .3: the curve is almost upright there.
    for (const auto& [x, value] : {std::pair{0.f, .1f}, {.2f, .9f}, {.203f, .3f}, {.6f, .7f}, {1.f, .2f}})
        graph.addNode(x, value, 0, 0);
    // With one layer and no numbers at the nodes, what is red in the picture is the first curve or
    // its nodes.
    graph.layerCount = 1;
    graph.showValueLabels = 0;
    // The curve is RGB(200, 0, 0). The limits also let in edge pixels mixed with white, as long as
    // the curve has a little more than half of them.
    const auto isCurve = [](QRgb color) { return qRed(color) > 150 && qGreen(color) < 120; };
    // Counts in a square of 2 * radius + 1 pixels a side: 81 pixels around a node, of which more
    // than 25 must be red, and 9 around a point of the curve, where 2 are enough.
    const auto redPixels = [&](const QImage& picture, CPoint center, int radius) {
        int count = 0;
        for (int y = -radius; y <= radius; ++y)
            for (int x = -radius; x <= radius; ++x)
                count += isCurve(picture.pixel(center.x + x, center.y + y));
        return count;
    };
    for (const int type : {0, 1}) {
        graph.curveType = type;
        const QImage picture = gui::picture(window, type ? "spline" : "polynomial");
        for (int node = 0; node != graph.nodes.count(); ++node)
            EXPECT_GT(redPixels(picture, window.at(node), 4), 25) << type << ' ' << node;
        for (const float x : {.1f, .35f, .5f, .8f})
            EXPECT_GE(redPixels(picture, window.at(x, graph.evaluate(0, x)), 1), 2) << type << ' ' << x;
    }

    constexpr QRgb grid = 0xFFBED2E6, black = 0xFF000000;
    // `resolution` only counts the rounds. The graph starts at setting 2, so the rounds see 2, 3,
    // 4, 0 and 1, and the fifth step leads back to 2. At setting 2 the step is 1/8: a line is
    // expected at x = .875 and white at .9375. At setting 0 the step is 1, and x = 0 is the black
    // edge. The row at .99 is above the highest node.
    for (const int resolution : {0, 1, 2, 3, 4}) {
        const QImage picture = gui::picture(window);
        const float step = 1 / std::array{1.f, 4.f, 8.f, 16.f, 32.f}[graph.gridResolution];
        EXPECT_EQ(picture.pixel(window.at(1 - step, .99f).x, window.at(0, .99f).y), step < 1 ? grid : black)
            << resolution;
        EXPECT_EQ(picture.pixel(window.at(1 - step / 2, .99f).x, window.at(0, .99f).y), 0xFFFFFFFF)
            << resolution;
        window.OnNextGridResolution();
    }
    EXPECT_EQ(graph.gridResolution, 2);
}

TEST_F(GraphEditorTest, CurvesArePastedIntoGraphsOfTheSameTitle) {
    // One layer and no nodes, so the checks after the paste show that layers, nodes and the axis
    // name all came from the copy.
    T_GraphEdit same = curve("Size", 1), different = curve("Speed");
    same.clearNodes();
    Window sameWindow(same), differentWindow(different);
    graph.nodes[1].values[0] = .9f;
    graph.axisName = "s";
    EXPECT_FALSE(sameWindow.enables(&CGraphEditView::OnUpdateEditPaste));
    window.SendMessage(WM_COMMAND, ID_EDIT_COPY);
    EXPECT_FALSE(differentWindow.enables(&CGraphEditView::OnUpdateEditPaste));
    differentWindow.OnEditPaste();
    EXPECT_EQ(different.nodes[1].values[0], .25f);

    ASSERT_TRUE(sameWindow.enables(&CGraphEditView::OnUpdateEditPaste));
    window.OpenClipboard(); // and while another window has it
    // The clipboard can't be opened while `window` has it, so nothing is pasted. It must be closed
    // before the next try.
    sameWindow.OnEditPaste();
    EXPECT_EQ(same.nodes.count(), 0);
    CloseClipboard();
    sameWindow.SendMessage(WM_COMMAND, ID_EDIT_PASTE);
    ASSERT_EQ(same.nodes.count(), 4);
    EXPECT_EQ(same.nodes[1].values[0], .9f);
    EXPECT_EQ(same.layerCount, 3);
    EXPECT_EQ(same.axisName, "s");

    // A record of a later version.
    const platform::GlobalMemory record = graph.copyToGlobalMemory();
    static_cast<char*>(platform::lockGlobal(record))[4] = 4;
    window.OpenClipboard();
    EmptyClipboard();
    SetClipboardData(same.clipboardFormat, record);
    CloseClipboard();
    // The record holds .9 here. A different value in the target shows whether the paste was
    // refused.
    same.nodes[1].values[0] = .8f;
    testkit::Messages answers;
    sameWindow.OnEditPaste();
    EXPECT_EQ(same.nodes[1].values[0], .8f);
    EXPECT_TRUE(answers.texts.empty());
}

TEST_F(GraphEditorTest, ANodeOfAColorGraphGetsItsColorFromADialog) {
    graph.colourMode = 1;
    EXPECT_FALSE(window.enables(&CGraphEditView::OnUpdateChooseColor));
    graph.selectedNode = 1;
    EXPECT_TRUE(window.enables(&CGraphEditView::OnUpdateChooseColor));
    // 300 and -5 are no parts of a colour. The dialog must show them as 255 and 0, yet a cancelled
    // dialog must leave the 300 as it is.
    std::copy_n(std::array{300.f, 20.f, -5.f}.data(), 3, graph.nodes[1].values);
    for (const bool accepts : {false, true}) {
        // Set before OnChooseColor(), which returns only when the dialog has closed. The timer
        // fires in the dialog's own event loop and answers it from there.
        QTimer::singleShot(0, [accepts] {
            auto* const dialog = dynamic_cast<QColorDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            EXPECT_EQ(dialog->currentColor(), QColor(255, 20, 0));
            dialog->setCurrentColor(QColor(10, 20, 30));
            accepts ? dialog->accept() : dialog->reject();
        });
        window.OnChooseColor();
        EXPECT_EQ(graph.nodes[1].values[0], accepts ? 10 : 300);
    }
    EXPECT_EQ(graph.nodes[1].values[2], 30);
    EXPECT_EQ(graph.evaluate(2, graph.nodes[1].x), 30) << "also in a curve that was zoomed in";
}

TEST(GraphEditFrameTest, HoldsAViewWithoutADocumentAndTellsItsHostThatItCloses) {
    struct Main : CMDIFrameWnd {
        void PostNcDestroy() override {}
    } main;
    main.LoadFrame(1);
    gui::show(main);
    // Static, because a local class can't use the other variables of its function.
    static int closed = 0;
    struct Frame : CGraphEditFrame {
        void closing() override { ++closed; }
    };
    // Without a document there is no template to name the view, so the context tells the frame
    // which class to create.
    CCreateContext context;
    context.m_pNewViewClass = RUNTIME_CLASS(CGraphEditView);
    auto* const frame = new Frame;
    ASSERT_TRUE(
        frame->Create(nullptr, "", WS_CHILD | WS_OVERLAPPEDWINDOW, CRect(0, 0, 10, 10), &main, &context));
    frame->InitialUpdateFrame(nullptr, TRUE);
    EXPECT_TRUE(dynamic_cast<CGraphEditView*>(frame->GetActiveView()));
    CRect place;
    frame->GetWindowRect(place);
    EXPECT_GE(place.Width(), 200); // numbers and curve have room
    // The frame was made with new and is never deleted here: it goes with its window. `frame` must
    // not be used after this.
    frame->SendMessage(WM_CLOSE);
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(main.MDIGetActive(), nullptr);
    main.DestroyWindow();
}
