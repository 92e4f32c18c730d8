/*
 * Fits the active document's grid to a polygon or a mesh triangle that the document holds as
 * picked. The picked helpers choose the source, shownGrid makes the grid visible, and frameOf or
 * alignToTriangle builds a right-handed world frame for it. The commands share no state but the
 * document, and their execute methods rely on canExecute having found the polygon, edge or
 * triangle they dereference. A polygon goes before a triangle where both are there.
 */
#include "kavro/commands/view/GridAlignment.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

namespace {

// What was picked; of a closed prefab what was hit inside of it.
const KV_Polygon* pickedPolygon(const MFC_KavroDoc& document) {
    return document.getActivePolygon() ? document.getActivePolygon() : document.getActiveSecondaryPolygon();
}
const KV_Edge* pickedEdge(const MFC_KavroDoc& document) {
    // Tests the polygon, not the edge, so that edge and polygon come from the same pick. A first
    // polygon without an edge gives null here, not the edge of the second one.
    return document.getActivePolygon() ? document.getActiveEdge() : document.getActiveField6();
}
const KV_LevelEntityTriMesh* pickedTriMesh(const MFC_KavroDoc& document) {
    // A result that isn't null also promises an active triangle, which the execute methods
    // dereference on the strength of it.
    return document.getActiveTriMeshTriangle()
               ? dynamic_cast<const KV_LevelEntityTriMesh*>(document.getActiveEntity())
               : nullptr;
}

KV_Grid& shownGrid(MFC_KavroDoc& document) {
    KV_Grid& grid = *document.getGrid();
    if (!grid.isVisible()) grid.toggleVisible();
    return grid;
}

M_Matrix3d rightHanded(M_Matrix3d frame) {
    // Negating one row flips the sign of the determinant. Rows (1,0,0), (0,1,0), (0,0,-1) give -1;
    // with the first row turned to (-1,0,0) they give 1, and the third row, the normal, keeps its
    // direction.
    if (frame.determinant() < 0) frame[0] *= -1;
    return frame;
}

// The axes of a polygon's texture, in the world.
M_Matrix3d frameOf(const KV_Polygon& polygon) {
    return rightHanded(polygon.getSpace().basis) * polygon.getParent()->getWorldRotation();
}

// The corner of an edge that the mouse is nearer to.
const M_Vector3d& nearerEnd(const KV_Edge& edge, const M_Vector3d& point) {
    // The comparison serves as the index: with distances 5 to end 0 and 2 to end 1 it is true,
    // hence end 1. A tie gives end 0.
    return edge.getWorld((edge.getWorld(1) - point).length() < (edge.getWorld(0) - point).length());
}

void alignToTriangle(KV_Grid& grid, const KV_LevelEntityTriMesh& mesh, const KV_TMTriangle& triangle,
                     const M_Vector3d& at) {
    const auto corner = [&](int i) {
        // The remainder closes the loop: corner(3) is corner 0, so side 2 runs from corner 2 back
        // to corner 0.
        return mesh.getVertices()[std::size_t(triangle.m_vertices[i % 3])].m_position;
    };
    // The vertices are in the mesh's own space, so the point is brought there before distances are
    // compared.
    const M_Vector3d point = mesh.worldToObject(at);
    // The side that the mouse is nearest to, from its nearer end.
    int side = 0;
    double nearest = 0;
    for (int i = 0; i < 3; ++i) {
        const M_Vector3d along = (corner(i + 1) - corner(i)).normalizeSafe();
        // The cross product with a unit vector has the length of the perpendicular distance to the
        // line through the side.
        const double distance = ((point - corner(i)) ^ along).length();
        if (i == 0 || distance < nearest) side = i, nearest = distance;
    }
    M_Vector3d picked = corner(side), other = corner(side + 1);
    if ((other - point).length() < (picked - point).length()) std::swap(picked, other);
    M_Vector3d normal;
    triangle.getNormal(normal);
    // A triangle without area has no normal to build a frame from; the grid then keeps its place.
    if (normal.normalizeSafe() == M_Vector3d()) return;
    const M_Vector3d along = (other - picked).normalizeSafe();
    // The second row follows from the other two: along (1,0,0) and normal (0,0,1) give (0,1,0).
    // Vectors are rows here, so the mesh's rotation goes on the right.
    const M_Matrix3d frame = rightHanded({along, normal ^ along, normal}) * mesh.getWorldRotation();
    const M_Vector3d direction = frame[0];
    grid.alignToPlane(frame, mesh.worldTransform(picked), &direction);
}

} // namespace

