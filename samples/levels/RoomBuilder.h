#pragma once

#include "outside/maths/Matrix4x3.h"

#include <map>
#include <vector>

class KV_Document;
class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_Material;
class KV_Polygon;

// An opening in a wall, from the floor up.
struct Doorway {
    static constexpr double HalfWidth = 1, Height = 2; // which suits the steps of the grid

    M_Vector3d threshold; // its middle
    M_Vector3d right;     // for someone who walks through it from the room behind

    M_Vector3d corner(double side, double height) const; // side: -1 left, 1 right
};

// Furnishes a document with rooms that lead into each other. Places are the level's, in metres; walls lie
// along the axes.
class RoomBuilder {
public:
    explicit RoomBuilder(KV_Document& document);

    KV_LevelEntityMesh* addRoom(const char* name, const M_Vector3d& from, const M_Vector3d& to,
                                const std::vector<Doorway>& doorways);
    // Joins two rooms, either with the doorway cut into it, by an exit on both sides.
    void connect(KV_LevelEntityMesh& behind, KV_LevelEntityMesh& ahead, const Doorway& doorway);
    // The same with any opening, whose corners run counterclockwise for those ahead.
    void connect(KV_LevelEntityMesh& behind, KV_LevelEntityMesh& ahead,
                 const std::vector<M_Vector3d>& opening);
    // A box that is seen from outside.
    KV_LevelEntityMesh* addBox(KV_LevelEntity& parent, const char* name, const M_Vector3d& from,
                               const M_Vector3d& to, KV_Material* material);
    // Hangs a lamp, lights the room with all that hang there, and returns its housing.
    KV_LevelEntityMesh* addLamp(KV_LevelEntityMesh& room, const M_Vector3d& onCeiling);
    // Lets a mesh move to another place, in its parent's space, and back, by an animation each.
    void letMove(KV_LevelEntityMesh& mesh, const char* keyframe, const M_Matrix4x3d& place, const char* there,
                 const char* back);
    // Paints the light of lamps onto a mesh, as the lighting programs do for all lamps, their shadows and
    // their reflections.
    void lightUp(KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& lamps);

    float lightmapResolution = 4; // texels per metre, for lamps to come
    KV_Material *const bricks, *const plaster, *const tiles, *const planks, *const lamp;

private:
    KV_LevelEntityMesh* addMesh(KV_LevelEntity& parent, const char* name);
    KV_Polygon* addExit(KV_LevelEntityMesh& room, const std::vector<M_Vector3d>& opening, bool behind);

    KV_Document& m_document;
    std::map<const KV_LevelEntityMesh*, std::vector<M_Vector3d>> m_lamps; // by their rooms
};
