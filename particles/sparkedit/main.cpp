/*
 * Tries the command line first; the application is made only without a result.
 */
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/export/Export.h"

int main(int argc, char** argv) {
    if (const auto result = PSE_runCommandLine(argc, argv)) return *result;
    CEditorApp app;
    return app.start(argc, argv);
}
