#pragma once

#include <list>

class KV_LevelEntity;
using KV_EntityList = std::list<KV_LevelEntity*>;

// Walks entities of a level. An iterator stands on the first element when it is made; changing the lists that
// it walks invalidates it.
//
//   for (auto i = entity->createIterator(); !i.end(); ++i) (*i)->...
class KV_EntityIterator {
public:
    virtual ~KV_EntityIterator() = default;
    virtual void begin() = 0;
    virtual bool end() const = 0;
    virtual KV_EntityIterator& operator++() = 0;
    virtual KV_LevelEntity* operator*() const = 0;
};

// Over one list: the children of an entity, or a selection.
class KV_ChildIterator : public KV_EntityIterator {
public:
    explicit KV_ChildIterator(const KV_EntityList& list) : m_list(&list), m_at(list.begin()) {}
    void begin() override { m_at = m_list->begin(); }
    bool end() const override { return m_at == m_list->end(); }
    KV_ChildIterator& operator++() override {
        ++m_at;
        return *this;
    }
    KV_LevelEntity* operator*() const override { return *m_at; }

private:
    const KV_EntityList* m_list;
    KV_EntityList::const_iterator m_at;
};
using KV_SelectionIterator = KV_ChildIterator;

// Over all descendants, each parent before its children; the entity that it starts from is not visited. It
// finds its way through the entities' own places in the tree, so that no depth costs it memory.
class KV_PreIterator : public KV_EntityIterator {
public:
    explicit KV_PreIterator(const KV_EntityList& children) : m_children(&children) { begin(); }
    void begin() override {
        m_list = m_children;
        m_at = m_children->begin();
    }
    bool end() const override { return m_list == m_children && m_at == m_list->end(); }
    KV_PreIterator& operator++() override;
    KV_LevelEntity* operator*() const override { return *m_at; }

private:
    const KV_EntityList* m_children;
    const KV_EntityList* m_list; // where the position lies
    KV_EntityList::const_iterator m_at;
};

// The same walks over entities that must not change.
template <class Iterator> class KV_ConstIterator {
public:
    explicit KV_ConstIterator(const KV_EntityList& list) : m_iterator(list) {}
    void begin() { m_iterator.begin(); }
    bool end() const { return m_iterator.end(); }
    KV_ConstIterator& operator++() {
        ++m_iterator;
        return *this;
    }
    const KV_LevelEntity* operator*() const { return *m_iterator; }

private:
    Iterator m_iterator;
};
using KV_ConstChildIterator = KV_ConstIterator<KV_ChildIterator>;
using KV_ConstPreIterator = KV_ConstIterator<KV_PreIterator>;
using KV_ConstSelectionIterator = KV_ConstChildIterator;
