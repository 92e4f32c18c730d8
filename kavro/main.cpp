#include "kavro/framework/Contributions.h"
#include "kavro/framework/KavroApp.h"

// Knows all folders of the editor and hands the framework what they bring.
int main(int argc, char** argv) {
    MFC_KavroApp app;
    return app.start(argc, argv);
}
