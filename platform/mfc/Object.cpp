/*
 * Follows the base pointers from class to class; the null base of CObject ends the walk.
 */
#include "platform/mfc/Object.h"

constinit CRuntimeClass CObject::classCObject = {"CObject", nullptr, nullptr};

bool CRuntimeClass::IsDerivedFrom(const CRuntimeClass* base) const {
    for (const CRuntimeClass* c = this; c; c = c->m_pBaseClass)
        if (c == base) return true;
    return false;
}
