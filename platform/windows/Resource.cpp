/*
 * Holds the current module, swapped for a scope, and cuts numbered fields from separated text.
 */
#include "platform/windows/Resource.h"

static const AFX_MODULE_STATE* currentModule = nullptr;

const AFX_MODULE_STATE* AfxGetModuleState() { return currentModule; }

// Nested switches must end in reverse order, as each restores what it found.
ModuleStateSwitch::ModuleStateSwitch(const AFX_MODULE_STATE* module)
    : m_before(std::exchange(currentModule, module)) {}
ModuleStateSwitch::~ModuleStateSwitch() { currentModule = m_before; }

BOOL AfxExtractSubString(CString& piece, const char* text, int index, char separator) {
    piece.Empty();
    std::string_view rest = text ? text : "";
    for (; index > 0; --index) {
        const std::size_t end = rest.find(separator);
        if (end == rest.npos) return FALSE;
        rest.remove_prefix(end + 1);
    }
    // Field 1 of "a,,c" split at commas is empty yet succeeds.
    piece = rest.substr(0, rest.find(separator));
    return text != nullptr;
}
