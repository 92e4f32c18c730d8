#pragma once

#include <compare>
#include <cstdint>

// What a vertex carries, and how its buffer is used.
class P_VertexFormat {
public:
    static constexpr int MAXIMUM_TEXTURE_COORDINATES = 8, MAXIMUM_BONES = 4;

    // The codes of stored meshes: the low four bits count texture coordinate sets, 0x10 is the position, 0x20
    // the normal, 0x40 the colour with its alpha; the bones of a vertex are counted from bit 8 on.
    static P_VertexFormat constructFromOldVertexFormat(int code);

    auto operator<=>(const P_VertexFormat&) const = default;
    bool less(const P_VertexFormat& other) const { return *this < other; }
    // What either of the two carries.
    P_VertexFormat& operator|=(const P_VertexFormat& other);

    // --- vertices
    bool hasPosition() const { return m_flags & POSITION; }
    bool isTransformed() const { return m_flags & TRANSFORMED; } // the position is one on the screen
    bool hasNormal() const { return m_flags & NORMAL; }
    bool hasDiffuseAndAlpha() const { return m_flags & DIFFUSE; }
    bool hasSpecularAndFog() const { return m_flags & SPECULAR; }
    void setHasPosition(bool has = true) { set(POSITION, has); }
    void setTransformed(bool transformed = true) { set(TRANSFORMED, transformed); }
    void setHasNormal(bool has = true) { set(NORMAL, has); }
    void setHasDiffuseAndAlpha(bool has = true) { set(DIFFUSE, has); }
    void setHasSpecularAndFog(bool has = true) { set(SPECULAR, has); }

    int getBoneCount() const { return m_bones; }
    void setBoneCount(int bones) { m_bones = std::uint8_t(bones); }

    // New sets have two dimensions.
    int getTextureCoordinateCount() const { return m_textureCoordinates; }
    void setTextureCoordinateCount(int count);
    int getTextureCoordinateDimension(int set) const { return m_dimensions[set]; }
    void setTextureCoordinateDimension(int set, int dimension) {
        m_dimensions[set] = std::uint8_t(dimension);
    }

    // Further vectors of 1 to 4 floats, which only vertex shaders read.
    int getVSVectorCount() const { return m_vectors; }
    int getVSVectorType() const { return m_vectorSize; }
    void setVSVectors(int count, int floats) {
        m_vectors = std::uint8_t(count), m_vectorSize = std::uint8_t(floats);
    }

    // --- indices
    bool hasTriangleIndices() const { return m_flags & INDICES; }
    void setHasTriangleIndices(bool has = true) { set(INDICES, has); }

    // --- use
    bool isDynamic() const { return m_flags & DYNAMIC; } // written anew while it is drawn
    bool areTrianglesDynamic() const { return m_flags & DYNAMIC_TRIANGLES; }
    bool isUsageReadAccess() const { return m_flags & READ_ACCESS; }
    bool isUsageNPatches() const { return m_flags & N_PATCHES; }
    bool isUsageSoftware() const { return m_flags & SOFTWARE; } // vertices are processed on the processor
    bool isUsageSystemMemory() const { return m_flags & SYSTEM_MEMORY; }
    void setDynamic(bool dynamic = true) { set(DYNAMIC, dynamic); }
    void setTrianglesDynamic(bool dynamic = true) { set(DYNAMIC_TRIANGLES, dynamic); }
    void setUsageReadAccess(bool access = true) { set(READ_ACCESS, access); }
    void setUsageNPatches(bool patches = true) { set(N_PATCHES, patches); }
    void setUsageSoftware(bool software = true) { set(SOFTWARE, software); }
    void setUsageSystemMemory(bool system = true) { set(SYSTEM_MEMORY, system); }

private:
    enum Flag : std::uint16_t {
        POSITION = 1,
        TRANSFORMED = 2,
        NORMAL = 4,
        DIFFUSE = 8,
        SPECULAR = 0x10,
        INDICES = 0x20,
        DYNAMIC = 0x40,
        DYNAMIC_TRIANGLES = 0x80,
        READ_ACCESS = 0x100,
        N_PATCHES = 0x200,
        SOFTWARE = 0x400,
        SYSTEM_MEMORY = 0x800
    };
    void set(Flag flag, bool on) { m_flags = std::uint16_t(on ? m_flags | flag : m_flags & ~flag); }

    std::uint16_t m_flags = 0;
    std::uint8_t m_bones = 0;
    std::uint8_t m_vectors = 0, m_vectorSize = 0;
    std::uint8_t m_textureCoordinates = 0;
    std::uint8_t m_dimensions[MAXIMUM_TEXTURE_COORDINATES] = {};
};
