/*
 * Keeps a graph as editable nodes with three values each, along with the settings of its view, and
 * turns it into the forms that others read. The templates write and read define one record for
 * archives, which the clipboard uses, and for memory files; small overloads bridge what differs
 * between the two. Evaluation splits the nodes into times and the values of one layer and leaves
 * the curve itself to T_GraphCurve. The memory file's << exports the sampled T_Graph, whereas
 * saveToMemoryFile keeps the nodes, so the two are not interchangeable.
 */
#include "curvelib/GraphEdit.h"

#include "bedrock/MemoryFile.h"
#include "curvelib/GraphCurve.h"
#include "platform/mfc/Archive.h"
#include "platform/mfc/MemFile.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// Tag 113 with version 3 also heads the float graphs in Graph.cpp, though what follows differs.
// The head alone does not tell the two records apart.
constexpr int NodeTag = 112, GraphTag = 113, CurveTag = 116;
constexpr int NodeVersion = 1, GraphVersion = 3, CurveVersion = 1;

// A value that is not a number stays.
float clampInto(const float range[2], float value) {
    return value < range[0] ? range[0] : value > range[1] ? range[1] : value;
}

std::vector<float> timesOf(const R_DLList<T_GraphEditNode>& nodes) {
    std::vector<float> times;
    for (const T_GraphEditNode& node : nodes) times.push_back(node.x);
    return times;
}

std::vector<float> valuesOf(const R_DLList<T_GraphEditNode>& nodes, int layer) {
    std::vector<float> values;
    for (const T_GraphEditNode& node : nodes) values.push_back(node.values[layer]);
    return values;
}

// The two streams hold the same record. They differ in what a colour is and in how they report wrong data.
void writeColour(CArchive& archive, std::uint32_t colour) { archive << colour; }
void writeColour(R_MemoryFile& file, std::uint32_t colour) { file << R_ULong(colour); }
void readColour(CArchive& archive, std::uint32_t& colour) { archive >> colour; }
// Reads into a variable of the stream's own type, since a reference to R_ULong need not bind to a
// std::uint32_t.
void readColour(R_MemoryFile& file, std::uint32_t& colour) {
    R_ULong value;
    file >> value;
    colour = value;
}
std::uint64_t bytesLeft(const CArchive& archive) { return archive.GetBytesLeft(); }
std::uint64_t bytesLeft(const R_MemoryFile& file) { return file.getRemaining(); }
[[noreturn]] void refuse(const CArchive& archive) {
    AfxThrowArchiveException(CArchiveException::genericException, archive.GetFile()->GetFilePath());
}
[[noreturn]] void refuse(const R_MemoryFile& file) { file.throwDataError(); }

// The order of the fields is the format, and read must follow it step by step. A node always has
// its three values here, however few layers the graph uses.
template <class Stream> void write(Stream& out, const T_GraphEdit& graph) {
    out << GraphTag << GraphVersion << graph.axisName << graph.title << graph.layerCount << graph.sortLayers
        << graph.activeLayer << graph.selectedNode << graph.showValueLabels << graph.filledNodes
        << graph.gridResolution << graph.xRange[0] << graph.xRange[1] << graph.valueRange[0]
        << graph.valueRange[1];
    for (std::uint32_t colour : graph.layerColours) writeColour(out, colour);
    out << graph.curveType << graph.valueZoom << graph.colourMode << graph.sampleRate
        << static_cast<unsigned>(graph.nodes.count());
    for (const T_GraphEditNode& node : graph.nodes)
        out << NodeTag << NodeVersion << node.x << node.values[0] << node.values[1] << node.values[2];
    out << graph.trailer;
}

