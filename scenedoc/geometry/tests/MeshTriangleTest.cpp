/*
 * Saves, loads, copies and measures the vertices and triangles of an imported mesh and compares
 * the results with worked values. The fixture puts a mesh with three vertices into the document
 * and makes one triangle its child, so the triangle's corner numbers refer to that mesh. Saved
 * data passes through a memory file that is written first, turned with toRead and then loaded.
 */
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

// Vertices and triangles of imported meshes.
class MeshTriangleTest : public MeshFixture {
protected:
    MeshTriangleTest()
        : imported(document.accessLevel()->addNew<KV_LevelEntityTriMesh>(KV_TYPE_TRI_MESH, "")) {
        for (const Vector& position : {Vector(0, 0, 0), Vector(0, 0, 2), Vector(2, 0, 0)})
            imported->accessVertices().emplace_back().m_position = position;
        triangle.setParent(imported);
        for (int corner : {0, 1, 2}) triangle.m_vertices[corner] = corner;
    }

    KV_LevelEntityTriMesh* imported;
    KV_TMTriangle triangle;
};

TEST_F(MeshTriangleTest, VerticesKeepAllButTheAlpha) {
    KV_TMVertex vertex, loaded;
    vertex.m_position = {1, 2, 3};
    vertex.m_normal = {4, 5, 6};
    vertex.m_color = G_Color(10, 20, 30, 40);
    vertex.m_texture = {0.25, 0.75};
    R_MemoryFile file(64);
    vertex.save(file);
    file.toRead();
    loaded.load(file);
    EXPECT_EQ(loaded.m_position, vertex.m_position);
    EXPECT_EQ(loaded.m_normal, vertex.m_normal);
    EXPECT_EQ(loaded.m_texture, vertex.m_texture);
    EXPECT_EQ(loaded.m_color, G_Color(10, 20, 30, 255));
}

TEST_F(MeshTriangleTest, ReadsBothVersions) {
    for (const unsigned version : {1u, 2u}) {
        R_MemoryFile file(64);
        file.createChunk(0, version);
        file << 2 << 1 << 0;
        // Version 1 holds six more values between corners and texture. If the loader did not pass
        // over them, the nines would turn up as texture coordinates.
        if (version == 1) file << 9 << 9 << 9 << 9 << 9 << 9;
        for (int i = 0; i < 6; ++i) file << static_cast<float>(i);
        file << CString() << CString() << 77;
        file.closeChunk();
        file.toRead();
        KV_TMTriangle loaded;
        loaded.setParent(imported);
        loaded.load(file);
        EXPECT_EQ(loaded.m_vertices[0], 2);
        // The floats 0 to 5 form one pair for each corner, so the third gets (4, 5).
        EXPECT_EQ(loaded.m_texture[2], (M_Vector2Template<float>(4, 5)));
        EXPECT_EQ(loaded.m_value, 77);
        EXPECT_EQ(loaded.getMaterial(), document.getMaterials()->getDefaultMaterial());
    }

    // The parent has vertices 0 to 2, so 3 is the first number out of range. Saving accepts it and
    // loading throws.
    triangle.m_vertices[1] = 3;
    R_MemoryFile file(64);
    triangle.save(file);
    file.toRead();
    EXPECT_THROW(triangle.load(file), R_MemoryFileException_DataError*);
}

TEST_F(MeshTriangleTest, CopiesCountTheirMaterial) {
    KV_Material material;
    {
        triangle.setMaterial(&material);
        KV_TMTriangle copy(triangle), assigned;
        assigned = copy;
        EXPECT_EQ(material.getUseCount(), 3);
        // The assignment gives up one use, the end of the block another, and setMaterial(nullptr)
        // the last.
        assigned = KV_TMTriangle(); // without material and parent
        EXPECT_EQ(material.getUseCount(), 2);
    }
    triangle.setMaterial(nullptr);
    EXPECT_EQ(material.getUseCount(), 0);
}

TEST_F(MeshTriangleTest, FindsTheNearestSide) {
    imported->setPosition({10, 0, 0});
    Vector normal, center;
    triangle.getNormal(normal);
    // The sides (0, 0, 2) and (2, 0, -2) have the cross product (0, 4, 0), which is not
    // normalized: its length is twice the area.
    EXPECT_EQ(normal, Vector(0, 4, 0));
    triangle.getCenter(center);
    // The mean of the corners is (2/3, 0, 2/3), and the mesh's position adds 10 to x.
    EXPECT_LT((center - Vector(10 + 2.0 / 3, 0, 2.0 / 3)).length(), 1e-12);

    using Side = std::pair<int, int>;
    EXPECT_EQ(triangle.getClosestEdge({10.1, 0, 1}), Side(0, 1));
    EXPECT_EQ(triangle.getClosestEdge({11, 0, 0.1}), Side(2, 0));
    EXPECT_EQ(triangle.getClosestEdge({10.5, 0, 0.5}), Side(0, 1)); // as near to the last one
    EXPECT_EQ(triangle.getClosestEdge({9.5, 0, 4}), Side(-1, -1));  // beyond a corner
}
