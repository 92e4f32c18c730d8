#include "curvelib/GraphCurve.h"

#include "bedrock/MemoryFile.h"

#include <algorithm>

namespace {

// Nodes at the same time leave no slope between them.
float ratio(float dividend, float divisor) { return divisor == 0 ? 0 : dividend / divisor; }

} // namespace

void T_GraphCurve::construct(R_MemoryFile& file) {
    destruct();
    int tag, version, type, layerCount, nodeCount;
    file >> tag >> version >> type >> layerCount >> nodeCount;
    if (layerCount < 0 || nodeCount < 0 ||
        std::size_t(nodeCount) > file.getRemaining() / sizeof(float) / (std::size_t(layerCount) + 1))
        file.throwDataError();

    std::vector<float> times(nodeCount), values(std::size_t(layerCount) * nodeCount);
    file.read(times.data(), static_cast<unsigned>(times.size() * sizeof(float)));
    file.read(values.data(), static_cast<unsigned>(values.size() * sizeof(float)));
    m_type = type;
    m_layerCount = layerCount;
    m_times = std::move(times);
    m_values = std::move(values);
    m_constructed = true;
}

void T_GraphCurve::destruct() { *this = T_GraphCurve(); }

float T_GraphCurve::getCurveValue(int layer, float t) const {
    if (layer < 0 || layer >= m_layerCount) return 0;
    return evaluate(m_type, m_times, std::span(m_values).subspan(layer * m_times.size(), m_times.size()), t);
}

float T_GraphCurve::evaluate(int type, std::span<const float> times, std::span<const float> values, float t) {
    const int count = static_cast<int>(times.size());
    if (count == 0) return 0;
    t = std::max(times.front(), std::min(t, times.back()));
    const auto end = std::lower_bound(times.begin(), times.end() - 1, t);
    const int first = std::max(static_cast<int>(end - times.begin()) - 1, 0);

    M_Vector4 x, y;
    for (int i = 0; i < 4; ++i) {
        const int node = std::clamp(first - 1 + i, 0, count - 1);
        x[i] = times[node];
        y[i] = values[node];
    }
    // Two nodes make a straight line: it goes on at both ends.
    if (count == 2) {
        x[0] -= x[2] - x[1];
        y[0] -= y[2] - y[1];
        x[3] += x[2] - x[1];
        y[3] += y[2] - y[1];
    }
    if (type == Polynom) return evaluatePolynomValue(x, y, t);
    if (type == CatmullRom) return evaluateCRSplineValue(x, y, t);
    return 0;
}

// The cubic whose slope at each middle node is that between the node's neighbours. It is evaluated along the
// segment instead of in powers of the time, so that it meets the nodes exactly.
float T_GraphCurve::evaluatePolynomValue(const M_Vector4Template<float>& times,
                                         const M_Vector4Template<float>& values, float t) {
    const float length = times[2] - times[1];
    const float u = ratio(t - times[1], length), u2 = u * u, u3 = u2 * u;
    const float startSlope = ratio(values[2] - values[0], times[2] - times[0]) * length;
    const float endSlope = ratio(values[3] - values[1], times[3] - times[1]) * length;
    return (2 * u3 - 3 * u2 + 1) * values[1] + (3 * u2 - 2 * u3) * values[2] +
           (u3 - 2 * u2 + u) * startSlope + (u3 - u2) * endSlope;
}

float T_GraphCurve::evaluateCRSplineValue(const M_Vector4Template<float>& times,
                                          const M_Vector4Template<float>& values, float t) {
    const float length = times[2] - times[1];
    const float u = ratio(t - times[1], length), u2 = u * u, u3 = u2 * u;
    // The outer nodes are moved along their slopes to the distance of the middle ones.
    const float before = ratio(length * (values[0] - values[1]), times[1] - times[0]) + values[1];
    const float after = ratio(length * (values[3] - values[2]), times[3] - times[2]) + values[2];
    return (-0.5f * u3 + u2 - 0.5f * u) * before + (1.5f * u3 - 2.5f * u2 + 1) * values[1] +
           (-1.5f * u3 + 2 * u2 + 0.5f * u) * values[2] + (0.5f * u3 - 0.5f * u2) * after;
}
