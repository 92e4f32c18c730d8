/*
 * Prints the usage and returns 0 when help is asked for, before any application object exists;
 * otherwise hands the arguments to WalkApp and returns what its start returns.
 */
#include "WalkApp.h"
#include "platform/services/Process.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (platform::asksForHelp(argc, argv)) {
        std::puts(
            "Usage: walk [LEVEL.lv2] [FILE...] [DATABASE]\n\n"
            "Plays a level: the one that is named, or the sample.\n\n"
            "  FILE      an effect (.pse, .rps) or a model (.qm2, .qm) that stands in front of the player\n"
            "  DATABASE  the folder of the game database; without it that of the sample");
        return 0;
    }
    WalkApp app;
    return app.start(argc, argv);
}
