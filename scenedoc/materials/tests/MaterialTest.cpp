// Materials, their categories and records, and the textures that they keep in the document.

#include "bedrock/File.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/tests/RecordOf.h"
#include "scenedoc/materials/MaterialUse.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Materials : LevelFixture {
    // Adds a texture as if read from a file, 8 wide and 4 high, so that mixed-up sides show in the
    // scales. It does not look whether the name is taken; callers that want to share a texture ask
    // the list first.
    KV_Texture* texture(const char* name, const G_Color& color = {200, 100, 50},
                        KV_TextureList* list = nullptr) {
        G_Image image(8, 4);
        std::fill_n(image.getPixels(), 32, color);
        const G_Image::Buffer file = image.saveBuffer(G_Image::TGA);
        KV_Texture* texture = (list ? list : &textures)->addNew();
        texture->setName(name);
        texture->setSourceFormat(G_Image::TGA);
        texture->setSource({file.begin(), file.end()});
        return texture;
    }
    // Takes the texture of that name if the list has one, so materials made with the same name
    // share it. The category owns the material and may rename it when its name is taken.
    KV_Material* material(KV_MaterialsCategory* category, const char* name, const char* textureName) {
        auto* material = new KV_Material;
        material->editName() = name;
        KV_Texture* diffuse = textures.get(textureName);
        material->addDiffuseTexture(diffuse ? diffuse : texture(textureName));
        return category->add(material);
    }
    static std::vector<std::string> names(const KV_MaterialsCategory* category) {
        std::vector<std::string> found;
        for (KV_MatIterator i = category->createMaterialIterator(); !i.end(); ++i)
            found.push_back((*i)->name().GetString());
        return found;
    }

    // Declared before the wrapper, so the list still exists when the wrapper's materials are
    // destroyed.
    KV_TextureList textures;
    KV_MaterialWrapper wrapper{&textures};
};

TEST_F(Materials, KeepTheirTexturesInTheDocumentAndNoOthers) {
    KV_MaterialsCategory* category = wrapper.addCategory("Stone");
    KV_Material* wall = material(category, "wall", "wall.tga");
    KV_Material* floor = material(category, "floor", "wall.tga");
    KV_Texture* shared = wall->getTexture();
    EXPECT_EQ(shared->getMaterialRefs(), 2);
    // Setting what is already there must not change the count. Each slot counts by itself: two
    // diffuse and one light make 3.
    wall->setDiffuseTextures(std::vector<KV_Texture*>{shared});
    wall->setLightTexture(shared);
    wall->setLightTexture(shared);
    EXPECT_EQ(shared->getMaterialRefs(), 3);

    KV_Texture* kept = nullptr; // as an undo record holds it
    // Holds a reference without a material, so the texture outlives both of them. When it is given
    // back, the count reaches zero and the texture leaves the list.
    KV_Material::changeTexture(kept, shared);
    category->remove(wall, true);
    category->remove(floor, true);
    EXPECT_EQ(textures.get("wall.tga"), shared);
    KV_Material::changeTexture(kept, nullptr);
    EXPECT_EQ(textures.list().count(), 0);
}

TEST_F(Materials, TakeTheirScalesFromTheFirstTexture) {
    KV_Material wall;
    double u, v;
    wall.addDiffuseTexture(texture("a.tga")); // without a default scale the tiling stays
    wall.getTiles(u, v, true);
    EXPECT_THAT((std::vector{u, v}), ElementsAre(1, 1));
    // One repeat covers texture size divided by scale: 8 / 2 = 4 and 4 / 2 = 2. It applies to
    // textures set from now on, not to the diffuse one above.
    wall.setDefaultScale(2);
    wall.setLightTexture(texture("b.tga"));
    wall.getTiles(u, v, false);
    EXPECT_THAT((std::vector{u, v}), ElementsAre(4, 2));
    // Only the first texture in an empty slot brings its scale. The light slot is already filled,
    // so "c.tga" leaves the 7, while the first detail texture puts the detail scale back to 1.
    wall.setTiles(7, 7, false);
    wall.setDetailScale(3);
    wall.setLightTexture(texture("c.tga"));
    wall.setDetailTexture(texture("d.tga"));
    wall.getTiles(u, v, false);
    EXPECT_EQ(u, 7);
    EXPECT_EQ(wall.getDetailScale(), 1);
    // Works out the scales of the textures that are there, so the diffuse one, set before there
    // was a default scale, now gets 4 and 2 as well.
    wall.resetScalings();
    wall.getTiles(u, v, true);
    EXPECT_THAT((std::vector{u, v}), ElementsAre(4, 2));
}

