/*
 * Shows people the queue of lighting tasks and lets them cancel the one that runs. A single text
 * is built from the pending and the finished tasks: the console gets it plain, the browser with
 * links and line breaks. The page's cancel link asks for a confirmation page first, and the task
 * ends when the command itself arrives. Apart from that command, which leaves the work to endTask,
 * nothing here changes the queues.
 */
#include "gi/stream/Console.h"
#include "lighting/gridhub/gridhub.h"
#include "platform/services/DiskPath.h"

#include <cstdio>

namespace GI {

// Cuts off fractions of a second and lets the hours run past a day: 90061 seconds become 25:01:01.
static std::string duration(std::chrono::steady_clock::duration time) {
    const int seconds = int(std::chrono::floor<std::chrono::seconds>(time).count());
    char text[32];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
    return text;
}

// While m_clientRunning is set, the running task is the first pending one, so front can be read
// without asking whether the queue is empty.
std::string gridhub::statusText(bool html) const {
    // The names come from the editors' messages and have to be escaped before they stand in a
    // page.
    const auto shown = [&](const std::string& name) { return html ? HTTPServer::escape(name) : name; };
    const auto described = [&](const VolumeTask& task) {
        return shown(task.documentPath) + " from " + shown(task.submitter);
    };
    std::string text = m_clientRunning ? "Client running: YES\n" : "Client running: NO\n";
    text += "Current task: " + (m_clientRunning ? described(m_pendingTasks.front()) : "NONE from N/A") + "\n";
    // The link carries the process number, by which executeCommand recognises a page that has
    // grown old.
    if (html && m_clientRunning)
        text += " (<a href=\"confirm/?cmd=canceltask?process=" + std::to_string(m_client.id()) +
                "\">Cancel</a>)\n";

    text += "Pending tasks\n";
    for (const VolumeTask& task : m_pendingTasks) {
        // Compared by address, since two tasks may have the same names.
        if (m_clientRunning && &task == &m_pendingTasks.front()) continue;
        text += "   " + described(task) + " (time since submission " +
                duration(Clock::now() - task.submitTime) + ")\n";
    }
    text += "Finished tasks\n";
    for (const VolumeTask& task : m_finishedTasks) {
        const std::string time = " (finished in " + duration(task.endTime - task.startTime) + ")";
        // A finished task gets ", FAILED" here too, but it is not shown: the page takes the branch
        // with the link, and the console leaves every mark out.
        std::string mark = task.outcome == VolumeTask::Outcome::Canceled ? ", CANCELED" : ", FAILED";
        if (!task.reason.empty()) mark += ": " + shown(task.reason);
        if (html && task.outcome == VolumeTask::Outcome::Finished)
            text += "   <a href=\"file://" + shown(platform::shownName(task.resultFile)) + "\">" +
                    shown(task.documentPath) + "</a> from " + shown(task.submitter) + time + "\n";
        else
            text += "   " + described(task) + time + (html ? mark : "") + "\n";
    }
    return text;
}

void gridhub::printStatus() const {
    consolePrintf("====================================\n%s", statusText(false).c_str());
}

std::string gridhub::getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                                std::string& contentType) {
    if (path != "/" && path != "/confirm/") return {};
    contentType = "text/html";
    if (path == "/confirm/") {
        const auto command = parameters.find("cmd");
        const bool known = command != parameters.end() && command->second == "canceltask";
        return known ? HTTPServer::confirmationPage("Cancel task", parameters) : "";
    }
    std::string page = "<html><head>Volumeserver status</head><body><h1>Status</h1>";
    // Names are escaped by now, so just the line ends are left to translate.
    for (const char c : statusText(true)) page += c == '\n' ? "<br>\n" : std::string(1, c);
    return page + "</body></html>";
}

// If the page was made while process 41 ran and 42 runs now, nothing happens. A command without a
// number means whichever task is running. The process itself is asked, because m_clientRunning
// stays set until finishTask has looked at the result.
std::string gridhub::executeCommand(const HTTPServer::Parameters& parameters) {
    const auto command = parameters.find("cmd"), process = parameters.find("process");
    // Whoever looks at an old page does not mean the task that runs by now.
    const bool meant = process == parameters.end() || process->second == std::to_string(m_client.id());
    // One that has ended by itself keeps its result.
    if (command != parameters.end() && command->second == "canceltask" && meant && m_client.isRunning()) {
        endTask(VolumeTask::Outcome::Canceled);
        printStatus();
    }
    return "/";
}

} // namespace GI
