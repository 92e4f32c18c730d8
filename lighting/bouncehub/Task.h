#pragma once

#include "lighting/bouncehub/TaskScene.h"
#include "lighting/serverkit/ShareWatch.h"

#include <chrono>
#include <ctime>
#include <memory>
#include <string>

namespace GI {

// One level to be lit.
struct Task {
    enum class Stage { Waiting, Exporting, Lighting, Importing, Ended };
    enum class Outcome { Finished, Canceled, Failed };

    bool needsConversion() const { return !levelFile.empty(); }

    std::string levelFile;        // the copy in the share; empty for a task that came with a scene
    std::string sceneFile;        // made from the level
    std::string workingSceneFile; // with the light so far
    std::string submitter;
    std::string documentPath;    // the level on its designer's machine
    std::string outputFile = {}; // the lit level or scene; of a task that failed what is left in the share
    std::string reason = {};     // of a failure, if lightprep has given one

    unsigned id = 0;
    std::uint64_t fileSize = 0;
    Stage stage = Stage::Waiting;
    bool interrupted = false;      // the share is away, and lightprep runs again when it is back
    DeletionWatch levelWatch = {}; // from the start on
    Outcome outcome = Outcome::Finished;
    std::unique_ptr<TaskScene> scene = {};                // while it is being lit
    std::chrono::steady_clock::time_point startTime = {}; // until it starts, that of its arrival
    std::chrono::seconds renderTime{0};
    std::time_t finishTime = 0;
};

} // namespace GI
