#pragma once

#include "platform/mfc/Object.h"
#include "platform/windows/Messages.h"

class CCmdTarget;

// One call of a handler: what came in, and what goes back.
struct MessageCall {
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    UINT id = 0;           // of the command or control
    void* extra = nullptr; // CCmdUI* for updates, NMHDR* for notifications
    LRESULT result = 0;
};

// A line of a message map. Handlers answer whether the message ends here. See MessageMap.h for the macros.
struct MessageMapEntry {
    using Handler = bool (*)(CCmdTarget&, MessageCall&);

    UINT message;
    int code; // of the notification; CN_COMMAND and CN_UPDATE_COMMAND_UI for commands
    UINT firstId, lastId;
    Handler handler;                  // null ends the map
    const UINT* registered = nullptr; // for messages whose number is only known at run time
};

struct MessageMap {
    const MessageMap* (*base)();
    const MessageMapEntry* entries;
};

// A control's WM_NOTIFY on its way through OnCmdMsg, whose `code` then is notifyCode(header->code).
struct Notification {
    NMHDR* header;
    LRESULT result = 0;
};
constexpr int notifyCode(UINT code) { return static_cast<int>(MAKELONG(static_cast<int>(code), WM_NOTIFY)); }
// The codes are small negative numbers, of which the way leaves 16 bits.
constexpr int notificationCode(int code) { return static_cast<std::int16_t>(LOWORD(code)); }

// Asks OnCmdMsg who would handle a command, without running it.
struct AFX_CMDHANDLERINFO {
    CCmdTarget* pTarget = nullptr;
};

// Whatever can stand in the way of a command: the application, documents, windows.
class CCmdTarget : public CObject {
    DECLARE_DYNAMIC(CCmdTarget)

    // Runs the handler of a command, of its update (`code` CN_UPDATE_COMMAND_UI, `extra` a CCmdUI*) or of a
    // control's notification; false when there is none. Frames, views and documents hand on what they lack.
    virtual BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info);

    // The busy pointer, for as long as Begin and End do not balance. CWaitCursor does both.
    void BeginWaitCursor();
    void EndWaitCursor();

protected:
    static const MessageMap* GetThisMessageMap();
    virtual const MessageMap* GetMessageMap() const { return GetThisMessageMap(); }

    // The nearest handler of this class or its bases, or null.
    const MessageMapEntry* findHandler(UINT message, int code, UINT id) const;
};

// Stands in a class whose source file has a BEGIN_MESSAGE_MAP.
#define DECLARE_MESSAGE_MAP()                                                                                \
protected:                                                                                                   \
    static const MessageMap* GetThisMessageMap();                                                            \
    const MessageMap* GetMessageMap() const override;

class CWaitCursor {
public:
    CWaitCursor();
    ~CWaitCursor();
    CWaitCursor(const CWaitCursor&) = delete;
    CWaitCursor& operator=(const CWaitCursor&) = delete;
    static void Restore(); // after a dialog, which shows the plain pointer; it comes by itself
};
