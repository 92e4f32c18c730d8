#pragma once

#include "models/records/Interpolation.h"
#include "outside/mathgfx/Color.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

template <class T> bool isUnchanged(const T& a, const T& b) { return a == b; }
// A bone that stands still within one that moves trembles in the last digits.
inline bool isUnchanged(const M_Matrix4x3d& a, const M_Matrix4x3d& b) {
    constexpr double digits = 1e-9;
    for (int row = 0; row < 4; ++row)
        if ((a[row] - b[row]).maxNorm() > digits) return false;
    return true;
}

// One number of a value, and how much it may be off.
struct NumberTolerance {
    double number, tolerance;
};

// A value over time: samples with their numbers. What stays the same for a while has one where that begins
// and one where it ends.
template <class T> class KeyTrack {
public:
    struct Sample {
        int index;
        T value;
    };

    // From its end a loop goes over to its first key from `loopTo` on, so that there must be one.
    explicit KeyTrack(int loopTo) : m_loopTo(loopTo) { m_samples.reserve(100); }

    // Samples come in order, without a gap.
    void add(const T& value, int index) {
        if (!m_samples.empty()) {
            const Sample last = m_samples.back();
            if (isUnchanged(last.value, value)) {
                if (index == m_loopTo) m_samples.push_back({index, last.value});
                return;
            }
            if (last.index != index - 1) m_samples.push_back({index - 1, last.value});
        }
        m_samples.push_back({index, value});
    }

    // Nothing changes after it.
    int lastFrame() const { return m_samples.empty() ? 0 : m_samples.back().index; }

    // The samples that are needed so that all others lie on the lines between them, within the tolerance.
    template <class Tolerance> std::vector<Sample> reduce(const Tolerance& tolerance) const {
        std::vector<Sample> keys;
        if (m_samples.empty()) return keys;
        keys.push_back(m_samples.front());
        std::size_t kept = 0;
        Corridor corridor(tolerance, m_samples.front());
        for (std::size_t end = 2; end < m_samples.size(); ++end) {
            const std::size_t last = end - 1;
            corridor.add(m_samples[last]);
            const bool endsStandstill =
                last == kept + 1 && m_samples[last].index != m_samples[kept].index + 1;
            if (!endsStandstill && m_samples[last].index != m_loopTo &&
                (corridor.leadsTo(m_samples[end]) || isLine(kept, end, tolerance)))
                continue;
            keys.push_back(m_samples[last]);
            kept = last;
            corridor = {tolerance, m_samples[last]};
        }
        if (!(keys.back().value == m_samples.back().value)) keys.push_back(m_samples.back());
        return keys;
    }

private:
    // Knows at once that samples lie on a line, however many there are since it began. Where it is not sure,
    // they are to be looked at one by one.
    template <class Tolerance> class Corridor {
    public:
        Corridor(const Tolerance& tolerance, const Sample& begin)
            : m_tolerance(&tolerance), m_index(begin.index), m_begin(tolerance.numbersOf(begin.value)) {
            m_slowest.fill(-HUGE_VAL);
            m_fastest.fill(HUGE_VAL);
        }
        void add(const Sample& sample) {
            const Numbers numbers = m_tolerance->numbersOf(sample.value);
            for (std::size_t i = 0; i < numbers.size(); ++i) {
                const double way = numbers[i].number - m_begin[i].number, frames = sample.index - m_index;
                m_slowest[i] = std::max(m_slowest[i], (way - numbers[i].tolerance) / frames);
                m_fastest[i] = std::min(m_fastest[i], (way + numbers[i].tolerance) / frames);
            }
        }
        bool leadsTo(const Sample& end) const {
            const Numbers numbers = m_tolerance->numbersOf(end.value);
            for (std::size_t i = 0; i < numbers.size(); ++i) {
                const double speed = (numbers[i].number - m_begin[i].number) / (end.index - m_index),
                             edge = (m_fastest[i] - m_slowest[i]) / 100; // where rounding could count
                if (!(speed > m_slowest[i] + edge && speed < m_fastest[i] - edge)) return false;
            }
            return m_tolerance->isStraight();
        }

    private:
        using Numbers = decltype(std::declval<Tolerance>().numbersOf(std::declval<T>()));

        const Tolerance* m_tolerance;
        int m_index;
        Numbers m_begin;
        std::array<double, std::tuple_size_v<Numbers>> m_slowest, m_fastest; // of each number, in a frame
    };

    template <class Tolerance>
    bool isLine(std::size_t begin, std::size_t end, const Tolerance& tolerance) const {
        const Sample &a = m_samples[begin], &b = m_samples[end];
        for (std::size_t i = end - 1; i > begin; --i) {
            const Sample& sample = m_samples[i];
            const double share = double(sample.index - a.index) / double(b.index - a.index);
            if (tolerance.differs(sample.value, tolerance.interpolate(a.value, b.value, share))) return false;
        }
        return true;
    }

    const int m_loopTo;
    std::vector<Sample> m_samples;
};

// When two values differ too much for one to stand for the other, and what lies between two of them.

struct FloatKeyTolerance {
    float tolerance;

    static constexpr bool isStraight() { return true; }
    std::array<NumberTolerance, 1> numbersOf(float value) const {
        return {{{double(value), double(tolerance)}}};
    }

    static float interpolate(float a, float b, double share) {
        return float(double(a) * (1 - share) + double(b) * share);
    }
    bool differs(float a, float b) const { return std::abs(a - b) > tolerance; }
};

struct ColorKeyTolerance {
    float tolerance; // of a colour from 0 to 1

    static constexpr bool isStraight() { return true; }
    std::array<NumberTolerance, 3> numbersOf(const G_FColor& color) const {
        const double most = double(tolerance) * 255;
        return {{{double(color.r), most}, {double(color.g), most}, {double(color.b), most}}};
    }

    static G_FColor interpolate(const G_FColor& a, const G_FColor& b, double share) {
        return a * float(1 - share) + b * float(share);
    }
    bool differs(const G_FColor& a, const G_FColor& b) const {
        const float most = tolerance * 255;
        return std::abs(a.r - b.r) > most || std::abs(a.g - b.g) > most || std::abs(a.b - b.b) > most;
    }
};

struct MatrixKeyTolerance {
    double rotation, position;
    QM2::Interpolation interpolation;
    bool keepScale;

    bool isStraight() const { return interpolation == QM2::Interpolation::Linear && !keepScale; }
    std::array<NumberTolerance, 12> numbersOf(const M_Matrix4x3d& m) const {
        std::array<NumberTolerance, 12> numbers;
        for (int row = 0; row < 4; ++row) {
            const double most = row == 3 ? position : rotation * std::min(m[row].length(), 1.0);
            for (int i = 0; i < 3; ++i) numbers[std::size_t(3 * row + i)] = {m[row][i], most};
        }
        return numbers;
    }
    M_Matrix4x3d interpolate(const M_Matrix4x3d& a, const M_Matrix4x3d& b, double share) const {
        return QM2::interpolate(a, b, share, interpolation, keepScale);
    }
    bool differs(const M_Matrix4x3d& a, const M_Matrix4x3d& b) const {
        if ((a.translation - b.translation).maxNorm() > position) return true;
        // Of a skeleton in other units than its figure the rows are short, and so is what they may be off.
        for (int row = 0; row < 3; ++row)
            if (const double off = (a[row] - b[row]).maxNorm();
                off > rotation || off * off > rotation * rotation * a[row].lengthSquared())
                return true;
        return false;
    }
};
