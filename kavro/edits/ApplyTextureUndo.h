#pragma once

#include "kavro/framework/UndoStack.h"
#include "outside/mathgfx/PlanarSpace3.h"

#include <map>
#include <vector>

class KV_LevelEntity;
class KV_Material;
class MFC_KavroDoc;

// The materials of polygons and triangles before a command painted them anew. A polygon also gets back how
// its textures lay: a material without a light layer takes that layer's place away.
class KV_ApplyTextureUndo : public KV_UndoOperation {
public:
    // Call it before anything changes. With `rescaled` the command lays textures anew: then a polygon counts
    // even when it keeps its material.
    explicit KV_ApplyTextureUndo(bool rescaled) : m_rescaled(rescaled) {}
    void recordPolygon(KV_LevelEntity* entity, int index, const KV_Material* newMaterial);
    int getCount() const { return static_cast<int>(m_entries.size()); }
    void undo() override;

private:
    struct Entry {
        KV_LevelEntity* entity;
        int index; // in the entity's list of polygons or triangles
        KV_Material* material;
        std::map<int, M_PlanarSpace3d> spaces;
    };
    bool m_rescaled;
    std::vector<Entry> m_entries;
};
