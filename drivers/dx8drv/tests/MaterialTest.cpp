/*
 * Draws materials on a small screen and compares pixels, either with the same material under
 * another limit of textures a pass or with a value worked out by hand. The limit is
 * accessCaps().simultaneousTextures, from which the passes are found, so it has to be set before a
 * material is made or its layers are validated. Comparisons between limits go from the largest
 * down and take the picture at 8 as their measure. The values worked out by hand start from a
 * fixture with a white wall at distance 1, before which something is drawn and the middle pixel
 * read.
 */
#include "drivers/dx8drv/MaterialInfo.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/Sprite.h"
#include "testkit/Errors.h"

namespace {

using Make = P_MaterialHelpers;
const auto filter = P_Material::FILTER_BILINEAR;

// Pictures that tell a layer from another: a surface with a window of alpha, a lightmap, and what reflects.
struct Maps {
    Maps() {
        const auto load = [](P_Map& map, const G_Image& picture) {
            map.construct(&picture, nullptr);
            map.validate();
        };
        load(surface, makePicture(32, 32, [](int x, int y) {
                 // The window covers 9 to 23 both ways. Its alpha of 90 lies below the alpha
                 // reference of 100 that the test sets, and the 255 around it above, so an alpha
                 // test cuts out just the window.
                 const bool inside = x > 8 && x < 24 && y > 8 && y < 24;
                 return G_Color(x < 16 ? 230 : 40, 160, y < 16 ? 230 : 60, inside ? 90 : 255);
             }));
        load(light, makePicture(16, 16, [](int x, int y) {
                 // The brightest texel is 30 + 6 * 15 = 120, so a lightmap that counts double
                 // still stays below 255 and no difference is lost by clamping.
                 return G_Color(std::uint8_t(30 + 6 * x), std::uint8_t(30 + 6 * y), 80);
             }));
        load(reflection, makePicture(32, 32, [](int x, int y) {
                 return (x / 4 + y / 4) % 2 ? G_Color(90, 0, 0) : G_Color(0, 60, 90);
             }));
        load(detail, makePicture(32, 32, [](int x, int) {
                 return x % 8 < 4 ? G_Color(255, 255, 255) : G_Color(120, 120, 120);
             }));
        // Six squares of 16 texels side by side, one for each face of the cube. Red changes with
        // every face and green with every pair, so no two faces have the same colour.
        const G_Image faces =
            makePicture(96, 16, [](int x, int) { return G_Color(x / 16 % 2 * 100, x / 32 * 40, 50); });
        cube.construct(&faces, nullptr);
        // The kind has to be known before validate(), which makes the texture according to it.
        cube.setKind(P_Map::CUBE);
        cube.validate();
    }
    P_Map surface, light, reflection, detail, cube;
};

// Lets a unique_ptr give a material back through the helpers, whether they made it themselves or
// only filled one that own() had allocated.
struct Freed {
    void operator()(P_Material* material) const { Make::freeMaterial(material); }
};
using Made = std::unique_ptr<P_Material, Freed>;

struct Kind {
    const char* name;
    std::function<Made()> make;
    // From this limit upwards the material must exist and look as it does with 8. Below it the
    // maker may return null, or the picture may differ.
    int units = 1;    // textures in a pass that it takes to be drawn exactly
    int third = 0;    // texture 2: 0 the reflection, 1 the detail, 2 the cube
    bool env = false; // texture 1 is the reflection
};

// Turns a maker that fills a given material and returns a bool into one that returns an owned
// material, like the other makers in the list. If the maker fails, the result is null and the
// half-made material is freed on return.
template <class MAKE> std::function<Made()> own(MAKE make) {
    return [=] {
        Made material(R_new<P_Material>());
        return make(material.get()) ? std::move(material) : Made();
    };
}

std::vector<Kind> listKinds() {
    std::vector<Kind> kinds{
        {"texture", own([](P_Material* m) { return Make::makeTexture(m, filter); })},
        {"environment", own([](P_Material* m) { return Make::makeTextureEnv(m, filter); }), 1, 0, true},
        {"additive", [] { return Made(Make::makeAdditiveTexture(filter)); }},
        {"particle additive", [] { return Made(Make::makeParticleAdditiveTexture(filter)); }},
        {"lightmap", [] { return Made(Make::makeTextureAndLightmap(filter)); }},
        {"detail", [] { return Made(Make::makeTextureAndLightmapDetail(filter)); }, 1, 1}};
    // Blending and alpha test in the combinations that have at least one of them.
    for (const auto& [blend, test] : {std::pair(false, true), {true, false}, {true, true}}) {
        // A blended surface needs its lightmap in the same pass: multiplied in afterwards, it
        // would darken what shows through as well. With a reflection that makes 3 textures and
        // with a mask 4. Without blending nothing shows through, and fewer are enough.
        const int units = blend ? 2 : 1;
        kinds.push_back({"transparent", own([=](P_Material* m) {
                             return Make::makeTextureTransparent(m, filter, blend, test, true);
                         })});
        kinds.push_back({"particle", [=] {
                             return Made(Make::makeParticleTextureTransparent(filter, blend, test, true));
                         }});
        kinds.push_back({"transparent lightmap",
                         [=] { return Made(Make::makeTextureAndLightmapTransparent(filter, blend, test)); },
                         units});
        for (const bool cube : {false, true}) {
            kinds.push_back(
                {"reflection",
                 [=] { return Made(Make::makeTextureAndLightmapWithReflection(filter, blend, test, cube)); },
                 blend ? 3 : 1, cube ? 2 : 0});
            kinds.push_back({"masked reflection",
                             [=] {
                                 return Made(Make::makeTextureAndLightmapWithReflectionAndMask(filter, blend,
                                                                                               test, cube));
                             },
                             blend ? 4 : 2, cube ? 2 : 0});
        }
    }
    return kinds;
}

} // namespace

