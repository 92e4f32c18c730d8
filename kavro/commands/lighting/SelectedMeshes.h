#pragma once

#include <vector>

class KV_LevelEntityMesh;
class MFC_KavroDoc;

// The selected meshes whose light a designer may change: not those in closed prefabs. Triggers are never lit.
std::vector<KV_LevelEntityMesh*> getSelectedMeshes(const MFC_KavroDoc& document, bool withTriggers = false);
bool hasSelectedMeshes(const MFC_KavroDoc& document, bool withTriggers = false);
