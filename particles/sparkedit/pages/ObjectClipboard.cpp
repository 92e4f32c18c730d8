/*
 * Copies a particle or emitter to the system clipboard and makes a new object from what lies
 * there. Each kind has its own registered format, whose name the object itself supplies, so
 * pasting first finds the kind and then reads the data into a fresh object.
 */
#include "particles/sparkedit/pages/ObjectClipboard.h"

#include "particles/sparkedit/model/Emitter.h"
#include "particles/sparkedit/model/Particle.h"
#include "platform/windows/App.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/Wnd.h"

namespace {

struct OpenClipboard {
    // Stays false without a main window, and the destructor then closes nothing.
    const bool isOpen = AfxGetApp() && AfxGetApp()->m_pMainWnd && AfxGetApp()->m_pMainWnd->OpenClipboard();
    ~OpenClipboard() {
        if (isOpen) CloseClipboard();
    }
};

std::unique_ptr<PSE_Base> makeForClipboard() {
    const auto isThere = [](const PSE_Base& object) {
        return IsClipboardFormatAvailable(RegisterClipboardFormat(object.getClipboardFormatName()));
    };
    // An object is made just to ask for its format. If both formats are there, the particle wins.
    if (auto particle = std::make_unique<PSE_Particle>(); isThere(*particle)) return particle;
    if (auto emitter = std::make_unique<PSE_ParticleEmitter>(); isThere(*emitter)) return emitter;
    return nullptr;
}

} // namespace

void PSE_copy(const PSE_Base& object) {
    const OpenClipboard clipboard;
    if (!clipboard.isOpen) return;
    // Made before the clipboard is emptied, so an exception here leaves the old contents.
    const platform::GlobalMemory memory = object.copyToGlobalMemory();
    EmptyClipboard();
    SetClipboardData(RegisterClipboardFormat(object.getClipboardFormatName()), memory);
}

bool PSE_canPaste() { return makeForClipboard() != nullptr; }

std::unique_ptr<PSE_Base> PSE_paste() {
    std::unique_ptr<PSE_Base> object = makeForClipboard();
    const OpenClipboard clipboard;
    const platform::GlobalMemory memory =
        object && clipboard.isOpen
            ? GetClipboardData(RegisterClipboardFormat(object->getClipboardFormatName()))
            : nullptr;
    if (!memory) return nullptr;
    // The memory belongs to the clipboard, which must stay open until it has been read.
    object->pasteFromGlobalMemory(memory);
    return object;
}
