// A designer sends the sample level to the server for volume lighting, and gets it back with light in the air
// of its rooms. Both servers run on one machine, and nobody looks on.

#include "samples/lighting/tests/Designer.h"

#include <cstdlib>

using namespace GI;

namespace {

TEST_F(Designer, GetsLightInTheAir) {
    for (const char* const display : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) ::unsetenv(display);
    platform::Process farm, server;
    start(farm, SERVER, "farm");
    const Ports ports = start(server, VOLUME_SERVER, "server", "Resolution=2\n");
    send(ports.editors);
    const std::string result = folder / "server/share/tworooms_done.lv2";
    EXPECT_TRUE(waitFor(result));
    EXPECT_TRUE(farm.isRunning());
    farm.terminate();
    server.terminate();

    KV_Document lit;
    load(lit, result);
    for (const auto& [name, z] : {std::pair("Hall", -4.0f), std::pair("Store", 2.5f)}) {
        const auto* const room = static_cast<KV_LevelEntityMesh*>(lit.accessLevel()->hasChildNamed(name));
        ASSERT_TRUE(room->getVolumeLighting()) << name;
        M_Vector3 ambient, directional, direction;
        room->getVolumeLighting()->sample(M_Vector3(0, 1.5f, z), ambient, directional, direction);
        EXPECT_GT(ambient.x, 0.1f) << name;
        EXPECT_GT(directional.x, 0) << name;
    }
}

} // namespace
