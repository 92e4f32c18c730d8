/*
 * Builds a new mesh outside the level while its outline is drawn, and hands it over once it is
 * closed. The constructor makes a mesh with one polygon in the plane of the grid, and each corner
 * is checked against the outline before it is added. Finishing makes a flat polygon or a solid of
 * it, lays out and paints the textures, and puts the mesh into the level as one undo step. That
 * must be the last use of the object, because it gives the mesh away, and canClose has to be asked
 * beforehand, since finish does not test the outline itself.
 */
#include "kavro/geometrytools/PolygonDrawing.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>

static constexpr double Tolerance = 0.00001; // up to which points and lines are one

void fitNewTexture(M_PlanarSpace3d& space, const MFC_KavroDoc& document, const KV_Material* material) {
    if (material) {
        // A material sets the size itself. A default of 0 leaves the space as it was.
        material->fit(space, 0);
    } else if (const unsigned size = document.getPreferences()->getDefaultUVScale()) {
        space.setULength(size);
        space.setVLength(size);
    }
}

KV_PolygonDrawing::KV_PolygonDrawing(MFC_KavroDoc& document)
    : m_document(document), m_level(document.accessLevel()),
      m_mesh(static_cast<KV_LevelEntityMesh*>(
          KV_EntityFactory::instance()->createEntity(KV_TYPE_MESH, document.getDocument()))),
      m_polygon(m_mesh->addPolygon()) {
    m_mesh->setName("", true);
    const KV_Grid& grid = *document.getGrid();
    // The new mesh still shares its space with the world, so one normal serves for all three.
    m_polygon->m_normal = m_polygon->m_referenceNormal = m_polygon->m_worldNormal =
        M_Vector3d(grid.normal).normalizeSafe();
    m_polygon->m_pointOnPlane = grid.origin;
    m_polygon->editUVSpace(0) = {turnUpright(grid.basis), grid.origin};
    m_polygon->addUVSpace(1);
    m_polygon->addUVSpace(2);
}

// Defined here because the unique_ptr needs the complete mesh type, which the header only
// declares.
KV_PolygonDrawing::~KV_PolygonDrawing() = default;

bool KV_PolygonDrawing::isAlive() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // The document is only compared by address, so this can be asked even after it was closed.
    return document == &m_document && m_level && m_level == document->accessLevel();
}

int KV_PolygonDrawing::getCornerCount() const { return m_polygon->numVertices(); }
// Needs at least one corner.
const M_Vector3d& KV_PolygonDrawing::getLastCorner() const { return m_polygon->m_vertices.back()->m_local; }

static bool liesOn(const M_Vector3d& point, const M_Vector3d& from, const M_Vector3d& to) {
    const M_Vector3d side = to - from;
    const double length = side.lengthSquared();
    // Where along the side the nearest place to the point is, kept between its ends. For a side
    // from x = 0 to 4 and a point at x = 5 this gives 1.25, cut to 1, so the point is 1 away and
    // not on the side. A side without length counts as its first end.
    const double part = length > 0 ? std::clamp((point - from).dot(side) / length, 0.0, 1.0) : 0;
    return (from + side * part - point).length() < Tolerance;
}

bool KV_PolygonDrawing::mayContinueTo(const M_Vector3d& point) const {
    // Menus can move the grid meanwhile. What began in one plane ends there.
    if (m_polygon->getPlane().distance(point) > 0.001) return false;
    const M_Vector3d* last = nullptr;
    for (const KV_Vertex* corner : m_polygon->m_vertices) {
        // The first corner is tested as a side of no length, the others with the side that leads
        // to them. Afterwards last is the newest corner, from which the new side would start.
        if (liesOn(point, last ? *last : corner->m_local, corner->m_local)) return false;
        last = &corner->m_local;
    }
    return !last ||
           (isFree(*last, point) && KV_2DPolygon(m_polygon, Tolerance).checkIncompleteSimplicity(point));
}

