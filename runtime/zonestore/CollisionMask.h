/*
 * Keeps a set of up to 32 states as the bits of one integer. A new mask has every bit on, so a
 * narrower one has to be made from a state, from flags or through ofMask.
 */
#pragma once

#include <cstdint>

// Which kinds of objects something collides with, a bit for each.
class X_CollisionMask {
public:
    enum StateType : std::uint32_t {}; // the number of the bit, 0 to 31

    X_CollisionMask() = default; // with everything
    // Not explicit, so a bare state can stand where a mask is wanted; state 3 gives the mask 8.
    X_CollisionMask(StateType state) : m_mask(bit(state)) {}
    // For bits 0, 1, 2, 3, 5 and 6.
    X_CollisionMask(bool state0, bool state1, bool state2, bool state3, bool state5, bool state6)
        : m_mask(state0 | state1 << 1 | state2 << 2 | state3 << 3 | state5 << 5 | state6 << 6) {}

    bool get(StateType state) const { return m_mask & bit(state); }
    void set(StateType state) { m_mask |= bit(state); }
    void clear(StateType state) { m_mask &= ~bit(state); }
    std::uint32_t getMask() const { return m_mask; }
    void setMask(std::uint32_t mask) { m_mask = mask; }

    bool operator==(const X_CollisionMask&) const = default;
    // Answers yes or no, while | answers a mask: 6 & 3 is true through bit 1, 4 & 3 is false.
    bool operator&(const X_CollisionMask& other) const { return m_mask & other.m_mask; } // have one in common
    X_CollisionMask operator|(const X_CollisionMask& other) const { return ofMask(m_mask | other.m_mask); }
    X_CollisionMask operator~() const { return ofMask(~m_mask); }

    static X_CollisionMask ofMask(std::uint32_t bits) {
        X_CollisionMask mask;
        mask.m_mask = bits;
        return mask;
    }
    static const X_CollisionMask& getCollideAll() {
        static const X_CollisionMask all;
        return all;
    }
    static const X_CollisionMask& getCollideNone() {
        static const X_CollisionMask none = ofMask(0);
        return none;
    }

private:
    // The 1 is unsigned so that state 31 fits; shifting by 32 or more would be undefined.
    static constexpr std::uint32_t bit(StateType state) { return 1u << state; }

    std::uint32_t m_mask = ~0u;
};
