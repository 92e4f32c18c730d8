#include "kavro/framework/Autosaves.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <filesystem>

static std::string folder() { return platform::storedName(platform::writableFolder("Autosave")); }

// The first place that is free, else the oldest. A copy may be all that another editor has left of its level.
CString KV_placeForAutosave(const CString& name) {
    const std::string place = folder();
    CString oldest;
    platform::FileTime written = 0;
    for (int number = 0; number < 10; ++number) {
        CString file;
        file.Format("%s\\AUTOSAVE%d_%s", place.c_str(), number, name.GetString());
        const std::optional<platform::FileInfo> info = platform::fileInfo(file);
        if (!info) return file;
        if (oldest.IsEmpty() || info->written < written) {
            oldest = file;
            written = info->written;
        }
    }
    return oldest;
}

CString KV_nameBeforeAutosave(const CString& path) {
    const CString file = platform::fileNameOf(path);
    const int mark = file.Find('_') + 1;
    if (mark != std::ssize("AUTOSAVE0_") - 1 || file.Left(8) != "AUTOSAVE") return "";
    // However the user has got there, and also where another copy of the editor has put it. A level of his
    // own may be called so, too.
    std::error_code none;
    const std::filesystem::path place =
        std::filesystem::canonical(platform::diskPath(platform::folderOf(path)), none);
    return place.filename() == "Autosave" ||
                   std::filesystem::equivalent(place, platform::diskPath(folder()), none)
               ? file.Mid(mark)
               : CString();
}
