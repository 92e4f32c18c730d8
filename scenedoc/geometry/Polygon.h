#pragma once

#include "bedrock/List.h"
#include "bedrock/String.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Plane3.h"
#include "outside/maths/Range.h"
#include "outside/maths/Vector2.h"
#include "platform/clipper/Clipper.h"
#include "scenedoc/entities/Reference.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Ngon.h"
#include "scenedoc/geometry/Triangle.h"
#include "scenedoc/materials/LightmapMapping.h"
#include "scenedoc/materials/MaterialUse.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class KV_EdgesAtVertices;
class KV_LevelEntityPolygonGroup;
class KV_LevelEntityPortal;
class KV_LevelEntityRadiosityLight;
class KV_Mesh;
class KV_RenderMaterial;
class KV_RenderTexture;
class KV_Vertex;
class KV_VirtualNode;

// One face of a mesh: a planar ring of edges, holes included, with its texture spaces, material, lightmap and
// render triangles. In a room it may be an exit to a polygon of another room.
//
// Seen from the front, where the normal points, the ring runs clockwise and its holes the other way.
//
// Polygon.cpp holds the model, PolygonRecord.cpp its stored form, PolygonQueries.cpp the geometric questions,
// PolygonMapping.cpp the texture spaces, PolygonRing.cpp ring repair, PolygonTriangulation.cpp triangulation,
// PolygonExits.cpp exits, PolygonSplitting.cpp cutting and clipping, PolygonDump.cpp the debug dump.
class KV_Polygon {
public:
    enum Type { PT_SOLID, PT_ADD, PT_MUL, PT_ALPHAMAP, PT_EXIT, PT_PHONG, PT_ENVMAP };

    static constexpr int NON_EXIT_INDEX = -1;
    static constexpr int KAVRO_POLYGON_VERSION = 3;
    static double s_dSplitTolerance; // 0.0005
    static double s_dEdgeThickness;  // 0.0001: half the width of an edge
    static unsigned m_loadFeatures, m_saveFeatures;
    static unsigned m_suiRunningDocIndex, s_uiTriangleIndex;
    // Cleared while foreign data is read, whose lightmap ids mean nothing in this document.
    static bool s_bLightmapIDsAreValidAtLoadTime;

    explicit KV_Polygon(KV_Mesh* parent = nullptr);
    // A copy counts its material and its lightmap. It belongs to no polygon group, and no portal or light
    // stands for it: those know one polygon only. Its edges and triangles name it as their parent.
    KV_Polygon(const KV_Polygon& other);
    KV_Polygon& operator=(const KV_Polygon& other);
    ~KV_Polygon();

    // --- model
    void copyProperties(const KV_Polygon* source, bool local);
    void copyPropertiesLocal(const KV_Polygon* source) { copyProperties(source, true); }
    KV_Mesh* accessParent() { return m_pParent; }
    KV_Mesh* getParent() const { return m_pParent; }
    void setParent(KV_Mesh* parent) { m_pParent = parent; }
    int numVertices() const { return m_numVertices; }
    void select() { m_bSelected = true; }
    void deSelect() { m_bSelected = false; }
    bool selected() const { return m_bSelected; }
    void setAdditionalPoint(M_Vector3d* point) { m_pAdditionalPoint = point; }
    KV_RenderMaterial* getRenderMaterial() const { return m_pRenderMaterial; }
    void setRenderMaterial(KV_RenderMaterial* material) { m_pRenderMaterial = material; }
    KV_RenderTexture* getRenderTexture(int slot) const { return m_pRenderTextures[slot]; }
    void setRenderTexture(int slot, KV_RenderTexture* texture) { m_pRenderTextures[slot] = texture; }
    M_Plane3d getPlane() const { return {m_normal, m_pointOnPlane}; }
    // Moves the plane a little, onto the grid or onto that of its neighbours. The direction of plain moves
    // goes along while it is the normal.
    void adjustPlane(const M_Vector3d& normal, const M_Vector3d& point);
    const M_Vector3d& getPointOnPlane() const { return m_pointOnPlane; }
    KV_Material* getMaterial() const { return m_material.get(); }
    void setMaterial(KV_Material* material);
    bool needsToBeLit() const;
    bool isSmoothed() const;
    bool isFrozenLightmap() const;
    void referenceLightmap(bool add) const; // counts this use of it, or takes it back
    KV_LevelEntityRadiosityLight* getRadiosityLight() const;
    bool isLight() const { return getRadiosityLight() != nullptr; }

