/*
 * Lays a T_GraphEdit out on a device context, draws it and finds its nodes under the mouse. The
 * constructor sets the context's font, units and origin so that (0, 0) is the lower left corner of
 * the plot and y grows upwards; the conversions and the drawing rely on this for as long as the
 * object lives. Drawing goes from back to front: grid, texts, sampled curves, full curves, nodes
 * and values.
 */
#include "grapheditor/GraphPlot.h"

#include "curvelib/GraphEdit.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr COLORREF background = RGB(255, 255, 255), gridColor = 0xE6D2BE, axisColor = 0, textColor = 0x404040;
// In hundredths of a millimetre, the unit of MM_HIMETRIC. A press counts up to 2 mm from a node's
// middle, a little beyond the 1.5 mm of the selected one.
constexpr int nodeRadius = 100, selectedRadius = 150, hitRadius = 200;
constexpr int activeWidth = 45, gap = 150;
constexpr int gridSteps[] = {1, 4, 8, 16, 32};

COLORREF paler(COLORREF color, int percent) {
    // Moves a channel towards 255: 100 becomes 100 + 155 * 60 / 100 = 193 at 60 percent, and 0
    // percent changes nothing.
    const auto mix = [&](int channel) { return channel + (255 - channel) * percent / 100; };
    return RGB(mix(GetRValue(color)), mix(GetGValue(color)), mix(GetBValue(color)));
}

CString numberText(float value) {
    const float size = std::abs(value);
    CString text;
    text.Format(size == 0 || size >= 1000 ? "%.0f" : size >= 1 ? "%.3f" : "%.4f", value);
    return text;
}

float between(const float range[2], int step, int count) {
    return range[0] + (range[1] - range[0]) * static_cast<float>(step) / static_cast<float>(count);
}

// Files may hold any numbers.
int lengthOf(float value, const float range[2], int length) {
    // In double, because the difference of two large floats could overflow. The share is held
    // between -2 and 3 lengths so that the result fits an int. A NaN, as from a range without
    // width, fails the comparison and lands at -2 lengths.
    const double share = (double{value} - range[0]) / (double{range[1]} - range[0]);
    return share > -2 ? static_cast<int>(std::lround(std::min(share, 3.0) * length)) : -2 * length;
}

} // namespace

GraphPlot::GraphPlot(const T_GraphEdit& graph, CDC& dc) : m_graph(graph), m_dc(dc) {
    m_font.CreatePointFont(80, "Courier New");
    dc.SelectObject(&m_font);
    dc.SetBkMode(TRANSPARENT);
    dc.SetMapMode(MM_HIMETRIC);
    dc.SetWindowOrg(0, 0);
    dc.SetViewportOrg(0, 0);
    // Measured over 100 pixels to lose less to rounding, and with both origins at 0, since DPtoLP
    // converts places and not distances. At least 1, because draw() divides by it.
    POINT pixel{100, 0};
    dc.DPtoLP(&pixel);
    m_pixel = std::max(pixel.x / 100, 1);

    m_text = dc.GetTextExtent("-0.0000");
    for (float end : graph.valueRange) m_text.cx = std::max(m_text.cx, dc.GetTextExtent(numberText(end)).cx);
    const CSize all = dc.GetWindowExt();
    // Never below 1, since positions are divided by it even in a tiny window.
    m_size = {std::max(all.cx - m_text.cx * 3 / 2 - 2 * gap, 1),
              std::max(all.cy - 2 * m_text.cy - 4 * gap, 1)};
    // The window's top is 0 and y grows upwards, so the lower corner is negative. Numbers fit to
    // the left and below, half a text's width stays free on the right.
    POINT corner{m_text.cx + 2 * gap, -(m_text.cy + 2 * gap + m_size.cy)};
    dc.LPtoDP(&corner);
    dc.SetViewportOrg(corner.x, corner.y);

    for (int layer = 0; layer != graph.layerCount; ++layer)
        if (layer != graph.activeLayer) m_layers.push_back(layer);
    // The active layer comes last and so is drawn over the others.
    m_layers.push_back(graph.activeLayer);
}

// The font is a member and is destroyed after this body, so the context lets go of it first.
GraphPlot::~GraphPlot() { m_dc.SelectObject(static_cast<CFont*>(nullptr)); }

// ---------------------------------------------------------------------------------------- where things are

CPoint GraphPlot::pointOf(float x, float value) const {
    return {lengthOf(x, m_graph.xRange, m_size.cx), lengthOf(value, m_graph.valueRange, m_size.cy)};
}

CPoint GraphPlot::pixelOf(Position position) const {
    CPoint point = pointOf(position.x, position.value);
    m_dc.LPtoDP(&point);
    return point;
}

