#include "drivers/dx8drv/MaterialInfo.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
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
                 const bool inside = x > 8 && x < 24 && y > 8 && y < 24;
                 return G_Color(x < 16 ? 230 : 40, 160, y < 16 ? 230 : 60, inside ? 90 : 255);
             }));
        load(light, makePicture(16, 16, [](int x, int y) {
                 return G_Color(std::uint8_t(60 + 12 * x), std::uint8_t(60 + 12 * y), 160);
             }));
        load(reflection, makePicture(32, 32, [](int x, int y) {
                 return (x / 4 + y / 4) % 2 ? G_Color(90, 0, 0) : G_Color(0, 60, 90);
             }));
        load(detail, makePicture(32, 32, [](int x, int) {
                 return x % 8 < 4 ? G_Color(255, 255, 255) : G_Color(120, 120, 120);
             }));
        const G_Image faces =
            makePicture(96, 16, [](int x, int) { return G_Color(x / 16 % 2 * 100, x / 32 * 40, 50); });
        cube.construct(&faces, nullptr);
        cube.setKind(P_Map::CUBE);
        cube.validate();
    }
    P_Map surface, light, reflection, detail, cube;
};

struct Freed {
    void operator()(P_Material* material) const { Make::freeMaterial(material); }
};
using Made = std::unique_ptr<P_Material, Freed>;

struct Kind {
    const char* name;
    std::function<Made()> make;
    int units = 1;    // textures in a pass that it takes to be drawn exactly
    int third = 0;    // texture 2: 0 the reflection, 1 the detail, 2 the cube
    bool env = false; // texture 1 is the reflection
};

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
    for (const auto& [blend, test] : {std::pair(false, true), {true, false}, {true, true}}) {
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
                 units, cube ? 2 : 0});
            kinds.push_back({"masked reflection",
                             [=] {
                                 return Made(Make::makeTextureAndLightmapWithReflectionAndMask(filter, blend,
                                                                                               test, cube));
                             },
                             blend ? 3 : 2, cube ? 2 : 0});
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
        for (const int units : {8, 4, 3, 2, 1}) {
            accessCaps().simultaneousTextures = units;
            const Made material = kind.make();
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
            Pane pane(material.get(), true);
            M_Matrix4 reflection;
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
                EXPECT_LE(getDifference(best, picture), 3)
                    << kind.name << ", " << units << " textures a pass";
            }
        }
    }
}