bool KV_AlignGridToEdgeCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document || !document->getActiveVertex()) return false;
    if (pickedPolygon(*document)) return pickedEdge(*document) != nullptr;
    // A triangle has no KV_Edge to hand on, so it serves the full fit alone, which finds its side
    // by itself.
    return m_full && pickedTriMesh(*document);
}

KV_CommandResult KV_AlignGridToEdgeCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const M_Vector3d point = *document.getActiveVertex();
    const KV_Polygon* const polygon = pickedPolygon(document);
    KV_Grid& grid = shownGrid(document);
    if (!polygon) {
        alignToTriangle(grid, *pickedTriMesh(document), *document.getActiveTriMeshTriangle(), point);
        return KV_DONE;
    }
    const KV_Edge& edge = *pickedEdge(document);
    const M_Vector3d corner = nearerEnd(edge, point);
    if (m_full) {
        const M_Vector3d direction = edge.dirWorld().normalizeSafe();
        grid.alignToPlane(frameOf(*polygon), corner, &direction);
        return KV_DONE;
    }
    if (m_axisOnly) {
        if (!grid.alignXAxisToEdge(&edge, corner))
            KV_OutputWindowController::instance().print("Grid's X-axis was not aligned to edge projection");
        return KV_DONE;
    }
    // Nothing for an edge that runs along the grid: the two would meet somewhere far away.
    const M_Vector3d along = edge.dirWorld().normalizeSafe();
    const double towards = grid.normal.dot(along);
    if (std::abs(towards) < 0.5e-6) return KV_NOT_EXECUTED;
    const M_Vector3d end = edge.getWorld(1);
    // Slides from the edge's end along its line onto the grid's plane. With normal (0,0,1), grid
    // origin (0,0,0), end (3,0,4) and along (0.6,0,0.8), the factor is -4 / 0.8 = -5, which gives
    // (0,0,0). The line counts as endless, so the point may lie beyond the edge.
    grid.origin = end + along * (grid.normal.dot(grid.origin - end) / towards);
    return KV_DONE;
}

bool KV_AlignGridToSelectedFaceCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && (pickedPolygon(*document) || pickedTriMesh(*document));
}

KV_CommandResult KV_AlignGridToSelectedFaceCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Grid& grid = shownGrid(document);
    if (const KV_Polygon* const polygon = pickedPolygon(document)) {
        // Just a direction is passed, turned into the world; the position of the face plays no
        // part in the call.
        grid.alignToFace(polygon->m_normal * polygon->getParent()->getWorldRotation());
    } else {
        M_Vector3d normal;
        document.getActiveTriMeshTriangle()->getNormal(normal);
        grid.alignToFace(normal * pickedTriMesh(document)->getWorldRotation());
    }
    return KV_DONE;
}

bool KV_AlignGridToTextureCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_Polygon* const polygon = document ? pickedPolygon(*document) : nullptr;
    return polygon && pickedEdge(*document) && !polygon->isExitPolygon() &&
           !polygon->getParent()->isTrigger();
}

KV_CommandResult KV_AlignGridToTextureCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const M_Vector3d corner = nearerEnd(*pickedEdge(document), *document.getActiveVertex());
    shownGrid(document).alignToPlane(frameOf(*pickedPolygon(document)), corner, nullptr);
    return KV_DONE;
}
