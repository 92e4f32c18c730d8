/*
 * Draws the collected triangles from far to near in as few draws as their order allows. Large runs
 * of one instance are first sorted and cut into slices whose triangles share a key. A sort of the
 * whole buffer then mixes the slices of different objects, and neighbours of one instance go out
 * together.
 */
#include "outside/enginecore/geometry/SortBuffer.h"

#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

void P_SortBuffer::render() {
    const auto isFarther = [](const Entry& a, const Entry& b) { return a.key > b.key; };
    for (auto first = m_entries.begin(), end = first; first != m_entries.end(); first = end) {
        end = std::find_if(first, m_entries.end(), [&](const Entry& entry) {
            return entry.object != first->object || entry.instance != first->instance;
        });
        if (end - first <= LARGE_MESH) continue;
        std::stable_sort(first, end, isFarther);
        // Each slice takes its part of what is left, in triangles and in depth: what is far off does not wait
        // for what is near.
        int left = SLICES;
        // With 320 triangles over a key range of 1600, the first slice ends after 20 triangles or
        // once the key has dropped by more than 100. The last slice takes all that remain, so left
        // never reaches 0 inside the loop.
        for (auto slice = first; slice != end; --left) {
            const int depth = (slice->key - (end - 1)->key) / left;
            const auto next =
                std::find_if(slice, slice + (end - slice + left - 1) / left,
                             [&](const Entry& entry) { return slice->key - entry.key > depth; });
            // The middle key is read before the loop overwrites it.
            const int key = slice[(next - slice) / 2].key;
            for (; slice != next; ++slice) slice->key = key;
        }
    }
    // Must be stable: triangles with equal keys stay in the order they had, which holds a slice
    // together.
    std::stable_sort(m_entries.begin(), m_entries.end(), isFarther);
    for (std::size_t i = 0; i < m_entries.size();) {
        const auto [key, instance, triangle, object] = m_entries[i];
        m_triangles.clear();
        for (; i < m_entries.size() && m_entries[i].object == object && m_entries[i].instance == instance;
             ++i)
            m_triangles.push_back(m_entries[i].triangle);
        object->getPrimitiveInstance(instance)->getOutputPrimitive()->render(&m_triangles);
    }
    clear();
}
