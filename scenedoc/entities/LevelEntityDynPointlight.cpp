/*
 * Builds, copies and stores dynamic point lights. The sphere's own data comes first in the file
 * and the light's chunk second, and loading has to follow the same order.
 */
#include "scenedoc/entities/LevelEntityDynPointlight.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"

KV_LevelEntityDynPointlight::KV_LevelEntityDynPointlight()
    : KV_UISphereEntity(KV_TYPE_DYN_POINTLIGHT, KV_PICTURE_DYN_POINTLIGHT, 0.5) {
    setSharedDBName("Pointlight", false);
}

// m_properties must be named here: without it a clone would compile but fall back to white,
// intensity 1 and falloff 10.
KV_LevelEntityDynPointlight::KV_LevelEntityDynPointlight(const KV_LevelEntityDynPointlight& other)
    : KV_UISphereEntity(other), m_properties(other.m_properties) {
    createRenderer(&KV_EntityRendererFactory::createDynPointLightRenderer);
}

KV_LevelEntity* KV_LevelEntityDynPointlight::clone() const {
    return R_new<KV_LevelEntityDynPointlight>(*this);
}

void KV_LevelEntityDynPointlight::saveEntitySpecificData(R_MemoryFile& file) const {
    KV_UISphereEntity::saveEntitySpecificData(file);
    const G_FColor& color = m_properties.color;
    file.createChunk(0, KAVRO_LVL_ENTITY_DYNPOINTLIGHT_VERSION);
    // These six values have no tags, so their order is the format; loadEntitySpecificData() reads
    // them in the same sequence.
    file << color.r << color.g << color.b << color.a << m_properties.intensity << m_properties.falloff;
    file.closeChunk();
}

void KV_LevelEntityDynPointlight::loadEntitySpecificData(R_MemoryFile& file) {
    KV_UISphereEntity::loadEntitySpecificData(file);
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_DYNPOINTLIGHT_VERSION);
    G_FColor& color = m_properties.color;
    data >> color.r >> color.g >> color.b >> color.a >> m_properties.intensity >> m_properties.falloff;
}
