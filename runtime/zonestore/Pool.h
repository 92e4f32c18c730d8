#pragma once

#include <cstdint>
#include <span>
#include <vector>

// One array for the lists of many objects. It only grows: copies of an object share its list. References to
// items last until then.
template <class T> class X_LevelDBPool {
public:
    bool holds(int first, int count) const {
        return first >= 0 && count >= 0 && std::size_t(first) + std::size_t(count) <= m_items.size();
    }
    T& operator[](std::size_t index) { return m_items[index]; }
    const T& operator[](std::size_t index) const { return m_items[index]; }

    int add(std::span<const T> items) { // answers where they begin
        const int first = int(m_items.size());
        m_items.insert(m_items.end(), items.begin(), items.end());
        return first;
    }

private:
    std::vector<T> m_items;
};

// The part of a pool that belongs to one object. One that was read from a file and does not lie in the pool
// is empty.
template <class T> class X_LevelDBPoolRange {
public:
    explicit X_LevelDBPoolRange(X_LevelDBPool<T>& pool) : m_pool(&pool) {}
    // A copy has no part in the room behind the items.
    X_LevelDBPoolRange(const X_LevelDBPoolRange& other)
        : m_pool(other.m_pool), m_first(other.m_first), m_count(other.m_count) {}
    X_LevelDBPoolRange& operator=(const X_LevelDBPoolRange& other) {
        m_pool = other.m_pool;
        set(other.m_first, other.m_count);
        return *this;
    }

    int getFirst() const { return m_first; }
    int getCount() const { return m_pool->holds(m_first, m_count) ? m_count : 0; }
    const T& operator[](int index) const { return (*m_pool)[std::size_t(m_first + index)]; }
    T& operator[](int index) { return (*m_pool)[std::size_t(m_first + index)]; }
    std::vector<T> copy() const {
        std::vector<T> items;
        for (int i = 0; i < getCount(); ++i) items.push_back((*this)[i]);
        return items;
    }

    void set(int first, int count) { m_first = first, m_count = count, m_room = 0; }
    void set(std::span<const T> items) { set(items.empty() ? -1 : m_pool->add(items), int(items.size())); }
    void add(T item) { // by value: it may lie in the pool, which moves
        if (getCount() >= m_room) {
            // Twice the room each time, because lists grow by turns and none can grow where it lies.
            std::vector<T> items = copy();
            const int count = int(items.size());
            items.resize(2 * items.size() + 4);
            set(m_pool->add(items), count);
            m_room = int(items.size());
        }
        (*this)[m_count++] = item;
    }

private:
    X_LevelDBPool<T>* m_pool;
    int m_first = -1, m_count = 0;
    int m_room = 0; // for how many items there is a place, in a list that grows
};
