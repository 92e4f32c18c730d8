#pragma once

#include <vector>

class KV_EscapeObserver {
public:
    virtual ~KV_EscapeObserver() = default;
    virtual void onEscape() = 0;
};

// A mode in which the delete key takes back a step of its own.
class KV_DeleteHandler {
public:
    virtual ~KV_DeleteHandler() = default;
    virtual void onDelete() = 0;
};

// Whom the Escape key reaches: the first one that asked, and still asks.
class KV_EscapeManager {
public:
    static KV_EscapeManager& instance();

    void addObserver(KV_EscapeObserver* observer);
    void removeObserver(KV_EscapeObserver* observer);
    void escape();

private:
    KV_EscapeManager() = default;

    std::vector<KV_EscapeObserver*> m_observers;
};
