#include "kavro/AllFolders.h"
#include "kavro/framework/FreedMemory.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/MiniDumper.h"

int main(int argc, char** argv) {
    if (const auto result = MiniDumper::helpCrashedProgram(argc, argv)) return *result;
    const MiniDumper dumper("Kavro");
    KV_keepFreedMemory();
    KV_addAllFolders();
    MFC_KavroApp app;
    return app.start(argc, argv);
}
