#include "bedrock/System.h"
#include "gi/stream/Console.h"
#include "lighting/lightprep/Arguments.h"

int main(int argc, char** argv) {
    Sys->clearVerbose();
    try {
        CV_Arguments arguments;
        arguments.parseArguments(argc, argv);
        arguments.run();
        return 0;
    } catch (const R_Exception* error) {
        GI::consolePrintf("%s\n", error->getErrorMessage());
    } catch (const std::exception& error) {
        GI::consolePrintf("%s\n", error.what());
    }
    return 1;
}