// What one pass computes, several put together on the screen.
TEST_F(Screen, DrawsMaterialsAlikeInOnePassAndInSeveral) {
    start();
    Maps maps;
    P_Scene scene;
    P_Camera camera;
    P_Material wall;
    ASSERT_TRUE(Make::makeTexture(&wall, filter));
    wall.setTexture(0, &maps.detail);
    Pane behind(&wall);
    behind.setPosition(0, 0, 3);
    behind.addTo(&scene);

    for (const Kind& kind : listKinds()) {
        G_Image best;
        int passes = 0;
        // Has to begin with 8, because that round fills best. As the limit falls, the number of
        // passes may only stay or grow, which the comparison with the round before checks.
        for (const int units : {8, 4, 3, 2, 1}) {
            accessCaps().simultaneousTextures = units;
            const Made material = kind.make();
            // Null is accepted only below the kind's own limit. No kind asks for more than 4, so a
            // material that is missing at 8 always fails here.
            if (!material) {
                EXPECT_LT(units, kind.units) << kind.name;
                continue;
            }
            material->setTexture(0, &maps.surface);
            material->setTexture(1, kind.env ? &maps.reflection : &maps.light);
            material->setTexture(2, kind.third == 1   ? &maps.detail
                                    : kind.third == 2 ? &maps.cube
                                                      : &maps.reflection);
            material->setTexture(3, &maps.detail);
            material->setAlphaReference(100);
            // Declared after the material, so that it is destroyed before the material it points
            // to is freed.
            Pane pane(material.get(), true);
            M_Matrix4 reflection;
            // Takes coordinates from -1..1 to 0..1 and turns y over: x = 1 gives 0.5 + 0.5 = 1,
            // and y = 1 gives -0.5 + 0.5 = 0. The third coordinate becomes 1 whatever came in.
            reflection[0].x = 0.5f;
            reflection[1].y = -0.5f;
            reflection[2].z = 0;
            reflection[3] = {0.5f, 0.5f, 1, 1};
            for (const int texture : {1, 2})
                pane.getPrimitiveInstance(0)->setTextureMatrix(texture, reflection);
            pane.setPosition(0, 0, 2);
            pane.addTo(&scene);
            const G_Image picture = draw(scene, camera);
            const int found = material->getInfoBlock()->getPassCount();
            EXPECT_GE(found, passes) << kind.name;
            passes = found;
            if (units == 8) best = picture;
            if (units >= kind.units) {
                // A few steps are allowed, since each pass is rounded when it is written to the
                // screen and the next one goes on from the rounded value.
                EXPECT_LE(getDifference(best, picture), 3)
                    << kind.name << ", " << units << " textures a pass";
            }
        }
    }
}

