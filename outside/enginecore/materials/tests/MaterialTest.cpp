/*
 * Checks materials against a driver that draws nothing. SimpleDriver refuses materials with more
 * layers than its limit and counts how often it is asked, which shows when passes are found anew
 * and whether a refusal reaches the caller. The other tests look at the layer words and at the
 * vertex format that follows from layers, sources and lighting. A test that needs the driver makes
 * and initializes its own.
 */
#include "outside/enginecore/materials/Material.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/MaterialHelpers.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

const auto bilinear = P_Material::FILTER_BILINEAR;

// Draws at most so many layers.
struct SimpleDriver : P_Driver {
    struct Info : P_DeviceMaterialInfo {
        explicit Info(SimpleDriver& driver) : driver(driver) {}
        void validate(const P_LayerArray& layers) override {
            // Counted before the check, so refusals count as well.
            ++driver.validations;
            if (layers.getLayerCount() > driver.layers)
                R_throw<P_DriverException_Failed>("Failed to validate material");
        }
        SimpleDriver& driver;
    };
    std::unique_ptr<P_DeviceMaterialInfo> DRV_createDeviceMaterialInfo(P_MaterialInfo&) override {
        return std::make_unique<Info>(*this);
    }
    // As many layers as MAXIMUM_LAYERS, so only a test that lowers the limit meets a refusal.
    int layers = 8, validations = 0;
};

} // namespace

// Copies share one info block with layers and passes, while textures, colours and the alpha
// reference belong to each material.
TEST(Material, SharesOnlyItsLayersWithCopies) {
    SimpleDriver driver;
    driver.init();
    P_Map wall, floor;
    P_Material original;
    original.init(1, 1);
    original.addTextureLayer(0, 0, P_Material::BLENDING_ADD, bilinear, P_Material::ADDRESS_CLAMP);
    original.setTexture(0, &wall);
    P_Material copy = original;
    copy.setTexture(0, &floor);
    copy.setDiffuseColor({1, 2, 3});
    copy.setAlphaReference(9);
    EXPECT_EQ(original.getTexture(0), &wall);
    EXPECT_EQ(original.getDiffuseColor(), G_FColor(255, 255, 255));
    EXPECT_EQ(original.getAlphaReference(), 0);
    EXPECT_TRUE(copy.isTranslucent());

    original.complete();
    copy.complete();
    // The second complete finds the passes that the first one left in the shared block.
    EXPECT_EQ(driver.validations, 1);
    // The change is made through the copy, yet it is the original that has to validate again: a
    // layer added to one reaches both.
    copy.addShadingLayer(P_Material::SHADING_GOURAUD, true); // which makes the passes useless
    original.complete();
    EXPECT_EQ(driver.validations, 2);
    // Here init gives the copy a block of its own, so the original still has one texture.
    copy.init(2, 1);
    EXPECT_EQ(original.getTextureCount(), 1);
}

// Shading added with false becomes a layer, while shading added with true goes into the layer
// before it. Four calls therefore leave two words.
TEST(Material, TellsItsLayersInWords) {
    P_Material material;
    material.init(1, 1);
    material.addShadingLayer(P_Material::SHADING_GOURAUD, false);
    material.addTextureLayer(2, 1, P_Material::BLENDING_TEXTURE_ALPHA, P_Material::FILTER_TRILINEAR,
                             P_Material::ADDRESS_CLAMP);
    material.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    material.addShadingLayer(P_Material::SHADING_SPECULAR, true);
    const P_LayerArray& layers = material.getInfoBlock()->getLayers();
    ASSERT_EQ(layers.getLayerCount(), 2);
    // As the lowest layer the light has nothing to multiply with, so DIFFUSE_MULTIPLY turns into
    // DIFFUSE_COPY.
    EXPECT_EQ(layers[0], 0x20000u);
    // Texture 2, coordinate set 1 (0x8), LAYER_TEXTURE (0x8000), diffuse multiply (0x40000),
    // specular add (0x100000), texture alpha (0x800000), trilinear (0x6000000) and clamp
    // (0x20000000) add up to 0x2694800A.
    EXPECT_EQ(layers[1], 0x2694800Au | 0x100000u);
    EXPECT_EQ(layers.getTexture(1), 2);
    EXPECT_EQ(layers.getCoordinateSet(1), 1);
    // The layer uses texture 2, which raises the count from the 1 given to init to 3.
    EXPECT_EQ(material.getTextureCount(), 3);
    // Only the lowest layer counts here, and it is opaque, although the one above blends by alpha.
    EXPECT_FALSE(material.isTranslucent());
}

