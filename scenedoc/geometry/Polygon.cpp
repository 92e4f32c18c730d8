/*
 * Manages the state a polygon shares with its surroundings: the counted lightmap in the document,
 * the groups, virtual node and exit destination that know of it, and the dirty flags of its mesh.
 * Assignment copies geometry and properties but not membership in groups, the virtual node or the
 * place, which the destructor undoes for this polygon alone. copyProperties takes over only the
 * properties, in the mesh's space or in world space. The remaining methods answer questions from
 * the material, the mesh and the groups.
 */
#include "scenedoc/geometry/Polygon.h"

#include "outside/commonstore/SharedDB.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <cfloat>

double KV_Polygon::s_dSplitTolerance = 0.0005;
double KV_Polygon::s_dEdgeThickness = 0.0001;
unsigned KV_Polygon::m_loadFeatures = 0x36DFF;
unsigned KV_Polygon::m_saveFeatures = 0x36DFF;
unsigned KV_Polygon::m_suiRunningDocIndex = 0;
unsigned KV_Polygon::s_uiTriangleIndex = 0;
bool KV_Polygon::s_bLightmapIDsAreValidAtLoadTime = true;

KV_Polygon::KV_Polygon(KV_Mesh* parent) : m_pParent(parent) {
    M_PlanarSpace3d& space = m_uvSpaces[0];
    if (parent) {
        if (const KV_Document* document = parent->getDocument()) {
            const double scale = document->getPreferences()->getDefaultUVScale();
            space.basis[0] *= scale;
            space.basis[1] *= scale;
            // The inverse is derived from the basis, so it has to follow the scaling.
            space.updateInverse();
        }
        parent->m_bUVDirty = true;
    }
    // An empty range: the first coordinate taken in replaces both limits.
    m_uvMin[0] = {FLT_MAX, FLT_MAX};
    m_uvMax[0] = {-FLT_MAX, -FLT_MAX};
}

KV_Polygon::KV_Polygon(const KV_Polygon& other) { *this = other; }

KV_Polygon& KV_Polygon::operator=(const KV_Polygon& other) {
    if (this == &other) return *this;
    // Counted before the old ones are let go: both may hold the same lightmap.
    other.referenceLightmap(true);
    // Has to come before the parent and mapping are overwritten, because they say which lightmap
    // in which document is released.
    referenceLightmap(false);

    m_pExitDestination = other.m_pExitDestination;
    m_exitDestinationIndex = other.m_exitDestinationIndex;
    m_vertices = other.m_vertices;
    m_normal = other.m_normal;
    m_worldNormal = other.m_worldNormal;
    m_referenceNormal = other.m_referenceNormal;
    m_pointOnPlane = other.m_pointOnPlane;
    m_numVertices = other.m_numVertices;
    m_iUserValue = other.m_iUserValue;
    m_pParent = other.m_pParent;
    m_triangles = other.m_triangles;
    // The copied triangles still name the other polygon as their parent, and so do the edges
    // below.
    for (KV_Triangle& triangle : m_triangles) triangle.setParent(this);
    m_edges = other.m_edges;
    for (KV_Edge& edge : m_edges) edge.setParent(this);
    m_ngons = other.m_ngons;
    m_sharedEdgePolygons = other.m_sharedEdgePolygons;
    m_bSelected = other.m_bSelected;
    m_bToolFlagA = other.m_bToolFlagA;
    m_bToolFlagB = other.m_bToolFlagB;
    m_bTrianglesDirty = other.m_bTrianglesDirty;
    m_bUVRangesValid = other.m_bUVRangesValid;
    m_bUVDirty = other.m_bUVDirty;
    m_bLightingDirty = other.m_bLightingDirty;
    m_pAdditionalPoint = other.m_pAdditionalPoint;
    m_material = other.m_material;
    m_lightmapMapping = other.m_lightmapMapping;
    m_index = other.m_index;
    std::copy_n(other.m_bounds, 3, m_bounds);
    m_toolWord = other.m_toolWord;
    m_toolIndexA = other.m_toolIndexA;
    m_toolIndexB = other.m_toolIndexB;
    m_uvMin = other.m_uvMin;
    m_uvMax = other.m_uvMax;
    m_uvSpaces = other.m_uvSpaces;
    m_type = other.m_type;
    m_name = other.m_name;
    m_pRenderMaterial = other.m_pRenderMaterial;
    std::copy_n(other.m_pRenderTextures, 4, m_pRenderTextures);
    return *this;
}