GraphPlot::Position GraphPlot::positionOf(CPoint pixel) const {
    m_dc.DPtoLP(&pixel);
    return {between(m_graph.xRange, pixel.x, m_size.cx), between(m_graph.valueRange, pixel.y, m_size.cy)};
}

int GraphPlot::nodeAt(CPoint pixel) const {
    m_dc.DPtoLP(&pixel);
    // Looks at the active layer only and returns -1 when no node is near enough. With m_pixel at
    // 26, a selected node 60 away counts as 34 and wins over another at 50.
    int index = 0, nearest = -1;
    double nearestDistance = hitRadius;
    for (const T_GraphEditNode& node : m_graph.nodes) {
        const CSize away = pointOf(node.x, node.values[m_graph.activeLayer]) - pixel;
        // Of nodes in one place the selected one is on top, then the last.
        const double distance = std::hypot(away.cx, away.cy) - (index == m_graph.selectedNode ? m_pixel : 0);
        if (distance <= nearestDistance) {
            nearestDistance = distance;
            nearest = index;
        }
        ++index;
    }
    return nearest;
}

// ------------------------------------------------------------------------------------------------ drawing

void GraphPlot::draw() {
    const CSize all = m_dc.GetWindowExt(); // with the origin somewhere inside
    m_dc.FillSolidRect({-all.cx, -all.cy, all.cx, all.cy}, background);
    drawGrid();
    drawTexts();

    // Pale lines join the curve's values at sampleRate evenly spaced places, both ends included:
    // five samples over 0 to 1 lie at 0, 0.25, 0.5, 0.75 and 1. The full curve is drawn over them.
    std::vector<float> samples;
    for (int sample = 0; sample != m_graph.sampleRate; ++sample)
        samples.push_back(between(m_graph.xRange, sample, std::max(m_graph.sampleRate - 1, 1)));
    for (int layer : m_layers) {
        CPen pen(PS_SOLID, 0, paler(m_graph.layerColours[layer], 60));
        m_dc.SelectObject(&pen);
        drawCurve(layer, samples);
    }

    // Every pixel, and every node, so that the curve passes through it.
    std::vector<float> places;
    const int columns = m_size.cx / m_pixel + 1;
    for (int column = 0; column <= columns; ++column)
        places.push_back(between(m_graph.xRange, column, columns));
    for (const T_GraphEditNode& node : m_graph.nodes)
        if (node.x > m_graph.xRange[0] && node.x < m_graph.xRange[1]) places.push_back(node.x);
    // The nodes were appended behind the pixels, and without sorting the line would run back to
    // them.
    std::sort(places.begin(), places.end());
    for (int layer : m_layers) {
        const bool active = layer == m_graph.activeLayer;
        CPen pen(PS_SOLID, active ? activeWidth : 0, paler(m_graph.layerColours[layer], active ? 0 : 30));
        m_dc.SelectObject(&pen);
        drawCurve(layer, places);
    }
    for (int layer : m_layers) drawNodes(layer);
    if (m_graph.showValueLabels) drawValues();
    m_dc.SelectObject(static_cast<CPen*>(nullptr));
}

void GraphPlot::drawGrid() {
    const int steps = gridSteps[m_graph.gridResolution];
    CPen grid(PS_SOLID, 0, gridColor), axis(PS_SOLID, 0, axisColor);
    const auto line = [this](CPoint from, CPoint to) {
        m_dc.MoveTo(from.x, from.y);
        m_dc.LineTo(to.x, to.y);
    };
    m_dc.SelectObject(&grid);
    for (int step = 0; step <= steps; ++step) {
        // Multiplied before dividing, so the last line falls exactly on the edge of the plot.
        const int x = m_size.cx * step / steps, y = m_size.cy * step / steps;
        line({x, 0}, {x, m_size.cy});
        line({0, y}, {m_size.cx, y});
    }
    m_dc.SelectObject(&axis);
    // Where the range does not contain 0 the axis moves to the nearer edge: for 5 to 10 the zero
    // lies a whole height below and is clamped to the bottom.
    const int zero = std::clamp(pointOf(0, 0).y, 0, m_size.cy);
    line({0, 0}, {0, m_size.cy});
    line({0, zero}, {m_size.cx, zero});
}

