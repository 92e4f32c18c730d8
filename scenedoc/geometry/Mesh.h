#pragma once

#include "bedrock/List.h"
#include "outside/maths/Interval2.h"
#include "scenedoc/animation/Animation.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"
#include "scenedoc/entities/MeshProperties.h"
#include "scenedoc/entities/TriggerProperties.h"
#include "scenedoc/geometry/BSPTree.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Vertex.h"

#include <deque>
#include <map>
#include <memory>
#include <numbers>
#include <set>
#include <utility>
#include <vector>

class KV_VertexIndex;

// The editable mesh of a level: rooms, static and moving geometry, trigger volumes. It owns its vertices,
// which edges name by index, and its polygons, whose addresses stay.
//
// Mesh.cpp holds the model, MeshRecord.cpp its stored form, MeshTransform.cpp placement, bounds, ray test,
// MeshWelding.cpp welding, MeshPlanes.cpp moving planes, MeshPlaneMatching.cpp snapping and matching them,
// MeshEditing.cpp lofting, joining, MeshConnectivity.cpp separation, MeshNormals.cpp vertex normals.
class KV_Mesh : public KV_LevelEntity, public KV_MeshInterface, public KV_AnimationInterface {
public:
    static constexpr int KAVRO_MESH_VERSION = 9;
    static bool m_bRenderTriangles;

    static constexpr double SnapStep = 0.0125; // the finest grid, onto which planes and vertices are brought
    // Angles, in radians, up to which planes count as having one direction, and lines as parallel.
    static constexpr double SameDirection = std::numbers::pi / 180, Parallel = SameDirection / 10;

    explicit KV_Mesh(KV_Document* document);
    KV_Mesh(const KV_Mesh& other);
    KV_Mesh& operator=(const KV_Mesh& other);
    ~KV_Mesh() override;

