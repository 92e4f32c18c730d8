/*
 * Talks to a lighting server in steps, each of which blocks the calling thread until the server
 * reacts or time runs out. connectToServer sets the connection that the later steps send on, and
 * askForShare notes the port from which getPageAddress builds its result. A step that fails shows
 * a message box and returns false or an empty string.
 */
#include "kavro/commands/lighting/DispatchService.h"

#include "bedrock/System.h"
#include "gi/net/NetException.h"
#include "lighting/exchange/Messages.h"
#include "platform/mfc/MessageBox.h"
#include "platform/mfc/String.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Machine.h"

#include <chrono>
#include <thread>

static void sleepMilliseconds(int count) { std::this_thread::sleep_for(std::chrono::milliseconds(count)); }

// The format needs a %s for the server and then a %d for the port, in this order.
void KV_DispatchService::report(const char* format) const {
    CString text;
    text.Format(format, m_server.c_str(), static_cast<int>(m_port));
    AfxMessageBox(text);
}

// Not for a server that has hung up.
bool KV_DispatchService::wait(int tenthsOfASecond, const std::function<bool()>& arrived) {
    // Looks first and sleeps afterwards, so an answer that came just before the hang-up still
    // counts. A count of 50 means 50 pauses of 100 ms, about five seconds, with a last look after
    // them. The count must not be negative.
    while (!arrived()) {
        if (tenthsOfASecond-- == 0 || takeDisconnection() != 0) return false;
        sleepMilliseconds(100);
    }
    return true;
}

bool KV_DispatchService::connectToServer() {
    m_connection = connect(m_server, m_port);
    const bool connected = wait(50, [this] { return isConnected(m_connection); });
    if (!connected) report("Couldn't connect to server '%s' at port %d!\n");
    return connected;
}

std::string KV_DispatchService::askForShare() {
    std::unique_ptr<GI::N_Message> answer;
    try {
        send(GI::N_Message(GI::SHARE_LOCATION_QUERY), m_connection);
        // The result of the wait is not needed: `answer` stays null on a timeout, a hang-up or an
        // exception, and one check below covers all three.
        wait(100, [&] { return (answer = receive()) != nullptr; });
    } catch (const GI::N_NetException*) { // it has hung up already
    }
    if (!answer) {
        report("Server '%s' at port %d didn't respond to share location query!\n");
        return {};
    }
    GI::ShareLocation location;
    try {
        // With another kind of message, or one that cannot be read, `location` keeps its initial
        // empty share and is reported as unexpected.
        if (answer->getKind() == GI::SHARE_LOCATION) location = GI::contentOf<GI::ShareLocation>(*answer);
    } catch (const GI::StreamError&) { // it is something else
    }
    m_httpPort = location.httpPort;
    if (location.share.empty())
        report("Server '%s' at port %d responded unexpectedly!\n");
    else
        Sys->verbose("Received share location '%s'\n", platform::shownName(location.share).c_str());
    return location.share;
}

std::string KV_DispatchService::getPageAddress() const {
    return m_httpPort ? "http://" + m_server + ":" + std::to_string(m_httpPort) : std::string();
}

bool KV_DispatchService::announce(const std::string& levelFile, const std::string& title) {
    constexpr std::size_t longestName = 15;
    const GI::SentLevel level = {levelFile, platform::computerName().substr(0, longestName), title};
    try {
        send(GI::messageOf(level), m_connection);
        // Checked at once, the connection would still look fine, as the server needs time to read
        // the message and hang up.
        sleepMilliseconds(1000);
        // The server does not answer, but it hangs up on what it cannot use.
        if (isConnected(m_connection)) return true;
    } catch (const GI::N_NetException*) {
    }
    report("Server '%s' at port %d didn't take the level!\n");
    return false;
}
