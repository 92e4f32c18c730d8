/*
 * Keeps the selected entities in an ordered list, with an index from each entity to its place in
 * it. Adding and removing update both and set a change flag, which stays set until the observers
 * are notified. Files store the selection as running numbers from a fixed walk through the tree,
 * so loading and saving must walk alike.
 */
#include "scenedoc/document/Selection.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <cstdint>

namespace {

// How a file tells what is selected.
enum Form : std::uint8_t { NothingStored = 0, InChunk = 2 }; // anything else: the numbers alone

// The order in which files number the entities: a parent before its children, the last child first.
template <class Entity, class Function> void visitInStoredOrder(Entity* root, Function&& function) {
    // A stack: the children are pushed in order and taken from the back. A root with children A
    // and B is visited as root, B, what is below B, then A.
    std::vector<Entity*> pending{root};
    while (!pending.empty()) {
        Entity* const entity = pending.back();
        pending.pop_back();
        function(entity);
        pending.insert(pending.end(), entity->getChildren().begin(), entity->getChildren().end());
    }
}

// Some levels hold the numbers as ints, others as unsigned ones.
std::vector<unsigned> readNumbers(R_MemoryFile& file) {
    file.readTag(R_MemoryFile::TypeList);
    std::vector<unsigned> numbers(file.readCount());
    for (unsigned& number : numbers) {
        R_MemoryFile::BasicType type;
        // Looks at the type byte and steps back over it, so that the read below still finds it and
        // can use the matching type.
        file.read(&type, 1);
        file.seek(-1, R_MemoryFile::SeekRelative);
        if (type == R_MemoryFile::TypeInt ||
            (type >= R_MemoryFile::TypeInt3 && type <= R_MemoryFile::TypeInt1)) {
            int value;
            file >> value;
            number = value;
        } else {
            file >> number;
        }
    }
    return numbers;
}

} // namespace

// Goes through the assignment, as copying the index member by member would leave iterators into
// the other list.
KV_Selection::KV_Selection(const KV_Selection& other) { *this = other; }

// Testing against the front is enough, because add puts an entity without a selected parent there
// and others behind theirs. The top of a selected subtree thus comes before its members.
KV_LevelEntity* KV_Selection::getOnly() const {
    if (m_entities.empty()) return nullptr;
    KV_LevelEntity* const first = m_entities.front();
    const bool isOnly = std::ranges::all_of(
        m_entities, [=](const KV_LevelEntity* entity) { return entity == first || entity->isParent(first); });
    return isOnly ? first : nullptr;
}

// Takes over the observers as well, and counts as a change even if the entities are the same.
KV_Selection& KV_Selection::operator=(const KV_Selection& other) {
    if (this == &other) return *this;
    m_observers = other.m_observers;
    m_entities = other.m_entities;
    m_isChanged = true;
    m_index.clear();
    for (auto i = m_entities.begin(); i != m_entities.end(); ++i) m_index[*i] = i;
    return *this;
}

// Null and entities already selected are ignored without setting the change flag. Selecting C and
// then its parent P gives the order P, C.
void KV_Selection::add(KV_LevelEntity* entity) {
    if (!entity || isInSelection(entity)) return;
    if (auto* prefab = dynamic_cast<KV_LevelEntityPrefab*>(entity)) prefab->addContentToSelection(true, this);
    KV_LevelEntity* const parent = KV_HierarchyUtils::getFirstSelectedParent(entity, this);
    const auto place = parent ? std::next(m_index.at(parent)) : m_entities.begin();
    m_index[entity] = m_entities.insert(place, entity);
    m_isChanged = true;
}

// The content of a prefab is deselected even when the prefab itself is not selected.
void KV_Selection::remove(KV_LevelEntity* entity) {
    if (auto* prefab = dynamic_cast<KV_LevelEntityPrefab*>(entity))
        prefab->addContentToSelection(false, this);
    const auto found = m_index.find(entity);
    if (found == m_index.end()) return;
    // The list entry goes first, since erasing from the index invalidates `found`. Other stored
    // iterators must survive this, so the list type may not be one that moves its elements.
    m_entities.erase(found->second);
    m_index.erase(found);
    m_isChanged = true;
}

