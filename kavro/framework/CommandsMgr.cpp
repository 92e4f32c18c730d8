/*
 * Gives each command object an id on first request and keeps three maps in step, so that a command
 * can be found from its pointer, its id or its class name.
 */
#include "kavro/framework/CommandsMgr.h"

KV_CommandsMgr& KV_CommandsMgr::instance() {
    static KV_CommandsMgr manager;
    return manager;
}

unsigned KV_CommandsMgr::getCommandId(KV_Command* command) {
    // The size is read before the insertion, so the first command gets 0xA001 and the second
    // 0xA002.
    const auto [entry, isNew] = m_ids.try_emplace(command, FirstId + static_cast<unsigned>(m_ids.size()));
    if (isNew) {
        m_commands[entry->second] = command;
        m_idsByName[KV_className(typeid(*command))] = entry->second;
    }
    return entry->second;
}

unsigned KV_CommandsMgr::findIdByName(const char* className) const {
    const auto found = m_idsByName.find(className);
    return found == m_idsByName.end() ? 0 : found->second;
}

KV_Command* KV_CommandsMgr::findCommandByName(const char* className) const {
    // An unknown name gives id 0, which lies below FirstId and so matches no command.
    const auto found = m_commands.find(findIdByName(className));
    return found == m_commands.end() ? nullptr : found->second;
}
