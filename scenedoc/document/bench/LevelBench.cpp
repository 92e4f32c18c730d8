// Whole levels. Small ones grow in entities; the large one is 200 MB of pictures and lightmaps, and loading
// and saving it is to be compared with reading the file and computing its checksum (`readAndCheck`). Its
// pictures are DDS files, which cost next to nothing to decode.

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/fsm/FSM.h"
#include "testkit/TemporaryFolder.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

namespace {

KV_LevelEntityMesh* addWall(KV_LevelEntity* parent, const char* name) {
    auto* mesh = parent->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, name);
    // One upright rectangle, 4 wide and 3 high, in the plane z = 0.
    mesh->addFace({{0, 0, 0}, {0, 3, 0}, {4, 3, 0}, {4, 0, 0}});
    return mesh;
}

// Rooms of a hundred entities: a third are meshes, a third triggers that talk to them, the rest markers.
std::unique_ptr<KV_Document> makeLevel(long entities) {
    auto document = std::make_unique<KV_Document>();
    document->createKavroLevelEntities();
    // A room is one mesh plus 33 times three entities, which makes 100. 1000 entities give 10
    // rooms; a remainder below 100 is dropped.
    for (long rooms = entities / 100; rooms > 0; --rooms) {
        KV_LevelEntity* room = addWall(document->accessLevel(), "Room");
        for (int i = 0; i < 33; ++i) {
            KV_LevelEntity* mesh = addWall(room, "Crate");
            KV_LevelEntity* trigger = room->addNew(KV_TYPE_TRIGGER, "Trigger");
            trigger->createFSM();
            E_FSM::Message message;
            message.m_text = message.m_name = "DO_Animate";
            // The target is the crate made in the same turn, so every trigger carries a reference
            // to another entity through saving and loading.
            message.m_pTarget = mesh;
            trigger->accessFSM()->createMessageHandler("T_Activate")->sendBefore.push_back(message);
            room->addNew(KV_TYPE_WAYPOINT, "Waypoint");
        }
    }
    return document;
}

void saveEntities(benchmark::State& state) {
    const std::unique_ptr<KV_Document> document = makeLevel(state.range(0));
    for (auto _ : state) {
        // Each turn starts with a new file, so the output of earlier turns does not pile up.
        R_MemoryFile file(1u << 16);
        document->save(file);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void loadEntities(benchmark::State& state) {
    R_MemoryFile written(1u << 16);
    // The level is built and written once, before the timed loop.
    makeLevel(state.range(0))->save(written);
    for (auto _ : state) {
        R_MemoryFile file(written.getAddress(), written.getSize(), false);
        auto document = std::make_unique<KV_Document>();
        document->load(file);
        // Taking the document apart is kept out of the measured time.
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// 1024 by 1024 pixels in 4 by 4 blocks of 16 bytes, with all smaller levels.
std::vector<std::uint8_t> makePicture() {
    // The header takes 32 words, 128 bytes. The 11 is the number of picture levels from 1024 down
    // to 1, as many as the loop below goes through.
    std::uint32_t header[32] = {0x20534444, 124, 0x21007, 1024, 1024, 0, 0, 11};
    header[19] = 32;
    header[20] = 4;
    header[21] = G_DdsHeader::DXT5;
    header[27] = 0x401008;
    std::size_t size = sizeof(header);
    // Levels of 2 and 1 pixels still fill one whole block, hence the lower bound of 1. The sum is
    // 87383 blocks of 16 bytes, with the header 1398256 bytes, so a hundred pictures come to about
    // 140 MB.
    for (int side = 1024; side > 0; side /= 2) size += 16 * std::max(1, side / 4) * std::max(1, side / 4);
    std::vector<std::uint8_t> file(size, 0x5A);
    // The header overwrites the first 128 filler bytes; the blocks behind it keep the filler.
    std::memcpy(file.data(), header, sizeof(header));
    return file;
}

// The level in memory together with its saved file. The constructor ends with a save, so the file
// is there for the benchmarks that only read it.
class LargeLevel {
public:
    LargeLevel() {
        R_File::setArchiveHandling(0); // the file lies anywhere
        document.createKavroLevelEntities();
        const std::vector<std::uint8_t> picture = makePicture();
        for (int i = 0; i < 100; ++i) {
            KV_Texture* texture = document.accessTextures()->addNew();
            texture->setName("picture" + std::to_string(i) + ".dds");
            texture->setSourceFormat(G_Image::DDS);
            texture->setSource(picture);
        }
        for (int i = 0; i < 4000; ++i) document.accessLightmapPool()->allocateNew(i)->create(32, 40);
        save();
    }
    void save() {
        R_MemoryFile file(1u << 20, path.c_str());
        document.save(file);
        file.destruct();
    }

    const testkit::TemporaryFolder folder;
    // Built from the folder, which therefore has to be declared before it.
    const std::string path = folder / "large.lv2";
    KV_Document document;
};

LargeLevel& largeLevel() {
    // Built at the first call. The benchmarks call this ahead of their timed loops, so the
    // building is not measured, and a run without the large ones never pays for it.
    static LargeLevel level;
    return level;
}

void readAndCheck(benchmark::State& state) {
    const std::string& path = largeLevel().path;
    for (auto _ : state) {
        R_MemoryFile file(path.c_str(), R_MemoryFile::MemoryMethod);
        // Without this the compiler could drop the checksum, as nothing else uses it.
        benchmark::DoNotOptimize(R_File::CRC32(file.getAddress(), file.getSize()));
        state.SetBytesProcessed(state.bytes_processed() + file.getSize());
    }
}

void loadLarge(benchmark::State& state) {
    const std::string& path = largeLevel().path;
    for (auto _ : state) {
        // Reading the file belongs to the measured time here, as it does in readAndCheck, so the
        // two can be compared.
        R_MemoryFile file(path.c_str(), R_MemoryFile::MemoryMethod);
        auto document = std::make_unique<KV_Document>();
        document->load(file);
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
}

void saveLarge(benchmark::State& state) {
    LargeLevel& level = largeLevel();
    // Every turn writes the same level to the same path again.
    for (auto _ : state) level.save();
}

} // namespace

// Runs with 1000, 10000 and 100000 entities; time that grows faster than tenfold from step to step
// shows a cost that is not linear.
BENCHMARK(saveEntities)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(loadEntities)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(readAndCheck)->Unit(benchmark::kMillisecond);
BENCHMARK(loadLarge)->Unit(benchmark::kMillisecond);
BENCHMARK(saveLarge)->Unit(benchmark::kMillisecond);
