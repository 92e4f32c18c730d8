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
    void add(UINT id, T value) {
        if constexpr (requires { checkResource(value); }) checkResource(value);
        m_values.insert_or_assign(id, std::move(value));
    }
    const T* find(UINT id) const { // null when there is none
        const auto found = m_values.find(id);
        if (found != m_values.end()) return &found->second;
        return m_program ? m_program->find(id) : nullptr;
    }

    void clear() { m_values.clear(); }

private:
    template <class U> friend ResourceTable<U>& resources();

    std::map<UINT, T> m_values;
    const ResourceTable* m_program = nullptr; // which has what a module's table lacks
};

// Plug-ins number their resources without knowing each other or the program. Each has one of these, and names
// it at the start of whatever is called from outside:
//
//     AFX_MANAGE_STATE(&module);
//
// Until the end of the block resources<> is the plug-in's own.
class AFX_MODULE_STATE {};
#define AFX_MANAGE_STATE(module) const ModuleStateSwitch moduleStateSwitch(module)

class ModuleStateSwitch {
public:
    explicit ModuleStateSwitch(const AFX_MODULE_STATE* module);
    ~ModuleStateSwitch();
    ModuleStateSwitch(const ModuleStateSwitch&) = delete;
    ModuleStateSwitch& operator=(const ModuleStateSwitch&) = delete;

private:
    const AFX_MODULE_STATE* m_before;
};
const AFX_MODULE_STATE* AfxGetModuleState(); // null in the program itself

template <class T> ResourceTable<T>& resources() {
    static std::map<const AFX_MODULE_STATE*, ResourceTable<T>> tables;
    [[maybe_unused]] static const bool areEmptiedInTime = (atSessionEnd([] {
                                                               for (auto& [module, table] : tables)
                                                                   table.clear();
                                                           }),
                                                           true);
    const AFX_MODULE_STATE* const module = AfxGetModuleState();
    ResourceTable<T>& table = tables[module];
    if (module) table.m_program = &tables[nullptr];
    return table;
}

// Texts: resources<CString>(). Empty when there is none.
inline CString AfxLoadString(UINT id) {
    const CString* text = resources<CString>().find(id);
    return text ? *text : CString();
}
// Piece `index` of a text whose pieces are divided by `separator`; false when it has not that many.
BOOL AfxExtractSubString(CString& piece, const char* text, int index, char separator = '\n');
