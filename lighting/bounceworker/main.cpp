#include "gi/stream/Console.h"
#include "lighting/bounceworker/CellClient.h"
#include "platform/services/Process.h"

#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <thread>

int main(int argc, char** argv) {
    if (platform::asksForHelp(argc, argv)) {
        GI::consolePrintf(
            "Usage: bounceworker\n"
            "Lights cells of levels for a bouncehub, until that sends it away.\n"
            "Reads config.txt in the current folder: the server's address, and below it the port.\n");
        return 0;
    }
    // It may go at any time. As the first process of a container it hears only the signals that it handles; a
    // shell elsewhere wants to know that Ctrl+C has ended it.
    const auto end = [](int) { std::_Exit(0); };
    std::signal(SIGTERM, end);
    if (::getpid() == 1) std::signal(SIGINT, end);
    // Whoever works at this machine comes first.
    ::setpriority(PRIO_PROCESS, 0, 5);
    try {
        GI::CellClient client(GI::readServerAddress("config.txt"));
        if (::isatty(STDOUT_FILENO)) GI::consolePrintf("\033]0;bounceworker\a");
        for (;;) {
            switch (client.clientStep()) {
            case GI::CellClient::Turn::SentAway:
                return 0;
            case GI::CellClient::Turn::Idle:
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                break;
            case GI::CellClient::Turn::Busy:
                break;
            }
        }
    } catch (const std::exception& error) {
        GI::consolePrintf("%s", error.what());
        return 1;
    }
}
