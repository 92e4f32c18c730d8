#include "outside/enginecore/geometry/SortBuffer.h"

#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

void P_SortBuffer::render() {
    std::stable_sort(m_entries.begin(), m_entries.end(),
                     [](const Entry& a, const Entry& b) { return a.key > b.key; });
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
