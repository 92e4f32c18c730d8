/*
 * Hands the command line to the application and runs it with profiling on; a refused command line
 * or failed creation ends with 1.
 */
#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "lighting/gridbake/MyD3DApplication.h"

int main(int argc, char** argv) {
    Sys->clearVerbose();
    CMyD3DApplication application;
    if (!application.readCommandLine(argc, argv)) return 1;
    R_Profile::enableProfiling(true);
    return application.createApplication(argc, argv) ? application.runLoop() : 1;
}
