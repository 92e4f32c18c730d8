#pragma once

#include "bedrock/Memory.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// One curve over 0 to 1: evenly spaced samples of a byte each, spread over the curve's own range, with
// straight lines between them. A single sample is a constant.
//
// Equal layers exist once. Graphs share them through a pool and count their references; the pool belongs to
// the one thread that makes and destroys graphs.
class T_GraphLayer {
public:
    using Bytes = std::vector<std::uint8_t, R_Allocator<std::uint8_t>>;

    // A byte b stands for b * step + minimum. There is at least one.
    T_GraphLayer(float minimum, float step, Bytes bytes);
    static T_GraphLayer quantise(const float* samples, int count);

    // The pool's own layer of this content, with one more reference.
    static const T_GraphLayer* share(T_GraphLayer layer);
    const T_GraphLayer* addReference() const;
    static void release(const T_GraphLayer* layer);
    static std::size_t countPooled();

    int getSampleCount() const { return static_cast<int>(m_bytes.size()) - 1; }
    float getMinimum() const { return m_minimum; }
    float getStep() const { return m_step; }
    const std::uint8_t* getBytes() const { return m_bytes.data(); }

    // Both expect times from 0 to 1.
    float sample(float t) const;
    float integrate(float from, float to) const;

    bool operator<(const T_GraphLayer& other) const;

private:
    int countSegments() const { return std::max(getSampleCount() - 1, 1); }
    int segmentAt(float position) const { return std::min(static_cast<int>(position), countSegments() - 1); }
    float valueOf(int index) const { return static_cast<float>(m_bytes[index]) * m_step + m_minimum; }
    float valueAt(float position) const; // counted in segments

    mutable int m_references = 0;
    float m_minimum, m_step;
    Bytes m_bytes; // the first one is repeated at the end, so that a single one has a segment too
};
