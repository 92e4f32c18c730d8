#pragma once

#include "models/records/Interpolation.h"
#include "platform/mfc/String.h"

#include <string>
#include <vector>

// What the Export dialog keeps from one export to the next. Check boxes are 0 or 1.
struct ExportSettings {
    static constexpr int HighestSampleRate = 500;

    int geometry = 1, skinning = 1, animation = 1, cameras = 1, lights = 1, materials = 1, helpers = 1,
        environment = 1;
    int removeFloatingVertices = 1, removeHiddenObjects = 1;
    int copyTextures = 1, dumpInfo = 1;
    int loop = 1, loopInterpolation = 1, decreaseEndFrame = 1, useGlobalRange = 1;
    int rescale = 0, retainHierarchies = 1, pivotAsMeshCenter = 1, saveReferencesOnce = 1,
        maintainScaling = 0;
    QM2::Interpolation interpolation = QM2::Interpolation::Linear;
    float rescaleValue = 1, positionDelta = 0.001f, rotationDelta = 0.001f;
    int sampleRate = 0, storedFrameRate = 0; // frames a second, 0 for the scene's; the second is only kept
    int reserved = 1;                        // stands in the file
    CString texturePath = ".";
    std::vector<CString> texturePaths; // those used before, the last one first

    // False for a file that is missing, damaged or newer; what was read until then stays.
    bool read(const std::string& fileName);
    // Takes the texture path into the list.
    bool write(const std::string& fileName);
};
