#pragma once

#include "gi/net/DatagramService.h"
#include "lighting/bouncehub/Task.h"
#include "lighting/serverkit/HTTPServer.h"
#include "lighting/serverkit/LevelProgram.h"
#include "lighting/serverkit/ShareWatch.h"

#include <functional>
#include <list>
#include <memory>
#include <random>
#include <string>

namespace GI {

// Lights levels with the help of as many machines as there are.
//
// Editors send tasks, which run one after the other: lightprep makes a scene of the level, the clients light
// its cells, lightprep puts the light into a copy of the level. A cell goes to the fastest free client. What
// comes back is its light maps and the light that leaves through its portals, which makes its neighbours wait
// for a client again. A client that is lost loses nothing: its cell waits again, with all light that was sent
// along. While the share is away, the server waits for it.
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
        std::chrono::milliseconds shareLimit = std::chrono::minutes(5);  // for a share that is away or full
        std::chrono::milliseconds resultLimit = std::chrono::seconds(5); // for a result to show there
    };
    using TaskCallback = std::function<void(const Task&)>;

    CalculationServer() = default;
    ~CalculationServer() override;

    // Throws an InvalidShareDirException, or an N_NetException when a port is taken. The callback hears of
    // every task that has ended.
    void start(const Settings& settings, TaskCallback callback = {});
    // Ends the running task with the light that it has, and says which levels it forgets. Throws a
    // ServerFailure when the light cannot be saved.
    void stop();
    // One pass over everything that has happened. True when there was anything to do. Throws a ServerFailure.
    bool poll();

    // A scene is lit as it is; a level is first made into one.
    void addSceneTask(const std::string& sceneFile);
    void addLevelTask(const std::string& levelFile, const std::string& submitter,
                      const std::string& documentPath);

    // How long a client that is lighting a cell may stay silent.
    void setAliveTimeout(std::chrono::seconds timeout) { m_aliveTimeout = timeout; }

    static std::string dropClientURI(unsigned client);
    static std::string cancelTaskURI(unsigned task);

private:
    using Clock = std::chrono::steady_clock;

    struct Client {
        unsigned id;
        unsigned connection;
        std::string name, address;
        float speed; // MHz

        // The cell that it is lighting, and the number under which it got it: the name of its answer begins
        // so.
        std::uint32_t cell = NoID, dispatch = 0;
        std::string cellFile = {};
        Clock::time_point dispatchTime = {}, lastAlive = {};
        // Its answer, while the share does not show it.
        std::string result = {};
        Patience resultPatience{{}};

        // Answers in a row that were none, and whether others have answered well meanwhile.
        unsigned failures = 0;
        bool othersSucceed = false;
        std::time_t lossTime = 0;
    };
    using Clients = std::list<Client>;

    // --- the loop
    bool handleDisconnection();
    bool handleTimeouts();
    void handleMessage(const N_Message& message);
    // False when the peer is gone. The loop will hear of it.
    bool trySend(N_Message&& message, unsigned connection);
    void disconnect(unsigned connection);
    void dropPeer(unsigned connection); // whoever it is

    // --- tasks
    void addTask(Task task);
    bool advanceTask();
    bool startTask();
    void startLighting(Task& task);
    void finishTask(Task& task);
    void convert(Task& task, Task::Stage stage);
    bool hasConverted(const Task& task);
    void finishConversion(Task& task);
    void endTask(Task& task, Task::Outcome outcome);
    void cancelTask(unsigned id);
    bool giveUpTask(); // false when the server cannot go on without it
    bool isLighting() const { return m_currentTask && m_currentTask->scene; }
    bool isShareAway(); // or full

    // --- clients
    void registerClient(const N_Message& message);
    void addFreeClient(Clients& from, Clients::iterator client);
    bool sendCells();
    bool sendCell();
    void finishCell(const N_Message& message);
    bool takeResults();
    void takeResult(Clients::iterator client);
    void refuseResult(Clients::iterator client, TaskScene::Result result);
    void loseClient(Clients& from, Clients::iterator client);
    void dropClient(Clients& from, Clients::iterator client);
    void disconnectAll();
    bool hasDispatched(std::uint32_t number) const {
        return number > m_firstDispatch && number <= m_lastDispatch;
    }
    void removeResults(); // that nobody has taken
    void kickClient(unsigned id);
    void kickAll();
    void reinitProcessingClients();
    static Clients::iterator find(Clients& clients, unsigned connection);

    // --- status
    void printStatus() const;
    std::string getStatusPage() const;
    std::string getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                           std::string& contentType) override;
    std::string executeCommand(const HTTPServer::Parameters& parameters) override;

    Settings m_settings;
    TaskCallback m_callback;
    std::unique_ptr<HTTPServer> m_httpServer; // while the server runs
    std::list<Task> m_pendingTasks;           // in the order of their arrival; the running one is the first
    std::list<Task> m_finishedTasks;          // the oldest first
    Task* m_currentTask = nullptr;
    LevelProgram m_conversion;
    Clients m_freeClients;       // the fastest first
    Clients m_processingClients; // in the order in which they got their cells
    Clients m_lostClients;       // until they come back, or somebody drops them; the oldest first
    ShareWatch m_shareWatch;
    Patience m_dispatchPatience{{}}; // with a share that takes no cell files
    std::chrono::seconds m_aliveTimeout{900};
    unsigned m_nextClient = 0, m_nextTask = 0;
    // Another server on the same share hardly uses the same numbers, and keeps its results.
    const std::uint32_t m_firstDispatch = std::random_device()() / 2;
    std::uint32_t m_lastDispatch = m_firstDispatch;
};

} // namespace GI
