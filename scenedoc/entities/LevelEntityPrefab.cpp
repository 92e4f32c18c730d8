/*
 * Manages an instance of a prefab and the content node that holds its entities. The instance finds
 * its content by looking through its children, so no separate pointer has to be kept in step. It
 * stores its type, whether it is editable and its radius, while the content node writes no data of
 * its own and takes its bounds from the entities below it.
 */
#include "scenedoc/entities/LevelEntityPrefab.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/Selection.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/VirtualNode.h"

KV_LevelEntityPrefab::KV_LevelEntityPrefab() : KV_UISphereEntity(KV_TYPE_PREFAB, KV_PICTURE_PREFAB, 0.25) {
    createFSM();
}

KV_LevelEntityPrefab::KV_LevelEntityPrefab(const KV_LevelEntityPrefab& other)
    : KV_UISphereEntity(other), m_bEditable(other.m_bEditable), m_prefabType(other.m_prefabType),
      m_source(other.m_source) {
    createFSM();
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntity* KV_LevelEntityPrefab::clone() const { return R_new<KV_LevelEntityPrefab>(*this); }

const KV_LevelEntityPrefabContent* KV_LevelEntityPrefab::getPrefabContent() const {
    // The first child of this kind is the content, and its kind is what makes the static_cast
    // valid. Null means that there is none yet.
    for (const KV_LevelEntity* child : getChildren())
        if (child->getEntityId() == KV_TYPE_PREFAB_CONTENT)
            return static_cast<const KV_LevelEntityPrefabContent*>(child);
    return nullptr;
}

KV_LevelEntityPrefabContent* KV_LevelEntityPrefab::accessPrefabContent() {
    return const_cast<KV_LevelEntityPrefabContent*>(getPrefabContent());
}

KV_LevelEntityPrefabContent* KV_LevelEntityPrefab::createPrefabContent() {
    // Existing content is handed back, so calling this twice does not add a second node.
    if (KV_LevelEntityPrefabContent* content = accessPrefabContent()) return content;
    KV_LevelEntity* content =
        KV_EntityFactory::instance()->createEntity(KV_TYPE_PREFAB_CONTENT, getDocument());
    content->setName("prefab", true);
    // The new node starts with the instance's own visibility and exclusion settings, so that the
    // two agree from the beginning.
    content->setGeneralProperties(getGeneralProperties());
    add(content, true);
    return static_cast<KV_LevelEntityPrefabContent*>(content);
}

void KV_LevelEntityPrefab::addContentToSelection(bool add, KV_Selection* selection) {
    KV_LevelEntityPrefabContent* content = accessPrefabContent();
    if (!content) return;
    const auto change = [add, selection](KV_LevelEntity* entity) {
        if (add)
            selection->add(entity);
        else
            selection->remove(entity);
    };
    // Editable content is represented by its node alone. Otherwise the whole tree from the content
    // node down is added or removed, so the same editable state must hold for both calls, or part
    // of the tree stays selected.
    if (m_bEditable)
        change(content);
    else
        content->visitTree(change);
}

void KV_LevelEntityPrefab::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_PREFAB_VERSION);
    file << m_prefabType << m_bEditable << getRadius();
    file.closeChunk();
}

void KV_LevelEntityPrefab::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_PREFAB_VERSION);
    const int version = static_cast<int>(data.getVersion());
    // There is no reading of older layouts: a record of version 2 ends in an exception that
    // carries 3 as the expected version and 2 as the one found.
    if (version < KAVRO_LVL_ENTITY_PREFAB_VERSION)
        R_throw<KV_Document_Exception_InvalidPrefabFormat>(KAVRO_LVL_ENTITY_PREFAB_VERSION, version);
    double radius;
    data >> m_prefabType >> m_bEditable >> radius;
    setRadius(radius);
}

KV_LevelEntityPrefabContent::KV_LevelEntityPrefabContent()
    : KV_LevelEntity(KV_TYPE_PREFAB_CONTENT, KV_PICTURE_PREFAB_CONTENT) {}

KV_LevelEntityPrefabContent::KV_LevelEntityPrefabContent(const KV_LevelEntityPrefabContent& other)
    : KV_LevelEntity(other) {
    createRenderer(&KV_EntityRendererFactory::createPrefabContentRenderer);
}

KV_LevelEntity* KV_LevelEntityPrefabContent::clone() const {
    return R_new<KV_LevelEntityPrefabContent>(*this);
}

bool KV_LevelEntityPrefabContent::onCanAdd(int typeId) const {
    // Prefabs are refused as direct children even though an instance may stand elsewhere.
    return KV_isPlaceable(typeId) && typeId != KV_TYPE_PREFAB;
}

void KV_LevelEntityPrefabContent::calculateBoundingBox() {
    // Starts from an inside-out box, which stays that way if no entity contributes to it.
    clearBoundingBox(m_bboxMin, m_bboxMax);
    for (KV_ConstPreIterator i = createConstIterator(); !i.end(); ++i) {
        // Virtual nodes stand for parts of their parent and add no extent here.
        if (KV_isVirtualNode((*i)->getEntityId())) continue;
        M_Vector3d min = (*i)->getBBoxMin(), max = (*i)->getBBoxMax();
        if (dynamic_cast<const KV_UISphereEntity*>(*i)) { // whose box lies about its own origin
            // Shifts such a box into the world. One reaching from -0.25 to 0.25 on an entity at x
            // = 10 counts as 9.75 to 10.25; without the shift it would pull the result towards the
            // origin.
            min += (*i)->getWorldPosition();
            max += (*i)->getWorldPosition();
        }
        for (int axis = 0; axis < 3; ++axis) {
            m_bboxMin[axis] = std::min(m_bboxMin[axis], min[axis]);
            m_bboxMax[axis] = std::max(m_bboxMax[axis], max[axis]);
        }
    }
    invalidateBounds(); // what stands below does not tell when it changes
}

void KV_LevelEntityPrefabContent::loadEntitySpecificData(R_MemoryFile& file) {
    file.skipChunk(); // only older files have one
}
