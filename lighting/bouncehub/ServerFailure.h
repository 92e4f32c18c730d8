#pragma once

#include <stdexcept>

namespace GI {

// The server cannot go on: the disk is full, or files of the running task are gone. The text is for the
// console, with its line ends. What is lit so far stays in the task's working scene file.
class ServerFailure : public std::runtime_error {
public:
    explicit ServerFailure(const char* format, ...) __attribute__((format(printf, 2, 3)));
};

} // namespace GI
