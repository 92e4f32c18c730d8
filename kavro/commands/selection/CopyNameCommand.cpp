/*
 * Copies the fully qualified name of one entity to the Windows clipboard as plain text. A single
 * lookup decides which entity that is; the enabled test and the copying both go through it, so
 * they follow the same choice between entity and portal.
 */
#include "kavro/commands/selection/CopyNameCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/Polygon.h"

#include <cstring>

const KV_LevelEntity* KV_CopyEntityNameCommand::findEntity() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return nullptr;
    if (!m_portal) return document->getActiveEntity();
    return document->getActivePolygon() ? document->getActivePolygon()->getLevelEntityPortal() : nullptr;
}

bool KV_CopyEntityNameCommand::canExecute() { return findEntity() != nullptr; }

KV_CommandResult KV_CopyEntityNameCommand::execute(KV_CommandParams*) {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!frame || !frame->OpenClipboard()) return KV_NOT_EXECUTED;
    const char* const name = KV_HierarchyUtils::getFullyQualifiedName(findEntity());
    // One byte more for the terminating zero that CF_TEXT needs: "Hall" takes 5.
    const std::size_t size = std::strlen(name) + 1;
    bool copied = false;
    if (const platform::GlobalMemory memory = platform::allocateGlobal(size)) {
        std::memcpy(platform::lockGlobal(memory), name, size);
        // Emptied only once the memory is there, so a failed allocation leaves the old clipboard
        // content in place.
        EmptyClipboard();
        copied = SetClipboardData(CF_TEXT, memory);
    }
    CloseClipboard();
    return copied ? KV_DONE : KV_NOT_EXECUTED;
}
