/*
 * Keeps a client connected to its server and drives one cell at a time through its stages. Each
 * clientStep() first sees to the connection, then takes at most one message and does one piece of
 * work, so it has to be called in a loop. While m_connection is 0, the next turn connects;
 * m_reported tells whether the report went out on the current connection. m_task holds the cell
 * until abortCell(), which ends finished cells as well as lost ones.
 */
#include "lighting/bounceworker/CellClient.h"

#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/exchange/Messages.h"
#include "platform/services/Files.h"
#include "platform/services/Machine.h"
#include "platform/services/Time.h"

#include <malloc.h>

#include <chrono>
#include <cstdio>
#include <thread>

namespace GI {

namespace {

constexpr std::chrono::minutes AliveInterval(5);
constexpr std::chrono::milliseconds ConnectPause(2000);

// Cycles per nanosecond times 1000 are MHz: 1.5 billion cycles in 500 million nanoseconds give
// 3000. Returns 0 when the cycle count reads 0, and otherwise blocks for half a second.
std::uint32_t measureCpuMhz() {
    const std::uint64_t cycles = platform::cycleCount();
    if (cycles == 0) return 0;
    const std::int64_t start = platform::nanoseconds();
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    return std::uint32_t(double(platform::cycleCount() - cycles) * 1000 /
                         double(platform::nanoseconds() - start));
}

} // namespace

ServerAddress readServerAddress(const std::string& fileName) {
    consolePrintf("Reading config.txt...");
    ServerAddress server;
    char line[256];
    int port = 0;
    std::FILE* const file = platform::openFile(fileName, "r");
    const bool found = file != nullptr;
    // The order counts: fgets takes the first line, so that fscanf finds the port below it.
    const bool read = found && std::fgets(line, sizeof line, file) && std::fscanf(file, "%d", &port) == 1;
    if (found) std::fclose(file);
    std::string host = read ? line : "";
    // Cuts off the line end that fgets leaves in. In a line of blanks nothing is found, npos + 1
    // wraps to 0, and the whole text goes.
    host.erase(host.find_last_not_of(" \t\r\n") + 1);
    if (host.empty() || port <= 0 || port > 65535) {
        const std::string reason = found ? "It has to hold the server's address, and below it the port"
                                         : "There is no " + fileName + " in " + platform::currentFolder();
        consolePrintf("FAILED - Using default config. %s\n", reason.c_str());
        return server;
    }
    consolePrintf("\n");
    return {host, port};
}

CellClient::CellClient(const ServerAddress& server) : m_server(server) {}

CellClient::~CellClient() = default;

CellClient::Turn CellClient::clientStep() {
    if (m_connection == 0) connect();
    if (m_connection != 0 && m_service.isConnected(m_connection) && !m_task && !m_reported) report();
    lookForLoss();
    lookForTimeout();

    const std::unique_ptr<N_Message> message = m_service.receive();
    if (message) {
        switch (message->getKind()) {
        case CELL_TASK:
            handleCellTask(*message);
            break;
        case SERVER_CLIENT_REINIT:
            if (m_task) abortCell();
            consolePrintf("got SERVER_CLIENT_REINIT\n");
            break;
        case SERVER_CLIENT_KICK:
            consolePrintf("got SERVER_CLIENT_KICK\n");
            if (m_task) abortCell();
            closeConnection();
            return Turn::SentAway;
        default:
            consolePrintf("UNKNOWN MESSAGE\n");
        }
    }
    if (m_task) work();
    // work() may have ended the task, so m_task is tested again. The stages that deal with the
    // share count as idle, unless a message came.
    return message || (m_task && m_task->stage == Task::Stage::Lighting) ? Turn::Busy : Turn::Idle;
}

void CellClient::connect() {
    m_reported = false;
    consolePrintf("Connecting to server... IP = %s  PORT = %d\n", m_server.host.c_str(), m_server.port);
    try {
        m_connection = m_service.connect(m_server.host, unsigned(m_server.port));
        m_connectTime = std::chrono::steady_clock::now();
    } catch (const N_NetException*) {
        consolePrintf(" connect failed\n");
        // m_connection is still 0, so the next turn tries again. The pause keeps the loop from
        // spinning.
        std::this_thread::sleep_for(ConnectPause);
    }
}

// After a failure m_reported stays false, and a later turn measures and sends again.
void CellClient::report() {
    try {
        m_service.send(messageOf(ClientReport{platform::computerName(), measureCpuMhz()}), m_connection);
        m_reported = true;
    } catch (const N_NetException*) {
        consolePrintf("CLIENTREPORTING message failed\n");
    }
}

void CellClient::lookForLoss() {
    const unsigned lost = m_service.takeDisconnection();
    if (lost == 0) return;
    m_connection = 0;
    if (m_task) abortCell();
    // Only connect() clears m_reported, so it still speaks of the lost connection here and tells a
    // server that went away from one that was never reached.
    if (m_reported) {
        consolePrintf("Disconnected. CONNECTION = %d\n", int(lost));
    } else {
        // Nobody is there, or not yet.
        consolePrintf(" connect failed\n");
        std::this_thread::sleep_for(ConnectPause);
    }
}

// A connection that is not up is either still being made or already lost. Only the first can time
// out here; for the second, lookForLoss() clears m_connection.
void CellClient::lookForTimeout() {
    if (m_connection == 0 || m_service.isConnected(m_connection)) return;
    if (m_task) abortCell();
    // A server that has hung up may have sent something before: that it wants no more of this client.
    if (m_reported || std::chrono::steady_clock::now() - m_connectTime <= m_limits.connect) return;
    consolePrintf("Connection timeout\n");
    closeConnection();
}

void CellClient::closeConnection() {
    try {
        m_service.closeConnection(m_connection);
    } catch (const N_NetException*) { // it is gone already
    }
    // Cleared even when closing fails, so that no later turn uses the old number.
    m_connection = 0;
}

void CellClient::work() {
    switch (m_task->stage) {
    case Task::Stage::Arriving:
        return tryInShare(&CellClient::readCell);
    case Task::Stage::Lighting:
        return light();
    case Task::Stage::Leaving:
        return tryInShare(&CellClient::sendFinishedCell);
    }
}

void CellClient::light() {
    if (!m_task->solver->step()) {
        // The solver has to give up its coverage maps now, as writeFinishedCell() destroys it
        // before it writes the scene.
        m_task->scene.coverageMaps = m_task->solver->finishCell();
        // The cell was lit near the origin, and its light has to go back to where it lies. If its
        // middle was at x = 5000, it was moved by -5120, and the light now moves by 5120.
        for (auto& [id, lumigraph] : m_task->outgoingLumigraphs) lumigraph.move(-m_task->way);
        m_task->stage = Task::Stage::Leaving;
        // The old patience was for the cell's arrival and began with the task message. Handing
        // back gets a limit of its own.
        m_task->patience = Patience(m_limits.result);
        return;
    }
    const auto now = std::chrono::steady_clock::now();
    if (now - m_task->lastAliveTime <= AliveInterval) return;
    // Set before sending, so that a failed message is not repeated at every step.
    m_task->lastAliveTime = now;
    try {
        m_service.send(messageOf(SignOfLife()), m_connection);
        consolePrintf("*** Sent ALIVE to server\n");
    } catch (const N_NetException*) { // the next turn learns of the loss
    }
}

// References into the task are dead after this. The heap is trimmed after the reset, since only
// then is the cell's memory free to go back to the system.
void CellClient::abortCell() {
    m_task.reset();
    consolePrintf("Compacting heap..");
    ::malloc_trim(0);
    consolePrintf("done, largest committed block %d bytes.\n", int(::mallinfo2().keepcost));
}

} // namespace GI
