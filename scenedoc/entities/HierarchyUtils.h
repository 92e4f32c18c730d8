#pragma once

#include "bedrock/String.h"
#include "outside/maths/Vector3.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

class KV_Document;
class KV_KavroLevel;
class KV_LevelEntity;
class KV_LevelEntityPrefab;
class KV_MeshInterface;
class KV_Selection;

// Questions on the entity tree. A room is a mesh with exits directly below the level's root.
namespace KV_HierarchyUtils {

// Time spent in mapNameToObject, in microseconds, and how often it was called.
extern std::uint64_t g_GlobalPerfCounter;
extern std::uint32_t g_callCount;

// Resolves "::Room::Door", "Door", "parent::Door" or "this" as seen from an entity. `lastReached` receives
// the deepest entity that was found on the way.
KV_LevelEntity* mapNameToObject(const R_StringI& path, const KV_LevelEntity** lastReached,
                                const KV_LevelEntity* context);
const char* getFullyQualifiedName(const KV_LevelEntity* entity); // valid until the next call

bool isRoom(const KV_LevelEntity* entity);
KV_KavroLevel* getLevel(const KV_LevelEntity* entity);
KV_LevelEntity* getTopLevelParent(const KV_LevelEntity* entity);
KV_LevelEntity* getRoomContaining(const KV_LevelEntity* entity);
// In the level of the hint, whose own room counts where several hold the place. What lies between two rooms
// belongs to the one on this side of it.
KV_LevelEntity* getRoomContainingPosition(const M_Vector3d& position, const KV_LevelEntity* hint,
                                          const M_Vector3d& side = {0, 0.001, 0});
// The same for an entity at that position. On a floor between two rooms it stands in the upper one, but a
// lamp hangs in the lower one, unless it lies on the floor of its own.
KV_LevelEntity* getRoomForEntity(const KV_LevelEntity* entity, const M_Vector3d& position,
                                 const KV_LevelEntity* hint);
// Of what is seen of an entity, in its own space: the pivot of a mesh may lie anywhere.
M_Vector3d getMiddle(const KV_LevelEntity* entity);
int getEntityDepth(const KV_LevelEntity* entity);
KV_LevelEntity* getFirstSelectedParent(const KV_LevelEntity* entity, const KV_Selection* selection);
KV_LevelEntity* getFirstNonSelectedParent(const KV_LevelEntity* entity, const KV_Selection* selection);
const KV_MeshInterface* getFirstDynamicParentOrSelf(const KV_LevelEntity* entity);

KV_LevelEntityPrefab* findParentPrefab(const KV_LevelEntity* entity);
KV_LevelEntityPrefab* getParentPrefab(const KV_LevelEntity* entity, bool editable);
bool isNonEditablePrefabContent(const KV_LevelEntity* entity);
void gatherReferencedPrefabs(const KV_Document* document, std::set<const KV_LevelEntity*>& prefabs);

int getImageIndex(const KV_LevelEntity* entity, bool plain, int& overlay);
void calculateBoundingBoxLocal(const KV_MeshInterface* mesh, M_Vector3d& min, M_Vector3d& max);

bool areAllTopLevelEntitiesRooms(const KV_Document* document, bool selectionOnly, int& notRooms);
bool canExportLevelOrSelection(const KV_Document* document, bool selectionOnly, std::string& message);
// Those that are no rooms, a line for each: what it is, and what to do about it.
std::vector<std::string> describeEntitiesWithoutRoom(const KV_Document* document, bool selectionOnly);

} // namespace KV_HierarchyUtils
