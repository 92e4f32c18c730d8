// A designer sends the sample level to the lighting server, and gets it back lit, although a client dies on
// the way.

#include "bedrock/MemoryFile.h"
#include "gi/net/DatagramService.h"
#include "gi/net/tests/Loopback.h"
#include "gi/stream/MemBinStream.h"
#include "platform/services/Process.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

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
        m_service.send(N_Message(2), m_connection);
        std::unique_ptr<N_Message> answer;
        ASSERT_TRUE(eventually([&] { return (answer = m_service.receive()) != nullptr; }));
        std::string share;
        InMemBinStream(answer->getPayload(), answer->getSize(), true) >> share;

        // All rooms are selected while the level is saved.
        for (KV_LevelEntity* entity : level.accessLevel()->getTopLevelChildren())
            if (auto* mesh = dynamic_cast<KV_LevelEntityMesh*>(entity); mesh && mesh->isRoom())
                level.accessSelection()->add(mesh);
        const std::string copy = share + "\\SCE1F.tmp__orig_" + name;
        R_MemoryFile file(0x80000, copy.c_str());
        level.save(file);
        OutMemBinStream task;
        task << std::string_view(copy) << std::string_view("DESIGNER") << std::string_view(name);
        m_service.send(N_Message(8, task.getData(), task.getSize()), m_connection);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // the file is closed only now
    }

private:
    N_DatagramService m_service;
    unsigned m_connection = 0;
};

// The status page.
std::string ask(unsigned port) {
    Peer browser(port);
    browser.send("GET / HTTP/1.0\r\n\r\n");
    return browser.receive(~std::size_t(0));
}

TEST(LightingFarm, LightsTheSampleLevelAlthoughAClientDies) {
    KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
        static CString path = TEST_SAMPLES "/shareddb";
        return path;
    });
    ASSERT_TRUE(KV_SharedDB::createInstance());
    const testkit::TemporaryFolder folder;
    const auto [port, httpPort] = [] {
        const N_Listener first(0), second(0);
        return std::pair(first.getPort(), second.getPort());
    }();
    folder.write("server/config.txt",
                 "ShareDir=../share\nX_SharedDBDir=" TEST_SAMPLES "/shareddb\nPort=" + std::to_string(port) +
                     "\nHTTPPort=" + std::to_string(httpPort) + "\n");
    folder.write("client/config.txt", "127.0.0.1\n" + std::to_string(port) + "\n");
    std::filesystem::create_directory(folder / "share");

    platform::Process server, clients[2];
    ASSERT_TRUE(server.start(SERVER, {}, folder / "server"));
    KV_Document level;
    R_MemoryFile file(TEST_SAMPLES "/tworooms.lv2", R_MemoryFile::FileMethod);
    level.load(file);
    Editor(port).send(level, "tworooms.lv2");
    ASSERT_TRUE(clients[0].start(CLIENT, {}, folder / "client"));
    EXPECT_TRUE(eventually([&] { return ask(httpPort).find("status=\"busy\"") != std::string::npos; }));
    ASSERT_TRUE(clients[1].start(CLIENT, {}, folder / "client"));
    clients[0].terminate();
    const std::string result = folder / "share/tworooms_done.lv2";
    for (int i = 0; i < 2400 && !std::filesystem::exists(result); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    clients[1].terminate();
    server.terminate();

    KV_Document lit;
    R_MemoryFile litFile(result.c_str(), R_MemoryFile::FileMethod);
    lit.load(litFile);
    for (const char* room : {"Hall", "Store"}) {
        double light = 0;
        for (const KV_Polygon& polygon :
             static_cast<KV_LevelEntityMesh*>(lit.accessLevel()->hasChildNamed(room))->m_polygons) {
            if (polygon.isExitPolygon()) continue;
            const KV_Lightmap* map =
                lit.getLightmaps()->getLightmap(polygon.m_lightmapMapping.getLightmapID());
            ASSERT_TRUE(map);
            for (std::size_t i = 0; i < map->pixelCount(); ++i) light += double(map->pixels()[i].g);
        }
        EXPECT_GT(light, 1000) << room;
    }
    KV_SharedDB::deleteInstance();
}

} // namespace
