#include "samples/curves/CurvesApp.h"

#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
    if (argc > 1 && argv[1] == std::string_view("--help")) {
        std::puts("Usage: curves\n\nOpens a few curves in the graph editor, to try it. It saves nothing.");
        return 0;
    }
    CurvesApp app;
    return app.start(argc, argv);
}
