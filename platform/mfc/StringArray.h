/*
 * Keeps copies of texts in a std::vector and passes positions to it unchecked, so a caller must
 * stay within 0 to GetSize() - 1.
 */
#pragma once

#include "platform/mfc/String.h"

#include <vector>

// A growing list of texts, counted as its callers count: in ints.
class CStringArray {
public:
    int GetSize() const { return static_cast<int>(m_texts.size()); }
    int GetCount() const { return GetSize(); }
    bool IsEmpty() const { return m_texts.empty(); }
    void RemoveAll() { m_texts.clear(); }

    // The append runs before the size is taken, so the first text added to an empty list returns
    // 0.
    int Add(const CString& text) { return m_texts.push_back(text), GetSize() - 1; } // its position
    const CString& GetAt(int position) const { return m_texts[position]; }
    void SetAt(int position, const CString& text) { m_texts[position] = text; }
    const CString& operator[](int position) const { return m_texts[position]; }
    CString& operator[](int position) { return m_texts[position]; }

    auto begin() const { return m_texts.begin(); }
    auto end() const { return m_texts.end(); }

private:
    std::vector<CString> m_texts;
};
