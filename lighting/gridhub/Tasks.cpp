#include "gi/stream/Console.h"
#include "lighting/exchange/Messages.h"
#include "lighting/gridhub/gridhub.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <cstdio>

namespace GI {

static constexpr std::size_t FinishedTasksKept = 1000;

void gridhub::newTask(const N_Message& message) {
    consolePrintf("New Task request\n");
    const SentLevel level = readSentLevel(message, m_settings.shareDirectory);
    m_pendingTasks.push_back({.levelFile = level.file,
                              .resultFile = {},
                              .submitter = level.submitter,
                              .documentPath = level.documentPath,
                              .submitTime = Clock::now()});
    consolePrintf("New task from %s: '%s'\n", level.submitter.c_str(), level.documentPath.c_str());
}

bool gridhub::startTask() {
    if (m_clientRunning || m_pendingTasks.empty() || Clock::now() < m_nextAttempt) return false;
    const VolumeTask& task = m_pendingTasks.front();
    if (isAwaited(task.levelFile, task.submitTime) || isShareAway()) return false;
    spawnClient();
    if (m_clientRunning)
        consolePrintf("Started new task '%s'.\n", platform::shownName(task.levelFile).c_str());
    printStatus();
    return true;
}

void gridhub::spawnClient() {
    VolumeTask& task = m_pendingTasks.front();
    task.startTime = Clock::now();
    // Only now: of two equal levels in the queue, the second finds the first one's result.
    if (task.resultFile.empty())
        task.resultFile = reserveResult(m_settings.shareDirectory, task.levelFile, "_done");
    if (task.resultFile == task.levelFile + "_done.lv2")
        consolePrintf("Couldn't find \".LV2\" tag in filename!\n");
    char resolution[32];
    std::snprintf(resolution, sizeof resolution, "%.6f", double(m_settings.resolution));
    consolePrintf("Trying to spawn client..");
    m_clientRunning = m_client.start(
        "gridbake.exe", {m_settings.sharedDBDirectory, resolution, task.levelFile, task.resultFile});
    if (m_clientRunning) {
        consolePrintf("Succesful.\n");
    } else {
        consolePrintf("ERROR: Failed to spawn gridbake, task still pending\n");
        m_nextAttempt = Clock::now() + std::chrono::milliseconds(500);
    }
}

bool gridhub::finishTask() {
    if (!m_clientRunning || m_client.isRunning()) return false;
    // Where the share has gone, the system may show an empty folder, and what is written there is lost. So
    // the level has to be there too.
    const VolumeTask& task = m_pendingTasks.front();
    if (m_client.exitCode() == 0 && hasArrived(task.levelFile) && hasArrived(task.resultFile))
        endTask(VolumeTask::Outcome::Finished);
    else if (isShareAway())
        m_clientRunning = false; // it had to fail, and starts again when the share is back
    else
        endTask(VolumeTask::Outcome::Failed);
    printStatus();
    return true;
}

bool gridhub::isShareAway() {
    return m_shareWatch.isAway(
        [&] { return std::ranges::any_of(m_pendingTasks, canBeLit, &VolumeTask::levelFile); });
}

void gridhub::endTask(VolumeTask::Outcome outcome) {
    if (m_client.isRunning()) {
        consolePrintf("gridbake was still active! Forcing termination..");
        m_client.terminate();
        consolePrintf("Termination succesful.\n");
    }
    VolumeTask& task = m_pendingTasks.front();
    task.endTime = Clock::now();
    task.outcome = outcome;
    const std::string reason = m_client.takeReason();
    if (outcome == VolumeTask::Outcome::Failed) task.reason = reason;
    if (outcome != VolumeTask::Outcome::Finished) releaseResult(task.resultFile);
    // A level that could not be lit is kept, for whoever looks into the reason.
    if (outcome != VolumeTask::Outcome::Failed) removeLevelCopy(task.levelFile);
    m_finishedTasks.push_back(std::move(task));
    if (m_finishedTasks.size() > FinishedTasksKept) m_finishedTasks.pop_front();
    m_pendingTasks.pop_front();
    m_clientRunning = false;
}

} // namespace GI
