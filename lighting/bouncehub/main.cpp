/*
 * Starts the light server from config.txt and polls it until it is told to stop. The settings are
 * read first, and without a share directory and valid ports the program ends with 1 before a
 * server exists. The server must be started before it is given the scene from the command line. An
 * exception on the way also leads to exit code 1, while help and an orderly stop return 0.
 */
#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/serverkit/ConfigFile.h"
#include "lighting/serverkit/MainLoop.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Process.h"

#include <optional>

using namespace GI;

// Shows what it reads, and what it misses. Nothing when no server can start with it.
static std::optional<CalculationServer::Settings> readSettings() {
    consolePrintf("Reading config.txt...");
    ConfigFile config("config.txt");
    if (!config.good()) {
        consolePrintf("FAILED to read config! %s\n", config.getComplaint().c_str());
        return {};
    }
    // Shows the line that the latest read has found, so it has to follow each read directly.
    const auto echo = [&] { consolePrintf("%s\n", config.getLine().c_str()); };
    const auto shareDirectory = config.readFolder("ShareDir");
    echo();
    const auto sharedDBDirectory = config.readFolder("X_SharedDBDir");
    echo();
    const auto port = config.readInteger("Port");
    echo();
    const auto httpPort = config.readInteger("HTTPPort", int(HTTPServer::StandardPort));
    if (!config.getComplaint().empty()) consolePrintf("%s\n", config.getComplaint().c_str());
    // The shared database folder may be missing and is then passed on as an empty string. The
    // other three settings are required, though the web port has a default.
    if (!shareDirectory || !port || !httpPort) return {};
    return CalculationServer::Settings{.shareDirectory = *shareDirectory,
                                       .sharedDBDirectory = sharedDBDirectory.value_or(""),
                                       .port = unsigned(*port),
                                       .httpPort = unsigned(*httpPort)};
}

// Lights the levels that editors send, and first the scene that an argument names.
int main(int argc, char** argv) {
    if (platform::asksForHelp(argc, argv)) {
        consolePrintf("Usage: bouncehub [SCENE]\n"
                      "Lights the levels that editors send, and first a scene that lightprep has made.\n"
                      "Reads config.txt in the current folder, which has these lines:\n"
                      "ShareDir=FOLDER\nX_SharedDBDir=FOLDER\nPort=NUMBER\nHTTPPort=NUMBER\n");
        return 0;
    }
    const std::optional<CalculationServer::Settings> settings = readSettings();
    if (!settings) return 1;
    try {
        CalculationServer server;
        server.start(*settings);
        server.setAliveTimeout(std::chrono::minutes(30));
        if (argc > 1) server.addSceneTask(argv[1]);
        // Leaves on a request to stop, after which stop() can still put the tasks in order. An
        // exception skips stop() and leaves the rest to the server's destructor.
        runUntilStopped([&] { return server.poll(); });
        server.stop();
        return 0;
    } catch (const InvalidShareDirException& error) {
        consolePrintf("Invalid share directory: %s\n", error.what());
    } catch (const std::exception& failure) {
        consolePrintf("%s", failure.what());
    } catch (const N_NetException* error) {
        // This type is thrown as a pointer, which the handler for std::exception cannot catch.
        consolePrintf("%s\n", error->getErrorMessage());
    }
    return 1;
}