    // --- entity
    KV_LevelEntity* clone() const override { return nullptr; }
    void acceptACVisitor(KV_AcyclicLevelVisitor&) override {}
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void add(KV_LevelEntity* child, bool keepWorldPlacement) override;
    void remove(KV_LevelEntity* child) override;
    bool onCanAdd(int) const override { return false; }
    void handleHierarchy(const M_Vector3d& parentPosition, const M_Matrix3d& parentRotation,
                         bool force) override;
    void changeSpaceExplicit(const M_Matrix4x3d& space) override;
    bool intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                      const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                      PolygonFilter skip) override;
    void invalidateObject(bool geometry) override;
    void invalidateMapping() override;
    void createFSM() override;

    // --- mesh interface
    void setDynamic(bool dynamic) override { m_bDynamic = dynamic; }
    bool isDynamic() const override { return m_bDynamic; }
    void makeDynamic(bool keepLit) override;
    void makeStatic() override;
    void setMeshProperties(const KV_MeshProperties& properties) override { m_meshProperties = properties; }
    const KV_MeshProperties& getMeshProperties() const override { return m_meshProperties; }
    void updateMaterialRefCounts(bool add) override;
    KV_Animation& animation() override { return m_animation; }
    const KV_Animation& animation() const override { return m_animation; }

    // --- model
    KV_Polygon* addPolygon();
    // Adds a finished one with three corners or more. It is seen from where they run clockwise; its picture
    // stands upright and fills a metre. Throws, and adds nothing, when they lie on one line.
    KV_Polygon* addFace(const std::vector<M_Vector3d>& ring, KV_Material* material = nullptr);
    KV_Vertex* addVertex();
    KV_Vertex* addVertex(const M_Vector3d& position);
    // The first vertex nearer than the tolerance, or a new one. It compares with all of them: who adds many
    // holds a KV_VertexIndex meanwhile.
    KV_Vertex* addVertexCheck(const M_Vector3d& position, double tolerance);
    KV_Vertex* addVertexCheckWorld(const M_Vector3d& worldPosition, double tolerance);
    KV_LevelEntityPolygonGroup* addNewPolygroup(const KV_LevelEntityPolygonGroup* prototype,
                                                bool withPolygons);
    bool isParentableNonRoom(KV_LevelEntity* entity);
    bool hasExits() const;
    std::vector<const KV_Polygon*> getExitList() const;
    R_StringI getNextExitName() const;
    KV_Polygon* findExit(const R_StringI& name) const;
    void texturize(KV_Material* material, bool fitTiles);
    void triangulizeAll(bool convexify);
    double getCellSize(double reach) const; // that suits a KV_PointGrid over the mesh
    // Who writes vertices or polygons directly calls it after that, or the mesh keeps its former bounds and
    // looks; transform() then places the corners in the world.
    void setGeometryDirty() {
        m_bGeometryDirty = m_bBSPDirty = true;
        invalidateBounds();
    }
    bool isTrigger() const { return m_pTriggerProperties != nullptr; }

    // --- placement, bounds
    void transform();
    void calculateBoundingBox() override;
    const M_Vector3d& getObjectBBoxMin() const { return updateBounds(), m_localBBoxMin; }
    const M_Vector3d& getObjectBBoxMax() const { return updateBounds(), m_localBBoxMax; }
    const M_Vector3d& getCenter() const { return updateBounds(), m_center; } // the mean of all corners
    void relocateCenter(double step);
    void scale(const M_Vector3d& factors, const M_Vector3d& pivot, const M_Matrix4x3d* frame);
    void mirror(const M_Plane3d& worldPlane, bool parentMirrored);

    // --- welding
    void temporaryCreateWeldGroupsAndWeldVertices(double groupTolerance, double weldTolerance,
                                                  CString& report);
    void createWeldGroups(double tolerance);
    void weldVertices(double tolerance, CString& report);
    M_Vector3d calculateVertexPosition(const KV_Vertex& vertex, double tolerance) const;
    void reworkVerticesWithoutWelding();
    // Leaves it to the caller to make triangles anew, after welding: of the narrowest faces nothing is left.
    void createVerticesInTJunctions(double tolerance);
    std::vector<KV_Polygon*> getNearbyPolygons(const KV_Vertex& vertex, double tolerance) const;

    // --- planes
    using PlaneGroups = std::vector<std::vector<M_Plane3d>>;
    // The group of each polygon, and whether it faces against the group's first plane.
    using PolygonPlanes = std::map<KV_Polygon*, std::pair<int, bool>>;
    // What has kept the plane of a polygon where it is, when the last move was refused.
    enum class Obstacle { None, Portal, Corner, ShortEdge, Polygon, BentNeighbour, BrokenNeighbour };
    Obstacle getObstacle() const { return m_obstacle; }
    bool movePolygonPlaneWorker(KV_Polygon* polygon, double distance, double step, bool rotate,
                                M_Matrix3d rotation, M_Vector3d pivot);
    bool rotatePolygonPlane(KV_Polygon* polygon, const M_Vector3d& axisStart, const M_Vector3d& axisEnd,
                            double angle, double step);
    bool checkEdgePlaneDeadlock(int vertex, const M_Vector3d& direction,
                                const std::vector<KV_Polygon*>& polygons) const;
    bool checkCoplanarVertices(int vertex, const std::vector<KV_Polygon*>& moved) const; // with boxes built
    static void s_matchPlanes(KV_Mesh* mesh, double tolerance, PlaneGroups& groups, PolygonPlanes& polygons);
    static void s_createFinalPlanes(const PlaneGroups& groups, std::vector<M_Plane3d>& finals);

    // --- editing
    void loftPolygon(KV_Polygon* polygon, double distance);
    void join(KV_Mesh* other);
    void copyPolygonsLocal(const R_DLList<KV_Polygon>& polygons, int vertexOffset);
    // Adds a copy of another mesh's polygon, brought over from another rigid frame. Its vertices, which are
    // here already, have these numbers. No portal or light stands for it.
    KV_Polygon* addCopy(const KV_Polygon& source, const std::vector<int>& vertices,
                        const M_Matrix4x3d& change);
    void buildFrom(KV_Mesh* source, const std::vector<KV_Polygon*>& polygons);
    bool deletePolygon(KV_Polygon* polygon); // false when it was the last one
    void removeUnusedVertices();             // which polygons that have gone leave behind
    void flipFaces();
    bool createBoundingBSP();
    // What the faces enclose, in world space, built when they have changed. Null when they enclose nothing.
    const KV_BSPTree* getBoundingBSP() {
        if (m_bBSPDirty) createBoundingBSP();
        return m_pBoundingBSP.get();
    }

    // --- connectivity
    bool edgesAreJumpable(const KV_Edge* a, const KV_Edge* b) const;
    bool separated(KV_Polygon* start, std::vector<KV_Polygon*>& reached, std::vector<KV_Polygon*>& rest);
    std::vector<std::vector<KV_Polygon*>> findPieces(); // each hangs together
    std::pair<KV_Mesh*, KV_Mesh*> separate(KV_Polygon* start, std::vector<KV_Polygon*>& first,
                                           std::vector<KV_Polygon*>& second, double step);
    bool exitHangs(const std::vector<M_Vector3d>& outline, std::vector<KV_Polygon*>& touched);
    // False, and gives the polygons around the gaps, when some edge runs along no other polygon's.
    bool connected(std::set<KV_Polygon*>* loose);
    // Those of the candidates that share no edge with any other polygon.
    std::set<KV_Polygon*> findFloatingFaces(const std::set<KV_Polygon*>& candidates);
    int deleteFloatingFaces(const std::set<KV_Polygon*>& candidates);

    // --- normals
    using VertexNormals = std::map<int, M_Vector3d>;
    std::set<KV_Polygon*> getAllPolysToSmooth(KV_Polygon* polygon, bool geometry) const;
    void calculateVertexNormals(std::map<KV_Polygon*, VertexNormals>& normals, bool geometry);
    void calculateVertexNormalsForTriangles(std::map<const KV_Triangle*, std::vector<M_Vector3d>>& normals);

    // --- data; tools read it directly
    std::deque<KV_Vertex> m_vertices;
    R_DLList<KV_Polygon> m_polygons;
    bool m_bGeometryDirty = true, m_bUVDirty = true, m_bLightingDirty = true, m_bBSPDirty = true;
    bool m_bFlipped = false;
    KV_Polygon* m_pLastHitPolygon = nullptr;
    KV_MeshProperties m_meshProperties;
    std::set<KV_LevelEntityPolygonGroup*> m_polygonGroups;
    bool m_bDynamic = false;
    std::unique_ptr<KV_TriggerProperties> m_pTriggerProperties;
    KV_Animation m_animation;

