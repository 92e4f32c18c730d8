/*
 * Writes and reads entity trees as nested records: common data, data of the particular kind, then
 * the children. Loading must follow the exact order of saving, with version numbers deciding which
 * later fields are present. The kind is written at the front of the common data but read by the
 * parent's loadChildren, which needs it to create the right object. Nodes that refer to the
 * parent's polygons are settled after all the children are in, and world placements once a whole
 * level has been read.
 */
#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/VirtualNode.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <cmath>
#include <vector>

namespace {

// The message is made of the base class's text, the reason and one number, such as the unknown
// kind or the depth limit.
class UnreadableEntity : public R_MemoryFileException_DataError {
public:
    UnreadableEntity(const R_MemoryFile& file, const char* reason, int value)
        : R_MemoryFileException_DataError(file.getFilename()) {
        setError("%s: %s %d", CString(getErrorMessage()).GetString(), reason, value);
    }
};

// Looks at the first two axes alone, as levels have always been checked.
void checkRotation(const KV_LevelEntity& entity, const M_Matrix3d& rotation) {
    // The product of a rotation and its transpose is the identity, so the difference should be
    // near 0. A first row of length 1.001 gives about 0.002 and counts as broken. The comparison
    // is negated so that a NaN counts as well.
    const M_Matrix3d difference = rotation * rotation.transposed() - M_Matrix3d();
    bool broken = false;
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < 2; ++column) broken |= !(std::abs(difference[row][column]) <= 0.001);
    if (!broken) return;
    difference.print("AAt");
    rotation.print(entity.getName());
    // The entity is only noted; its rotation is used as it was read.
    if (entity.getDocument()) entity.getDocument()->addBrokenEntity(&entity);
}

} // namespace

void KV_LevelEntity::assignSavedIdentities() {
    // Numbers start at 1, because 0 stands for no identity when loading. This has to run before
    // save, which writes the numbers as they are.
    std::uint32_t identity = 0;
    visitTree([&identity](KV_LevelEntity* entity) { entity->m_savedIdentity = ++identity; });
}

void KV_LevelEntity::save(R_MemoryFile& file) const {
    if (m_pDocument) m_pDocument->advanceWaitCursor();
    saveCommonEntityData(file);
    saveEntitySpecificData(file);
    saveChildren(file);
}

void KV_LevelEntity::load(R_MemoryFile& file) {
    if (m_pDocument) m_pDocument->advanceWaitCursor();
    // Remembers the count so that newer records in this entity's own data can be told apart. The
    // comparison comes before the children load, or their newer records would be charged to this
    // entity.
    const int newer = KV_countNewerRecords();
    loadCommonEntityData(file);
    loadEntitySpecificData(file);
    if (m_pDocument && KV_countNewerRecords() > newer) m_pDocument->addNewerEntity(this);
    loadChildren(file);
    // World values depend on the parents, so they are worked out once, from the top, when the
    // whole level is present.
    if (m_typeId == KV_TYPE_LEVEL) handleParenting(false);
}

void KV_LevelEntity::saveCommonEntityData(R_MemoryFile& file) const {
    file << static_cast<int>(m_typeId);
    file.createChunk(0, KAVRO_LVL_ENTITY_VERSION);
    file << R_ULong(m_savedIdentity) << m_position << m_rotation << getBBoxMin() << getBBoxMax()
         << getBoundingRadius();
    file << m_generalProperties.visible << m_generalProperties.excludedFromGame
         << m_generalProperties.excludedFromLighting << m_generalProperties.exportRegroupingEnabled
         << m_generalProperties.gameplayCritical;
    file << m_name << hasFSM();
    if (m_pFSM) {
        // The machine goes into a buffer of its own, as its size has to be written before its
        // bytes.
        R_MemoryFile machine(8192u);
        m_pFSM->save(machine);
        file << machine.getSize();
        file.write(machine.getAddress(), machine.getSize());
    }
    file.closeChunk();
}

