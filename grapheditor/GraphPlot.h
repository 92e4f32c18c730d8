#pragma once

#include "platform/windows/DC.h"

#include <span>
#include <vector>

class T_GraphEdit;

// A graph on a window or a picture: where everything stands, and how it looks. Lengths are hundredths of a
// millimetre, so that nodes are as large on every screen, from the lower left corner of the curves' area.
class GraphPlot {
public:
    // Fills all that `dc` draws on, or measures. The two outlive the plot.
    GraphPlot(const T_GraphEdit& graph, CDC& dc);
    ~GraphPlot();
    GraphPlot(const GraphPlot&) = delete;
    GraphPlot& operator=(const GraphPlot&) = delete;

    void draw();

    struct Position {
        float x, value;
    };
    CPoint pixelOf(Position position) const;
    Position positionOf(CPoint pixel) const; // also outside the ranges
    int nodeAt(CPoint pixel) const;          // of the active layer; -1 when there is none

private:
    CPoint pointOf(float x, float value) const;

    void drawGrid();
    void drawTexts();
    void drawCurve(int layer, std::span<const float> places);
    void drawNodes(int layer);
    void drawValues();

    const T_GraphEdit& m_graph;
    CDC& m_dc;
    CFont m_font;
    CSize m_text; // a number's
    CSize m_size; // of the curves' area
    int m_pixel;
    std::vector<int> m_layers; // as they are drawn: the active one last
};
