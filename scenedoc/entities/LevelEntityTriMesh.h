/*
 * Declares a mesh entity that owns its vertices and triangles and joins the level entity, mesh and
 * animation interfaces. Writers fill the geometry through the access methods, while readers use
 * the const getters and the bounds, which are brought up to date on demand. The dirty flag tells
 * users of the geometry that it has changed, and setGeometryDirty is the way to lower it again.
 * The lightmap id and its reference flag form a pair that decides what the destructor releases.
 */
#pragma once

#include "bedrock/String.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"
#include "scenedoc/entities/MeshProperties.h"
#include "scenedoc/geometry/TMVertex.h"
#include "scenedoc/materials/LightmapMapping.h"

#include <vector>

// An imported triangle mesh.
class KV_LevelEntityTriMesh : public KV_LevelEntity, public KV_MeshInterface, public KV_AnimationInterface {
public:
    static constexpr int KAVRO_LVL_ENTITY_TRIMESH_VERSION = 3;

    KV_LevelEntityTriMesh();
    KV_LevelEntityTriMesh(
        const KV_LevelEntityTriMesh& other); // without the geometry, which assignment copies
    KV_LevelEntityTriMesh& operator=(const KV_LevelEntityTriMesh& other);
    ~KV_LevelEntityTriMesh() override;

    const R_StringI& getSourceFileName() const { return m_sourceFileName; }
    void setSourceFileName(const R_StringI& name) { m_sourceFileName = name; }
    const R_StringI& getSourceObjectName() const { return m_sourceObjectName; }
    void setSourceObjectName(const R_StringI& name) { m_sourceObjectName = name; }
    const std::vector<KV_TMVertex>& getVertices() const { return m_vertices; }
    // Bounds are invalidated when the reference is handed out, not when it is written through.
    // Keeping it and writing after the bounds have been computed again would leave them stale.
    std::vector<KV_TMVertex>& accessVertices() { // for writing at once
        invalidateBounds();
        return m_vertices;
    }
    const std::vector<KV_TMTriangle>& getTriangles() const { return m_triangles; }
    // Leaves bounds and dirty flag alone, since the box depends on vertices only; a caller that
    // changes triangles has to mark the geometry itself.
    std::vector<KV_TMTriangle>& accessTriangles() { return m_triangles; }
    bool isGeometryDirty() const { return m_bGeometryDirty; }
    void setGeometryDirty(bool dirty) { m_bGeometryDirty = dirty; }
    std::uint32_t getLightmapID() const { return m_lightmapID; }
    // Stores the id of a lightmap that the caller has referenced; the mesh lets it go when it dies.
    void setLightmapID(std::uint32_t id) {
        // The flag set here makes the destructor and assignment release this id, so passing one
        // without a reference behind it would release somebody else's.
        m_lightmapID = id;
        m_bLightmapReferenced = true;
    }
    const KV_TMTriangle* getLastHitTriangle() const;
    // The comma operator runs updateBounds first, so the returned corner is current; the reference
    // shows later recalculations too.
    const M_Vector3d& getObjectBBoxMin() const { return updateBounds(), m_objectBBoxMin; }
    const M_Vector3d& getObjectBBoxMax() const { return updateBounds(), m_objectBBoxMax; }
    void calculateBoundingBox() override;
    void discardGeometry(bool keepTriangles);

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int typeId) const override;
    void changeSpaceExplicit(const M_Matrix4x3d& space) override;
    bool intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                      const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                      PolygonFilter skip) override;
    void invalidateObject(bool geometry) override;
    // Texture mapping counts as geometry, so a change to it raises the dirty flag as well.
    void invalidateMapping() override { invalidateObject(true); }
    void createFSM() override;

    // Changes neither animation, state machine nor properties; makeDynamic and makeStatic do the
    // full conversion.
    void setDynamic(bool dynamic) override { m_bDynamic = dynamic; }
    bool isDynamic() const override { return m_bDynamic; }
    void makeDynamic(bool keepLightmaps) override;
    void makeStatic() override;
    void setMeshProperties(const KV_MeshProperties& properties) override { m_meshProperties = properties; }
    const KV_MeshProperties& getMeshProperties() const override { return m_meshProperties; }
    void updateMaterialRefCounts(bool add) override;
    KV_Animation& animation() override { return m_animation; }
    const KV_Animation& animation() const override { return m_animation; }

private:
    void referenceLightmap(std::uint32_t id);
    void dereferenceLightmap();

    M_Vector3d m_objectBBoxMin, m_objectBBoxMax;
    KV_MeshProperties m_meshProperties;
    R_StringI m_sourceFileName, m_sourceObjectName;
    // Starts dirty, so that new geometry is never taken for already processed.
    bool m_bDynamic = false, m_bGeometryDirty = true;
    KV_Animation m_animation;
    std::vector<KV_TMVertex> m_vertices;
    std::vector<KV_TMTriangle> m_triangles;
    std::uint32_t m_lightmapID = KV_LightmapMapping::NoLightmap;
    bool m_bLightmapReferenced = false; // not while the id is another document's
    int m_lastHitTriangle = -1;
};
