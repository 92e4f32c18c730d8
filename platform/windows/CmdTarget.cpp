/*
 * Finds handlers in message maps and runs them. findHandler goes from the object's own class up
 * through its bases, so the entry of the most derived class wins. OnCmdMsg works out whether it
 * has a command, an update or a notification, and calls the handler found, or only names itself as
 * the target when `info` is given.
 */
#include "platform/windows/CmdTarget.h"

#include "platform/windows/CmdUI.h"

IMPLEMENT_DYNAMIC(CCmdTarget, CObject)

const MessageMap* CCmdTarget::GetThisMessageMap() {
    static const MessageMapEntry entries[] = {{}};
    static const MessageMap map{nullptr, entries};
    return &map;
}

const MessageMapEntry* CCmdTarget::findHandler(UINT message, int code, UINT id) const {
    for (const MessageMap* map = GetMessageMap(); map; map = map->base ? map->base() : nullptr) {
        for (const MessageMapEntry* entry = map->entries; entry->handler; ++entry) {
            if (entry->registered ? *entry->registered == message
                                  : entry->message == message && entry->code == code &&
                                        id >= entry->firstId && id <= entry->lastId)
                return entry;
        }
    }
    return nullptr;
}

BOOL CCmdTarget::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    UINT message = WM_COMMAND;
    if (code != CN_UPDATE_COMMAND_UI && HIWORD(static_cast<DWORD>(code)) == WM_NOTIFY) {
        message = WM_NOTIFY;
        // A code of -2 arrives as the low word 0xFFFE under WM_NOTIFY and is -2 again here.
        code = notificationCode(code);
    }
    const MessageMapEntry* const entry = findHandler(message, code, id);
    if (!entry) return FALSE;
    if (info) {
        info->pTarget = this;
        return TRUE;
    }

    MessageCall call{.message = message, .id = id, .extra = extra};
    if (message == WM_NOTIFY) {
        auto* const notification = static_cast<Notification*>(extra);
        call.extra = notification->header;
        const bool ends = entry->handler(*this, call);
        notification->result = call.result;
        return ends;
    }
    if (code != CN_UPDATE_COMMAND_UI) return entry->handler(*this, call);

    auto* const ui = static_cast<CCmdUI*>(extra);
    // Cleared before the call so that only this handler's ContinueRouting counts, and after it so
    // that nothing is left for the next target.
    ui->m_bContinueRouting = FALSE;
    entry->handler(*this, call);
    const bool ends = !ui->m_bContinueRouting;
    ui->m_bContinueRouting = FALSE;
    return ends;
}
