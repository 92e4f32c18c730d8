#include "kavro/framework/Contributions.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/geometrytools/GeometryTools.h"

// Knows all folders of the editor and hands the framework what they bring.
int main(int argc, char** argv) {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addGeometryTools(contributions);
    MFC_KavroApp app;
    return app.start(argc, argv);
}
