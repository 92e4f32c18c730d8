#pragma once

#include "gi/net/DatagramService.h"
#include "lighting/bouncehub/Task.h"
#include "lighting/serverkit/HTTPServer.h"
#include "platform/services/Process.h"

#include <functional>
#include <list>
#include <memory>
#include <string>

namespace GI {

// Lights levels with the help of as many machines as there are.
//
// Editors send tasks, which run one after the other: lightprep makes a scene of the level, the clients light
// its cells, lightprep puts the light into a copy of the level. A cell goes to the fastest free client. What
// comes back is its light maps and the light that leaves through its portals, which makes its neighbours wait
// for a client again. A client that is lost loses nothing: its cell waits again, with all light that was sent
// along.
//
// Everything happens in poll. CalculationServer.cpp holds the loop and the messages, ServerTasks.cpp the
// tasks, ServerClients.cpp the clients and their cells, ServerStatus.cpp the status page.
class CalculationServer : private N_DatagramService,
                          private HTTPServer::ContentProvider,
                          private HTTPServer::CommandInterface {
public:
    struct Settings {
        std::string shareDirectory, sharedDBDirectory; // full names
        unsigned port = 0, httpPort = HTTPServer::StandardPort;
    };
    using TaskCallback = std::function<void(const Task&)>;

    CalculationServer();
    ~CalculationServer() override;

    // Throws an InvalidShareDirException, or an N_NetException when a port is taken. The callback hears of
    // every task that has ended.
    void start(const Settings& settings, TaskCallback callback = {});
    // Ends the running task with the light that it has.
    void stop();
    // One pass over everything that has happened. True when there was anything to do. Throws a ServerFailure.
    bool poll();

    // A task with a scene needs no conversion; one with a level gets its scene from it.
    void addTask(const std::string& sceneFile, const std::string& levelFile,
                 const std::string& workingSceneFile, const std::string& submitter,
                 const std::string& documentPath);

    // How long a client that is lighting a cell may stay silent.
    void setAliveTimeout(std::chrono::seconds timeout) { m_aliveTimeout = timeout; }

    static std::string dropClientURI(unsigned client);
    static std::string cancelTaskURI(unsigned task);

private:
    using Clock = std::chrono::steady_clock;

    struct Client {
        unsigned id = 0;
        unsigned connection = 0;
        std::string name, address;
        unsigned port = 0;
        float speed = 0;            // MHz
        std::uint32_t cell = NoID;  // that it is lighting
        std::uint32_t dispatch = 0; // the number under which it got the cell
        std::string cellFile;
        Clock::time_point dispatchTime, lastAlive;
    };
    using Clients = std::list<Client>;

    // --- the loop
    void reset();
    bool handleDisconnects();
    bool handleTimeouts();
    void handleMessage(const N_Message& message);
    void sendShareLocation(unsigned connection);
    // False when the peer is gone; its disconnection will be reported.
    bool trySend(std::uint32_t kind, const void* payload, std::size_t size, unsigned connection);

    // --- tasks
    void addNetworkTask(const N_Message& message);
    bool advanceTask();
    void startTask();
    void startLighting();
    void finishTask();
    void endTask(Task::Outcome outcome);
    void killTask(unsigned id);
    void cancelTask(unsigned id);
    bool startConversion(const std::vector<std::string>& arguments);

    // --- cells
    bool sendCells();
    bool sendCell();
    void finishCell(Clients::iterator client, const std::string& fileName);
    void restoreCell(Clients::iterator client);

    // --- clients
    void registerClient(const N_Message& message);
    void addFreeClient(Clients& from, Clients::iterator client);
    Clients::iterator findClient(Clients& clients, unsigned connection);
    void dropProcessingClient(Clients::iterator client);
    void dropFreeClient(Clients::iterator client);
    void disconnectAll();
    void kickClient(unsigned id);
    void kickAll();
    void reinitProcessingClients();
    void disconnect(unsigned connection);

    // --- status
    void printStatus() const;
    std::string statusPage() const;
    std::string getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                           std::string& contentType) override;
    std::string executeCommand(const HTTPServer::Parameters& parameters) override;

    static constexpr std::size_t FinishedTasksKept = 1000;

    bool m_initialized = false;
    Settings m_settings;
    TaskCallback m_callback;
    std::list<Task> m_pendingTasks;  // in the order of their arrival; the running one is the first
    std::list<Task> m_finishedTasks; // the oldest first
    Task* m_currentTask = nullptr;
    platform::Process m_conversion;
    Clients m_freeClients;       // the fastest first
    Clients m_processingClients; // in the order in which they got their cells
    std::chrono::seconds m_aliveTimeout{900};
    std::unique_ptr<HTTPServer> m_httpServer;
    unsigned m_nextClient = 0, m_nextTask = 0;
    std::uint32_t m_lastDispatch = 0;
};

} // namespace GI
