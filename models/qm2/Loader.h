#pragma once

#include "models/qm2/LoaderCallbacks.h"

namespace QM2 {

// Reads model files and hands each record to the callback for its kind; records without one are passed over
// unread.
//
// The last file stays in memory until it is freed, since a model is built from its file in several passes.
// All of this belongs to one thread, and no callback may load another file.
class QM_Loader {
public:
    struct Callbacks {
        QM_HelperCallback* helper = nullptr;
        QM_EnvironmentCallback* environment = nullptr;
        QM_LightCallback* light = nullptr;
        QM_CameraCallback* camera = nullptr;
        QM_UnknownChunkCallback* unknownChunk = nullptr;
        QM_MaterialListCallback* materialList = nullptr;
        QM_MeshCallback* mesh = nullptr;
        QM_KeyframeAnimationCallback* keyframeAnimation = nullptr;
    };

    QM_Loader() = delete;

    // Callbacks belong to the caller; null removes one.
    static void setHelperCallback(QM_HelperCallback* callback) { sm_callbacks.helper = callback; }
    static void setEnvironmentCallback(QM_EnvironmentCallback* c) { sm_callbacks.environment = c; }
    static void setLightCallback(QM_LightCallback* callback) { sm_callbacks.light = callback; }
    static void setCameraCallback(QM_CameraCallback* callback) { sm_callbacks.camera = callback; }
    static void setUnknownChunkCallback(QM_UnknownChunkCallback* c) { sm_callbacks.unknownChunk = c; }
    static void setMaterialListCallback(QM_MaterialListCallback* c) { sm_callbacks.materialList = c; }
    static void setMeshCallback(QM_MeshCallback* callback) { sm_callbacks.mesh = callback; }
    static void setKeyframeAnimationCallback(QM_KeyframeAnimationCallback* callback) {
        sm_callbacks.keyframeAnimation = callback;
    }
    static QM_HelperCallback* getHelperCallback() { return sm_callbacks.helper; }
    static QM_EnvironmentCallback* getEnvironmentCallback() { return sm_callbacks.environment; }
    static QM_LightCallback* getLightCallback() { return sm_callbacks.light; }
    static QM_CameraCallback* getCameraCallback() { return sm_callbacks.camera; }
    static QM_UnknownChunkCallback* getUnknownChunkCallback() { return sm_callbacks.unknownChunk; }
    static QM_MaterialListCallback* getMaterialListCallback() { return sm_callbacks.materialList; }
    static QM_MeshCallback* getMeshCallback() { return sm_callbacks.mesh; }
    static QM_KeyframeAnimationCallback* getKeyframeAnimationCallback() {
        return sm_callbacks.keyframeAnimation;
    }
    static void clearAll() { sm_callbacks = {}; }

    // All callbacks at once. QM_LoaderState does it for a block.
    static void pushState();
    static void popState();

    static void cacheFileForLoading(const R_String& fileName);
    static void freeCachedFile();
    static void load(const R_String& fileName, bool freeAfterLoad);

    // Lists the records of a file in the verbose log.
    static void analyze(const R_String& fileName);

private:
    static bool hand(unsigned id, R_MemoryFile& file);

    static Callbacks sm_callbacks;
};

// Sets the callbacks of the program aside for as long as it lives, and lets go of the file at the end.
class QM_LoaderState {
public:
    QM_LoaderState() {
        QM_Loader::pushState();
        QM_Loader::clearAll();
    }
    ~QM_LoaderState() {
        QM_Loader::freeCachedFile();
        QM_Loader::popState();
    }
    QM_LoaderState(const QM_LoaderState&) = delete;
    QM_LoaderState& operator=(const QM_LoaderState&) = delete;
};

} // namespace QM2
