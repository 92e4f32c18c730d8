#pragma once

#include "bedrock/Memory.h"

// Lives as long as somebody refers to it: the last reference deletes it.
class KV_RCObject {
public:
    KV_RCObject() = default;
    KV_RCObject(const KV_RCObject&) = delete;
    KV_RCObject& operator=(const KV_RCObject&) = delete;
    virtual ~KV_RCObject() = default;

    void addReference() { ++m_references; }
    void removeReference() {
        if (--m_references <= 0) R_delete(this);
    }
    void markUnshareable() { m_shareable = false; }
    bool isShareable() const { return m_shareable; }
    bool isShared() const { return m_references > 1; }

private:
    int m_references = 0;
    bool m_shareable = true;
};