    // --- record
    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    // --- queries; points are in the mesh's space unless `local` is false
    bool pointInPoly(const M_Vector3d& point, bool local) const; // edges count as outside
    bool pointSkinsPolygon(const M_Vector3d& point) const;       // at a corner or on an edge
    bool vertexIsInPolygon(const M_Vector3d& point) const;       // inside, border included
    bool rangeIntersects(const M_Vector3d& a, const M_Vector3d& b) const;
    bool edgeRunsInPolygon(const M_Vector3d& start, const M_Vector3d& second) const;
    bool intersectPlane(M_Vector3d& out, const M_Vector3d& direction, const M_Vector3d& origin, double* t,
                        bool local) const;
    bool polygonIntersects(const KV_Polygon* other) const;
    bool sharesEdges(const KV_Polygon* other) const;
    bool edgeIsInPolygon(const KV_Edge* edge) const;
    bool edgeConnectsToPolygon(const KV_Edge* edge) const;
    bool findCommonEdgeSegment(const KV_Polygon* other, M_Vector3d& a, M_Vector3d& b) const;
    KV_Edge* findSelectedEdge(const M_Vector3d& worldPoint);
    KV_Vertex* findFarthestVertex(const KV_Vertex* from) const;
    void project(M_Vector3d& point) const;
    static void projectGeneral(M_Vector3d& point, const M_Vector3d& normal, const M_Vector3d& onPlane);
    void projectAlong(M_Vector3d& point, const M_Vector3d& direction) const;
    static void projectAlongGeneral(M_Vector3d& point, const M_Vector3d& direction, const M_Vector3d& normal,
                                    const M_Vector3d& onPlane);
    double distLocal(const M_Vector3d& point) const;
    double calcArea() const;
    void getCenter(M_Vector3d& world) const;
    double lengthAlong(const M_Vector3d& direction) const;
    bool linear() const;
    static double angle(const M_Vector3d& a, const M_Vector3d& b, bool normalized);
    void buildBoundingBox(bool local);
    bool bbIntersect(const KV_Polygon* other) const;     // needs both boxes built
    bool sharesEdgeSpace(const KV_Polygon* other) const; // like the next two
    bool neighbor(const KV_Polygon* other) const;
    bool jumpable(const KV_Polygon* other) const; // in MeshConnectivity.cpp
    void updateNormal();
    void updatePointOnPlane();
    bool coplanar(const KV_Polygon* other) const;

    // --- texture spaces: 0 is the base space and always there, 2 belongs to a material with a light layer
    const M_PlanarSpace3d& getUVSpace(int id) const; // space 0 when there is none of that id
    M_PlanarSpace3d& editUVSpace(int id);
    bool hasUVSpace(int id) const { return m_uvSpaces.count(id) != 0; }
    void addUVSpace(int id);
    void deleteUVSpace(int id);
    int getUVSpaceID() const;         // the one that is shown
    M_PlanarSpace3d getSpace() const; // the polygon's own two dimensions, in texture units
    M_PlanarSpace3d getFrame() const; // the same in units of distance, whatever the texture
    static M_PlanarSpace3d s_frameOf(const M_Vector3d& normal, const M_Vector3d& pointOnPlane);
    void planarMap(const M_PlanarSpace3d& worldSpace);
    void calculateUVCoordinates();
    void setUVDirty(); // the mesh too

    // --- ring
    KV_Vertex* addVertex();
    KV_Vertex* addVertex(const M_Vector3d& position);
    KV_Vertex* addVertexCheck(const M_Vector3d& position);
    void addVertex(KV_Vertex* vertex);
    bool removeVertex();
    KV_Edge* addEdge(int a, int b, bool marked); // null when both ends are the same
    KV_Edge* addEdge(const M_Vector3d& a, const M_Vector3d& b);
    void constructEdges(); // from m_vertices, which it empties
    void insertEdges(std::vector<KV_Edge*>& list);
    void killNullEdges();
    void optimizeRedundantVertices();
    void createSharedEdgeList();
    std::vector<std::vector<KV_Edge*>> getLassos(); // the outline, then each hole
    void createVerticesInTJunctions(double tolerance, bool useBounds);
    // Appends an edge to a ring that is being made, with new vertices at distances from its start. Of several
    // that lie within twice the tolerance only the first counts.
    void appendWithVertices(std::vector<KV_Edge>& ring, KV_Edge edge, std::vector<double> distances,
                            double tolerance) const;
    void flipVertexOrder();
    void flip(bool retriangulate);
    bool triangulize(bool convexify);       // false, with a message, when the ring cannot be triangulated
    void convexify() { triangulize(true); } // merges the render triangles into convex pieces
    // Adds what hangs together with this polygon and lies in one plane with it, by the lists of shared edges.
    void createListOfCoplanarNeighbors(std::vector<KV_Polygon*>& region,
                                       const KV_EdgesAtVertices& edgesAt) const;
    // Adds the vertices of a group from which no edge of another polygon leaves the plane.
    static void createListOfOnlyOwnVertices(const std::vector<KV_Polygon*>& group, std::vector<int>& vertices,
                                            const KV_EdgesAtVertices& edgesAt);

