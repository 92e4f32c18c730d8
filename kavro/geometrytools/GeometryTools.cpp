#include "kavro/geometrytools/GeometryTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/geometrytools/PortalMode.h"

void KV_addGeometryTools(KV_Contributions& to) { to.addMode<KV_PortalMode>(); }
