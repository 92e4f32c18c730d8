/*
 * Edits small graphs and checks their nodes, values, records and exports. Graphs are compared
 * through the bytes of their memory file records, which spares a comparison field by field. Old
 * archive records are written by hand, since operator<< takes no version to write. The export test
 * reads the streams back with the classes that programs play.
 */
#include "curvelib/GraphEdit.h"

#include "curvelib/Graph.h"
#include "curvelib/GraphCurve.h"
#include "platform/mfc/Archive.h"
#include "platform/mfc/MemFile.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

using testing::ElementsAre;
using testing::FloatNear;

// Sets no value range, so a reset with it shows that the range from before is kept. The line from
// 1 to 2 gives 1.25 at 0.25.
void putDefaults(T_GraphEdit* graph) {
    graph->addNode(0, 1, 0, 0);
    graph->addNode(1, 2, 0, 0);
}

T_GraphEdit makeGraph(int layerCount = 1) {
    return T_GraphEdit("Size m", layerCount, 0, 1, putDefaults, 255, 0xFF00, 0xFF0000);
}

std::string recordOf(const T_GraphEdit& graph) {
    return testkit::written([&](R_MemoryFile& file) { graph.saveToMemoryFile(file); });
}

std::vector<float> positions(const T_GraphEdit& graph) {
    std::vector<float> found;
    for (const T_GraphEditNode& node : graph.nodes) found.push_back(node.x);
    return found;
}

// Many fields differ here from what makeGraph gives, so that one lost or mixed up in a record
// shows. The nodes are added out of order on purpose.
T_GraphEdit editedGraph() {
    T_GraphEdit graph = makeGraph(2);
    graph.axisName = "life";
    const float range[] = {-5, 5};
    graph.setValueRange(range);
    graph.activeLayer = 1;
    graph.selectedNode = 2;
    graph.showValueLabels = graph.curveType = 0;
    graph.valueZoom = -3;
    graph.sampleRate = 64;
    graph.trailer = 9;
    for (float x : {0.5f, 0.0f, 1.0f}) graph.addNode(x, x, -x, 0);
    return graph;
}

TEST(GraphEdit, KeepsItsNodesInOrderAndItsValuesWithinTheirRange) {
    T_GraphEdit graph = makeGraph();
    EXPECT_EQ(graph.evaluate(0, 0.5f), 0); // no nodes yet
    const float range[] = {0, 3};
    graph.setValueRange(range);
    graph.addNode(0.5f, 2, 0, 0);
    EXPECT_EQ(graph.evaluate(0, 0.9f), 2); // one makes a constant
    graph.addNode(0, 1, 0, 0);
    graph.addNode(1, 0, 0, 0);
    T_GraphEditNode* newest = graph.addNode(0.5f, 0.25f, 0, 0);
    EXPECT_THAT(positions(graph), ElementsAre(0, 0.5f, 0.5f, 1));
    // selectedNode counts in the order of x, and the newest node went before the older one at 0.5,
    // so it is number 1.
    graph.selectedNode = 1;
    EXPECT_EQ(graph.getSelectedNode(), newest);

    // The first node goes from 1 to 2 to 1.5, the last from 0 to -0.5 and is held at 0. The limits
    // apply after each call: held only at the end, the node with 2 would come to 3 instead of 2.5.
    graph.scaleLayer(0, 2);
    graph.offsetLayer(0, -0.5f);
    EXPECT_THAT(graph.nodes.front().values[0], 1.5f);
    EXPECT_THAT(graph.nodes[2].values[0], 2.5f); // held at 3 in between
    EXPECT_THAT(graph.nodes.back().values[0], 0);

    graph.reset();
    EXPECT_EQ(graph.getSelectedNode(), nullptr);
    EXPECT_EQ(graph.valueRange[1], 3);
    for (graph.curveType = 0; graph.curveType < 2; ++graph.curveType)
        EXPECT_THAT(graph.evaluate(0, 0.25f), FloatNear(1.25f, 1e-6f)); // two nodes make a line
    // The loop leaves curveType at 2, which is no type, and such a curve evaluates to 0.
    EXPECT_EQ(graph.evaluate(0, 0.25f), 0);
}

TEST(GraphEdit, LosesNothingInAnyOfItsRecords) {
    const T_GraphEdit graph = editedGraph();

    R_MemoryFile file(64);
    graph.saveToMemoryFile(file);
    file.toRead();
    // Starts with one layer and no nodes, so what matches afterwards came from the record.
    T_GraphEdit loaded = makeGraph();
    loaded.loadFromMemoryFile(file);
    EXPECT_EQ(file.getRemaining(), 0u);
    EXPECT_EQ(recordOf(loaded), recordOf(graph));
    EXPECT_EQ(loaded.sampleRate, 64);

    T_GraphEdit pasted = makeGraph();
    // The expected 172 bytes count each text as its letters and one byte more: 5 for the axis
    // name, 7 for the title.
    const platform::GlobalMemory memory = graph.copyToGlobalMemory();
    // Two ints, two texts, seven ints, four floats, three colours, four ints, the count, three nodes, the
    // trailer.
    EXPECT_EQ(platform::globalSize(memory), 8u + 5 + 7 + 28 + 16 + 12 + 16 + 4 + 3 * 24 + 4);
    pasted.pasteFromGlobalMemory(memory);
    // Pasting leaves the memory to its caller, so it is freed here, once.
    platform::freeGlobal(memory);
    EXPECT_EQ(recordOf(pasted), recordOf(graph));
}