// Whether no corner but its own ends lies on a side.
bool KV_PolygonDrawing::isFree(const M_Vector3d& from, const M_Vector3d& to) const {
    const std::vector<KV_Vertex*>& corners = m_polygon->m_vertices;
    return std::none_of(corners.begin(), corners.end(), [&](const KV_Vertex* corner) {
        // The ends are told by address, not by value: a copy of a corner would be found lying on
        // its own side. Callers therefore pass references to the corners themselves.
        return &corner->m_local != &from && &corner->m_local != &to && liesOn(corner->m_local, from, to);
    });
}

bool KV_PolygonDrawing::addCorner(const M_Vector3d& point) {
    if (!mayContinueTo(point)) return false;
    m_polygon->addVertex(point);
    return true;
}

void KV_PolygonDrawing::removeLastCorner() {
    // The mesh keeps its vertices apart from the polygon, and the newest corner is the last of
    // them.
    if (m_polygon->removeVertex()) m_mesh->m_vertices.pop_back();
}

double KV_PolygonDrawing::getThickness() const { return m_document.getGrid()->getResolution(); }

bool KV_PolygonDrawing::canClose() const {
    // The closing side is not among those checked when corners were added, so it is tested here.
    if (getCornerCount() < 3 || !isFree(getLastCorner(), m_polygon->m_vertices.front()->m_local))
        return false;
    const KV_2DPolygon outline(m_polygon, Tolerance);
    return outline.valid() && outline.checkSimplicity(false);
}

void KV_PolygonDrawing::scaleTextures() const {
    KV_MaterialController* const materials = m_document.getMaterialController();
    const KV_Material* const material = materials ? materials->getMaterialForNewFaces() : nullptr;
    for (KV_Polygon& polygon : m_mesh->m_polygons)
        for (auto& [id, space] : polygon.m_uvSpaces) fitNewTexture(space, m_document, material);
}

void KV_PolygonDrawing::closeFlat() {
    // Edges and triangles follow the order of the corners, so the direction has to be settled
    // before either is made.
    if (!KV_2DPolygon(m_polygon, Tolerance).isClockwise()) m_polygon->flipVertexOrder();
    m_polygon->constructEdges();
    m_polygon->triangulize(true);
}

void KV_PolygonDrawing::closeSolid(double thickness) {
    m_mesh->loftPolygon(m_polygon, thickness);
    // Textures of the far side begin where those of the level do.
    KV_Polygon& farSide = *std::next(m_mesh->m_polygons.begin());
    for (auto& [id, space] : farSide.m_uvSpaces) space.origin = {};
}

KV_LevelEntityMesh* KV_PolygonDrawing::finish(bool flat, KV_Command* command) {
    m_polygon->setAdditionalPoint(nullptr);
    flat ? closeFlat() : closeSolid(getThickness());
    // Waits until the outline is closed, because lofting adds polygons whose textures have to be
    // scaled too.
    scaleTextures();
    m_mesh->relocateCenter(m_document.getGrid()->getResolution());
    if (!flat && MFC_KavroApp::accessPreferences().flipMeshFaces) m_mesh->flipFaces();
    KV_MaterialController* const materials = m_document.getMaterialController();
    m_mesh->texturize(materials ? materials->getMaterialForNewFaces() : nullptr, false);

    // From here on the level owns the mesh, and the destructor must not delete it.
    KV_LevelEntityMesh* const mesh = m_mesh.release();
    KV_LevelEntity* const level = m_document.accessLevel();
    level->add(mesh, true);
    // The room is looked for once the mesh is in the level. When the answer is the level itself,
    // the mesh stays where it is.
    if (KV_LevelEntity* const room = findParentRoom(mesh); room != level) room->add(mesh, true);

    KV_UndoStack& undoStack = *m_document.getUndoStack();
    const KV_UndoScope scope(&undoStack, command);
    // The old selection is recorded before it is cleared for the new mesh.
    undoStack.pushSelectionUndo();
    KV_CreateEntityUndo* const undo = createCreateEntityUndo();
    undo->command = command;
    undo->addEntity(mesh);
    undoStack.push(undo);
    m_document.accessSelection()->clear();
    m_document.accessSelection()->add(mesh);
    return mesh;
}
