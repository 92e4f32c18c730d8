#pragma once

#include <string>

// What a program knows an object by.
class P_UserData {
public:
    virtual ~P_UserData() = default;

    void setName(const char* name) { m_name = name ? name : ""; }
    const char* getName() const { return m_name.c_str(); }

    // Writes to the verbose log what the object is, on request with all that is below it.
    virtual void dump(bool withChildren) const;

protected:
    void duplicate(const P_UserData& other) { m_name = other.m_name; }

private:
    std::string m_name;
};
