// As much of the editor as a machine without a display needs.
#include "particles/sparkedit/export/Export.h"

int main(int argc, char** argv) {
    constexpr int editorStarts = 99;
    return PSE_runCommandLine(argc, argv).value_or(editorStarts);
}
