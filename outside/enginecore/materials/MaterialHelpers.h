#pragma once

#include "outside/enginecore/materials/MaterialDefinitions.h"

class P_Material;

// The kinds of material that programs make again and again.
class P_MaterialHelpers : public P_MaterialDefinitions {
public:
    P_MaterialHelpers() = delete;

    // These build the layers of a new material. False when the device cannot draw them.
    static bool makeTexture(P_Material* material, FILTER_MODE filter);    // under gouraud light
    static bool makeTextureEnv(P_Material* material, FILTER_MODE filter); // with a reflection on texture 1
    static bool makeTextureTransparent(P_Material* material, FILTER_MODE filter, bool blend, bool alphaTest,
                                       bool shaded);

    // These make the material, which goes back through freeMaterial. Null when the device cannot draw it.
    // Texture 0 is the surface, 1 the lightmap; reflection, gloss and detail follow in this order.
    static P_Material* makeTextureAndLightmap(FILTER_MODE filter);
    static P_Material* makeTextureAndLightmapTransparent(FILTER_MODE filter, bool blend, bool alphaTest);
    static P_Material* makeTextureAndLightmapDetail(FILTER_MODE filter);
    static P_Material* makeTextureAndLightmapWithReflection(FILTER_MODE filter, bool blend, bool alphaTest,
                                                            bool cube);
    static P_Material* makeTextureAndLightmapWithReflectionAndMask(FILTER_MODE filter, bool blend,
                                                                   bool alphaTest, bool cube);
    static P_Material* makeAdditiveTexture(FILTER_MODE filter);
    // The colour of each particle shades its texture.
    static P_Material* makeParticleTextureTransparent(FILTER_MODE filter, bool blend, bool alphaTest,
                                                      bool shaded);
    static P_Material* makeParticleAdditiveTexture(FILTER_MODE filter);
    static void freeMaterial(P_Material* material);
};
