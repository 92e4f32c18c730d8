/*
 * Finds out what the level has to renew after materials change, and puts old states back on undo.
 * add compares two states of one material and raises flags that stay up, so a single run at the
 * end serves any number of materials.
 */
#include "kavro/properties/MaterialPropertiesUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"

void KV_MaterialRedraw::add(const KV_Material& before, const KV_Material& after) {
    const auto differ = [&](auto property) { return (before.*property)() != (after.*property)(); };
    // A change from none to alpha blending touches the mapping alone. From none to detail raises
    // both flags, and run then renews the objects.
    m_objects |= differ(&KV_Material::isDoubleSided) ||
                 (differ(&KV_Material::getBlendType) &&
                  (before.getBlendType() == BLEND_DETAIL || after.getBlendType() == BLEND_DETAIL));
    m_mapping |= differ(&KV_Material::getBlendType) || differ(&KV_Material::doesEdgeBlend) ||
                 differ(&KV_Material::getAlphaTestValue) || differ(&KV_Material::usesReflection) ||
                 differ(&KV_Material::usesGloss) || differ(&KV_Material::getVisibleFrame) ||
                 differ(&KV_Material::getDetailScale) || differ(&KV_Material::getDiffuseTextures) ||
                 differ(&KV_Material::getLightTexture) || differ(&KV_Material::getDetailTexture) ||
                 differ(&KV_Material::getReflectionTexture) || differ(&KV_Material::getGlossTexture);
}

void KV_MaterialRedraw::run() const {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // One call is made at most, and objects win over mapping.
    if (m_objects)
        document.accessLevel()->invalidateObject(true);
    else if (m_mapping)
        document.accessLevel()->invalidateMapping();
}

void KV_MaterialPropertiesUndo::undo() {
    KV_MaterialRedraw redraw;
    for (const auto& [material, before] : m_before) {
        // Must come before the copy below, after which the two states would no longer differ.
        redraw.add(*material, *before);
        material->copyProperties(before.get());
    }
    redraw.run();
    destroy();
}
