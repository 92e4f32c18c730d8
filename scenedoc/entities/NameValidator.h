#pragma once

#include <string>
#include <string_view>

// Which names people may give to entities, and why the last one was refused.
class KV_NameValidator {
public:
    static KV_NameValidator* instance();

    bool isValidEntityName(std::string_view name);
    void setLastNameFaultDescription(const char* text) { m_lastFault = text; }
    std::string getLastNameFaultDescription() const; // empty after a valid name

private:
    KV_NameValidator() = default;
    std::string m_lastFault;
};
