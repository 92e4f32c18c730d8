#include "samples/curves/CurvesApp.h"

int main(int argc, char** argv) {
    CurvesApp app;
    return app.start(argc, argv);
}
