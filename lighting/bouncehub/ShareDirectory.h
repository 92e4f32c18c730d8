#pragma once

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

} // namespace GI
