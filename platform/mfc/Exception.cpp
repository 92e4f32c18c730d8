/*
 * Words the framework's errors and throws them. The AfxThrow functions copy an error into an
 * instance kept for its class and thread, and throw that instance's address. A handler then asks
 * GetErrorMessage for the text, which the classes compose and pass through copyMessage, or calls
 * ReportError to show it. The next error of the same class in the same thread overwrites the
 * instance, so a handler that still needs the old text has to copy it first.
 */
#include "platform/mfc/Exception.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <cstring>

IMPLEMENT_DYNAMIC(CException, CObject)
IMPLEMENT_DYNAMIC(CMemoryException, CException)
IMPLEMENT_DYNAMIC(CFileException, CException)
IMPLEMENT_DYNAMIC(CArchiveException, CException)

int CException::GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext) const {
    // The buffer still becomes a valid empty text, but the 0 tells ReportError to use its general
    // message.
    copyMessage("", buffer, maxCharacters, helpContext);
    return 0;
}

int CException::ReportError(unsigned boxType, unsigned) {
    char text[1024];
    if (!GetErrorMessage(text, sizeof text)) return AfxMessageBox("An unknown error has occurred.", boxType);
    return AfxMessageBox(text, boxType);
}

void CException::Delete() {
    // False for the instances that throwInstance keeps, which must not be freed.
    if (m_deletable) delete this;
}

int CException::copyMessage(const char* text, char* buffer, unsigned maxCharacters, unsigned* helpContext) {
    if (helpContext) *helpContext = 0;
    // A size of 0 has to stop here, because maxCharacters - 1 would wrap around to a huge number.
    if (!buffer || !maxCharacters) return 0;
    // One place stays free for the closing zero: a buffer of 4 gets "Out" from "Out of memory."
    std::size_t length = std::min<std::size_t>(std::strlen(text), maxCharacters - 1);
    std::memcpy(buffer, text, length);
    buffer[length] = '\0';
    return 1;
}

int CMemoryException::GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext) const {
    return copyMessage("Out of memory.", buffer, maxCharacters, helpContext);
}

int CFileException::GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext) const {
    return copyMessage("\"" + CString(platform::shownName(m_strFileName)) + "\": " + m_reason, buffer,
                       maxCharacters, helpContext);
}

int CArchiveException::GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext) const {
    CString text = m_strFileName.IsEmpty() ? CString("The data")
                                           : "\"" + CString(platform::shownName(m_strFileName)) + "\"";
    switch (m_cause) {
    case readOnly:
        text += " is open for reading and cannot be written.";
        break;
    case endOfFile:
        text += " ends too early. It may be damaged or not of the expected kind.";
        break;
    case writeOnly:
        text += " is open for writing and cannot be read.";
        break;
    // Takes in both genericException and none.
    default:
        text += " is damaged or not of the expected kind.";
        break;
    }
    return copyMessage(text, buffer, maxCharacters, helpContext);
}

namespace {

template <class Error> [[noreturn]] void throwInstance(const Error& error) {
    // The thrown pointer has to outlive this function, and threads must not overwrite each other's
    // errors.
    static thread_local Error instance;
    // m_deletable stays false, since the assignment in CException leaves it alone.
    instance = error;
    throw &instance;
}

} // namespace

void AfxThrowMemoryException() { throwInstance(CMemoryException()); }

void AfxThrowFileException(const CString& fileName, const CString& reason) {
    throwInstance(CFileException(fileName, reason));
}

void AfxThrowArchiveException(CArchiveException::Cause cause, const CString& fileName) {
    throwInstance(CArchiveException(cause, fileName));
}
