/*
 * Turns the lists of findings into the text of a report, section by section in a fixed order. A
 * list with nothing in it leaves no title behind, so the text stays empty when nothing was found,
 * and callers can test for that. Materials are written through pathOf(), entities with their fully
 * qualified names.
 */
#include "kavro/document/LevelFindings.h"

#include "platform/services/DiskPath.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/materials/MaterialsCategory.h"

// The parent is used without a test, so the material must have one.
static CString pathOf(const KV_Material* material) {
    return material->getParent()->name() + ": " + CString(platform::shownName(material->name()));
}

CString KV_LevelFindings::write() const {
    CString text;
    // The line break in front leaves a blank line between sections, since the entries written
    // below end with a break of their own.
    const auto addTitle = [&](const char* title) { text += CString("\r\n") + title + "\r\n"; };
    const auto add = [&](const char* title, const Entities& entities) {
        if (entities.empty()) return;
        addTitle(title);
        for (const KV_LevelEntity* entity : entities)
            text += CString(" ") + KV_HierarchyUtils::getFullyQualifiedName(entity) + "\r\n";
    };

    if (!invalidMessages.IsEmpty()) {
        addTitle("Invalid messages:");
        // Goes in unchanged, without the leading space that other entries get: the string already
        // holds its own lines.
        text += invalidMessages;
    }
    add("Open prefabs:", openPrefabs);
    add("Prefabs pointing to a non-existent master:", prefabsWithoutMaster);
    add("Triggers without type:", triggersWithoutType);
    // add() takes entities alone, so lists of other things test for emptiness themselves before
    // they write a title.
    if (!withJPGTextures.empty()) addTitle("Materials containing JPG textures:");
    for (const KV_Material* material : withJPGTextures) text += " " + pathOf(material) + "\r\n";
    add("Rooms containing invalid exits:", roomsWithInvalidExits);
    add("Portals whose two sides do not lie on each other:", portalsTornApart);
    add("Static entities inside two or more rooms:", inSeveralRooms);
    add("Entities not inside the room they are grouped to:", outsideTheirRoom);
    add("Prefabs that have a copy in the same position:", prefabsOverOthers);
    add("AI nodes/waypoints in the same position with another AI node/waypoint:", nodesOverOthers);
    if (!missingTextures.empty())
        addTitle("Textures pointing to a non-existing file: (category: material: texture)");
    // The line follows the order that the title announces: category, material, texture.
    for (const auto& [material, file] : missingTextures)
        text += " " + pathOf(material) + ": " + platform::shownName(file) + "\r\n";
    add("Warning - y-coordinate is not pointing upwards\r\nin the following Jump- or Waypoints :",
        pointsNotUpright);
    add("Rooms without a sound environment:", roomsWithoutSound);
    if (!shortEdges.empty())
        addTitle("Meshes with edges below the \"Minimum Edge Length\" of the preferences:");
    for (const std::string& line : shortEdges) text += " " + CString(line) + "\r\n";
    if (!missingRecords.empty()) addTitle("Names that the game needs and does not find:");
    for (const KV_MissingRecord& record : missingRecords) text += " " + CString(record.describe()) + "\r\n";
    if (!missingCategories.empty())
        addTitle("Material categories that the game database lacks (what uses them cannot be exported):");
    for (const std::string& category : missingCategories) text += " '" + CString(category) + "'\r\n";

    if (!withoutRoom.empty()) addTitle("What the export refuses:");
    for (const std::string& line : withoutRoom) text += " " + CString(line) + "\r\n";

    // The heading can only go on at the end. Put in first, it would make the text non-empty even
    // for a level without findings.
    return text.IsEmpty() ? text : "Level integrity warnings\r\n========================\r\n" + text;
}
