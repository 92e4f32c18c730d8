/*
 * Keeps waiting cells sorted by energy, with a second map from cell number to place; both must
 * change together, so a cell may be inserted only while it does not wait.
 */
#include "lighting/bouncehub/CellQueue.h"

#include <cmath>

namespace GI {

void CellQueue::insert(const QueuedCell& cell) { m_places[cell.cell] = m_cells.emplace(cell.energy, cell); }

bool CellQueue::addEnergy(std::uint32_t cell, float energy) {
    const auto place = m_places.find(cell);
    if (place == m_places.end()) return false;
    QueuedCell changed = place->second->second;
    changed.energy += energy;
    // A key cannot change in place, so the cell goes in anew, behind others of equal energy.
    m_cells.erase(place->second);
    place->second = m_cells.emplace(changed.energy, changed);
    return true;
}

QueuedCell CellQueue::takeFirst() {
    const QueuedCell first = m_cells.begin()->second;
    m_places.erase(first.cell);
    m_cells.erase(m_cells.begin());
    return first;
}

float CellQueue::totalEnergy() const {
    float sum = 0;
    for (const auto& [energy, cell] : m_cells) sum += energy;
    return sum;
}

float cellEnergy(const Cell& cell) {
    float sum = 0;
    for (const Polygon& polygon : cell.polygons) {
        const auto corner = [&](int i) { return cell.vertices[polygon.vertexIndices[i]]; };
        // Legs of 3 and 4 give a cross product of length 12, an area of 6.
        const float area = ((corner(1) - corner(0)) ^ (corner(2) - corner(0))).length() * 0.5f;
        const ColorF& light = polygon.radiosity;
        sum += area * (0.11f * light.b + 0.59f * light.g + 0.30f * light.r);
    }
    return sum;
}

} // namespace GI
