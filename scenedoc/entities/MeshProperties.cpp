/*
 * Reads and writes the mesh settings across several record layouts and settles values that depend
 * on the owner or the shared database. Old records stop early, so each later field is read only if
 * the version has it and otherwise keeps its present value. Physical material names are filled in
 * or checked only when a shared database exists.
 */
#include "scenedoc/entities/MeshProperties.h"

#include "bedrock/MemoryFile.h"
#include "platform/services/Text.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"

void KV_MeshProperties::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_MESHPROPERTIES_VERSION);
    // The order is the file format and has to match load; the fields from generateConvexHull on
    // were added one per chunk version.
    file << characterCollisions << useLightmaps << pointlightsAffect << continuousUpdate << bulletCollisions
         << castNoShadows << collisions << blockExplosions << doNotRender << noDecals << soundEnvironment
         << generateConvexHull << rayTracing << physicalMaterial << elevator << m_boundingBoxHull;
    file.closeChunk();
}

void KV_MeshProperties::load(R_MemoryFile& file, int ownerVersion) {
    // Up to version 5 of the owner the fields stood in the owner's own chunk.
    const bool chunked = ownerVersion > 5;
    R_MemoryFile::Chunk chunk =
        chunked ? KV_takeRecord(file, KAVRO_LVL_MESHPROPERTIES_VERSION) : R_MemoryFile::Chunk();
    // One name for either source lets the same reads serve both layouts.
    R_MemoryFile& data = chunked ? chunk : file;

    // Owner version 1 has only useLightmaps here, while version 3 has eight flags, starting with
    // characterCollisions.
    if (ownerVersion > 1) data >> characterCollisions;
    data >> useLightmaps;
    if (ownerVersion > 1)
        data >> pointlightsAffect >> continuousUpdate >> bulletCollisions >> castNoShadows >> collisions >>
            blockExplosions;
    if (ownerVersion > 3) data >> doNotRender >> noDecals;
    if (ownerVersion > 4) data >> soundEnvironment;
    soundEnvironment = platform::storedText(soundEnvironment); // as the database has it; older levels differ
    if (chunked) {
        const unsigned version = chunk.getVersion();
        // A chunk of version 3, for example, yields the convex hull and ray tracing flags and
        // nothing after them.
        if (version > 1) data >> generateConvexHull;
        if (version > 2) data >> rayTracing;
        if (version > 3) data >> physicalMaterial;
        if (version > 4) data >> elevator;
        if (version > 5) data >> m_boundingBoxHull;
    }
    // Covers both records older than the field and those that stored an empty name. Without a
    // database it stays empty.
    if (physicalMaterial.empty()) setDefaultPhysicalMaterial();
}

bool KV_MeshProperties::getBoundingBoxHull(const KV_LevelEntity* owner) const {
    // Without an owner the stored flag comes back as it is, whatever the collision switches say.
    if (!owner) return m_boundingBoxHull;
    if (!m_boundingBoxHull || !collisions || !characterCollisions) return false;
    const auto* mesh = dynamic_cast<const KV_LevelEntityMesh*>(owner);
    // Rooms are refused, and so is any owner for which the hierarchy search finds a dynamic
    // entity, itself included.
    return !(mesh && mesh->isRoom()) && !KV_HierarchyUtils::getFirstDynamicParentOrSelf(owner);
}

void KV_MeshProperties::setDefaultPhysicalMaterial() {
    if (const KV_SharedDB* database = KV_SharedDB::instance())
        physicalMaterial = database->getDefaultPhysicalMaterial();
}

void KV_MeshProperties::setAndCheckPhysicalMaterial() {
    // An empty name gets the default instead of being checked; a name that is present is replaced
    // by what the database returns for it.
    if (physicalMaterial.empty())
        setDefaultPhysicalMaterial();
    else if (const KV_SharedDB* database = KV_SharedDB::instance())
        physicalMaterial = database->getCheckedSharedDBName(KV_TYPE_MESH, physicalMaterial);
}
