/*
 * Turns an outline drawn on the grid into an exit: moves its corners onto the plane of the cut,
 * splits the crossed walls there and adds two linked exit polygons with a portal each. cutExit
 * sets the mesh properties first, then runs addExit, partRooms and the optional repair. The
 * crossed polygons that it takes are those that findExitObstacle has left in its list. If the exit
 * alone held the mesh together, partRooms replaces the mesh by two rooms, and later steps have to
 * use these. Undo entries are pushed so that they work when run backwards.
 */
#include "kavro/geometrytools/ExitCut.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/PropertyUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/geometrytools/PolygonCut.h"
#include "kavro/geometrytools/Solid.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/ExitPlane.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <unordered_set>

// Drops the point onto the line through a and b and clamps it to the stretch between them. With a
// at 0, b at 4 and the point at 5, 20 / 16 = 1.25 becomes 1, which gives b. Ends that coincide
// give a, without a division by zero.
static M_Vector3d nearestBetween(const M_Vector3d& a, const M_Vector3d& b, const M_Vector3d& point) {
    const M_Vector3d along = b - a;
    const double length = along.lengthSquared();
    return length > 0 ? a + along * std::clamp((point - a).dot(along) / length, 0.0, 1.0) : a;
}

// Brings the corners of an outline onto a cut, each along the edge on which it was drawn.
static std::vector<M_Vector3d> followEdges(const KV_Mesh& mesh, const std::vector<M_Vector3d>& drawn,
                                           const M_Plane3d& cut) {
    const double onCut = KV_Polygon::s_dSplitTolerance; // what lies so near to it is not cut again
    // The order matters, as pairs compare by rank first: an edge on which the corner lies wins
    // over a nearer one beside it, and distance decides only between equals.
    enum Rank { OnEdge, BesideEdge, InCut };
    std::vector<M_Vector3d> outline;
    for (const M_Vector3d& corner : drawn) {
        // The edge on which it lies, one that goes on where that ends before the cut, or one that runs in it.
        const double reach = 10 * cut.distance(corner) + 2 * onCut;
        std::pair nearest(InCut, reach);
        M_Vector3d& found = outline.emplace_back(corner);
        for (const KV_Polygon& polygon : mesh.m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const M_Vector3d &a = edge.getLocal(0), &b = edge.getLocal(1);
                const double before = cut.signedDistance(a), behind = cut.signedDistance(b);
                const bool atA = std::abs(before) <= onCut, atB = std::abs(behind) <= onCut;
                if (!atA && !atB && (before < 0) == (behind < 0)) continue; // runs beside it
                // An end that lies on the cut is taken as it is. Otherwise the two distances
                // divide the edge: with before = -1 and behind = 3 the crossing is at -1 / -4, a
                // quarter of the way from a.
                const M_Vector3d place = atA && atB ? nearestBetween(a, b, corner)
                                         : atA      ? a
                                         : atB      ? b
                                                    : a + (b - a) * (before / (before - behind));
                // Being near the endless line is not enough. The product is positive beyond the
                // ends, as for a corner at 5 and an edge from 0 to 4: 5 * 1 > 0.
                const bool isBeside = pointLineDistance(corner, a, b) >= KV_Polygon::s_dEdgeThickness ||
                                      (corner - a).dot(corner - b) > 0;
                const std::pair away(atA && atB ? InCut
                                     : isBeside ? BesideEdge
                                                : OnEdge,
                                     (place - corner).length());
                // A corner may slide any distance along its own edge, which can meet the cut at a
                // flat angle. For the other ranks the reach is the limit, so that no distant edge
                // draws the corner away. On a tie the first edge found stays.
                if (away >= nearest || (away.first != OnEdge && away.second >= reach)) continue;
                nearest = away;
                found = place;
            }
        // One corner that cannot be brought onto the cut discards the whole result, so the outline
        // is never half moved.
        if (cut.distance(found) > onCut) return drawn; // in front of a doorway there are no edges
    }
    return outline;
}

std::vector<M_Vector3d> bringExitOntoCut(const KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& drawn,
                                         const KV_Grid& grid) {
    return followEdges(mesh, drawn, KV_findExitPlane(mesh, {}, grid));
}