TEST(Material, WantsOfVerticesWhatItShows) {
    P_Material material;
    material.init(2, 2);
    material.addTextureLayer(0, 0, P_Material::BLENDING_OPAQUE, bilinear, P_Material::ADDRESS_WRAP);
    // Compares the material's format with position, two coordinate sets and whatever the given
    // setters add. False means that nothing is lacking and nothing is superfluous.
    const auto differs = [&](auto... setters) {
        const P_VertexFormat format = material.getPipelineVertexFormat();
        P_VertexFormat expected;
        expected.setHasPosition();
        expected.setTextureCoordinateCount(2);
        (setters(expected), ...);
        return format <=> expected != 0;
    };
    const auto normal = [](P_VertexFormat& format) { format.setHasNormal(); };
    const auto diffuse = [](P_VertexFormat& format) { format.setHasDiffuseAndAlpha(); };
    EXPECT_FALSE(differs());
    // The light's colour still comes from the material, so the vertices need not bring one.
    material.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    EXPECT_FALSE(differs());
    material.setDiffuseSource(P_Material::SOURCE_VERTEX);
    EXPECT_FALSE(differs(diffuse));
    // Lighting works from normals and replaces the vertex colour, although the diffuse source is
    // still SOURCE_VERTEX.
    material.enableLighting(true);
    EXPECT_FALSE(differs(normal));
    // With this source the lighting itself reads the vertex colour, so both are wanted.
    material.setLightingColorSource(5);
    EXPECT_FALSE(differs(normal, diffuse));
    material.disableLighting();
    material.setDiffuseSource(P_Material::SOURCE_MATERIAL);
    // Reflections are computed from the normal, even with lighting off.
    material.setTextureCoordinateSource(1, P_Material::COORDINATES_REFLECTION);
    EXPECT_FALSE(differs(normal));
}

TEST(MaterialHelpers, AnswerWhetherTheDeviceCanDrawTheMaterial) {
    using Helpers = P_MaterialHelpers;
    // One material serves all cases, as each helper begins with init and so drops the layers of
    // the one before.
    P_Material material;
    // The number is how many layers the device must manage. makeTextureEnv needs three because its
    // light is a layer of its own.
    const std::pair<int, std::function<bool()>> cases[] = {
        {1, [&] { return Helpers::makeTexture(&material, bilinear); }},
        {1, [&] { return Helpers::makeTextureTransparent(&material, bilinear, true, true, true); }},
        {3, [&] { return Helpers::makeTextureEnv(&material, bilinear); }}};
    const std::pair<int, std::function<P_Material*()>> makers[] = {
        {1, [] { return Helpers::makeAdditiveTexture(bilinear); }},
        {1, [] { return Helpers::makeParticleAdditiveTexture(bilinear); }},
        {1, [] { return Helpers::makeParticleTextureTransparent(bilinear, true, false, true); }},
        {2, [] { return Helpers::makeTextureAndLightmap(bilinear); }},
        {2, [] { return Helpers::makeTextureAndLightmapTransparent(bilinear, true, false); }},
        {3, [] { return Helpers::makeTextureAndLightmapDetail(bilinear); }},
        {3, [] { return Helpers::makeTextureAndLightmapWithReflection(bilinear, false, true, false); }},
        {4,
         [] { return Helpers::makeTextureAndLightmapWithReflectionAndMask(bilinear, false, false, true); }}};
    const auto draws = [](const std::function<P_Material*()>& make) {
        // A refused material is null, and freeMaterial gets that too.
        P_Material* const made = make();
        Helpers::freeMaterial(made);
        return made != nullptr;
    };

    // Has to run before driver.init(), while no driver is there to validate.
    for (const auto& [layers, make] : cases) EXPECT_TRUE(make()); // nobody refuses anything yet
    for (const auto& [layers, make] : makers) EXPECT_TRUE(draws(make));
    SimpleDriver driver;
    driver.init();
    // From a device that can draw none of them to one that can draw all: makeTextureEnv, for
    // example, fails at 0 to 2 and succeeds at 3 and 4.
    for (driver.layers = 0; driver.layers <= 4; ++driver.layers) {
        for (const auto& [layers, make] : cases) EXPECT_EQ(make(), layers <= driver.layers);
        for (const auto& [layers, make] : makers) EXPECT_EQ(draws(make), layers <= driver.layers);
    }
}
