/*
 * Brings the server up, turns its loop and takes it down. init has to succeed before the first
 * poll, which uses the web server without checking that it exists. A pass takes at most one
 * message, and a task request in it joins the queue that later passes work through. Nothing here
 * saves that queue, so the destructor names the levels that are lost with it.
 */
#include "lighting/gridhub/gridhub.h"

#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/exchange/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

namespace GI {

gridhub::~gridhub() {
    // A running gridbake finishes its level, unless Ctrl+C in a terminal has ended it, too.
    const bool finishes =
        m_clientRunning && (!m_client.wait(std::chrono::milliseconds(200)) || m_client.exitCode() == 0);
    // Gives back the result names reserved for tasks that will not be done, but not that of a
    // gridbake still at work or just finished.
    for (const VolumeTask& task : m_pendingTasks) {
        if (finishes && &task == &m_pendingTasks.front()) continue;
        releaseResult(task.resultFile);
        consolePrintf("To be sent again: '%s' from %s\n", task.documentPath.c_str(), task.submitter.c_str());
    }
}

void gridhub::init(const Settings& settings) {
    m_settings = settings;
    platform::distrustLinksBelow(settings.shareDirectory);
    checkShareDir(settings.shareDirectory);
    try {
        open(settings.port, ServerLimits);
        m_httpServer.reset(new HTTPServer(*this, *this, settings.httpPort));
    } catch (const N_NetException*) {
        // The exception is thrown as a pointer and goes on to main, which prints its message.
        consolePrintf("ERROR: Unable to initialize net interface!\n");
        throw;
    }
}

// Uses |= and asks the web server before looking at worked, so that every step has its turn in
// each pass. With || a busy queue would keep the browser waiting.
bool gridhub::poll() {
    bool worked = reportConnections();
    worked |= startTask();
    worked |= finishTask();
    if (const std::unique_ptr<N_Message> message = receive()) {
        handleMessage(*message);
        worked = true;
    }
    return m_httpServer->poll() || worked;
}

bool gridhub::reportConnections() {
    const unsigned accepted = acceptConnection(), lost = takeDisconnection();
    if (accepted != 0) consolePrintf("CONNECTION = %d\n", int(accepted));
    if (lost != 0) consolePrintf("DISCONNECTION = %d\n", int(lost));
    return accepted != 0 || lost != 0;
}

// An unknown kind is merely reported, while a message that can't be read to its end also costs the
// sender its connection.
void gridhub::handleMessage(const N_Message& message) {
    try {
        switch (message.getKind()) {
        case SHARE_LOCATION_QUERY:
            return sendShareLocation(*this, message.getConnection(),
                                     {m_settings.shareDirectory, m_httpServer->getPort()});
        case NEW_TASK_REQUEST:
            newTask(message);
            return printStatus();
        default:
            consolePrintf("UNKNOWN MESSAGE\n");
        }
    } catch (const StreamError&) {
        consolePrintf("UNKNOWN MESSAGE\n");
        closeConnection(message.getConnection()); // so that the editor knows
    }
}

} // namespace GI