const char* findExitObstacle(KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& outline,
                             std::vector<KV_Polygon*>& crossed) {
    if (mesh.exitHangs(outline, crossed)) return "You have modeled a dangling exit. Aborting...";
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const M_Vector3d &a = outline[i], &b = outline[(i + 1) % outline.size()];
        for (const KV_Polygon* polygon : crossed)
            if (polygon->isExitPolygon() &&
                (polygon->edgeRunsInPolygon(a, b - a) ||
                 (polygon->vertexIsInPolygon(a) && polygon->vertexIsInPolygon(b))))
                return "Cannot create an exit edge within or touching another exit! (2)";
    }
    // Exits that the outline only touches stay as they are.
    std::erase_if(crossed, [](const KV_Polygon* polygon) { return polygon->isExitPolygon(); });
    // Only now is the list fit for cutExit; after an error it may still hold exit polygons.
    return nullptr;
}

// Walls that were split a hair beside the cut are not cut again: what ends there moves onto it.
static void pullOntoCut(KV_Mesh& mesh, const M_Plane3d& cut, const std::vector<M_Vector3d>& outline) {
    const double near = KV_Polygon::s_dSplitTolerance;
    const auto isOnOutline = [&](const M_Vector3d& point) {
        for (std::size_t i = 0; i < outline.size(); ++i)
            if ((nearestBetween(outline[i], outline[(i + 1) % outline.size()], point) - point).length() <
                2 * near)
                return true;
        return false;
    };
    const KV_EdgesAtVertices edgesAt(mesh);
    std::vector<std::pair<KV_Vertex*, M_Vector3d>> moves;
    for (KV_Vertex& vertex : mesh.m_vertices) {
        const double beside = cut.signedDistance(vertex.m_local);
        // Being near the plane is not enough, as the plane runs on through the mesh beyond the
        // outline.
        if (std::abs(beside) > near || !isOnOutline(vertex.m_local)) continue;
        // Slides the vertex along the way found, not straight to the plane. With beside = 0.002
        // and a product of 0.5 it goes back 0.004 along the way, which takes 0.002 off its
        // distance. Without a way it stays.
        if (const auto way = KV_findWayThrough(cut, edgesAt.at(vertex.m_index)))
            moves.emplace_back(&vertex, vertex.m_local - *way * (beside / way->dot(cut.normal)));
    }
    // Applied only after the loop, so that every way is found while all vertices are still in
    // their old places.
    for (const auto& [vertex, to] : moves) vertex->m_local = to;
    mesh.setGeometryDirty();
    mesh.transform();
}

// What hangs free in the air hangs together with neither side of an exit. It stays in the room around it.
static void sortFreePieces(KV_LevelEntityMesh& mesh, const KV_Polygon* far,
                           std::vector<KV_Polygon*>& nearSide, std::vector<KV_Polygon*>& farSide) {
    const std::unordered_set<const KV_Polygon*> walls(nearSide.begin(), nearSide.end());
    const KV_MeshShape shape(mesh, {});
    // Polygons for which the function gives true bound nothing. The new exit still closes the
    // room, since its destination is on the far side.
    const KV_Solid room(shape, [&](const KV_Polygon& polygon) {
        return !walls.count(&polygon) ||
               walls.count(polygon.m_pExitDestination); // or an exit within the room
    });
    // Just before its face, which may lie in a wall.
    const auto isInRoom = [&](const KV_Polygon* polygon) {
        if (polygon->m_triangles.empty()) return false;
        const KV_Triangle& part = polygon->m_triangles.front();
        M_Vector3d middle;
        for (int corner = 0; corner < part.size(); ++corner) middle += part.getVertexLocal(corner);
        return room.contains(middle / part.size() + polygon->m_normal * (mesh.m_bFlipped ? -0.001 : 0.001));
    };
    std::unordered_set<const KV_Polygon*> inside;
    for (const std::vector<KV_Polygon*>& piece : mesh.findPieces()) {
        if (walls.count(piece.front()) || std::find(piece.begin(), piece.end(), far) != piece.end()) continue;
        // At least half of the piece must face into the room: 3 of 6 polygons suffice, 2 of 5 do
        // not, as 4 < 5. A polygon without triangles counts as outside.
        if (2 * std::count_if(piece.begin(), piece.end(), isInRoom) >= std::ssize(piece))
            inside.insert(piece.begin(), piece.end());
    }
    // Both groups keep their order. The polygons to move end up at the back, where they can be
    // appended to the near side and cut off in one go.
    const auto moved = std::stable_partition(
        farSide.begin(), farSide.end(), [&](const KV_Polygon* polygon) { return !inside.count(polygon); });
    nearSide.insert(nearSide.end(), moved, farSide.end());
    farSide.erase(moved, farSide.end());
}

