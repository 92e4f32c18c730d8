/*
 * Entering a main mode puts its menu on the bar and builds its key tables; its status text is put
 * together anew at each request from the state of the active document. Without a document, without
 * a rendering context or from inside a room the part about hidden rooms is empty.
 */
#include "kavro/framework/MainModes.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/MeshRenderer.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

void KV_MainMode::enter() {
    installMenu();
    buildAccelerators();
}

CString describeHiddenRooms() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_RenderingContext* const context = document ? document->getRenderingContext() : nullptr;
    if (!context || context->accessRooms().isInsideCurrentRoom()) return "";
    CString text, far;
    if (const int count = context->accessRooms().getHiddenCount())
        text.Format("Rooms hidden by the display filter (F1): %d. ", count);
    // Entities that the display filter hides are left out, so that none of them is counted again
    // as too far away.
    const auto isFar = [&](KV_LevelEntity* entity) {
        const auto* const renderer = dynamic_cast<KV_MeshRenderer*>(entity->getRenderer());
        return renderer && entity->isVisible() && !context->accessRooms().isHidden(entity) &&
               !renderer->isNear();
    };
    if (const auto count = std::ranges::count_if(document->accessLevel()->getTopLevelChildren(), isFar))
        far.Format("Too far away to be shown (\"Distance Hiding Offset\" in the preferences): %d. ",
                   static_cast<int>(count));
    return text + far;
}

CString KV_MainMode::getNextStep() const {
    return describeHiddenRooms() + m_click +
           " Hold Space to fly. The middle mouse button opens the commands.";
}
