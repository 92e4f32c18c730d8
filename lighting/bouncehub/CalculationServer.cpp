/*
 * Runs the server from start to stop and, in poll, the loop that passes what has happened to the
 * methods for clients, tasks and results. A pass has a fixed order: a lost connection, silent
 * clients, the running task, results, new cells, at most one network message, then the web
 * requests. m_httpServer doubles as the sign that the server runs, so poll needs a successful
 * start before it. A ServerFailure from a step reaches poll, which gives up the task and goes on,
 * or passes the failure to the caller.
 */
#include "lighting/bouncehub/CalculationServer.h"

#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "lighting/exchange/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

namespace GI {

static void sayForgotten(const Task& task) {
    consolePrintf("To be sent again: '%s' from %s\n", task.documentPath.c_str(), task.submitter.c_str());
}

// An exception that left a destructor would end the program, so a ServerFailure from stop is only
// printed.
CalculationServer::~CalculationServer() {
    try {
        stop();
    } catch (const ServerFailure& failure) {
        consolePrintf("%s", failure.what());
    }
}

void CalculationServer::start(const Settings& settings, TaskCallback callback) {
    stop();
    platform::distrustLinksBelow(settings.shareDirectory);
    open(settings.port, ServerLimits);
    try {
        checkShareDir(settings.shareDirectory);
        m_httpServer.reset(new HTTPServer(*this, *this, settings.httpPort));
    } catch (...) {
        // stop would not close the port here, since it returns at once while m_httpServer is
        // empty.
        close();
        throw;
    }
    m_settings = settings;
    m_shareWatch = ShareWatch(settings.shareLimit);
    m_callback = std::move(callback);
}

void CalculationServer::stop() {
    if (!m_httpServer) return;
    m_httpServer.reset();
    // No longer the current one, so that nobody tries again when it cannot be saved.
    Task* const task = std::exchange(m_currentTask, nullptr);
    // The running task is still in this list. If it is already Importing, its light is complete,
    // and it is named further down only if saving fails.
    for (const Task& pending : m_pendingTasks)
        if (pending.stage != Task::Stage::Importing) sayForgotten(pending);
    disconnectAll();
    if (task) {
        const auto waitForConversion = [&] {
            while (m_conversion.isRunning()) m_conversion.wait(std::chrono::seconds(1));
        };
        // Read before finishTask, which can move a task from Lighting to Importing. Such a task
        // was already named above and must not be named twice.
        const bool wasLit = task->stage == Task::Stage::Importing;
        // Without a finished scene there is no light to save, so this conversion need not run to
        // its end.
        if (task->stage == Task::Stage::Exporting) m_conversion.terminate();
        if (task->stage == Task::Stage::Lighting) {
            task->outcome = Task::Outcome::Canceled;
            finishTask(*task);
        }
        waitForConversion();
        if (task->stage == Task::Stage::Importing) {
            if (!hasConverted(*task)) { // Ctrl+C in a terminal ends lightprep, too
                convert(*task, Task::Stage::Importing);
                waitForConversion();
            }
            finishConversion(*task);
            if (wasLit && task->outcome == Task::Outcome::Failed) sayForgotten(*task);
        }
    }
    removeResults();
    // Not earlier, because task points to a list element whose outcome is read above.
    m_pendingTasks.clear();
    m_finishedTasks.clear();
    m_lostClients.clear();
    close();
}

bool CalculationServer::poll() {
    try {
        // The |= operator does not short-circuit, so the later steps run even when an earlier one
        // found work.
        bool worked = handleDisconnection();
        worked |= handleTimeouts();
        worked |= advanceTask();
        worked |= takeResults();
        worked |= sendCells();
        if (const std::unique_ptr<N_Message> message = receive()) {
            handleMessage(*message);
            worked = true;
        }
        // The web server is polled on the left of ||, otherwise a busy pass would skip it.
        return m_httpServer->poll() || worked;
    } catch (const ServerFailure&) {
        if (giveUpTask()) return true;
        // With no current task, a later stop skips the saving that has just failed.
        m_currentTask = nullptr;
        throw;
    }
}

bool CalculationServer::handleDisconnection() {
    const unsigned connection = takeDisconnection();
    if (connection == 0) return false;
    for (Clients* clients : {&m_freeClients, &m_processingClients}) {
        const Clients::iterator client = find(*clients, connection);
        if (client == clients->end()) continue;
        consolePrintf("Client %s disconnected.\n", client->name.c_str());
        loseClient(*clients, client);
    }
    printStatus();
    return true;
}

bool CalculationServer::handleTimeouts() {
    bool found = false;
    for (Clients::iterator client = m_processingClients.begin(); client != m_processingClients.end();) {
        // Step on first: dropClient takes the client out of this list, and an iterator to it could
        // not be advanced afterwards.
        const Clients::iterator silent = client++;
        // Whole seconds count, rounded down: with a limit of 900, a silence of 900.9 seconds still
        // passes and one of 901 does not.
        if (std::chrono::floor<std::chrono::seconds>(Clock::now() - silent->lastAlive) <= m_aliveTimeout)
            continue;
        consolePrintf("Client %s timeout, no ALIVE in %d seconds!\n", silent->name.c_str(),
                      int(m_aliveTimeout.count()));
        dropClient(m_processingClients, silent);
        printStatus();
        found = true;
    }
    return found;
}

void CalculationServer::handleMessage(const N_Message& message) {
    try {
        switch (message.getKind()) {
        case CLIENTREPORTING:
            return registerClient(message);
        case CELL_FINISHED:
            return finishCell(message);
        case SHARE_LOCATION_QUERY:
            return sendShareLocation(*this, message.getConnection(),
                                     {m_settings.shareDirectory, m_httpServer->getPort()});
        case NEW_TASK_REQUEST: {
            const SentLevel level = readSentLevel(message, m_settings.shareDirectory);
            return addLevelTask(level.file, level.submitter, level.documentPath);
        }
        case ALIVE: {
            const Clients::iterator client = find(m_processingClients, message.getConnection());
            if (client != m_processingClients.end())
                client->lastAlive = Clock::now();
            else
                consolePrintf("**** ERROR **** client NOT on processing clients -list sent ALIVE!\n");
            return;
        }
        case IGNORED:
            return;
        default:
            consolePrintf("UNKNOWN MESSAGE\n");
        }
    } catch (const StreamError&) {
        consolePrintf("UNKNOWN MESSAGE\n");
        // A message that cannot be read costs its sender the connection, whether it is a client or
        // not. Other exceptions go on to poll.
        dropPeer(message.getConnection());
    }
}

// The exception is caught as a pointer, because a handler for a reference would not match a thrown
// pointer.
bool CalculationServer::trySend(N_Message&& message, unsigned connection) {
    try {
        send(std::move(message), connection);
        return true;
    } catch (const N_NetException*) {
        return false;
    }
}

void CalculationServer::disconnect(unsigned connection) {
    try {
        closeConnection(connection);
    } catch (const N_NetException*) {
        consolePrintf(" disconnect failed\n");
    }
}

void CalculationServer::dropPeer(unsigned connection) {
    for (Clients* clients : {&m_processingClients, &m_freeClients}) {
        const Clients::iterator client = find(*clients, connection);
        // Return at once, as the iterator may no longer be valid after dropClient.
        if (client != clients->end()) return dropClient(*clients, client);
    }
    disconnect(connection);
}

} // namespace GI
