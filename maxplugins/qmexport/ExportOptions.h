#pragma once

#include "maxplugins/qmexport/ExportDialog.h"

#include <functional>

// What one export does. Frames are the scene's.
struct QMExportOptions {
    bool m_bGeometry = false, m_bSkinning = false, m_bAnimation = false, m_bCameras = false,
         m_bLights = false, m_bMaterials = false, m_bHelpers = false, m_bEnvironment = false;
    bool m_bRemoveFloatingVertices = false, m_bRemoveHiddenObjects = false;
    bool m_bCopyTextures = false, m_bDumpInfo = false;
    bool m_bRetainHierarchies = false, m_bPivotAsMeshCenter = false, m_bSaveReferencesOnce = false;
    std::string m_sTexturePath;
    float m_fScale = 1;
    int m_iStartFrame = 0, m_iEndFrame = 0, m_iLoopToFrame = 0;
    bool m_bEndsBeforeLoop = false; // the end frame is the last one before the loop begins anew
    bool m_bUseGlobalAnimationRange = false;
    float m_fPositionDelta = 0, m_fRotationDelta = 0;
    QM2::Interpolation m_iFrameToFrameInterpolation = QM2::Interpolation::Linear;
    bool m_bMaintainMatrixScaling = false, m_bLoop = false, m_bLoopInterpolation = false;
    int m_iSampleRate = 0; // frames a second

    void take(const QMExportDialog& dialog);

    // What the file "QMExportAdditional.cfg" sets differently, if there is one. `sceneFrames` is the length
    // of the scene's animation. Returns what is wrong with the file, or an empty text.
    std::string readScript(const std::string& fileName, int sceneFrames);

private:
    void decreaseEndFrame(int endFrame);
};
