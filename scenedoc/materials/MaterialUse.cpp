/*
 * Counts the new material up before the old one down, so setting the same material again causes no
 * passing drop to zero.
 */
#include "scenedoc/materials/MaterialUse.h"

#include "scenedoc/materials/Material.h"

void KV_MaterialUse::set(KV_Material* material) {
    if (material) material->addUse();
    if (m_pMaterial) m_pMaterial->removeUse();
    m_pMaterial = material;
}
