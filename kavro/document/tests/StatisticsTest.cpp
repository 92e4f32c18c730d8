/*
 * Builds a small level in memory and compares the text of KV_LevelStatistics with what its
 * contents should add up to. `write` makes the statistics anew at each call, for the whole level
 * or for the selection, so a text shows the level as it stood then. `line` gives the expected rows
 * in the same layout, and rows joined in one string also check their order. At the end the command
 * has to write the same text to a stream.
 */
#include "bedrock/MemoryFile.h"
#include "kavro/document/LevelStatistics.h"
#include "kavro/document/StatisticsCommand.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class StatisticsTest : public LevelTest {
protected:
    std::string write(bool selectionOnly = false) {
        return std::string(KV_LevelStatistics(*document.getDocument(), selectionOnly).write());
    }
    // The label is filled up with spaces to 30 characters, and a longer one is not cut. Line
    // breaks within a label count towards the 30.
    static std::string line(const char* label, int count) {
        char text[100];
        std::snprintf(text, sizeof text, "%-30s\t%d\r\n", label, count);
        return text;
    }
};

TEST_F(StatisticsTest, AnEmptyLevelHasNothingButHeadlines) {
    const std::string text = write();
    EXPECT_TRUE(text.starts_with("\r\nStatistics\r\n==========\r\n" + line("Objects: ", 0)));
    // The break belongs to the label here: with it the label has 17 characters, so 13 spaces
    // follow, not 15.
    EXPECT_TRUE(text.ends_with(line("\r\nTexture count: ", 0) +
                               "\r\nMaterial usage:\r\n\r\nLightmap size statistics:\r\n"
                               "\r\nTexture size statistics:\r\n"));
    EXPECT_THAT(text, HasSubstr(line("  NONE ", 0)));
}

TEST_F(StatisticsTest, CountsWhatIsThereAndWhatIsSelected) {
    KV_LevelEntityMesh* const box = addBox(document.accessLevel(), "Box", {0, 0, 0}, {1, 1, 1});
    KV_LevelEntityMesh* const moving = addBox(document.accessLevel(), "Moving", {0, 0, 0}, {1, 1, 1});
    moving->setDynamic(true);
    moving->m_meshProperties.collisions = false;
    addBox(document.accessLevel(), "Excluded", {0, 0, 0}, {1, 1, 1})
        ->accessGeneralProperties()
        ->excludedFromGame = true;
    // Like "Excluded" it is kept out of the game, yet it has to turn up under "Mesh triggers" and
    // not as a second non-exporting object.
    auto* const trigger = addBox(document.accessLevel(), "Trigger", {0, 0, 0}, {1, 1, 1});
    trigger->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    trigger->accessGeneralProperties()->excludedFromGame = true;
    for (KV_LevelEntityMesh* mesh : {box, moving}) mesh->triangulizeAll(true);
    add<KV_LevelEntityEnemy>(document.accessLevel(), "Guard")->setGroup("Guards");

    KV_Material* const material = document.accessMaterials()->addCategory("Stone")->add();
    material->editName() = "Brick";
    // A second material that no polygon gets, for the "Unused" row.
    document.accessMaterials()->find("Stone")->add();
    // Added with b first, while the warning has to list A first. Only b.tga goes into the
    // material, so A.tga must be missing when the box alone is counted.
    for (const char* name : {"b.tga", "A.tga"}) {
        KV_Texture* const texture = document.accessTextures()->addNew();
        texture->setName(name);
        texture->setSourceFormat(G_Image::TGA);
        if (*name == 'b') material->addDiffuseTexture(texture);
    }
    box->m_polygons[0].setMaterial(material);
    KV_Lightmap* const lightmap = document.getDocument()->accessLightmapPool()->allocateNew(7);
    lightmap->create(256, 128);
    for (int i = 0; i < 2; ++i) box->m_polygons[i].m_lightmapMapping.setLightmapID(7);

    const std::string text = write();
    const auto polygons = static_cast<int>(box->m_polygons.count());
    // Only "Box" and "Moving" count as objects. Each polygon gives two triangles and four
    // vertices: with six polygons a box, that is 12 polygons, 24 triangles and 48 vertices. Half
    // of the triangles are "Render only", as "Moving" has no collisions.
    EXPECT_THAT(text, AllOf(HasSubstr(line("Objects: ", 2) + line("  Static: ", 1) + line("  Dynamic: ", 1)),
                            HasSubstr(line("Polygons: ", 2 * polygons) + line("Triangles: ", 4 * polygons) +
                                      line("  Normal: ", 2 * polygons) + line("  Collision only: ", 0) +
                                      line("  Render only: ", 2 * polygons)),
                            HasSubstr(line("D3D vertices total: ", 8 * polygons) +
                                      line("  In Dynamic Objects: ", 4 * polygons) +
                                      line("Non-exporting objects: ", 1)),
                            HasSubstr(line("Mesh triggers: ", 1)),
                            HasSubstr(line("Materials: ", 2) + line("  Unused: ", 1))));
    EXPECT_THAT(text, HasSubstr("  Guards                      \t1\r\n"));
    EXPECT_THAT(text,
                HasSubstr("\r\nWarning - document contains non-DDS textures:\r\n  A.tga\r\n  b.tga\r\n"));
    EXPECT_THAT(text, HasSubstr("\r\nMaterial usage:\r\n  Stone\r\n    1      \tBrick\r\n"));
    // The size fits two images at four bytes a texel: 256 * 128 * 4 * 2 = 262144 bytes, which is
    // 256 kb.
    EXPECT_THAT(text, HasSubstr("width   256 x height   128         2 pcs      256.0 kb\r\n"));

    select({box});
    EXPECT_THAT(write(true),
                AllOf(HasSubstr("Of what is selected alone"), HasSubstr(line("Objects: ", 1)),
                      HasSubstr(line("Materials: ", 1)), Not(HasSubstr("Unused")), Not(HasSubstr("A.tga"))));
    // The box is still selected, which gives the comparison its point: the command must not limit
    // itself to the selection.
    R_MemoryFile file(8192u);
    KV_CommandParams params;
    params.stream = &file;
    KV_DocumentStatisticsCommand command;
    EXPECT_EQ(command.execute(&params), KV_DONE);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(file.getAddress()), file.getSize()), text)
        << "a save counts the whole level";
    box->m_polygons[0].m_lightmapMapping.setLightmapID(KV_LightmapMapping::NoLightmap);
    box->m_polygons[1].m_lightmapMapping.setLightmapID(KV_LightmapMapping::NoLightmap);
}

} // namespace
