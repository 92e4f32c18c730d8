/*
 * Closes a system descriptor when its owner goes, with -1 standing for none; moving passes the
 * ownership on.
 */
#pragma once

#include <unistd.h>

#include <utility>

namespace GI {

// Owns a file descriptor of the system.
class N_Descriptor {
public:
    N_Descriptor() = default;
    explicit N_Descriptor(int number) : m_number(number) {}
    N_Descriptor(N_Descriptor&& other) noexcept : m_number(std::exchange(other.m_number, -1)) {}
    N_Descriptor& operator=(N_Descriptor&& other) noexcept {
        // The former descriptor goes to the other object, which closes it when it is reset or
        // destroyed.
        std::swap(m_number, other.m_number);
        return *this;
    }
    ~N_Descriptor() { reset(); }

    explicit operator bool() const { return m_number >= 0; }
    int get() const { return m_number; }
    void reset() {
        if (m_number >= 0) ::close(std::exchange(m_number, -1));
    }

private:
    int m_number = -1;
};

} // namespace GI
