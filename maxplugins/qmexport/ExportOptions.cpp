/*
 * Gathers the options of an export, first from the dialog and then from a script that may override
 * some of them. take() sets its options anew from the dialog; readScript() must come after it,
 * since whatever the script leaves out keeps its value. Both allow loop interpolation only in a
 * loop and switch off the keeping of the scale for linear interpolation.
 */
#include "maxplugins/qmexport/ExportOptions.h"

#include "bedrock/Script.h"
#include "platform/max/Time.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <utility>

// With a start of 0, an end of 30 becomes 29 and the flag tells sampleRange() that the loop closes
// a frame later. If the end is already at the start, nothing is taken off and the flag stays
// false.
void QMExportOptions::decreaseEndFrame(int endFrame) {
    m_bEndsBeforeLoop = endFrame > m_iStartFrame;
    m_iEndFrame = std::max(endFrame - 1, m_iStartFrame);
}

void QMExportOptions::take(const QMExportDialog& dialog) {
    const ExportSettings& settings = dialog.settings;
    m_bGeometry = settings.geometry;
    m_bSkinning = settings.skinning;
    m_bAnimation = settings.animation;
    m_bCameras = settings.cameras;
    m_bLights = settings.lights;
    m_bMaterials = settings.materials;
    m_bHelpers = settings.helpers;
    m_bEnvironment = settings.environment;
    m_bRemoveFloatingVertices = settings.removeFloatingVertices;
    m_bRemoveHiddenObjects = settings.removeHiddenObjects;
    m_bCopyTextures = settings.copyTextures;
    m_bDumpInfo = settings.dumpInfo;
    m_bRetainHierarchies = settings.retainHierarchies;
    m_bPivotAsMeshCenter = settings.pivotAsMeshCenter;
    m_bSaveReferencesOnce = settings.saveReferencesOnce;
    m_sTexturePath = settings.texturePath;
    m_fScale = settings.rescale ? settings.rescaleValue : 1;
    m_bUseGlobalAnimationRange = settings.useGlobalRange;
    m_fPositionDelta = settings.positionDelta;
    m_fRotationDelta = settings.rotationDelta;
    m_iFrameToFrameInterpolation = settings.interpolation;
    m_bMaintainMatrixScaling =
        settings.maintainScaling && settings.interpolation != QM2::Interpolation::Linear;
    m_bLoop = settings.loop;
    m_bLoopInterpolation = settings.loop && settings.loopInterpolation;
    // The rate is a divisor when the samples are taken, so zero must not get through.
    m_iSampleRate = settings.sampleRate > 0 ? settings.sampleRate : max::GetFrameRate();

    m_iStartFrame = dialog.startFrame;
    m_iEndFrame = dialog.endFrame;
    m_iLoopToFrame = dialog.loopToFrame;
    m_bEndsBeforeLoop = false;
    if (m_bLoop && settings.decreaseEndFrame) {
        decreaseEndFrame(m_iEndFrame);
        // The frame to loop to may be the very one that was taken off: 30 becomes 29 with the end.
        m_iLoopToFrame = std::min(m_iLoopToFrame, m_iEndFrame);
    }
}

// Returns what went wrong, or an empty text, also when there is no script. After an error in
// parsing no option has changed; an unknown interpolation is reported too, but the other values
// are still taken.
std::string QMExportOptions::readScript(const std::string& fileName, int sceneFrames) {
    if (!platform::fileInfo(fileName)) return {};
    constexpr const char* failure = "Error while reading additional config script: ";
    float positionDelta, rotationDelta;
    int loop, loopToFrame, startFrame, endFrame, loopInterpolation, decreaseEndFrameByOne;
    char interpolation[256];
    // A "-1" or an empty text stands for a key that the script does not give, and the row of null
    // pointers ends the table.
    const R_Script::Variables keys[] = {
        {"positionDelta", &positionDelta, "-1", &R_Script::t_float},
        {"rotationDelta", &rotationDelta, "-1", &R_Script::t_float},
        {"loop", &loop, "-1", &R_Script::t_int},
        {"loopToFrame", &loopToFrame, "-1", &R_Script::t_int},
        {"startFrame", &startFrame, "-1", &R_Script::t_int},
        {"endFrame", &endFrame, "-1", &R_Script::t_int},
        {"loopInterpolation", &loopInterpolation, "-1", &R_Script::t_int},
        {"frameToFrameInterpolation", interpolation, "", &R_Script::t_string, sizeof(interpolation)},
        {"decreaseEndFrameByOne", &decreaseEndFrameByOne, "-1", &R_Script::t_int},
        {nullptr, nullptr, nullptr, nullptr},
    };
    try {
        R_Script script(fileName.c_str());
        script.parse(keys, "animation", 0, true);
    } catch (const R_Exception* error) {
        return failure + std::string(error->getErrorMessage());
    }

    std::string problem;
    if (positionDelta != -1) m_fPositionDelta = positionDelta;
    if (rotationDelta != -1) m_fRotationDelta = rotationDelta;
    if (*interpolation) {
        static constexpr std::string_view methods[] = {"none", "normalized", "orthonormalized"};
        const auto method = std::ranges::find(methods, interpolation);
        // The position in the list is the number of the interpolation. The spelling must match
        // exactly, in small letters; otherwise the earlier choice stays.
        if (method != std::end(methods))
            m_iFrameToFrameInterpolation = QM2::Interpolation(method - methods);
        else
            problem =
                std::string(failure) + "frame to frame interpolation method not valid(" + interpolation + ")";
    }
    // Asked after the script's choice and also without one, so the rule holds for whichever
    // interpolation is now set.
    if (m_iFrameToFrameInterpolation == QM2::Interpolation::Linear) m_bMaintainMatrixScaling = false;
    // loopToFrame decides for all three frames: without it the start and end of the script are not
    // used.
    if (loopToFrame != -1) {
        // The ticks of the latest one are still an int.
        const auto frame = [](int number) { return std::clamp(number, -1, 400'000); };
        m_iLoopToFrame = frame(loopToFrame);
        m_iStartFrame = frame(startFrame);
        m_iEndFrame = frame(endFrame);
        m_bEndsBeforeLoop = false;
    }
    if (loop != -1) m_bLoop = loop;
    if (loopInterpolation != -1) m_bLoopInterpolation = loopInterpolation;
    if (!m_bLoop) {
        m_bLoopInterpolation = false;
        // Adds 1 if a frame had been taken off for the loop, so 29 becomes 30 again, and clears
        // the flag in the same step.
        m_iEndFrame += std::exchange(m_bEndsBeforeLoop, false); // the last frame belongs to what ends there
    } else if (decreaseEndFrameByOne != -1) {
        // Counts from the scene's frames and not from m_iEndFrame, so a frame that take() has
        // already removed is not removed twice: 100 gives 99 either way.
        decreaseEndFrame(sceneFrames);
    }
    // The end wins if it lies before the start, a case in which clamp would be undefined. From 10
    // to 40 a loop frame of 5 becomes 10; with a start of 50 and an end of 40 it becomes 40.
    m_iLoopToFrame = std::min(std::max(m_iLoopToFrame, m_iStartFrame), m_iEndFrame);
    return problem;
}
