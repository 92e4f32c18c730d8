/*
 * Logs the quoted name alone; the flag for children changes nothing here.
 */
#include "outside/enginecore/scene/UserData.h"

#include "bedrock/System.h"

void P_UserData::dump(bool) const { Sys->verbose("\"%s\"\n", getName()); }
