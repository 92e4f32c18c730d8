#pragma once

// What a row shows of one thing that several objects have: the value that they share, or that they differ,
// until the user gives all of them another one.
template <class T> class KV_OptionValue {
public:
    void add(const T& value) { // of one more object
        if (m_state == Empty)
            m_value = value, m_state = Shared;
        else if (!(value == m_value))
            m_state = Mixed;
    }
    void edit(const T& value) {
        m_value = value;
        m_state = Edited;
    }
    void forget() { m_state = Empty; }

    bool get(T& value) const { // false while there is no value for all
        if (m_state == Empty || m_state == Mixed) return false;
        value = m_value;
        return true;
    }
    bool isEmpty() const { return m_state == Empty; }
    bool isMixed() const { return m_state == Mixed; }
    bool isEdited() const { return m_state == Edited; }

private:
    enum { Empty, Shared, Mixed, Edited } m_state = Empty;
    T m_value{};
};
