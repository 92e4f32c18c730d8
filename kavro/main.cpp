#include "kavro/AllFolders.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/MiniDumper.h"
#include "platform/services/FreedMemory.h"

int main(int argc, char** argv) {
    if (const auto result = MiniDumper::helpCrashedProgram(argc, argv)) return *result;
    const MiniDumper dumper("Kavro");
    platform::keepFreedMemory();
    KV_addAllFolders();
    MFC_KavroApp app;
    return app.start(argc, argv);
}
