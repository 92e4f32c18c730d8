#pragma once

#include "bedrock/Exception.h"
#include "gi/scene/Scene.h"
#include "lighting/lightprep/LevelIndex.h"
#include "scenedoc/document/Document.h"

#include <vector>

// Puts the light of a scene back into the level that the scene was made from.
class CV_Import {
public:
    CV_Import(GI::BinStream& scene, R_MemoryFile& sourceLevel);

    // Saves the lit level.
    void importLightmaps(R_MemoryFile& output);

private:
    using Strips = std::vector<const GI::Strip*>;

    void importCell(const GI::Cell& cell);
    // Polygons that shared a light map in the scene share one in the level.
    void importPolygons(const GI::Cell& cell, const Strips& strips);
    // The triangles of a triangle mesh have small light maps of their own, which are packed into one.
    void importTriMesh(const GI::Cell& cell, KV_LevelEntityTriMesh& mesh, const Strips& strips);

    const GI::ImageF& lightOf(const GI::Strip& strip) const;
    KV_Lightmap& addLightmap(const GI::ImageF& light);

    KV_Document m_document;
    GI::Scene m_scene;
    CV_LevelIndex m_index;
};

class CV_ImporterInitException : public R_Exception {
public:
    CV_ImporterInitException() { setError("BNC load failure!"); }
};

// The scene was made from another level, or by another program.
class CV_ImportException_WrongScene : public R_Exception {
public:
    explicit CV_ImportException_WrongScene(const char* text) { setError("%s", text); }
};
