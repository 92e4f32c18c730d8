#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <map>
#include <memory>
#include <span>
#include <vector>

// The lists of many objects, one behind the other in a few pages. Copies of an object share its list. A page
// goes with the last list in it.
template <class T> class X_LevelDBPool {
public:
    struct Page {
        int first;            // where in the pool it begins
        std::vector<T> items; // no more than there was room for at first, so that they stay where they are
    };

    // The page in which a stored list lies; null when the pool does not have it.
    std::shared_ptr<Page> find(int first, int count) const {
        const auto next = m_pages.upper_bound(first);
        if (next == m_pages.begin() || count < 0) return nullptr;
        const std::shared_ptr<Page> page = std::prev(next)->second.lock();
        const bool holds =
            page && std::size_t(first - page->first) + std::size_t(count) <= page->items.size();
        return holds ? page : nullptr;
    }

    std::shared_ptr<Page> add(std::span<const T> items) { // to the end of the page
        std::shared_ptr<Page> page = m_last.lock();
        if (!page || page->items.capacity() - page->items.size() < items.size()) {
            std::erase_if(m_pages, [](const auto& entry) { return entry.second.expired(); });
            const std::size_t size = std::max(SmallestPage, items.size());
            // No place is given twice: whoever has stored where a list was must not find another one there.
            if (std::size_t(std::numeric_limits<int>::max() - m_end) < size) m_end = 0;
            page = std::make_shared<Page>(m_end);
            page->items.reserve(size);
            m_pages[m_end] = m_last = page;
            m_end += int(size);
        }
        page->items.insert(page->items.end(), items.begin(), items.end());
        return page;
    }

private:
    static constexpr std::size_t SmallestPage = 4096;

    std::map<int, std::weak_ptr<Page>> m_pages; // by where they begin
    std::weak_ptr<Page> m_last;
    int m_end = 0;
};

// The part of a pool that belongs to one object. One that was read from a file and does not lie in the pool
// is empty.
template <class T> class X_LevelDBPoolRange {
public:
    explicit X_LevelDBPoolRange(X_LevelDBPool<T>& pool) : m_pool(&pool) {}
    // A copy has no part in the room behind the items.
    X_LevelDBPoolRange(const X_LevelDBPoolRange& other) : m_pool(other.m_pool) { *this = other; }
    X_LevelDBPoolRange& operator=(const X_LevelDBPoolRange& other) {
        m_page = other.m_page;
        m_first = other.m_first, m_count = other.m_count, m_room = 0;
        return *this;
    }

    int getFirst() const { return m_first; }
    int getCount() const { return m_page ? m_count : 0; }
    const T& operator[](int index) const {
        return m_page->items[std::size_t(m_first - m_page->first + index)];
    }
    T& operator[](int index) { return m_page->items[std::size_t(m_first - m_page->first + index)]; }
    std::vector<T> copy() const {
        std::vector<T> items;
        for (int i = 0; i < getCount(); ++i) items.push_back((*this)[i]);
        return items;
    }

    void set(int first, int count) {
        m_page = m_pool->find(first, count);
        m_first = first, m_count = count, m_room = 0;
    }
    void set(std::span<const T> items) {
        m_page = items.empty() ? nullptr : m_pool->add(items);
        m_count = int(items.size()), m_room = 0;
        m_first = m_page ? m_page->first + int(m_page->items.size()) - m_count : -1;
    }
    void add(T item) { // by value: it may lie in the pool
        if (getCount() >= m_room) {
            // Twice the room each time, because lists grow by turns and none can grow where it lies.
            std::vector<T> items = copy();
            const int count = int(items.size());
            items.resize(2 * items.size() + 4);
            set(items);
            m_count = count;
            m_room = int(items.size());
        }
        (*this)[m_count++] = item;
    }

private:
    X_LevelDBPool<T>* m_pool;
    std::shared_ptr<typename X_LevelDBPool<T>::Page> m_page;
    int m_first = -1, m_count = 0;
    int m_room = 0; // for how many items there is a place, in a list that grows
};
