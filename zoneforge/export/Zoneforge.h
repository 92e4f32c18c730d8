#pragma once

#include <string>
#include <vector>

class KV_Document;

// Turns a level into the file that the game loads. One export at a time; everything happens on the caller's
// thread. An export takes the simulated world for itself and ends it, so a program that plays a level ends
// that before.
namespace zoneforge {

int getBuildNumber();

// What the exporter says, line by line and without line ends. Without a callback it is silent.
using VerboseCallback = void (*)(const char* text);
void setVerboseCallback(VerboseCallback callback);

// Asked now and then while the AI network is calculated: true leaves the level without links.
using AINetAbortCallback = bool (*)();
void setAINetAbortCallback(AINetAbortCallback callback);

// Shows the list of errors; false opens it in an editor as well. Without one the list goes to the verbose
// callback, and nobody is asked.
using ErrorDialogCallback = bool (*)(const std::string& text);
void setErrorDialogCallback(ErrorDialogCallback callback);

// The arguments are those of a command line, without the program's name: see parseArguments. 0 when the
// export ran to its end, 1 when it stopped early. Whether the file was written tells wasLevelWritten.
int exportLevel(const KV_Document* document, int argumentCount, const char* const* arguments,
                const char* errorLogTitle);
bool wasLevelWritten(); // by the last export, without any error listed

// Brings what the level only calculates when it is shown up to date: texture coordinates, and moving meshes
// in their default places. Before each export.
void prepareLevel(KV_Document& document);

// The arguments that a level brings along. Whether the selection or only what matters to the game is
// exported, the caller alone says.
std::vector<std::string> getLevelParameters(const KV_Document& document);

} // namespace zoneforge
