#pragma once

#include "gi/scene/Cell.h"

#include <functional>
#include <map>

namespace GI {

// A cell that waits for a client.
struct QueuedCell {
    float energy; // the light that it has still to spread
    std::uint32_t cell;
    bool ownLight = true; // until the light that it gives off itself has been spread
};

// The cells of the running task that no client is lighting, the most energy first. Cells of equal energy keep
// the order in which they came.
class CellQueue {
public:
    void insert(const QueuedCell& cell);
    // More light has arrived. False when the cell does not wait here.
    bool addEnergy(std::uint32_t cell, float energy);
    QueuedCell takeFirst();

    bool empty() const { return m_cells.empty(); }
    // Of the first cell; 0 when there is none. Without it nothing is left to do.
    float greatestEnergy() const { return m_cells.empty() ? 0 : m_cells.begin()->first; }
    float totalEnergy() const;

    auto begin() const { return m_cells.begin(); }
    auto end() const { return m_cells.end(); }

private:
    using Cells = std::multimap<float, QueuedCell, std::greater<float>>;

    Cells m_cells;
    std::map<std::uint32_t, Cells::iterator> m_places; // by cell
};

// The light that a cell gives off at first.
float cellEnergy(const Cell& cell);

} // namespace GI
