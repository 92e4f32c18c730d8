/*
 * Stores free-standing state machines as small spheres. Their chunk holds just the radius and
 * replaces the base's sphere data, so neither saving nor loading calls the base version.
 */
#include "scenedoc/entities/LevelEntityFSM.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"

KV_LevelEntityFSM::KV_LevelEntityFSM() : KV_UISphereEntity(KV_TYPE_FSM, KV_PICTURE_FSM, Radius) {
    createFSM();
}

KV_LevelEntityFSM::KV_LevelEntityFSM(const KV_LevelEntityFSM& other) : KV_UISphereEntity(other) {
    // Undoes the radius taken from the other entity: a copy of one with radius 0.2 still gets
    // 0.05.
    setRadius(Radius);
    createFSM();
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntity* KV_LevelEntityFSM::clone() const { return R_new<KV_LevelEntityFSM>(*this); }

void KV_LevelEntityFSM::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_FSM_VERSION);
    file << getRadius();
    file.closeChunk();
}

void KV_LevelEntityFSM::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_FSM_VERSION);
    double radius;
    data >> radius;
    setRadius(radius);
}
