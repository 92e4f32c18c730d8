#pragma once

#include "bedrock/Memory.h"

#include <climits>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <type_traits>
#include <utility>

// A doubly linked list that holds its elements inside the nodes. Elements never move in memory, can be
// unlinked by their address alone and handed from list to list; positions are found from the nearest of the
// two ends and the last position asked for, so that a loop over indices costs one step each.
template <class T> class R_DLList {
    struct Links {
        Links* previous;
        Links* next;
    };
    struct Node : Links {
        template <class... Arguments> explicit Node(Arguments&&... arguments)
            : element(std::forward<Arguments>(arguments)...) {}
        T element;
    };

    template <bool Const> class Iterator {
    public:
        using iterator_category = std::bidirectional_iterator_tag;
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using reference = std::conditional_t<Const, const T&, T&>;
        using pointer = std::conditional_t<Const, const T*, T*>;

        Iterator() = default;
        Iterator(const Iterator&) = default;
        Iterator& operator=(const Iterator&) = default;
        Iterator(const Iterator<false>& other) requires Const : m_at(other.m_at) {}

        reference operator*() const { return static_cast<Node*>(m_at)->element; }
        pointer operator->() const { return &**this; }
        Iterator& operator++() {
            m_at = m_at->next;
            return *this;
        }
        Iterator& operator--() {
            m_at = m_at->previous;
            return *this;
        }
        Iterator operator++(int) {
            Iterator old = *this;
            ++*this;
            return old;
        }
        Iterator operator--(int) {
            Iterator old = *this;
            --*this;
            return old;
        }
        bool operator==(const Iterator& other) const { return m_at == other.m_at; }

    private:
        friend R_DLList;
        friend Iterator<true>;
        explicit Iterator(const Links* at) : m_at(const_cast<Links*>(at)) {}
        Links* m_at = nullptr;
    };

public:
    using value_type = T;
    using iterator = Iterator<false>;
    using const_iterator = Iterator<true>;

    R_DLList() { reset(); }
    explicit R_DLList(const T& only) : R_DLList() { append(only); }
    R_DLList(const R_DLList& other) : R_DLList() {
        for (const T& element : other) append(element);
    }
    R_DLList(R_DLList&& other) noexcept : R_DLList() { takeAll(other); }
    R_DLList& operator=(const R_DLList& other) {
        if (this != &other) {
            R_DLList copy(other);
            clear();
            takeAll(copy);
        }
        return *this;
    }
    R_DLList& operator=(R_DLList&& other) noexcept {
        if (this != &other) {
            clear();
            takeAll(other);
        }
        return *this;
    }
    ~R_DLList() { clear(); }

    iterator begin() { return iterator(m_ends.next); }
    iterator end() { return iterator(&m_ends); }
    const_iterator begin() const { return const_iterator(m_ends.next); }
    const_iterator end() const { return const_iterator(&m_ends); }

    int count() const { return m_count; }
    int size() const { return m_count; }
    bool empty() const { return m_count == 0; }
    T& front() { return *begin(); }
    T& back() { return *--end(); }
    const T& front() const { return *begin(); }
    const T& back() const { return *--end(); }

    T& operator[](int index) {
        m_cursor = find(index);
        m_cursorIndex = index;
        return static_cast<Node*>(m_cursor)->element;
    }
    // Leaves the remembered position alone, so that several threads may read one list.
    const T& operator[](int index) const { return static_cast<Node*>(find(index))->element; }

    // Both build the element in place; without arguments a default one.
    template <class... Arguments> T& append(Arguments&&... arguments) {
        return *insert(end(), std::forward<Arguments>(arguments)...);
    }
    template <class... Arguments> T& prepend(Arguments&&... arguments) {
        return *insert(begin(), std::forward<Arguments>(arguments)...);
    }
    template <class... Arguments> iterator insert(iterator before, Arguments&&... arguments) {
        Node* node = R_new<Node>(std::forward<Arguments>(arguments)...);
        link(node, before.m_at);
        return iterator(node);
    }

    // The position of an element that this list holds.
    iterator at(const T& element) {
        // The element is a member of its node, so the node starts a fixed distance before it.
        static constexpr std::size_t offset = (sizeof(Links) + alignof(T) - 1) / alignof(T) * alignof(T);
        const char* node = reinterpret_cast<const char*>(&element) - offset;
        return iterator(static_cast<const Node*>(static_cast<const void*>(node)));
    }
    // -1 when no element equals the value.
    int indexOf(const T& value) const {
        int index = 0;
        for (const T& element : *this) {
            if (element == value) return index;
            ++index;
        }
        return -1;
    }

    iterator erase(iterator position) {
        Links* next = position.m_at->next;
        unlink(position.m_at);
        R_delete(static_cast<Node*>(position.m_at));
        return iterator(next);
    }
    void remove(const T& element) { erase(at(element)); }
    void clear() {
        while (!empty()) erase(begin());
    }

    // Moves elements out of another list without copying them.
    void take(iterator before, R_DLList& other, iterator position) {
        other.unlink(position.m_at);
        link(position.m_at, before.m_at);
    }
    void takeAll(R_DLList& other) {
        if (other.empty() || this == &other) return;
        Links *first = other.m_ends.next, *last = other.m_ends.previous;
        first->previous = m_ends.previous;
        last->next = &m_ends;
        m_ends.previous->next = first;
        m_ends.previous = last;
        m_count += other.m_count; // the remembered position still holds: the new ones lie behind it
        other.reset();
    }

private:
    static constexpr int NoCursor = INT_MAX;

    void reset() {
        m_ends.previous = m_ends.next = &m_ends;
        m_count = 0;
        m_cursorIndex = NoCursor;
    }
    void link(Links* node, Links* before) {
        node->previous = before->previous;
        node->next = before;
        before->previous->next = node;
        before->previous = node;
        ++m_count;
        m_cursorIndex = NoCursor;
    }
    void unlink(Links* node) {
        node->previous->next = node->next;
        node->next->previous = node->previous;
        --m_count;
        m_cursorIndex = NoCursor;
    }
    Links* find(int index) const {
        Links* at = m_ends.next;
        int from = 0;
        if (m_count - 1 - index < index) {
            at = m_ends.previous;
            from = m_count - 1;
        }
        if (m_cursorIndex != NoCursor && std::abs(index - m_cursorIndex) < std::abs(index - from)) {
            at = m_cursor;
            from = m_cursorIndex;
        }
        for (; from < index; ++from) at = at->next;
        for (; from > index; --from) at = at->previous;
        return at;
    }

    Links m_ends; // the ends of the ring: next is the first node, previous the last
    int m_count;
    int m_cursorIndex;
    Links* m_cursor = nullptr;
};

// The name under which lists are known that make their elements themselves: append() without arguments.
template <class T> using R_DLListInit = R_DLList<T>;
