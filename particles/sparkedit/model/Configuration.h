#pragma once

#include "outside/mathgfx/Color.h"
#include "particles/sparkedit/model/Emitter.h"
#include "particles/sparkedit/model/Particle.h"
#include "particles/sparkedit/model/System.h"

class R_MemoryFile;

// How the preview shows an effect; the game hears nothing of it.
struct PSE_PreviewSettings {
    float gravity = 9.81f; // m/s²
    // A model around the effect and one that carries it: a script, and which of its blocks.
    CString sceneScript, objectScript, sceneBlock, objectBlock;

    int cameraFollows = 0, sceneLocked = 0, gravityAffectsSystem = 0;
    float cameraDistance = 5;
    int maximumFrameRate = 85;
    float frontPlane = 0.1f, backPlane = 100;
    float timeScale = 1;
    M_Vector3 objectOffset{0, 0, 0}, systemOffset{0, 0, 0};
    M_Vector3 systemRotation{0, 0, 0}; // degrees
    M_Vector3 velocity{0, 0, 0};
    M_Vector3 cameraTarget{0, 0, 0};
    std::uint32_t reserved[2] = {0, 1}; // kept as read

    G_Color background{0, 0, 0, 255};
    G_Color ambient{48, 48, 48, 255};

    bool operator==(const PSE_PreviewSettings&) const = default;
};

// What the game reads first.
struct PSE_RuntimeSettings {
    enum Space { WORLD_SPACE, OBJECT_SPACE };
    enum WhenFull { WAIT, REPLACE_OLDEST, REPLACE_RANDOM };

    std::uint32_t maximumParticles = 100;
    float visibilityLoss = 2.5f; // per cent per metre
    std::uint32_t visibilityLossStart = 10;
    float creationLoss = 2.5f;
    std::uint32_t creationLossStart = 10;
    int space = WORLD_SPACE;
    int whenFull = WAIT;
    int reserved = 0; // kept as read

    bool useKillBox = false, useKillRadius = false;
    float killRadius = 0;
    M_Vector3 killBoxMinimum{0, 0, 0}, killBoxMaximum{0, 0, 0};

    bool operator==(const PSE_RuntimeSettings&) const = default;
};

// One effect while it is edited: all that its document holds.
//
//     Configuration.cpp    objects and uses
//     Document.cpp         the ".pse" record
//     RuntimeSet.cpp       the ".rps" record, as the game and the preview read it
class PSE_Configuration {
public:
    PSE_Configuration() { setDefaults(); }
    PSE_Configuration(const PSE_Configuration&) = delete;
    PSE_Configuration& operator=(const PSE_Configuration&) = delete;

    void setDefaults(); // an empty effect

    // --- objects
    std::vector<PSE_Base*> getObjects() const;   // the particles, then the emitters
    int countUses(const PSE_Base& object) const; // emissions with this particle or emitter
    PSE_Emission& addEmission(std::size_t place, PSE_Particle& particle, PSE_ParticleEmitter& emitter);
    int countEnabledEmissions() const;

    // --- files
    void store(CArchive& archive);
    // Throws and then has changed nothing. With container scripts the pictures are imported again, as when a
    // person opens a file; the message for what could not be is empty when all went well. Scripts may be
    // named from the folder of the document.
    void load(CArchive& archive, bool importBitmaps, CString* bitmapErrors);
    // Throws PSE_ParticleExportException when a picture's file cannot be read. Whether the game can show what
    // is in the files takes longer to find out, so it is told on request: a line for each that it cannot.
    void writeRuntimeSet(R_MemoryFile& file, CString* pictureErrors = nullptr) const;

    PSE_RuntimeSettings runtime;
    PSE_PreviewSettings preview;
    std::vector<std::unique_ptr<PSE_Particle>> particles;
    std::vector<std::unique_ptr<PSE_ParticleEmitter>> emitters;
    PSE_System system;
};
