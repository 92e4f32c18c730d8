#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "lighting/gridbake/MyD3DApplication.h"
#include "platform/services/Files.h"

int main(int argc, char** argv) {
    platform::ReplacingFile::followsLinks = false; // into the share, where others may leave some
    Sys->clearVerbose();
    CMyD3DApplication application;
    if (!application.readCommandLine(argc, argv)) return 1;
    R_Profile::enableProfiling(true);
    return application.createApplication(argc, argv) ? application.runLoop() : 1;
}
