#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "lighting/bouncehub/ShareDirectory.h"
#include "lighting/serverkit/ConfigFile.h"
#include "lighting/serverkit/MainLoop.h"

using namespace GI;

// Lights the levels that editors send, and first the scene that an argument names.
int main(int argc, char** argv) {
    consolePrintf("Reading config.txt...");
    ConfigFile config("config.txt");
    if (!config.good()) {
        consolePrintf("FAILED to read config!");
        return 1;
    }
    CalculationServer::Settings settings;
    const auto echo = [&] { consolePrintf("%s\n", config.getLine().c_str()); };
    settings.shareDirectory = config.readFolder("ShareDir").value_or("");
    echo();
    settings.sharedDBDirectory = config.readFolder("X_SharedDBDir").value_or("");
    echo();
    settings.port = unsigned(config.readInteger("Port").value_or(-1));
    echo();
    settings.httpPort = unsigned(config.readInteger("HTTPPort").value_or(int(HTTPServer::StandardPort)));

    try {
        CalculationServer server;
        server.start(settings);
        server.setAliveTimeout(std::chrono::minutes(30));
        if (argc > 1) server.addSceneTask(argv[1]);
        runUntilStopped([&] { return server.poll(); });
        server.stop();
        return 0;
    } catch (const InvalidShareDirException& error) {
        consolePrintf("Invalid share directory: %s!", error.what());
    } catch (const ServerFailure& failure) {
        consolePrintf("%s", failure.what());
    } catch (const N_NetException* error) {
        consolePrintf("%s\n", error->getErrorMessage());
    }
    return 1;
}
