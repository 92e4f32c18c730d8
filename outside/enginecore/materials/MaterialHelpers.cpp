/*
 * Stacks the layers of common materials from the bottom up, where each layer blends with the
 * result of those below it, so the order of the addTextureLayer calls is part of the formula. A
 * builder first calls init, then adds layers and state, and ends in complete, which asks the
 * device. The bool functions fill the caller's material; the others hold a new one in a Pointer
 * until completed hands it over. A refusal by the driver becomes false or null here.
 */
#include "outside/enginecore/materials/MaterialHelpers.h"

#include "bedrock/Memory.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/Material.h"

#include <string>

namespace {

// Gives back through R_delete what R_new made, so a material that is dropped on any path is freed
// the right way.
struct Free {
    void operator()(P_Material* material) const { P_MaterialHelpers::freeMaterial(material); }
};
using Pointer = std::unique_ptr<P_Material, Free>;

// Turns the driver's refusal into false and prints its reason. Exceptions of other kinds pass
// through to the caller.
bool complete(P_Material& material) {
    try {
        material.complete();
        return true;
    } catch (P_DriverException* error) {
        P_Device::materialVerbose((error->getErrorMessage() + std::string("\n")).c_str());
        return false;
    }
}

// Owns the material while the device is asked: release happens only after success, and otherwise
// the parameter's destructor frees it.
P_Material* completed(Pointer material) { return complete(*material) ? material.release() : nullptr; }

// A texture by itself.
void initTexture(P_Material& material, P_Material::BLENDING_MODE blending, P_Material::FILTER_MODE filter,
                 P_Material::TEXTURE_ADDRESS_MODE address, bool shaded) {
    material.init(1, 1);
    material.addTextureLayer(0, 0, blending, filter, address);
    // With true the light joins the texture's layer instead of taking one of its own, so a shaded
    // texture still counts as one layer.
    if (shaded) material.addShadingLayer(P_Material::SHADING_GOURAUD_DOUBLE, true);
}

// Coordinates of what a surface reflects. A flat picture of it needs them moved from -1..1 to 0..1, which the
// texture matrix of the instance does. Its layer is clamped: what looks straight up or aside hits the edge of
// the picture, where the opposite one must not show.
void reflect(P_Material& material, int coordinateSet, P_Material::TEXTURE_COORDINATE_SOURCE source) {
    // With both switches on, reflectsWorld is false even for COORDINATES_REFLECTION, which is how
    // a flat picture is told from a cube map.
    material.setTextureCoordinateSource(coordinateSet, source);
    material.enableTextureTransformation(coordinateSet, true);
    material.enableTextureProjection(coordinateSet, true);
}

// On the surfaces of a level a flat picture follows the normals, as in its editor. A cube holds all
// directions of the world and needs no matrix.
void reflectRoom(P_Material& material, int coordinateSet, bool cube) {
    if (cube)
        material.setTextureCoordinateSource(coordinateSet, P_Material::COORDINATES_REFLECTION);
    else
        reflect(material, coordinateSet, P_Material::COORDINATES_NORMAL);
}

// Surface times lightmap times two: 0.6 under a lightmap of 0.5 stays 0.6, and under 1.0 it
// becomes 1.2 before the device limits it. The result is not completed yet, because some callers
// add further layers.
Pointer makeLightmapped(P_Material::FILTER_MODE filter, bool blend, bool alphaTest) {
    Pointer material(R_new<P_Material>());
    material->init(2, 2);
    // The blending of the first layer decides for the whole material whether it is translucent.
    material->addTextureLayer(0, 0, blend ? P_Material::BLENDING_TEXTURE_ALPHA : P_Material::BLENDING_OPAQUE,
                              filter, P_Material::ADDRESS_WRAP);
    // Clamped, or the filter would mix in the opposite edge of the lightmap at its borders.
    material->addTextureLayer(1, 1, P_Material::BLENDING_MULTIPLY_DOUBLE, filter, P_Material::ADDRESS_CLAMP);
    material->enableAlphaTest(alphaTest);
    return material;
}

// Colour and alpha come from the vertices, so particles of one material can differ in both. Unless
// shaded is true, no layer uses the colour.
Pointer makeParticle(P_Material::BLENDING_MODE blending, P_Material::FILTER_MODE filter, bool shaded) {
    Pointer material(R_new<P_Material>());
    initTexture(*material, blending, filter, P_Material::ADDRESS_CLAMP, shaded);
    material->setAlphaSource(P_Material::SOURCE_VERTEX);
    material->setDiffuseSource(P_Material::SOURCE_VERTEX);
    return material;
}

} // namespace

bool P_MaterialHelpers::makeTexture(P_Material* material, FILTER_MODE filter) {
    initTexture(*material, BLENDING_OPAQUE, filter, ADDRESS_WRAP, true);
    return complete(*material);
}

