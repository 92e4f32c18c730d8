#pragma once

#include <sys/types.h>

#include <cerrno>

namespace GI {

// What a read from a connection has shown.
enum class N_Reading {
    Open,
    Ended, // the peer says no more, but may still listen
    Broken
};

// From the result of the system's call.
inline N_Reading readingOf(ssize_t count) {
    if (count > 0) return N_Reading::Open;
    if (count == 0) return N_Reading::Ended;
    return errno == EAGAIN || errno == EINTR ? N_Reading::Open : N_Reading::Broken;
}

} // namespace GI
