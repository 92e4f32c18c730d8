/*
 * Checks which nodes the exported AI network joins. The fixture runs the export up to the network
 * and reads the links back from the written bytes, so the layout is tested along with the choice
 * of links. One test furnishes a hall with obstacles and afterwards aborts the calculation through
 * the key callback; the other needs no level and looks at the pruning alone.
 */
#include "zoneforge/gameplay/AINetwork.h"

#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/tests/ExportFixture.h"
#include "zoneforge/gameplay/NodeLinks.h"
#include "zoneforge/geometry/Rooms.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace zoneforge;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

struct AINetwork : ExportFixture {
    AINetwork() {
        X_PhysicalSimulation::setup();
        X_PhysicalSimulation::getInstance()->createWorld(1000);
    }
    ~AINetwork() override { X_PhysicalSimulation::cleanup(); }

    void addNode(KV_LevelEntity* room, const char* name, const M_Vector3d& at) {
        room->addNew(KV_TYPE_WAYPOINT, name)->setPosition(at);
    }
    // Who reaches whom, by name.
    using Links = std::map<std::string, std::vector<std::string>>;
    // Exports the document afresh on each call, so a test may call it repeatedly. The rooms are
    // written first because the enemy walks among their bodies; the size of the body just before
    // writeAINetwork is where reading starts.
    Links calculate() {
        prepareLevel(document);
        LevelExport level(document, {}, "");
        EXPECT_TRUE(level.lightmaps.combine(level));
        level.materials.collect(level);
        writeRooms(level);
        const unsigned start = level.body.getSize();
        writeAINetwork(level);
        warnings = level.errors.warnings;

        level.body.toRead();
        level.body.seek(int(start), R_MemoryFile::SeekAbsolute);
        int count;
        level.body >> count;
        std::vector<std::string> names(std::size_t(count), "");
        std::vector<int> lists(names.size());
        for (std::size_t i = 0; i < names.size(); ++i) {
            M_Matrix4x3 matrix;
            int room;
            level.body >> names[i] >> matrix >> room >> lists[i];
            // Keeps what follows the last colon, so "::Hall::west" becomes "west". A name without
            // one stays whole, as npos + 1 is 0.
            names[i] = names[i].substr(names[i].rfind(':') + 1);
        }
        Links links;
        for (std::size_t i = 0; i < names.size(); ++i) {
            // Reads from the pool at a byte offset that the lambda keeps and advances for itself.
            // Copying with memcpy spares it any demand on alignment.
            const auto readShort = [&, at = std::size_t(lists[i])]() mutable {
                std::uint16_t value;
                std::memcpy(&value, level.pool.getBytes().data() + at, 2);
                at += 2;
                return value;
            };
            // Makes an entry even for a node that reaches nobody, so at() finds it in the tests.
            std::vector<std::string>& reached = links[names[i]];
            // The copy can be called, unlike the constant original, because reading changes its
            // offset. The first number is the count, the rest are places in names: 2, 1, 4 stands
            // for names[1] and names[4]. That is why all names are read beforehand.
            auto read = readShort;
            for (int left = read(); left > 0; --left) reached.push_back(names[read()]);
        }
        return links;
    }
    std::vector<std::string> warnings;
};

