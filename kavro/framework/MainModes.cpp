#include "kavro/framework/MainModes.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/RenderingContext.h"

void KV_MainMode::enter() {
    installMenu();
    buildAccelerators();
}

// From inside nobody misses rooms that are many portals away, from outside they look like lost ones.
static CString describeHiddenRooms() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_RenderingContext* const context = document ? document->getRenderingContext() : nullptr;
    if (!context || context->accessRooms().isInsideCurrentRoom()) return "";
    CString text;
    if (const int count = context->accessRooms().getHiddenCount())
        text.Format("Rooms hidden by the display filter (F1): %d. ", count);
    return text;
}

CString KV_MainMode::getNextStep() const {
    return describeHiddenRooms() + m_click +
           " Hold Space to fly. The middle mouse button opens the commands.";
}
