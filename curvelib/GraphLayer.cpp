/*
 * Packs float samples into bytes spread from the smallest sample to the largest, and reads values
 * and integrals back by joining neighbours with straight lines. A new layer goes through share,
 * which hands out the pool's layer of that content; each reference taken there or by addReference
 * needs one release. The pool is a set, so what operator< compares must not change in a pooled
 * layer. The reference count takes no part in the order and may.
 */
#include "curvelib/GraphLayer.h"

#include "bedrock/Assert.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <set>
#include <tuple>

namespace {

using Pool = std::set<T_GraphLayer, std::less<T_GraphLayer>, R_Allocator<T_GraphLayer>>;

// Lives as long as it holds a layer, so that graphs among a program's statics never outlive it.
Pool* pool = nullptr;

} // namespace

T_GraphLayer::T_GraphLayer(float minimum, float step, Bytes bytes)
    : m_minimum(minimum), m_step(step), m_bytes(std::move(bytes)) {
    R_ASSERT(!m_bytes.empty());
    m_bytes.push_back(m_bytes.front());
}

// For -3, -1, -2, -3 the range is 2 and the step 2 / 255; -2 scales to 127.5, a tie that rounds to
// the even 128. Equal samples get a step of 0, so they come back exactly.
T_GraphLayer T_GraphLayer::quantise(const float* samples, int count) {
    float minimum = FLT_MAX, maximum = -FLT_MAX;
    for (int i = 0; i < count; ++i) {
        minimum = std::min(minimum, samples[i]);
        maximum = std::max(maximum, samples[i]);
    }
    // In double, because the difference of two large floats can overflow a float.
    const double range = static_cast<double>(maximum) - minimum;
    Bytes bytes;
    bytes.reserve(count + 1);
    for (int i = 0; i < count; ++i) {
        const double scaled = (static_cast<double>(samples[i]) - minimum) * 255 / range;
        // Not a number when the range is empty.
        bytes.push_back(scaled > 0 ? static_cast<std::uint8_t>(std::nearbyint(std::min(scaled, 255.0))) : 0);
    }
    return {minimum, static_cast<float>(range / 255), std::move(bytes)};
}

const T_GraphLayer* T_GraphLayer::share(T_GraphLayer layer) {
    if (!pool) pool = R_new<Pool>();
    // When an equal layer is there already, insert keeps that one and the argument is dropped.
    return pool->insert(std::move(layer)).first->addReference();
}

const T_GraphLayer* T_GraphLayer::addReference() const {
    ++m_references;
    return this;
}

void T_GraphLayer::release(const T_GraphLayer* layer) {
    if (--layer->m_references > 0) return;
    pool->erase(pool->find(*layer));
    if (!pool->empty()) return;
    R_delete(pool);
    pool = nullptr;
}

std::size_t T_GraphLayer::countPooled() { return pool ? pool->size() : 0; }

// At the end of five samples the position is 4, the segment 3 and the share 1, which gives the
// last sample itself.
float T_GraphLayer::valueAt(float position) const {
    const int segment = segmentAt(position);
    const float share = position - static_cast<float>(segment);
    return valueOf(segment) * (1 - share) + valueOf(segment + 1) * share;
}

float T_GraphLayer::sample(float t) const { return valueAt(t * static_cast<float>(countSegments())); }

// Over 0, 2, 0, 0, 4 from 0.125 to 0.375, start is 0.5 and end 1.5. The two pieces add 0.75 each,
// and 1.5 over 4 segments is 0.375.
float T_GraphLayer::integrate(float from, float to) const {
    if (to < from) return -integrate(to, from);
    const float segments = static_cast<float>(countSegments());
    const float start = from * segments, end = to * segments;
    const int first = segmentAt(start), last = segmentAt(end);
    if (first == last) return valueAt((start + end) / 2) * (to - from);

    // A straight line has its mean in the middle.
    const float firstEnd = static_cast<float>(first + 1), lastStart = static_cast<float>(last);
    float sum = valueAt((start + firstEnd) / 2) * (firstEnd - start);
    for (int i = first + 1; i < last; ++i) sum += (valueOf(i) + valueOf(i + 1)) / 2;
    sum += valueAt((lastStart + end) / 2) * (end - lastStart);
    return sum / segments;
}

// Numbers by their bits: files may hold what has no order, and 0 and -0 are written differently.
bool T_GraphLayer::operator<(const T_GraphLayer& other) const {
    const auto range = [](const T_GraphLayer& layer) {
        return std::tuple(layer.m_bytes.size(), std::bit_cast<std::uint32_t>(layer.m_minimum),
                          std::bit_cast<std::uint32_t>(layer.m_step));
    };
    if (range(*this) != range(other)) return range(*this) < range(other);
    return m_bytes < other.m_bytes;
}
