#include "bedrock/System.h"

// What ModuleTest finds here must be the program's own object.
extern "C" R_System* systemOfModule() { return Sys; }
