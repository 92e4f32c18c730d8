/*
 * Starts the curve program, or prints its usage and returns 0 before any application object
 * exists.
 */
#include "platform/services/Process.h"
#include "samples/curves/CurvesApp.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (platform::asksForHelp(argc, argv)) {
        std::puts("Usage: curves\n\nOpens a few curves in the graph editor, to try it. It saves nothing.");
        return 0;
    }
    CurvesApp app;
    return app.start(argc, argv);
}
