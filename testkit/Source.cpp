#include "testkit/Source.h"

#include <mutex>
#include <set>
#include <string>

namespace testkit {

// Here alone, so that what other checkouts compiled serves this one, too.
const char* source(std::string_view path) {
    static std::mutex mutex;
    static std::set<std::string> paths;
    const std::lock_guard lock(mutex);
    return paths.insert(SOURCE_FOLDER "/" + std::string(path)).first->c_str();
}

} // namespace testkit
