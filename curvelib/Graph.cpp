/*
 * Builds, copies, samples and streams graphs of up to three layers of quantised samples. Graphs
 * can hold the same layer: a copy adds a reference to each, and destruct gives it back. New layers
 * enter through append, which keeps the layer count equal to the number of filled places. Reading
 * accepts two forms, one with quantised layers and an older one with plain floats; writing
 * produces the first alone. The head is checked against the bytes left before anything is
 * allocated by it.
 */
#include "curvelib/Graph.h"

#include "bedrock/Assert.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/Random.h"
#include "platform/services/DiskPath.h"

#include <algorithm>

namespace {

enum Tag { FloatGraphTag = 113, GraphTag = 114, LayerTag = 115 };
constexpr int FloatGraphVersion = 3, GraphVersion = 1, LayerVersion = 1;

// A time that is not a number fails the comparison and becomes 0.
float clampTime(float t) { return t > 0 ? std::min(t, 1.0f) : 0.0f; }

// A graph of one layer leaves nothing to choose.
float drawBetween(const float* values, int layerCount) {
    // Drawn before the layers are counted, so that a graph of one layer also uses up a random
    // number and the sequence does not depend on the graph.
    const float share = M_RAND_01();
    return layerCount > 1 ? values[0] + (values[1] - values[0]) * share : values[0];
}

[[noreturn]] void refuse(const R_MemoryFile& file) {
    R_throw<T_GraphFileFormatException>(platform::shownName(file.getFilename()).c_str());
}

void checkVersion(const R_MemoryFile& file, int version, int expected) {
    if (version != expected)
        R_throw<T_GraphFileVersionException>(version, expected,
                                             platform::shownName(file.getFilename()).c_str());
}

T_GraphLayer readLayer(R_MemoryFile& file, int graphSampleCount) {
    int tag, version, sampleCount;
    file >> tag >> version;
    if (tag != LayerTag) refuse(file);
    checkVersion(file, version, LayerVersion);
    float minimum, step;
    file >> sampleCount >> minimum >> step;
    // Each layer repeats the sample count. It must equal that of the graph, which has been checked
    // against the bytes left, before it sizes the buffer.
    if (sampleCount != graphSampleCount) refuse(file);
    T_GraphLayer::Bytes bytes(sampleCount);
    file.read(bytes.data(), sampleCount);
    return {minimum, step, std::move(bytes)};
}

// The older form: samples as they were, those of all layers together.
T_Graph readFloatGraph(R_MemoryFile& file, int layerCount, int sampleCount) {
    std::vector<float, R_Allocator<float>> samples(static_cast<std::size_t>(layerCount) * sampleCount);
    // The file goes through all layers for each sample, while the constructor wants each layer
    // whole. With two layers of three samples, the file's fourth value is sample 1 of layer 1 and
    // goes to 1 * 3 + 1 = 4.
    for (int sample = 0; sample < sampleCount; ++sample)
        for (int layer = 0; layer < layerCount; ++layer) file >> samples[layer * sampleCount + sample];
    return T_Graph(layerCount, sampleCount, samples.data());
}

} // namespace

// The default constructor has finished before the body runs, so if a later layer throws, the
// destructor still releases the earlier ones.
T_Graph::T_Graph(int layerCount, int sampleCount, const float* samples) : T_Graph() {
    R_ASSERT(layerCount <= MaximumLayers);
    m_sampleCount = sampleCount;
    for (int i = 0; i < layerCount; ++i)
        append(T_GraphLayer::quantise(samples + static_cast<std::ptrdiff_t>(i) * sampleCount, sampleCount));
}

void T_Graph::construct(const T_Graph& other) {
    // Otherwise destruct would release the very layers that are to be copied.
    if (this == &other) return;
    destruct();
    m_sampleCount = other.m_sampleCount;
    for (; m_layerCount < other.m_layerCount; ++m_layerCount)
        m_layers[m_layerCount] = other.m_layers[m_layerCount]->addReference();
}

// The count falls with each layer and ends at 0, so a further call, such as the destructor's,
// finds nothing to release.
void T_Graph::destruct() {
    while (m_layerCount > 0) T_GraphLayer::release(m_layers[--m_layerCount]);
    m_sampleCount = 0;
}

void T_Graph::sampleLayers(float* out, float t) const {
    for (int i = 0; i < m_layerCount; ++i) out[i] = m_layers[i]->sample(clampTime(t));
}

// Each end is clamped by itself: an interval from 1.5 to 2 shrinks to one from 1 to 1.
void T_Graph::integrateLayers(float* out, float t0, float t1) const {
    for (int i = 0; i < m_layerCount; ++i) out[i] = m_layers[i]->integrate(clampTime(t0), clampTime(t1));
}

float T_Graph::sampleRandomBetweenLayers(float t) const {
    // Zeroed because a graph without layers fills in nothing; the result is then 0.
    float values[MaximumLayers] = {};
    sampleLayers(values, t);
    return drawBetween(values, m_layerCount);
}

float T_Graph::integrateRandomBetweenLayers(float t0, float t1) const {
    float values[MaximumLayers] = {};
    integrateLayers(values, t0, t1);
    return drawBetween(values, m_layerCount);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const T_Graph& graph) {
    file << int(GraphTag) << GraphVersion << graph.m_layerCount << graph.m_sampleCount;
    for (int i = 0; i < graph.m_layerCount; ++i) {
        const T_GraphLayer& layer = *graph.m_layers[i];
        file << int(LayerTag) << LayerVersion << layer.getSampleCount() << layer.getMinimum()
             << layer.getStep();
        file.write(layer.getBytes(), layer.getSampleCount());
    }
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, T_Graph& graph) {
    graph.destruct();
    int tag, version, layerCount, sampleCount;
    file >> tag >> version;
    if (tag != GraphTag && tag != FloatGraphTag) refuse(file);
    checkVersion(file, version, tag == GraphTag ? GraphVersion : FloatGraphVersion);
    file >> layerCount >> sampleCount;
    // An empty graph may name any number of samples: it has none.
    const std::int64_t sampleSize = tag == GraphTag ? 1 : sizeof(float);
    // The sample size makes the product 64 bits wide, so a huge sample count cannot wrap round and
    // pass. Two float layers of 100 samples need 2 * 4 * 100 = 800 bytes. For quantised layers
    // this is a lower bound, as their heads are not counted.
    if (layerCount < 0 || layerCount > T_Graph::MaximumLayers || sampleCount < (layerCount ? 1 : 0) ||
        layerCount * sampleSize * sampleCount > file.getRemaining())
        refuse(file);

    if (tag == FloatGraphTag) {
        graph = readFloatGraph(file, layerCount, sampleCount);
        return file;
    }
    T_Graph read;
    read.m_sampleCount = sampleCount;
    while (read.m_layerCount < layerCount) read.append(readLayer(file, sampleCount));
    // Replaces the target only now; if a layer is refused, the target stays as empty as destruct
    // left it.
    graph = read;
    return file;
}
