/*
 * Decides whether a line query may report a collidable, by its layer bits and by its identity with
 * up to two bodies to leave out.
 */
#pragma once

#include "runtime/bodysim/RigidBody.h"

// Which things a question along a line is about.
class X_QueryFilter {
public:
    X_QueryFilter(unsigned mask, unsigned excludeMask, const X_RigidBody* ignore1, const X_RigidBody* ignore2)
        : m_mask(mask), m_excludeMask(excludeMask), m_ignored{ignore1 ? ignore1->getCollidable() : nullptr,
                                                              ignore2 ? ignore2->getCollidable() : nullptr} {}

    // With mask 6 and excludeMask 4, layers 2 pass, while 4 and 6 do not.
    bool accepts(const hkCollidable& collidable) const {
        const unsigned layers = collidable.getCollisionFilterInfo();
        return collidable.getShape() && (layers & m_mask) && !(layers & m_excludeMask) &&
               &collidable != m_ignored[0] && &collidable != m_ignored[1];
    }

private:
    unsigned m_mask, m_excludeMask;
    const hkCollidable* m_ignored[2];
};
