#pragma once

#include "bedrock/Exception.h"

#include <string>

// What the program is asked to do. The lighting server gives it these command lines:
//
//   lightprep SHAREDDB /e LEVEL SCENE            the level becomes a scene to be lit
//   lightprep SHAREDDB /i SCENE RESULT LEVEL     the light of the scene goes into a copy of the level
class CV_Arguments {
public:
    CV_Arguments() = default;
    CV_Arguments(const CV_Arguments&) = delete;
    CV_Arguments& operator=(const CV_Arguments&) = delete;
    ~CV_Arguments(); // lets the shared database go

    // Opens the shared database too, which levels refer to. Throws a CV_InvalidArgumentsException.
    void parseArguments(int argc, char** argv);
    void run() const { m_import ? runImport() : runExport(); }

private:
    void runExport() const;
    void runImport() const;

    bool m_import = false;
    std::string m_inputFile, m_outputFile, m_sourceLevelFile;
};

// The library has moved into the program's folder before main: names count from where the caller stands.
std::string CV_fullName(const std::string& name);

// Opens the shared database, which levels refer to, by its full name. False when that fails.
bool CV_openSharedDB(const std::string& path);

class CV_InvalidArgumentsException : public R_Exception {
public:
    explicit CV_InvalidArgumentsException(const char* text) { setError("%s", text); }
};
