#pragma once

#include <vector>

class KV_LevelEntity;

// What a mesh is in the game: scenery, an object with keyframes and animations, or a volume that reacts to
// whatever enters it.
enum class KV_MeshKind { Dynamic, Trigger, Static };

// Neither rooms nor the content of prefabs change their kind, and only editable meshes become triggers.
bool KV_canConvert(const KV_LevelEntity* entity, KV_MeshKind kind);

// Converts meshes that can be, with one undo record for all within the caller's step. What becomes static
// loses its state machine, and the messages that name it.
void KV_convertMeshes(const std::vector<KV_LevelEntity*>& meshes, KV_MeshKind kind,
                      bool keepLightmaps = false);