// A mesh with an exit counts in the game, and things collide with it.
static void makeRoomOfGame(KV_LevelEntityMesh& mesh, KV_UndoStack& undo) {
    // An undo entry is made only if the flag really changes, and it takes the old properties
    // before that.
    if (!mesh.getGeneralProperties().gameplayCritical) {
        KV_GeneralEntityPropertiesUndo* const general = createGeneralEntityPropertiesUndo();
        general->entity = &mesh;
        general->properties = mesh.getGeneralProperties();
        mesh.accessGeneralProperties()->gameplayCritical = true;
        undo.push(general);
    }
    KV_MeshProperties properties = mesh.getMeshProperties();
    properties.collisions = properties.bulletCollisions = properties.characterCollisions = true;
    if (!(properties == mesh.getMeshProperties())) {
        KV_MeshPropertiesUndo* const old = createMeshPropertiesUndo();
        old->entity = &mesh;
        old->properties = mesh.getMeshProperties();
        mesh.setMeshProperties(properties);
        undo.push(old);
    }
}

// Cuts the walls and puts both sides of the exit there, with their portals. Gives the near one, which leads
// to the other.
static KV_Polygon* addExit(MFC_KavroDoc& document, KV_LevelEntityMesh& mesh,
                           const std::vector<M_Vector3d>& drawn, const std::vector<KV_Polygon*>& crossed,
                           bool cameraSide) {
    const KV_Grid& grid = *document.getGrid();
    const M_Plane3d plane = KV_findExitPlane(mesh, drawn, grid);
    // The undo objects exist before the mesh is touched but are pushed only at the end; cutPolygon
    // is given the two for lights to fill.
    KV_MeshChangeUndo* const meshUndo = createMeshChangeUndo(&mesh);
    KV_DeleteEntitySelectionUndo* const removedLights = createDeleteEntitySelectionUndo();
    KV_CreateEntityUndo *const newLights = createCreateEntityUndo(), *const newPortals =
                                                                         createCreateEntityUndo();

    // The vertices move first, so that the outline then follows edges as they run after the move,
    // and exit and walls can meet in the same corners.
    pullOntoCut(mesh, plane, drawn);
    const std::vector<M_Vector3d> outline = followEdges(mesh, drawn, plane);
    for (KV_Polygon* polygon : crossed) cutPolygon(polygon, plane, *newLights, *removedLights);

    // Two polygons with one outline, told apart by the second argument. Each names the other as
    // its destination, a link that partRooms uses to find the far side.
    KV_Polygon *const near = mesh.addPolygon(), *const far = mesh.addPolygon();
    near->createExitPolygon(outline, true, cameraSide, grid);
    far->createExitPolygon(outline, false, cameraSide, grid);
    near->m_pExitDestination = far;
    far->m_pExitDestination = near;
    near->m_type = far->m_type = KV_Polygon::PT_EXIT;
    KV_LevelEntityPortal* portals[2];
    for (KV_LevelEntityPortal*& portal : portals) {
        portal = static_cast<KV_LevelEntityPortal*>(
            KV_EntityFactory::instance()->createEntity(KV_TYPE_PORTAL, document.getDocument()));
        newPortals->addEntity(portal);
    }
    portals[0]->setPortalPolygon(near);
    portals[1]->setPortalPolygon(far);
    mesh.invalidateObject(true);
    KV_PolygonValidator::instance()->enumeratePolygons(document.getDocument(), nullptr);

    KV_UndoStack& undo = *document.getUndoStack();
    // Undone from the last one on: the portals go first, then the new lights, then the removed
    // lights come back, and the walls change back last.
    undo.push(meshUndo);
    undo.push(removedLights); // undone after the new ones, which may bear their names
    undo.push(newLights);
    for (KV_LevelEntityPortal* portal : portals) mesh.add(portal, true);
    undo.push(newPortals);
    return near;
}