namespace {

// A wall in full light, and something before it.
struct Before : Screen {
    Before() {
        start();
        const auto load = [](P_Map& map, const G_Color& color) {
            const G_Image picture = makePicture(4, 4, [&](int, int) { return color; });
            map.construct(&picture, nullptr);
            map.validate();
        };
        load(white, {255, 255, 255});
        // Alpha 128 lets half of the wall through. There is no blue in it, so blue in the picture
        // tells what became of the wall alone.
        load(glass, {200, 100, 0, 128});
        // 51 is a fifth of 255. As a lightmap, which counts double, it leaves 2 * 0.2 = 0.4 of a
        // surface.
        load(dark, {51, 51, 51});
        EXPECT_TRUE(Make::makeTexture(&plain, filter));
        plain.setTexture(0, &white);
        wall.setPosition(0, 0, 1);
        wall.addTo(&scene);
    }

    // Draws the material on a pane that lives for this one picture. The distance must stay below 1
    // as long as the wall is in the scene, or the wall hides the pane.
    G_Color getMiddle(P_Material& material, float distance = 0.5f) {
        Pane pane(&material);
        pane.setPosition(0, 0, distance);
        pane.addTo(&scene);
        return draw(scene, camera).getPixel(SIZE / 2, SIZE / 2);
    }

    P_Map white, glass, dark;
    P_Material plain;
    P_Scene scene;
    P_Camera camera;
    // Takes the address of plain before the constructor has filled it, so plain has to be declared
    // first; it also outlives the wall that way.
    Pane wall{&plain};
};

} // namespace

// The lightmap darkens the glass, not the wall behind it.
TEST_F(Before, APaneOfGlassInADarkRoomShowsWhatLiesBehind) {
    const Made material(Make::makeTextureAndLightmapTransparent(filter, true, false));
    material->setTexture(0, &glass);
    material->setTexture(1, &dark);
    const G_Color seen = getMiddle(*material);
    // Half of the glass at 0.4 of its light gives 40, and half of the wall 127.5. If the lightmap
    // reached the wall too, blue would be 51 instead of 127.5.
    EXPECT_NEAR(seen.r, 0.5 * 200 * 2 * 0.2 + 0.5 * 255, 2);
    EXPECT_NEAR(seen.b, 0.5 * 255, 2);
}

// A device that cannot put all of it into one pass leaves out what would darken the wall as well.
TEST_F(Before, WithFewTexturesAPaneStillChangesNothingBehind) {
    // With an alpha of 0 the pane must not be seen at all: the wall keeps its 255, whereas a
    // lightmap multiplied onto the screen would bring it down to 102.
    const G_Image picture = makePicture(4, 4, [](int, int) { return G_Color(200, 100, 0, 0); });
    P_Map clear(&picture, nullptr);
    clear.validate();
    const auto see = [&](const Made& material, P_Map& surface) {
        material->setTexture(0, &surface);
        for (int texture = 1; texture < material->getTextureCount(); ++texture)
            material->setTexture(texture, &dark);
        return getMiddle(*material);
    };
    for (const int units : {1, 2, 3, 4}) {
        accessCaps().simultaneousTextures = units;
        for (const Made& made :
             {Made(Make::makeTextureAndLightmapTransparent(filter, true, false)),
              Made(Make::makeTextureAndLightmapWithReflection(filter, true, false, false)),
              Made(Make::makeTextureAndLightmapWithReflectionAndMask(filter, true, false, false))}) {
            // A maker may give up only when there is a single texture a pass; from 2 on, null
            // fails the test.
            if (made)
                EXPECT_NEAR(see(made, clear).b, 255, 1) << units;
            else
                EXPECT_EQ(units, 1);
        }
    }
    accessCaps().simultaneousTextures = 1;
    // Still one texture a pass: half of the wall remains, at its full brightness.
    EXPECT_NEAR(see(Made(Make::makeTextureAndLightmapTransparent(filter, true, false)), glass).b, 127, 2);
    // The alpha test keeps the second pass to what is solid.
    EXPECT_NEAR(see(Made(Make::makeTextureAndLightmapTransparent(filter, true, true)), white).b, 102, 2);
}