TEST_F(Materials, LoseNothingInTheirRecords) {
    KV_Material* water = material(wrapper.addCategory("Water"), "pond", "1.tga");
    // Frames 0 and 2 are empty, so the visible frame 3 set below is "2.tga". Without the empty
    // ones the same picture is frame 1.
    water->setDiffuseTextures(std::vector<KV_Texture*>{nullptr, texture("1.tga"), nullptr, texture("2.tga")});
    water->setLightTexture(texture("light.tga"));
    water->setDetailTexture(texture("detail.tga"));
    water->setReflectionTexture(texture("sky.tga"));
    water->setGlossTexture(texture("gloss.tga"));
    water->setTiles(1, 2, true);
    water->setTiles(3, 4, false);
    water->setDetailScale(5);
    water->setBlendType(BLEND_DETAIL);
    water->setAlphaTestValue(17);
    water->setDoubleSided(true);
    water->setEdgeBlend(true);
    water->setAdultContent(true);
    water->setUsesReflection(true);
    water->setUsesGloss(true);
    water->setVisibleFrame(3);
    water->setFramerate(25);
    // Added after "Water" and before "A", so the order checked below can come only from sorting.
    // It ignores case, or "Water" would stand before "a2".
    material(wrapper.addCategory("a2"), "plain", "1.tga");
    wrapper.addCategory("A")->add();

    const std::string saved = recordOf(wrapper);
    KV_MaterialWrapper loaded(&textures);
    readRecord(loaded, saved);
    // Both names are found in another case than they were stored in.
    const KV_Material* pond = loaded.find("WATER", "Pond");
    ASSERT_TRUE(pond);
    EXPECT_EQ(pond->getTexture()->name(), "2.tga");
    // Empty frames are gone, and with them their place before the visible one.
    water->setDiffuseTextures(std::vector<KV_Texture*>{textures.get("1.tga"), textures.get("2.tga")});
    water->setVisibleFrame(1);
    EXPECT_TRUE(*pond == *water);
    EXPECT_EQ(pond->getFramerate(), 25);

    // Categories come in the order of their names, and from then on stay as they are.
    std::vector<std::string> categories;
    for (const KV_MaterialsCategory& category : loaded.categories())
        categories.push_back(category.name().GetString());
    EXPECT_THAT(categories, ElementsAre("A", "a2", "Water"));
    // Compared with a second round instead of with `saved`, because sorting moves the categories.
    // The equal length shows that nothing was lost on the way.
    const std::string sorted = recordOf(loaded);
    KV_MaterialWrapper again(&textures);
    readRecord(again, sorted);
    EXPECT_EQ(recordOf(again), sorted);
    EXPECT_EQ(sorted.size(), saved.size());
}

TEST_F(Materials, ReadOldVersions) {
    texture("wall.tga");
    // Before version 2 the blending is two flags, and where both are set, adding wins over the
    // alpha test. Later versions store a number, here 2 for BLEND_ALPHA.
    const struct {
        int version;
        bool alphaTest, blend;
        DiffuseBlendType type;
    } cases[] = {{0, false, false, BLEND_NONE},  {1, true, false, BLEND_ALPHA_TEST},
                 {1, false, true, BLEND_ADD},    {1, true, true, BLEND_ADD},
                 {2, false, false, BLEND_ALPHA}, {4, false, false, BLEND_ALPHA}};
    for (const auto& old : cases) {
        R_MemoryFile file(1024u);
        file.createChunk(0, old.version);
        file << CString("old") << CString("Wall.tga") << CString() << CString() << 1.0 << 2.0 << 3.0 << 4.0;
        // The detail scale is stored from version 3 on; older records get 1.
        if (old.version >= 3) file << 6.0;
        file << true;
        if (old.version < 2) file << old.alphaTest;
        file << 0u << false;
        if (old.version < 2)
            file << old.blend;
        else
            file << 2 << true;
        if (old.version >= 4) file << true << true << CString() << CString();
        file.closeChunk();
        file.toRead();

        KV_MaterialsCategory category(&textures);
        const KV_Material* material = category.loadMaterial(file);
        ASSERT_TRUE(material) << old.version;
        EXPECT_EQ(material->getBlendType(), old.type);
        // Not among the values written above, so it has its default, as does the frame rate.
        EXPECT_EQ(material->getAlphaTestValue(), 240u);
        EXPECT_EQ(material->getDetailScale(), old.version >= 3 ? 6 : 1);
        EXPECT_EQ(material->doesEdgeBlend(), old.version >= 2);
        EXPECT_EQ(material->getFramerate(), 1);
        // The record says "Wall.tga"; the list is searched without regard to case and gives the
        // texture under its own name.
        EXPECT_EQ(material->getTexture()->name(), "wall.tga");
        texture("wall.tga"); // the old one goes with its material
    }
}

