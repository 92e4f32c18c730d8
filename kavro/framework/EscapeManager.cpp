/*
 * Keeps the observers in the order in which they were added and hands Escape to the front one
 * alone, until it is removed.
 */
#include "kavro/framework/EscapeManager.h"

KV_EscapeManager& KV_EscapeManager::instance() {
    static KV_EscapeManager manager;
    return manager;
}

void KV_EscapeManager::addObserver(KV_EscapeObserver* observer) {
    if (observer) m_observers.push_back(observer);
}

void KV_EscapeManager::removeObserver(KV_EscapeObserver* observer) { std::erase(m_observers, observer); }

void KV_EscapeManager::escape() {
    if (!m_observers.empty()) m_observers.front()->onEscape();
}
