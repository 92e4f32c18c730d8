#include "kavro/geometrytools/MeshSeparation.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/RelationUndo.h"
#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/MeshRim.h"
#include "kavro/geometrytools/PolygonDeletion.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>

void sortContents(const KV_LevelEntityMesh& from, const std::vector<KV_LevelEntityMesh*>& rooms) {
    KV_LevelEntityAddWithUndoFunctor moves;
    for (KV_LevelEntity* child : from.getChildren()) {
        if (KV_isVirtualNode(child->getEntityId())) continue;
        // Nothing stands in solid things.
        const auto room = std::ranges::find_if(
            rooms, [=](KV_LevelEntityMesh* mesh) { return !mesh->m_bFlipped && canParentTo(mesh, child); });
        if (room != rooms.end() && *room != &from) moves.add(child, *room);
    }
    moves.flush();
    MFC_KavroDoc::getActive()->getUndoStack()->push(moves.detachUndo());
}

bool separateMesh(KV_Polygon* start, KV_Command* command) {
    auto* const mesh = static_cast<KV_LevelEntityMesh*>(start->accessParent());
    std::vector<KV_Polygon*> piece, rest;
    if (!mesh->separated(start, piece, rest)) return false;

    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoStack& undoStack = *document.getUndoStack();
    const KV_UndoScope step(&undoStack, command);
    undoStack.push(createMeshChangeUndo(mesh));
    undoStack.pushSelectionUndo();
    document.accessSelection()->clear();

    // What moves in the game, or triggers something there, stays the same entity and keeps the rest: its
    // messages and animations hang on that. Of another mesh both pieces are made anew.
    const bool wasDynamic = mesh->isDynamic(), stays = wasDynamic || mesh->isTrigger();
    mesh->setDynamic(stays);
    const auto [first, second] = mesh->separate(start, piece, rest, document.getGrid()->getResolution());
    mesh->setDynamic(wasDynamic);

    KV_CreateEntityUndo* const made = createCreateEntityUndo();
    std::vector<KV_SeparatedPart> parts{{static_cast<KV_LevelEntityMesh*>(first), piece}};
    if (second) parts.push_back({static_cast<KV_LevelEntityMesh*>(second), rest});
    for (const KV_SeparatedPart& part : parts) {
        part.mesh->m_bFlipped = KV_looksOutwards(*part.mesh); // what was cut out of a room is solid now
        made->addEntity(part.mesh);
    }
    undoStack.push(made);

    KV_VirtualNodeParentChildRelationUndo* const nodes = createVirtualNodeParentChildRelationUndo();
    reattachSeparatedChildren(nodes, parts, mesh);
    undoStack.push(nodes);
    if (stays) {
        erasePolygons(*mesh, {piece.begin(), piece.end()});
    } else {
        sortContents(*mesh, {parts[0].mesh, parts[1].mesh});
        KV_Selection alone; // all else comes out of the mesh, which goes
        alone.add(mesh);
        undoStack.push(KV_SelectionUtils::selectNonSelectedChildren(&alone, false));
        undoStack.push(removeSeparatedMesh(mesh, parts));
    }
    return true;
}