TEST_F(Before, UnlitSurfacesTakeTheirColorFromWhereTheyAreTold) {
    P_Material material;
    material.init(1, 1);
    // Mixes the texture with what lies behind by the alpha of the vertices or of the material,
    // whichever setAlphaSource() names. The shading layer after it brings in the diffuse colour.
    material.addTextureLayer(0, 0, P_Material::BLENDING_VERTEX_ALPHA, filter, P_Material::ADDRESS_WRAP);
    material.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    material.setTexture(0, &white);
    material.setDiffuseColor({0, 255, 0, 51});
    Pane pane(&material); // grey, and opaque
    pane.setPosition(0, 0, 0.5f);
    pane.addTo(&scene);
    const auto see = [&](P_Material::SOURCE color, P_Material::SOURCE alpha) {
        material.setDiffuseSource(color);
        material.setAlphaSource(alpha);
        const G_Color seen = draw(scene, camera).getPixel(SIZE / 2, SIZE / 2);
        return std::array{int(seen.r), int(seen.g)};
    };
    using testing::ElementsAre, testing::Each;
    const auto near = [](int value) {
        return testing::AllOf(testing::Ge(value - 2), testing::Le(value + 2));
    };
    constexpr auto own = P_Material::SOURCE_MATERIAL, vertex = P_Material::SOURCE_VERTEX;
    // The pane's own grey is 128 and opaque. An alpha of 51 from the material is a fifth: grey
    // then gives 0.2 * 128 + 0.8 * 255 = 230, and the material's green gives 204 in red and 255 in
    // green.
    EXPECT_THAT(see(vertex, vertex), Each(near(128)));
    EXPECT_THAT(see(own, vertex), ElementsAre(near(0), near(255)));
    EXPECT_THAT(see(vertex, own), Each(near(230)));
    EXPECT_THAT(see(own, own), ElementsAre(near(204), near(255)));
    pane.remove();
    P_Sprite sprite(&material, 0, 0, P_BitmapInterface::TOP_LEFT); // which has its own colour
    sprite.setSize(640, 480);
    sprite.setColor({0, 0, 0, 51});
    sprite.addTo(&scene);
    // The sprite's black at a fifth leaves 204 in both channels, although the sources name the
    // material. The material's green would have given 255 in the second.
    EXPECT_THAT(see(own, own), Each(near(204)));
}

// What the level editor shows of the same materials.
TEST_F(Before, SurfacesOfLevelsLookAsInTheirEditor) {
    for (const int units : {1, 8}) {
        accessCaps().simultaneousTextures = units;
        const Made detailed(Make::makeTextureAndLightmapDetail(filter));
        detailed->setTexture(0, &white);
        detailed->setTexture(1, &dark);
        detailed->setTexture(2, &glass); // covers half
        const G_Color seen = getMiddle(*detailed);
        // The detail picture is laid over the surface by its alpha, and the lightmap then darkens
        // the mixture: about 227 * 0.4 = 91 in red and 127 * 0.4 = 51 in blue.
        EXPECT_NEAR(seen.r, (200 + 255) / 2 * 0.4, 2);
        EXPECT_NEAR(seen.b, 255 / 2 * 0.4, 2);
    }

    // A dim reflection shows on a bright floor in bright light.
    const auto load = [](P_Map& map, std::uint8_t brightness) {
        const G_Image plain =
            makePicture(4, 4, [&](int, int) { return G_Color(brightness, brightness, brightness); });
        map.construct(&plain, nullptr);
        map.validate();
    };
    P_Map floor, light, dim;
    load(floor, 204), load(light, 230), load(dim, 64);
    const Made polished(Make::makeTextureAndLightmapWithReflectionAndMask(filter, false, false, false));
    for (int texture = 0; P_Map* const map : {&floor, &light, &dim, &white})
        polished->setTexture(texture++, map);
    // About 184. Floor and light together make a factor of 2.88, which must not be clamped before
    // the reflection is multiplied in: held at 1, it would leave just 64.
    EXPECT_NEAR(getMiddle(*polished).r, 64 * (2 * 0.9) * (2 * 0.8), 3);

    // A cube map stands still when the camera turns.
    const G_Image faces =
        makePicture(96, 16, [](int x, int) { return G_Color(std::uint8_t(x / 16 * 20), 0, 0); });
    P_Map cube, grey;
    load(grey, 128);
    cube.construct(&faces, nullptr);
    cube.setKind(P_Map::CUBE);
    cube.validate();
    const Made mirror(Make::makeTextureAndLightmapWithReflection(filter, false, false, true));
    mirror->setTexture(0, &white);
    mirror->setTexture(1, &grey);
    mirror->setTexture(2, &cube);
    // At distance 1 it would hide the pane that is drawn at 10.
    wall.remove();
    // The camera looks along +z, so the middle is reflected towards -z, the last face, with 5 * 20
    // = 100. White counts 2 and the grey lightmap 2 * 0.5 = 1, which makes 200.
    EXPECT_NEAR(getMiddle(*mirror, 10).r, 2 * 5 * 20, 2); // towards -z
    Pane pane(mirror.get());
    // Its last row sends the z axis to +x, so the camera looks along x at a pane 10 units away and
    // sees face 1, with 40. If the map turned with the camera, the result would be 200 again.
    const M_Matrix3 towardsX(0, 0, -1, 0, 1, 0, 1, 0, 0);
    camera.setObjectMatrix({towardsX, {}});
    pane.setObjectMatrix({towardsX, {10, 0, 0}});
    pane.addTo(&scene);
    EXPECT_NEAR(draw(scene, camera).getPixel(SIZE / 2, SIZE / 2).r, 2 * 1 * 20, 2); // towards -x
}

