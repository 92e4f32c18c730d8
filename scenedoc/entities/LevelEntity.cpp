/*
 * Keeps an entity's place in the level tree and its name in step. Joining, leaving and renaming
 * share the parent pointer, the list of children and the parent's index of names, and their order
 * matters because setName reads them halfway through a join. An entity also stores its full path,
 * which is made anew for its whole subtree after a rename or a join, except while a record is
 * being handled. The rest answers what an entity is to the game and manages its renderer and state
 * machine.
 */
#include "scenedoc/entities/LevelEntity.h"

#include "bedrock/System.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/NameValidator.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <algorithm>
#include <cstdlib>

int KV_LevelEntity::s_recordDepth = 0;

KV_LevelEntity::KV_LevelEntity(KV_EntityTypeId typeId, KV_EntityPicture picture)
    : m_typeId(typeId), m_picture(picture) {
    clearBoundingBox(m_bboxMin, m_bboxMax);
}

KV_LevelEntity::KV_LevelEntity(const KV_LevelEntity& other)
    : KV_LevelEntity(other.m_typeId, other.m_picture) {
    *this = other;
}

KV_LevelEntity& KV_LevelEntity::operator=(const KV_LevelEntity& other) {
    if (this == &other) return *this;
    m_position = other.m_position;
    m_worldPosition = other.m_worldPosition;
    m_rotation = other.m_rotation;
    m_worldRotation = other.m_worldRotation;
    m_inverseWorldRotation = other.m_inverseWorldRotation;
    m_bboxMin = other.m_bboxMin;
    m_bboxMax = other.m_bboxMax;
    m_boundingRadius = other.m_boundingRadius;
    m_pDocument = other.m_pDocument;
    m_generalProperties = other.m_generalProperties;
    // The box above was copied without first bringing the other's up to date, so it is marked to
    // be worked out again.
    invalidateBounds();
    m_bExpanded = false;
    // Under a parent this goes through setName, so an entity that is assigned the data of its
    // sibling "Door" gets a free name instead.
    takeName(other.m_name);
    return *this;
}

KV_LevelEntity::~KV_LevelEntity() {
    // Emptied before the children go, so whoever still shares this slot reads null and not a dead
    // entity.
    if (m_place) *m_place = nullptr;
    for (KV_LevelEntity* child : m_children) R_delete(child);
    if (m_pDocument) m_pDocument->removeFromLastHidden(this);
    // One that a read drops again must not be found by the messages that are read with it.
    if (m_savedIdentity) {
        auto& read = KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap;
        if (const auto found = read.find(m_savedIdentity); found != read.end() && found->second == this)
            read.erase(found);
    }
}

const std::shared_ptr<KV_LevelEntity*>& KV_LevelEntity::getPlace() {
    if (!m_place) m_place = std::make_shared<KV_LevelEntity*>(this);
    return m_place;
}

// Names

bool KV_LevelEntity::setName(const CString& wanted, bool makeUnique) {
    CString name = wanted;
    if (name.IsEmpty()) {
        if (!makeUnique) return false;
        // One count for the portals of the whole program. Other kinds start at "_00" and rely on
        // the search for a free name below.
        static int portals = 0;
        name = KV_EntityFactory::instance()->getEntityTypeName(m_typeId);
        name.Remove(' ');
        if (m_typeId == KV_TYPE_PORTAL)
            name.AppendFormat("_%d", portals++);
        else
            name += "_00";
    }

    KV_ChildNames* const siblings = m_pParent ? &m_pParent->m_childNames : nullptr;
    KV_LevelEntity* const bearer = siblings ? siblings->find(name) : nullptr;
    // A change of letter case alone, "door" to "Door", finds the entity itself as bearer; it is no
    // clash and goes on as a rename.
    if (bearer == this && name == m_name) return true;
    // While it is being added it is not listed yet; that mostly happens under its old name.
    const bool listed = siblings && name != m_name && siblings->find(m_name) == this;
    const bool clash = bearer && bearer != this;
    if (clash && !makeUnique) {
        KV_NameValidator::instance()->setLastNameFaultDescription(
            R_STR("Already has a child named :\"%s\"!", name.GetString()));
        return false;
    }

    if (listed) siblings->erase(m_name); // its old name does not stand in its way
    if (clash) name = m_pParent->getNextUniqueName(name);
    // mapNameToObject gives these two words a meaning of their own, so they are refused here, even
    // with makeUnique. The old name stays and goes back into the index, from which it was taken
    // above.
    const bool reserved = name.CompareNoCase("parent") == 0 || name.CompareNoCase("this") == 0;
    if (!reserved) m_name = name;
    if (listed) siblings->insert(m_name, this);
    if (reserved) return false;

    updateNamesBelow();
    KV_FSMChangeManager::instance()->setNameHasChanged();
    return true;
}