// The surface shows the light and the reflection alike.
bool P_MaterialHelpers::makeTextureEnv(P_Material* material, FILTER_MODE filter) {
    // Computes (light + reflection) * texture * 2, so texture 1 has to come before texture 0.
    // Light 0.3, reflection 0.2 and texture 0.5 give 0.5.
    material->init(2, 2);
    material->addShadingLayer(SHADING_GOURAUD, false);
    material->addTextureLayer(1, 1, BLENDING_ADD, filter, ADDRESS_CLAMP);
    reflect(*material, 1, COORDINATES_REFLECTION);
    material->addTextureLayer(0, 0, BLENDING_MULTIPLY_DOUBLE, filter, ADDRESS_WRAP);
    return complete(*material);
}

bool P_MaterialHelpers::makeTextureTransparent(P_Material* material, FILTER_MODE filter, bool blend,
                                               bool alphaTest, bool shaded) {
    initTexture(*material, blend ? BLENDING_TEXTURE_ALPHA : BLENDING_OPAQUE, filter, ADDRESS_WRAP, shaded);
    material->enableAlphaTest(alphaTest);
    return complete(*material);
}

P_Material* P_MaterialHelpers::makeTextureAndLightmap(FILTER_MODE filter) {
    return completed(makeLightmapped(filter, false, false));
}

P_Material* P_MaterialHelpers::makeTextureAndLightmapTransparent(FILTER_MODE filter, bool blend,
                                                                 bool alphaTest) {
    return completed(makeLightmapped(filter, blend, alphaTest));
}

// Cannot start from makeLightmapped, since the detail has to go between surface and lightmap.
// Surface 0.4 under detail 0.8 with alpha 0.25 gives 0.3 + 0.2 = 0.5, which the lightmap then
// lights.
P_Material* P_MaterialHelpers::makeTextureAndLightmapDetail(FILTER_MODE filter) {
    Pointer material(R_new<P_Material>());
    material->init(3, 3);
    material->addTextureLayer(0, 0, BLENDING_OPAQUE, filter, ADDRESS_WRAP);
    // Covers the surface as far as its alpha tells, before both are lit.
    material->addTextureLayer(2, 2, BLENDING_TEXTURE_ALPHA, filter, ADDRESS_WRAP);
    material->addTextureLayer(1, 1, BLENDING_MULTIPLY_DOUBLE, filter, ADDRESS_CLAMP);
    return completed(std::move(material));
}

P_Material* P_MaterialHelpers::makeTextureAndLightmapWithReflection(FILTER_MODE filter, bool blend,
                                                                    bool alphaTest, bool cube) {
    Pointer material = makeLightmapped(filter, blend, alphaTest);
    material->addTextureLayer(2, 2, BLENDING_MULTIPLY_DOUBLE, filter, ADDRESS_CLAMP);
    reflectRoom(*material, 2, cube);
    return completed(std::move(material));
}

P_Material* P_MaterialHelpers::makeTextureAndLightmapWithReflectionAndMask(FILTER_MODE filter, bool blend,
                                                                           bool alphaTest, bool cube) {
    Pointer material = makeLightmapped(filter, blend, alphaTest);
    // The masked blending takes the very next layer as its mask, so nothing may be added between
    // this layer and texture 3.
    material->addTextureLayer(2, 2, BLENDING_MULTIPLY_DOUBLE_MASKED, filter, ADDRESS_CLAMP);
    reflectRoom(*material, 2, cube);
    material->addTextureLayer(3, 0, BLENDING_MULTIPLY, filter, ADDRESS_WRAP); // lies on the surface as 0 does
    return completed(std::move(material));
}

// Black texels leave what lies behind unchanged; light has no influence.
P_Material* P_MaterialHelpers::makeAdditiveTexture(FILTER_MODE filter) {
    Pointer material(R_new<P_Material>());
    initTexture(*material, BLENDING_ADD, filter, ADDRESS_WRAP, false);
    return completed(std::move(material));
}

P_Material* P_MaterialHelpers::makeParticleTextureTransparent(FILTER_MODE filter, bool blend, bool alphaTest,
                                                              bool shaded) {
    // When blending, the opacity is texture alpha * vertex alpha * 2: a vertex alpha of 0.5 keeps
    // the texture's own, and a lower one fades the particle.
    Pointer material =
        makeParticle(blend ? BLENDING_TEXTURE_AND_DOUBLE_VERTEX_ALPHA : BLENDING_OPAQUE, filter, shaded);
    material->enableAlphaTest(alphaTest);
    return completed(std::move(material));
}

P_Material* P_MaterialHelpers::makeParticleAdditiveTexture(FILTER_MODE filter) {
    // Always shaded, as the vertex colour is what dims an additive particle: a black one adds
    // nothing.
    return completed(makeParticle(BLENDING_ADD, filter, true));
}

void P_MaterialHelpers::freeMaterial(P_Material* material) { R_delete(material); }
