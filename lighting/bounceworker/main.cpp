#include "gi/stream/Console.h"
#include "lighting/bounceworker/CellClient.h"

#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <thread>

int main() {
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
