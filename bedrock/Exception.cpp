/*
 * Formats error messages into a ring of static buffers, so that an exception holds only a pointer
 * and copies cheaply. The localization callback may rewrite the text before it is published.
 */
#include "bedrock/Exception.h"

#ifndef BEDROCK_PLAIN
#include "platform/mfc/MessageBox.h"
#endif

#include <cstdio>
#include <cstring>

R_Exception::LocalizationCallback R_Exception::m_pfLocalizationCallback = nullptr;

void R_Exception::setError(const char* format, ...) {
    static constexpr unsigned bufferCount = 4, bufferSize = 8192;
    static char buffers[bufferCount][bufferSize];
    static std::atomic<unsigned> next;

    // Formatted aside, because the arguments may hold the text that is about to be overwritten.
    char text[bufferSize];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, bufferSize, format, arguments);
    va_end(arguments);
    if (m_pfLocalizationCallback) {
        // Started anew, because vsnprintf has used up the first list.
        va_start(arguments, format);
        m_pfLocalizationCallback(*this, text, format, arguments);
        va_end(arguments);
    }

    // The fifth message takes the first buffer again.
    char* buffer = buffers[next++ % bufferCount];
    // Bounded, in case the callback left no zero byte.
    const std::size_t length = strnlen(text, bufferSize - 1);
    std::memcpy(buffer, text, length);
    buffer[length] = '\0';
    m_message = buffer;
}

#ifndef BEDROCK_PLAIN
IMPLEMENT_DYNAMIC(R_Exception, CException)

int R_Exception::GetErrorMessage(char* buffer, unsigned maxCharacters, unsigned* helpContext) const {
    return copyMessage(getErrorMessage(), buffer, maxCharacters, helpContext);
}

int R_Exception::ReportError(unsigned boxType, unsigned) { return AfxMessageBox(getErrorMessage(), boxType); }
#endif