// Their walls would become default, and the next save would make that permanent.
TEST_F(Materials, StayWhenTheLevelLacksTheirTextures) {
    KV_MaterialsCategory* category = wrapper.addCategory("Stone");
    for (const char* name : {"lit", "wall", "floor"}) material(category, name, "wall.tga");
    // Each of the three materials lacks a texture in a different slot: light, gloss and diffuse.
    // None of them may be dropped for that.
    category->get("lit")->setLightTexture(texture("gone.tga"));
    category->get("wall")->setGlossTexture(texture("shine.tga"));
    category->get("floor")->setDiffuseTextures(std::vector<KV_Texture*>{textures.get("gone.tga")});
    KV_Material* nameless = material(category, "nameless", "none"); // is no material
    // A material whose texture has no name cannot be looked up again, so unlike the others it is
    // skipped on reading, with a message.
    nameless->getTexture()->setName("");

    const std::string saved = recordOf(wrapper);
    KV_TextureList others;
    // The second list has just this one of the textures that the record names.
    texture("wall.tga", {}, &others);
    KV_MaterialWrapper loaded(&others);
    readRecord(loaded, saved);
    EXPECT_THAT(names(loaded.find("stone")), ElementsAre("lit", "wall", "floor"));
    EXPECT_TRUE(loaded.find("Stone", "floor")->getTexture()->isPlaceholder());
    // "gone.tga" is used by two materials but told of once, in the same message as "shine.tga".
    EXPECT_THAT(messages, ElementsAre("Invalid material found, ignoring...",
                                      testing::EndsWith("placeholder.\ngone.tga\nshine.tga")));

    category->remove(nameless, true);
    // Without the skipped material both records are equal, so the placeholders kept the names of
    // the textures they stand for.
    EXPECT_EQ(recordOf(loaded), recordOf(wrapper));
    KV_TextureList stored;
    // Placeholders are not written with the textures, which leaves only "wall.tga".
    readRecord(stored, recordOf(others));
    EXPECT_EQ(stored.list().count(), 1);
}

TEST_F(Materials, FetchMissingTexturesFromDisk) {
    R_File::setArchiveHandling(0);
    testkit::TemporaryFolder folder;
    KV_Material* mirror = material(wrapper.addCategory("Glass"), "mirror", "glass.tga");
    const std::string sky = folder / "sky.tga";
    // The name is the full path, so the texture can be found on disk when the list lacks it.
    mirror->setReflectionTexture(texture(sky.c_str()));
    mirror->setLightTexture(textures.get(sky.c_str()));
    const std::string saved = recordOf(wrapper);
    // Written with a width of 4, while the texture in the document is 8 wide. The width read below
    // thus shows that the picture came from this file.
    G_Image(4, 4).save(sky.c_str());

    KV_TextureList others;
    texture("glass.tga", {}, &others);
    KV_MaterialWrapper loaded(&others);
    readRecord(loaded, saved);
    ASSERT_TRUE(loaded.find("Glass", "mirror"));
    EXPECT_EQ(loaded.find("Glass", "mirror")->getReflectionTexture()->getWidth(), 4);
    // The second slot finds the texture that the first one fetched, so the file gives one texture
    // and not two.
    EXPECT_EQ(loaded.find("Glass", "mirror")->getLightTexture(), others.get(sky.c_str()));
    EXPECT_THAT(messages, ElementsAre());
}

TEST_F(Materials, HaveNamesOfTheirOwnInACategory) {
    KV_MaterialsCategory* stone = wrapper.addCategory("Stone");
    KV_MaterialsCategory* wood = wrapper.addCategory("Wood");
    EXPECT_EQ(wrapper.addCategory("STONE"), stone);
    KV_Material* wall = material(stone, "wall", "wall.tga");
    material(stone, "Wall", "other.tga");
    material(stone, "wall", "third.tga");
    // Names are compared without case, but each material keeps its own spelling behind the number.
    EXPECT_THAT(names(stone), ElementsAre("wall", "[1]Wall", "[2]wall"));

    // Equal to one that was renamed before: no third copy.
    auto* pasted = new KV_Material;
    pasted->editName() = "wall";
    pasted->addDiffuseTexture(textures.get("third.tga"));
    // The name "wall" belongs to a material with another texture, so the search must go on to the
    // numbered names, where "[2]wall" is equal apart from its name.
    EXPECT_EQ(stone->setUniqueName(pasted, true), stone->get("[2]wall"));

    // The name is changed directly, without telling the category, whose lookups must still follow
    // it.
    wall->editName() = "brick";
    EXPECT_EQ(stone->get("wall"), nullptr);
    EXPECT_EQ(stone->get("BRICK"), wall);
    material(wood, "brick", "wood.tga");
    // The other category already has a "brick", so the material is renamed as it arrives, and its
    // parent changes with the move.
    wood->moveMaterial(wall);
    EXPECT_THAT(names(wood), ElementsAre("brick", "[1]brick"));
    EXPECT_EQ(wall->getParent(), wood);
    EXPECT_EQ(stone->numMaterials(), 2);

    EXPECT_EQ(wrapper.getDefaultMaterial(), nullptr);
    KV_MaterialsCategory* standard = wrapper.addCategory("DEFAULT");
    EXPECT_EQ(wrapper.getDefaultMaterial(), nullptr);
    // Asking twice shows that the first call did not create a material. Nor may the null be
    // remembered, since a material added later has to be found.
    EXPECT_EQ(wrapper.getDefaultMaterial(), nullptr);
    KV_Material* first = standard->add();
    EXPECT_EQ(wrapper.getDefaultMaterial(), first);
}

