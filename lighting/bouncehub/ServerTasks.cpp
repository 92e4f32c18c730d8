#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/serverkit/EditorMessages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>

namespace GI {

namespace {

constexpr std::size_t FinishedTasksKept = 1000;

std::uint64_t sizeOf(const std::string& name) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(name);
    return file ? file->size : 0;
}

} // namespace

void CalculationServer::addSceneTask(const std::string& sceneFile) {
    addTask({"", sceneFile, sceneFile + "_l", "Command line", sceneFile});
}

void CalculationServer::addLevelTask(const std::string& levelFile, const std::string& submitter,
                                     const std::string& documentPath) {
    addTask({levelFile, levelFile + ".scene", levelFile + ".scene_l", submitter, documentPath});
}

void CalculationServer::addTask(Task task) {
    task.id = m_nextTask++;
    task.startTime = Clock::now();
    task.fileSize = sizeOf(task.needsConversion() ? task.levelFile : task.sceneFile);
    m_pendingTasks.push_back(std::move(task));
}

bool CalculationServer::advanceTask() {
    if (!m_currentTask) return !m_pendingTasks.empty() && startTask();
    Task& task = *m_currentTask;
    if (task.stage == Task::Stage::Lighting) {
        if (!m_processingClients.empty() || task.scene->getQueue().greatestEnergy() > 0) return false;
        finishTask(task);
        return true;
    }
    if (m_conversion.isRunning()) return false;
    if (task.stage == Task::Stage::Importing)
        finishConversion(task);
    else if (m_conversion.exitCode() == 0)
        startLighting(task);
    else
        endTask(task, Task::Outcome::Failed);
    return true;
}

bool CalculationServer::startTask() {
    Task& task = m_pendingTasks.front();
    if (task.needsConversion()) {
        if (isAwaited(task.levelFile, task.startTime)) return false;
        task.fileSize = sizeOf(task.levelFile);
    }
    m_currentTask = &task;
    task.startTime = Clock::now();
    if (task.needsConversion())
        startConversion(task, Task::Stage::Exporting, {"/e", task.levelFile, task.sceneFile});
    else
        startLighting(task);
    return true;
}

void CalculationServer::startLighting(Task& task) {
    const std::string name = task.sceneFile.substr(task.sceneFile.find_last_of("/\\") + 1);
    try {
        task.scene = std::make_unique<TaskScene>(task.sceneFile, task.workingSceneFile,
                                                 m_settings.shareDirectory + "\\temp_" + name);
    } catch (const VersionConflictException&) {
        consolePrintf("version conflict, skipping task..\n");
        return endTask(task, Task::Outcome::Failed);
    } catch (const StreamError&) {
        consolePrintf("Couldn't read from file '%s', skipping task!\n",
                      platform::shownName(task.sceneFile).c_str());
        return endTask(task, Task::Outcome::Failed);
    }
    task.stage = Task::Stage::Lighting;
    consolePrintf("Started new task '%s'.\n", platform::shownName(task.sceneFile).c_str());
    printStatus();
}

void CalculationServer::finishTask(Task& task) {
    consolePrintf("Finishing task...");
    const std::unique_ptr<TaskScene> scene = std::move(task.scene);
    scene->finish();
    task.outputFile = task.workingSceneFile;
    if (!task.needsConversion()) return endTask(task, task.outcome);
    const char* const ending = task.outcome == Task::Outcome::Canceled ? "_canceled" : "_done";
    const std::string result = resultName(m_settings.shareDirectory, task.workingSceneFile, ending);
    if (startConversion(task, Task::Stage::Importing, {"/i", task.workingSceneFile, result, task.levelFile}))
        task.outputFile = result;
}

void CalculationServer::finishConversion(Task& task) {
    if (m_conversion.exitCode() != 0) {
        // The light is still in the scene, and the level there too.
        task.outputFile = task.workingSceneFile;
        return endTask(task, Task::Outcome::Failed);
    }
    for (const std::string& name : {task.workingSceneFile, task.levelFile, task.sceneFile})
        platform::removeFile(name);
    endTask(task, task.outcome);
}

bool CalculationServer::startConversion(Task& task, Task::Stage stage,
                                        const std::vector<std::string>& arguments) {
    std::vector<std::string> all = {m_settings.sharedDBDirectory};
    all.insert(all.end(), arguments.begin(), arguments.end());
    if (m_conversion.start("lightprep.exe", all)) {
        task.stage = stage;
        return true;
    }
    consolePrintf("Couldn't spawn lightprep.exe!\n");
    endTask(task, Task::Outcome::Failed);
    return false;
}

void CalculationServer::endTask(Task& task, Task::Outcome outcome) {
    if (outcome != Task::Outcome::Failed) consolePrintf("..done.\n");
    task.outcome = outcome;
    task.finishTime = std::time(nullptr);
    task.renderTime = std::chrono::floor<std::chrono::seconds>(Clock::now() - task.startTime);
    m_currentTask = nullptr;
    const auto ended = std::find_if(m_pendingTasks.begin(), m_pendingTasks.end(),
                                    [&](const Task& pending) { return &pending == &task; });
    m_finishedTasks.splice(m_finishedTasks.end(), m_pendingTasks, ended);
    if (m_finishedTasks.size() > FinishedTasksKept) m_finishedTasks.pop_front();
    if (m_callback) m_callback(task);
}

void CalculationServer::cancelTask(unsigned id) {
    const auto task = std::find_if(m_pendingTasks.begin(), m_pendingTasks.end(),
                                   [&](const Task& pending) { return pending.id == id; });
    if (task == m_pendingTasks.end()) return;
    switch (task->stage) {
    case Task::Stage::Exporting:
        m_conversion.terminate();
        m_currentTask = nullptr;
        [[fallthrough]];
    case Task::Stage::Waiting:
        if (task->needsConversion())
            for (const std::string& name : {task->levelFile, task->sceneFile}) platform::removeFile(name);
        m_pendingTasks.erase(task);
        break;
    case Task::Stage::Lighting:
        task->outcome = Task::Outcome::Canceled;
        reinitProcessingClients();
        finishTask(*task);
        break;
    case Task::Stage::Importing:
        break; // the level is lit already
    }
}

} // namespace GI
