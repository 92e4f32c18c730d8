// The light of the sample level, at the quality that the editor sets, beside what a path tracer finds.

#include "gi/stream/FileBinStream.h"
#include "lighting/bounceworker/tests/PathTracer.h"
#include "samples/lighting/tests/Designer.h"

using namespace GI;

namespace {

// The converter turns the level into a scene file, the server takes that file as its argument, and
// one client does the work. The lit scene, read back from the file with "_l" at its end, is then
// compared strip by strip with what the path tracer finds for the same cells.
TEST_F(Designer, GetsTheRightLightOnEachSurface) {
    const std::string sceneFile = folder / "tworooms.scene";
    platform::Process converter, server, client;
    ASSERT_TRUE(converter.start(CONVERTER, {testkit::source("samples/shareddb"), "/e",
                                            testkit::source("samples/lighting/tworooms.lv2"), sceneFile}));
    ASSERT_TRUE(converter.wait(std::chrono::minutes(1)));
    const Ports ports = start(server, SERVER, "server", {}, {sceneFile});
    folder.write("client/config.txt", "127.0.0.1\n" + std::to_string(ports.editors) + "\n");
    ASSERT_TRUE(client.start(CLIENT, {}, folder / "client"));
    ASSERT_TRUE(waitFor(sceneFile + "_l")); // the server has its ports now
    ASSERT_TRUE(eventually([&] { return ask(ports.pages).find("<finishedtask>") != std::string::npos; }));
    client.terminate();
    server.terminate();

    Scene scene;
    InFileBinStream(sceneFile + "_l", true) >> scene;
    std::vector<CellSurfaces> cells;
    for (const auto& [id, cell] : scene.cells) cells.emplace_back(scene, cell);
    // One cell for the hall and one for the store.
    ASSERT_EQ(cells.size(), 2u);
    const PathTracer tracer(cells);
    for (const CellSurfaces& cell : cells) {
        const std::vector<float> traced = tracer.light(cell);
        for (std::size_t i = 0; i < traced.size(); ++i) {
            const StripSurface& strip = cell.strips[i];
            const ImageF& map = scene.lightMaps.at(strip.source->lightmapID).imagesF[0];
            // What the surface itself gives off is taken from each pixel before the comparison,
            // since the traced light is compared without it.
            const ColorF& own = cell.facets[strip.firstFacet].source->radiosity;
            float light = 0;
            // Both ends of the rectangle belong to it. Each texel counts by its weight over the
            // strip's area, which makes the sum a mean over the strip.
            for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
                for (int x = strip.rect.x0; x <= strip.rect.x1; ++x)
                    light += luminance(map.pixel(x, y) + own * -1) *
                             cell.texels[strip.texelIndex(x, y)].weight / strip.area;
            // The tolerance is relative: a traced 50 admits 40 to 60, and a traced 0 admits
            // nothing but 0.
            EXPECT_NEAR(light, traced[i], 0.2 * traced[i]) << "surface " << i << " at " << strip.centre.x
                                                           << ' ' << strip.centre.y << ' ' << strip.centre.z;
        }
    }
}

} // namespace