    // --- exits
    bool isExitPolygon() const { return m_pExitDestination != nullptr; }
    KV_Mesh* getExitDestinationMesh() const;
    R_StringI getExitName() const;
    KV_LevelEntityPortal* getLevelEntityPortal() const;
    // Turns this empty polygon into an opening. The outline is in the mesh's space, its plane in world space.
    void createExitPolygon(const std::vector<M_Vector3d>& outline, bool reverse, bool flip,
                           const M_PlanarSpace3d& worldSpace);
    // Makes it solid again. Its portal lets it go: who undoes this links the two anew.
    void sealExit(KV_Material* material);
    // For a copy of a whole mesh. Put back into the level, it gets the exits that led to the original, if
    // that is gone, and the exit on its own far side, if that leads nowhere; until then it remembers them.
    void takePlaceOf(const KV_Polygon& original, bool inLevel);

    // --- splitting and clipping
    // Adds the parts on either side of a plane to the mesh; the polygon itself stays. Where the plane does
    // not divide it, the one part is a copy of it. Corners within s_dSplitTolerance lie on the plane. The
    // parts are triangulated whatever the last argument says. Who cuts many holds a KV_VertexIndex of the
    // mesh.
    void split(const M_Plane3d& plane, KV_Mesh* mesh, std::vector<KV_Polygon*>* front,
               std::vector<KV_Polygon*>* back, bool triangulate);
    // Adds the outline of two polygons together to the mesh, with the properties of the first; more than one
    // polygon when they do not touch. This one only lends its place.
    std::vector<KV_Polygon*> buildFrom(KV_Polygon* a, KV_Polygon* b);
    void create_gpc_polygon(gpc_polygon* out, const M_PlanarSpace3d& space);
    bool canUnify(const KV_Polygon* other) const; // tells the user why not
    bool unificationLegal(const KV_Polygon* other) const;

    void dump() const;

    // --- data; the tools of the editor and the exporter read it directly
    KV_Reference<KV_Polygon> m_pExitDestination;
    int m_exitDestinationIndex = NON_EXIT_INDEX; // as stored, until the document has resolved it
    KV_VirtualNode* m_pVirtualNode = nullptr;    // the portal or radiosity light that stands for this polygon
    std::vector<KV_Vertex*> m_vertices;          // corners while the polygon is being drawn
    M_Vector3d m_normal;                         // unit, in the mesh's space
    M_Vector3d m_worldNormal;
    M_Vector3d m_referenceNormal; // along which a plane move carries the polygon
    M_Vector3d m_pointOnPlane;
    int m_numVertices = 0;
    int m_iUserValue = 0; // holes of the outline
    KV_Mesh* m_pParent = nullptr;
    std::vector<KV_Triangle> m_triangles;
    std::vector<KV_Edge> m_edges;
    std::vector<KV_Ngon> m_ngons;
    std::vector<KV_Polygon*> m_sharedEdgePolygons;
    bool m_bSelected = false, m_bToolFlagA = false, m_bToolFlagB = false;
    bool m_bTrianglesDirty = true;
    bool m_bUVRangesValid = false;
    bool m_bUVDirty = true;
    bool m_bLightingDirty = true;
    M_Vector3d* m_pAdditionalPoint = nullptr;
    KV_MaterialUse m_material;
    KV_LightmapMapping m_lightmapMapping;
    std::uint32_t m_index = 0xFFFFFFFF; // among all polygons of the document
    M_Range<double> m_bounds[3];
    std::uint16_t m_toolWord = 0;
    int m_toolIndexA = -1, m_toolIndexB = -1;
    std::map<int, M_Vector2Template<float>> m_uvMin, m_uvMax;
    std::map<int, M_PlanarSpace3d> m_uvSpaces;
    std::set<KV_LevelEntityPolygonGroup*> m_groups;
    int m_type = PT_SOLID;
    std::string m_name;
    KV_RenderMaterial* m_pRenderMaterial = nullptr;
    KV_RenderTexture* m_pRenderTextures[4] = {};

private:
    friend KV_Reference<KV_Polygon>;
    enum class Place { Outside, Border, Inside };
    Place placeOf(const M_Vector3d& point) const; // in the polygon's plane
    const std::shared_ptr<KV_Polygon*>& getPlace();

    std::shared_ptr<KV_Polygon*> m_place; // names this polygon to the exits that lead to it
};