// Without a parent the name is taken as it is, even a reserved word; clashes are settled when the
// entity joins one.
void KV_LevelEntity::takeName(const CString& name) {
    if (m_pParent)
        setName(name, true);
    else
        m_name = name;
}

// While a record is read, every entity joins its parent before the parent has a place: the names are made
// once, when the whole of it stands.
void KV_LevelEntity::updateNamesBelow() {
    // Parents are visited before their children, which generateQualifiedName needs: it builds on
    // the parent's stored path.
    if (s_recordDepth == 0) visitTree([](KV_LevelEntity* entity) { entity->updateQualifiedName(); });
}

R_StringI KV_LevelEntity::generateQualifiedName() const {
    return m_pParent ? m_pParent->m_qualifiedName + "::" + m_name.GetString() : R_StringI();
}

KV_LevelEntity* KV_LevelEntity::hasChildNamed(const CString& name) const { return m_childNames.find(name); }

void KV_LevelEntity::splitName(const std::string& name, std::string& base, int& number, int& digits) {
    // Nine digits always fit into an int; further ones belong to the base.
    std::size_t start = name.size();
    while (start > 0 && name.size() - start < 9 && name[start - 1] >= '0' && name[start - 1] <= '9') --start;
    // "Door_07" gives the base "Door_", number 7 and 2 digits. Without digits at the end the
    // number keeps the caller's value, and the digits are added to what the caller passed, so both
    // need a start value.
    if (start < name.size()) number = std::atoi(name.c_str() + start);
    digits += static_cast<int>(name.size() - start);
    base = name.substr(0, start);
}

const KV_LevelEntity* KV_LevelEntity::mapNameToObject(const R_StringI& path,
                                                      const KV_LevelEntity** lastReached) const {
    return KV_HierarchyUtils::mapNameToObject(path, lastReached, this);
}

bool KV_LevelEntity::getObjectReferenceFromMessageString(const KV_LevelEntity* context,
                                                         const R_StringI& message, int& start,
                                                         int& length) const {
    if (!context) context = this;
    const std::size_t first = message.find_first_not_of(" \t");
    if (first == R_StringI::npos || message[first] == '#') return false; // a comment
    // Words stand between blanks, brackets, commas, quotes and the arrow behind the receiver.
    for (std::size_t at = first; at < message.size();) {
        const std::size_t end =
            std::min({message.find_first_of(" \t(),;\"", at), message.find("->", at), message.size()});
        // An empty word is skipped because an empty path resolves to its starting point. In
        // "::Room::Door->open" the word ends at the arrow, as colons do not part words, and gives
        // start 0 and length 12.
        if (end > at && context->mapNameToObject(message.substr(at, end - at))) {
            start = static_cast<int>(at);
            length = static_cast<int>(end - at);
            return true;
        }
        at = end + (message.compare(end, 2, "->") == 0 ? 2 : 1);
    }
    return false;
}

// The tree

