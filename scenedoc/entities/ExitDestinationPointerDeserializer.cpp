/*
 * Connects the exits of a level with the polygons they lead to, and turns exits without a proper
 * partner into walls. Polygons are first collected by their index. Then deserialize visits the
 * portals, goes through the collected polygons for exits that no portal covered, and last seals
 * those whose partner does not lead back. The single instance holds plain pointers between these
 * steps, so a polygon that goes away earlier has to be forgotten first.
 */
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"

#include "bedrock/System.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/Mesh.h"

#include <cstdint>
#include <vector>

namespace {

// Keeps the low part of an address, as %X in the log takes an unsigned. It serves to tell objects
// apart and cannot be turned back into a pointer.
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

// Has to come while the polygon still has the index under which it was added. Several may share
// one index, so the pointer decides; one that was never added is ignored.
void KV_ExitDestinationPointerDeserializer::forget(const KV_Polygon* polygon) {
    auto [at, end] = m_polygons.equal_range(polygon->m_index);
    while (at != end && at->second != polygon) ++at;
    if (at != end) m_polygons.erase(at);
}

void KV_ExitDestinationPointerDeserializer::deserialize(KV_LevelEntity* root, KV_Material* sealingMaterial) {
    KV_PreIterator entities = root->createIterator();
    deserialize(&entities, sealingMaterial);
}

void KV_ExitDestinationPointerDeserializer::deserialize(KV_EntityIterator* entities,
                                                        KV_Material* sealingMaterial) {
    // Set before the walk, because visit and seal read it.
    m_pSealingMaterial = sealingMaterial;
    // Starts from the beginning even if the caller has already moved the iterator.
    for (entities->begin(); !entities->end(); ++*entities) (**entities)->acceptACVisitor(*this);
    // An exit that has lost its portal still leads somewhere.
    for (const auto& [index, polygon] : m_polygons)
        if (!connect(*polygon)) seal(*polygon);
    sealOneWayExits();
    m_pSealingMaterial = nullptr;
    reset();
}

void KV_ExitDestinationPointerDeserializer::visit(KV_LevelEntityPortal& portal) {
    KV_Polygon* const polygon = portal.getPortalPolygon();
    if (!polygon || connect(*polygon)) return;

    const int index = polygon->m_exitDestinationIndex;
    // Without a material to seal with, a number that leads nowhere ends the loading. A portal
    // whose exit has no number passes on to be sealed.
    if (!m_pSealingMaterial && index != KV_Polygon::NON_EXIT_INDEX)
        R_throw<KV_ExitDestinationPointerDeserializationException>(index);
    Sys->verbose("LevelLoader      : Sealed exit %d", index);
    Sys->verbose(" with name(%s)\n", portal.generateQualifiedName().c_str());
    Sys->verbose("KV_ExitDestinationPointerDeserializer::visit : portal@%8X polygon@%8X\n",
                 shortAddress(&portal), shortAddress(polygon));
    seal(*polygon);
}

void KV_ExitDestinationPointerDeserializer::seal(KV_Polygon& exit) const {
    // Fetched before sealing, after which the polygon may no longer lead to its portal. The
    // document is then told of the portal as lost.
    auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(exit.m_pVirtualNode);
    exit.sealExit(m_pSealingMaterial);
    if (portal && portal->getDocument()) portal->getDocument()->addLostEntity(portal);
}

// All are found before the first is sealed, so that of two exits which lead to each other none goes because
// a third one leads there too.
void KV_ExitDestinationPointerDeserializer::sealOneWayExits() const {
    std::vector<KV_Polygon*> exits;
    for (const auto& [index, polygon] : m_polygons) {
        const KV_Polygon* const partner = polygon->m_pExitDestination;
        // An exit that leads to itself would pass the test for leading back, so it is caught
        // separately. If A and B lead to each other and C leads to A, only C is sealed. Asking for
        // an exit first keeps walls, which may have no partner, from being followed.
        if (polygon->isExitPolygon() && (partner == polygon || partner->m_pExitDestination != polygon))
            exits.push_back(polygon);
    }
    std::vector<CString> names;
    for (KV_Polygon* exit : exits) {
        // The name is taken before sealing, while the portal can still be found; an exit without
        // one goes by its parent.
        const KV_LevelEntity* const portal = exit->getLevelEntityPortal();
        names.push_back(KV_HierarchyUtils::getFullyQualifiedName(portal ? portal : exit->getParent()));
        seal(*exit);
    }
    KV_reportProblems("These exits lead to polygons that do not lead back. They have become walls.", names);
}

// Connects one direction only: an exit with number 7 gets the first polygon collected under 7, and
// its partner is connected on its own turn. The number is cleared then, as the pointer takes its
// place. An exit that is already connected is left alone.
bool KV_ExitDestinationPointerDeserializer::connect(KV_Polygon& exit) const {
    if (exit.m_pExitDestination) return true;
    const auto [destination, end] = m_polygons.equal_range(exit.m_exitDestinationIndex);
    if (destination == end) return false;
    exit.m_pExitDestination = destination->second;
    exit.m_exitDestinationIndex = KV_Polygon::NON_EXIT_INDEX;
    return true;
}
