#pragma once

#include "gi/net/DatagramService.h"
#include "gi/net/tests/Loopback.h"
#include "testkit/TemporaryFolder.h"

#include <cstdlib>
#include <string>

// What the tests of all lighting servers need. The server runs in the test's own thread.
namespace GI {

// Starts a server on two free ports, its own and that of its pages.
template <class Settings, class Start> void startOnFreePorts(Settings& settings, Start start) {
    for (;;) {
        {
            const N_Listener first(0), second(0);
            settings.port = first.getPort();
            settings.httpPort = second.getPort();
        }
        try {
            return start();
        } catch (const N_NetException_LocalAddressAlreadyInUse*) { // another program was quicker
        }
    }
}

// What a browser gets.
template <class Server> std::string get(Server& server, unsigned httpPort, const std::string& uri) {
    Peer browser(httpPort);
    browser.send("GET " + uri + " HTTP/1.0\r\n\r\n");
    for (int i = 0; i < 100; ++i) {
        server.poll();
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return browser.receive(~std::size_t(0));
}

// A shell script that programs find under a program's name, for as long as it lives.
class StandInProgram {
public:
    StandInProgram(const std::string& name, const std::string& script) {
        m_file = m_folder.write(name, "#!/bin/sh\n" + script);
        std::filesystem::permissions(m_file, std::filesystem::perms::all);
        ::setenv("PATH", (m_folder.path().string() + ":" + m_path).c_str(), 1);
    }
    ~StandInProgram() { ::setenv("PATH", m_path.c_str(), 1); }
    StandInProgram(const StandInProgram&) = delete;
    StandInProgram& operator=(const StandInProgram&) = delete;

    void remove() { std::filesystem::remove(m_file); }

private:
    const testkit::TemporaryFolder m_folder;
    const std::string m_path = std::getenv("PATH");
    std::string m_file;
};

} // namespace GI
