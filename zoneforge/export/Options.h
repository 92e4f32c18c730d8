#pragma once

#include <string>

class KV_Document;

namespace zoneforge {

struct ExportOptions {
    bool partial = false;              // p: what is selected
    bool gameplayCriticalOnly = false; // c
    bool saveLightmaps = false;        // l: as files too
    bool ddsLightmaps = false;         // d
    bool verbose = false;              // v
    bool ascDump = false;              // a: the geometry as text
    bool appendErrorsToLog = false;    // i: rather than show them
    bool saveDespiteErrors = false;    // x
    std::string ldbPath, ascPath;
};

// False when nothing can be exported; the usage has been printed, or the user told.
bool parseArguments(const KV_Document* document, int count, const char* const* arguments,
                    ExportOptions& options);

} // namespace zoneforge
