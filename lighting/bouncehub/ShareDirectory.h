#pragma once

#include <chrono>
#include <functional>
#include <stdexcept>
#include <string>

namespace GI {

// The share cannot be used; the text says why.
class InvalidShareDirException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Tries out what the server does in its share: makes, writes and removes files and folders. Throws an
// InvalidShareDirException for what does not work.
void checkShareDir(const std::string& shareDirectory);

// Takes a step in the share, and tries again while it fails, so that a network drive can be away for a while.
// The console says what is waited for: `step` is as "write notes.txt". False when it fails for longer than
// the limit, or somebody ends the server meanwhile.
bool insist(const std::string& step, std::chrono::milliseconds limit, const std::function<bool()>& take);

} // namespace GI
