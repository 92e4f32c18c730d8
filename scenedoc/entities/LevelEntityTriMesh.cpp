/*
 * Keeps a triangle mesh's geometry, source names, mesh properties, animation and lightmap
 * reference, and saves, loads, moves and ray-tests them. Vertices lie in the mesh's own space and
 * triangles index into them, so the world box and world hits are derived through the entity's
 * transform. Changes to geometry raise m_bGeometryDirty and invalidate the bounds, which are
 * computed again later. The static or dynamic state decides whether the animation is stored and
 * whether the state machine gets its extra handlers. A lightmap is released only while
 * m_bLightmapReferenced is set, so each way of setting the id has to keep that flag in step.
 */
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>

KV_LevelEntityTriMesh::KV_LevelEntityTriMesh() : KV_LevelEntity(KV_TYPE_TRI_MESH, KV_PICTURE_TRI_MESH) {}

KV_LevelEntityTriMesh::KV_LevelEntityTriMesh(const KV_LevelEntityTriMesh& other)
    : KV_LevelEntity(other), m_meshProperties(other.m_meshProperties),
      m_sourceFileName(other.m_sourceFileName), m_sourceObjectName(other.m_sourceObjectName),
      m_bDynamic(other.m_bDynamic), m_animation(other.m_animation) {
    // The id is not simply copied: this mesh must take a reference of its own, or its destructor
    // would have none to give back.
    referenceLightmap(other.m_lightmapID);
    createRenderer(&KV_EntityRendererFactory::createTriMeshRenderer);
}

KV_LevelEntityTriMesh& KV_LevelEntityTriMesh::operator=(const KV_LevelEntityTriMesh& other) {
    // Assigning to itself would release the lightmap first and then ask the pool for the same one
    // again.
    if (this == &other) return *this;
    // Must come before referenceLightmap below, which overwrites both the id and the flag that say
    // what to release.
    dereferenceLightmap();
    KV_LevelEntity::operator=(other);
    m_meshProperties = other.m_meshProperties;
    m_sourceFileName = other.m_sourceFileName;
    m_sourceObjectName = other.m_sourceObjectName;
    m_bDynamic = other.m_bDynamic;
    m_bGeometryDirty = true;
    m_animation = other.m_animation;
    m_vertices = other.m_vertices;
    m_triangles = other.m_triangles;
    // A triangle keeps a link to its mesh, so the copies have to be pointed at this one instead of
    // the source.
    for (KV_TMTriangle& triangle : m_triangles) triangle.setParent(this);
    referenceLightmap(other.m_lightmapID);
    m_lastHitTriangle = other.m_lastHitTriangle;
    return *this;
}

KV_LevelEntityTriMesh::~KV_LevelEntityTriMesh() { dereferenceLightmap(); }

// Goes through the copy constructor, so the clone has no vertices or triangles until the original
// is assigned to it.
KV_LevelEntity* KV_LevelEntityTriMesh::clone() const { return R_new<KV_LevelEntityTriMesh>(*this); }

// A lightmap that the document does not have is none.
void KV_LevelEntityTriMesh::referenceLightmap(std::uint32_t id) {
    KV_LightmapPoolInterface* pool = getDocument() ? getDocument()->accessLightmaps() : nullptr;
    // Without a document, or with an id its pool does not know, the mesh ends up with NoLightmap
    // and no reference. An earlier reference is not released here; assignment does that
    // beforehand.
    m_bLightmapReferenced = pool && pool->getLightmap(id);
    m_lightmapID = m_bLightmapReferenced ? id : KV_LightmapMapping::NoLightmap;
    if (m_bLightmapReferenced) pool->referenceLightmap(id);
}

void KV_LevelEntityTriMesh::dereferenceLightmap() {
    if (m_bLightmapReferenced && getDocument())
        getDocument()->accessLightmaps()->dereferenceLightmap(m_lightmapID);
    // The id stays as it was; clearing the flag is what makes a second call harmless.
    m_bLightmapReferenced = false;
}

bool KV_LevelEntityTriMesh::onCanAdd(int typeId) const { return KV_isPlaceable(typeId); }

const KV_TMTriangle* KV_LevelEntityTriMesh::getLastHitTriangle() const {
    // The hit is remembered as an index, so it survives reallocation of the triangles. It is -1
    // before the first hit and may lie past the end once the list has shrunk; both give null.
    const bool known = m_lastHitTriangle >= 0 && m_lastHitTriangle < static_cast<int>(m_triangles.size());
    return known ? &m_triangles[m_lastHitTriangle] : nullptr;
}

