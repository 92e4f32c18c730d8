/*
 * Measures how long the export of a whole level takes with 46, 460 and 4600 rooms. Database,
 * folder and level are made ready before the timed loop, so that only the export counts.
 */
#include "bedrock/File.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"
#include "zoneforge/export/Zoneforge.h"

#include <benchmark/benchmark.h>

// A whole level of rooms with 22 polygons each: the time should grow with their number.
static void exportRooms(benchmark::State& state) {
    R_File::setArchiveHandling(0);
    useSharedDB(testkit::source("samples/shareddb"));
    KV_SharedDB::createInstance();
    {
        const testkit::TemporaryFolder folder;
        const std::string name = folder / "rooms.ldb";
        const char* const arguments[] = {name.c_str()};
        KV_Document document;
        document.createKavroLevelEntities();
        buildRooms(document, int(state.range(0)));
        zoneforge::prepareLevel(document);
        for (auto _ : state) {
            zoneforge::exportLevel(&document, 1, arguments, nullptr);
            if (!zoneforge::wasLevelWritten()) state.SkipWithError("the level was not written");
        }
    }
    // Comes after the block, so that the document is destroyed first.
    KV_SharedDB::deleteInstance();
}
// Real time is used because the CPU time of the main thread would leave out work done on others.
// One iteration is enough for runs this long.
BENCHMARK(exportRooms)
    ->Arg(46)
    ->Arg(460)
    ->Arg(4600)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->UseRealTime();
