#pragma once

#include "gi/net/DatagramService.h"
#include "lighting/bounceworker/RadiositySolver.h"

#include <ctime>
#include <optional>

namespace GI {

struct ServerAddress {
    std::string host = "127.0.0.1";
    int port = 10000;
};

// The address in the first line of a file and the port in the second. Says so when it cannot be read, and
// gives this machine.
ServerAddress readServerAddress(const std::string& fileName);

// Serves one lighting server: takes a cell, computes its light, hands it back, and so on.
class CellClient {
public:
    explicit CellClient(const ServerAddress& server);
    ~CellClient();

    // One turn of the loop. False when the server has sent the client away. Throws a std::runtime_error with
    // what the user is to read when the client cannot go on.
    bool clientStep();

private:
    struct Task;

    void connect();
    void report();
    void lookForLoss();
    bool handleMessage();
    void work();
    void keepAlive();
    void disconnect();

    void handleCellTask(const N_Message& message);
    void sendFinishedCell();
    void abortCell();

    const ServerAddress m_server;
    N_DatagramService m_service;
    unsigned m_connection = 0;
    std::time_t m_connectTime = 0;
    bool m_reported = false;
    std::unique_ptr<Task> m_task; // the cell in work
};

} // namespace GI
