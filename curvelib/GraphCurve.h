#pragma once

#include "outside/maths/Vector4.h"

#include <span>
#include <vector>

class R_MemoryFile;

// Curves through nodes at any distance. Outside its nodes a curve keeps the value of the nearest one.
class T_GraphCurve {
public:
    enum Type { Polynom = 0, CatmullRom = 1 };

    T_GraphCurve() = default;
    explicit T_GraphCurve(R_MemoryFile& file) { construct(file); }
    virtual ~T_GraphCurve() = default;

    void construct(R_MemoryFile& file);
    void destruct();
    bool isConstructed() const { return m_constructed; }

    int getLayerCount() const { return m_layerCount; }
    float getCurveValue(int layer, float t) const; // 0 without such a layer

    // The curve of a type through nodes in ascending order; 0 for an unknown type.
    static float evaluate(int type, std::span<const float> times, std::span<const float> values, float t);
    // Between the middle two of four nodes.
    static float evaluatePolynomValue(const M_Vector4Template<float>& times,
                                      const M_Vector4Template<float>& values, float t);
    static float evaluateCRSplineValue(const M_Vector4Template<float>& times,
                                       const M_Vector4Template<float>& values, float t);

private:
    int m_type = Polynom, m_layerCount = 0;
    std::vector<float> m_times;
    std::vector<float> m_values; // of all nodes in the first layer, then in the next
    bool m_constructed = false;
};
