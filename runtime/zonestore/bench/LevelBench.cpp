// A level of 100,000 objects, against its stream alone with the same values, which are read and forgotten.
// The small level shows that all three grow with the number of objects.

#include "bedrock/System.h"
#include "runtime/zonestore/Level.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <limits>
#include <string>

namespace {

// Memory that was freed is used again: the system takes longer to give new pages than a level takes to save.
const bool keepsMemory = mallopt(M_MMAP_MAX, 0) && mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());

// Each kind gets an equal share, 20,000 of 100,000 objects. The division drops a remainder, so the
// number of objects should be a multiple of five.
constexpr int Kinds = 5; // static meshes, exits, start points, triggers and level items

// The key serves as the name too, the room is 0 and the parent is empty. readObject takes the same
// six values in the same order.
void writeObject(R_MemoryFile& file, const R_String& key) {
    file << key << key << M_Matrix4x3() << M_Matrix4x3() << 0 << R_String();
}

// Writes the format by hand, without the classes of the level. A change to the format has to be
// made here and in readValues too, or the checks for remaining bytes and the load itself fail.
void writeLevel(R_MemoryFile& file, int objects) {
    const int count = objects / Kinds;
    std::vector<int> numbers;
    std::vector<R_String> keys;
    for (int i = 0; i < count; ++i) {
        numbers.push_back(i);
        // Counting from 1000000 gives all keys the same length: "::hall::object1000000" is the
        // first.
        keys.push_back(R_String("::hall::object") + std::to_string(1000000 + i).c_str());
    }
    file << 32 << 0 << std::map<int, int>() << std::map<int, int>() << 0 << 0; // materials, lightmaps
    file << count;
    for (const R_String& key : keys) {
        // Unsigned, as writeVertices has it, and followed by that many vertices without a list
        // around them.
        file << key << 4u;
        for (int i = 0; i < 4; ++i) file << M_Vector3();
        file << M_Vector3() << M_Matrix4x3() << 0 << 0 << key << std::vector<std::vector<int>>{{0, 1, 2, 3}};
    }
    file << std::vector<int>() << count;
    for (const int number : numbers) {
        file << number << 8u;
        for (int i = 0; i < 8; ++i) file << M_Vector3();
        file << std::vector<M_Vector3>(8) << M_Matrix4x3() << 1; // and a polygon
        file << 0 << 0 << 0 << M_Vector3() << 0u << 0 << 0 << 0.0f << 0.0f << 0;
    }
    // No lights, then the start points, each an object with one number behind it.
    file << 0 << count; // lights
    for (const R_String& key : keys) writeObject(file, key), file << 1;
    // Behind the two empty kinds come the triggers, with a float and a number each.
    file << 0 << 0 << count; // state machines, characters
    for (const R_String& key : keys) writeObject(file, key), file << 1.0f << 1;
    // The level items follow, which carry one more string than a plain object.
    file << std::vector<int>() << 0 << count; // dynamic meshes
    for (const R_String& key : keys) writeObject(file, key), file << key;
    const std::vector<R_String> none;
    file << 0 << 1 << 0; // point lights, and a room with everything in it
    // The ten key lists in the order of X_LevelDBRoom::forEachKind: meshes, lights, exits, start
    // points, state machines, characters, triggers, dynamic meshes, level items, point lights.
    file << numbers << none << keys << keys << none << none << keys << none << keys << std::vector<int>();
    file << R_String("hall") << 1.0f;
}

void readObject(R_MemoryFile& file) {
    R_String key, name, parent;
    M_Matrix4x3 toRoom, toParent;
    int room;
    file >> key >> name >> toRoom >> toParent >> room >> parent;
}

void readValues(R_MemoryFile& file) {
    int count, number;
    unsigned vertices, type;
    float value;
    M_Vector3 vertex;
    M_Matrix4x3 place;
    std::map<int, int> tags;
    std::vector<int> numbers;
    file >> number >> number >> tags >> tags >> number >> number;
    for (file >> count; count; --count) {
        // Made anew for every exit, so the time includes what their memory costs.
        R_String key, destination;
        std::vector<std::vector<int>> regions;
        for (file >> key >> vertices; vertices; --vertices) file >> vertex;
        file >> vertex >> place >> number >> number >> destination >> regions;
    }
    file >> numbers;
    for (file >> count; count; --count) {
        std::vector<M_Vector3> normals;
        for (file >> number >> vertices; vertices; --vertices) file >> vertex;
        file >> normals >> place >> number >> number >> number >> number >> vertex >> type >> number;
        file >> number >> value >> value >> number;
    }
    file >> number;
    for (file >> count; count; --count) readObject(file), file >> number;
    file >> number >> number;
    for (file >> count; count; --count) readObject(file), file >> value >> number;
    file >> numbers >> number;
    for (file >> count; count; --count) {
        R_String item;
        readObject(file);
        file >> item;
    }
    file >> number >> number >> number >> numbers;
    // Of the ten lists of the room, the first and the last hold numbers and are read outside this
    // loop; the eight between hold strings.
    for (int kind = 0; kind < 8; ++kind) {
        std::vector<R_String> keys;
        file >> keys;
    }
    R_String name;
    file >> numbers >> name >> value;
}

// The stream is written once, before the timing starts, and each pass reads it through a file of
// its own from the beginning.
struct Stored {
    explicit Stored(benchmark::State& state) : objects(int(state.range(0))) { writeLevel(file, objects); }

    int objects;
    R_MemoryFile file{1 << 20};
};

void streamAlone(benchmark::State& state) {
    const Stored stored(state);
    // mallopt returns 0 when it fails. Reported ahead of the loop, the error keeps the loop from
    // running at all.
    if (!keepsMemory) state.SkipWithError("memory is not kept");
    for (auto _ : state) {
        R_MemoryFile file(stored.file.getAddress(), stored.file.getSize(), false);
        readValues(file);
        // Bytes left over mean that readValues and writeLevel have come apart, and the time would
        // be that of a part.
        if (file.getRemaining()) state.SkipWithError("not read whole");
    }
    state.SetItemsProcessed(state.iterations() * stored.objects);
}

void load(benchmark::State& state) {
    const Stored stored(state);
    for (auto _ : state) {
        auto level = std::make_unique<X_LevelDBLevel>(nullptr);
        R_MemoryFile file(stored.file.getAddress(), stored.file.getSize(), false);
        level->load(file);
        if (file.getRemaining()) state.SkipWithError("not read whole");
        // Destroying the level is kept out of the time; making it is in.
        state.PauseTiming();
        level.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * stored.objects);
}

// Loads one level outside the timing and hands the same one to each pass, so a use must leave it
// unchanged.
template <class Use> void use(benchmark::State& state, Use use) {
    const Stored stored(state);
    X_LevelDBLevel level(nullptr);
    R_MemoryFile file(stored.file.getAddress(), stored.file.getSize(), false);
    level.load(file);
    for (auto _ : state) use(level);
    state.SetItemsProcessed(state.iterations() * stored.objects);
}
void save(benchmark::State& state) {
    use(state, [](const X_LevelDBLevel& level) {
        // A new file for each pass, so the growth of its buffer counts as part of saving.
        R_MemoryFile file(1 << 20);
        level.save(file);
        benchmark::DoNotOptimize(file.getAddress());
    });
}
void dump(benchmark::State& state) {
    use(state, [](const X_LevelDBLevel& level) { level.dump(); });
}

// That is 2,000 and 20,000 of each kind. Where the time grows with the objects, the items per
// second stay about the same.
BENCHMARK(streamAlone)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(load)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(save)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(dump)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

} // namespace