void KV_LevelEntity::loadCommonEntityData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_VERSION);
    const unsigned version = data.getVersion();

    if (version > 1) {
        R_ULong identity;
        data >> identity;
        m_savedIdentity = identity;
        // Lets references by saved number be turned into entities later. 0 is left out, or all
        // entities without a number would share one entry.
        if (identity != 0u) KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap[identity] = this;
    }
    data >> m_position >> m_rotation >> m_bboxMin >> m_bboxMax >> m_boundingRadius;
    invalidateBounds(); // files may hold older ones
    data >> m_generalProperties.visible >> m_generalProperties.excludedFromGame >>
        m_generalProperties.excludedFromLighting;
    if (version > 2) data >> m_generalProperties.exportRegroupingEnabled;
    // Records before version 4 lack this flag. Four kinds then get false, and the others keep the
    // value they were created with.
    if (version > 3)
        data >> m_generalProperties.gameplayCritical;
    else if (m_typeId == KV_TYPE_AI_NODE || m_typeId == KV_TYPE_MESH || m_typeId == KV_TYPE_TRI_MESH ||
             m_typeId == KV_TYPE_PREFAB)
        m_generalProperties.gameplayCritical = false;

    CString name;
    data >> name;
    takeName(name);
    checkRotation(*this, m_rotation);

    bool withFSM;
    data >> withFSM;
    if (withFSM) {
        createFSM();
        // These bytes must stay alive until the machine has loaded, as the file below is set up on
        // their address.
        std::vector<std::uint8_t> bytes(data.readCount<unsigned>());
        data.read(bytes.data(), static_cast<unsigned>(bytes.size()));
        R_MemoryFile machine(bytes.data(), static_cast<unsigned>(bytes.size()), false);
        // Errors raised while the machine loads can then name the real file.
        machine.setFilename(file.getFilename());
        m_pFSM->load(machine);
    }
}

// Checked when writing too, so that no file comes out that cannot be read again.
struct KV_LevelEntity::RecordDepth {
    explicit RecordDepth(const R_MemoryFile& file) {
        // Throws before counting up. The destructor does not run for an object whose constructor
        // threw, so the count stays balanced.
        if (s_recordDepth >= MaximumDepth)
            R_throw<UnreadableEntity>(file, "its entities are nested deeper than", MaximumDepth);
        ++s_recordDepth;
    }
    ~RecordDepth() { --s_recordDepth; }
};

void KV_LevelEntity::saveChildren(R_MemoryFile& file) const {
    // Counts one level for as long as the children are being written, and is undone even if one of
    // them throws.
    const RecordDepth depth(file);
    file << static_cast<unsigned>(m_children.size());
    for (const KV_LevelEntity* child : m_children) child->save(file);
}

void KV_LevelEntity::loadChildren(R_MemoryFile& file) {
    std::vector<KV_VirtualNode*> virtualNodes;
    {
        // The block ends this level before the nodes are settled below.
        const RecordDepth depth(file);
        unsigned count;
        for (file >> count; count > 0; --count) {
            int typeId;
            file >> typeId;
            // Owns the child until add takes it over, so a load that throws does not leave it
            // behind.
            std::unique_ptr<KV_LevelEntity> child(
                KV_EntityFactory::instance()->createEntity(typeId, m_pDocument));
            if (!child)
                R_throw<UnreadableEntity>(file, "it holds an entity that cannot be made, of kind", typeId);
            child->load(file);
            if (auto* node = dynamic_cast<KV_VirtualNode*>(child.get())) virtualNodes.push_back(node);
            add(child.release(), false);
        }
    }
    // The children were added without updating names, which is done here once for all of them.
    updateNamesBelow();

    // Waits until all siblings are loaded. The nodes that come back are dropped, unless the
    // document takes them as lost entities; without a document, all of them go. Each is taken out
    // of the children before it is deleted, so that no dangling pointer stays in the list.
    for (KV_VirtualNode* node : KV_VirtualNode::resolve(virtualNodes)) {
        if (m_pDocument && m_pDocument->addLostEntity(node)) continue; // the stored selection counts it still
        remove(node);
        R_delete(static_cast<KV_LevelEntity*>(node));
    }
}