// The loop over the groups ends only because removePolygon also takes the group out of m_groups.
// It starts from begin() each time, as the removal changes the set.
KV_Polygon::~KV_Polygon() {
    while (!m_groups.empty()) (*m_groups.begin())->removePolygon(this);
    if (m_pVirtualNode) m_pVirtualNode->polygonRemoved(this);
    // The slot may have been given to another polygon since, and must then be left alone.
    if (m_place && *m_place == this) *m_place = nullptr;
    if (m_exitDestinationIndex != NON_EXIT_INDEX)
        KV_ExitDestinationPointerDeserializer::instance()->forget(this);
    // Reaches the pool through the parent mesh and its document, so both must still exist when a
    // polygon is destroyed.
    referenceLightmap(false);
}

// Adding and releasing must see the same parent and mapping, or the counts drift apart. Without a
// parent, a document or a valid lightmap nothing is counted.
void KV_Polygon::referenceLightmap(bool add) const {
    // Another document's lightmap is not counted here.
    if (!m_pParent || !m_pParent->getDocument() || !m_lightmapMapping.isLightmapValid()) return;
    KV_LightmapPoolInterface* lightmaps = m_pParent->getDocument()->accessLightmaps();
    if (add)
        lightmaps->referenceLightmap(m_lightmapMapping.getLightmapID());
    else
        lightmaps->dereferenceLightmap(m_lightmapMapping.getLightmapID());
}

// Corners, triangles, edges and the lightmap mapping stay as they are, so no lightmap count
// changes. With local false the source needs a parent mesh, whose transform takes the values to
// world space.
void KV_Polygon::copyProperties(const KV_Polygon* source, bool local) {
    const KV_Mesh* mesh = source->m_pParent;
    m_normal = local ? source->m_normal : source->m_worldNormal;
    if (local) m_worldNormal = source->m_worldNormal;

    setMaterial(source->getMaterial()); // before the texture spaces, of which it adds or removes one
    m_uvSpaces = source->m_uvSpaces;
    m_uvMin = source->m_uvMin;
    m_uvMax = source->m_uvMax;
    if (!local)
        for (auto& [id, space] : m_uvSpaces) {
            space.transform(mesh->getWorldRotation());
            // The origin is a point and needs the whole transform, not just the rotation.
            space.origin = mesh->worldTransform(space.origin);
        }
    setUVDirty();

    m_type = source->m_type;
    m_pExitDestination = source->m_pExitDestination;
    m_exitDestinationIndex = source->m_exitDestinationIndex;
    m_index = source->m_index;
    m_iUserValue = source->m_iUserValue;
    m_numVertices = source->m_numVertices;
    m_pointOnPlane = local ? source->m_pointOnPlane : mesh->worldTransform(source->m_pointOnPlane);
    m_referenceNormal =
        local ? source->m_referenceNormal : source->m_referenceNormal * mesh->getWorldRotation();
}

void KV_Polygon::adjustPlane(const M_Vector3d& normal, const M_Vector3d& point) {
    // A reference normal that equals the plane's normal follows it, while one set differently is
    // kept. The comparison must come before m_normal changes.
    if (m_referenceNormal == m_normal) m_referenceNormal = normal;
    m_normal = normal;
    m_pointOnPlane = point;
}

// Texture space 2 is present only for materials with a light layer; setting null leaves the spaces
// alone. Setting the same material again returns early and marks nothing dirty.
void KV_Polygon::setMaterial(KV_Material* material) {
    if (material == m_material.get()) return;
    m_material.set(material);
    if (material) {
        if (material->hasLightLayer())
            addUVSpace(2);
        else
            deleteUVSpace(2);
    }
    m_bLightingDirty = true;
    if (m_pParent) m_pParent->m_bLightingDirty = true;
    setUVDirty();
}

// Dynamic meshes are lit only if their properties ask for lightmaps. A material without a surface
// entry counts as drawn.
bool KV_Polygon::needsToBeLit() const {
    if (!getMaterial() || m_type != PT_SOLID || !m_pParent->isVisible()) return false;
    if (m_pParent->isDynamic() && !m_pParent->getMeshProperties().useLightmaps) return false;
    const X_SharedDBSurfaceMaterial* surface = getMaterial()->getX_SharedDBSurfaceMaterial();
    return !surface || surface->drawPolygons();
}

// One smooth group is enough; a polygon in no group is not smoothed.
bool KV_Polygon::isSmoothed() const {
    return std::any_of(m_groups.begin(), m_groups.end(),
                       [](const KV_LevelEntityPolygonGroup* group) { return group->isSmooth(); });
}

bool KV_Polygon::isFrozenLightmap() const {
    return std::any_of(m_groups.begin(), m_groups.end(),
                       [](const KV_LevelEntityPolygonGroup* group) { return group->isFreezeLightmaps(); });
}

// Null if there is no virtual node or it is of another kind.
KV_LevelEntityRadiosityLight* KV_Polygon::getRadiosityLight() const {
    return dynamic_cast<KV_LevelEntityRadiosityLight*>(m_pVirtualNode);
}