// An archive record up to its nodes, as older versions wrote it.
void writeOldRecord(CArchive& archive, int version, int layerCount, unsigned nodeCount, int nodeVersion) {
    // Later versions put fields in the middle, the selected node and the colour mode in 2 and the
    // sample rate in 3, so a reader has to go by the version all the way.
    archive << 113 << version << CString("t") << CString("old") << layerCount << 0 << 0;
    if (version >= 2) archive << 1; // selected node
    archive << 0 << 0 << 9;         // a grid that does not exist
    for (float range : {0.0f, 1.0f, 0.0f, 4.0f}) archive << range;
    archive << 1u << 2u << 3u << 1 << 0;
    if (version >= 2) archive << 1; // colour mode
    if (version >= 3) archive << 0x7FFFFFFF;
    // Two nodes follow whatever the count says; a count of 3 therefore runs into the end of the
    // record.
    archive << nodeCount;
    for (float x : {0.0f, 1.0f}) archive << 112 << nodeVersion << x << x << x << x;
    archive << 0u;
}

TEST(GraphEdit, ReadsOldRecordsAndRefusesWrongOnes) {
    const auto load = [](T_GraphEdit& graph, int version, int layerCount, unsigned nodeCount,
                         int nodeVersion = 1) {
        CMemFile file;
        CArchive out(&file, CArchive::store);
        writeOldRecord(out, version, layerCount, nodeCount, nodeVersion);
        // The archive buffers its output, so it must be closed before the file is rewound and
        // read.
        out.Close();
        file.SeekToBegin();
        CArchive in(&file, CArchive::load);
        in >> graph;
    };
    // What a version lacks comes out as no selection, colour mode 0 and a rate of 16. The rate in
    // version 3 is far too high and is held at the maximum.
    const struct {
        int version, selectedNode, colourMode, sampleRate;
    } versions[] = {{1, -1, 0, 16}, {2, 1, 1, 16}, {3, 1, 1, T_GraphEdit::MaximumSampleRate}};
    for (const auto& expected : versions) {
        T_GraphEdit graph = makeGraph();
        load(graph, expected.version, 3, 2);
        EXPECT_EQ(graph.title, "old");
        // The 9 in the record is brought down to the finest grid there is.
        EXPECT_EQ(graph.gridResolution, 4);
        EXPECT_EQ(graph.selectedNode, expected.selectedNode);
        EXPECT_EQ(graph.colourMode, expected.colourMode);
        EXPECT_EQ(graph.sampleRate, expected.sampleRate);
        EXPECT_THAT(positions(graph), ElementsAre(0, 1));
    }

    // One graph goes through all the failures, so the comparison at the end catches a change by
    // any of them. The last record fails only after two good nodes, which must not have reached
    // the graph.
    T_GraphEdit graph = editedGraph();
    EXPECT_THROW(load(graph, 4, 1, 2), CArchiveException*);
    EXPECT_THROW(load(graph, 3, 4, 2), CArchiveException*);
    EXPECT_THROW(load(graph, 3, 1, 0xFFFFFFFF), CArchiveException*);
    EXPECT_THROW(load(graph, 3, 1, 2, 2), CArchiveException*);
    EXPECT_THROW(load(graph, 3, 1, 3), CArchiveException*); // a node too few
    EXPECT_EQ(recordOf(graph), recordOf(editedGraph()));
}

// The samples run over 0 to 1 whatever the x range, so 0.25 stands for x = 0.5, while the curve
// keeps the x of its nodes. Bytes make the first layer inexact: 1 of 4 is 63.75, stored as 64,
// which reads as 1.004. The constant layer has a step of 0 and stays exact.
TEST(GraphEdit, ExportsWhatProgramsPlay) {
    T_GraphEdit graph = makeGraph(2);
    const float range[] = {0, 4};
    graph.setValueRange(range);
    graph.xRange[1] = 2;
    graph.addNode(0, 0, 3, 0);
    graph.addNode(2, 4, 3, 0);
    graph.sampleRate = 5;

    R_MemoryFile file(64);
    file << graph;
    graph.writeCurveStream(file);
    file.toRead();
    T_Graph samples;
    file >> samples;
    const T_GraphCurve curve(file);
    EXPECT_EQ(file.getRemaining(), 0u);

    EXPECT_EQ(samples.getSampleCount(), 5);
    float values[3];
    samples.sampleLayers(values, 0.25f);
    EXPECT_NEAR(values[0], 1, 0.01);
    EXPECT_EQ(values[1], 3);
    EXPECT_EQ(curve.getLayerCount(), 2);
    EXPECT_EQ(curve.getCurveValue(0, 1.5f), 3);
    EXPECT_EQ(curve.getCurveValue(1, 1.5f), 3);
}

} // namespace
