#pragma once

#include "curvelib/Graph.h"
#include "particles/sparklib/Element.h"
#include "particles/sparklib/ParticleMaterialManager.h"

#include <vector>

// The definition of a kind of particle. Curves run over its life, 0 to 1.
struct PS_Particle : PS_Element {
    // A series of frames; each particle shows one of these, drawn when it is emitted.
    struct ImageSet {
        int frameCount = 0;
        // Those of frame k begin at k * blurCount.
        std::vector<PS_ParticleMaterialManager::Entry> entries;
        std::vector<int> materialIndices; // of the entries, in the configuration's table
    };

    PS_Animation animationMode = PS_Animation::Looping;
    float frameRateMin = 10, frameRateMax = 10; // frames a second
    bool randomStartFrame = false;
    int reservedInt = 0;
    float rotationMin = 0, rotationMax = 0; // degrees, at the start
    unsigned flags = 0;                     // PS_ParticleFlag

    T_Graph sizeGraph;
    T_Graph rotationGraph; // degrees
    T_Graph alphaGraph;    // 0 to 255
    T_Graph colorGraph;    // three layers, 0 to 255
    T_Graph stretchGraph;  // with PS_AlignToVelocity

    int blurCount = 1; // pictures for each frame
    PS_BlendMode blendMode = PS_BlendMode::Additive;
    int alphaReference = 0; // 0 leaves the material's
    std::vector<ImageSet> imageSets;

    // The pictures are there once all requests of the set were combined.
    void load(R_MemoryFile& file, PS_ParticleMaterialManager::Requests& pictures);
};
