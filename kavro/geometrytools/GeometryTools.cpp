#include "kavro/geometrytools/GeometryTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/geometrytools/AlignObjectsMode.h"
#include "kavro/geometrytools/BooleanOperationMode.h"
#include "kavro/geometrytools/PolygonCut.h"
#include "kavro/geometrytools/PortalMode.h"
#include "kavro/geometrytools/SplitObjectCommand.h"

void KV_addGeometryTools(KV_Contributions& to) {
    to.addMode<KV_PortalMode>();
    to.addCommand<KV_AlignObjectsMode>();
    to.addCommand<KV_BooleanOperationMode, int>();
    to.addCommand<KV_SplitObjectCommand>();
    to.addCommand<KV_SplitPolygonCommand>();
}
