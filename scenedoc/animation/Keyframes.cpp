/*
 * Takes a keyframe's placement from an entity's rotation and position, and streams it as a bare
 * matrix.
 */
#include "scenedoc/animation/Keyframes.h"

#include "outside/mathgfx/Stream.h"
#include "scenedoc/entities/LevelEntity.h"

void KV_Keyframe::setMatrix(const KV_LevelEntity* entity) {
    m_matrix = {entity->getRotation(), entity->getPosition()};
}

void KV_Keyframe::load(R_MemoryFile& file) { file >> m_matrix; }
void KV_Keyframe::save(R_MemoryFile& file) const { file << m_matrix; }
