// Speaks like a calculation client, and reads the same "config.txt".

#include "lighting/bouncehub/tests/StandInClient.h"

#include <chrono>
#include <fstream>
#include <thread>

int main() {
    using namespace std::chrono_literals;
    std::ifstream config("config.txt");
    std::string host;
    unsigned port = 0;
    config >> host >> port;
    GI::StandInClient client(port);
    for (; !client.isGone(); std::this_thread::sleep_for(10ms)) {
        if (!client.receive()) continue;
        std::this_thread::sleep_for(500ms); // long enough to be caught at work
        client.answer();
    }
}