void GraphPlot::drawTexts() {
    m_dc.SetTextColor(textColor);
    const int steps = gridSteps[m_graph.gridResolution];
    // As many numbers as there is room for.
    const auto stride = [steps](int room, int needed) {
        // With a room of 8000, 32 steps and 600 needed, strides of 1 and 2 give 250 and 500, and 4
        // gives 1000. Stride and steps are both powers of two, so the number at the far end is
        // always reached.
        int stride = 1;
        while (stride < steps && room * stride / steps < needed) stride *= 2;
        return stride;
    };
    for (int step = 0, next = stride(m_size.cy, m_text.cy); step <= steps; step += next) {
        const CString text = numberText(between(m_graph.valueRange, step, steps));
        m_dc.TextOut(-gap - m_dc.GetTextExtent(text).cx, m_size.cy * step / steps + m_text.cy / 2, text);
    }
    // The widest number can be any of them, so all are measured before the stride is chosen.
    int widest = 0;
    for (int step = 0; step <= steps; ++step)
        widest = std::max(widest, m_dc.GetTextExtent(numberText(between(m_graph.xRange, step, steps))).cx);
    for (int step = 0, next = stride(m_size.cx, widest + gap); step <= steps; step += next) {
        const CString text = numberText(between(m_graph.xRange, step, steps));
        m_dc.TextOut(m_size.cx * step / steps - m_dc.GetTextExtent(text).cx / 2, -gap, text);
    }

    const int top = m_size.cy + m_text.cy + gap;
    CString text;
    text.Format("(%s/%s)", m_graph.title.GetString(), m_graph.axisName.GetString());
    m_dc.TextOut(0, top, text);
    text.Format("sr=%d", m_graph.sampleRate);
    m_dc.TextOut(m_size.cx - m_dc.GetTextExtent(text).cx, top, text);
}

void GraphPlot::drawCurve(int layer, std::span<const float> places) {
    if (m_graph.nodes.empty()) return;
    const std::vector<float> values = m_graph.evaluate(layer, places);
    std::vector<POINT> points;
    points.reserve(places.size());
    // pointOf() bounds each coordinate, so extreme values cannot overflow the points.
    for (std::size_t i = 0; i != places.size(); ++i) points.push_back(pointOf(places[i], values[i]));
    m_dc.Polyline(points.data(), static_cast<int>(points.size()));
}

void GraphPlot::drawNodes(int layer) {
    const bool active = layer == m_graph.activeLayer;
    const COLORREF color = paler(m_graph.layerColours[layer], active ? 0 : 30);
    CPen pen(PS_SOLID, 0, color), selectedPen(PS_SOLID, 0, active ? axisColor : color);
    CBrush brush(m_graph.filledNodes ? color : background);
    const auto draw = [&](const T_GraphEditNode& node, int radius) {
        const CPoint center = pointOf(node.x, node.values[layer]);
        // Ellipse leaves out the right and bottom edges; one more pixel there keeps the circle
        // centred on its node.
        m_dc.Ellipse(
            {center.x - radius, center.y + radius, center.x + radius + m_pixel, center.y - radius - m_pixel});
    };
    m_dc.SelectObject(&brush);
    m_dc.SelectObject(&pen);
    for (const T_GraphEditNode& node : m_graph.nodes) draw(node, nodeRadius);
    m_dc.SelectObject(&selectedPen); // on top of its neighbours
    if (m_graph.selectedNode != -1) draw(m_graph.nodes[m_graph.selectedNode], selectedRadius);
    // The brush is local, so the context must not keep it after the return.
    m_dc.SelectObject(static_cast<CBrush*>(nullptr));
}

// Beside their nodes, as far as they do not cover each other: the selected node's first, then the active
// layer's.
void GraphPlot::drawValues() {
    std::vector<CRect> taken;
    const auto write = [&](const T_GraphEditNode& node, int layer) {
        const CPoint center = pointOf(node.x, node.values[layer]);
        // With y growing upwards, the rectangle's bottom is its upper edge, which is why TextOut
        // starts there. At the right or upper edge of the plot the place moves to the node's other
        // side, again a gap away.
        CRect place(center + CSize(gap, gap), m_text);
        const bool toTheLeft = place.right > m_size.cx;
        if (toTheLeft) place.OffsetRect(-place.Width() - 2 * gap, 0);
        if (place.bottom > m_size.cy) place.OffsetRect(0, -place.Height() - 2 * gap);
        const auto covers = [&](const CRect& other) { return CRect().IntersectRect(place, other); };
        if (std::any_of(taken.begin(), taken.end(), covers)) return;
        taken.push_back(place);
        const CString text = numberText(node.values[layer]);
        m_dc.SetTextColor(m_graph.layerColours[layer]);
        m_dc.TextOut(toTheLeft ? place.right - m_dc.GetTextExtent(text).cx : place.left, place.bottom, text);
    };
    // When the loop comes to this node again, its own rectangle is already taken, so the value is
    // not written twice.
    if (m_graph.selectedNode != -1) write(m_graph.nodes[m_graph.selectedNode], m_graph.activeLayer);
    for (auto layer = m_layers.rbegin(); layer != m_layers.rend(); ++layer)
        for (const T_GraphEditNode& node : m_graph.nodes) write(node, *layer);
}
