#pragma once

#include <string>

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
    std::string ldbPath;
    std::string ascPath; // empty when the other one is not that of a level
};

ExportOptions parseArguments(int count, const char* const* arguments);
void printUsage();

} // namespace zoneforge
