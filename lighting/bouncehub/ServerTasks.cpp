/*
 * Carries the server's tasks from arrival to result, one at a time and in the order they came.
 * advanceTask drives it: each call takes one step or reports that it has to wait, so it must be
 * called again and again. A level is exported to a scene by lightprep, lit by the clients and
 * imported again, while a task that came with a scene is only lit. m_currentTask points into
 * m_pendingTasks, where the running task stays until endTask moves it to m_finishedTasks. If the
 * share is away, a conversion is held back and repeated instead of failing.
 */
#include "gi/stream/Console.h"
#include "gi/stream/StreamError.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/serverkit/MainLoop.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <malloc.h>

#include <algorithm>
#include <climits>
#include <utility>

namespace GI {

namespace {

constexpr std::size_t FinishedTasksKept = 1000;

std::uint64_t sizeOf(const std::string& name) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(name);
    return file ? file->size : 0;
}

// What stays of a task that fails, for whoever looks into the reason: the scene with the light, or what was
// sent.
std::string leftOf(const Task& task) {
    const std::string& name = task.stage == Task::Stage::Importing ? task.workingSceneFile
                              : task.needsConversion()             ? task.levelFile
                                                                   : task.sceneFile;
    return platform::fileInfo(name) ? name : "";
}

} // namespace

// The empty first field, levelFile, makes needsConversion() false: such a task skips both runs of
// lightprep, and its working scene is the result.
void CalculationServer::addSceneTask(const std::string& sceneFile) {
    addTask({"", sceneFile, litSceneName(sceneFile), "Command line", sceneFile});
}

void CalculationServer::addLevelTask(const std::string& levelFile, const std::string& submitter,
                                     const std::string& documentPath) {
    const std::string scene = sceneName(levelFile);
    addTask({levelFile, scene, litSceneName(scene), submitter, documentPath});
}

void CalculationServer::addTask(Task task) {
    task.id = m_nextTask++;
    task.startTime = Clock::now();
    // A missing file counts as 0 bytes and doesn't refuse the task; startTask measures a level
    // again.
    task.fileSize = sizeOf(task.needsConversion() ? task.levelFile : task.sceneFile);
    m_pendingTasks.push_back(std::move(task));
}

// Returns false while there is nothing to do but wait. True means that a step was taken, even if
// the task failed by it.
bool CalculationServer::advanceTask() {
    if (!m_currentTask) return !m_pendingTasks.empty() && startTask();
    Task& task = *m_currentTask;
    if (task.stage == Task::Stage::Lighting) {
        // Both have to hold, since a client at work may still bring light that gives queued cells
        // energy again.
        if (!m_processingClients.empty() || task.scene->getQueue().greatestEnergy() > 0) return false;
        finishTask(task);
        return true;
    }
    if (m_conversion.isRunning()) return false;
    const bool failed = !hasConverted(task);
    // A failure while the share is away isn't held against the level, unless its copy was deleted.
    // The flag counts even if lightprep succeeded, as startLighting sets it when it can't read the
    // exported scene.
    if ((failed || task.interrupted) && !task.levelWatch.isDeleted() && isShareAway()) {
        task.interrupted = true;
        return false;
    }
    // The same stage runs again from its start. The flag is cleared with it, so another failure
    // with the share in reach ends the task.
    if (std::exchange(task.interrupted, false))
        convert(task, task.stage);
    else if (task.stage == Task::Stage::Importing)
        finishConversion(task);
    else if (failed)
        endTask(task, Task::Outcome::Failed);
    else
        startLighting(task);
    return true;
}

// Looks only at the oldest task. m_currentTask has to be set before convert or startLighting,
// because either may call endTask, which clears it.
bool CalculationServer::startTask() {
    Task& task = m_pendingTasks.front();
    if (task.needsConversion()) {
        if (isAwaited(task.levelFile, task.startTime) || isShareAway()) return false;
        task.fileSize = sizeOf(task.levelFile);
        task.levelWatch = DeletionWatch(task.levelFile);
    }
    m_currentTask = &task;
    task.startTime = Clock::now();
    if (task.needsConversion())
        convert(task, Task::Stage::Exporting);
    else
        startLighting(task);
    return true;
}

