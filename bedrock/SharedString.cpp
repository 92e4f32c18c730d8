/*
 * Each new text is appended to m_strings and keeps its index there as its number, while m_index
 * holds those numbers sorted by text, so that a lookup is a binary search.
 */
#include "bedrock/SharedString.h"

#include <algorithm>
#include <cstring>

R_SharedStringPool::R_SharedStringPool(int size) {
    m_strings.reserve(size);
    m_index.reserve(size);
}

R_SharedString R_SharedStringPool::getSharedString(const R_String& text) {
    const auto place =
        std::lower_bound(m_index.begin(), m_index.end(), text.c_str(), [this](short id, const char* wanted) {
            return std::strcmp(getStringByID(id), wanted) < 0;
        });
    if (place != m_index.end() && std::strcmp(getStringByID(*place), text.c_str()) == 0) return *place;

    if (m_strings.size() > INT16_MAX) R_throw<R_SharedStringException_PoolFull>();
    const short id = static_cast<short>(m_strings.size());
    m_strings.push_back(text);
    // `place` still holds, since push_back touched only m_strings.
    m_index.insert(place, id);
    return id;
}

const char* R_SharedStringPool::getStringByID(short id) const {
    return id >= 0 && static_cast<std::size_t>(id) < m_strings.size() ? m_strings[id].c_str() : "";
}
