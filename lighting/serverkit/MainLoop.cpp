#include "lighting/serverkit/MainLoop.h"

#include <poll.h>
#include <signal.h>
#include <sys/resource.h>
#include <termios.h>
#include <unistd.h>

#include <chrono>
#include <iterator>
#include <thread>

namespace GI {

namespace {

volatile sig_atomic_t stopRequested = 0;

// Has the terminal hand over each key at once instead of whole lines, and sets it back.
class Keyboard {
public:
    Keyboard() : m_usable(isInFront() && ::tcgetattr(STDIN_FILENO, &m_lines) == 0) {
        isWatched = true;
        if (!m_usable) return;
        termios keys = m_lines;
        keys.c_lflag &= ~tcflag_t(ICANON);
        ::tcsetattr(STDIN_FILENO, TCSANOW, &keys);
    }
    ~Keyboard() {
        isWatched = false;
        // Takes the pressed key along, which the shell would get otherwise.
        if (m_usable && isInFront()) ::tcsetattr(STDIN_FILENO, TCSAFLUSH, &m_lines);
    }
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    static bool isPressed() {
        pollfd keys = {STDIN_FILENO, POLLIN, 0};
        return isWatched && isInFront() && ::poll(&keys, 1, 0) == 1 && (keys.revents & POLLIN);
    }

private:
    // Keys that are typed while the program runs in the background are the shell's.
    static bool isInFront() { return ::isatty(STDIN_FILENO) && ::tcgetpgrp(STDIN_FILENO) == ::getpgrp(); }

    static inline bool isWatched = false; // by the loop; before and after it keys mean something else
    termios m_lines;
    const bool m_usable;
};

// Notes that the system asks the program to end.
class EndSignals {
public:
    EndSignals() {
        stopRequested = 0;
        struct sigaction note = {};
        note.sa_handler = [](int signal) { stopRequested = signal; };
        note.sa_flags = SA_RESTART;
        for (int i = 0; i < Count; ++i) ::sigaction(Signals[i], &note, &m_old[i]);
        if (m_old[0].sa_handler == SIG_IGN) ::sigaction(SIGHUP, &m_old[0], nullptr); // started with nohup
    }
    ~EndSignals() {
        // Both the terminal and its shell hang up, the second one while the program still puts its work away.
        if (stopRequested == SIGHUP) m_old[0].sa_handler = SIG_IGN;
        for (int i = 0; i < Count; ++i) ::sigaction(Signals[i], &m_old[i], nullptr);
    }
    EndSignals(const EndSignals&) = delete;
    EndSignals& operator=(const EndSignals&) = delete;

private:
    static constexpr int Signals[] = {SIGHUP, SIGINT, SIGTERM};
    static constexpr int Count = std::size(Signals);
    struct sigaction m_old[Count];
};

// Each connection counts as an open file, and a thousand of them are allowed at first: strangers who stay
// connected would leave none for the server's own work.
void allowManyFiles() {
    rlimit files;
    if (::getrlimit(RLIMIT_NOFILE, &files) != 0) return;
    files.rlim_cur = files.rlim_max;
    ::setrlimit(RLIMIT_NOFILE, &files);
}

} // namespace

void runUntilStopped(const std::function<bool()>& pass) {
    allowManyFiles();
    const Keyboard keyboard;
    const EndSignals signals;
    while (!isToStop())
        if (!pass()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

// Stays true after the loop: whoever puts the server's work away waits for nothing either.
bool isToStop() {
    if (!stopRequested && Keyboard::isPressed()) stopRequested = SIGINT;
    return stopRequested;
}

} // namespace GI
