/*
 * Times buildRooms() at three sizes, a new document and its disposal included; items are rooms, so
 * the rates of the sizes compare directly.
 */
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"

#include <benchmark/benchmark.h>

namespace {

void rooms(benchmark::State& state) {
    for (auto _ : state) {
        KV_Document document;
        document.createKavroLevelEntities();
        buildRooms(document, static_cast<int>(state.range(0)));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(rooms)->Arg(46)->Arg(460)->Arg(4600)->Unit(benchmark::kMillisecond);

} // namespace
