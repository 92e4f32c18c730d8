#pragma once

#include "kavro/framework/Command.h"

#include <map>

// Numbers the commands and finds them again, by number or by the name of their class.
class KV_CommandsMgr {
public:
    static KV_CommandsMgr& instance();
    virtual ~KV_CommandsMgr() = default;

    static constexpr unsigned FirstId = 0xA001;

    unsigned getCommandId(KV_Command* command);         // a new one on the first call
    unsigned findIdByName(const char* className) const; // 0 when there is none
    KV_Command* findCommandByName(const char* className) const;

private:
    KV_CommandsMgr() = default;

    std::map<const KV_Command*, unsigned> m_ids;
    std::map<unsigned, KV_Command*> m_commands;
    std::map<std::string, unsigned, std::less<>> m_idsByName;
};