void KV_LevelEntityTriMesh::discardGeometry(bool keepTriangles) {
    // Swapping with an empty vector gives the memory back, which clear() need not do. Triangles
    // that are kept then index vertices that are gone, which is why intersectRay tests for an
    // empty vertex list first.
    std::vector<KV_TMVertex>().swap(m_vertices);
    if (!keepTriangles) std::vector<KV_TMTriangle>().swap(m_triangles);
    m_bGeometryDirty = true;
    invalidateBounds();
    createRenderer(&KV_EntityRendererFactory::createTriMeshRenderer);
}

void KV_LevelEntityTriMesh::updateMaterialRefCounts(bool add) {
    // Counts one use per triangle, so a material on 12 triangles gets 12 uses. Adding and removing
    // balance only if triangles and materials are the same at both calls.
    for (const KV_TMTriangle& triangle : m_triangles) {
        KV_Material* material = triangle.getMaterial();
        if (!material) continue;
        if (add)
            material->addUse();
        else
            material->removeUse();
    }
}

// Record

void KV_LevelEntityTriMesh::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_TRIMESH_VERSION);
    m_meshProperties.save(file);
    // The dynamic flag goes before the animations because the loader needs it to know whether any
    // follow. The order here must match loadEntitySpecificData.
    file << m_sourceFileName << m_sourceObjectName << m_bDynamic;
    if (m_bDynamic) m_animation.saveAnimations(file);
    file << static_cast<unsigned>(m_vertices.size());
    for (const KV_TMVertex& vertex : m_vertices) vertex.save(file);
    file << static_cast<unsigned>(m_triangles.size());
    for (const KV_TMTriangle& triangle : m_triangles) triangle.save(file);
    file << R_ULong(m_lightmapID);
    file.closeChunk();
}

void KV_LevelEntityTriMesh::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_TRIMESH_VERSION);
    // Passes the current properties version, 6, rather than this record's own: anything above 5
    // makes the properties read a chunk of their own.
    m_meshProperties.load(data, KV_MeshProperties::KAVRO_LVL_MESHPROPERTIES_VERSION);
    data >> m_sourceFileName >> m_sourceObjectName >> m_bDynamic;
    if (m_bDynamic) {
        m_animation.loadAnimations(data);
        m_meshProperties.setAndCheckPhysicalMaterial();
    } else {
        // Loading the properties fills in a default physical material when none was stored, so a
        // static mesh has to clear it afterwards.
        m_meshProperties.physicalMaterial.clear();
        m_animation.setCurrentKeyframe("");
    }

    // Each element is a chunk of its own, with a header of 13 bytes: more cannot follow.
    constexpr unsigned smallestElement = 13;
    m_vertices.assign(data.readCount<unsigned>(smallestElement), {});
    for (KV_TMVertex& vertex : m_vertices) vertex.load(data);
    m_triangles.assign(data.readCount<unsigned>(smallestElement), {});
    for (KV_TMTriangle& triangle : m_triangles) {
        triangle.setParent(this);
        triangle.load(data);
    }

    R_ULong lightmap;
    data >> lightmap;
    // When ids are not valid yet, the number is stored without a reference, and this branch leaves
    // the flag alone so that no foreign lightmap gets released.
    if (KV_Polygon::s_bLightmapIDsAreValidAtLoadTime)
        referenceLightmap(lightmap);
    else
        m_lightmapID = lightmap; // the reader gives it a new one

    // Older static meshes lack later settings. Version 1 gets both adjustments; version 2 gets
    // only the second, where bullet and character collisions take the value of the general
    // collision flag.
    if (!m_bDynamic && data.getVersion() < 2) accessGeneralProperties()->gameplayCritical = true;
    if (!m_bDynamic && data.getVersion() < 3) m_meshProperties.initStaticMeshCollisionFlags();
}

// Placement and picking

void KV_LevelEntityTriMesh::calculateBoundingBox() {
    clearBoundingBox(m_bboxMin, m_bboxMax);
    clearBoundingBox(m_objectBBoxMin, m_objectBBoxMax);
    // The radius is measured from the mesh's own origin, not from the middle of the box: a single
    // vertex at (3, 4, 0) gives 5. Without vertices it is 0 and the boxes stay cleared.
    double radius = 0;
    for (const KV_TMVertex& vertex : m_vertices) {
        checkBoundingBox(worldTransform(vertex.m_position), m_bboxMin, m_bboxMax);
        checkBoundingBox(vertex.m_position, m_objectBBoxMin, m_objectBBoxMax);
        radius = std::max(radius, vertex.m_position.length());
    }
    m_boundingRadius = static_cast<float>(radius);
}

