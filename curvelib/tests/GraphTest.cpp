/*
 * Checks T_Graph from its samples to its bytes and back: the written form, sampling and integrals,
 * random draws between layers, the sharing of equal layers, the older form and broken files.
 * Expected streams are put together by hand, so a change of the format shows here. Several tests
 * end with countPooled at 0, which proves that no graph kept a reference too many.
 */
#include "curvelib/Graph.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/Random.h"
#include "testkit/Errors.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

namespace {

using testing::ElementsAre;
using testing::FloatEq;
using Bytes = std::vector<std::uint8_t>;

struct Stream : R_MemoryFile {
    // The name turns up at the end of the error messages that the last test expects.
    Stream() : R_MemoryFile(64) { setFilename("fire.psr"); }
};

std::string written(const T_Graph& graph) {
    return testkit::written([&](R_MemoryFile& file) { file << graph; });
}

// The samples come layer after layer: twelve of them in three layers make four for each.
T_Graph graphOf(std::initializer_list<float> samples, int layerCount = 1) {
    return T_Graph(layerCount, static_cast<int>(samples.size()) / layerCount, samples.begin());
}

float sample(const T_Graph& graph, float t) {
    // sampleLayers writes a value for each layer, so there must be room for the most a graph can
    // have, though only the first is returned.
    float value[T_Graph::MaximumLayers];
    graph.sampleLayers(value, t);
    return value[0];
}

float integral(const T_Graph& graph, float from, float to) {
    float value[T_Graph::MaximumLayers];
    graph.integrateLayers(value, from, to);
    return value[0];
}

TEST(Graph, IsWrittenWithItsSamplesOverTheRangeOfTheirLayer) {
    // Ties go to the even byte. The second layer is constant, the third lies below 0.
    const T_Graph graph = graphOf({0, 0.5f, 1.5f, 255, /**/ 0.1f, 0.1f, 0.1f, 0.1f, /**/ -3, -1, -2, -3}, 3);
    Stream expected;
    expected << 114 << 1 << 3 << 4;
    // The count in a layer's record is 4 and four bytes follow: the repeated first byte that
    // T_GraphLayer keeps in memory is not written. The step is the range over 255, as 2 / 255 for
    // the layer from -3 to -1.
    const auto layer = [&](float minimum, float step, Bytes bytes) {
        expected << 115 << 1 << 4 << minimum << step;
        expected.write(bytes.data(), 4);
    };
    layer(0, 1, {0, 0, 2, 255});
    layer(0.1f, 0, {0, 0, 0, 0});
    layer(-3, 2.0f / 255, {0, 255, 128, 0});
    EXPECT_EQ(written(graph), testkit::bytesOf(expected));

    T_Graph read;
    expected.toRead();
    expected >> read;
    EXPECT_EQ(expected.getRemaining(), 0u);
    // Writing what was read must give the same bytes, or graphs would drift each time they are
    // saved.
    EXPECT_EQ(written(read), written(graph));
    float values[3];
    read.sampleLayers(values, 1);
    EXPECT_THAT(values, ElementsAre(255, 0.1f, -3));
}

// Five samples make four segments of 0.25. Their areas are 0.25, 0.25, 0 and 0.5, which add up to
// 1. Times outside 0 to 1 are held at the ends, also as limits of an integral, and swapped limits
// change the sign. The tolerance is for the bytes: 2 of 4 is stored as 128 and reads as 2.008.
TEST(Graph, JoinsItsSamplesWithStraightLines) {
    const T_Graph graph = graphOf({0, 2, 0, 0, 4});
    const float nan = std::nanf("");
    const float cases[][2] = {{0, 0}, {0.125f, 1}, {0.25f, 2}, {0.875f, 2},
                              {1, 4}, {-5, 0},     {5, 4},     {nan, 0}};
    for (const auto& [t, value] : cases) EXPECT_NEAR(sample(graph, t), value, 0.02f) << t;

    const float integrals[][3] = {{0, 0.125f, 0.0625f}, {0, 1, 1},           {0.125f, 0.375f, 0.375f},
                                  {1, 0, -1},           {0.25f, 0.25f, 0},   {0.125f, 0.875f, 0.5625f},
                                  {-1, 2, 1},           {0.875f, 1, 0.375f}, {1, 1, 0}};
    for (const auto& [from, to, value] : integrals)
        EXPECT_NEAR(integral(graph, from, to), value, 0.01f) << from << " to " << to;

    const T_Graph constant = graphOf({7});
    EXPECT_EQ(sample(constant, 0.3f), 7);
    EXPECT_EQ(sample(constant, 1), 7);
    EXPECT_FLOAT_EQ(integral(constant, 0.25f, 0.75f), 3.5f);
}

TEST(Graph, DrawsBetweenItsFirstTwoLayers) {
    const T_Graph graph = graphOf({10, 10, 20, 20}, 2);
    R_srand(5);
    const float first = M_RAND_01(), second = M_RAND_01();
    // The same seed again, so that the graph draws the two numbers just noted. Each call must take
    // exactly one, or the second expectation fails.
    R_srand(5);
    EXPECT_FLOAT_EQ(graph.sampleRandomBetweenLayers(0.5f), 10 + 10 * first);
    EXPECT_FLOAT_EQ(graph.integrateRandomBetweenLayers(0, 0.5f), 5 + 5 * second);
    // With a single layer there is nothing to draw between and its value comes back; an empty
    // graph gives 0.
    EXPECT_EQ(graphOf({10, 10}).sampleRandomBetweenLayers(0.5f), 10);
    EXPECT_EQ(T_Graph().sampleRandomBetweenLayers(0.5f), 0);
}

TEST(Graph, SharesEqualLayers) {
    {
        // Both layers of this graph and the one of the next have the same content, so the pool
        // holds one.
        const T_Graph first = graphOf({1, 2, 3, 1, 2, 3}, 2);
        T_Graph second = graphOf({1, 2, 3});
        EXPECT_EQ(T_GraphLayer::countPooled(), 1u);
        {
            const T_Graph copy(first);
            // Drops one reference to the shared layer, which stays for the other graphs, and adds
            // a second layer to the pool.
            second = graphOf({5, 6});
            // Assigning a graph to itself must not release the only reference to its layer before
            // taking it again.
            second = second;
            EXPECT_EQ(T_GraphLayer::countPooled(), 2u);
        }
        second = first;
        EXPECT_EQ(T_GraphLayer::countPooled(), 1u);
        EXPECT_EQ(written(second), written(first));
        // Takes away only this graph's references; the first one must still give its values.
        second.destruct();
        EXPECT_EQ(second.getLayerCount(), 0);
        EXPECT_EQ(sample(first, 1), 3);
        // Written differently, so not the same.
        second = graphOf({0.0f});
        // 0 and -0 are equal as numbers, so a pool ordered by value would give both graphs one
        // layer, and one of them would be written with the wrong sign.
        const T_Graph negative = graphOf({-0.0f});
        EXPECT_NE(written(second), written(negative));
    }
    EXPECT_EQ(T_GraphLayer::countPooled(), 0u);
}

TEST(Graph, ReadsTheOlderFormAndEmptyGraphs) {
    Stream file;
    // This form holds floats place by place, not layer by layer: 1, 10, 2, 30, 4, 20 is one layer
    // of 1, 2, 4 and another of 10, 30, 20.
    file << 113 << 3 << 2 << 3;
    for (float value : {1.0f, 10.0f, 2.0f, 30.0f, 4.0f, 20.0f}) file << value;
    file << T_Graph();
    file.toRead();
    T_Graph graph;
    file >> graph;
    EXPECT_EQ(written(graph), written(graphOf({1, 2, 4, 10, 30, 20}, 2)));
    // Reading an empty graph into a filled one has to let go of its layers.
    file >> graph;
    EXPECT_EQ(graph.getLayerCount(), 0);
    EXPECT_EQ(T_GraphLayer::countPooled(), 0u);
}

TEST(Graph, RefusesWhatIsNoGraphAndKeepsNothingOfIt) {
    const std::string structure = "T_Graph: Invalid File Structure in T_Graph\nin fire.psr";
    const std::string version =
        "T_Graph: Invalid File Version in T_Graph\nCurrent:        2  Expected:        ";
    // Four bytes of samples follow whatever the count says, so a count can promise more than there
    // is.
    const auto layer = [](R_MemoryFile& file, int tag, int version, int count) {
        file << tag << version << count << 0.0f << 1.0f;
        file.write("abcd", 4);
    };
    // Where the second of two layers is wrong, the first has been read already and must be
    // released. The huge counts have to fail as a wrong structure, not at the end of the file. A
    // file that stops inside a layer's head gives the stream's own error.
    const struct {
        std::function<void(R_MemoryFile&)> write;
        std::string message;
    } cases[] = {
        {[](auto& file) { file << 112 << 1; }, structure},
        {[](auto& file) { file << 114 << 2; }, version + "1\nin fire.psr"},
        {[](auto& file) { file << 113 << 2; }, version + "3\nin fire.psr"},
        {[&](auto& file) { file << 114 << 1 << 1 << 4, layer(file, 116, 1, 4); }, structure},
        {[&](auto& file) { file << 114 << 1 << 1 << 4, layer(file, 115, 2, 4); }, version + "1\nin fire.psr"},
        {[&](auto& file) { file << 114 << 1 << 1 << 4, layer(file, 115, 1, 3); }, structure},
        {[&](auto& file) { file << 114 << 1 << 2 << 4, layer(file, 115, 1, 4), layer(file, 115, 1, 3); },
         structure},
        {[&](auto& file) { file << 114 << 1 << 4 << 4, layer(file, 115, 1, 4); }, structure},
        {[&](auto& file) { file << 114 << 1 << -1 << 4, layer(file, 115, 1, 4); }, structure},
        {[&](auto& file) { file << 114 << 1 << 1 << 0, layer(file, 115, 1, 0); }, structure},
        {[&](auto& file) { file << 114 << 1 << 1 << 0x7FFFFFFF, layer(file, 115, 1, 0x7FFFFFFF); },
         structure},
        {[](auto& file) { file << 113 << 3 << 3 << 0x7FFFFFFF << 1.0f; }, structure},
        {[](auto& file) { file << 114 << 1 << 0 << -4; }, structure},
        {[](auto& file) { file << 114 << 1 << 1 << 4 << 115 << 1; },
         "Read of the end of an R_MemoryFile(\"fire.psr\")"},
    };
    for (const auto& [write, message] : cases) {
        // Starts with a layer, to show that a failed read leaves the graph empty and does not
        // bring back the old content.
        T_Graph graph = graphOf({1, 2});
        Stream file;
        write(file);
        file.toRead();
        EXPECT_EQ(testkit::errorOf([&] { file >> graph; }), message);
        EXPECT_EQ(graph.getLayerCount(), 0);
        EXPECT_EQ(T_GraphLayer::countPooled(), 0u);
    }
}

} // namespace
