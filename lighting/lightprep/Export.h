#pragma once

#include "bedrock/Exception.h"
#include "gi/scene/Scene.h"
#include "lighting/lightprep/LevelIndex.h"
#include "lighting/lightprep/MappingGroups.h"
#include "scenedoc/document/Document.h"

#include <map>
#include <string>

// Turns a level into a scene for the lighting calculation: a cell for each selected room, the openings
// between them and the materials' textures. Export.cpp holds the whole, ExportCell.cpp what a cell consists
// of.
class CV_Export {
public:
    explicit CV_Export(R_MemoryFile& level);

    void exportScene(GI::BinStream& out);

private:
    using Room = CV_LevelIndex::Room;

    void exportTextures();
    void exportPortals();
    void exportCell(GI::Cell& cell, Room room);
    // Each adds the surfaces of one entity to the cell.
    void exportMesh(GI::Cell& cell, KV_LevelEntityMesh& mesh, std::vector<CV_LitPolygon>& polygons);
    void exportTriMesh(GI::Cell& cell, const KV_LevelEntityTriMesh& mesh);

    bool isLit(Room room) const;
    bool leadsToLitRoom(const KV_Polygon& exit) const;
    std::uint32_t textureOf(const KV_Material* material) const;

    KV_Document m_document;
    CV_LevelIndex m_index;
    std::map<std::string, std::uint32_t> m_textureIdByName;
    GI::Scene m_scene;
};

class CV_ExportException_UnsupportedBlendMode : public R_Exception {
public:
    explicit CV_ExportException_UnsupportedBlendMode(int mode) {
        setError("CV_Export::exportCell: unsupported blend mode %d", mode);
    }
};
