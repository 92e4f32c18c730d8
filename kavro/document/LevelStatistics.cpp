/*
 * Counts what a level or a selection holds, all of it in the constructor. Each entity goes through
 * add(), which counts its kind and passes meshes, lights, enemies and items on for closer
 * counting. Surfaces of meshes note their materials in m_used on the way. Textures are counted
 * after that, because for a selection m_used decides which of them belong to it.
 */
#include "kavro/document/LevelStatistics.h"

#include "outside/commonstore/Records.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <cmath>

KV_LevelStatistics::KV_LevelStatistics(KV_Document& document, bool selectionOnly)
    : m_document(document), m_selectionOnly(selectionOnly) {
    // A selection is taken as it is: what hangs below a selected entity counts only if it is
    // selected too. The level's tree is visited as a whole.
    if (selectionOnly)
        for (const KV_LevelEntity* entity : document.getSelection()->getEntities()) add(*entity);
    else
        document.getLevel()->visitTree([this](const KV_LevelEntity* entity) { add(*entity); });

    // Has to follow the entities. isCounted() looks in m_used, which is still empty before
    // addSurface() has run, so a selection would show no textures.
    for (const KV_Texture& texture : document.getTextures()->list()) {
        if (!isCounted(texture)) continue;
        Pictures& pictures = m_textureSizes[{texture.getHeight(), texture.getWidth()}];
        ++pictures.count;
        pictures.bytes += texture.getSourceSize();
        m_textureBytes += texture.getSourceSize();
    }
}

void KV_LevelStatistics::add(const KV_LevelEntity& entity) {
    // Comes before the switch, so that trigger meshes and objects excluded from the game still
    // count by kind, though addMesh() and addTriMesh() leave them out of the other sums.
    ++m_kinds[entity.getEntityId()];
    switch (entity.getEntityId()) {
    case KV_TYPE_MESH:
        return addMesh(static_cast<const KV_LevelEntityMesh&>(entity));
    case KV_TYPE_TRI_MESH:
        return addTriMesh(static_cast<const KV_LevelEntityTriMesh&>(entity));
    case KV_TYPE_RADIOSITY_LIGHT:
        return addLight(static_cast<const KV_LevelEntityRadiosityLight&>(entity));
    case KV_TYPE_ENEMY:
        ++m_characters[static_cast<const KV_LevelEntityEnemy&>(entity).getSharedDBName()];
        ++m_groups[static_cast<const KV_LevelEntityEnemy&>(entity).getGroup()];
        return;
    case KV_TYPE_ITEM:
        ++m_items[static_cast<const KV_LevelEntityItem&>(entity).getSharedDBName()];
        return;
    case KV_TYPE_LEVEL:
    case KV_TYPE_PREFAB:
    case KV_TYPE_FSM:
    case KV_TYPE_TRIGGER:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_DYN_POINTLIGHT:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_PORTAL:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_PLAYER:
    case KV_TYPE_AI_NODE:
    case KV_TYPE_FLARE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        return; // counted above, and that is all
    }
}

void KV_LevelStatistics::addMesh(const KV_LevelEntityMesh& mesh) {
    // Asked first: a trigger that is also excluded from the game counts as a trigger alone.
    if (mesh.isTrigger()) {
        ++m_meshTriggers;
        return;
    }
    if (mesh.isInExcludedFromGameSubtree()) {
        ++m_excludedObjects;
        return;
    }
    Count corners = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        // Corners count anew for each polygon, vertices once for the mesh. A cube of six quads has
        // 24 corners but 8 vertices.
        corners += polygon.numVertices();
        Count triangles = 0;
        // A piece may have more than three corners, and n corners make n - 2 triangles. Pieces of
        // 3 and 4 corners add 1 + 2 = 3.
        for (const KV_Triangle& piece : polygon.m_triangles) triangles += piece.size() - 2;
        addSurface(polygon.getMaterial(), mesh.getMeshProperties(), triangles);
        addLightmap(polygon.m_lightmapMapping.getLightmapID());
    }
    m_polygons += mesh.m_polygons.count();
    m_vertices += static_cast<Count>(mesh.m_vertices.size());
    addObject(mesh.isDynamic(), corners);
}

