#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

namespace GI {

// Bytes on the heap that are never cleared first, and that grow in place where the system can do it:
// a message of many megabytes is neither zeroed nor copied on its way.
class N_Block {
public:
    N_Block() = default;
    explicit N_Block(std::size_t size) { resize(size); }
    N_Block(N_Block&& other) noexcept
        : m_data(std::move(other.m_data)), m_size(std::exchange(other.m_size, 0)) {}
    N_Block& operator=(N_Block&& other) noexcept {
        m_data = std::move(other.m_data);
        m_size = std::exchange(other.m_size, 0);
        return *this;
    }

    char* data() { return m_data.get(); }
    const char* data() const { return m_data.get(); }
    std::size_t size() const { return m_size; }
    // What it takes in memory, so that a flood of small ones counts too.
    std::size_t cost() const { return m_size + 128; }

    void resize(std::size_t size) {
        void* data = std::realloc(m_data.get(), size);
        if (!data) throw std::bad_alloc();
        (void)m_data.release();
        m_data.reset(static_cast<char*>(data));
        m_size = size;
    }

private:
    struct Free {
        void operator()(char* data) const { std::free(data); }
    };
    std::unique_ptr<char[], Free> m_data;
    std::size_t m_size = 0;
};

} // namespace GI
