#pragma once

// Receives the lines of X_Verbose. Its owner takes it out again before it goes.
class X_VerboseObjectInterface {
public:
    virtual void print(const char* line) = 0;
    virtual void printProgress(const char* line) = 0;

protected:
    ~X_VerboseObjectInterface() = default;
};

// Where the runtime libraries tell what they do. Without a receiver nothing is formatted or printed.
class X_Verbose {
public:
    X_Verbose() = delete;

    static void setVerboseObject(X_VerboseObjectInterface* object) { sm_object = object; }
    static X_VerboseObjectInterface* getVerboseObject() { return sm_object; }
    static void addMargin(int delta) { sm_margin += delta; } // spaces before each line

    // A line keeps at most 4095 characters, the margin among them.
    static void print(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void printProgress(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void printFormatted(const char* text); // as it is, without the margin

    // What the profiler found in the last frame.
    static void printProfileEntries(const char* title);

private:
    static inline X_VerboseObjectInterface* sm_object = nullptr;
    static inline int sm_margin = 0;
};