void KV_LevelEntityTriMesh::changeSpaceExplicit(const M_Matrix4x3d& space) {
    const M_Matrix4x3d old(getRotation(), getPosition());
    // Takes a vertex from the old space to the world and then into the new one, so nothing moves
    // in the world. With the position going from x = 10 to x = 4 and no rotation, a vertex at x =
    // 1 becomes 7, and both give 11.
    const M_Matrix4x3d change = old * inverse(space);
    for (KV_TMVertex& vertex : m_vertices) {
        vertex.m_position *= change;
        vertex.m_normal *= change.rotation;
    }
    // The geometry has moved the other way in the mesh's own space: each keyframe takes that back first.
    if (m_bDynamic)
        moveKeyframes([&](const std::string&, const M_Matrix4x3d& keyframe) {
            return space * inverse(old) * keyframe;
        });
    invalidateBounds();
    KV_LevelEntity::changeSpaceExplicit(space);
    handleOwnHierarchy();
}

bool KV_LevelEntityTriMesh::intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                                         const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                                         PolygonFilter skip) {
    double toVolume;
    // The distance passed in is the farthest hit of interest, so a bounding volume beyond it
    // spares the test of every triangle.
    if (!isVisible() || m_vertices.empty() ||
        !rayToBoundingVolume(&toVolume, origin, direction, inObjectSpace) || toVolume > distance)
        return false;
    const M_Vector3d from = inObjectSpace ? origin : worldToObject(origin);
    const M_Vector3d along = inObjectSpace ? direction : vectorWorldToObject(direction);

    bool found = false;
    for (std::size_t i = 0; i < m_triangles.size(); ++i) {
        const KV_TMTriangle& triangle = m_triangles[i];
        if (skip && skip(nullptr, triangle.getMaterial(), m_bDynamic)) continue;
        const M_Vector3d& corner = m_vertices[triangle.m_vertices[0]].m_position;
        const M_Vector3d edge1 = m_vertices[triangle.m_vertices[1]].m_position - corner;
        const M_Vector3d edge2 = m_vertices[triangle.m_vertices[2]].m_position - corner;

        // The corner's distances along both edges (u, v) and along the ray (t), by Cramer's rule.
        const M_Vector3d p = along ^ edge2;
        const double determinant = edge1.dot(p);
        // With culling, a negative determinant marks a triangle seen from behind and fails too;
        // without it, only rays nearly parallel to the plane do. For corners (0,0,0), (1,0,0),
        // (0,1,0), a ray along -z gives 1 and one along +z gives -1. From (0.25, 0.25, 2) along
        // -z, u and v are 0.25 and t is 2.
        if ((cullBackFaces ? determinant : std::abs(determinant)) < 1e-6) continue;
        const M_Vector3d toOrigin = from - corner;
        const double u = toOrigin.dot(p) / determinant;
        if (u < 0 || u > 1) continue;
        const M_Vector3d q = toOrigin ^ edge1;
        const double v = along.dot(q) / determinant;
        if (v < 0 || u + v > 1) continue;
        const double t = edge2.dot(q) / determinant;
        if (t <= 0 || t >= distance) continue;

        // Narrowing the limit makes a later triangle count only if it is strictly nearer, so of
        // two at equal distance the first stays.
        distance = t;
        hit = corner + edge1 * u + edge2 * v;
        m_lastHitTriangle = static_cast<int>(i);
        found = true;
    }
    if (found && !inObjectSpace) hit = worldTransform(hit);
    return found;
}

void KV_LevelEntityTriMesh::invalidateObject(bool geometry) {
    if (geometry) m_bGeometryDirty = true;
    KV_LevelEntity::invalidateObject(geometry);
}

// Static and dynamic

void KV_LevelEntityTriMesh::createFSM() {
    KV_LevelEntity::createFSM();
    // The base state machine is made for static meshes as well; only these handlers depend on the
    // flag.
    if (!m_bDynamic) return;
    for (const char* name :
         {"DO_MovedToInvalidPosition", "DO_MovedToInvalidPositionEnds", "DO_BulletCollides", "DO_OnDeath"})
        accessFSM()->createMessageHandler(name);
}

void KV_LevelEntityTriMesh::makeDynamic(bool keepLightmaps) {
    // Has to be set before createFSM, which adds the dynamic handlers only if it finds the flag.
    m_bDynamic = true;
    m_animation.makeDynamic(this);
    m_meshProperties.useLightmaps = keepLightmaps;
    m_meshProperties.setDefaultPhysicalMaterial();
    createFSM();
    invalidateObject(true);
}

void KV_LevelEntityTriMesh::makeStatic() {
    // The animation is converted while the mesh still counts as dynamic. The lightmap switch and
    // physical material set by makeDynamic are not put back here.
    m_animation.makeStatic(this);
    m_bDynamic = false;
    deleteFSM();
    invalidateObject(true);
}