TEST_F(AINetwork, EnemiesWalkWhereTheyCan) {
    RoomBuilder builder(document);
    KV_LevelEntityMesh* const hall = builder.addRoom("Hall", {0, 0, 0}, {20, 6, 10}, {});
    builder.addBox(*hall, "Pillar", {4, 0, 4}, {6, 6, 6}, builder.bricks);
    // Each step is 0.3 deep and 0.2 higher than the one before; the last ends at x = 11.8 with its
    // top at 1.2, just where the platform begins.
    for (int step = 0; step < 6;
         ++step) // up to a platform, on which one can walk and from which one can jump
        builder.addBox(*hall, "Step", {10 + 0.3 * step, 0, 0}, {10.3 + 0.3 * step, 0.2 * (step + 1), 2},
                       builder.bricks);
    builder.addBox(*hall, "Platform", {11.8, 0, 0}, {16, 1.2, 2}, builder.bricks);
    // Leaves 1.2 free beneath it: a line at NodeHeight passes, but the walking enemy is 1.95 tall.
    builder.addBox(*hall, "Lintel", {17, 1.2, 0}, {17.3, 6, 10}, builder.bricks);
    builder.addBox(*hall, "Wall", {14, 0, 7}, {14.2, 0.6, 10}, builder.bricks);
    // Ends at x = 1.7 while its neighbour starts at 2.3, with the straight way from west to north,
    // at x = 2, in between.
    builder.addBox(*hall, "Left", {0, 0, 7}, {1.7, 3, 7.2}, builder.bricks);
    builder.addBox(*hall, "Right", {2.3, 0, 7}, {6, 3, 7.2}, builder.bricks);
    // Its lower edge at 2 leaves an enemy of 1.95 only 0.05 to spare.
    builder.addBox(*hall, "Door", {6, 2, 7}, {8, 3, 7.2}, builder.bricks);

    addNode(hall, "west", {2, 0, 5});
    addNode(hall, "east", {8, 0, 5}); // behind the pillar
    addNode(hall, "south", {5, 0, 1});
    addNode(hall, "foot", {9, 0, 1});
    addNode(hall, "top", {14.5, 1.2, 1}); // behind the edge of the stairs
    addNode(hall, "below", {13, 0, 4});
    hall->addNew(KV_TYPE_AI_NODE, "beyond")->setPosition({19, 0, 4}); // the lintel
    addNode(hall, "camera", {19, 5, 9});                              // to which no enemy is sent
    addNode(hall, "here", {12, 0, 8.5});
    addNode(hall, "there", {16, 0.1, 8.5}); // behind the wall
    addNode(hall, "north", {2, 0, 9});
    addNode(hall, "before", {6.3, 0.5, 2});   // the door, which is no lower for who hangs in the air
    addNode(hall, "behind", {6.3, 0.5, 9.7}); // past two corners, and closer to a wall than anybody gets

    const Links links = calculate();
    EXPECT_THAT(links.at("west"), Not(Contains("east"))) << "through the pillar";
    EXPECT_THAT(links.at("west"), Contains("south"));
    EXPECT_THAT(links.at("foot"), Contains("top")) << "up the stairs";
    EXPECT_THAT(links.at("top"), Contains("foot"));
    EXPECT_THAT(links.at("top"), Contains("below")) << "down from the ledge";
    EXPECT_THAT(links.at("below"), Not(Contains("top"))) << "up onto the ledge";
    EXPECT_THAT(links.at("below"), Not(Contains("beyond"))) << "where only a cat gets through";
    EXPECT_THAT(links.at("west"), Not(Contains("north"))) << "through a slit of 0.6 m";
    EXPECT_THAT(links.at("before"), Contains("behind"));
    EXPECT_THAT(links.at("here"), Not(Contains("there"))) << "over a wall, which only a runner climbs";

    // Exactly one warning may come, so the camera, which is out of reach as well, must not cause
    // another.
    EXPECT_THAT(warnings, ElementsAre(StartsWith("::Hall::beyond: ")));

    // The key is pressed once, at the first question or at the last one.
    static int asked, pressed;
    static std::string lastLine;
    asked = pressed = 0;
    setAINetAbortCallback([] {
        lastLine = lines.back();
        return ++asked == pressed;
    });
    calculate();
    EXPECT_EQ(lastLine, "  Looking for narrow places...");
    // The list is built before the loop sets asked to 0, so its second value is still the count
    // from the full run.
    for (const int moment : {1, asked}) {
        asked = 0;
        pressed = moment;
        for (const auto& [node, reached] : calculate()) EXPECT_THAT(reached, IsEmpty()) << node;
        EXPECT_EQ(lines.back(), "...aborted") << moment;
        EXPECT_THAT(warnings, IsEmpty());
    }
}

// Nodes 0, 1 and 2 lie on a line, so the link from 0 to 2 goes, as node 1 is on the way, and
// likewise the one from 2 to 0. Node 3 is off that line and stays linked from all three.
TEST(NodeLinks, WaysPastAnotherNodeAreLeftOut) {
    NodeLinks links(4);
    for (std::size_t a = 0; a < 3; ++a) // three in a row, and one aside
        for (std::size_t b = 0; b < 4; ++b)
            if (a != b) links.add(a, b);
    links.prune({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 0, 3}});
    EXPECT_THAT(links.get(0), UnorderedElementsAre(1, 3));
    EXPECT_THAT(links.get(1), UnorderedElementsAre(0, 2, 3));
    EXPECT_THAT(links.get(2), UnorderedElementsAre(1, 3));
}

} // namespace