// What is nested too deep for a file must not come about.
bool KV_LevelEntity::canAdd(KV_LevelEntity* child) const {
    if (!onCanAdd(child->getEntityId())) return false;
    // How far the child's subtree would sink. Under a parent at depth 2, a child now at 1 moves by
    // 2, and its deepest entity at 3 would come to 5. add does not repeat this test.
    const int change = KV_HierarchyUtils::getEntityDepth(this) + 1 - KV_HierarchyUtils::getEntityDepth(child);
    int deepest = 0;
    child->visitTree([&](const KV_LevelEntity* entity) {
        deepest = std::max(deepest, KV_HierarchyUtils::getEntityDepth(entity) + change);
    });
    return deepest < MaximumDepth;
}

void KV_LevelEntity::add(KV_LevelEntity* child, bool keepWorldPlacement) {
    // The last test keeps a cycle from forming: an entity may not go below itself. Refusals are
    // silent and leave the child where it was.
    if (!child || child == this || child->m_pParent == this || isParent(child)) return;
    KV_LevelEntity* const oldParent = child->m_pParent;
    if (oldParent) oldParent->remove(child);

    countEnemy(child, 1);
    // Set before the name is, so that setName looks among the new siblings. The index gets the
    // child further down, when its final name is known.
    child->m_pParent = this;
    if (!child->setName(child->getName(), true)) child->updateNamesBelow(); // a file may hold reserved names
    child->m_inParent = m_children.insert(m_children.end(), child);
    // One count serves all parents, so a child that comes back ranks last until setRank and
    // sortChildren restore its order.
    static std::uint32_t lastRank = 0;
    child->m_rank = ++lastRank;
    m_childNames.insert(child->m_name, child);
    if (KV_HierarchyManagerInterface* manager = KV_Scenedoc::getHierarchyManagerInterface())
        manager->entityAddedNotification(child);

    if (keepWorldPlacement) {
        // The child already points to its new parent, hence the old one is passed along. Without
        // this branch the local placement stays, and the world placement waits for a later
        // hierarchy pass.
        makeChild(child, oldParent);
        child->handleOwnHierarchy();
    }
}

KV_LevelEntity* KV_LevelEntity::addNew(int typeId, const CString& name) {
    KV_LevelEntity* entity = KV_EntityFactory::instance()->createEntity(typeId, m_pDocument);
    if (!entity) return nullptr;
    entity->setName(name, true);
    add(entity, true);
    return entity;
}

void KV_LevelEntity::remove(KV_LevelEntity* child) {
    if (!child || child->m_pParent != this) return;
    countEnemy(child, -1);
    // Needs the name under which the child was listed, so a rename has to go through setName.
    m_childNames.erase(child->m_name);
    m_children.erase(child->m_inParent);
    child->m_pParent = nullptr;
    if (KV_HierarchyManagerInterface* manager = KV_Scenedoc::getHierarchyManagerInterface())
        manager->entityRemovedNotification(child);
}

void KV_LevelEntity::sortChildren() {
    // Sorting a list relinks its nodes, so the places stored in the children stay valid.
    m_children.sort([](const KV_LevelEntity* a, const KV_LevelEntity* b) { return a->m_rank < b->m_rank; });
}

void KV_LevelEntity::countEnemy(const KV_LevelEntity* child, int change) const {
    // Moving an enemy within a document calls this with -1 and then 1, which leaves its group's
    // count as it was.
    if (child->m_typeId == KV_TYPE_ENEMY && m_pDocument)
        KV_LevelEntityEnemy::count(*m_pDocument, static_cast<const KV_LevelEntityEnemy*>(child)->getGroup(),
                                   change);
}

bool KV_LevelEntity::isParent(const KV_LevelEntity* entity) const {
    if (!entity) return false;
    const KV_LevelEntity* parent = m_pParent;
    while (parent && parent != entity) parent = parent->m_pParent;
    return parent != nullptr;
}

void KV_LevelEntity::forEachEntity(KV_ForEach* function) {
    visitTree([function](KV_LevelEntity* entity) { (*function)(entity); });
}

