/*
 * Feeds damaged copies of stored scenes and lumigraphs to their readers and looks at what is left.
 * damage tries each shortened copy, then four changes of each byte, and hands the value to the
 * test's check whether or not the reader took it. Cut data must be refused. Changed data may be
 * taken, but its indices must stay within their lists and grids.
 */
#include "gi/scene/tests/LargestAllocation.h"
#include "gi/scene/tests/SampleScene.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

// True when the reader took the data.
template <class T> bool readDamaged(const std::string& bytes, T& value) {
    InMemBinStream in(bytes.data(), bytes.size());
    try {
        in >> value;
        return true;
    } catch (StreamError&) {
        // Running out of data leaves the stream failed; a version conflict need not, so it is not
        // tested there.
        EXPECT_FALSE(in.good());
    } catch (VersionConflictException&) {
    }
    return false;
}

// Calls check after each attempt with whether the data was taken.
template <class T, class Check> void damage(const std::string& whole, const Check& check) {
    // Leaves out what was allocated while the data was built.
    largestAllocation = 0;
    // Starts with no data at all and stops one byte short of the whole, which would be taken.
    for (std::size_t size = 0; size < whole.size(); ++size) {
        T value;
        EXPECT_FALSE(readDamaged(whole.substr(0, size), value)) << "cut at " << size;
        check(value, false);
    }
    for (std::size_t i = 0; i < whole.size(); ++i) {
        // Flips the lowest bit, all but the highest, the highest, and all: 0x02 becomes 0x03,
        // 0x7d, 0x82 and 0xfd.
        for (const char change : {'\x01', '\x7f', '\x80', '\xff'}) {
            std::string bytes = whole;
            bytes[i] = char(bytes[i] ^ change);
            T value;
            const bool taken = readDamaged(bytes, value);
            check(value, taken);
        }
    }
    EXPECT_LT(largestAllocation, 8 * whole.size());
}

TEST(DamagedData, leavesNoScene) {
    Scene scene = sampleScene();
    damage<Scene>(bytesOf(scene), [](const Scene& read, bool taken) {
        // A new Scene counts as constructed, so a refused read must have taken the flag back.
        EXPECT_EQ(read.constructed(), taken);
        EXPECT_TRUE(taken || (read.cells.empty() && read.lightMaps.empty()));
        for (const auto& [id, cell] : read.cells) {
            for (const Polygon& polygon : cell.polygons)
                for (const std::uint32_t vertex : polygon.vertexIndices)
                    EXPECT_TRUE(vertex == NoID || vertex < cell.vertices.size());
            // Unlike a vertex index, a polygon index may not be NoID.
            for (const Strip& strip : cell.strips)
                for (const std::uint32_t polygon : strip.polygonIndices)
                    EXPECT_LT(polygon, cell.polygons.size());
        }
    });
}

TEST(DamagedData, leavesNoLumigraphThatLeadsOutsideItsGrids) {
    LumigraphSettings settings(3, 3);
    const M_Vector3 vertices[] = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
    settings.vertices = vertices;
    settings.normal = {0, 0, 1};
    settings.density = 2;
    Lumigraph lumigraph;
    lumigraph.build(settings);
    const std::string empty = bytesOf(lumigraph);
    lumigraph.addLight({0.5f, 0.5f, 0}, {0, 0, 5}, {1, 2, 3});
    for (const std::string& bytes : {empty, bytesOf(lumigraph)}) {
        // Whether the data was taken does not matter: the lumigraph must stay usable after a
        // refused read too.
        damage<Lumigraph>(bytes, [](const Lumigraph& read, bool) {
            const LumigraphSettings& s = read.settings();
            const M_Vector2 cell = read.spatialCoords({0.3f, 0.4f, 0}),
                            direction = read.directionCoords({1, 2, 3});
            // Written so that a NaN fails as well.
            EXPECT_TRUE(cell.x >= 0 && cell.y >= 0 && direction.x >= 0 && direction.y >= 0);
            EXPECT_TRUE(cell.x < float(s.spatialResX) && cell.y < float(s.spatialResY));
            EXPECT_TRUE(direction.x < float(s.dirResU) && direction.y < float(s.dirResV));
            EXPECT_LE(s.sampleCount(), Lumigraph::MaxSamples);
        });
    }
}

} // namespace
