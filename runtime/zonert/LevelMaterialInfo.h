#pragma once

class R_MemoryFile;

// A material as level files hold it. The exporter fills and saves it, so both sides agree on its layout.
struct X_LevelMaterialInfo {
    // Those from 6 on show a reflection, in three kinds each: flat without and with a gloss texture, then the
    // same from a cube.
    enum Template : unsigned short {
        MT_DIFFUSE,
        MT_DIFFUSE_ALPHATEST,
        MT_DIFFUSE_ALPHATESTWITHBLEND,
        MT_ADDITIVE,
        MT_ALPHABLEND,
        MT_DETAIL,
        MT_REFLECTION,
        MT_REFLECTION_GLOSS = 9,
        MT_CUBE_REFLECTION = 12,
        MT_CUBE_REFLECTION_GLOSS = 15,
        MT_COUNT = 18
    };
    static constexpr unsigned short None = 0xffff; // for textures and lightmaps

    unsigned short materialTemplate = 0;
    unsigned short firstTexture = 0, lastTexture = 0; // the frames of an animated material
    unsigned short lightmap = 0;
    unsigned short detailTexture = 0, reflectionTexture = 0, glossTexture = 0;
    unsigned char alphaReference = 0;
    unsigned char sortPriority = 0; // 0 for the template's own
    unsigned char detailOffset = 0; // in 1/4000 units
    bool twoSided = false, writesDepth = false;
    unsigned char animationFPS = 0, animationDefaultFrame = 0;

    bool usesReflectionTexture() const { return materialTemplate >= MT_REFLECTION; }
    bool usesGlossTexture() const {
        return usesReflectionTexture() && (materialTemplate - MT_REFLECTION) / 3 % 2;
    }

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;
};
