#pragma once

#include "kavro/fsmeditor/ArgumentTypes.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/MissingRecords.h"

#include <utility>
#include <vector>

class KV_Document;
class KV_KavroLevel;
class KV_LevelEntity;
class KV_Material;

// What the editor allows in a level, but the game or the exporter does not like.
struct KV_LevelFindings {
    using Entities = std::vector<const KV_LevelEntity*>;

    CString write() const; // empty when there is nothing to tell

    CString invalidMessages; // a line for each
    Entities openPrefabs, prefabsWithoutMaster, prefabsOverOthers;
    Entities triggersWithoutType;
    Entities roomsWithInvalidExits, roomsWithoutSound;
    Entities portalsTornApart; // both sides of each
    Entities inSeveralRooms, outsideTheirRoom;
    Entities nodesOverOthers, pointsNotUpright;
    std::vector<std::string> shortEdges; // the shortest of each mesh that has any
    std::vector<const KV_Material*> withJPGTextures;
    std::vector<std::pair<const KV_Material*, CString>> missingTextures; // the names of their files
    std::vector<KV_MissingRecord> missingRecords;                        // of the game database
    std::vector<std::string> missingCategories;
    std::vector<std::string> withoutRoom; // with what to do about each
};

// Looks at everything but the places of entities. The quick look asks the disk for no texture, and lets
// things lie beside rooms, as they do while a level is built. The names in messages that the game database
// lacks go to `unknownNames`, unless it is null.
void testLevel(KV_Document& document, bool quick, ArgumentReplacementMap* unknownNames,
               KV_LevelFindings& found);

// Finds what stands in another room than the one that it belongs to. It needs the solid shape of each room;
// false when one has none, and nothing was looked at.
bool testPlacesInRooms(KV_KavroLevel& level, KV_LevelFindings& found);
