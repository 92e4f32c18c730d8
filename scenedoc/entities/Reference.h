#pragma once

#include <memory>

// Refers to an entity or polygon that belongs to somebody else, and to none once that has died. For what may
// outlive it: a message still names what was deleted after the undo step that kept it is gone.
template <class T> class KV_Reference {
public:
    KV_Reference() = default;
    KV_Reference(std::nullptr_t) {}
    KV_Reference(T* target) {
        if (target) m_target = target->getPlace();
    }

    T* get() const { return m_target ? *m_target : nullptr; }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }

private:
    std::shared_ptr<T*> m_target; // shared with the target, which clears it
};

// For a target that is copied: a copy is another target.
template <class T> class KV_Place {
public:
    KV_Place() = default;
    KV_Place(const KV_Place&) {}
    KV_Place& operator=(const KV_Place&) { return *this; }
    ~KV_Place() {
        if (m_place) *m_place = nullptr;
    }
    const std::shared_ptr<T*>& of(T* target) {
        if (!m_place) m_place = std::make_shared<T*>(target);
        return m_place;
    }

private:
    std::shared_ptr<T*> m_place;
};
