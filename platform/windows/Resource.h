#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Session.h"
#include "platform/windows/Types.h"

#include <map>
#include <utility>

// What a program keeps under numbers: menus, dialogs, pictures, texts. It fills them in at its start, before
// the first window, each kind by its type:
//
//     resources<MenuTemplate>().add(128, {...});
//
// Icons are resources<QIcon>(); the one of a frame's number becomes the frame's.
template <class T> class ResourceTable {
public:
    void add(UINT id, T value) { m_values.insert_or_assign(id, std::move(value)); }
    const T* find(UINT id) const { // null when there is none
        const auto found = m_values.find(id);
        return found == m_values.end() ? nullptr : &found->second;
    }

    void clear() { m_values.clear(); }

private:
    std::map<UINT, T> m_values;
};

template <class T> ResourceTable<T>& resources() {
    static ResourceTable<T> table;
    [[maybe_unused]] static const bool isEmptiedInTime = (atSessionEnd([] { table.clear(); }), true);
    return table;
}

// Texts: resources<CString>(). Empty when there is none.
inline CString AfxLoadString(UINT id) {
    const CString* text = resources<CString>().find(id);
    return text ? *text : CString();
}
// Piece `index` of a text whose pieces are divided by `separator`; false when it has not that many.
BOOL AfxExtractSubString(CString& piece, const char* text, int index, char separator = '\n');