// The running level counts here too, since it stays in m_pendingTasks until it ends.
bool CalculationServer::isShareAway() {
    return m_shareWatch.isAway([&] {
        return std::ranges::any_of(m_pendingTasks, [](const Task& task) {
            return task.needsConversion() && canBeLit(task.levelFile);
        });
    });
}

// There are three ways out: the stage Lighting, an ended task, or an interrupted one whose stage
// is still Exporting, so that advanceTask exports the level again.
void CalculationServer::startLighting(Task& task) {
    const std::string folder = m_settings.shareDirectory + "\\temp_" + platform::fileNameOf(task.sceneFile);
    // No waiting would make room for it, and it is the longest name that lighting a level takes.
    if (platform::fileNameOf(platform::diskPath(folder)).size() > NAME_MAX) {
        task.reason = "The level's name is too long";
        return endTask(task, Task::Outcome::Failed);
    }
    try {
        task.scene = std::make_unique<TaskScene>(
            task.sceneFile, task.workingSceneFile, folder,
            Insistence(m_settings.shareLimit, [&task] { return task.levelWatch.isDeleted(); }));
    } catch (const VersionConflictException&) {
        consolePrintf("version conflict, skipping task..\n");
        return endTask(task, Task::Outcome::Failed);
    } catch (const StreamError&) {
        task.interrupted = task.needsConversion() && isShareAway();
        if (task.interrupted) return;
        consolePrintf("Couldn't read from file '%s', skipping task!\n",
                      platform::shownName(task.sceneFile).c_str());
        return endTask(task, Task::Outcome::Failed);
    }
    task.stage = Task::Stage::Lighting;
    consolePrintf("Started new task '%s'.\n", platform::shownName(task.sceneFile).c_str());
    printStatus();
}

// Saves the light gathered so far, also for a canceled task. A scene task ends here; a level goes
// on to the import.
void CalculationServer::finishTask(Task& task) {
    consolePrintf("Finishing task...");
    task.scene->finish();
    task.scene.reset();
    task.outputFile = task.workingSceneFile;
    if (!task.needsConversion()) return endTask(task, task.outcome);
    const char* const ending = task.outcome == Task::Outcome::Canceled ? "_canceled" : "_done";
    // The name is reserved before lightprep runs, and endTask releases it if the import fails.
    task.outputFile = reserveResult(m_settings.shareDirectory, task.workingSceneFile, ending);
    convert(task, Task::Stage::Importing);
}

// The task may have ended on return, if lightprep couldn't be started. The stage is set first
// because endTask goes by it to release a reserved result.
void CalculationServer::convert(Task& task, Task::Stage stage) {
    task.stage = stage;
    std::vector<std::string> arguments = {m_settings.sharedDBDirectory, "/e", task.levelFile, task.sceneFile};
    if (stage == Task::Stage::Importing)
        arguments = {m_settings.sharedDBDirectory, "/i", task.workingSceneFile, task.outputFile,
                     task.levelFile};
    if (m_conversion.start("lightprep.exe", arguments)) return;
    consolePrintf("Couldn't spawn lightprep.exe!\n");
    endTask(task, Task::Outcome::Failed);
}

// Where the share has gone, the system may show an empty folder, and what is written there is lost. So the
// level has to be there too.
bool CalculationServer::hasConverted(const Task& task) {
    return m_conversion.exitCode() == 0 && hasArrived(task.levelFile) &&
           hasArrived(task.stage == Task::Stage::Importing ? task.outputFile : task.sceneFile);
}

// advanceTask comes here after a failed import too, so this is checked before anything is removed:
// the working scene has to survive a failure for leftOf to offer it.
void CalculationServer::finishConversion(Task& task) {
    if (!hasConverted(task)) return endTask(task, Task::Outcome::Failed);
    for (const std::string& name : {task.workingSceneFile, task.sceneFile}) platform::removeFile(name);
    removeLevelCopy(task.levelFile);
    endTask(task, task.outcome);
}

