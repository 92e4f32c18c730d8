#pragma once

#include "zoneforge/export/Options.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class KV_Document;
class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_Material;
class KV_Mesh;
class KV_Polygon;

namespace zoneforge {

// Which entities an export takes, and in which room each of them lies. Whoever asks for the room of something
// that has none gets -1, and the report names it.
class ObjectSelection {
public:
    ObjectSelection(const KV_Document& document, const ExportOptions& options);

    bool isExported(const KV_LevelEntity* entity) const; // false for null

    // Calls the function for each exported entity in the order of all sections: parents first, the last of
    // several children before the others. Nothing below one that stays out is visited.
    template <class Function> void visit(Function&& function) const {
        std::vector<const KV_LevelEntity*> waiting{getLevel()};
        while (!waiting.empty()) {
            const KV_LevelEntity* const entity = waiting.back();
            waiting.pop_back();
            function(entity);
            pushExportedChildren(entity, waiting);
        }
    }
    template <class Kind> std::vector<const Kind*> collect() const {
        std::vector<const Kind*> found;
        visit([&](const KV_LevelEntity* entity) {
            if (const auto* const wanted = dynamic_cast<const Kind*>(entity)) found.push_back(wanted);
        });
        return found;
    }
    void pushExportedChildren(const KV_LevelEntity* entity,
                              std::vector<const KV_LevelEntity*>& waiting) const;

    // --- rooms, by their place in the section of rooms
    void setRoomIndex(const KV_Mesh* room, int index);
    const KV_Mesh* findRoomOf(const KV_LevelEntity* entity);
    const KV_Mesh* findRoomByHierarchy(const KV_LevelEntity* entity);
    int roomIndexOf(const KV_LevelEntity* entity);
    int roomIndexOfMesh(const KV_LevelEntity* entity) const; // of a room itself
    void listRoomContainmentErrors(std::vector<std::string>& lines) const;

    // The meshes that a room, trigger or moving object is made of, itself included.
    std::vector<const KV_LevelEntity*> gatherExportedMeshes(const KV_LevelEntity* root,
                                                            bool forCollision) const;
    // Whether this is a mesh that only the editor shows, since nothing above it is made of meshes.
    bool isLost(const KV_LevelEntity* entity) const;

    // An opening into a room that stays out becomes wall: of the first material of the category "Default", or
    // else of one that the room has.
    const KV_Material* getPolygonMaterial(const KV_Polygon& polygon) const;

    const KV_LevelEntity* getLevel() const { return m_level; }
    // In the order of the level's tree, which decides wherever objects are kept in sets.
    int getTreeOrder(const KV_LevelEntity* entity) const { return m_treeOrder.at(entity); }

private:
    struct InTreeOrder {
        const ObjectSelection* selection;
        bool operator()(const KV_LevelEntity* a, const KV_LevelEntity* b) const {
            return selection->getTreeOrder(a) < selection->getTreeOrder(b);
        }
    };

    const KV_LevelEntity* m_level;
    const ExportOptions& m_options;
    std::map<const KV_LevelEntity*, int> m_treeOrder;
    std::map<const KV_LevelEntity*, int> m_roomIndices;
    std::set<const KV_LevelEntity*, InTreeOrder> m_outsideBSP, m_notContained;
    const KV_Material* const m_defaultExitMaterial;
};

// The entity itself or what carries it along.
const KV_LevelEntity* findDynamicMeshAncestor(const KV_LevelEntity* entity);
bool usesDetailTexture(const KV_Material& material);
bool hasAnimatedTextures(const KV_LevelEntity* entity);
std::string getEntityPath(const KV_LevelEntity* entity); // "::Room::Group::Lamp"

} // namespace zoneforge