// Makes two rooms of a mesh that nothing but the exit holds together, and shares out what stands in it. Gives
// the rooms, or the mesh.
static std::vector<KV_LevelEntityMesh*> partRooms(MFC_KavroDoc& document, KV_LevelEntityMesh* mesh,
                                                  KV_Polygon* exit) {
    std::vector<KV_Polygon*> first, second;
    // If something besides the exit still holds the mesh together, it stays one and the caller
    // gets it back.
    if (!mesh->separated(exit, first, second)) return {mesh};
    sortFreePieces(*mesh, exit->m_pExitDestination, first, second);
    KV_VirtualNodeParentChildRelationUndo* const nodes = createVirtualNodeParentChildRelationUndo();
    const auto [one, two] = mesh->separate(exit, first, second, document.getGrid()->getResolution());
    const std::vector rooms{static_cast<KV_LevelEntityMesh*>(one), static_cast<KV_LevelEntityMesh*>(two)};
    KV_CreateEntityUndo* const meshes = createCreateEntityUndo();
    for (KV_LevelEntityMesh* room : rooms) meshes->addEntity(room);
    // Each room must be paired with the polygons that it was made from, so the order here has to
    // match the arguments of separate.
    const std::vector<KV_SeparatedPart> parts{{rooms[0], first}, {rooms[1], second}};
    reattachSeparatedChildren(nodes, parts, mesh);

    // What stands on a landing in the cut touches both, and belongs to the upper one.
    KV_LevelEntityMesh *upper = rooms[0], *lower = rooms[1];
    // The lowest point decides: with bottoms at 0 and 3, the room at 3 is the upper one. With
    // equal bottoms the first room counts as upper.
    if (upper->getBBoxMin().y < lower->getBBoxMin().y) std::swap(upper, lower);
    KV_LevelEntityAddWithUndoFunctor moves;
    for (KV_LevelEntity* child : mesh->getChildren()) {
        if (KV_isVirtualNode(child->getEntityId())) continue;
        KV_LevelEntity* const level = document.accessLevel();
        // A child that fits neither room goes to the level. All moves are flushed before the old
        // mesh is removed, so that no child is still waiting for its new parent then.
        moves.add(child, canParentTo(upper, child) ? upper : canParentTo(lower, child) ? lower : level);
    }
    moves.flush();
    KV_DeleteEntitySelectionUndo* const old = removeSeparatedMesh(mesh, parts);
    // Undone from the last one on: the old mesh comes back first and takes its children again.
    KV_UndoStack& undo = *document.getUndoStack();
    undo.push(meshes);
    undo.push(nodes);
    undo.push(moves.detachUndo());
    undo.push(old);
    return rooms;
}

void cutExit(MFC_KavroDoc& document, KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& outline,
             const std::vector<KV_Polygon*>& crossed, bool cameraSide, std::optional<float> weldTolerance) {
    const KV_UndoScope step(document.getUndoStack(), nullptr);
    makeRoomOfGame(mesh, *document.getUndoStack());
    KV_Polygon* const exit = addExit(document, mesh, outline, crossed, cameraSide);
    // If the mesh was split it has been removed by now, so only the rooms may be used from here
    // on. Otherwise the list holds just the mesh.
    const std::vector<KV_LevelEntityMesh*> rooms = partRooms(document, &mesh, exit);
    if (weldTolerance)
        for (KV_LevelEntityMesh* room : rooms) fixMeshGeometry(room, *weldTolerance);
    if (rooms.size() > 1)
        KV_OutputWindowController::instance().print("Create Portal : Mesh was separated into two.");
}