// The task must still be in m_pendingTasks, as the splice below relies on finding it there.
void CalculationServer::endTask(Task& task, Task::Outcome outcome) {
    const std::string reason = m_conversion.takeReason();
    if (outcome == Task::Outcome::Failed) {
        // A reason set by the caller, such as a name that is too long, goes before the one from
        // lightprep.
        if (task.reason.empty()) task.reason = reason;
        if (task.stage == Task::Stage::Importing) releaseResult(task.outputFile);
        // leftOf goes by the stage, so this has to come before it turns to Ended.
        task.outputFile = leftOf(task);
    } else {
        consolePrintf("..done.\n");
    }
    task.stage = Task::Stage::Ended;
    task.outcome = outcome;
    task.finishTime = std::time(nullptr);
    // Rounded down to whole seconds: 59.9 seconds count as 59.
    task.renderTime = std::chrono::floor<std::chrono::seconds>(Clock::now() - task.startTime);
    m_currentTask = nullptr;
    const auto ended = std::find_if(m_pendingTasks.begin(), m_pendingTasks.end(),
                                    [&](const Task& pending) { return &pending == &task; });
    // splice moves the list node without copying it, so `task` stays valid for the callback. With
    // the 1001st finished task the oldest one goes, not the one just added.
    m_finishedTasks.splice(m_finishedTasks.end(), m_pendingTasks, ended);
    if (m_finishedTasks.size() > FinishedTasksKept) m_finishedTasks.pop_front();
    removeResults();
    ::malloc_trim(0); // a large level has left hundreds of megabytes, which nobody uses
    if (m_callback) m_callback(task);
}

// Before the lighting the task vanishes without passing through endTask, during it the light so
// far is saved, and from the import on nothing happens. An unknown id is ignored.
void CalculationServer::cancelTask(unsigned id) {
    const auto task = std::find_if(m_pendingTasks.begin(), m_pendingTasks.end(),
                                   [&](const Task& pending) { return pending.id == id; });
    if (task == m_pendingTasks.end()) return;
    switch (task->stage) {
    case Task::Stage::Exporting:
        m_conversion.terminate();
        // Cleared before the erase below, which would leave it pointing at a destroyed task.
        m_currentTask = nullptr;
        platform::removeFile(task->sceneFile);
        [[fallthrough]];
    case Task::Stage::Waiting:
        removeLevelCopy(task->levelFile);
        m_pendingTasks.erase(task);
        break;
    case Task::Stage::Lighting:
        // Set before finishTask, which picks the ending of the file name by it.
        task->outcome = Task::Outcome::Canceled;
        reinitProcessingClients();
        finishTask(*task);
        break;
    case Task::Stage::Importing: // the level is lit already
    case Task::Stage::Ended:
        break;
    }
}

// Somebody may have deleted the running level's files, or they have no room. As long as the share is there,
// or another level can be lit, nobody else loses anything.
bool CalculationServer::giveUpTask() {
    // Ending the server also breaks off the waiting in insist, so a failure then says nothing
    // about the level.
    if (!m_currentTask || isToStop()) return false;
    Task& task = *m_currentTask;
    const bool canGoOn =
        task.levelWatch.isDeleted() || std::ranges::any_of(m_pendingTasks, [&](const Task& other) {
            return &other != &task && other.needsConversion() && canBeLit(other.levelFile);
        });
    if (!canGoOn) return false;
    reinitProcessingClients();
    task.scene.reset();
    // Set before endTask, which fills in lightprep's reason only where there is none.
    task.reason = "Its files are gone from the share, or have no room there";
    consolePrintf("%s: '%s'\n", task.reason.c_str(), task.documentPath.c_str());
    endTask(task, Task::Outcome::Failed);
    return true;
}

} // namespace GI
