#pragma once

#include "particles/sparkedit/model/Element.h"

class R_Script;

struct PSE_ParticleValues {
    // Where the pictures come from, as a container script tells.
    struct Bitmaps {
        int blurStages = 1; // of each picture; 1 to 8
        PS_BlendMode blendMode = PS_BlendMode::Additive;
        int alphaReference = 0;
        CString extension = ".TGA";
        CString alphaPrefix, alphaSuffix;
        CString alphaExtension = ".PCX";
        std::vector<std::vector<CString>> containers; // names without extension

        bool hasAlpha() const;
        CString getName(const CString& reference, int blur) const;
        CString getAlphaName(const CString& reference, int blur) const;
    };

    PS_Animation animation = PS_Animation::Looping;
    float maximumFrameRate = 10, minimumFrameRate = 10;
    int randomFirstFrame = 0;
    int rotateWithCamera = 1;
    float rotationStart = 0, rotationEnd = 0; // degrees
    std::uint32_t flags = 0;                  // PS_ParticleFlag

    CString containerBlock, containerFile, bitmapDirectory;
    Bitmaps bitmaps;
};

// How one kind of particle looks over its life.
//
//     Particle.cpp        values and the record in documents
//     ParticleBitmaps.cpp the pictures: their names, and the import from a container script
class PSE_Particle : public PSE_Element, public PSE_ParticleValues {
public:
    PSE_Particle();
    std::unique_ptr<PSE_Base> clone() const override;
    void setDefaults() override;
    void assign(const PSE_Base& other) override;
    const char* getClipboardFormatName() const override { return "Zorvel Particle Editor 'Particle'"; }
    void store(CArchive& archive) const override;
    void load(CArchive& archive) override;

    // Takes the pictures that a block of a container script names; all blocks, for those who ask which. A
    // script that is one block itself has an empty name. Throws R_Exception and then has changed nothing. The
    // summary is for the user.
    static std::vector<CString> getContainerBlocks(const R_Script& script);
    void importBitmaps(const char* scriptFile, const char* block, CString* summary);
    // From the block that was imported last; when that fails, a line about it is added to the errors.
    void importBitmapsAgain(CString& errors);

    T_GraphEdit size, rotation, alpha, color, stretch;
};
