#pragma once

// Links all living objects of a class, so that a driver reaches each of them when its device comes or goes.
template <class T> class P_Registered {
public:
    P_Registered& operator=(const P_Registered&) { return *this; }

protected:
    P_Registered() : m_next(sm_first) {
        if (m_next) m_next->m_previous = this;
        sm_first = this;
    }
    P_Registered(const P_Registered&) : P_Registered() {}
    ~P_Registered() {
        (m_previous ? m_previous->m_next : sm_first) = m_next;
        if (m_next) m_next->m_previous = m_previous;
    }

    static T* getFirst() { return static_cast<T*>(sm_first); }
    T* getNext() const { return static_cast<T*>(m_next); }

private:
    static inline P_Registered* sm_first = nullptr;

    P_Registered* m_previous = nullptr;
    P_Registered* m_next;
};
