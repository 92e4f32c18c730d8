#pragma once

#include "bedrock/Assert.h"
#include "runtime/zonestore/ObjectBase.h"

#include <atomic>
#include <functional>
#include <limits>

// The elements of one kind, made in one block and found by their keys.
//
//     container.construct(2);
//     for (const char* name : {"hall", "yard"}) container.insert(name, container.getDataForNextInsertion());
//
// Keys are sorted once as many elements are in as were declared; until then find() may miss some. Equal keys
// stay in the order in which they came. There is one cursor: whoever iterates or saves moves it.
template <class Key, class T, class Less> class X_LevelDBObjectContainerBase
    : public X_LevelDBCompound<X_LevelDBObjectBase> {
public:
    using Element = T;

    X_LevelDBObjectContainerBase() = default;
    // For elements of the caller's own: none are made.
    explicit X_LevelDBObjectContainerBase(int count) { expect(count); }
    // The block goes through free(), which is gone here: whoever implements it calls destruct() when it dies.
    ~X_LevelDBObjectContainerBase() override = default;
    X_LevelDBObjectContainerBase(const X_LevelDBObjectContainerBase&) = delete;
    X_LevelDBObjectContainerBase& operator=(const X_LevelDBObjectContainerBase&) = delete;

    virtual void construct() {
        destruct();
        m_constructed = true;
    }
    virtual void construct(int count) {
        construct();
        allocateData(count);
    }
    virtual void destruct() {
        expect(0);
        m_constructed = false;
    }
    bool isConstructed() const { return m_constructed; }

    // Drops what is there and makes new elements, which insert() then names.
    void allocateData(int count) {
        expect(count);
        if (count > 0) m_block = allocate(count, m_stride, m_first);
    }
    // The same for a block made elsewhere, which free() takes back.
    void setData(int count, void* block, T* first, int stride) {
        expect(count);
        m_constructed = true;
        m_block = block;
        m_first = first;
        m_stride = stride;
    }
    T* getDataForNextInsertion() { // null when all are in
        if (!m_first || m_index.size() >= m_expected) return nullptr;
        return reinterpret_cast<T*>(reinterpret_cast<char*>(m_first) + m_index.size() * m_stride);
    }
    void insert(Key key, T* element) {
        R_ASSERT(element);
        if (m_index.size() >= m_expected) {
            const auto behind =
                std::upper_bound(m_index.begin(), m_index.end(), key,
                                 [](const Key& a, const Entry& b) { return Less()(a, b.first); });
            m_index.emplace(behind, std::move(key), element);
            return;
        }
        m_index.emplace_back(std::move(key), element);
        const auto less = [](const Entry& a, const Entry& b) { return Less()(a.first, b.first); };
        if (m_index.size() == m_expected && !std::is_sorted(m_index.begin(), m_index.end(), less))
            std::stable_sort(m_index.begin(), m_index.end(), less);
    }

    int getCount() const { return int(m_index.size()); }
    T* find(const Key& key) { return lookUp(key); }
    const T* find(const Key& key) const { return lookUp(key); }

    virtual T* getFirst() { return moveTo(0); }
    virtual const T* getFirst() const { return moveTo(0); }
    T* getNext() { return moveTo(m_cursor + 1); }
    const T* getNext() const { return moveTo(m_cursor + 1); }
    const Key* getCurrentKey() const { // null at the end
        return m_cursor < m_index.size() ? &m_index[m_cursor].first : nullptr;
    }

    // These two walk all elements. The count, or null, for one that is not here.
    int getObjectIterationIndex(const T* element) const {
        const auto found = std::find_if(m_index.begin(), m_index.end(),
                                        [&](const Entry& entry) { return entry.second == element; });
        return int(found - m_index.begin());
    }
    const Key* keyForPtr(const T* element) const {
        const int index = getObjectIterationIndex(element);
        return index < getCount() ? &m_index[std::size_t(index)].first : nullptr;
    }

protected:
    // Makes elements that lie elementSize bytes apart. What it answers goes back to free().
    virtual void* allocate(int count, int& elementSize, T*& array) = 0;
    virtual void free(void* block) = 0;

    void read(R_MemoryFile& file, Load form) override {
        const int count = int(file.readCount(SmallestKey + T::SmallestSize));
        allocateData(count);
        for (int i = 0; i < count; ++i) {
            T* const element = getDataForNextInsertion();
            Key key;
            file >> key;
            (element->*form)(file);
            insert(std::move(key), element);
        }
    }
    void write(R_MemoryFile& file, Save form) const override {
        file.writeCount(m_index.size());
        for (const T* element = getFirst(); element; element = getNext()) {
            file << *getCurrentKey();
            (element->*form)(file);
        }
    }

private:
    using Entry = std::pair<Key, T*>;
    static constexpr unsigned SmallestKey = 2;           // in a file
    static constexpr std::size_t None = std::size_t(-1); // from which the next one is the first

    void expect(int count) {
        m_index = {};
        m_cursor = None;
        m_first = nullptr;
        m_stride = 0;
        if (m_block) free(std::exchange(m_block, nullptr));
        m_expected = std::size_t(std::max(count, 0));
        m_index.reserve(m_expected);
    }
    T* moveTo(std::size_t position) const {
        m_cursor = std::min(position, m_index.size());
        return m_cursor < m_index.size() ? m_index[m_cursor].second : nullptr;
    }
    // Rooms and links name elements mostly in the order of their keys, so the search begins behind the last
    // one that was found and widens from there.
    T* lookUp(const Key& key) const {
        const auto less = [](const Entry& a, const Key& b) { return Less()(a.first, b); };
        auto from = m_index.begin(), to = m_index.end();
        const std::size_t last = m_found.load(std::memory_order_relaxed);
        if (last < m_index.size() && less(m_index[last], key)) {
            from += std::ptrdiff_t(last) + 1;
            for (std::ptrdiff_t step = 1; step < to - from; step *= 2) {
                if (!less(from[step - 1], key)) {
                    to = from + step;
                    break;
                }
                from += step;
            }
        }
        const auto found = std::lower_bound(from, to, key, less);
        if (found == m_index.end() || Less()(key, found->first)) return nullptr;
        m_found.store(std::size_t(found - m_index.begin()), std::memory_order_relaxed);
        return found->second;
    }

    std::vector<Entry, R_Allocator<Entry>> m_index;
    std::size_t m_expected = 0;
    mutable std::size_t m_cursor = None;
    mutable std::atomic<std::size_t> m_found = None; // several threads may look up
    void* m_block = nullptr;
    T* m_first = nullptr;
    int m_stride = 0;
    bool m_constructed = true;
};

