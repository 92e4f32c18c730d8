/*
 * Parses the command line and runs it. An R_Exception, caught by pointer, or a standard exception
 * ends as text on stderr and exit code 1 instead of 0.
 */
#include "bedrock/System.h"
#include "lighting/lightprep/Arguments.h"
#include "platform/services/Text.h"

#include <cstdio>

int main(int argc, char** argv) {
    Sys->clearVerbose();
    try {
        CV_Arguments arguments;
        arguments.parseArguments(argc, argv);
        arguments.run();
        return 0;
    } catch (const R_Exception* error) {
        std::fprintf(stderr, "%s\n", platform::readable(error->getErrorMessage()).c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", platform::readable(error.what()).c_str());
    }
    return 1;
}
