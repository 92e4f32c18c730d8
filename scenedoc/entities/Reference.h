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
