#pragma once

#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "lighting/bouncehub/tests/ChainScene.h"
#include "lighting/bouncehub/tests/StandInClient.h"
#include "lighting/exchange/tests/SubmitLevel.h"
#include "lighting/serverkit/tests/ServerInTest.h"
#include "platform/services/Files.h"

#include <gmock/gmock.h>

#include <deque>
#include <thread>

namespace GI {

// A server with a share of its own, and clients in the same thread.
class Farm : public testing::Test {
protected:
    Farm() {
        platform::changeFolder(m_folder.path().string()); // for the log of the status page
        std::filesystem::create_directory(m_share);
        settings = {m_share, "/data/shareddb"};
        settings.resultLimit = {}; // a bad result is refused at once
        startOnFreePorts(settings, [this] { start(); });
    }
    ~Farm() override { platform::changeFolder("/"); }

    // Anew, with other settings.
    void start() {
        server.start(settings, [this](const Task& task) {
            ended.push_back({task.outcome, task.outputFile});
        });
    }

    struct Ended {
        Task::Outcome outcome;
        std::string file;
    };

    StandInClient& addClient(const std::string& name = "standin", std::uint32_t speed = 1000) {
        return clients.emplace_back(settings.port, name, speed);
    }
    // Goes on until a condition holds. Clients that have a cell answer it, unless they are idle.
    template <class Condition> void runUntil(Condition condition, bool answer = true) {
        EXPECT_TRUE(eventually([&] {
            server.poll();
            for (StandInClient& client : clients)
                if (client.receive() && answer) client.answer();
            return condition();
        }));
    }
    void runUntilEnded(std::size_t tasks = 1) {
        runUntil([&] { return ended.size() >= tasks; });
    }
    void runUntilFailure() {
        const auto run = [&] {
            server.poll();
            return false;
        };
        EXPECT_THROW(eventually(run), ServerFailure);
    }
    // Has a client take a cell, which it keeps.
    StandInClient& addBusyClient(const std::string& name = "busy", std::uint32_t speed = 9000) {
        StandInClient& client = addClient(name, speed);
        runUntil([&] { return client.work.has_value(); }, false);
        return client;
    }

    // It never looks at the cell.
    void sendCellTo(Peer& client) {
        const N_Message report = messageOf(ClientReport{"blind", 9999});
        client.send(frame(CLIENTREPORTING, {report.getPayload(), report.getSize()}));
        runUntil([&] {
            return testing::Matches(testing::Contains(testing::StartsWith("CELLDISPATCH")))(filesInShare());
        });
    }

    std::string saveScene(const Scene& scene, const std::string& name = "test.scene") {
        const std::string file = m_folder / name;
        OutFileBinStream(file) << scene;
        return file;
    }
    static Scene loadScene(const std::string& file) {
        Scene scene;
        InFileBinStream(file, true) >> scene;
        return scene;
    }
    // The light in all light maps together.
    static double lightIn(const Scene& scene) {
        double sum = 0;
        for (const auto& [id, lightMap] : scene.lightMaps)
            for (std::size_t i = 0; i < lightMap.imagesF[0].pixelCount(); ++i)
                sum += double(lightMap.imagesF[0].pixels()[i].g);
        return sum;
    }
    std::string get(const std::string& uri) { return GI::get(server, settings.httpPort, uri); }
    // Takes a file or folder away for a while, as a network drive does. Something else has to wait meanwhile.
    static std::thread hide(const std::string& name) {
        std::filesystem::rename(name, name + "~");
        return std::thread([name] {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            std::filesystem::rename(name + "~", name);
        });
    }
    std::vector<std::string> filesInShare() const {
        std::vector<std::string> names;
        for (const platform::FileInfo& file : platform::listFolder(m_share + "/*"))
            names.push_back(file.name);
        return names;
    }

    testkit::TemporaryFolder m_folder;
    const std::string m_share = m_folder / "share";
    CalculationServer::Settings settings;
    std::vector<Ended> ended;
    std::deque<StandInClient> clients;
    CalculationServer server;
};

} // namespace GI