protected:
    KV_Mesh();

private:
    friend KV_VertexIndex;

    Obstacle movePlane(KV_Polygon* polygon, double distance, double step, bool rotate,
                       const M_Matrix3d& rotation, M_Vector3d pivot);
    // Brings a polygon, whose corners are there already, over from another rigid frame.
    static void s_reexpress(KV_Polygon& polygon, const M_Matrix4x3d& change);
    KV_Polygon* addCopy(const KV_Polygon& source); // without edges, and without its portal or light
    R_DLList<KV_Polygon>::iterator erase(R_DLList<KV_Polygon>::iterator polygon);

    M_Vector3d m_center, m_localBBoxMin, m_localBBoxMax;
    std::unique_ptr<KV_BSPTree> m_pBoundingBSP;
    // The vertices that are to become one, under the first of them; the others' entries are empty.
    std::vector<std::vector<int>> m_weldGroups;
    KV_VertexIndex* m_pVertexIndex = nullptr; // of whoever adds many
    Obstacle m_obstacle = Obstacle::None;
};

// A plane that is nearly axis-aligned becomes exactly so, and its point moves onto the grid of 0.0125.
void s_snapPlane(M_Vector3d& normal, M_Vector3d& point);
void s_snapVector(M_Vector3d& v, double step, double tolerance);
bool s_planesMatch(const M_Plane3d& a, const M_Plane3d& b, double angleTolerance, double distanceTolerance);
// Disjoint intervals in ascending order.
void s_subtractInterval(std::vector<M_Interval2Template<double>>& intervals,
                        const M_Interval2Template<double>& away);