// Fields that the version lacks keep their values.
template <class Stream> void read(Stream& in, T_GraphEdit& target) {
    // All goes into a copy, so a refusal halfway leaves the target as it was.
    T_GraphEdit graph = target;
    int tag, version;
    in >> tag >> version;
    if (version < 1 || version > GraphVersion) refuse(in);

    in >> graph.axisName >> graph.title >> graph.layerCount >> graph.sortLayers >> graph.activeLayer;
    // Version 1 lacks this and colourMode; versions 1 and 2 lack sampleRate.
    if (version >= 2) in >> graph.selectedNode;
    in >> graph.showValueLabels >> graph.filledNodes >> graph.gridResolution >> graph.xRange[0] >>
        graph.xRange[1] >> graph.valueRange[0] >> graph.valueRange[1];
    for (std::uint32_t& colour : graph.layerColours) readColour(in, colour);
    in >> graph.curveType >> graph.valueZoom;
    if (version >= 2) in >> graph.colourMode;
    if (version >= 3) in >> graph.sampleRate;

    unsigned nodeCount;
    in >> nodeCount;
    // Two ints and four floats of four bytes each. Dividing the bytes left by this bounds the
    // count before any node is made: with 100 bytes left, at most 4 nodes pass.
    constexpr int smallestNode = 24;
    if (graph.layerCount < 1 || graph.layerCount > T_Graph::MaximumLayers ||
        nodeCount > bytesLeft(in) / smallestNode)
        refuse(in);
    // The copy still has the nodes of the target.
    graph.nodes.clear();
    while (nodeCount-- > 0) {
        T_GraphEditNode& node = graph.nodes.append();
        int nodeTag, nodeVersion;
        in >> nodeTag >> nodeVersion;
        if (nodeVersion != NodeVersion) refuse(in);
        in >> node.x >> node.values[0] >> node.values[1] >> node.values[2];
    }
    in >> graph.trailer;

    // What windows and exports take as an index or a size.
    graph.activeLayer = std::clamp(graph.activeLayer, 0, graph.layerCount - 1);
    // With five nodes the last index is 4, so a 5 from the file becomes -1, which stands for no
    // selection.
    if (graph.selectedNode >= graph.nodes.count() || graph.selectedNode < 0) graph.selectedNode = -1;
    graph.gridResolution = std::clamp(graph.gridResolution, 0, 4);
    graph.valueZoom = std::clamp(graph.valueZoom, -16, 16);
    graph.sampleRate = std::clamp(graph.sampleRate, 2, T_GraphEdit::MaximumSampleRate);
    target = std::move(graph);
}

} // namespace

// The callback is only stored here; reset is what calls it.
T_GraphEdit::T_GraphEdit(const CString& title, int layerCount, int colourMode, int sortLayers,
                         DefaultsCallback defaults, std::uint32_t colour0, std::uint32_t colour1,
                         std::uint32_t colour2)
    : title(title), layerCount(layerCount), sortLayers(sortLayers), layerColours{colour0, colour1, colour2},
      colourMode(colourMode), defaultsCallback(defaults) {}

void T_GraphEdit::setValueRange(const float range[2]) { std::copy_n(range, 2, valueRange); }

// Puts the node ahead of the first one that is not earlier, which keeps the times ascending, as
// the search in T_GraphCurve::evaluate needs them. Among times 0, 5 and 9 a new 5 gets index 1,
// before the old one. The index selectedNode is not adjusted.
T_GraphEditNode* T_GraphEdit::addNode(float x, float value0, float value1, float value2) {
    const auto before =
        std::find_if(nodes.begin(), nodes.end(), [x](const auto& node) { return node.x >= x; });
    return &*nodes.insert(before, T_GraphEditNode{x, {value0, value1, value2}});
}

// Only -1 counts as no selection. Any other number must be the index of a node, which read ensures
// for what it loads.
T_GraphEditNode* T_GraphEdit::getSelectedNode() {
    return selectedNode == -1 ? nullptr : &nodes[selectedNode];
}

// Leaves selectedNode as it is; reset sets it to -1 after this call.
void T_GraphEdit::clearNodes() {
    nodes.clear();
    clipboardFormat = trailer = 0;
}

void T_GraphEdit::reset() {
    clearNodes();
    activeLayer = valueZoom = 0;
    selectedNode = -1;
    showValueLabels = filledNodes = curveType = 1;
    gridResolution = 2;
    sampleRate = 16;
    // Comes last, so that what it sets or adds is not overwritten by the values above. It is
    // called without a test, so a callback must have been given.
    defaultsCallback(this);
}

// What the range cuts off is lost: in a range of 0 to 1, a value of 0.8 doubled becomes 1, and
// halved again 0.5.
void T_GraphEdit::scaleLayer(int layer, float factor) {
    for (T_GraphEditNode& node : nodes)
        node.values[layer] = clampInto(valueRange, node.values[layer] * factor);
}

