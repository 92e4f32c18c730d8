#pragma once

#include "bedrock/String.h"
#include "kavro/edits/EntityCopy.h"

#include <cstdint>
#include <map>
#include <string>

class KV_LevelEntityMesh;
class KV_LevelEntityRadiosityLight;
class KV_LevelEntityTriMesh;
class KV_MeshProperties;

// How much a level, or what is selected of it, contains.
class KV_LevelStatistics {
public:
    KV_LevelStatistics(KV_Document& document, bool selectionOnly);
    CString write() const;

    // What a surface does in the game: the mesh and its material both have a say.
    static void classifySurfaceFlags(const KV_Material* material, const KV_MeshProperties& properties,
                                     bool& noCollision, bool& notRendered);

private:
    using Count = std::int64_t;
    struct Pictures { // of one size
        Count count = 0, bytes = 0;
    };
    using PictureSizes = std::map<std::pair<int, int>, Pictures>; // by height, then width

    void add(const KV_LevelEntity& entity);
    void addMesh(const KV_LevelEntityMesh& mesh);
    void addTriMesh(const KV_LevelEntityTriMesh& mesh);
    void addLight(const KV_LevelEntityRadiosityLight& light);
    void addObject(bool isDynamic, Count corners);
    void addSurface(KV_Material* material, const KV_MeshProperties& properties, Count triangles);
    void addLightmap(std::uint32_t id);
    bool isCounted(const KV_Texture& texture) const {
        return !m_selectionOnly || m_used.textures.count(&texture);
    }

    void writeCounts(CString& text) const;
    void writeCharactersAndItems(CString& text) const;
    void writeTextures(CString& text) const;
    void writeMaterials(CString& text) const;
    static void writeSizes(CString& text, const PictureSizes& sizes);

    KV_Document& m_document;
    const bool m_selectionOnly;

    Count m_staticObjects = 0, m_dynamicObjects = 0, m_excludedObjects = 0, m_meshTriggers = 0;
    Count m_polygons = 0, m_vertices = 0, m_corners = 0, m_dynamicCorners = 0;
    Count m_triangles[2][2] = {}; // by whether they collide, and whether they are drawn
    Count m_lightmapBytes = 0, m_textureBytes = 0;
    double m_energy[3] = {}; // red, green, blue
    std::map<int, Count> m_kinds;
    std::map<const KV_Material*, Count> m_materials; // by how many surfaces have it
    KV_CopySets m_used;
    PictureSizes m_lightmapSizes, m_textureSizes;
    std::map<std::string, Count> m_characters, m_items; // by their names in the game database
    std::map<R_StringI, Count> m_groups;                // of selected characters
};
