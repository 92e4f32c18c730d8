// A flat level of markers that were all given the same name, as pasting leaves them: the tree must not be
// searched once for each of them.

#include "bedrock/MemoryFile.h"
#include "scenedoc/entities/KavroLevel.h"

#include <benchmark/benchmark.h>

namespace {

void fill(KV_KavroLevel& level, long count) {
    for (; count > 0; --count) level.addNew(KV_TYPE_WAYPOINT, "Waypoint");
}

void write(KV_KavroLevel& level, R_MemoryFile& file) {
    level.assignSavedIdentities();
    level.save(file);
}

// The level is made and destroyed inside the loop, so both count in the time along with the
// adding.
void add(benchmark::State& state) {
    for (auto _ : state) {
        KV_KavroLevel level;
        fill(level, state.range(0));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// One level serves all rounds, each with a fresh file; assigning the identities is part of the
// measured time.
void save(benchmark::State& state) {
    KV_KavroLevel level;
    fill(level, state.range(0));
    for (auto _ : state) {
        R_MemoryFile file(8192u);
        write(level, file);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void load(benchmark::State& state) {
    KV_KavroLevel level;
    fill(level, state.range(0));
    R_MemoryFile written(8192u);
    write(level, written);
    for (auto _ : state) {
        // Each round reads the same bytes from the start through its own file object.
        R_MemoryFile file(written.getAddress(), written.getSize(), false);
        int typeId;
        // The type id precedes the level's data and must be taken before load.
        file >> typeId;
        KV_KavroLevel copy;
        copy.load(file);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

} // namespace

// Runs with 1000, 10000 and 100000 markers, so time that grows faster than the count lowers the
// items per second.
BENCHMARK(add)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(save)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(load)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