// Elements with numbers, which the container can give itself.
template <class T> class X_LevelDBIndexedObjectContainer
    : public X_LevelDBObjectContainerBase<int, T, std::less<int>> {
    using Base = X_LevelDBObjectContainerBase<int, T, std::less<int>>;

public:
    using Base::insert;
    int insert(T* element) {
        insert(m_nextIndex, element);
        return m_nextIndex++;
    }
    int getCurrentIndex() const { // -1 at the end
        const int* const key = this->getCurrentKey();
        return key ? *key : -1;
    }

protected:
    // For copies: new elements get the numbers that they would get there.
    void numberLike(const X_LevelDBIndexedObjectContainer& other) { m_nextIndex = other.m_nextIndex; }

    void read(R_MemoryFile& file, typename Base::Load form) override {
        Base::read(file, form);
        m_nextIndex = 0;
        for (const T* element = this->getFirst(); element; element = this->getNext()) {
            const int key = getCurrentIndex();
            if (key == std::numeric_limits<int>::max()) file.throwDataError();
            m_nextIndex = std::max(m_nextIndex, key + 1);
        }
    }

private:
    int m_nextIndex = 0;
};

// Orders names without regard to letter case. Names of a level begin alike, so equal bytes are passed first.
struct r_stril {
    bool operator()(const R_String& a, const R_String& b) const {
        const std::size_t common = std::min(a.size(), b.size());
        for (std::size_t i = 0; i < common; ++i)
            if (a[i] != b[i] && !R_CTrI::eq(a[i], b[i])) return R_CTrI::lt(a[i], b[i]);
        return a.size() < b.size();
    }
};

// Elements with names. They keep the letter case in which they came.
template <class T> class X_LevelDBNamedObjectContainer
    : public X_LevelDBObjectContainerBase<R_String, T, r_stril> {
public:
    const R_String* getCurrentName() const { return this->getCurrentKey(); } // null at the end
};
