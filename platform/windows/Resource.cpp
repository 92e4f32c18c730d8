#include "platform/windows/Resource.h"

BOOL AfxExtractSubString(CString& piece, const char* text, int index, char separator) {
    piece.Empty();
    std::string_view rest = text ? text : "";
    for (; index > 0; --index) {
        const std::size_t end = rest.find(separator);
        if (end == rest.npos) return FALSE;
        rest.remove_prefix(end + 1);
    }
    piece = rest.substr(0, rest.find(separator));
    return text != nullptr;
}