void KV_LevelStatistics::addTriMesh(const KV_LevelEntityTriMesh& mesh) {
    if (mesh.isInExcludedFromGameSubtree()) {
        ++m_excludedObjects;
        return;
    }
    for (const KV_TMTriangle& triangle : mesh.getTriangles())
        addSurface(triangle.getMaterial(), mesh.getMeshProperties(), 1);
    m_vertices += static_cast<Count>(mesh.getVertices().size());
    addLightmap(mesh.getLightmapID());
    // Three corners for each triangle, whether or not they share vertices: 100 triangles give 300.
    addObject(mesh.isDynamic(), 3 * static_cast<Count>(mesh.getTriangles().size()));
}

void KV_LevelStatistics::addObject(bool isDynamic, Count corners) {
    ++(isDynamic ? m_dynamicObjects : m_staticObjects);
    m_corners += corners;
    // The dynamic corners are also part of m_corners, so the static ones are the difference of the
    // two.
    if (isDynamic) m_dynamicCorners += corners;
}

void KV_LevelStatistics::addSurface(KV_Material* material, const KV_MeshProperties& properties,
                                    Count triangles) {
    bool noCollision, notRendered;
    classifySurfaceFlags(material, properties, noCollision, notRendered);
    // The flags say what a surface lacks, the indexes what it has, hence the negation. A drawn
    // surface without collision goes to [0][1].
    m_triangles[!noCollision][!notRendered] += triangles;
    // The count reaches 1 only at the first surface with this material, so the material is added
    // to m_used once, however many surfaces share it. Surfaces without a material count only as
    // triangles.
    if (material && ++m_materials[material] == 1) addMaterialToCopySets(material, m_used);
}

void KV_LevelStatistics::addLightmap(std::uint32_t id) {
    const KV_Lightmap* const lightmap = m_document.getLightmaps()->getLightmap(id);
    if (!lightmap) return;
    // Four bytes for each pixel, so 256 by 128 gives 131072. The cast in front makes the whole
    // product 64 bits wide.
    const Count bytes = Count(lightmap->width()) * lightmap->height() * 4;
    Pictures& pictures = m_lightmapSizes[{lightmap->height(), lightmap->width()}];
    ++pictures.count;
    pictures.bytes += bytes;
    m_lightmapBytes += bytes;
}

void KV_LevelStatistics::addLight(const KV_LevelEntityRadiosityLight& light) {
    const KV_Polygon* const polygon = light.getRadiosityPolygon();
    const float area = polygon ? static_cast<float>(polygon->calcArea()) : 0;
    const unsigned char color[] = {light.getColor().r, light.getColor().g, light.getColor().b};
    // The sum is cut to a whole number after each light, not once at the end. With 10 so far,
    // color 255, intensity 0.5 and area 0.01 add 1.275, and 11 remains. A light without a polygon
    // has area 0 and adds nothing.
    for (int i = 0; i < 3; ++i)
        m_energy[i] =
            std::trunc(static_cast<float>(m_energy[i]) + float(color[i]) * light.getIntensity() * area);
}

void KV_LevelStatistics::classifySurfaceFlags(const KV_Material* material,
                                              const KV_MeshProperties& properties, bool& noCollision,
                                              bool& notRendered) {
    // The mesh sets both flags first, and the material can only turn them on, never off. Without a
    // surface record the mesh decides alone.
    noCollision = !properties.collisions;
    notRendered = properties.doNotRender;
    const X_SharedDBSurfaceMaterial* const surface =
        material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
    if (!surface) return;
    notRendered = notRendered || !surface->drawPolygons();
    // One kind of collision is enough to make the surface collide, and letting small projectiles
    // penetrate counts as one.
    noCollision = noCollision || !(surface->bigProjectileCollides() || surface->cameraCollides() ||
                                   surface->genericCollides() || surface->playerCollides() ||
                                   surface->smallProjectileCollides() ||
                                   surface->smallProjectilePenetrates() || surface->enemyCollides());
}
