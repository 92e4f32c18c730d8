/*
 * Sums up which prefab files the level uses, how often, and what they cost in triangles and disk
 * space. KV_listPrefabs() walks the level once and keeps one entry per type: the first instance
 * creates it and has its triangles counted, later ones just raise the count. What can't be found
 * out stays Unknown.
 */
#include "kavro/commands/prefabs/PrefabList.h"

#include "bedrock/File.h"
#include "kavro/document/LevelStatistics.h"
#include "kavro/edits/PrefabFolder.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

// Cuts the folder and the last ending: "props/barrel.old.pre" gives "barrel.old". A name whose
// sole dot comes first, such as ".pre", stays whole.
static std::string prefabTypeFromPath(std::string path) {
    path = platform::fileNameOf(path);
    if (const std::size_t ending = path.rfind('.'); ending != std::string::npos && ending > 0)
        path.erase(ending);
    return path;
}

KV_PrefabInfo::KV_PrefabInfo(const char* path, KV_PrefabFolder& folder)
    : path(path), typeName(prefabTypeFromPath(path)) {
    const std::string file = folder.find(path);
    // Rounded so that a file that exists has at least 1: 0 and 1023 bytes give 1, 1024 give 2. A
    // missing file keeps Unknown.
    if (R_File::exists(file.c_str())) fileSizeKB = static_cast<int>(R_File::size(file.c_str()) / 1024 + 1);
}

// Looks at the entity and its parents up to the content, whose own flag does not count. The entity
// must be the content or lie below it, or the loop would run past the root.
static bool isExcluded(const KV_LevelEntity* entity, const KV_LevelEntity* content) {
    while (entity != content && !entity->isExcludedFromGame()) entity = entity->getParent();
    return entity != content;
}

void KV_PrefabInfo::countTriangles(KV_LevelEntityPrefab& instance) {
    // From here on the numbers are known: an instance without content counts as 0, not as Unknown.
    collisionTriangles = renderTriangles = 0;
    KV_LevelEntity* const content = instance.accessPrefabContent();
    if (!content) return;
    for (KV_PreIterator i = content->createIterator(); !i.end(); ++i) {
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(*i);
        if (!mesh || isExcluded(*i, content)) continue;
        // The two sums are independent; a surface can count for both, for one or for neither.
        const auto add = [&](const KV_Material* material, int triangles) {
            bool noCollision, notRendered;
            KV_LevelStatistics::classifySurfaceFlags(material, mesh->getMeshProperties(), noCollision,
                                                     notRendered);
            if (!noCollision) collisionTriangles += triangles;
            if (!notRendered) renderTriangles += triangles;
        };
        // A piece can have more than three corners and then stands for several triangles: 3
        // corners give 1, 6 give 4.
        if (const auto* const faces = dynamic_cast<const KV_Mesh*>(*i))
            for (const KV_Polygon& polygon : faces->m_polygons)
                for (const KV_Triangle& piece : polygon.m_triangles)
                    add(polygon.getMaterial(), static_cast<int>(piece.size()) - 2);
        if (const auto* const triangles = dynamic_cast<const KV_LevelEntityTriMesh*>(*i))
            for (const KV_TMTriangle& triangle : triangles->getTriangles()) add(triangle.getMaterial(), 1);
    }
}

KV_PrefabList KV_listPrefabs(KV_LevelEntity* level, KV_PrefabFolder& folder) {
    KV_PrefabList list;
    for (KV_PreIterator i = level->createIterator(); !i.end(); ++i) {
        auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(*i);
        if (!prefab || prefab->getPrefabType().empty()) continue;
        // The entry, and with it the look at the disk, is made only when the type is new. Three
        // instances of one file give one entry with a count of 3.
        const auto [place, isNew] =
            list.try_emplace(prefab->getPrefabType(), prefab->getPrefabType().c_str(), folder);
        if (isNew) place->second.countTriangles(*prefab);
        ++place->second.count;
    }
    return list;
}
