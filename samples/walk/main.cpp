#include "samples/walk/WalkApp.h"

int main(int argc, char** argv) {
    WalkApp app;
    return app.start(argc, argv);
}
