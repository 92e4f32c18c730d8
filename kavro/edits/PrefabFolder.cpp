/*
 * Turns the path that a prefab type names into one that can be opened here. A path that exists is
 * taken as it is; otherwise the files of the same name below the preferences folder compete by how
 * many trailing names they share with it. The folder is listed at the first need, and the listing
 * is used until lookAgain() drops it.
 */
#include "kavro/edits/PrefabFolder.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

R_StringI nameOf(const std::string& path) { return platform::fileNameOf(path).c_str(); }

// How many names two paths have in common, from the last one on.
int commonEnd(std::string a, std::string b) {
    // x/a/b and y/a/b share b and a, then x differs from y: the result is 2. A path without a
    // separator has no further names, so the one just compared is the last to count.
    int names = 0;
    for (; nameOf(a) == nameOf(b); ++names) {
        const std::size_t aEnd = a.find_last_of("\\/"), bEnd = b.find_last_of("\\/");
        if (aEnd == std::string::npos || bEnd == std::string::npos) return names + 1;
        a.resize(aEnd);
        b.resize(bEnd);
    }
    return names;
}

std::multimap<R_StringI, std::string> listFiles() {
    std::multimap<R_StringI, std::string> files;
    const CString& folder = MFC_KavroApp::accessPreferences().prefabDir.setting;
    if (folder.IsEmpty()) return files;
    std::error_code error, ignored;
    constexpr auto options = std::filesystem::directory_options::skip_permission_denied;
    // An error ends the walk, and what was found until then is still used.
    for (std::filesystem::recursive_directory_iterator at(platform::diskPath(folder), options, error), end;
         !error && at != end; at.increment(error)) {
        const std::string path = platform::storedName(at->path().native());
        if (at->is_regular_file(ignored)) files.emplace(nameOf(path), path);
    }
    return files;
}

} // namespace

std::string KV_PrefabFolder::find(const R_StringI& type) {
    const std::string named = type.c_str();
    if (named.empty() || platform::fileInfo(named)) return named;
    if (!m_files) m_files = listFiles();
    std::string best;
    int length = 0;
    const auto [begin, end] = m_files->equal_range(nameOf(named));
    for (auto file = begin; file != end; ++file) {
        const int common = commonEnd(file->second, named);
        // A tie for the longest match clears the choice, and a longer one sets it again: lengths
        // 2, 2, 3 give the third file, 3, 3 give none.
        if (common > length)
            best = file->second;
        else if (common == length)
            best.clear();
        length = std::max(length, common);
    }
    if (best.empty()) return named;
    // The last answer for the type is remembered, so the message comes again only when another
    // file is taken.
    if (std::exchange(m_told[type], best) != best)
        KV_OutputWindowController::instance().print("Prefab " + platform::shownName(named) + " is now " +
                                                    platform::shownName(best));
    return best;
}
