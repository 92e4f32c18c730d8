/*
 * Tells the state of the server as console text and as an XML page, and takes commands from its
 * web pages. getStatusPage builds one string through Page, whose methods return the page so that
 * calls can be chained; each open needs a close with the same tag. The links in it lead to the
 * confirmation page of getContent, and executeCommand carries a command out and returns the path
 * of the status page. Nothing before executeCommand changes the server's clients or tasks.
 */
#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>

namespace GI {

namespace {

// Cuts its result to 127 characters, so texts of unknown length, such as names, are appended
// outside it.
__attribute__((format(printf, 1, 2))) std::string formatted(const char* format, ...) {
    char text[128];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

std::string duration(std::chrono::steady_clock::duration time) {
    // Whole seconds, rounded down: 7384 give 2h 3m 4s.
    const int seconds = int(std::chrono::floor<std::chrono::seconds>(time).count());
    return formatted("%dh %dm %ds", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string localTime(std::time_t time) {
    std::tm parts = {};
    localtime_r(&time, &parts);
    char text[64];
    // Pointer and length make the string; strftime returns 0 when the text does not fit, which
    // gives an empty one.
    return {text, std::strftime(text, sizeof text, "%m/%d %H:%M (%a)", &parts)};
}

std::string number(double value) { return formatted("%.1f", value); }

// The XML text under construction.
class Page {
public:
    // The attribute goes in as it is, so it needs its own leading space and must be valid XML
    // already.
    Page& open(const char* tag, const char* attribute = "") {
        text += std::string("<") + tag + attribute + ">";
        return *this;
    }
    Page& add(const char* tag, const std::string& value) {
        // Escaped here, so callers hand over raw names and paths; escaping them before would do it
        // twice.
        text += std::string("<") + tag + ">" + HTTPServer::escape(value) + "</" + tag + ">";
        return *this;
    }
    Page& addURI(const char* tag, const std::string& uri) {
        // In a CDATA section a URI needs no escaping, but it must not hold the sequence that ends
        // one.
        text += std::string("<") + tag + "><![CDATA[" + uri + "]]></" + tag + ">";
        return *this;
    }
    Page& close(const char* tag) {
        text += std::string("</") + tag + ">\r\n";
        return *this;
    }

    std::string text;
};

const char* nameOf(Task::Outcome outcome) {
    switch (outcome) {
    case Task::Outcome::Finished:
        return "finished";
    case Task::Outcome::Canceled:
        return "canceled";
    case Task::Outcome::Failed:
        // Failed shares the return below, which also gives values outside the enumeration a name.
        break;
    }
    return "failed";
}

// 1572864 bytes give 1.5 Mb.
std::string fileSize(const Task& task) { return formatted("%.1f Mb", double(task.fileSize) / 1048576); }

} // namespace

std::string CalculationServer::dropClientURI(unsigned client) {
    // Client 7 gives confirm/?cmd=dropclient?clientid=7. The names must match those that
    // getContent and executeCommand look for, and a question mark also parts the parameters.
    return formatted("confirm/?cmd=dropclient?clientid=%u", client);
}

std::string CalculationServer::cancelTaskURI(unsigned task) {
    return formatted("confirm/?cmd=canceltask?taskid=%u", task);
}

void CalculationServer::printStatus() const {
    std::string text = "no task\n";
    if (isLighting()) {
        text = "CELLS:";
        for (const auto& [energy, cell] : m_currentTask->scene->getQueue())
            text += formatted(" %d:%.2f", int(cell.cell), double(energy));
        text += "\n";
    }
    text += "FREE CLIENTS:";
    for (const Client& client : m_freeClients)
        text += " " + client.name + formatted("(%.0f)", double(client.speed));
    text += "\nPROCESSING CLIENTS:";
    for (const Client& client : m_processingClients)
        text += " " + client.name + formatted("(%.0f) c%d", double(client.speed), int(client.cell));
    consolePrintf("%s\n", text.c_str());
}

std::string CalculationServer::getStatusPage() const {
    // Taken once, so that all durations on the page refer to the same moment.
    const Clock::time_point now = Clock::now();
    Page page;
    page.text = "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\r\n"
                "<?xml-stylesheet type=\"text/xsl\" href=\"BNCServer.xsl\"?>\r\n"
                "<server_status version=\"XYZ\">\r\n";
    if (m_currentTask) {
        const Task& task = *m_currentTask;
        page.open("currenttask").add("filename", task.documentPath).add("submitter", task.submitter);
        page.add("eta", "...").add("elapsed", duration(now - task.startTime)).add("filesize", fileSize(task));
        page.addURI("cancelURI", cancelTaskURI(task.id));
        if (task.scene) { // else lightprep is at work
            const Scene& scene = task.scene->getScene();
            page.add("viewport", formatted("%u", scene.viewportSize));
            page.add("portals", scene.ignorePortals ? "NO" : "YES");
            page.add("totalenergy", number(task.scene->getTotalEnergy()));
            page.add("residual", number(task.scene->getQueue().totalEnergy()));
            page.add("stopat", number(scene.minShootEnergy) + "%");
            page.add("maxenergypershoot", number(scene.maxEnergyPerShoot) + "%");
        }
        page.close("currenttask");
    }
    for (const Task& task : m_pendingTasks) {
        // The running task may stand in this list too and has been shown above. Addresses are
        // compared, so m_currentTask has to point at the list's own element.
        if (&task == m_currentTask) continue;
        page.open("pendingtask").add("filename", task.documentPath).add("submitter", task.submitter);
        page.add("filesize", fileSize(task)).addURI("cancelURI", cancelTaskURI(task.id)).close("pendingtask");
    }
    for (const Task& task : m_finishedTasks) {
        page.open("finishedtask")
            .add("status", nameOf(task.outcome))
            .add("outputfile", platform::shownName(task.outputFile));
        if (!task.reason.empty()) page.add("reason", task.reason);
        page.add("filename", task.documentPath)
            .add("submitter", task.submitter)
            .add("filesize", fileSize(task));
        page.add("rendertime", duration(task.renderTime)).add("finishtime", localTime(task.finishTime));
        page.close("finishedtask");
    }
    // Leaves the element open, since each kind of client adds entries of its own; the loops below
    // close it.
    const auto addClient = [&](const Client& client, const char* status) {
        page.open("client", status).add("id", formatted("%u", client.id)).add("name", client.name);
        page.add("ip", client.address).add("speed", formatted("%.0f", double(client.speed)));
    };
    for (const Client& client : m_freeClients) {
        addClient(client, " status=\"free\"");
        page.add("energy", "-").addURI("dropURI", dropClientURI(client.id)).close("client");
    }
    for (const Client& client : m_processingClients) {
        addClient(client, " status=\"busy\"");
        page.add("cell", formatted("%u", client.cell)).add("rendertime", duration(now - client.dispatchTime));
        // Without a scene that is being lit there is nothing to ask, and the page shows 0.0.
        page.add("energy", number(isLighting() ? m_currentTask->scene->getSentEnergy(client.cell) : 0));
        page.addURI("dropURI", dropClientURI(client.id)).close("client");
    }
    for (const Client& client : m_lostClients) {
        addClient(client, " status=\"lost\"");
        page.add("losttime", localTime(client.lossTime)).addURI("dropURI", dropClientURI(client.id));
        page.close("client");
    }
    return page.close("server_status").text;
}

std::string CalculationServer::getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                                          std::string& contentType) {
    if (path == "/") {
        contentType = "text/xml";
        return getStatusPage();
    }
    // An empty text answers unknown paths, and below a missing or unknown command.
    if (path != "/confirm/") return {};
    contentType = "text/html";
    const auto command = parameters.find("cmd");
    if (command == parameters.end()) return {};
    // disconnectall has no question here, so getContent gives it no confirmation page.
    const char* question = command->second == "canceltask"   ? "Cancel task"
                           : command->second == "dropclient" ? "Drop client"
                                                             : nullptr;
    if (!question) return {};
    return HTTPServer::confirmationPage(question, parameters);
}

std::string CalculationServer::executeCommand(const HTTPServer::Parameters& parameters) {
    const auto get = [&](const char* name) {
        const auto found = parameters.find(name);
        return found == parameters.end() ? std::string() : found->second;
    };
    // Calls with the number that a parameter holds, if it does.
    const auto withId = [&](const char* name, auto act) {
        const std::string text = get(name);
        unsigned id;
        // Digits at the start are enough: 12abc acts on 12. An empty text, a sign or a number too
        // large for unsigned does nothing.
        if (std::from_chars(text.data(), text.data() + text.size(), id).ec == std::errc()) act(id);
    };
    const std::string command = get("cmd");
    if (command == "dropclient") withId("clientid", [&](unsigned id) { kickClient(id); });
    if (command == "canceltask") withId("taskid", [&](unsigned id) { cancelTask(id); });
    if (command == "disconnectall") kickAll();
    // Returned whatever the command was, also when it was unknown or named nobody.
    return "/";
}

} // namespace GI
