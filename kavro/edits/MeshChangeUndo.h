#pragma once

#include "kavro/edits/SavedTransform.h"
#include "kavro/framework/UndoStack.h"

#include <memory>
#include <vector>

class KV_LevelEntityMesh;
class KV_VirtualNode;

// A whole mesh as it was, put back into the same object: whoever points to the mesh finds it again. With
// `referencesOnly` it remembers no more than which polygons the mesh's portals, lights and groups stand for.
class KV_MeshChangeUndo : public KV_UndoOperation {
public:
    explicit KV_MeshChangeUndo(KV_LevelEntityMesh* mesh, bool referencesOnly = false);
    ~KV_MeshChangeUndo() override;
    void undo() override;

private:
    struct Link {
        KV_VirtualNode* node;
        std::vector<int> polygons; // positions in the mesh
    };
    void restoreLinks();

    KV_LevelEntityMesh* m_mesh;
    std::unique_ptr<KV_LevelEntityMesh> m_snapshot;
    std::vector<Link> m_links;
    KV_SavedTransforms m_children; // which move within the mesh when its pivot does
};

KV_MeshChangeUndo* createMeshChangeUndo(KV_LevelEntityMesh* mesh);
