#pragma once

#include <sys/resource.h>

#include <csignal>

namespace testkit {

// A disk that is full after some bytes of each file.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes, bool kills = false) {
        std::signal(SIGXFSZ, kills ? SIG_DFL : SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit{bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit m_before;
};

} // namespace testkit
