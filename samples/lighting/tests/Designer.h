#pragma once

#include "bedrock/MemoryFile.h"
#include "gi/net/DatagramService.h"
#include "gi/net/tests/Loopback.h"
#include "lighting/exchange/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Process.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace GI {

// What the level editor does when the level is sent.
class Editor {
public:
    explicit Editor(unsigned port) {
        EXPECT_TRUE(eventually([&] { // the server may not listen yet
            if (m_connection == 0) m_connection = m_service.connect("127.0.0.1", port);
            if (m_service.takeDisconnection() != 0) m_connection = 0;
            return m_connection != 0 && m_service.isConnected(m_connection);
        }));
    }

    void send(KV_Document& level, const std::string& name) {
        m_service.send(N_Message(SHARE_LOCATION_QUERY), m_connection);
        std::unique_ptr<N_Message> answer;
        ASSERT_TRUE(eventually([&] { return (answer = m_service.receive()) != nullptr; }));

        // All rooms are selected while the level is saved.
        for (KV_LevelEntity* entity : level.accessLevel()->getTopLevelChildren())
            if (auto* mesh = dynamic_cast<KV_LevelEntityMesh*>(entity); mesh && mesh->isRoom())
                level.accessSelection()->add(mesh);
        const std::string copy = levelCopyName(contentOf<ShareLocation>(*answer).share + "\\SCE1F.tmp", name);
        R_MemoryFile file(0x80000, copy.c_str());
        level.save(file);
        announce(copy, name);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // the file is closed only now
    }
    void announce(const std::string& copy, const std::string& name) {
        m_service.send(messageOf(SentLevel{copy, "DESIGNER", name}), m_connection);
    }

private:
    N_DatagramService m_service;
    unsigned m_connection = 0;
};

// A designer with the sample level, and the folder in which the servers run.
class Designer : public testing::Test {
protected:
    Designer() {
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
            static CString path = testkit::source("samples/shareddb");
            return path;
        });
        EXPECT_TRUE(KV_SharedDB::createInstance());
    }
    ~Designer() override { KV_SharedDB::deleteInstance(); }

    struct Ports {
        unsigned editors, pages;
    };
    // Starts a server in a folder of its own, whose share lies there too.
    Ports start(platform::Process& server, const char* program, const std::string& name,
                const std::string& moreLines = {}, const std::vector<std::string>& arguments = {}) {
        const Ports ports = {portForLater(), portForLater()};
        folder.write(name + "/share/.keep", "");
        folder.write(name + "/config.txt", std::string("ShareDir=share\nX_SharedDBDir=") +
                                               testkit::source("samples/shareddb") +
                                               "\nPort=" + std::to_string(ports.editors) + "\n" + moreLines +
                                               "HTTPPort=" + std::to_string(ports.pages) + "\n");
        EXPECT_TRUE(server.start(program, arguments, folder / name));
        return ports;
    }
    static void load(KV_Document& level, const std::string& name) {
        R_MemoryFile file(name.c_str(), R_MemoryFile::FileMethod);
        level.load(file);
    }
    void send(unsigned port) {
        KV_Document level;
        load(level, testkit::source("samples/tworooms.lv2"));
        Editor(port).send(level, "tworooms.lv2");
    }
    // The status page.
    static std::string ask(unsigned port) {
        Peer browser(port);
        browser.send("GET / HTTP/1.0\r\n\r\n");
        return browser.receive(~std::size_t(0));
    }
    // Whether a level has been written. An empty file only keeps its name.
    static bool waitFor(const std::string& name) {
        for (int i = 0; i < 2400 && !hasArrived(name); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return hasArrived(name);
    }

    const testkit::TemporaryFolder folder;
};

} // namespace GI
