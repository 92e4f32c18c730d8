/*
 * Writes the sections for objects placed in a level: lights, flares, items, jump points, exits and
 * enemies. Each takes its objects from the selection in visiting order and puts a count before the
 * records. Records go to the body, while many of their texts go to the pool and leave only a
 * position behind. Writing a place looks up the room, so the rooms must have their indices by
 * then, and objects without one end up in the error report.
 */
#include "zoneforge/export/PlacedObjects.h"

#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFlare.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityJumppoint.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/Mesh.h"
#include "zoneforge/export/ConvexHull.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <cmath>

namespace zoneforge {

template <class Kind, class Write> static void writeSection(LevelExport& level, Write write) {
    const std::vector<const Kind*> objects = level.objects.collect<Kind>();
    // The count tells how many records follow, so the function passed in must write exactly one
    // for each object.
    level.body << int(objects.size());
    for (const Kind* object : objects) write(*object);
}

static void writePlace(LevelExport& level, const KV_LevelEntity& entity) {
    // The room is -1 for an object that lies in none; the record is written all the same.
    level.body << M_Matrix4x3(getPlacement(&entity)) << level.objects.roomIndexOf(&entity);
}

void writePointLights(LevelExport& level) {
    writeSection<KV_LevelEntityDynPointlight>(level, [&](const KV_LevelEntityDynPointlight& light) {
        const KV_DynPointlightProperties& properties = light.getDynLightProperties();
        // Intensity has no field of its own in the record; it is contained in the colour.
        const G_FColor color = properties.color * properties.intensity;
        writePlace(level, light);
        level.body << color.r << color.g << color.b << color.a << properties.falloff;
    });
}

void writeFlares(LevelExport& level) {
    writeSection<KV_LevelEntityFlare>(level, [&](const KV_LevelEntityFlare& flare) {
        level.body << level.pool.writeString(flare.getSharedDBName().c_str());
        writePlace(level, flare);
    });
}

void writeLevelItems(LevelExport& level) {
    writeSection<KV_LevelEntityItem>(level, [&](const KV_LevelEntityItem& item) {
        level.body << level.pool.writeString(getEntityPath(&item).c_str());
        level.body << level.pool.writeString(item.getSharedDBName().c_str());
        writePlace(level, item);
    });
}

void writeJumppoints(LevelExport& level) {
    writeSection<KV_LevelEntityJumppoint>(level, [&](const KV_LevelEntityJumppoint& point) {
        // The path itself goes into the body here, not a position in the pool as for items.
        level.body << getEntityPath(&point);
        writePlace(level, point);
    });
}

// --- exits

void writeExits(LevelExport& level) {
    constexpr unsigned short None = 0xffff;
    std::vector<const KV_LevelEntityPortal*> exits;
    std::map<const KV_Polygon*, unsigned short> indices;
    // Exits name each other by index, and the partner may come later in the list, so all are
    // numbered before the first is written. If exits 0 and 1 face each other, 0 stores 1 and 1
    // stores 0.
    for (const KV_LevelEntityPortal* portal : level.objects.collect<KV_LevelEntityPortal>()) {
        const KV_Polygon* const polygon = portal->getPortalPolygon();
        // getPolygonMaterial puts the same question to the destination: an opening that gets no
        // exit here is given wall material there.
        if (!polygon || !level.objects.isExported(polygon->getExitDestinationMesh())) continue;
        indices.emplace(polygon, static_cast<unsigned short>(exits.size()));
        exits.push_back(portal);
    }

    R_MemoryFile& body = level.body;
    body << int(exits.size());
    for (const KV_LevelEntityPortal* exit : exits) {
        const KV_Polygon& polygon = *exit->getPortalPolygon();
        // The polygon on the far side may have no exit in this list, for instance when its portal
        // isn't exported; None is written then.
        const auto other = indices.find(polygon.m_pExitDestination);
        const int room = level.objects.roomIndexOfMesh(polygon.getExitDestinationMesh());
        const std::vector<M_Vector3> hull = findConvexHull(polygon);
        body << getEntityPath(exit) << findWorldNormal(polygon)
             << (other == indices.end() ? None : other->second) << static_cast<unsigned short>(room)
             << static_cast<unsigned short>(hull.size());
        for (const M_Vector3& corner : hull) body << corner;
    }
}

// --- enemies

// Enemies stand upright, whatever their placement in the editor, and look where it looks.
static M_Matrix4x3 makeUpright(M_Matrix4x3 placement) {
    M_Matrix3& rows = placement.rotation;
    // With the up axis lying level, the first row may point straight up, and its cross product
    // with the vertical would have no length to normalize. The rotation is reset instead; the
    // position stays.
    if (std::abs(rows[1].y) < 0.00001f) {
        rows = {};
        return placement;
    }
    rows[1] = {0, 1, 0};
    // Rebuilds the other two axes at right angles to the vertical and keeps the heading: a first
    // row of (0.6, 0.8, 0) gives (0, 0, 1) here and becomes (1, 0, 0) below.
    rows[2] = (rows[0] ^ rows[1]).normalize();
    rows[0] = (rows[1] ^ rows[2]).normalize();
    return placement;
}

void writeCharacterGroupsAndEnemies(LevelExport& level) {
    const std::vector<const KV_LevelEntityEnemy*> enemies = level.objects.collect<KV_LevelEntityEnemy>();
    std::map<R_StringI, int> groups{{"player_group", 0}, {"", -1}};
    // New groups count on from 2, as two entries are there already; emplace leaves known names
    // alone. Enemies of "guards", "", "guards" and "thugs" get 2, -1, 2 and 3.
    for (const KV_LevelEntityEnemy* enemy : enemies) groups.emplace(enemy->getGroup(), int(groups.size()));

    R_MemoryFile& body = level.body;
    // The groups go out ahead of the enemies, whose records refer to them by number.
    body << groups << int(enemies.size());
    for (const KV_LevelEntityEnemy* enemy : enemies) {
        body << level.pool.writeString(getEntityPath(enemy).c_str());
        body << level.pool.writeString(enemy->getSharedDBName().c_str());
        // The lookup with at() below can't fail, since every enemy's group was entered above.
        body << makeUpright(M_Matrix4x3(getPlacement(enemy))) << level.objects.roomIndexOf(enemy)
             << groups.at(enemy->getGroup()) << enemy->getCustomAnimationName();
    }
}

} // namespace zoneforge
