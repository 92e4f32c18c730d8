#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Portal.h"
#include "lighting/bounceworker/Random.h"

namespace GI {

// A portal of the cell as the light inside sees it, and what leaves through it.
class Exit {
public:
    Exit(const Portal& portal, Lumigraph& outgoing);

    const Portal& portal() const { return m_portal; }
    Lumigraph& outgoing() { return m_outgoing; }
    const M_Vector3& normal() const { return m_outgoing.getFrame().axes[2]; } // into the cell

    // Points to measure the light at, all over the opening and as many as the lumigraph has samples there.
    // They are others each time, or some samples would never get any.
    std::vector<M_Vector3> spreadPoints();
    void restart() { m_random = {}; } // with the same points as at first
    float area() const { return m_area; }

private:
    const Portal& m_portal;
    Lumigraph& m_outgoing;
    Random m_random;
    float m_area = 0;
};

} // namespace GI
