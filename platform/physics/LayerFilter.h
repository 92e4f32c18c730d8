#pragma once

// Which layers collide. A word is a set of layers, one for each bit.
class hkLayerFilter {
public:
    // Every layer of one set collides with every layer of the other.
    void enable(unsigned layersA, unsigned layersB) {
        for (int layer = 0; layer < 32; ++layer) {
            if (layersA >> layer & 1) m_collidesWith[layer] |= layersB;
            if (layersB >> layer & 1) m_collidesWith[layer] |= layersA;
        }
    }

    // An empty word collides with everything but a word that has the highest bit, which collides with
    // nothing.
    bool isCollisionEnabled(unsigned a, unsigned b) const {
        if (a == 0 || b == 0) return true;
        if ((a | b) & NoCollision) return false;
        unsigned reached = 0;
        for (int layer = 0; a >> layer; ++layer)
            if (a >> layer & 1) reached |= m_collidesWith[layer];
        return reached & b;
    }

private:
    static constexpr unsigned NoCollision = 0x80000000;

    unsigned m_collidesWith[32] = {};
};
