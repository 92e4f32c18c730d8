/*
 * Turns a selection into a block of bytes that can be read without its document. The entities are
 * first gone through for their materials, textures and lightmaps, which KV_CopySets gathers
 * without duplicates. These are written ahead of the entities, and the order of the blocks is the
 * format the reader relies on. Meanwhile the level itself is changed for a short time: children
 * that are not copied stand aside and each entity is moved, and both are undone by destructors.
 */
#include "kavro/edits/EntityCopy.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/ChildrenAside.h"
#include "kavro/edits/SavedTransform.h"
#include "kavro/edits/SelectionUtils.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <utility>

void addMaterialToCopySets(KV_Material* material, KV_CopySets& sets) {
    // A material without a category is left out, since materials are written category by category.
    if (!material || !material->getParent()) return;
    KV_MaterialList& list = sets.materials[material->getParent()];
    if (std::ranges::find(list, material) != list.end()) return;
    list.push_back(material);
    for (const KV_Texture* texture : material->getAllTextures()) sets.textures.insert(texture);
}

void collectEntityMaterials(const KV_LevelEntity* entity, KV_CopySets& sets) {
    const KV_Material* last = nullptr; // neighbours mostly have the same
    const auto add = [&](KV_Material* material) {
        if (material != last) addMaterialToCopySets(material, sets);
        last = material;
    };
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
        for (const KV_Polygon& polygon : mesh->m_polygons) add(polygon.getMaterial());
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
        for (const KV_TMTriangle& triangle : mesh->getTriangles()) add(triangle.getMaterial());
}

void collectEntityLightmapIDs(const KV_LevelEntity* entity, KV_CopySets& sets) {
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
        for (const KV_Polygon& polygon : mesh->m_polygons)
            sets.lightmaps.insert(polygon.m_lightmapMapping.getLightmapID());
    // A mesh of triangles has one lightmap as a whole, where the other kind has one for each
    // polygon.
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
        sets.lightmaps.insert(mesh->getLightmapID());
    // Taken out once at the end, which is simpler than asking at each polygon.
    sets.lightmaps.erase(KV_LightmapMapping::NoLightmap);
}

// In the document's order, so that the same copy gives the same bytes.
void saveTexturesToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets) {
    std::vector<const KV_Texture*> textures;
    for (const KV_Texture& texture : document.getTextures()->list())
        if (sets.textures.count(&texture)) textures.push_back(&texture);
    KV_TextureList::save(file, textures);
}

void saveMaterialsToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets) {
    // The count goes ahead of the categories, so each key has to be a category of this very
    // document. One from elsewhere would be counted but not written.
    file << static_cast<unsigned>(sets.materials.size());
    for (const KV_MaterialsCategory& category : document.getMaterials()->categories())
        if (const auto found = sets.materials.find(&category); found != sets.materials.end())
            category.save(file, found->second);
}

void saveLightmapsToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets) {
    std::vector<const KV_Lightmap*> lightmaps;
    // IDs without a lightmap in the document drop out before the count is written, so the count
    // fits what follows. The set yields them in ascending order.
    for (const std::uint32_t id : sets.lightmaps)
        if (const KV_Lightmap* const lightmap = document.getLightmaps()->getLightmap(id))
            lightmaps.push_back(lightmap);
    file.writeCount(lightmaps.size());
    for (const KV_Lightmap* lightmap : lightmaps) {
        file << R_ULong(lightmap->getID());
        lightmap->save(file);
    }
}

namespace {

// For the time of writing, an entity lies as in the world, about a centre, and its keyframes in the world.
class WorldPlacement {
public:
    // The entity must have a parent. Its keyframes are relative to that parent, so the parent's
    // matrix takes them into the world, but the centre is taken off the placement only. The
    // changes go into a second copy, and m_saved keeps the state to return to.
    WorldPlacement(KV_LevelEntity* entity, const M_Vector3d& centre) : m_saved(entity) {
        const KV_LevelEntity& parent = *entity->getParent();
        const M_Matrix4x3d toWorld(parent.getWorldRotation(), parent.getWorldPosition());
        KV_SavedTransform inWorld = m_saved;
        inWorld.placement = {entity->getWorldRotation(), entity->getWorldPosition() - centre};
        for (auto& [name, matrix] : inWorld.keyframes) matrix *= toWorld;
        inWorld.restore();
    }
    ~WorldPlacement() { m_saved.restore(); }
    WorldPlacement(const WorldPlacement&) = delete;
    WorldPlacement& operator=(const WorldPlacement&) = delete;

private:
    KV_SavedTransform m_saved;
};

} // namespace

bool copyEntitiesToMemoryFile(R_MemoryFile& file, KV_Document& document, const KV_Selection& selection) {
    KV_Selection copied = KV_SelectionUtils::withPrefabContents(selection);
    copied.remove(document.accessLevel());
    // Goes through a copy of the list, as removing changes the selection. A virtual node is of use
    // only along with its parent.
    for (KV_LevelEntity* entity : std::vector(copied.getEntities().begin(), copied.getEntities().end()))
        if (KV_isVirtualNode(entity->getEntityId()) && !copied.isInSelection(entity->getParent()))
            copied.remove(entity);
    if (copied.getCount() == 0) return false;
    // Stands until the function returns, so that saving an entity does not take along children
    // that were not selected.
    const KV_ChildrenAside notCopied(copied, true);

    KV_CopySets sets;
    std::vector<KV_LevelEntity*> topmost;
    M_Vector3d centre;
    for (KV_LevelEntity* entity : copied.getEntities()) {
        collectEntityMaterials(entity, sets);
        collectEntityLightmapIDs(entity, sets);
        // An entity below a copied one is written with it. Its materials and lightmaps are
        // gathered above all the same, but it has no say in the centre.
        if (copied.isInSelection(entity->getParent())) continue;
        topmost.push_back(entity);
        centre += entity->getWorldPosition();
    }
    // There is at least one to divide by: going up from any copied entity, one is reached whose
    // parent is not copied.
    centre /= static_cast<double>(topmost.size());
    // The one in the middle comes to the mouse, so that all of them keep to the grid: one that was drawn
    // there, if any.
    const auto distance = [middle = centre](const KV_LevelEntity* entity) {
        // Pairs compare their first part first, and false comes before true, so any drawn mesh
        // wins over other kinds however near they are. Among meshes at x = 0, 4 and 10 the middle
        // is about 4.67, and the one at 4 is chosen.
        return std::pair(entity->getEntityId() != KV_TYPE_MESH,
                         (entity->getWorldPosition() - middle).lengthSquared());
    };
    centre = (*std::ranges::min_element(topmost, {}, distance))->getWorldPosition();

    document.saveDocumentVersion(file);
    saveTexturesToMemoryFile(file, document, sets);
    saveMaterialsToMemoryFile(file, document, sets);
    saveLightmapsToMemoryFile(file, document, sets);
    file << centre.x << centre.y << centre.z << static_cast<unsigned>(topmost.size());
    // Exits and messages refer to what is written by its number in the whole level.
    KV_PolygonValidator::instance()->enumeratePolygons(&document, nullptr);
    // Has to come before the first save, which writes these numbers.
    document.accessLevel()->assignSavedIdentities();
    for (KV_LevelEntity* entity : topmost) {
        // Lives for one round, so each entity is back in its place before the next is moved.
        const WorldPlacement placed(entity, centre);
        entity->save(file);
    }
    return true;
}
