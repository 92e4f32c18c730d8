/*
 * Walks the tree of a level and numbers its surfaces in the order in which it meets them, so that
 * the same level gives the same numbers each time. The steps build on each other: the selection
 * decides which rooms may be joined, the search for rooms lists the meshes, numbering the polygons
 * joins rooms on the way, and the triangles start where the polygons end. Merged rooms are kept as
 * links from one room to another, which resolve follows to the room that stands for the cell.
 */
#include "lighting/lightprep/LevelIndex.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <unordered_set>

// Adds to the lists without emptying them, so it runs once for each index.
void CV_LevelIndex::index(KV_Document& document) {
    CV_selectRooms(document);
    findRooms(document);
    numberPolygons(document);
    numberTriangles();
}

void CV_LevelIndex::findRooms(KV_Document& document) {
    KV_LevelEntity* const level = document.accessLevel();
    std::vector<KV_LevelEntity*> open = {level};
    Room room = nullptr; // the last one met: what follows stands in it
    while (!open.empty()) {
        KV_LevelEntity* const entity = open.back();
        open.pop_back();
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (mesh && entity->getParent() == level) m_rooms.push_back(room = mesh);
        if (mesh || dynamic_cast<KV_LevelEntityTriMesh*>(entity)) {
            m_meshes.push_back(entity);
            // A mesh met before the first room gets no entry, and cellOf gives null for it.
            if (room) m_roomOf.emplace(entity, room);
        }
        // Children go on top of the stack, so the whole subtree of a room comes before its
        // neighbour, and the last child comes first: in a level with the rooms A and B, B gets the
        // lower numbers.
        open.insert(open.end(), entity->getChildren().begin(), entity->getChildren().end());
    }
}

void CV_LevelIndex::numberPolygons(const KV_Document& document) {
    std::unordered_set<const KV_LevelEntityPortal*> met;
    for (KV_LevelEntity* const entity : m_meshes) {
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (!mesh) continue;
        for (KV_Polygon& polygon : mesh->m_polygons) {
            // The number is the place that the next line fills, so polygonById can use it directly
            // as an index.
            m_polygonIds.emplace(&polygon, std::uint32_t(m_polygons.size()));
            m_polygons.push_back(&polygon);
            polygon.calculateUVCoordinates();
            if (!polygon.isExitPolygon() || polygon.getExitDestinationMesh() == mesh) continue;
            m_exits.push_back(&polygon);
            const KV_LevelEntityPortal* const portal = polygon.getLevelEntityPortal();
            // A portal is tried once, at the first exit that has it.
            if (portal && met.insert(portal).second && portal->isIgnoredInBNC()) joinRooms(polygon, document);
        }
    }
}

void CV_LevelIndex::numberTriangles() {
    for (KV_LevelEntity* const entity : m_meshes) {
        auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(entity);
        if (!mesh) continue;
        // After 100 polygons, a first mesh of 4 triangles takes 100 to 103, and the next one
        // begins at 104.
        m_firstTriangles.emplace(mesh, std::uint32_t(m_polygons.size() + m_triangles.size()));
        for (std::size_t i = 0; i < mesh->getTriangles().size(); ++i) m_triangles.emplace_back(mesh, i);
    }
}

// The rooms on both sides of the exit become one cell, which belongs to the first of them.
void CV_LevelIndex::joinRooms(const KV_Polygon& exit, const KV_Document& document) {
    const auto near = m_roomOf.find(exit.getParent()), far = m_roomOf.find(exit.getExitDestinationMesh());
    if (near == m_roomOf.end() || far == m_roomOf.end()) return;
    const KV_Selection& selection = *document.getSelection();
    if (!selection.isInSelection(near->second) || !selection.isInSelection(far->second)) return;
    // Links the ends of both chains, not the rooms themselves. If B already belongs to A and an
    // exit leads from B to C, C goes to A. Rooms that are in one cell already are left alone: a
    // link from a room to itself would keep resolve from ending.
    const Room first = resolve(near->second), second = resolve(far->second);
    if (first != second) m_mergedInto[second] = first;
}

CV_LevelIndex::Room CV_LevelIndex::resolve(Room room) const {
    for (auto merged = m_mergedInto.find(room); merged != m_mergedInto.end();
         merged = m_mergedInto.find(room))
        room = merged->second;
    return room;
}

CV_LevelIndex::Room CV_LevelIndex::cellOf(const KV_LevelEntity* mesh) const {
    const auto room = m_roomOf.find(mesh);
    return room == m_roomOf.end() ? nullptr : resolve(room->second);
}

KV_Polygon* CV_LevelIndex::polygonById(std::uint32_t id) const {
    return id < m_polygons.size() ? m_polygons[id] : nullptr;
}

const CV_LevelIndex::Triangle* CV_LevelIndex::triangleByStripId(std::uint32_t id) const {
    // The difference is unsigned: an id below the number of polygons wraps round to a huge value
    // and fails the test, like one beyond the last triangle.
    const std::size_t place = id - m_polygons.size();
    return place < m_triangles.size() ? &m_triangles[place] : nullptr;
}

void CV_selectRooms(KV_Document& document) {
    std::vector<KV_LevelEntity*> rooms;
    for (KV_LevelEntity* const entity : document.accessLevel()->getTopLevelChildren())
        if (dynamic_cast<KV_LevelEntityMesh*>(entity)) rooms.push_back(entity);
    KV_Selection& selection = *document.accessSelection();
    // Only rooms count here: other selected entities do not keep the rooms from being added.
    if (std::ranges::any_of(rooms, [&](const auto* room) { return selection.isInSelection(room); })) return;
    for (KV_LevelEntity* const room : rooms) selection.add(room);
}

M_Matrix4x3d CV_litPlacement(const KV_LevelEntity* entity) {
    M_Matrix4x3d placement;
    // Points are multiplied from the left, so the entity's own matrix comes first and those of its
    // parents follow on the right. A child at x = 1 below a parent at x = 10, both unrotated, has
    // its origin at 11.
    for (; entity; entity = entity->getParent()) {
        const KV_Keyframe* keyframe = nullptr;
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        const auto* const moving = dynamic_cast<const KV_AnimationInterface*>(entity);
        if (mesh && mesh->isDynamic() && moving && moving->getKeyframes())
            keyframe = moving->getKeyframes()->find(moving->getLightingKeyframe());
        // Where no keyframe was looked for or found, the entity stands at its own rotation and
        // position.
        placement *=
            keyframe ? keyframe->getMatrix() : M_Matrix4x3d(entity->getRotation(), entity->getPosition());
    }
    return placement;
}

bool CV_isIgnored(const KV_Polygon& exit) {
    const KV_LevelEntityPortal* const portal = exit.getLevelEntityPortal();
    return portal && portal->isIgnoredInBNC();
}
