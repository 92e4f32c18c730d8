#pragma once

#include "gi/net/DatagramService.h"

#include <functional>
#include <string>

// The editor's connection to a lighting server, for the time in which a level is sent. Each step waits for
// the server and tells the user what is wrong; the next one needs it.
class KV_DispatchService : public GI::N_DatagramService {
public:
    KV_DispatchService(const std::string& server, unsigned port) : m_server(server), m_port(port) {}

    bool connectToServer();
    std::string askForShare(); // the folder in which the server finds levels; empty when it names none
    std::string getPageAddress() const; // where it tells how far it is; empty when it has not said
    bool announce(const std::string& levelFile, const std::string& title);

private:
    bool wait(int tenthsOfASecond, const std::function<bool()>& arrived);
    void report(const char* format) const; // with the server's name and the port

    std::string m_server;
    unsigned m_port, m_connection = 0, m_httpPort = 0;
};
