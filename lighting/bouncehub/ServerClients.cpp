/*
 * Moves clients between three lists: free, processing and lost. registerClient adds one to the
 * free ones, and sendCell gives the fastest of them the next cell and moves it to the processing
 * ones. finishCell notes the file of a result and takeResult tries to read it, again and again
 * through takeResults while the file is not ready. A taken result makes the client free again; a
 * refused one ends its connection and puts it among the lost ones, and its cell goes back to the
 * scene. Clients are moved by splicing, so iterators to them stay valid.
 */
#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <ctime>

namespace GI {

namespace {

// Counted in a row: the third refused result sends a client away, if others have succeeded
// meanwhile.
constexpr unsigned FailuresBorne = 3;
constexpr std::size_t LostClientsKept = 100;

} // namespace

CalculationServer::Clients::iterator CalculationServer::find(Clients& clients, unsigned connection) {
    return std::find_if(clients.begin(), clients.end(),
                        [&](const Client& client) { return client.connection == connection; });
}

void CalculationServer::registerClient(const N_Message& message) {
    const auto [name, speed] = contentOf<ClientReport>(message);
    const unsigned connection = message.getConnection();
    // One that reports again is no second machine.
    if (find(m_freeClients, connection) != m_freeClients.end() ||
        find(m_processingClients, connection) != m_processingClients.end())
        return;

    consolePrintf("New Client: %s (%d MHz)\n", name.c_str(), int(speed));
    // A list of one, since addFreeClient splices an existing node. The connection's address is
    // asked for before the client number is used up, so one that has gone leaves no trace.
    Clients added;
    try {
        added.push_back({m_nextClient, connection, name, getAddress(connection).getText(), float(speed)});
    } catch (const N_NetException*) { // it has gone already
        return;
    }
    ++m_nextClient;
    const auto lost = std::ranges::find(m_lostClients, name, &Client::name);
    if (lost != m_lostClients.end()) { // it is back
        // The record of failures is matched by machine name and goes along, so that reconnecting
        // does not wipe it out.
        added.front().failures = lost->failures;
        added.front().othersSucceed = lost->othersSucceed;
        m_lostClients.erase(lost);
    }
    addFreeClient(added, added.begin());
    printStatus();
}

void CalculationServer::addFreeClient(Clients& from, Clients::iterator client) {
    client->cell = NoID;
    client->result.clear();
    // Keeps the fastest first, and equal speeds in order of arrival: with 3000, 2000 and 1000
    // waiting, another 2000 goes in before the 1000.
    const auto slower = std::find_if(m_freeClients.begin(), m_freeClients.end(),
                                     [&](const Client& other) { return other.speed < client->speed; });
    m_freeClients.splice(slower, from, client);
}

bool CalculationServer::sendCells() {
    const auto isPossible = [&] {
        return isLighting() && !m_freeClients.empty() &&
               m_currentTask->scene->getQueue().greatestEnergy() > 0;
    };
    // While there is nothing to send or nobody to take it, the wait starts over, so idle time does
    // not count against the share's limit.
    if (!isPossible()) m_dispatchPatience = Patience(m_settings.shareLimit);
    bool sent = false;
    while (isPossible() && m_dispatchPatience.isDue() && sendCell()) sent = true;
    if (sent) printStatus();
    return sent;
}

bool CalculationServer::sendCell() {
    TaskScene& scene = *m_currentTask->scene;
    Client& client = m_freeClients.front();
    const std::string fileName = cellFileName(m_settings.shareDirectory, client.connection);
    if (!scene.writeCellFile(fileName)) {
        if (!m_dispatchPatience.isStrained())
            consolePrintf("Couldn't open temp file for writing cell contents for client %s!\n",
                          client.name.c_str());
        if (!m_dispatchPatience.bearsFailure() || m_currentTask->levelWatch.isDeleted())
            throw ServerFailure("Error writing cell. Disk full? Exiting..\n");
        return false;
    }
    m_dispatchPatience = Patience(m_settings.shareLimit);

    // The number counts as used only when the message has gone out; after a failed send the next
    // one gets it.
    const std::uint32_t dispatch = m_lastDispatch + 1;
    if (!trySend(messageOf(CellTask{m_settings.shareDirectory, fileName, dispatch}), client.connection)) {
        platform::removeFile(fileName);
        consolePrintf(" packet send failed, disconnecting client\n");
        dropClient(m_freeClients, m_freeClients.begin());
        // True although nobody got the cell: the loop in sendCells goes on with the next free
        // client.
        return true;
    }
    // Marked only now, so a failure above leaves the cell waiting and needs no takeBack.
    client.cell = scene.markSent();
    client.dispatch = m_lastDispatch = dispatch;
    client.cellFile = fileName;
    client.dispatchTime = client.lastAlive = Clock::now();
    consolePrintf("Cell %d sent to client %s.\n", int(client.cell), client.name.c_str());
    m_processingClients.splice(m_processingClients.end(), m_freeClients, m_freeClients.begin());
    return true;
}

void CalculationServer::finishCell(const N_Message& message) {
    const std::string fileName = nameInShare(m_settings.shareDirectory, contentOf<CellResult>(message).file);
    const std::uint32_t dispatch = dispatchOf(fileName);
    if (!hasDispatched(dispatch)) throw StreamError(); // no result at all

    const Clients::iterator client = find(m_processingClients, message.getConnection());
    // A client that was reinitialized may still answer dispatch 7 while it works on 8. Only the
    // number in the file name tells the two apart.
    if (client == m_processingClients.end() || client->dispatch != dispatch) {
        consolePrintf(" client sent scene, even it was timeouted\n");
        platform::removeFile(fileName);
        return printStatus();
    }
    consolePrintf(" cell %d ready\n", int(client->cell));
    client->result = fileName;
    client->resultPatience = Patience(m_settings.resultLimit);
    takeResult(client);
}

bool CalculationServer::takeResults() {
    bool found = false;
    for (Clients::iterator next = m_processingClients.begin(); next != m_processingClients.end();) {
        // Step on first: takeResult may move this client to another list, and its successor would
        // then be one of that list.
        const Clients::iterator client = next++;
        if (client->result.empty() || !client->resultPatience.isDue()) continue;
        takeResult(client);
        found = true;
    }
    return found;
}

void CalculationServer::takeResult(Clients::iterator client) {
    // Unless the result is taken or refused, the client stays in its list with the file name set,
    // and takeResults comes back to it.
    const TaskScene::Result result = m_currentTask->scene->takeResult(client->cell, client->result);
    // The share may show the file, or all of it, later to this machine than to the client's.
    if (result != TaskScene::Result::Taken && client->resultPatience.bearsFailure()) return;
    platform::removeFile(client->result);
    if (result == TaskScene::Result::Taken) {
        // The client's own flag is set as well, but its next failure is the first in a row and
        // clears it again.
        for (Clients* clients : {&m_freeClients, &m_processingClients, &m_lostClients})
            for (Client& other : *clients) other.othersSucceed = true;
        client->failures = 0;
        addFreeClient(m_processingClients, client);
    } else {
        refuseResult(client, result);
    }
    printStatus();
}

void CalculationServer::refuseResult(Clients::iterator client, TaskScene::Result result) {
    const char* const name = client->name.c_str();
    if (result == TaskScene::Result::Missing)
        consolePrintf("Couldn't open %s for reading finished cell, disconnecting client %s..\n",
                      platform::shownName(client->result).c_str(), name);
    else
        consolePrintf("Couldn't read finished cell, disconnecting client %s..\n", name);

    // It would come back and get the next cell. When nobody's results arrive, the fault is not with the
    // clients.
    if (client->failures++ == 0) client->othersSucceed = false;
    // The flag was cleared at the first failure of the row, so it says that somebody else's result
    // has arrived since then.
    if (client->failures >= FailuresBorne && client->othersSucceed) {
        consolePrintf("Client %s has failed %u times in a row, and others have not. Sending it away..\n",
                      name, client->failures);
        trySend(N_Message(SERVER_CLIENT_KICK), client->connection);
        // One that reports again takes this count along and gets three new tries.
        client->failures = 0;
    }
    dropClient(m_processingClients, client);
}

// Its connection is gone. What it had waits for another client, and it stays on the page, since somebody may
// have to look after it.
void CalculationServer::loseClient(Clients& from, Clients::iterator client) {
    if (!client->cellFile.empty()) platform::removeFile(client->cellFile); // unless it has been read
    client->lossTime = std::time(nullptr);
    m_lostClients.splice(m_lostClients.end(), from, client);
    if (client->cell != NoID && isLighting()) m_currentTask->scene->takeBack(client->cell);
    if (m_lostClients.size() > LostClientsKept) m_lostClients.pop_front();
}

void CalculationServer::dropClient(Clients& from, Clients::iterator client) {
    disconnect(client->connection);
    loseClient(from, client);
}

void CalculationServer::disconnectAll() {
    for (Clients* clients : {&m_processingClients, &m_freeClients})
        while (!clients->empty()) dropClient(*clients, clients->begin());
}

void CalculationServer::removeResults() {
    for (const platform::FileInfo& file :
         platform::listFolder(m_settings.shareDirectory + "\\" + std::string(AnyResult)))
        if (hasDispatched(dispatchOf(file.name)))
            platform::removeFile(m_settings.shareDirectory + "\\" + file.name);
}

// Whoever is frozen does not read the message, or only later. So nobody waits for its answer.
void CalculationServer::kickClient(unsigned id) {
    for (Clients* clients : {&m_freeClients, &m_processingClients}) {
        const auto client = std::ranges::find(*clients, id, &Client::id);
        if (client == clients->end()) continue;
        trySend(N_Message(SERVER_CLIENT_KICK), client->connection);
        // This puts it among the lost ones, from where the last line takes it, so it also leaves
        // the page. A client that was lost before is met only there.
        dropClient(*clients, client);
    }
    m_lostClients.remove_if([&](const Client& client) { return client.id == id; });
}

void CalculationServer::kickAll() {
    for (const Clients* clients : {&m_processingClients, &m_freeClients})
        while (!clients->empty()) kickClient(clients->front().id);
}

void CalculationServer::reinitProcessingClients() {
    while (!m_processingClients.empty()) {
        const Client& client = m_processingClients.front();
        trySend(N_Message(SERVER_CLIENT_REINIT), client.connection);
        platform::removeFile(client.cellFile); // it may not have looked at it yet
        // From here on finishCell deletes a late result for the old cell instead of taking it.
        addFreeClient(m_processingClients, m_processingClients.begin());
    }
}

} // namespace GI
