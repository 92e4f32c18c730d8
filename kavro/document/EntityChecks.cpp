/*
 * Searches a level for mistakes and gathers them in a KV_LevelFindings. testLevel runs the checks
 * in turn: messages of state machines, entities, materials and, unless the test is quick, short
 * edges and entities without a room. testEntities walks the tree once and keeps prefabs and nodes
 * aside, to compare their places afterwards. Many findings are pointers to entities and materials,
 * so they can be used only while the document keeps these alive.
 */
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "kavro/document/LevelFindings.h"
#include "kavro/edits/PrefabFolder.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/geometry/PointGrid.h"

#include <algorithm>
#include <array>
#include <map>

namespace {

constexpr double Near = 0.01f; // closer ones count as one place or direction

// Many entities and materials name the same file.
class Files {
public:
    bool exist(const R_StringI& name) {
        // A new name enters with false and is then looked up on the disk; a known one gets its
        // stored answer. The answers last as long as this object, so the next test sees files that
        // have come or gone since.
        const auto [entry, isNew] = m_known.try_emplace(name);
        if (isNew) entry->second = R_File::exists(name.c_str());
        return entry->second;
    }

private:
    std::map<R_StringI, bool> m_known;
};

bool areNear(const M_Vector3d& a, const M_Vector3d& b) { return (a - b).length() < Near; }

bool standsOver(const KV_LevelEntityPrefab& prefab, const KV_LevelEntityPrefab& other) {
    // Compares type and rotation alone, since the caller passes only prefabs whose places are near
    // already. Rows of length 1 may differ by less than 0.01, which is a turn of about 0.57
    // degrees.
    return prefab.getPrefabType() == other.getPrefabType() &&
           std::ranges::equal(prefab.getWorldRotation().rows, other.getWorldRotation().rows, areNear);
}

// An exit leads to another room. One that leads nowhere, or back, does not.
bool isInvalidExit(const KV_LevelEntity* entity) {
    const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(entity);
    if (!portal) return false;
    const KV_Polygon* const polygon = portal->getPortalPolygon();
    // The order matters: the polygon must exist before it is asked, and its destination counts
    // only when it is an exit.
    return !polygon || !polygon->isExitPolygon() || polygon->getExitDestinationMesh() == portal->getParent();
}

// Both sides of an exit are one opening, unless a room was moved without the other.
bool isTornApart(const KV_Polygon& exit) {
    // The first corner of each edge is enough, because in a closed outline each edge starts where
    // another ends. Boxes do not depend on the order of the corners, so both sides can be compared
    // even if they start at different ones.
    const auto boxOf = [](const KV_Polygon& side) {
        std::array<M_Vector3d, 2> box;
        KV_LevelEntity::clearBoundingBox(box[0], box[1]);
        for (const KV_Edge& edge : side.m_edges)
            KV_LevelEntity::checkBoundingBox(edge.getWorld(0), box[0], box[1]);
        return box;
    };
    // Needs a polygon that is an exit, as its destination is followed without a check. If one room
    // was moved by 0.5, both corners of its box are off by 0.5 and the opening counts as torn.
    return !std::ranges::equal(boxOf(exit), boxOf(*exit.m_pExitDestination), areNear);
}

// Those below the limit of the preferences are mostly slips of the hand.
void testEdges(const KV_KavroLevel& level, std::vector<std::string>& found) {
    const double limit = MFC_KavroApp::accessPreferences().getMinEdgeLength();
    level.visitTree([&](const KV_LevelEntity* entity) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        if (!mesh) return;
        // Starting at the limit leaves out edges that are long enough, and gives one line for a
        // mesh at most. With a limit of 0.05 and edges of 0.2, 0.03 and 0.01, it goes from 0.05 to
        // 0.03 to 0.01, and the last is reported with its place.
        double shortest = limit;
        M_Vector3d place;
        for (const KV_Polygon& polygon : mesh->m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const double length = (edge.getWorld(1) - edge.getWorld(0)).length();
                if (length >= shortest) continue;
                shortest = length;
                place = edge.getWorld(0);
            }
        if (shortest < limit)
            found.push_back(std::string(KV_HierarchyUtils::getFullyQualifiedName(entity)) +
                            R_STR(": %.4f m at (%.2f, %.2f, %.2f)", shortest, place.x, place.y, place.z));
    });
}

// Serves trigger entities as well as meshes that act as triggers; one flag is enough.
bool hasType(const KV_TriggerProperties& trigger) {
    return trigger.playerTrigger || trigger.useTrigger || trigger.enemyTrigger || trigger.bulletTrigger ||
           trigger.lookAtTrigger || trigger.visibilityTrigger;
}

