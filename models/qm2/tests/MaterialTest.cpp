#include "outside/enginecore/materials/Material.h"

#include "models/qm2/MaterialManager.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/scene/VirtualObject.h"

using namespace qm2test;
using testkit::errorOf;
using Definitions = P_MaterialDefinitions;

namespace {

struct Materials : Files {
    Materials() {
        for (const char* name : {"a.tga", "b.tga", "c.tga"}) savePicture(name, {200, 100, 50});
        savePicture("alpha.tga", {90, 90, 90});
        QM_Material::freeStaticData();
        QM_Texture::clearTexturePathList();
    }
    ~Materials() override { QM_Material::setCallback(nullptr); }

    using Layers = std::initializer_list<QMMaterialChunk::Layer>;
    static QMMaterialChunk record(Layers layers, int lighting = 0) {
        QMMaterialChunk record;
        record.name = "Wall";
        record.diffuseLightingMode = lighting;
        record.diffuse = {10, 20, 30};
        for (const QMMaterialChunk::Layer layer : layers)
            record.layers[layer] =
                TextureLayerChunk{"", {layer == QMMaterialChunk::OpacityLayer ? "alpha.tga" : "a.tga"}};
        return record;
    }

    // Texture, coordinate set and blending of each layer.
    static std::string describe(const QM_Material& material) {
        const P_LayerArray& layers = material.getMaterial()->getInfoBlock()->getLayers();
        std::string text;
        for (int i = 0; i < layers.getLayerCount(); ++i) {
            text += layers.isTexture(i) ? std::to_string(layers.getTexture(i)) : "light";
            if (layers.isTexture(i)) text += "@" + std::to_string(layers.getCoordinateSet(i));
            const char* const blendings[] = {"", "+", "*", " vertex", " alpha", " both"};
            text += blendings[layers.getBlending(i) >> 21 & 7];
            text += layers[i] & Definitions::DIFFUSE_MASK && layers.isTexture(i) ? " lit; " : "; ";
        }
        return text + std::to_string(material.getTextureCoordinateLayerCount());
    }
};

constexpr auto Diffuse = QMMaterialChunk::DiffuseLayer, Reflection = QMMaterialChunk::ReflectionLayer,
               Specular = QMMaterialChunk::SpecularLayer, Opacity = QMMaterialChunk::OpacityLayer,
               Mask = QMMaterialChunk::MaskLayer;

TEST_F(Materials, GetTheLayersThatTheirRecordAsksFor) {
    const struct {
        Layers layers;
        int lighting;
        void (*change)(QMMaterialChunk&);
        const char* expected;
    } cases[] = {
        {{Diffuse}, 2, nullptr, "0@0 lit; 1"},
        {{Diffuse, Opacity}, 2, [](auto& r) { r.alphaCompare = r.edgeBlend = true; }, "0@0 alpha lit; 1"},
        {{Diffuse, Reflection}, 2, nullptr, "light; 1@1+; 0@0*; 1"},
        {{Diffuse}, 0, nullptr, "0@0; 1"},
        {{Diffuse, Opacity}, 2, [](auto& r) { r.vertexAlpha = true; }, "0@0 both lit; 1"},
        {{}, 2, nullptr, "0@0 lit; 1"}, // a plain colour
        {{Diffuse}, 1, nullptr, "0@0; 1@1+; 2"},
        {{Diffuse, Reflection}, 0, nullptr, "0@0; 1@1*; 1"},
        {{Diffuse, Reflection}, 0, [](auto& r) { r.reflectionMode = 2; }, "0@0; 1@1*; 2"},
        {{Diffuse, Reflection, Mask}, 0, [](auto& r) { r.diffuseBlend = 1; }, "0@1; 1@0*; 2@0+; 1"},
        {{Diffuse, Mask}, 0, [](auto& r) { r.maskChannel = 1; }, "0@1*; 1@0; 2"},
        {{Diffuse, Reflection, Mask},
         0,
         [](auto& r) { r.diffuseBlend = r.maskChannel = 1, r.reflectionMode = 2; },
         "0@1; 1@1*; 2@0+; 2"},
    };
    for (const auto& [layers, lighting, change, expected] : cases) {
        QMMaterialChunk chunk = record(layers, lighting);
        if (change) change(chunk);
        EXPECT_EQ(describe(QM_Material(chunk)), expected);
    }
}

TEST_F(Materials, HaveTheirColourWhetherLightFallsOnThemOrNot) {
    const auto plainPicture = [](int lighting) {
        return *QM_Material(record({}, lighting)).getMaterial()->getTexture(0)->getImage()->getPixels();
    };
    EXPECT_EQ(plainPicture(1), G_Color(10, 20, 30));
    EXPECT_EQ(plainPicture(2), G_Color(255, 255, 255)); // the light has it
}

// What lies behind them shows through only when it is there already.
TEST_F(Materials, AreDrawnLateWhenTheyAreTranslucent) {
    const struct {
        Layers layers;
        void (*change)(QMMaterialChunk&);
        unsigned priority;
        bool sorts;
    } cases[] = {
        {{Diffuse}, nullptr, 0, false},
        {{}, nullptr, 0, false},
        {{}, [](auto& r) { r.vertexAlpha = true; }, 6, true}, // glass without a picture
        {{Diffuse}, [](auto& r) { r.vertexAlpha = true; }, 6, true},
        {{Diffuse, Opacity}, [](auto& r) { r.alphaCompare = true; }, 6, false}, // writes depth
        {{Diffuse, Reflection}, [](auto& r) { r.diffuseBlend = QMMaterialChunk::Additive; }, 0, false},
    };
    for (const auto& surface : cases) {
        QMMaterialChunk chunk = record(surface.layers, 2);
        if (surface.change) surface.change(chunk);
        const QM_Material first(chunk), copy(chunk);
        EXPECT_EQ(first.getMaterial()->getSortPriority(), surface.priority) << &surface - cases;
        EXPECT_EQ(copy.getMaterial()->getSortPriority(), surface.priority) << &surface - cases;
        P_VirtualObject object(1);
        copy.applyTo(*object.getPrimitiveInstance(0));
        EXPECT_EQ(object.getPrimitiveInstance(0)->isSorting(), surface.sorts) << &surface - cases;
    }
}

TEST_F(Materials, ShowHighlightsThroughAPictureWhereTheDeviceHasShaders) {
    const QMMaterialChunk chunk = record({Diffuse, Specular});
    EXPECT_EQ(QM_Material(chunk).getMaterial()->getPixelShader(), nullptr);
    const unsigned before = std::exchange(P_Driver::accessCoreDriverCaps().pixelShaderVersion, 0x100);
    const QM_Material material(chunk), plain(record({Specular}, 2));
    P_Driver::accessCoreDriverCaps().pixelShaderVersion = before;
    EXPECT_EQ(describe(material), "0@0; 1@0+; 1");
    EXPECT_EQ(describe(plain), "0@0; 1@0+; 1");
    EXPECT_NE(plain.getMaterial()->getTexture(0), nullptr);
    EXPECT_NE(material.getMaterial()->getMaterialSwitchObjectBefore(), nullptr);
}

TEST_F(Materials, AreCopiedFromEqualOnesUnlessAProgramChangesThem) {
    QMMaterialChunk other = record({Diffuse}), broken = other;
    broken.layers[Diffuse]->frameNames = {"missing.tga"};
    EXPECT_EQ(errorOf([&] { QM_Material material(broken); }), "QM2: Texture \"missing.tga\" not found");
    other.twoSided = true;
    const QM_Material first(record({Diffuse})), second(other), third(record({Diffuse})), fourth(other);
    EXPECT_EQ(first.getMaterial()->getInfoBlock(), third.getMaterial()->getInfoBlock());
    EXPECT_EQ(second.getMaterial()->getInfoBlock(), fourth.getMaterial()->getInfoBlock());
    EXPECT_EQ(fourth.getMaterial()->getBackfaceCullingMode(), Definitions::CULL_NONE);
    EXPECT_EQ(first.getMaterial()->getTexture(0), second.getMaterial()->getTexture(0)); // one picture
    EXPECT_NE(first.getMaterial()->getTexture(0), nullptr);

    struct Callback : QM_MaterialCallback {
        using QM_MaterialCallback::operator();
        void operator()(P_Material* material, const QMMaterialChunk&) override {
            material->setSortPriority(99);
        }
        void operator()(int& textures, int&, const QMMaterialChunk&) override { textures = 5; }
    } callback;
    QM_Material::setCallback(&callback);
    const QM_Material changed(record({Diffuse}));
    QM_Material::setCallback(nullptr);
    EXPECT_EQ(changed.getMaterial()->getTextureCount(), 5);
    EXPECT_EQ(changed.getMaterial()->getSortPriority(), 99);
    EXPECT_EQ(QM_Material(record({Diffuse})).getMaterial()->getSortPriority(), 0);
}

TEST_F(Materials, PlayAnimatedTexturesOfOneNameTogether) {
    QMMaterialChunk first = record({}), second = record({});
    second.name = "Floor";
    TextureLayerChunk fire{"fire", {"a.tga", "b.tga", "c.tga"}, 0, 0, false, false, 0,
                           10,     TextureLayerChunk::Hold};
    first.layers[Diffuse] = fire;
    fire.endCondition = TextureLayerChunk::PingPong;
    second.layers[Diffuse] = fire;
    QM_MaterialManager manager;
    for (const QMMaterialChunk& chunk : {first, second, record({Diffuse})}) manager.addMaterial(chunk);
    ASSERT_EQ(manager.getTotalTextureAnimationSets(), 1);
    const int set = manager.getTextureAnimationIndex("a.tga");
    ASSERT_EQ(manager.getTotalTextureAnimations(set), 2);
    EXPECT_EQ(manager.getTextureAnimationFrames(set, 1), 6);
    EXPECT_FLOAT_EQ(manager.getTextureAnimationLength(set, 0), 0.3f);

    const auto shown = [&](const char* material) {
        R_String name;
        R_File::getFilename(manager.findMaterial(material)->getMaterial()->getTexture(0)->getName(), name);
        return std::string(name, 0, 1);
    };
    const std::pair<float, std::string> frames[] = {
        {0.15f, "bb"}, {0.25f, "cc"}, {0.45f, "cb"}, {0.6f, "ca"}, {-0.1f, "ca"}};
    for (const auto& [time, expected] : frames) {
        EXPECT_TRUE(manager.animateTexture(set, time));
        EXPECT_EQ(shown("Wall") + shown("Floor"), expected) << time;
    }
    EXPECT_FALSE(manager.animateTexture(5, 0));
    EXPECT_FALSE(manager.isValidAnimation(set, 2));
}

TEST_F(Materials, TakeThePlaceOfThoseOfTheSameName) {
    QM_MaterialManager old, now;
    QMMaterialChunk chunk = record({Diffuse});
    old.addMaterial(chunk);
    chunk.twoSided = true;
    now.addMaterial(chunk);
    P_VirtualObject object(2);
    object.getPrimitiveInstance(0)->setMaterial(old.getMaterial(0)->getMaterial());
    now.remapMaterials(&object, &old);
    EXPECT_EQ(object.getPrimitiveInstance(0)->getMaterial(), now.getMaterial(0)->getMaterial());
    EXPECT_EQ(object.getPrimitiveInstance(1)->getMaterial(), nullptr);
}

} // namespace