TEST_F(Before, LitSurfacesFadeWithTheirMaterial) {
    scene.setAmbientColor({102, 102, 102});
    P_Material ghost;
    ghost.init(1, 1);
    ghost.addTextureLayer(0, 0, P_Material::BLENDING_VERTEX_ALPHA, filter, P_Material::ADDRESS_WRAP);
    ghost.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    ghost.setTexture(0, &white);
    ghost.enableLighting(true);
    ghost.setDiffuseColor({255, 255, 255, 51});
    // The ambient light makes the white surface 102, but its opacity comes from the material's
    // alpha of 51: 20.4 + 204 = 224.4.
    EXPECT_NEAR(getMiddle(ghost).r, 0.2 * 102 + 0.8 * 255, 2);
}

TEST_F(Before, FogHidesEachPassInItsOwnWay) {
    // The fog goes from 0 to 1, so the pane that getMiddle() puts at 0.5 is half hidden. The wall
    // has no fog source set and stays white.
    scene.setFog(0, 1, 0);
    const auto inFog = [&](Made material) {
        material->setTexture(0, &glass);
        material->setTexture(1, &dark);
        material->setTexture(2, &dark);
        material->setFogSource(P_Material::FOG_LINEAR);
        material->setFogColor({0, 0, 200});
        return getMiddle(*material);
    };
    // Half of it is fog.
    const G_Color texture = inFog(own([](P_Material* m) { return Make::makeTexture(m, filter); })());
    EXPECT_NEAR(texture.r, 100, 2);
    EXPECT_NEAR(texture.b, 100, 2);
    // Light that is added to the wall fades.
    EXPECT_NEAR(inFog(Made(Make::makeAdditiveTexture(filter))).b, 255, 0);
    wall.remove();
    // With nothing behind it, the added light itself is left: 200 faded by half.
    EXPECT_NEAR(inFog(Made(Make::makeAdditiveTexture(filter))).r, 100, 2);

    // In one pass, and with a layer added in another one.
    const auto glowing = own([](P_Material* m) {
        m->init(2, 1);
        m->addTextureLayer(0, 0, P_Material::BLENDING_OPAQUE, filter, P_Material::ADDRESS_WRAP);
        m->addTextureLayer(1, 0, P_Material::BLENDING_ADD, filter, P_Material::ADDRESS_WRAP);
        return true;
    });
    const G_Color whole = inFog(glowing());
    accessCaps().simultaneousTextures = 1;
    const G_Color parts = inFog(glowing());
    // The layers add up to 251 in red, of which half stays. If both passes mixed in the fog
    // colour, its 200 would be added twice and blue would come to about 225 instead of 125.
    EXPECT_NEAR(whole.r, (200 + 51) / 2, 2);
    EXPECT_NEAR(parts.r, whole.r, 2);
    EXPECT_NEAR(parts.b, whole.b, 2);

    // Switched off for all, also for the one that was drawn last.
    accessCaps().simultaneousTextures = 8;
    const Made last = glowing();
    last->setTexture(0, &white);
    last->setTexture(1, &white);
    last->setFogSource(P_Material::FOG_LINEAR);
    // White plus white is clamped to 255 before the fog halves it.
    EXPECT_NEAR(getMiddle(*last).r, 128, 2);
    P_Material::setRuntimeFogEnable(false);
    EXPECT_NEAR(getMiddle(*last).r, 255, 0);
    // The switch is static and would otherwise stay off for the tests that follow.
    P_Material::setRuntimeFogEnable(true);
}

