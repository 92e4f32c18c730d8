/*
 * Starts the lighting server from config.txt and keeps it polling until it is told to stop. All
 * settings are read and checked before the server is made, so a bad one ends the program before a
 * port is opened. Every failure handled here prints a line and gives exit code 1.
 */
#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/gridhub/gridhub.h"
#include "lighting/serverkit/ConfigFile.h"
#include "lighting/serverkit/MainLoop.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Process.h"

using namespace GI;

int main(int argc, char** argv) {
    if (platform::asksForHelp(argc, argv)) {
        consolePrintf("Usage: gridhub\n"
                      "Has the volume lighting of levels calculated that editors send.\n"
                      "Reads config.txt in the current folder, which has these lines:\n"
                      "ShareDir=FOLDER\nX_SharedDBDir=FOLDER\nPort=NUMBER\nResolution=NUMBER\n"
                      "HTTPPort=NUMBER\n");
        return 0;
    }
    consolePrintf("gridhub\n=======================\n\nReading config.txt...");
    ConfigFile config("config.txt");
    const auto shareDirectory = config.readFolder("ShareDir"),
               sharedDBDirectory = config.readFolder("X_SharedDBDir");
    const auto port = config.readInteger("Port");
    const auto resolution = config.readFloat("Resolution");
    const auto httpPort = config.readInteger("HTTPPort", int(HTTPServer::StandardPort));
    if (!shareDirectory || !sharedDBDirectory || !port || !resolution || !httpPort) {
        consolePrintf("FAILED to read config! %s\n", config.getComplaint().c_str());
        return 1;
    }
    // Written as a negation so that a value that is not a number is refused too: it fails every
    // comparison, and would slip through a test for < 0.1 or > 4.
    if (!(*resolution >= 0.1f && *resolution <= 4.0f)) {
        consolePrintf("Resolution needs to be >= 0.1 and <= 4!\n");
        return 1;
    }
    try {
        // Lives inside the try block, so its destructor has listed the forgotten levels before
        // main returns or a handler prints its message.
        gridhub server;
        server.init({.shareDirectory = *shareDirectory,
                     .sharedDBDirectory = *sharedDBDirectory,
                     .resolution = *resolution,
                     .port = unsigned(*port),
                     .httpPort = unsigned(*httpPort)});
        consolePrintf("Initialization succesful. Running..\n");
        runUntilStopped([&] { return server.poll(); });
        return 0;
    } catch (const InvalidShareDirException& error) {
        consolePrintf("Invalid share directory: %s\n", error.what());
        return 1;
    } catch (const N_NetException* error) {
        consolePrintf("%s\n", error->getErrorMessage());
        return 1;
    }
}
