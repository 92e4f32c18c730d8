#pragma once

#include "bedrock/Exception.h"
#include "gi/scene/Scene.h"
#include "lighting/lightprep/LevelIndex.h"
#include "lighting/lightprep/MappingGroups.h"
#include "scenedoc/document/Document.h"

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

class KV_MeshProperties;

// Turns a level into a scene for the lighting calculation: a cell for each selected room, or for all
// when none is, the openings between them and the materials' textures. Export.cpp holds the whole,
// ExportCell.cpp what a cell consists of.
class CV_Export {
public:
    explicit CV_Export(R_MemoryFile& level) { m_document.load(level); }

    // False when there is no room to light: the scene has no cells then.
    bool exportScene(GI::BinStream& out);

private:
    using Room = CV_LevelIndex::Room;

    void exportTextures();
    void exportPortals();
    void exportCell(GI::Cell& cell, Room room);
    // Each adds the surfaces of one entity to the cell. Those of polygons get their strips together.
    void exportMesh(GI::Cell& cell, KV_LevelEntityMesh& mesh, std::vector<CV_LitPolygon>& polygons);
    void exportTriMesh(GI::Cell& cell, const KV_LevelEntityTriMesh& mesh);

    bool isLit(Room room) const;
    // A triangle with everything but its corners.
    GI::Polygon makeTriangle(std::uint32_t id, const KV_Material* material, int type,
                             const KV_MeshProperties& properties) const;

    KV_Document m_document;
    CV_LevelIndex m_index;
    std::map<std::string, std::uint32_t> m_textureIdByName;
    std::unordered_map<const KV_Polygon*, std::uint32_t> m_portalIds; // by exit
    GI::Scene m_scene;
};

class CV_ExportException_UnsupportedBlendMode : public R_Exception {
public:
    explicit CV_ExportException_UnsupportedBlendMode(int mode) {
        setError("CV_Export::exportCell: unsupported blend mode %d", mode);
    }
};
