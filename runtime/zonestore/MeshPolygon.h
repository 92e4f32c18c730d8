#pragma once

#include "outside/maths/Vector2.h"
#include "runtime/zonestore/ObjectBase.h"

class X_LevelDBLightmap;
class X_LevelDBMaterial;

// A polygon of a mesh. Its vertices lie in a row in a pool, which all meshes of a container share.
class X_LevelDBMeshPolygon : public X_LevelDBObjectBase, public X_LevelDBLevelPointerImplementation {
public:
    static constexpr unsigned SmallestSize = 32;
    enum Type : unsigned {}; // a number of the game's

#pragma pack(push, 1)
    struct Vertex { // as it lies in the file
        static constexpr std::uint32_t NoNeighbour = 0x7FFFFF;

        std::int32_t vertexIndex = 0; // of the mesh
        float materialU = 0, materialV = 0;
        float lightmapU = 0, lightmapV = 0;
        // The polygon beyond the edge that begins here, in 23 bits, whether the edge is a crease, in one, and
        // the number of that polygon's edge, in 8.
        std::uint32_t edge = NoNeighbour;
        std::uint8_t smooth = 0;
    };
#pragma pack(pop)
    static_assert(sizeof(Vertex) == 25);
    using VertexPool = std::vector<Vertex>;

    explicit X_LevelDBMeshPolygon(X_LevelDBLevel* level = nullptr)
        : X_LevelDBLevelPointerImplementation(level) {}
    X_LevelDBMeshPolygon(const X_LevelDBMeshPolygon&) = default;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    void setPool(VertexPool* pool) { m_pool = pool; }
    int getFirstVertex() const { return m_firstVertex; }
    void setFirstVertex(int index) { m_firstVertex = index; }
    int getVertexCount() const { return m_vertexCount; }
    void setVertexCount(int count) { m_vertexCount = count; }

    // Of the polygon's vertex i, or of the edge that begins there.
    int getVertexIndex(int i) const { return vertex(i).vertexIndex; }
    M_Vector2 getVertexMaterialUV(int i) const { return {vertex(i).materialU, vertex(i).materialV}; }
    M_Vector2 getVertexLightmapUV(int i) const { return {vertex(i).lightmapU, vertex(i).lightmapV}; }
    bool isSmooth(int i) const { return vertex(i).smooth != 0; }
    void setSmooth(int i, bool smooth) { vertex(i).smooth = smooth; }
    int getNeighbour(int i) const { // -1 for none
        const std::uint32_t polygon = vertex(i).edge & Vertex::NoNeighbour;
        return polygon == Vertex::NoNeighbour ? -1 : int(polygon);
    }
    int getNeighbourEdge(int i) const { return int(vertex(i).edge >> 24); }
    bool isCrease(int i) const { return vertex(i).edge >> 23 & 1; }
    void setNeighbourPolygon(int edge, int polygon, int neighbourEdge, bool crease) {
        vertex(edge).edge = (std::uint32_t(polygon) & Vertex::NoNeighbour) | std::uint32_t(crease) << 23 |
                            std::uint32_t(neighbourEdge) << 24;
    }

    const M_Vector3& getNormal() const { return m_normal; }
    void setNormal(const M_Vector3& normal) { m_normal = normal; }
    Type getType() const { return m_type; }
    void setType(Type type) { m_type = type; }
    int getMaterialIndex() const { return m_materialIndex; } // its tag
    int getLightmapIndex() const { return m_lightmapIndex; }
    // Null for what the level lacks.
    X_LevelDBMaterial* getMaterial() const { return m_material; }
    X_LevelDBLightmap* getLightmap() const { return m_lightmap; }
    // A text that polygons share whose materials look alike.
    std::string getMaterialID() const;

    float getMaxEdgeLength() const { return m_maxEdgeLength; }
    void setMaxEdgeLength(float length) { m_maxEdgeLength = length; }
    float getMaxAngle() const { return m_maxAngle; }
    void setMaxAngle(float angle) { m_maxAngle = angle; }
    int getSmoothingGroup() const { return m_smoothingGroup; }
    void setSmoothingGroup(int group) { m_smoothingGroup = group; }

private:
    friend class X_LevelDBMeshPolygonContainer;
    X_LevelDBMeshPolygon& operator=(const X_LevelDBMeshPolygon&) = default;

    const Vertex& vertex(int i) const { return (*m_pool)[std::size_t(m_firstVertex + i)]; }
    Vertex& vertex(int i) { return (*m_pool)[std::size_t(m_firstVertex + i)]; }

    VertexPool* m_pool = nullptr;
    int m_firstVertex = 0, m_vertexCount = 0;
    M_Vector3 m_normal;
    Type m_type{};
    int m_materialIndex = -1, m_lightmapIndex = -1;
    X_LevelDBMaterial* m_material = nullptr;
    X_LevelDBLightmap* m_lightmap = nullptr;
    float m_maxEdgeLength = 0, m_maxAngle = 0;
    int m_smoothingGroup = 0;
};
