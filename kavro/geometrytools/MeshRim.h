#pragma once

#include <memory>
#include <unordered_set>

class KV_LevelEntityMesh;
class KV_Mesh;
class KV_Polygon;

// Where meshes are open.

// Whether some side gapes by more than a millimetre: no other side comes back along it.
bool KV_gapes(const KV_Mesh& mesh);

// Whether the faces of a closed mesh look out of it, as those of flipped ones do. Of an open mesh nobody can
// tell: it stays what it counts as. In older levels, blocks that were cut out of a room count as one.
bool KV_looksOutwards(const KV_Mesh& mesh);

// What an open mesh bounds. A crate without a bottom bounds as much as one that has it; ground made of
// triangles bounds nothing, nor does a face that hangs in a room.
struct KV_Closing {
    std::unique_ptr<KV_LevelEntityMesh> lids;           // flat faces that close it, with the same vertices
    std::unordered_set<const KV_Polygon*> boundNothing; // those of the mesh that nothing flat would close
};
KV_Closing KV_closeMesh(const KV_Mesh& mesh);
