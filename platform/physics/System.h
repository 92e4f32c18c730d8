#pragma once

// What the library as a whole needs and tells.

// Hears what the library refuses, such as numbers that are not finite. A call that reports an error has
// changed nothing; when the handler returns instead of throwing, the call returns as if it had not been made.
class hkErrorHandler {
public:
    virtual ~hkErrorHandler() = default;
    virtual void message(const char* text) = 0;
    virtual void error(const char* message, const char* detail, const char* file, int line) = 0;
    virtual void warning(const char* message, const char* detail, const char* file, int line) = 0;
    // Errors from that place are no longer reported. Returns how many places are disabled.
    virtual int disable(const char* file, int line) = 0;
};

// Where texts and stored data go to and come from.
class hkStreamBuffer {
public:
    virtual ~hkStreamBuffer() = default;
    virtual int write(const void* data, int size) = 0; // returns the bytes written
    virtual int read(void* data, int size) = 0;        // returns the bytes read
};

class hkSystem {
public:
    hkSystem() = delete;

    // Before the first world is made, and after the last one is gone. stop() forgets the error handler.
    static void start();
    static void stop();

    // Not owned; null for none, and errors then go to the standard error stream.
    static void setErrorHandler(hkErrorHandler* handler);
    static hkErrorHandler* getErrorHandler();

    // A few lines of text: what the library holds of what it has allocated since start().
    static void writeMemoryStatistics(hkStreamBuffer& stream);
};
