// Programs of several versions meet on a farm, and scenes lie in the share for days: what is exchanged keeps
// its bytes.

#include "gi/stream/MemBinStream.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/Messages.h"
#include "platform/services/DiskPath.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

// Written as it has always been, and the same again once it was read.
template <class Content>
void expectBytes(const Content& content, std::uint32_t kind, const std::string& payload) {
    // The second message is made from what was read out of the first, so a field that read() loses
    // or swaps shows up as different bytes.
    const N_Message message = messageOf(content), again = messageOf(contentOf<Content>(message));
    for (const N_Message* const m : {&message, &again}) {
        EXPECT_EQ(m->getKind(), kind);
        EXPECT_EQ(std::string(m->getPayload(), m->getSize()), payload) << kind;
    }
}

TEST(Messages, KeepTheirBytes) {
    const auto text = [](const std::string& characters) {
        // A string travels as a length of four bytes, lowest first, and its characters without a
        // closing zero. Only the lowest length byte is filled in here, which is enough for these
        // short texts.
        return std::string{char(characters.size()), 0, 0, 0} + characters;
    };
    const std::string number("\x78\x56\x34\x12", 4);
    expectBytes(ClientReport{"node", 0x12345678}, 0, text("node") + number);
    expectBytes(CellTask{"\\share", "cell", 0x12345678}, 1, text("\\share") + text("cell") + number);
    expectBytes(CellResult{"result"}, 1, text("result"));
    expectBytes(ShareLocation{"\\share", 0x12345678}, 3, text("\\share") + number);
    expectBytes(SentLevel{"copy", "DESIGNER", "a.lv2"}, 8, text("copy") + text("DESIGNER") + text("a.lv2"));
    // Three zeros of four bytes each. SignOfLife has no read(), so expectBytes cannot take it.
    EXPECT_EQ(messageOf(SignOfLife()).getSize(), 12u);
    // No call of expectBytes above covers these kinds, so their numbers are pinned here.
    for (const auto& [kind, expected] :
         {std::pair(SHARE_LOCATION_QUERY, 2), {SERVER_CLIENT_REINIT, 6}, {SERVER_CLIENT_KICK, 7}, {ALIVE, 9}})
        EXPECT_EQ(int(kind), expected);
    // Not every server says where its pages are.
    EXPECT_EQ(contentOf<ShareLocation>(N_Message(SHARE_LOCATION, "\1\0\0\0s", 5)).share, "s");
}

template <class Write> std::string written(const Write& write) {
    OutMemBinStream file;
    write(file);
    return {file.getData(), file.getSize()};
}

TEST(CellFile, KeepsItsBytesOnTheWayThereAndBack) {
    Scene scene;
    Cell& cell = scene.addCell();
    cell.vertices = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}};
    Polygon& polygon = cell.polygons.emplace_back();
    for (std::uint32_t i = 0; i < 3; ++i) polygon.vertexIndices[i] = i;
    polygon.textureLayers.resize(1);
    polygon.textureLayers[0].textureID = scene.addTexture().id;
    polygon.lightmapLayer.textureID = scene.addLightMap().id;
    // The strip and coverage maps below need the same 4 by 2 texels, since readCell and
    // FinishedCell::read compare the sizes.
    scene.lightMaps[0].imagesF[0].create(4, 2);
    scene.addStripIdMap().intensity32[0].create(4, 2);
    scene.addCoverageMap(0).intensityF[0].create(4, 2);
    Portal& portal = scene.addPortal();
    portal.lumigraphID = scene.addLumigraphContainer().id;
    // The same portal twice: the scene stores it once, but the answer needs two entries of leaving
    // light.
    cell.portalIDs = {portal.id, portal.id};

    // Copied before the other elements are added, so it holds just what writeCell should pick. The
    // light maps go, as only their sizes are sent.
    Scene sent = scene;
    sent.lightMaps.clear();
    scene.addCell(), scene.addTexture(), scene.addPortal(); // others are not sent
    const std::string there = written([&](BinStream& file) { writeCell(file, scene, scene.cells[0], true); });
    // Behind the scene come 3 words for the single map: id 0, width 4, height 2.
    EXPECT_EQ(there, written([&](BinStream& file) { file << sent << 3u << 0u << 4u << 2u; }));

    Scene received;
    InMemBinStream file(there.data(), there.size(), true);
    readCell(file, received);
    // The reader must stop exactly at the end, because the portals' Lumigraphs follow there in a
    // real file.
    EXPECT_EQ(file.tell(), there.size());
    received.lightMaps[0].imagesF[0].pixel(3, 1) = {1, 2, 3};
    // Holds the three tables that writeLight leaves in place; the bytes match only if the others
    // were emptied.
    Scene lit;
    lit.lightMaps = received.lightMaps;
    lit.lumigraphs = received.lumigraphs;
    lit.coverageMaps = received.coverageMaps;
    Lumigraph light;
    light.build(LumigraphSettings());
    const std::string back = written([&](BinStream& result) {
        writeLight(result, received);
        writeLeavingLight(result, nullptr);
        writeLeavingLight(result, &light);
    });
    // The null gives the 0, and the second entry is a 1 with the light behind it.
    EXPECT_EQ(back, written([&](BinStream& result) { result << lit << 0u << 1u << light; }));

    FinishedCell finished;
    InMemBinStream result(back.data(), back.size(), true);
    finished.read(result, scene, scene.cells[0]);
    EXPECT_EQ(finished.lightMaps[0].imagesF[0].pixel(3, 1), (ColorF{1, 2, 3}));
    // Both entries belong to one portal, so they are told apart by position alone.
    EXPECT_FALSE(finished.portalLight.at(0));
    EXPECT_TRUE(finished.portalLight.at(1));
}

TEST(CellFile, IsKnownByItsName) {
    const testkit::TemporaryFolder folder;
    const std::string share = folder.path().string(), cell = cellFileName(share, 0xAB),
                      result = resultFileName(share, 0x12AB);
    EXPECT_TRUE(cell.starts_with(share + "\\CELLDISPATCH") && cell.ends_with("000000AB")) << cell;
    EXPECT_TRUE(result.starts_with(share + "\\000012ABCELLFINISHED")) << result;
    EXPECT_EQ(dispatchOf(result), 0x12ABu);
    // The first three are shorter than eight characters. In the last, the digits belong to the
    // folder, and the file name room.lv2 has eight characters but is no hexadecimal number.
    for (const char* const other : {"", "12AB", "000012A", "/000012AB/room.lv2"})
        EXPECT_EQ(dispatchOf(other), 0u) << other;
}

} // namespace
