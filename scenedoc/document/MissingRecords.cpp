/*
 * Finds names that entities and materials use but the shared database lacks. The kind of the
 * entity selects which of its names are looked up in which set of the database, and findings are
 * appended to the caller's list. The kinds are string literals, so a record may keep the bare
 * pointer, while the name is copied.
 */
#include "scenedoc/document/MissingRecords.h"

#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/materials/MaterialWrapper.h"

#include <algorithm>

std::string KV_MissingRecord::describe() const {
    const std::string path = KV_HierarchyUtils::getFullyQualifiedName(entity);
    return path + (name.empty() ? std::string(": no ") + kind + " is chosen"
                                : std::string(": the game database has no ") + kind + " '" + name + "'");
}

void KV_findMissingRecords(const KV_LevelEntity& entity, std::vector<KV_MissingRecord>& found) {
    const KV_SharedDB* const database = KV_SharedDB::instance();
    // Passes over empty names, and tests nothing without a database; the pointer to member picks
    // the set to search.
    const auto test = [&](const char* kind, const char* name, KV_SharedDB::Names KV_SharedDB::*names) {
        if (*name && database && !(database->*names).count(name)) found.push_back({&entity, kind, name});
    };
    // For names that must be chosen. An empty one is reported even without a database, and `test`
    // then ignores it, so it is not reported twice. The cast relies on the switch below calling
    // this only for sphere entities.
    const auto testType = [&](const char* kind, KV_SharedDB::Names KV_SharedDB::*names) {
        const std::string& name = static_cast<const KV_UISphereEntity&>(entity).getSharedDBName();
        if (name.empty()) found.push_back({&entity, kind, ""});
        test(kind, name.c_str(), names);
    };
    switch (entity.getEntityId()) {
    case KV_TYPE_ITEM:
        return testType("item", &KV_SharedDB::levelItems);
    case KV_TYPE_FLARE:
        return testType("flare", &KV_SharedDB::flares);
    case KV_TYPE_ENEMY:
        // An enemy can give two records: with no skin chosen and an unknown use animation, both
        // are added, but without a database only the first.
        testType("skin", &KV_SharedDB::skins);
        return test("use animation",
                    static_cast<const KV_LevelEntityEnemy&>(entity).getCustomAnimationName().c_str(),
                    &KV_SharedDB::useAnimations);
    case KV_TYPE_TRIGGER:
        return test(
            "use animation",
            static_cast<const KV_LevelEntityTrigger&>(entity).getTriggerProperties().useAnimation.c_str(),
            &KV_SharedDB::useAnimations);
    default:
        break;
    }
    // Reached only by kinds that the switch does not handle. The cast asks for the mesh interface,
    // since more than one class may implement it.
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(&entity);
    if (!mesh) return;
    const KV_MeshProperties& properties = mesh->getMeshProperties();
    if (mesh->isDynamic())
        test("physical material", properties.physicalMaterial.c_str(), &KV_SharedDB::physicalMaterials);
    // Null for meshes of other classes, which are thus tested for the physical material alone.
    const auto* const polygons = dynamic_cast<const KV_LevelEntityMesh*>(mesh);
    if (polygons && polygons->isRoom())
        test("sound environment", properties.soundEnvironment.c_str(), &KV_SharedDB::soundEnvironments);
    if (polygons && polygons->isTrigger())
        test("use animation", polygons->m_pTriggerProperties->useAnimation.c_str(),
             &KV_SharedDB::useAnimations);
}

std::vector<std::string> KV_findMissingCategories(const KV_MaterialWrapper& materials) {
    std::vector<std::string> missing;
    for (const KV_MaterialsCategory& category : materials.categories())
        if (KV_SharedDB::instance() &&
            std::ranges::any_of(category.accessList(), [](const KV_Material* material) {
                // Materials that nothing uses do not count, so a category is listed only when one
                // in use lacks its surface material, and then once however many do.
                return material->getUseCount() > 0 && !material->getX_SharedDBSurfaceMaterial();
            }))
            missing.emplace_back(category.name().GetString());
    return missing;
}
