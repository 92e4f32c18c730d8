/*
 * Splits a file name into folder, bare name and extension, each written only where the caller
 * passes a string for it.
 */
#include "platform/max/Interface.h"

namespace max {

void BMMSplitFilename(std::string_view name, std::string* path, std::string* file, std::string* extension) {
    const std::size_t start = name.find_last_of("/\\:") + 1; // 0 without one
    const std::string_view last = name.substr(start);
    // Without a dot rfind gives npos, which min turns into the full length, leaving the extension
    // empty.
    const std::size_t dot = std::min(last.rfind('.'), last.size());
    if (path) *path = name.substr(0, start);
    if (file) *file = last.substr(0, dot);
    if (extension) *extension = last.substr(dot);
}

} // namespace max
