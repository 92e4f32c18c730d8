/*
 * Prints which polygons a portal uses, as numbers in the order in which the polygon validator
 * lists those of the document. describePolygonOf() makes the text and also knows radiosity lights,
 * while the command itself accepts a single selected portal only.
 */
#include "kavro/document/PortalDebugCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>

CString describePolygonOf(const KV_LevelEntity* entity, const KV_Document& document) {
    std::vector<KV_Polygon*> polygons;
    KV_PolygonValidator::instance()->enumeratePolygons(&document, &polygons);
    // Counts from one, so that 0 is left for a polygon that is not in the list, as when a portal
    // has no exit. The 26th polygon is printed as 0x0000001A.
    const auto numberOf = [&](const KV_Polygon* polygon) {
        const auto found = std::ranges::find(polygons, polygon);
        return found == polygons.end() ? 0u : static_cast<unsigned>(found - polygons.begin()) + 1;
    };
    CString text;
    if (const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(entity)) {
        const KV_Polygon* const polygon = portal->getPortalPolygon();
        text.Format("%s: polygon 0x%08X, exit polygon 0x%08X", portal->getName().GetString(),
                    numberOf(polygon), numberOf(polygon ? polygon->m_pExitDestination : nullptr));
    } else if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(entity)) {
        text.Format("%s: polygon 0x%08X", light->getName().GetString(),
                    numberOf(light->getRadiosityPolygon()));
    }
    // Still empty when the entity is neither a portal nor a radiosity light.
    return text;
}

bool KV_PortalDebugCommand::canExecute() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // The count comes first, since front() needs an entity to return.
    return document && document->accessSelection()->getCount() == 1 &&
           dynamic_cast<const KV_LevelEntityPortal*>(document->accessSelection()->getEntities().front());
}

KV_CommandResult KV_PortalDebugCommand::execute(KV_CommandParams*) {
    // Document and selection are used untested, so canExecute() must have held.
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_OutputWindowController::instance().print(
        describePolygonOf(document.accessSelection()->getEntities().front(), *document.getDocument()));
    return KV_DONE;
}
