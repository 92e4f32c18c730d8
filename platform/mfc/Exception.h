#pragma once

#include "platform/mfc/Object.h"
#include "platform/mfc/String.h"

// The base of all errors. They are thrown and caught as pointers, as a rule to one static instance of their
// class; handlers may call Delete, but need not.
class CException : public CObject {
    DECLARE_DYNAMIC(CException)

    CException() = default;
    // For an error thrown with `new`, which Delete frees.
    explicit CException(bool deletable) : m_deletable(deletable) {}
    // Copies take over what an error says, not how it is stored.
    CException(const CException&) : CObject() {}
    CException& operator=(const CException&) { return *this; }

    // Copies the message, cut to the buffer; 0 when there is none.
    virtual int GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext = nullptr) const;

    // Shows the message in a box of this style (MB_ values) and returns the answer (an ID value).
    virtual int ReportError(unsigned boxType = 0, unsigned messageId = 0);

    void Delete();

protected:
    // The whole of GetErrorMessage for a class that has its text at hand.
    static int copyMessage(const char* text, char* buffer, unsigned maxCharacters, unsigned* helpContext);

private:
    bool m_deletable = false;
};

class CMemoryException : public CException {
    DECLARE_DYNAMIC(CMemoryException)

    int GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext = nullptr) const override;
};

class CFileException : public CException {
    DECLARE_DYNAMIC(CFileException)

    CFileException() = default;
    CFileException(const CString& fileName, const CString& reason)
        : m_strFileName(fileName), m_reason(reason) {}

    int GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext = nullptr) const override;

    CString m_strFileName;
    CString m_reason; // as the system words it
};

class CArchiveException : public CException {
    DECLARE_DYNAMIC(CArchiveException)

    enum Cause {
        none,
        genericException, // the data cannot be what it claims to be
        readOnly,         // writing to an archive that loads
        endOfFile,
        writeOnly, // reading from an archive that stores
    };

    CArchiveException() = default;
    explicit CArchiveException(Cause cause, const CString& fileName = {})
        : m_cause(cause), m_strFileName(fileName) {}

    int GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext = nullptr) const override;

    int m_cause = none;
    CString m_strFileName; // empty for archives in memory
};

[[noreturn]] void AfxThrowMemoryException();
[[noreturn]] void AfxThrowFileException(const CString& fileName, const CString& reason);
[[noreturn]] void AfxThrowArchiveException(CArchiveException::Cause cause, const CString& fileName = {});
