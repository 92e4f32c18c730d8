#pragma once

#include "kavro/framework/TextDialogs.h"

#include <vector>

class KV_DeleteEntitySelectionUndo;
class KV_LevelEntityMesh;
class KV_Polygon;
class KV_VirtualNodeParentChildRelationUndo;

// The sound of something that cannot be done. Nobody waits for it.
void playRefuseSound();

class MFC_ToleranceValidator : public MFC_TextInputValidator {
public:
    bool validate(const std::string& text, std::string& error) override;
};

// Asks how near to each other vertices become one. False when the user gave up.
bool askWeldTolerance(float& tolerance);

// Welds a mesh and closes gaps between edges, with undo and a report.
void fixMeshGeometry(KV_LevelEntityMesh* mesh, float tolerance);

// Adds the light that was measured in a room to one that takes its place, until it is measured anew.
void addMeasuredLight(KV_LevelEntityMesh& mesh, const KV_LevelEntityMesh& former);

// A part of a mesh that was cut in two, with the polygons of the old mesh that it has copies of, in their
// order.
struct KV_SeparatedPart {
    KV_LevelEntityMesh* mesh;
    const std::vector<KV_Polygon*>& polygons;
};
// Portals and lights of the old mesh go to the part that holds their polygon now.
void reattachSeparatedChildren(KV_VirtualNodeParentChildRelationUndo* undo,
                               const std::vector<KV_SeparatedPart>& parts, KV_LevelEntityMesh* old);
// Takes the old mesh out of the level after that. Messages about one of its exits go to the part that has the
// exit now, others to the larger part.
KV_DeleteEntitySelectionUndo* removeSeparatedMesh(KV_LevelEntityMesh* old,
                                                  const std::vector<KV_SeparatedPart>& parts);
