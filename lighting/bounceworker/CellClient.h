#pragma once

#include "gi/net/DatagramService.h"
#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/serverkit/Patience.h"

#include <chrono>
#include <optional>
#include <stdexcept>

namespace GI {

// Why a client cannot go on, as its console shows it.
class ClientFailure : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct ServerAddress {
    std::string host = "127.0.0.1";
    int port = 10000;
};

// The address in the first line of the file and the port that follows. Says so when it cannot read them, and
// takes this machine.
ServerAddress readServerAddress(const std::string& fileName);

// Serves a lighting server: takes a cell, computes its light, hands it back and waits for the next one.
//
// CellClient.cpp holds the connection, CellFiles.cpp the files through which cells come and go.
class CellClient {
public:
    explicit CellClient(const ServerAddress& server);
    ~CellClient();

    // One turn of the loop; it says whether there was something to do. Throws a ClientFailure.
    enum class Turn { Idle, Busy, SentAway };
    Turn clientStep();

    // How long the client tries before it gives up.
    struct Limits {
        std::chrono::milliseconds connect = std::chrono::minutes(5); // to reach the server
        // To read a cell: who has another folder than the server must not hold up the level for long.
        std::chrono::milliseconds arrival = std::chrono::seconds(30);
        // To hand a lit cell back: as long as the server waits for a share that is away or full.
        std::chrono::milliseconds result = std::chrono::minutes(5);
    };
    void setLimits(const Limits& limits) { m_limits = limits; }

private:
    // A cell, from the server's message to the answer.
    struct Task {
        std::string shareDirectory, cellFile;
        std::uint32_t dispatch; // given by the server for this cell alone
        Patience patience;      // with the share

        enum class Stage { Arriving, Lighting, Leaving };
        Stage stage = Stage::Arriving;
        Scene scene = {};
        M_Vector3 way = {}; // from where the cell lies to where it is lit
        // Of the cell's portals, in the order in which the files hold them.
        std::vector<std::uint32_t> lumigraphIds = {};
        RadiositySolver::Lumigraphs incomingLumigraphs = {}, outgoingLumigraphs = {};
        std::optional<RadiositySolver> solver = {};
        std::chrono::steady_clock::time_point lastAliveTime = {};
    };

    void connect();
    void report();
    void lookForLoss();
    void lookForTimeout();
    void work();
    void light();
    void closeConnection();

    void handleCellTask(const N_Message& message);
    void tryInShare(void (CellClient::*step)());
    void readCell();
    void sendFinishedCell();
    std::string writeFinishedCell();
    void abortCell();

    const ServerAddress m_server;
    N_DatagramService m_service;
    unsigned m_connection = 0;
    std::chrono::steady_clock::time_point m_connectTime = {};
    bool m_reported = false;
    std::unique_ptr<Task> m_task;
    Limits m_limits;
};

} // namespace GI
