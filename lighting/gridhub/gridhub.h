#pragma once

#include "gi/net/DatagramService.h"
#include "lighting/gridhub/VolumeTask.h"
#include "lighting/serverkit/HTTPServer.h"
#include "lighting/serverkit/LevelProgram.h"
#include "lighting/serverkit/ShareWatch.h"

#include <deque>
#include <memory>
#include <string>

namespace GI {

// Has the volume lighting of levels calculated, in the order in which editors send them: for each it starts
// gridbake, which reads the level in the share and leaves the lit one there.
//
// Everything happens in poll. gridhub.cpp holds the loop and the messages, Tasks.cpp the tasks, Status.cpp
// what people are shown.
class gridhub : private N_DatagramService,
                private HTTPServer::ContentProvider,
                private HTTPServer::CommandInterface {
public:
    struct Settings {
        std::string shareDirectory, sharedDBDirectory; // full names
        float resolution = 1;                          // world units between the cells of a grid
        unsigned port = 0, httpPort = HTTPServer::StandardPort;
    };

    gridhub() = default;
    // Says which levels it forgets.
    ~gridhub() override;

    // Throws an InvalidShareDirException, or an N_NetException when a port is taken.
    void init(const Settings& settings);
    // One pass over everything that has happened. True when there was anything to do.
    bool poll();

    std::string statusText(bool html) const;

private:
    using Clock = std::chrono::steady_clock;

    // --- the loop
    bool reportConnections();
    void handleMessage(const N_Message& message);

    // --- tasks
    void newTask(const N_Message& message);
    bool startTask();
    void spawnClient();
    bool finishTask();
    void endTask(VolumeTask::Outcome outcome);
    bool isShareAway(); // or full

    // --- status
    void printStatus() const;
    std::string getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                           std::string& contentType) override;
    std::string executeCommand(const HTTPServer::Parameters& parameters) override;

    Settings m_settings;
    std::deque<VolumeTask> m_pendingTasks;  // in the order of their arrival; the running one is the first
    std::deque<VolumeTask> m_finishedTasks; // the oldest first
    ShareWatch m_shareWatch;
    bool m_clientRunning = false;
    LevelProgram m_client; // left alone when the server ends
    Clock::time_point m_nextAttempt = {};
    std::unique_ptr<HTTPServer> m_httpServer;
};

} // namespace GI
