#include "platform/windows/Accelerators.h"

#include "platform/windows/Keys.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"
#include "platform/windows/WindowEvents.h"

#include <map>
#include <stdexcept>
#include <string>

void checkResource(const AcceleratorTable& keys) {
    std::map<std::pair<BYTE, WORD>, WORD> commands;
    for (const ACCEL& entry : keys) {
        const auto [first, isNew] = commands.try_emplace({entry.fVirt, entry.key}, entry.cmd);
        if (!isNew && first->second != entry.cmd)
            throw std::invalid_argument("key " + std::to_string(entry.key) + " stands for the commands " +
                                        std::to_string(first->second) + " and " + std::to_string(entry.cmd));
    }
}

HACCEL CreateAcceleratorTable(const ACCEL* entries, int count) {
    return entries && count > 0 ? new AcceleratorTable(entries, entries + count) : nullptr;
}

BOOL DestroyAcceleratorTable(HACCEL table) {
    delete table;
    return table != nullptr;
}

HACCEL LoadAccelerators(UINT id) { return resources<AcceleratorTable>().find(id); }

BOOL TranslateAccelerator(CWnd* window, HACCEL table, const MSG* message) {
    if (!table || !window || WindowEvents::instance().keyEditsText) return FALSE;
    const bool isKey = message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
    const bool isCharacter = message->message == WM_CHAR || message->message == WM_SYSCHAR;
    if (!isKey && !isCharacter) return FALSE;

    const bool isMoving = isKey && message->wParam >= VK_PRIOR && message->wParam <= VK_DOWN;
    const bool isRepeated = HIWORD(static_cast<DWORD>(message->lParam)) & KF_REPEAT;
    const int held = (GetKeyState(VK_SHIFT) < 0 ? FSHIFT : 0) | (GetKeyState(VK_CONTROL) < 0 ? FCONTROL : 0) |
                     (GetKeyState(VK_MENU) < 0 ? FALT : 0);
    for (const ACCEL& accelerator : *table) {
        if (accelerator.key != message->wParam || (accelerator.fVirt & FVIRTKEY ? !isKey : !isCharacter))
            continue;
        // A character is what Shift and Ctrl have already made of the key.
        const int decisive = accelerator.fVirt & FVIRTKEY ? FSHIFT | FCONTROL | FALT : FALT;
        if ((accelerator.fVirt & decisive) != (held & decisive)) continue;
        // A key that is held a little too long goes on moving, but undoes, pastes or flips only once. What is
        // left of it does nothing: a tree would look for a name with this letter.
        if (window->IsWindowEnabled() && (isMoving || !isRepeated))
            window->SendMessage(WM_COMMAND, MAKEWPARAM(accelerator.cmd, 1));
        return TRUE;
    }
    return FALSE;
}
