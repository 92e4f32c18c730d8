#pragma once

#include "curvelib/GraphEdit.h"

// A curve as a new object has it: level, over the whole range of time.
struct PSE_NewCurve {
    float lowest, highest; // that its values can reach
    float values[3];       // one for each layer
};

template <PSE_NewCurve Curve> void PSE_resetCurve(T_GraphEdit* graph) {
    const float range[] = {Curve.lowest, Curve.highest};
    graph->setValueRange(range);
    for (const float time : {0.0f, 1.0f})
        graph->addNode(time, Curve.values[0], Curve.values[1], Curve.values[2]);
}

// Two layers are the least and the most of what is drawn at random.
template <PSE_NewCurve Curve>
T_GraphEdit PSE_makeCurve(const char* title, int layerCount, bool isColour = false) {
    constexpr std::uint32_t red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;
    return T_GraphEdit(title, layerCount, isColour, layerCount == 2, PSE_resetCurve<Curve>, red, green, blue);
}
