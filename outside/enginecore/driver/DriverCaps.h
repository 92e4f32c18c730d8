#pragma once

#include "outside/enginecore/driver/DisplayMode.h"

#include <memory>
#include <vector>

// What a device can do at one acceleration level. Programs read the fields to choose what they ask for.
// The driver derives its own record from it; a new one can do nothing.
struct P_DriverCaps {
    // In the device's own numbers.
    struct BlendFactors {
        unsigned source = 0, destination = 0;
    };

    virtual ~P_DriverCaps() = default;

    P_DisplayMode& linkMode(int width, int height, int bitsPerPixel, std::uint32_t redMask,
                            std::uint32_t greenMask, std::uint32_t blueMask, unsigned format,
                            bool alphaTextures, bool compressedTextures);
    P_DisplayMode& linkWindowMode(int bitsPerPixel, std::uint32_t redMask, std::uint32_t greenMask,
                                  std::uint32_t blueMask, unsigned format, bool alphaTextures,
                                  bool compressedTextures);
    // Null when no such mode is linked yet.
    P_DisplayMode* findMode(int width, int height, int bitsPerPixel, std::uint32_t redMask,
                            std::uint32_t greenMask, std::uint32_t blueMask) const;
    std::vector<std::unique_ptr<P_DisplayMode>> modes;
    std::unique_ptr<P_DisplayMode> windowMode; // null when it draws on the full screen only

    // --- where vertices are processed
    bool hardware = false;
    bool hardwareVertexProcessing = false;
    bool pureDevice = false;
    // The major version in the second byte, the minor one in the first: 0x100 is 1.0.
    unsigned vertexShaderVersion = 0, pixelShaderVersion = 0;
    bool transformedBuffersInSystemMemory = false, transformedBuffersInVideoMemory = false;
    float guardBandLeft = 0, guardBandTop = 0, guardBandRight = 0, guardBandBottom = 0;

    // --- textures
    int simultaneousTextures = 1, textureBlendStages = 1, textureCoordinateSets = 1;
    int minimumTextureWidth = 1, minimumTextureHeight = 1;
    int maximumTextureWidth = 256, maximumTextureHeight = 256;
    int maximumTextureAspectRatio = 256;
    bool squareTexturesOnly = false;
    bool cubeMaps = false, volumeMaps = false;
    bool textureWrap = false, textureClamp = false, textureProjection = false;
    bool separateTextureMemories = false;
    bool agpTexturing = false, systemMemoryTexturing = false, videoMemoryTexturing = false;

    // --- what a blend stage can do
    bool opAdd = false, opModulate = false, opSelectArg1 = false, opSelectArg2 = false, opDisable = false;
    bool opBlendTextureAlpha = false, opBumpEnvMap = false, opBumpEnvMapLuminance = false, opLerp = false;
    bool temporaryRegister = false; // as an argument

    // --- pixels
    bool additiveBlending = false, multiplicativeBlending = false, alphaBlending = false;
    BlendFactors additiveFactors, multiplicativeFactors, alphaFactors;
    bool cullNone = false, cullCounterClockwise = false, cullClockwise = false;
    bool compareLessEqual = false, compareLess = false; // depth
    bool wBuffer = false;
    bool vertexFog = false, tableFog = false, rangeFog = false, wFog = false;
    bool gammaControl = false;
};
