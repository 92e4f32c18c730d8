/*
 * Builds curve records by hand in a memory file and checks the values that T_GraphCurve gives at,
 * between and beyond its nodes, for both curve types. The last test feeds it records whose counts
 * promise more than the bytes that follow.
 */
#include "curvelib/GraphCurve.h"

#include "bedrock/MemoryFile.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Nodes = std::vector<float>;

T_GraphCurve curveOf(int type, const Nodes& times, const Nodes& values) {
    R_MemoryFile file(64);
    // Ten values over five times make two layers. Without times there is nothing to divide by.
    const int layerCount = times.empty() ? 0 : static_cast<int>(values.size() / times.size());
    file << 116 << 1 << type << layerCount << static_cast<int>(times.size());
    file.write(times.data(), static_cast<unsigned>(times.size() * sizeof(float)));
    file.write(values.data(), static_cast<unsigned>(values.size() * sizeof(float)));
    file.toRead();
    return T_GraphCurve(file);
}

constexpr int polynom = 0, catmullRom = 1;

// Nodes 2 and 3 share the time 0.3, where the earlier one counts, so node 3 is left out of the
// loop. Times outside the nodes give the nearest node's value, and one that is not a number gives
// the first. A layer or a type that does not exist gives 0.
TEST(GraphCurve, MeetsItsNodesAndKeepsTheOuterOnes) {
    const Nodes times = {-1, 0.1f, 0.3f, 0.3f, 2}, values = {3, -1, 0.7f, 9, 5, /**/ 1, 2, 3, 4, 5};
    for (int type : {polynom, catmullRom}) {
        const T_GraphCurve curve = curveOf(type, times, values);
        EXPECT_EQ(curve.getLayerCount(), 2);
        for (int node : {0, 1, 2, 4})
            for (int layer : {0, 1})
                EXPECT_EQ(curve.getCurveValue(layer, times[node]), values[layer * 5 + node]) << type << node;
        EXPECT_EQ(curve.getCurveValue(1, -9), 1);
        EXPECT_EQ(curve.getCurveValue(1, 9), 5);
        EXPECT_EQ(curve.getCurveValue(1, std::nanf("")), 1);
        EXPECT_EQ(curve.getCurveValue(2, 0), 0);
        EXPECT_EQ(curve.getCurveValue(-1, 0), 0);
    }
    EXPECT_EQ(curveOf(7, times, values).getCurveValue(0, 0.1f), 0);
}

// The types differ in their end segments. For 0, 1, 4 at 0.5, a cubic with slopes 1 and 2 at its
// two nodes gives 0.5 + (1 - 2) / 8 = 0.375, and one with slopes 0.5 and 2 gives 0.3125.
TEST(GraphCurve, RunsSmoothlyBetweenItsNodes) {
    const struct {
        int type;
        Nodes times, values;
        float t, value;
    } cases[] = {
        // Slopes are taken from the neighbours, which is exact on a parabola.
        {polynom, {0, 1, 2, 3}, {0, 1, 4, 9}, 1.5f, 2.25f},
        {catmullRom, {0, 1, 2, 3}, {0, 1, 4, 9}, 1.5f, 2.25f},
        // A line stays one however far apart its nodes lie.
        {polynom, {0, 1, 3, 4}, {0, 2, 6, 8}, 1.5f, 3},
        {catmullRom, {0, 1, 3, 4}, {0, 2, 6, 8}, 1.5f, 3},
        {polynom, {0, 1}, {2, 6}, 0.25f, 3},
        {catmullRom, {0, 1}, {2, 6}, 0.25f, 3},
        // The end segments lie between their own two nodes.
        {polynom, {0, 1, 2}, {0, 1, 4}, 0.5f, 0.375f},
        {catmullRom, {0, 1, 2}, {0, 1, 4}, 0.5f, 0.3125f},
        {polynom, {0, 1, 2}, {4, 1, 0}, 1.5f, 0.375f},
        {catmullRom, {0, 1, 2}, {4, 1, 0}, 1.5f, 0.3125f},
        {polynom, {5}, {2}, 5, 2},
        {catmullRom, {5}, {2}, 7, 2},
        // Nodes at one time.
        {polynom, {1, 1}, {2, 3}, 1, 2},
        {catmullRom, {1, 1}, {2, 3}, 1, 2},
    };
    for (const auto& [type, times, values, t, value] : cases)
        EXPECT_FLOAT_EQ(curveOf(type, times, values).getCurveValue(0, t), value)
            << "type " << type << ", " << times.size() << " nodes at " << t;
    EXPECT_EQ(curveOf(polynom, {}, {}).getCurveValue(0, 0), 0);
}

// Each record carries 12 bytes, room for three floats. One layer of two nodes needs two times and
// two values, 16 bytes, and so do four times without a layer. The huge counts overflow an int when
// multiplied. The curve that was there before is gone after a failure.
TEST(GraphCurve, RefusesMoreNodesThanThereAre) {
    T_GraphCurve curve = curveOf(polynom, {0, 1}, {2, 6});
    EXPECT_TRUE(curve.isConstructed());
    const int counts[][2] = {{1, 2}, {-1, 1}, {1, -1}, {0x7FFFFFFF, 0x7FFFFFFF}, {0x7FFFFFFF, 1}, {0, 4}};
    for (const auto& [layers, nodes] : counts) {
        R_MemoryFile file(64);
        file << 116 << 1 << 0 << layers << nodes;
        file.write("123456789012", 12);
        file.toRead();
        EXPECT_THROW(curve.construct(file), R_MemoryFileException_DataError*) << layers << " " << nodes;
        EXPECT_FALSE(curve.isConstructed());
        EXPECT_EQ(curve.getCurveValue(0, 0), 0);
    }
}

} // namespace
