#pragma once

#include "bedrock/System.h"

#include <cstdint>

// A stopwatch of microseconds. With a total to add to, it measures the scope that it lives in.
class KV_PerfCounter {
public:
    explicit KV_PerfCounter(std::uint64_t* total = nullptr)
        : m_last(Sys->getPerformanceCounter()), m_pTotal(total) {}
    KV_PerfCounter(const KV_PerfCounter&) = delete;
    KV_PerfCounter& operator=(const KV_PerfCounter&) = delete;
    ~KV_PerfCounter() {
        if (m_pTotal) *m_pTotal += getElapsedTime();
    }

    // Since the last call, or since the counter was made.
    std::uint32_t getElapsedTime() {
        const std::int64_t now = Sys->getPerformanceCounter();
        const std::int64_t elapsed = (now - m_last) * 1000000 / Sys->getPerformanceFrequency();
        m_last = now;
        return static_cast<std::uint32_t>(elapsed);
    }

private:
    std::int64_t m_last;
    std::uint64_t* m_pTotal;
};