void KV_LevelEntity::forEachEntity(KV_ForEachConst* function) const {
    visitTree([function](const KV_LevelEntity* entity) { (*function)(entity); });
}

KV_LevelEntity* KV_LevelEntity::getNewMesh() { return addNew(KV_TYPE_MESH, ""); }

// What it is

// Whether the game needs an entity. Meshes, prefabs and AI nodes say so themselves, and speak for what only
// gathers or shapes others.
enum class Need { Always, AsMarked, AsContents, AsMesh };

static Need needOf(KV_EntityTypeId kind) {
    switch (kind) {
    case KV_TYPE_MESH:
    case KV_TYPE_PREFAB:
    case KV_TYPE_TRI_MESH:
    case KV_TYPE_AI_NODE:
        return Need::AsMarked;
    case KV_TYPE_PREFAB_CONTENT:
        return Need::AsContents;
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
        return Need::AsMesh;
    case KV_TYPE_LEVEL:
    case KV_TYPE_FSM:
    case KV_TYPE_TRIGGER:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_ITEM:
    case KV_TYPE_ENEMY:
    case KV_TYPE_DYN_POINTLIGHT:
    case KV_TYPE_PORTAL:
    case KV_TYPE_PLAYER:
    case KV_TYPE_FLARE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        break;
    }
    return Need::Always;
}

// A room decides for itself alone.
bool KV_LevelEntity::isGameplayCritical() const {
    // The climb returns true at an entity that is marked or needed in itself, the level's root
    // included. An unmarked mesh directly in a room stops below the room and depends on its own
    // contents; the same mesh outside a room reaches the root and is needed.
    for (const KV_LevelEntity* entity = this; entity; entity = entity->m_pParent) {
        const Need need = needOf(entity->m_typeId);
        if (need == Need::Always) return true;
        if (need != Need::AsMarked) continue;
        if (entity->m_generalProperties.gameplayCritical) return true;
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity->m_pParent);
        if (mesh && mesh->isRoom()) break;
    }
    return isGameplayCriticalBelow();
}

bool KV_LevelEntity::isGameplayCriticalBelow() const {
    const Need need = needOf(m_typeId);
    if (need == Need::Always) return true;
    if (need == Need::AsMesh) return false;
    if (need == Need::AsMarked && m_generalProperties.gameplayCritical) return true;
    return std::any_of(m_children.begin(), m_children.end(),
                       [](const KV_LevelEntity* child) { return child->isGameplayCriticalBelow(); });
}

bool KV_LevelEntity::isInExcludedFromGameSubtree() const {
    const KV_LevelEntity* entity = this;
    while (entity && !entity->isExcludedFromGame()) entity = entity->m_pParent;
    return entity != nullptr;
}

bool KV_LevelEntity::isInExportRegroupingEnabledSubtree() const {
    const KV_LevelEntity* entity = this;
    while (entity && !entity->isExportRegroupingEnabled()) entity = entity->m_pParent;
    return entity != nullptr;
}

bool KV_LevelEntity::selected() const {
    return m_pDocument && m_pDocument->getSelection()->isInSelection(this);
}

void KV_LevelEntity::createRenderer(RendererMaker make) {
    KV_EntityRendererFactory* factory = KV_Scenedoc::getRendererFactory();
    if (factory && !m_pRenderer) m_pRenderer.reset((factory->*make)(this));
}

// State machine

void KV_LevelEntity::createFSM() {
    if (!m_pFSM) m_pFSM = std::make_unique<E_FSM>(this, true, true);
}

void KV_LevelEntity::deleteFSM() { m_pFSM.reset(); }

void KV_LevelEntity::assignFSMTo(E_FSM* fsm) {
    // Resetting to the machine already held would delete it and keep the dead pointer. Null
    // deletes the present one.
    if (fsm != m_pFSM.get()) m_pFSM.reset(fsm);
}