void T_GraphEdit::offsetLayer(int layer, float delta) {
    for (T_GraphEditNode& node : nodes)
        node.values[layer] = clampInto(valueRange, node.values[layer] + delta);
}

float T_GraphEdit::evaluate(int layer, float x) const { return evaluate(layer, {&x, 1}).front(); }

// Copies the nodes out of the list once for all places, because the curve wants its times and
// values in contiguous memory. Results are clamped since a curve can swing beyond its nodes
// between them. Without nodes the curve gives 0, which is clamped as well: a range of 1 to 5
// yields 1.
std::vector<float> T_GraphEdit::evaluate(int layer, std::span<const float> places) const {
    const std::vector<float> times = timesOf(nodes), values = valuesOf(nodes, layer);
    std::vector<float> results;
    results.reserve(places.size());
    for (float x : places)
        results.push_back(clampInto(valueRange, T_GraphCurve::evaluate(curveType, times, values, x)));
    return results;
}

CArchive& operator<<(CArchive& archive, const T_GraphEdit& graph) {
    write(archive, graph);
    return archive;
}
CArchive& operator>>(CArchive& archive, T_GraphEdit& graph) {
    read(archive, graph);
    return archive;
}
void T_GraphEdit::saveToMemoryFile(R_MemoryFile& file) const { write(file, *this); }
void T_GraphEdit::loadFromMemoryFile(R_MemoryFile& file) { read(file, *this); }

platform::GlobalMemory T_GraphEdit::copyToGlobalMemory() const {
    CMemFile file(4096);
    CArchive archive(&file, CArchive::store);
    archive << *this;
    // Closing writes out what the archive still buffers; before that, the length and the bytes of
    // the file may be incomplete.
    archive.Close();
    const platform::GlobalMemory memory = platform::allocateGlobal(file.GetLength());
    if (!memory) R_throw<R_MemoryException_Allocation>();
    std::memcpy(platform::lockGlobal(memory), file.GetBuffer(), file.GetLength());
    return memory;
}

void T_GraphEdit::pasteFromGlobalMemory(platform::GlobalMemory memory) {
    // The block may be longer than the record. Reading takes what the record's own counts call for
    // and ignores the rest.
    CMemFile file(platform::lockGlobal(memory), static_cast<unsigned>(platform::globalSize(memory)));
    CArchive archive(&file, CArchive::load);
    archive >> *this;
}

T_Graph T_GraphEdit::sample() const {
    // One less than this is a divisor below, so there must be at least two samples, even if
    // sampleRate was set without passing through read.
    const int count = std::max(sampleRate, 2);
    const auto last = static_cast<float>(count - 1);
    std::vector<float> places, samples;
    // Both ends of the range are included: five samples over 0 to 10 lie at 0, 2.5, 5, 7.5 and 10.
    // The T_Graph made of them knows nothing of xRange and runs from 0 to 1.
    for (int sample = 0; sample < count; ++sample)
        places.push_back(static_cast<float>(sample) / last * (xRange[1] - xRange[0]) + xRange[0]);
    // One whole layer after another, as the constructor of T_Graph expects.
    for (int layer = 0; layer < layerCount; ++layer) {
        const std::vector<float> values = evaluate(layer, places);
        samples.insert(samples.end(), values.begin(), values.end());
    }
    return T_Graph(layerCount, count, samples.data());
}

R_MemoryFile& operator<<(R_MemoryFile& file, const T_GraphEdit& graph) { return file << graph.sample(); }

// Writes what T_GraphCurve::construct reads: five numbers, all times, then the values layer by
// layer. Two nodes in one layer take 20 + 8 + 8 = 36 bytes. The values are the nodes' own, neither
// sampled nor clamped here.
void T_GraphEdit::writeCurveStream(R_MemoryFile& file) const {
    file << CurveTag << CurveVersion << curveType << layerCount << nodes.count();
    const auto writeAll = [&](const std::vector<float>& numbers) {
        file.write(numbers.data(), static_cast<unsigned>(numbers.size() * sizeof(float)));
    };
    writeAll(timesOf(nodes));
    for (int layer = 0; layer < layerCount; ++layer) writeAll(valuesOf(nodes, layer));
}
