#pragma once

#include <exception>
#include <string>

namespace GI {

// The server cannot go on: the disk is full, or files of the running task are gone. The text is for the
// console, with its line ends. What is lit so far stays in the task's working scene file.
class ServerFailure : public std::exception {
public:
    explicit ServerFailure(const char* format, ...) __attribute__((format(printf, 2, 3)));

    const char* what() const noexcept override { return m_text.c_str(); }

private:
    std::string m_text;
};

} // namespace GI
