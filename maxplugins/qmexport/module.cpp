/*
 * Offers the exporter to 3ds Max, which asks the library for the number of its classes, fetches
 * each description by index and has that create the object.
 */
#include "maxplugins/qmexport/Resources.h"
#include "maxplugins/qmexport/SceneExport.h"

#include <new>

// What the modelling program looks for in the library.

namespace {

class QMSceneExportClassDesc : public max::ClassDesc {
    int IsPublic() override { return 1; }
    // Without memory the host gets null and no exception. The cast comes first because the host
    // turns the void pointer back into a SceneExport.
    void* Create(BOOL) override { return static_cast<max::SceneExport*>(new (std::nothrow) QMSceneExport); }
    const char* ClassName() override { return "QM Exporter"; }
    max::SClass_ID SuperClassID() override { return max::SCENE_EXPORT_CLASS_ID; }
    max::Class_ID ClassID() override { return {0x6EAB566C, 0x134A2F42}; }
    const char* Category() override { return "Zorvel"; }
};

} // namespace

extern "C" {

const char* LibDescription() {
    // Static, so that the returned characters outlive the call.
    static const std::string text = std::string("QM Scene Exporter [") + buildDate() + "]";
    return text.c_str();
}

int LibNumberClasses() { return 1; }

max::ClassDesc* LibClassDesc(int i) {
    static QMSceneExportClassDesc exporter;
    return i ? nullptr : &exporter;
}

DWORD LibVersion() { return max::VERSION_3DSMAX; }
}
