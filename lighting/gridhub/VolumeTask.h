#pragma once

#include <chrono>
#include <string>

namespace GI {

// A level whose volume lighting is to be calculated.
struct VolumeTask {
    using Time = std::chrono::steady_clock::time_point;
    enum class Outcome { Finished, Canceled, Failed };

    std::string levelFile;    // the copy in the share
    std::string resultFile;   // the lit level, once it has a name
    std::string submitter;    // the designer's machine
    std::string documentPath; // the level there
    Time submitTime = {}, startTime = {}, endTime = {};
    Outcome outcome = Outcome::Finished; // once it has ended
    std::string reason = {};             // of a failure, if gridbake has given one
};

} // namespace GI