TEST_F(Materials, OutliveTheirCategoryInAnUndoRecord) {
    KV_MaterialsCategory* stone = wrapper.addCategory("Stone");
    KV_Material* wall = material(stone, "wall", "wall.tga");
    // Passing false takes the material out without destroying it, so it survives the end of its
    // category.
    stone->remove(wall, false);
    wrapper.removeCategory(stone);
    stone = wrapper.addCategory("Stone");
    material(stone, "wall", "other.tga");
    // The name was taken in the meantime, so the material that comes back is the one to be
    // renamed. From here on the new category owns it.
    stone->add(wall);
    EXPECT_EQ(stone->get("[1]wall"), wall);
}

TEST_F(Materials, AreMadeOfImageFiles) {
    R_File::setArchiveHandling(0);
    testkit::TemporaryFolder folder;
    const std::string file = folder / "wall.tga";
    G_Image(8, 4).save(file.c_str());
    KV_MaterialsCategory* stone = wrapper.addCategory("Stone");
    KV_Material* wall = stone->add(2, file.c_str());
    // The number goes in front of the whole path. The second material gets a name of its own but
    // shares the texture, which then has two references.
    EXPECT_EQ(stone->add(2, file.c_str())->name(), ("[1]" + file).c_str());
    EXPECT_EQ(stone->get(file.c_str()), wall);
    EXPECT_EQ(wall->getTexture()->getMaterialRefs(), 2);
    double u, v;
    wall->getTiles(u, v, true);
    // The 2 passed to `add` is the scale: 8 / 2 = 4 and 4 / 2 = 2.
    EXPECT_THAT((std::vector{u, v}), ElementsAre(4, 2));
}

TEST_F(Materials, ShowWhatTheyLookLike) {
    KV_MaterialsCategory* category = wrapper.addCategory("Glass");
    KV_Material* glass = category->add();
    // Red with an alpha of 0: without blending the alpha does not matter and the thumbnail is red;
    // with BLEND_ALPHA nothing of the red remains.
    glass->addDiffuseTexture(texture("glass.tga", {255, 0, 0, 0}));
    EXPECT_EQ(glass->getThumbnail()->getPixel(0, 0).r, 255);
    EXPECT_EQ(glass->getIcon()->getWidth(), 32);
    EXPECT_FLOAT_EQ(glass->getAverageValue().r, 255);
    glass->setBlendType(BLEND_ALPHA);
    // Draws the thumbnail again with the new blend type. The ground behind it is grey, so equal
    // red and green mean that the material is not visible.
    glass->createThumbnail();
    const G_Color ground = glass->getThumbnail()->getPixel(0, 0);
    EXPECT_EQ(ground.r, ground.g); // seen through

    auto cross = std::make_shared<G_Image>(2, 2);
    cross->getPixel(0, 0) = {0, 255, 0, 255};
    textures.setCrossHairImage(cross);
    // Draws the cross hair over the thumbnail. Its green corner covers the first pixel, while at
    // the other end of that row red and green are still equal.
    glass->setLocated(true);
    EXPECT_EQ(glass->getThumbnail()->getPixel(0, 0), G_Color(0, 255, 0));
    EXPECT_EQ(glass->getThumbnail()->getPixel(63, 0).r, glass->getThumbnail()->getPixel(63, 0).g);
}

TEST_F(Materials, CountTheirUses) {
    KV_Material a, b;
    KV_MaterialUse use(&a);
    // A copy counts as a use of its own. Both uses are declared after the materials, so they end
    // before the materials do.
    const KV_MaterialUse copy(use);
    EXPECT_EQ(a.getUseCount(), 2);
    use.set(&b);
    // Setting the same material again must leave its count at 1. The other material keeps the one
    // use that `copy` holds.
    use.set(&b);
    EXPECT_EQ(a.getUseCount(), 1);
    EXPECT_EQ(b.getUseCount(), 1);
}

} // namespace
