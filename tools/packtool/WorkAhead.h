#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <future>
#include <mutex>
#include <thread>
#include <vector>

// Does numbered pieces of work on all cores and hands out their results in order. It runs ahead of whoever
// takes them only as far as the pieces under way stay below a quarter of a gigabyte together.
template <class Result> class WorkAhead {
public:
    WorkAhead(std::vector<std::uint64_t> sizes, std::function<Result(std::size_t)> work)
        : m_sizes(std::move(sizes)), m_work(std::move(work)), m_results(m_sizes.size()) {
        const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
        for (std::size_t i = std::min(cores, m_sizes.size()); i > 0; --i)
            m_workers.emplace_back([this] { run(); });
    }
    ~WorkAhead() {
        {
            std::lock_guard lock(m_mutex);
            m_started = m_sizes.size();
        }
        m_taken.notify_all();
    }
    WorkAhead(const WorkAhead&) = delete;
    WorkAhead& operator=(const WorkAhead&) = delete;

    // Throws what the work threw.
    Result next() {
        Result result = m_results[m_next].get_future().get();
        {
            std::lock_guard lock(m_mutex);
            m_underWay -= m_sizes[m_next++];
        }
        m_taken.notify_all();
        return result;
    }

private:
    static constexpr std::uint64_t Most = 256 << 20;

    void run() {
        std::unique_lock lock(m_mutex);
        for (;;) {
            m_taken.wait(lock, [this] {
                return m_started == m_sizes.size() || m_underWay == 0 ||
                       m_underWay + m_sizes[m_started] <= Most;
            });
            if (m_started == m_sizes.size()) return;
            const std::size_t piece = m_started++;
            m_underWay += m_sizes[piece];
            lock.unlock();
            try {
                m_results[piece].set_value(m_work(piece));
            } catch (...) {
                m_results[piece].set_exception(std::current_exception());
            }
            lock.lock();
        }
    }

    const std::vector<std::uint64_t> m_sizes;
    const std::function<Result(std::size_t)> m_work;
    std::vector<std::promise<Result>> m_results;
    std::mutex m_mutex;
    std::condition_variable m_taken;
    std::size_t m_started = 0, m_next = 0;
    std::uint64_t m_underWay = 0;
    std::vector<std::jthread> m_workers; // last, so that they end first
};
