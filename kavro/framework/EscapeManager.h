#pragma once

#include <vector>

class KV_EscapeObserver {
public:
    virtual ~KV_EscapeObserver() = default;
    virtual void onEscape() = 0;
};

// A mode that draws an outline, whose last corner the delete key and an undo take back.
class KV_DeleteHandler {
public:
    virtual ~KV_DeleteHandler() = default;
    virtual bool hasCorners() const = 0;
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
