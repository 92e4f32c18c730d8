#pragma once

#include "lighting/bounceworker/RadiositySolver.h"

#include <tbb/parallel_for.h>

namespace GI {

// The shares are of about one size, so each is handed out by itself.
template <class Work> void RadiositySolver::forBands(const Work& work) {
    tbb::parallel_for(
        tbb::blocked_range<std::size_t>(0, m_shares.size(), 1),
        [&](const tbb::blocked_range<std::size_t>& range) {
            for (std::size_t i = range.begin() ? m_shares[range.begin() - 1] : 0;
                 i < m_shares[range.end() - 1]; ++i)
                work(m_bands[i]);
        },
        tbb::simple_partitioner());
}

} // namespace GI
