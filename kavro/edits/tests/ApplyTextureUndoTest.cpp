/*
 * Changes a wall's material several times and checks that one undo brings back the first material
 * and the origin of UV space 2.
 */
#include "kavro/edits/ApplyTextureUndo.h"

#include "kavro/edits/tests/Level.h"

using ApplyTextureUndoTest = LevelTest;

TEST_F(ApplyTextureUndoTest, LightLayersLieAsBefore) {
    KV_MaterialsCategory* const category = document.accessMaterials()->addCategory("Stone");
    KV_Material *const plain = category->add(), *const lit = category->add();
    lit->setLightTexture(document.accessTextures()->addNew());
    KV_LevelEntityMesh* const mesh = addBox(document.accessLevel(), "Box", {}, {1, 1, 1});
    KV_Polygon& wall = mesh->m_polygons[1];
    wall.setMaterial(lit);
    wall.editUVSpace(2).origin = {3, 2, 1};

    auto* const undo = R_new<KV_ApplyTextureUndo>(false);
    undo->recordPolygon(mesh, 0, nullptr); // has none already
    for (KV_Material* material : {plain, lit, plain}) {
        undo->recordPolygon(mesh, 1, material);
        wall.setMaterial(material);
    }
    // Three for the wall; polygon 0, which had no material and gets none, is not counted.
    EXPECT_EQ(undo->getCount(), 3);
    undo->undo();
    // The wall was lit before the loop, which leaves it plain.
    EXPECT_EQ(wall.getMaterial(), lit);
    EXPECT_EQ(wall.getUVSpace(2).origin, Vector(3, 2, 1));
}
