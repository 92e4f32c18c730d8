// A designer sends the sample level to the lighting server, and gets it back lit, although a client dies on
// the way.

#include "samples/lighting/tests/Designer.h"

using namespace GI;

namespace {

TEST_F(Designer, GetsTheLevelLitAlthoughAClientDies) {
    platform::Process server, clients[2];
    const Ports ports = start(server, SERVER, "server");
    folder.write("client/config.txt", "127.0.0.1\n" + std::to_string(ports.editors) + "\n");
    send(ports.editors);
    ASSERT_TRUE(clients[0].start(CLIENT, {}, folder / "client"));
    EXPECT_TRUE(eventually([&] { return ask(ports.pages).find("status=\"busy\"") != std::string::npos; }));
    ASSERT_TRUE(clients[1].start(CLIENT, {}, folder / "client"));
    clients[0].terminate();
    const std::string result = folder / "server/share/tworooms_done.lv2";
    EXPECT_TRUE(waitFor(result));
    clients[1].terminate();
    server.terminate();

    KV_Document lit;
    load(lit, result);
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
}

// Who leaves a link in the share does not get what only the server's user may read.
TEST_F(Designer, GetsNoLevelByWayOfALink) {
    platform::Process server;
    const Ports ports = start(server, SERVER, "server");
    const std::string copy = levelCopyName(folder / "server/share/SCE1F.tmp", "tworooms.lv2");
    std::filesystem::create_symlink(testkit::source("samples/lighting/tworooms.lv2"), copy);
    Editor editor(ports.editors);
    editor.announce(copy, "tworooms.lv2");
    std::this_thread::sleep_for(std::chrono::seconds(1)); // the server opens its page last
    EXPECT_TRUE(eventually([&] { return ask(ports.pages).find("<finishedtask>") != std::string::npos; }));
    EXPECT_NE(ask(ports.pages).find("<status>failed"), std::string::npos);
    EXPECT_FALSE(hasArrived(sceneName(copy)));
    server.terminate();
}

} // namespace