// Layers that no program makes: each of the passes leaves the fog to the last one.
TEST_F(Before, AFogLayerIsDrawnOnlyAfterSeveralPasses) {
    P_MaterialInfo info;
    P_LayerArray layers;
    for (const std::uint32_t word : {0x8000u, 0x8000u | P_Material::BLENDING_MULTIPLY | 1, 0u})
        layers.add(word);
    P_D3DMaterialInfo passes(driver, info);
    passes.validate(layers);
    EXPECT_EQ(passes.getPassCount(), 1);
    accessCaps().simultaneousTextures = 1;
    // The limit is read while validating, so the same layers have to be validated again to be
    // split.
    passes.validate(layers);
    ASSERT_EQ(passes.getPassCount(), 3);
    // If a part f of the surface is seen, the first pass fades it to a * f and the second
    // multiplies it to a * f * b. A fade in the second as well would give f * f. The fog colour
    // can come only at the end, or the second pass would multiply it too.
    EXPECT_EQ(passes.getD3DPassInfo(0).fog, D3DPassInfo::BLACK_FOG);
    EXPECT_EQ(passes.getD3DPassInfo(1).fog, D3DPassInfo::NO_FOG);
    EXPECT_EQ(passes.getD3DPassInfo(2).fog, D3DPassInfo::MATERIAL_FOG);
}

// Whatever is put together on an opaque surface looks the same in as many passes as it takes.
TEST_F(Before, StacksOfLayersLookTheSameInAnyNumberOfPasses) {
    // A fixed seed gives the same stacks in every run, as long as the calls keep their order. The
    // product wraps around as unsigned, and the shift leaves at most 65535, so the remainder is
    // never negative; the upper bits also vary better than the lowest ones.
    auto pick = [random = 1u](int count) mutable {
        random = random * 1664525 + 1013904223;
        return int(random >> 16) % count;
    };
    Maps maps;
    P_Map* const pictures[] = {&maps.surface, &maps.light, &maps.reflection, &maps.detail};
    const P_Material::BLENDING_MODE modes[] = {P_Material::BLENDING_ADD,
                                               P_Material::BLENDING_MULTIPLY,
                                               P_Material::BLENDING_TEXTURE_ALPHA,
                                               P_Material::BLENDING_VERTEX_ALPHA,
                                               P_Material::BLENDING_TEXTURE_AND_VERTEX_ALPHA,
                                               P_Material::BLENDING_OPAQUE};
    for (int stack = 0; stack < 40; ++stack) {
        P_Material material;
        // At most 4, because each layer takes the picture of its own index.
        const int layers = 1 + pick(4);
        material.init(layers, 1);
        std::string text;
        for (int layer = 0; layer < layers; ++layer) {
            // The lowest layer is always opaque, so that the wall behind has no part in the
            // result.
            const auto mode = layer ? modes[pick(6)] : P_Material::BLENDING_OPAQUE;
            if (pick(6) == 0) material.addShadingLayer(P_Material::SHADING_GOURAUD, false);
            material.addTextureLayer(layer, 0, mode, filter, P_Material::ADDRESS_WRAP);
            if (pick(3) == 0) material.addShadingLayer(P_Material::SHADING_GOURAUD, true);
            material.setTexture(layer, pictures[layer]);
        }
        // The layer words go into the message of a failure, to tell which stack it was.
        for (int layer = 0; layer < material.getInfoBlock()->getLayers().getLayerCount(); ++layer)
            text += R_STR("%x ", material.getInfoBlock()->getLayers()[layer]);
        G_Image best;
        for (const int units : {8, 2, 1}) {
            accessCaps().simultaneousTextures = units;
            P_Material again = material;
            // Added in each of the three rounds, so the pictures still show the same layers.
            again.addShadingLayer(P_Material::SHADING_GOURAUD, true); // which has the passes found anew
            Pane pane(&again, true);
            pane.setPosition(0, 0, 0.9f);
            pane.addTo(&scene);
            const G_Image picture = draw(scene, camera);
            if (units == 8) best = picture;
            EXPECT_LE(getDifference(best, picture), 4) << text << "with " << units << " textures a pass";
        }
    }
}
