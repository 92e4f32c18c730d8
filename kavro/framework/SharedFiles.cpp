/*
 * Compares a file's present stamp with the one the caller knew and asks the user only when they
 * differ.
 */
#include "kavro/framework/SharedFiles.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"

bool KV_mayReplace(const char* path, const platform::FileStamp& known) {
    const platform::FileStamp now = platform::fileStamp(path);
    if (now == known || now == platform::FileStamp()) return true;
    const std::string text =
        platform::shownName(path) +
        "\n\nSomebody else may have saved this file since it was read here. What is new in "
        "it would be lost.\n\nWrite over it?";
    // No is the default button, so a hasty Enter overwrites nothing.
    return AfxMessageBox(text.c_str(), MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2) == IDYES;
}