void testEntities(const KV_KavroLevel& level, KV_LevelFindings& found) {
    // Filled during the walk and compared after it, when all places are known.
    std::vector<const KV_LevelEntityPrefab*> prefabs;
    KV_LevelFindings::Entities nodes;
    Files files;
    KV_PrefabFolder folder;
    level.visitTree([&](const KV_LevelEntity* entity) {
        KV_findMissingRecords(*entity, found.missingRecords);
        const int type = entity->getEntityId();
        if (type == KV_TYPE_PREFAB) {
            const auto* const prefab = static_cast<const KV_LevelEntityPrefab*>(entity);
            prefabs.push_back(prefab);
            if (prefab->isEditable()) found.openPrefabs.push_back(prefab);
            // Asks for the file of the prefab's type, so many prefabs of one type cost a single
            // look at the disk.
            if (!files.exist(folder.find(prefab->getPrefabType()).c_str()))
                found.prefabsWithoutMaster.push_back(prefab);
        }
        if (type == KV_TYPE_TRIGGER &&
            !hasType(static_cast<const KV_LevelEntityTrigger*>(entity)->getTriggerProperties()))
            found.triggersWithoutType.push_back(entity);
        if (type == KV_TYPE_MESH) {
            // Looks at the direct children only, and reports the room once however many of its
            // exits are invalid.
            if (std::ranges::any_of(entity->getChildren(), isInvalidExit))
                found.roomsWithInvalidExits.push_back(entity);
            const auto* const mesh = static_cast<const KV_LevelEntityMesh*>(entity);
            // The properties are followed only when the mesh says that it is a trigger.
            if (mesh->isTrigger() && !hasType(*mesh->m_pTriggerProperties))
                found.triggersWithoutType.push_back(mesh);
            if (mesh->isRoom() && mesh->getMeshProperties().soundEnvironment.empty())
                found.roomsWithoutSound.push_back(mesh);
        }
        // The test for an exit comes first because isTornApart relies on it. Portals that are no
        // exits are found through their room above.
        if (type == KV_TYPE_PORTAL)
            if (const KV_Polygon* const exit =
                    static_cast<const KV_LevelEntityPortal*>(entity)->getPortalPolygon();
                exit && exit->isExitPolygon() && isTornApart(*exit))
                found.portalsTornApart.push_back(entity);
        if (type == KV_TYPE_AI_NODE || type == KV_TYPE_WAYPOINT) nodes.push_back(entity);
        // The second row of the rotation must point along Y. A turn around Y leaves it as it is,
        // while a tilt of more than about 0.57 degrees is reported.
        if ((type == KV_TYPE_WAYPOINT || type == KV_TYPE_JUMPPOINT) &&
            !areNear(entity->getWorldRotation()[1], M_Vector3d::unitY()))
            found.pointsNotUpright.push_back(entity);
    });

    // Holds only the prefabs before the current one, so one of each pile is left unreported. Of
    // three alike in one place, the second and the third are reported.
    KV_PointGrid earlier(1, prefabs.size());
    for (std::size_t i = 0; i < prefabs.size(); ++i) {
        const M_Vector3d& position = prefabs[i]->getWorldPosition();
        bool isOver = false;
        earlier.visitNear(position, Near, [&](int other, const M_Vector3d&) {
            isOver = isOver || standsOver(*prefabs[i], *prefabs[std::size_t(other)]);
            return false;
        });
        if (isOver) found.prefabsOverOthers.push_back(prefabs[i]);
        // Added after the search, or each prefab would find itself.
        earlier.add(position, static_cast<int>(i));
    }

    // Here all nodes are added before the search, so each one of a pile is reported. Two in one
    // place both count 2; a node that stands alone counts 1.
    KV_PointGrid places(1, nodes.size());
    for (std::size_t i = 0; i < nodes.size(); ++i)
        places.add(nodes[i]->getWorldPosition(), static_cast<int>(i));
    for (const KV_LevelEntity* node : nodes) {
        int count = 0; // itself among them
        places.visitNear(node->getWorldPosition(), Near, [&](int, const M_Vector3d&) {
            ++count;
            return false;
        });
        if (count > 1) found.nodesOverOthers.push_back(node);
    }
}

void testMaterials(const KV_MaterialWrapper& materials, bool quick, KV_LevelFindings& found) {
    Files files;
    for (const KV_MaterialsCategory& category : materials.categories())
        for (const KV_Material* material : category.accessList()) {
            const std::vector<KV_Texture*> textures = material->getAllTextures();
            if (std::ranges::any_of(textures, [](const KV_Texture* texture) {
                    return texture->getSourceFormat() != G_Image::DDS;
                }))
                found.withJPGTextures.push_back(material);
            // A quick test looks at the formats only and leaves the disk alone.
            if (quick) continue;
            for (const KV_Texture* texture : textures)
                if (!files.exist(texture->name().GetString()))
                    found.missingTextures.emplace_back(material, texture->name());
        }
}

} // namespace

void testLevel(KV_Document& document, bool quick, ArgumentReplacementMap* unknownNames,
               KV_LevelFindings& found) {
    KV_FSMMsgEditorController::instance().validateFSMs(document.getLevel(), unknownNames,
                                                       found.invalidMessages);
    testEntities(*document.getLevel(), found);
    testMaterials(*document.getMaterials(), quick, found);
    found.missingCategories = KV_findMissingCategories(*document.getMaterials());
    if (quick) return;
    testEdges(*document.getLevel(), found.shortEdges);
    // The false asks about the whole level instead of the selection.
    found.withoutRoom = KV_HierarchyUtils::describeEntitiesWithoutRoom(&document, false);
}
