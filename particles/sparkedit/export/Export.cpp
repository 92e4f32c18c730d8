/*
 * Turns an effect into a runtime set on disk. The set is built whole in memory first, so the
 * target is not touched until building and the picture checks have succeeded. Failures found here
 * leave as exceptions that carry the target's name.
 */
#include "particles/sparkedit/export/Export.h"

#include "bedrock/MemoryFile.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <filesystem>

// The error code keeps a missing path from throwing, so a target that does not exist yet counts as
// another file.
static bool isSameFile(const CString& a, const CString& b) {
    std::error_code missing;
    return std::filesystem::equivalent(platform::diskPath(a), platform::diskPath(b), missing);
}

CString PSE_getRuntimeSetName(const CString& documentPath) {
    CString name = documentPath.IsEmpty() ? "UNTITLED.PSE" : platform::fileNameOf(documentPath);
    name.MakeLower();
    const int ending = name.ReverseFind('.');
    return ending >= 0 && name.Mid(ending) == ".pse" ? name.Left(ending) + ".rps" : name;
}

void PSE_exportRuntimeSet(const PSE_Configuration& effect, const CString& documentPath,
                          const CString& target) {
    if (isSameFile(documentPath, target))
        R_throw<CFileExportException>(target,
                                      "It is the effect itself. Give the effect the ending \".pse\".");
    R_MemoryFile file(8192);
    CString pictureErrors;
    effect.writeRuntimeSet(file, &pictureErrors);
    if (!pictureErrors.IsEmpty()) R_throw<CFileExportException>(target, pictureErrors.TrimRight());

    const std::optional<platform::FileInfo> old = platform::fileInfo(target);
    const bool wasReadOnly = old && old->readOnly;
    if (wasReadOnly) platform::setReadOnly(target, false);
    if (file.save(target)) return;
    // Read before the flag is put back, since that call could replace the last error.
    const CString reason = platform::lastError();
    if (wasReadOnly) platform::setReadOnly(target, true);
    R_throw<CFileExportException>(target, reason);
}
