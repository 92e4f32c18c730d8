#pragma once

#include "bedrock/Script.h"
#include "models/qm2/KeyframeAnimation.h"

#include <cfloat>

// What model scripts (".qm") tell of an object:
//
//   [hero] {
//       [geometry] exportdata = "hero.qm2"; skindata = "hero.skd";
//       [animation] index = 0; filename = "hero.qm2";
//       [animation] index = 1; filename = "walk.qm2";
//   }

namespace QM2 {

struct QM_GeometryKeys {
    R_String modelFile; // in full, as all files here
    R_String skinFile;  // empty when there is none
    Interpolation crossMode = Interpolation::Normalized;
    float distance = FLT_MAX; // up to which the object serves as a level of detail
    bool hasBox = true, hasSphere = true;
    // Given by hand; without, the core works out the bounds of each mesh.
    bool manualBox = false, manualSphere = false;
    M_Vector3 boxMin, boxMax;
    float radius = 0;
};

struct QM_AnimationKeys {
    int index;
    R_String fileName;
};

// These read the script's current block. A file named there lies below the current folder.
void checkObjectBlock(const R_Script& script);
QM_GeometryKeys readGeometry(R_Script& script);
Vector<QM_AnimationKeys> readAnimations(R_Script& script); // throws when two have one index

} // namespace QM2
