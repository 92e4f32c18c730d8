#pragma once

#ifndef BEDROCK_PLAIN
#include "platform/mfc/Exception.h"
#endif

#include <atomic>
#include <cstdarg>
#include <utility>

// The base of every error in the system. Errors are thrown with R_throw as a pointer to the one static
// instance of their class, caught as `R_Exception*` (or a more specific class) and never deleted.
//
// The library comes in two forms: the plain one stands on nothing, the other derives its errors from
// CException, so that window programs report them like any other.
class R_Exception
#ifndef BEDROCK_PLAIN
    : public CException
#endif
{
#ifndef BEDROCK_PLAIN
    DECLARE_DYNAMIC(R_Exception)
#endif
public:
    // May rewrite the message, which lies in a buffer of 8192 bytes.
    using LocalizationCallback = void (*)(const R_Exception&, char* buffer, const char* format,
                                          va_list arguments);

    // Copies share the text.
    R_Exception(const R_Exception& other) : R_Exception() { *this = other; }
    R_Exception& operator=(const R_Exception& other) {
        m_message = other.m_message.load();
        return *this;
    }
    virtual ~R_Exception() = default;

    // The text stays valid until four further messages have been set anywhere in the process.
    void setError(const char* format, ...) __attribute__((format(printf, 2, 3)));
    virtual const char* getErrorMessage() const { return m_message; }

#ifndef BEDROCK_PLAIN
    int GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext = nullptr) const override;
    int ReportError(unsigned boxType = 0, unsigned messageId = 0) override;
#endif

    static void setLocalizationCallback(LocalizationCallback callback) {
        m_pfLocalizationCallback = callback;
    }
    static void clearLocalizationCallback() { m_pfLocalizationCallback = nullptr; }

protected:
    R_Exception() = default;

private:
    static LocalizationCallback m_pfLocalizationCallback;

    // Threads that throw the same error write the one instance at the same time.
    std::atomic<const char*> m_message = "Unspecified R_Exception";
};

template <class Error, class... Arguments> [[noreturn]] void R_throw(Arguments&&... arguments) {
    Error thrown(std::forward<Arguments>(arguments)...);
    static Error instance = thrown;
    instance = thrown;
    throw &instance;
}

class R_MemoryException : public R_Exception {
protected:
    R_MemoryException() = default;
};

class R_MemoryException_Allocation : public R_MemoryException {
public:
    R_MemoryException_Allocation() { setError("Out of system memory resources"); }
};
