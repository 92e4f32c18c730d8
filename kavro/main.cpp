/*
 * Starts the editor, but first lets a run that is there to help a crashed one, or only asks for
 * usage, end before the dumper and the application exist.
 */
#include "kavro/AllFolders.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/MiniDumper.h"
#include "platform/services/FreedMemory.h"
#include "platform/services/Process.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (const auto result = MiniDumper::helpCrashedProgram(argc, argv)) return *result;
    if (platform::asksForHelp(argc, argv)) {
        std::puts("Usage: kavro [LEVEL.lv2]\n\nOpens a level in the level editor, or begins one.");
        return 0;
    }
    const MiniDumper dumper("Kavro");
    platform::keepFreedMemory();
    KV_addAllFolders();
    MFC_KavroApp app;
    return app.start(argc, argv);
}
