#pragma once

#include <cstdint>
#include <span>
#include <vector>

// One array for the lists of many objects. It only grows: copies of an object share its list.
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
    bool endsAt(int index) const { return std::size_t(index) == m_items.size(); }

private:
    std::vector<T> m_items;
};

// The part of a pool that belongs to one object. One that was read from a file and does not lie in the pool
// is empty.
template <class T> class X_LevelDBPoolRange {
public:
    explicit X_LevelDBPoolRange(X_LevelDBPool<T>& pool) : m_pool(&pool) {}
    X_LevelDBPoolRange(const X_LevelDBPoolRange&) = default;
    X_LevelDBPoolRange& operator=(const X_LevelDBPoolRange&) = default;

    int getFirst() const { return m_first; }
    int getCount() const { return m_pool->holds(m_first, m_count) ? m_count : 0; }
    const T& operator[](int index) const { return (*m_pool)[std::size_t(m_first + index)]; }
    T& operator[](int index) { return (*m_pool)[std::size_t(m_first + index)]; }
    std::vector<T> copy() const {
        std::vector<T> items;
        for (int i = 0; i < getCount(); ++i) items.push_back((*this)[i]);
        return items;
    }

    void set(int first, int count) { m_first = first, m_count = count; }
    void set(std::span<const T> items) {
        const int count = int(items.size());
        m_first = count ? m_pool->add(items) : -1;
        m_count = count;
    }
    void add(const T& item) {
        if (!getCount() || !m_pool->endsAt(m_first + m_count)) set(copy()); // others lie behind it
        const int first = m_pool->add({&item, 1});
        if (!m_count) m_first = first;
        ++m_count;
    }

private:
    X_LevelDBPool<T>* m_pool;
    int m_first = -1, m_count = 0;
};
