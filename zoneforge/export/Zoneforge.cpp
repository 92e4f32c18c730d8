/*
 * Runs a whole export, from the arguments to the finished file. The checks that can refuse it come
 * first, then every section is appended to a body in memory, and only at the end are the string
 * pool and the body written to disk, because the pool precedes the body in the file. A fatal error
 * ends the export between two sections, while other errors are collected in the level and decide
 * afterwards whether the file is saved. All steps share one LevelExport, which lives inside a
 * simulated world made for this export.
 */
#include "zoneforge/export/Zoneforge.h"

#include "bedrock/Profile.h"
#include "bedrock/Timer.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/MessageBox.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/zonert/LevelFormat.h"
#include "scenedoc/document/MissingRecords.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/PlacedObjects.h"
#include "zoneforge/export/Verbose.h"
#include "zoneforge/gameplay/AINetwork.h"
#include "zoneforge/gameplay/DynamicMeshes.h"
#include "zoneforge/gameplay/Triggers.h"
#include "zoneforge/geometry/Mirrors.h"
#include "zoneforge/geometry/Rooms.h"

#include <tbb/global_control.h>
#include <tbb/info.h>

#include <algorithm>
#include <latch>
#include <thread>

namespace zoneforge {
namespace {

constexpr int BuildNumber = 71;
constexpr float WorkingWorldSize = 1000; // for the tests of the AI network, whatever the level's own size

// True only when the last export saved its file and had no error listed. It is cleared at the
// start of exportLevel, so an export that stops early leaves it false.
bool levelWritten;

// In which the collision geometry is tested, and enemies try to walk.
struct WorkingWorld {
    WorkingWorld() {
        X_PhysicalSimulation::setup();
        X_PhysicalSimulation::getInstance()->createWorld(WorkingWorldSize);
    }
    ~WorkingWorld() { X_PhysicalSimulation::cleanup(); }
};

// A thread that the scheduler is refused ends the whole program. Where not all can be had it gets none, for
// as long as the program lives: it asks for them when the limit goes.
void limitThreads() {
    // Every trial thread waits here, so that all of them exist at the same moment. Threads that
    // ended at once would not show how many can be had together.
    std::latch counted(1);
    std::vector<std::jthread> threads;
    bool isRefused = false;
    try {
        // The calling thread counts as one: for a concurrency of 8 this starts 7 threads.
        while (int(threads.size()) + 1 < tbb::info::default_concurrency())
            threads.emplace_back([&counted] { counted.wait(); });
    } catch (const std::exception&) {
        isRefused = true;
    }
    // Has to come on both ways out of the loop, refused or not. The threads are joined when the
    // vector is destroyed, and without this they would wait forever.
    counted.count_down();
    if (isRefused) new tbb::global_control(tbb::global_control::max_allowed_parallelism, 1);
}

// A section with geometry. False when a fatal error ends the export there.
bool writeGeometry(LevelExport& level, void (*write)(LevelExport&)) {
    // Cleared before each writer, so that printGeometry doesn't show figures of an earlier
    // section.
    level.statistics = {};
    write(level);
    return level.errors.fatal.empty();
}

// The file numbers them in 16 bits. False, with a fatal error, when they do not reach.
bool checkCounts(LevelExport& level) {
    const ObjectSelection& objects = level.objects;
    // Waypoints and AI nodes are added up: 40000 of each make 80000 and are refused, though either
    // number alone would pass.
    const std::pair<std::size_t, const char*> counts[] = {
        {level.materials.getCount(), "materials, of which each counts anew in every room"},
        {objects.collect<KV_LevelEntityPortal>().size(), "exits"},
        {objects.collect<KV_LevelEntityWaypoint>().size() + objects.collect<KV_LevelEntityAINode>().size(),
         "waypoints and nodes"}};
    constexpr std::size_t Most = 65535;
    // Exactly 65535 still passes. Each count beyond it adds its own error, so that all of them are
    // reported in one go.
    for (const auto& [count, what] : counts)
        if (count > Most)
            level.errors.fatal.push_back("The level has " + std::to_string(count) + " " + what + " (max " +
                                         std::to_string(Most) + ")");
    return level.errors.fatal.empty();
}

// All sections of the body. False when the export ends within them.
bool writeBody(LevelExport& level) {
    // The materials must be collected before checkCounts, which asks for their number.
    level.materials.collect(level);
    if (!checkCounts(level)) return false;
    level.materials.write(level);
    // Starts from the present size of the body, so whatever the materials have put there belongs
    // to no printed section and shows only in the total.
    SizeReport report(level);

    if (!writeGeometry(level, writeRooms)) return false;
    report.printSection("Rooms");
    report.printGeometry();
    writePointLights(level);
    report.printSection("Lights");
    writeFlares(level);
    report.printSection("Flares");
    writeLevelItems(level);
    report.printSection("Level items");
    writeExits(level);
    report.printSection("Portals");
    writeJumppoints(level);
    report.printSection("Jumppoints");

    // The ways of enemies may take minutes, and are left out when the level has errors.
    findStateMachines(level);
    // Shapes are made ahead of the AI network, so that a fatal error in them ends the export
    // before the long calculation. The sections that belong to them are written further down.
    if (!writeGeometry(level, makeTriggerShapes) || !writeGeometry(level, makeDynamicShapes)) return false;
    printVerbose("%s", "");
    if (canAbortAINet()) printVerbose("(You may stop the calculation by pressing ESC)");
    printVerbose("Calculating AI network...");
    writeAINetwork(level);
    if (level.options.verbose) printVerbose("%s", "");
    report.printSection("AI Nodes");

    writeCharacterGroupsAndEnemies(level);
    report.printSection("Enemies");
    writeStateMachines(level);
    report.printSection("FSMs");
    if (!writeGeometry(level, writeTriggers)) return false;
    report.printSection("Triggers");
    report.printGeometry();
    if (!writeGeometry(level, writeDynamicMeshes)) return false;
    report.printSection("Dynamic Objects");
    report.printGeometry();
    writeMirrors(level);
    report.printSection("Mirrors");

    report.printSize("String pool", level.pool.getPosition());
    // Pool and body only. The mark, the version, the pool's length and the world size, which
    // saveLevel adds, are not counted.
    report.printSize("Total size", level.pool.getPosition() + int(level.body.getSize()));
    printVerbose("%s", "");
    printVerbose("Physical world size is %.2f meters", level.collision.getPhysicalWorldSize());
    printVerbose("%s", "");
    return true;
}

// Also serves findObstacle, which makes an exception just for its text. A file that can't be
// opened thus reads the same before the export as at its end.
std::string describeSaveError(const R_Exception& error) {
    return std::string("Error while saving: '") + error.getErrorMessage() + "'";
}

// False when anything throws an R_Exception on the way, which is caught by pointer here. The
// destruct call is then not reached, and the old file stays as it was.
bool saveLevel(LevelExport& level) {
    printVerbose("Saving '%s'...", platform::shownName(level.options.ldbPath).c_str());
    try {
        R_MemoryFile file(524288, level.options.ldbPath.c_str());
        const std::string& pool = level.pool.getBytes();
        file.write(X_LevelFormat::Mark, sizeof X_LevelFormat::Mark);
        // The pool's length goes before its bytes, since a reader could not tell otherwise where
        // the pool ends and the world size begins.
        file << X_LevelFormat::Version << int(pool.size());
        file.write(pool.data(), unsigned(pool.size()));
        file << level.collision.getPhysicalWorldSize();
        file.write(level.body.getAddress(), level.body.getSize());
        file.destruct(); // only now it takes the old one's place
        return true;
    } catch (const R_Exception* error) {
        const std::string text = describeSaveError(*error);
        printVerbose("%s", "");
        printVerbose("%s", text.c_str());
        level.errors.miscellaneous.push_back(text); // in case there is a report
        return false;
    }
}

void printDuration(const char* outcome, int seconds) {
    // 59 seconds print as 59sec, 125 seconds as 2min 5sec.
    if (seconds < 60)
        printVerbose("Export %s (%isec).", outcome, seconds);
    else
        printVerbose("Export %s (%imin %isec).", outcome, seconds / 60, seconds % 60);
}

// Why nothing can be exported; empty when something can.
std::string findObstacle(const LevelExport& level) {
    const bool partial = level.options.partial;
    std::string obstacle;
    if (!KV_HierarchyUtils::canExportLevelOrSelection(&level.document, partial, obstacle)) return obstacle;
    std::vector<const KV_LevelEntity*> rooms;
    // Asks for what would really be exported, so a selection whose objects are all left out of the
    // game counts as empty.
    level.objects.pushExportedChildren(level.objects.getLevel(), rooms);
    if (partial && rooms.empty()) return "Can't export an empty selection!";
    // Now, and not after the ways of enemies, which may take minutes. It changes nothing on the disk.
    if (const std::string& name = level.options.ldbPath; !platform::ReplacingFile(name).isOpen())
        return describeSaveError(R_MemoryFileException_UnableToOpenFileForWrite(name.c_str()));
    return "";
}

// What the game asks its database for in vain.
void listWarnings(LevelExport& level) {
    std::vector<KV_MissingRecord> missing;
    level.objects.visit([&](const KV_LevelEntity* entity) { KV_findMissingRecords(*entity, missing); });
    // Puts the warnings in the order of the level's tree. The sort is stable, so several records
    // of one entity stay in the order in which they were found.
    std::ranges::stable_sort(missing, {}, [&](const KV_MissingRecord& record) {
        return level.objects.getTreeOrder(record.entity);
    });
    for (const KV_MissingRecord& record : missing) level.errors.warnings.push_back(record.describe());
    // Levels name materials by their places in it.
    if (KV_SharedDB::instance()->isOutdated())
        level.errors.warnings.push_back(
            "The game database has changed since it was read. In the game, things "
            "may be of other materials: export the level again.");
}

// Takes the export from the first check to the closing line. The result is 1 when it stops early
// or saving fails. It is 0 when listed errors merely kept the file from being written, so the
// caller needs wasLevelWritten as well.
int run(LevelExport& level) {
    const R_Timer timer;
    if (const std::string obstacle = findObstacle(level); !obstacle.empty()) {
        // The obstacle itself goes to the top of the list, followed by the entities that belong to
        // no room.
        std::vector<std::string>& errors = level.errors.miscellaneous;
        errors = KV_HierarchyUtils::describeEntitiesWithoutRoom(&level.document, level.options.partial);
        errors.insert(errors.begin(), obstacle);
        reportErrors(level, false);
        return 1;
    }
    KV_Scenedoc::instance()->cacheTargetGroups(&level.document, level.options.partial);
    printVerbose("%s", level.options.partial ? "Partial exporting objects..." : "Exporting objects...");
    constexpr int size = CombinedLightmaps::MapSize;
    printVerbose("Combining lightmaps to %ix%i combination map", size, size);
    if (!level.lightmaps.combine(level)) {
        reportErrors(level, false);
        return 1;
    }
    // Comes before writeBody, so that the report of a failed export has the warnings too.
    listWarnings(level);
    if (level.options.ascDump) level.ascDump = std::make_unique<R_MemoryFile>(524288u);
    const bool isComplete = writeBody(level);
    // Behind the long list of sizes, where they are seen.
    for (const std::string& warning : level.errors.warnings) printVerbose("Warning: %s", warning.c_str());
    if (!isComplete) {
        reportErrors(level, false);
        printVerbose("Export failed!");
        return 1;
    }
    if (level.ascDump) { // only now: a failed export leaves the old file alone
        R_MemoryFile file(524288, level.options.ascPath.c_str());
        file.write(level.ascDump->getAddress(), level.ascDump->getSize());
        file.destruct();
    }

    // Has to be asked before saveLevel, which adds its own failure to the same lists.
    const bool isSound = !hasErrors(level);
    // With errors listed and no option to save despite them, nothing is written and the result is
    // 0. With that option the file is written, but levelWritten stays false.
    const bool saves = isSound || level.options.saveDespiteErrors;
    const bool saved = saves && saveLevel(level);
    if (!isSound || level.options.appendErrorsToLog) reportErrors(level, saved);
    levelWritten = saved && isSound;
    printDuration(levelWritten ? "complete" : "failed", int(timer.getAge()));
    // An attempt to save that failed gives 1; not having tried gives 0.
    return saves && !saved ? 1 : 0;
}

} // namespace

int getBuildNumber() { return BuildNumber; }
bool wasLevelWritten() { return levelWritten; }

int exportLevel(const KV_Document* document, int argumentCount, const char* const* arguments,
                const char* errorLogTitle) {
    levelWritten = false;
    R_Profile::enableProfiling(true);
    printVerbose("%s", "");
    printVerbose("Kavro 1.1 - LV2 to LDB exporter - Build %i", BuildNumber);
    printVerbose("%s", "");
    const ExportOptions options = parseArguments(argumentCount, arguments);
    const X_SharedDB* const database = KV_SharedDB::instance();
    if (!document || !database || !database->isConstructed() || options.ldbPath.empty()) {
        printUsage();
        return 1;
    }
    const std::string title = errorLogTitle ? errorLogTitle : "";
    // An empty ascPath stands for an output name without the expected ending. Case matters:
    // LEVEL.LDB is refused here.
    if (options.ascPath.empty()) {
        const char* const text = "Output file extension is not LDB!";
        platform::messageBox({.text = text, .title = "zoneforge"});
        reportFailure(options, title, text);
        return 1;
    }
    try {
        limitThreads();
        const WorkingWorld world; // outlives the bodies in it
        LevelExport level(*document, options, title);
        return run(level);
    } catch (...) {
        // The level and its world are already destroyed at this point, so the report is made from
        // the options and the title alone.
        const std::string reason = describeException();
        printVerbose("%s", reason.c_str());
        printVerbose("Export failed!");
        reportFailure(options, title, reason);
        return 1;
    }
}

} // namespace zoneforge
