#pragma once

#include "curvelib/GraphLayer.h"

class R_MemoryFile;

// Up to three sampled curves over 0 to 1, such as the bounds between which a particle's size is drawn, or the
// red, green and blue of its colour. Times outside 0 to 1 count as the nearest of these.
class T_Graph {
public:
    static constexpr int MaximumLayers = 3;

    T_Graph() = default; // no layers
    // Quantises samples: all those of the first layer, then all those of the next. There is at least one
    // each.
    T_Graph(int layerCount, int sampleCount, const float* samples);
    T_Graph(const T_Graph& other) { construct(other); }
    T_Graph& operator=(const T_Graph& other) {
        construct(other);
        return *this;
    }
    ~T_Graph() { destruct(); }

    void construct(const T_Graph& other); // shares the other's layers
    void destruct();

    int getLayerCount() const { return m_layerCount; }
    int getSampleCount() const { return m_sampleCount; }

    // One value for each layer.
    void sampleLayers(float* out, float t) const;
    void integrateLayers(float* out, float t0, float t1) const;
    // Between the first two layers, at a place that each call draws anew.
    float sampleRandomBetweenLayers(float t) const;
    float integrateRandomBetweenLayers(float t0, float t1) const;

    friend R_MemoryFile& operator<<(R_MemoryFile& file, const T_Graph& graph);
    // A graph that cannot be read has no layers.
    friend R_MemoryFile& operator>>(R_MemoryFile& file, T_Graph& graph);

private:
    void append(T_GraphLayer layer) { m_layers[m_layerCount++] = T_GraphLayer::share(std::move(layer)); }

    int m_layerCount = 0, m_sampleCount = 0;
    const T_GraphLayer* m_layers[MaximumLayers] = {};
};

class T_GraphException : public R_Exception {
protected:
    T_GraphException() = default;
};

class T_GraphFileFormatException : public T_GraphException {
public:
    explicit T_GraphFileFormatException(const char* fileName) {
        setError("T_Graph: Invalid File Structure in %s\nin %s", "T_Graph", fileName);
    }
};

class T_GraphFileVersionException : public T_GraphException {
public:
    T_GraphFileVersionException(int version, int expected, const char* fileName) {
        setError("T_Graph: Invalid File Version in %s\nCurrent: %8x  Expected: %8x\nin %s", "T_Graph",
                 version, expected, fileName);
    }
};
