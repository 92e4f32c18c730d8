#include "kavro/framework/Resources.h"

#include "kavro/framework/TextDialogs.h"

void KV_addResources() { KV_addTextDialogs(); }
CString KV_sampleLevel() { return ""; }
CString KV_sampleDatabase() { return ""; }