void KV_Selection::clear() {
    // Keeps a change not yet announced, and clearing an empty selection adds none.
    m_isChanged |= !m_entities.empty();
    m_entities.clear();
    m_index.clear();
}

void KV_Selection::addSubTrees(bool add, KV_LevelEntity* entity) {
    entity->visitTree([&](KV_LevelEntity* each) { add ? this->add(each) : remove(each); });
}

// The function must not deselect entities, as the loop stands on the list itself.
void KV_Selection::forEachSelected(KV_ForEach* function) {
    for (KV_LevelEntity* entity : m_entities) (*function)(entity);
}

// True for an empty selection.
bool KV_Selection::areAllSelectedParantedToSelectedRoom() const {
    return std::all_of(m_entities.begin(), m_entities.end(), [this](const KV_LevelEntity* entity) {
        return isInSelection(KV_HierarchyUtils::getRoomContaining(entity));
    });
}

// Looks only at direct children and appends to the output.
void KV_Selection::getListOfNonSelectedChildren(std::vector<KV_LevelEntity*>& out) const {
    for (const KV_LevelEntity* entity : m_entities)
        for (KV_LevelEntity* child : entity->getChildren())
            if (!isInSelection(child) && !KV_isVirtualNode(child->getEntityId())) out.push_back(child);
}

void KV_Selection::registerObserver(KV_SelectionObserver* observer) {
    if (observer) m_observers.push_back(observer);
}

// Removes every entry of the observer, also when it was registered more than once.
void KV_Selection::unregisterObserver(KV_SelectionObserver* observer) { std::erase(m_observers, observer); }

void KV_Selection::notifyObservers(KV_SelectionObserver* sender) {
    // Reset before the calls, so that a change made by an observer is still marked afterwards.
    m_isChanged = false;
    for (KV_SelectionObserver* observer : m_observers) observer->selectionChangedNotification(sender);
}

// Replaces the selection. `notStored` is an entity of the tree that the file did not count: it is
// passed over without using up a number, or all numbers behind it would be off by one.
void KV_Selection::load(R_MemoryFile& file, KV_Document* document, const KV_LevelEntity* notStored) {
    clear();
    std::uint8_t form;
    file >> form;
    if (form == NothingStored) return;

    std::vector<unsigned> selected;
    if (form == InChunk) {
        R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_SELECTION_VERSION);
        std::uint8_t any, autoSelectChildren;
        data >> any;
        if (any == 1) selected = readNumbers(data);
        data >> autoSelectChildren;
        document->setAutoSelectChildren(autoSelectChildren == 1);
    } else {
        selected = readNumbers(file);
    }

    // One pass is enough because the numbers rise, as save writes them. With root, B and A visited
    // in this order, the numbers 0 and 2 select the root and A.
    auto next = selected.begin();
    unsigned number = 0;
    visitInStoredOrder<KV_LevelEntity>(document->accessLevel(), [&](KV_LevelEntity* entity) {
        if (entity == notStored) return;
        if (next != selected.end() && *next == number) {
            add(entity);
            ++next;
        }
        ++number;
    });
}

// The level itself has number 0, and unselected entities are counted too. The list is left out
// when nothing is selected, which the byte before it tells the reader.
void KV_Selection::save(R_MemoryFile& file, const KV_Document* document) const {
    file << std::uint8_t(InChunk);
    file.createChunk(0, KAVRO_SELECTION_VERSION);
    file << std::uint8_t(!m_entities.empty());
    if (!m_entities.empty()) {
        std::vector<unsigned> selected;
        unsigned number = 0;
        visitInStoredOrder<const KV_LevelEntity>(document->getLevel(), [&](const KV_LevelEntity* entity) {
            if (isInSelection(entity)) selected.push_back(number);
            ++number;
        });
        file << selected;
    }
    file << std::uint8_t(document->getAutoSelectChildren());
    file.closeChunk();
}
