#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"

#include "bedrock/System.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/Polygon.h"

#include <cstdint>

namespace {

unsigned shortAddress(const void* object) {
    return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(object));
}

} // namespace

KV_ExitDestinationPointerDeserializer* KV_ExitDestinationPointerDeserializer::instance() {
    static KV_ExitDestinationPointerDeserializer deserializer;
    return &deserializer;
}

void KV_ExitDestinationPointerDeserializer::addRelocatableExitPolygon(KV_Polygon* polygon) {
    m_polygons.emplace(polygon->m_index, polygon);
}

void KV_ExitDestinationPointerDeserializer::forget(const KV_Polygon* polygon) {
    const auto found = m_polygons.find(polygon->m_index);
    if (found != m_polygons.end() && found->second == polygon) m_polygons.erase(found);
}

void KV_ExitDestinationPointerDeserializer::deserialize(KV_LevelEntity* root, KV_Material* sealingMaterial) {
    KV_PreIterator entities = root->createIterator();
    deserialize(&entities, sealingMaterial);
}

void KV_ExitDestinationPointerDeserializer::deserialize(KV_EntityIterator* entities,
                                                        KV_Material* sealingMaterial) {
    m_pSealingMaterial = sealingMaterial;
    for (entities->begin(); !entities->end(); ++*entities) (**entities)->acceptACVisitor(*this);
    m_pSealingMaterial = nullptr;
    // An exit that has lost its portal still leads somewhere.
    for (const auto& [index, polygon] : m_polygons)
        if (!connect(*polygon)) polygon->sealExit(sealingMaterial);
    reset();
}

void KV_ExitDestinationPointerDeserializer::visit(KV_LevelEntityPortal& portal) {
    KV_Polygon* const polygon = portal.getPortalPolygon();
    if (!polygon || connect(*polygon)) return;

    const int index = polygon->m_exitDestinationIndex;
    if (!m_pSealingMaterial && index != KV_Polygon::NON_EXIT_INDEX)
        R_throw<KV_ExitDestinationPointerDeserializationException>(index);
    Sys->verbose("LevelLoader      : Sealed exit %d", index);
    Sys->verbose(" with name(%s)\n", portal.generateQualifiedName().c_str());
    Sys->verbose("KV_ExitDestinationPointerDeserializer::visit : portal@%8X polygon@%8X\n",
                 shortAddress(&portal), shortAddress(polygon));
    polygon->sealExit(m_pSealingMaterial);
    if (portal.getDocument()) portal.getDocument()->addLostEntity(&portal);
}

bool KV_ExitDestinationPointerDeserializer::connect(KV_Polygon& exit) const {
    if (exit.m_pExitDestination) return true;
    const auto destination = m_polygons.find(exit.m_exitDestinationIndex);
    if (destination == m_polygons.end()) return false;
    exit.m_pExitDestination = destination->second;
    exit.m_exitDestinationIndex = KV_Polygon::NON_EXIT_INDEX;
    return true;
}
