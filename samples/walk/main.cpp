#include "samples/walk/WalkApp.h"

#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
    if (argc == 2 && (std::string_view(argv[1]) == "--help" || std::string_view(argv[1]) == "-h")) {
        std::puts(
            "Usage: walk [LEVEL.lv2] [FILE...] [DATABASE]\n"
            "\n"
            "Plays a level: the one that is named, or the sample.\n"
            "  FILE      an effect (.pse, .rps) or a model (.qm2, .qm) to stand in front of the player\n"
            "  DATABASE  the folder of the level's game database; without it the sample's");
        return 0;
    }
    WalkApp app;
    return app.start(argc, argv);
}
