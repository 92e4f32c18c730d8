#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/bouncehub/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <charconv>
#include <thread>

namespace GI {

namespace {

// The number under which the cell of a result was sent: results begin with it. 0 for other files.
std::uint32_t dispatchOf(const std::string& fileName) {
    const char* const name = fileName.data() + fileName.find_last_of("/\\") + 1;
    const char* const end = std::min(name + 8, fileName.data() + fileName.size());
    std::uint32_t dispatch = 0;
    return std::from_chars(name, end, dispatch, 16).ptr == name + 8 ? dispatch : 0;
}

} // namespace

CalculationServer::Clients::iterator CalculationServer::find(Clients& clients, unsigned connection) {
    return std::find_if(clients.begin(), clients.end(),
                        [&](const Client& client) { return client.connection == connection; });
}

void CalculationServer::registerClient(const N_Message& message) {
    InMemBinStream payload(message.getPayload(), message.getSize(), true);
    const std::string name = readName(payload);
    std::uint32_t speed;
    payload >> speed;
    const unsigned connection = message.getConnection();
    // One that reports again is no second machine.
    if (find(m_freeClients, connection) != m_freeClients.end() ||
        find(m_processingClients, connection) != m_processingClients.end())
        return;

    consolePrintf("New Client: %s (%d MHz)\n", name.c_str(), int(speed));
    Clients added;
    try {
        added.push_back({m_nextClient, connection, name, getAddress(connection).getText(), float(speed)});
    } catch (const N_NetException*) { // it has gone already
        return;
    }
    ++m_nextClient;
    addFreeClient(added, added.begin());
    printStatus();
}

void CalculationServer::addFreeClient(Clients& from, Clients::iterator client) {
    client->cell = NoID;
    const auto slower = std::find_if(m_freeClients.begin(), m_freeClients.end(),
                                     [&](const Client& other) { return other.speed < client->speed; });
    m_freeClients.splice(slower, from, client);
}

bool CalculationServer::sendCells() {
    bool sent = false;
    while (isLighting() && !m_freeClients.empty() && m_currentTask->scene->getQueue().greatestEnergy() > 0 &&
           sendCell())
        sent = true;
    if (sent) printStatus();
    return sent;
}

bool CalculationServer::sendCell() {
    TaskScene& scene = *m_currentTask->scene;
    Client& client = m_freeClients.front();
    char number[9];
    std::snprintf(number, sizeof number, "%08X", client.connection);
    const std::string fileName = unusedNameInShare(m_settings.shareDirectory, "CELLDISPATCH") + number;
    if (!scene.writeCellFile(fileName)) {
        consolePrintf("Couldn't open temp file for writing cell contents for client %s!",
                      client.name.c_str());
        std::this_thread::sleep_for(std::chrono::milliseconds(200)); // the share may come back
        return false;
    }

    const std::uint32_t dispatch = m_lastDispatch + 1;
    OutMemBinStream payload;
    payload << std::string_view(m_settings.shareDirectory) << std::string_view(fileName) << dispatch;
    if (!trySend(CELL_TASK, client.connection, payload)) {
        platform::removeFile(fileName);
        consolePrintf(" packet send failed, disconnecting client\n");
        dropFreeClient(m_freeClients.begin());
        return true;
    }
    client.cell = scene.markSent();
    client.dispatch = m_lastDispatch = dispatch;
    client.cellFile = fileName;
    client.dispatchTime = client.lastAlive = Clock::now();
    consolePrintf("Cell %d sent to client %s.\n", int(client.cell), client.name.c_str());
    m_processingClients.splice(m_processingClients.end(), m_freeClients, m_freeClients.begin());
    return true;
}

void CalculationServer::finishCell(const N_Message& message) {
    InMemBinStream payload(message.getPayload(), message.getSize(), true);
    std::string fileName;
    payload >> fileName;
    fileName = nameInShare(m_settings.shareDirectory, fileName);
    const std::uint32_t dispatch = dispatchOf(fileName);
    if (dispatch == 0 || dispatch > m_lastDispatch) throw StreamError(); // no result at all

    const Clients::iterator client = find(m_processingClients, message.getConnection());
    if (client == m_processingClients.end() || client->dispatch != dispatch) {
        consolePrintf(" client sent scene, even it was timeouted\n");
    } else {
        consolePrintf(" cell %d ready\n", int(client->cell));
        if (m_currentTask->scene->takeResult(client->cell, fileName))
            addFreeClient(m_processingClients, client);
        else
            dropProcessingClient(client);
    }
    platform::removeFile(fileName);
    printStatus();
}

void CalculationServer::restoreCell(Clients::iterator client) {
    if (isLighting()) m_currentTask->scene->takeBack(client->cell);
    m_processingClients.erase(client);
}

void CalculationServer::dropProcessingClient(Clients::iterator client) {
    disconnect(client->connection);
    platform::removeFile(client->cellFile); // unless it has been read
    restoreCell(client);
}

void CalculationServer::dropFreeClient(Clients::iterator client) {
    disconnect(client->connection);
    m_freeClients.erase(client);
}

void CalculationServer::disconnectAll() {
    while (!m_processingClients.empty()) dropProcessingClient(m_processingClients.begin());
    while (!m_freeClients.empty()) dropFreeClient(m_freeClients.begin());
}

void CalculationServer::removeResults() {
    for (const platform::FileInfo& file :
         platform::listFolder(m_settings.shareDirectory + "\\*CELLFINISHED*"))
        if (const std::uint32_t dispatch = dispatchOf(file.name); dispatch != 0 && dispatch <= m_lastDispatch)
            platform::removeFile(m_settings.shareDirectory + "\\" + file.name);
}

void CalculationServer::kickClient(unsigned id) {
    for (const Clients* clients : {&m_freeClients, &m_processingClients})
        for (const Client& client : *clients)
            if (client.id == id) trySend(SERVER_CLIENT_KICK, client.connection);
}

void CalculationServer::kickAll() {
    for (const Clients* clients : {&m_processingClients, &m_freeClients})
        for (const Client& client : *clients) trySend(SERVER_CLIENT_KICK, client.connection);
}

void CalculationServer::reinitProcessingClients() {
    while (!m_processingClients.empty()) {
        trySend(SERVER_CLIENT_REINIT, m_processingClients.front().connection);
        addFreeClient(m_processingClients, m_processingClients.begin());
    }
}

} // namespace GI
