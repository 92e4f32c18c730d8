/*
 * Writes a level's rooms one after another, each with its path, placement, sound environment,
 * visible mesh, collision and light. A room's place in the list is its index, which has to be set
 * before meshes are gathered, because gathering asks for it to hand regrouped meshes to another
 * room. Visible and solid meshes are gathered apart, for all rooms, before the first room is
 * written.
 */
#include "zoneforge/geometry/Rooms.h"

#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"
#include "zoneforge/geometry/RenderMesh.h"
#include "zoneforge/lighting/VolumeLightingRecord.h"

namespace zoneforge {
namespace {

using Meshes = std::vector<const KV_LevelEntity*>;

// The meshes of each room. What was regrouped belongs to the room that it stands in.
std::vector<Meshes> gatherMeshes(LevelExport& level, const std::vector<const KV_LevelEntityMesh*>& rooms,
                                 bool forCollision) {
    std::vector<Meshes> own(rooms.size()), moved(rooms.size());
    for (std::size_t i = 0; i < rooms.size(); ++i)
        for (const KV_LevelEntity* mesh : level.objects.gatherExportedMeshes(rooms[i], forCollision)) {
            // An index below zero, or the room's own, leaves the mesh with the room that gathered
            // it. With three rooms, a mesh gathered from room 0 whose index is 2 goes to moved[2],
            // and so comes after room 2's own meshes.
            const int room = mesh == rooms[i] ? int(i) : level.objects.roomIndexOf(mesh);
            const bool stays = room < 0 || std::size_t(room) == i;
            (stays ? own[i] : moved[std::size_t(room)]).push_back(mesh);
        }
    for (std::size_t i = 0; i < rooms.size(); ++i)
        own[i].insert(own[i].end(), moved[i].begin(), moved[i].end());
    return own;
}

} // namespace

void writeRooms(LevelExport& level) {
    std::vector<const KV_LevelEntityMesh*> rooms;
    for (const KV_LevelEntityMesh* mesh : level.objects.collect<KV_LevelEntityMesh>())
        if (mesh->getParent() == level.objects.getLevel()) rooms.push_back(mesh);
    for (std::size_t i = 0; i < rooms.size(); ++i) level.objects.setRoomIndex(rooms[i], int(i));
    const std::vector<Meshes> seen = gatherMeshes(level, rooms, false);
    const std::vector<Meshes> solid = gatherMeshes(level, rooms, true);

    level.objects.visit([&](const KV_LevelEntity* entity) {
        if (level.objects.isLost(entity))
            level.errors.warnings.push_back(
                getEntityPath(entity) +
                ": left out; hang it below its room, or below a mesh there that is no trigger");
    });

    R_MemoryFile& body = level.body;
    body << int(rooms.size());
    for (std::size_t i = 0; i < rooms.size(); ++i) {
        const KV_LevelEntityMesh& room = *rooms[i];
        body << getEntityPath(&room) << M_Matrix4x3(getPlacement(&room))
             << level.pool.writeString(room.getMeshProperties().soundEnvironment.c_str());
        writeRoomMesh(level, room, seen[i]);
        level.collision.writeRoom(level, room, solid[i]);
        // The count is already in the body, so a stop here can leave fewer rooms than it promises.
        if (!level.errors.fatal.empty()) return;
        writeVolumeLighting(level, room);
    }
}

} // namespace zoneforge
