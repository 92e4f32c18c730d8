#pragma once

#include "curvelib/Graph.h"
#include "particles/sparklib/SetFormat.h"

// Where, when and how fast particles are emitted. Curves run over the emitter's cycle, 0 to 1; those with two
// layers give the bounds between which each value is drawn.
struct PS_Emitter {
    T_Graph emissionRateGraph; // particles a second
    T_Graph speedGraph;        // in a random direction
    T_Graph lifetimeGraph;     // seconds
    T_Graph directionGraph;    // three layers: a velocity that all share

    // The fields that are called reserved serve the editor alone.
    M_Vector3 reservedVector1;
    M_Vector3 velocitySpread; // of a random velocity along each axis
    M_Vector3 position;
    float inheritVelocity = 0;                  // the share of the system's own velocity
    float duration = 10, durationVariation = 0; // seconds
    float reservedFloat = 0;
    int reservedEnum = 0;
    bool looping = false;
    PS_EmitterShape shape = PS_EmitterShape::Sphere;
    M_Vector3 reservedVector2;
    float reservedFloats[3] = {};
    float innerRadius = 0, outerRadius = 0;
    M_Vector3 boxCorner1, boxCorner2;

    void load(R_MemoryFile& file);
};

struct PS_ParticleEmitter : PS_Emitter {
    T_Graph sizeScaleGraph, rotationScaleGraph; // drawn once for each particle

    bool lightEnabled = false;
    T_Graph lightColorGraph; // three layers, 0 to 255
    T_Graph lightRangeGraph;
    float reservedLightValue = 0;
    M_Vector3 lightOffset; // from the emitter's position

    void load(R_MemoryFile& file);
};
