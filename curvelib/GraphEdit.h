#pragma once

#include "bedrock/List.h"
#include "curvelib/Graph.h"
#include "platform/mfc/String.h"
#include "platform/services/GlobalMemory.h"

#include <cstdint>
#include <span>
#include <vector>

class CArchive;
class R_MemoryFile;

struct T_GraphEditNode {
    float x = 0;
    float values[3] = {}; // one for each layer
    bool operator==(const T_GraphEditNode&) const = default;
};

// A curve while people work on it: up to three layers over the same nodes, and how its window shows them.
// Programs play the T_Graph or T_GraphCurve that it exports.
class T_GraphEdit {
public:
    // Puts in the value range and the nodes that reset() leaves.
    using DefaultsCallback = void (*)(T_GraphEdit*);
    static constexpr int MaximumSampleRate = 4096;

    // Colours are 0x00BBGGRR. The curve has no nodes yet.
    T_GraphEdit(const CString& title, int layerCount, int colourMode, int sortLayers,
                DefaultsCallback defaults, std::uint32_t colour0, std::uint32_t colour1,
                std::uint32_t colour2);

    CString axisName = "t";
    CString title;
    int layerCount;
    int sortLayers; // kept for readers of the records
    std::uint32_t layerColours[3];
    int activeLayer = 0;
    int selectedNode = -1; // none
    int showValueLabels = 1;
    int filledNodes = 1;
    int gridResolution = 2; // the whole range, or a 4th, 8th, 16th, 32nd of it
    float xRange[2] = {0, 1};
    float valueRange[2] = {0, 1};
    int curveType = 1; // T_GraphCurve::Type
    int valueZoom = 0; // -16 to 16
    int colourMode;    // the layers are red, green and blue, 0 to 255
    int sampleRate = 16;
    DefaultsCallback defaultsCallback;
    R_DLList<T_GraphEditNode> nodes;   // in the order of x
    std::uint32_t clipboardFormat = 0; // that the window registered
    std::uint32_t trailer = 0;         // the last field of every record

    int getLayerCount() const { return layerCount; }
    void setValueRange(const float range[2]);
    // Before others at the same x.
    T_GraphEditNode* addNode(float x, float value0, float value1, float value2);
    T_GraphEditNode* getSelectedNode(); // null for none
    void clearNodes();
    void reset();
    void scaleLayer(int layer, float factor); // within the value range, as offsetLayer
    void offsetLayer(int layer, float delta);

    // Within the value range. Beyond the nodes the value of the nearest one.
    float evaluate(int layer, float x) const;
    // At many places at once, which is much faster than one by one.
    std::vector<float> evaluate(int layer, std::span<const float> places) const;

    // The whole curve in its three forms. Reading throws for what is no such record and then changes nothing.
    friend CArchive& operator<<(CArchive& archive, const T_GraphEdit& graph);
    friend CArchive& operator>>(CArchive& archive, T_GraphEdit& graph);
    void saveToMemoryFile(R_MemoryFile& file) const;
    void loadFromMemoryFile(R_MemoryFile& file);
    platform::GlobalMemory copyToGlobalMemory() const; // the caller frees it
    void pasteFromGlobalMemory(platform::GlobalMemory memory);

    // What programs play: the T_Graph of its samples, which is also what << writes, and the T_GraphCurve of
    // its nodes.
    T_Graph sample() const;
    friend R_MemoryFile& operator<<(R_MemoryFile& file, const T_GraphEdit& graph);
    void writeCurveStream(R_MemoryFile& file) const;
};
