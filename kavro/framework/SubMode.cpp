/*
 * Gives a tool the mouse, the accelerators and the Escape key while it is active, and holds the
 * pointer inside the document's first view. What enter sets up, leave takes back, so the two must
 * run in pairs. Escape and the release of a held key both end the tool through the mode manager.
 */
#include "kavro/framework/SubMode.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/View.h"

KV_SubMode::KV_SubMode(HCURSOR cursor, const char* name) : KV_Command(name), KV_MouseHandler(cursor) {
    KV_Mode::setName(name);
}

// Covers a tool that is destroyed without having been left.
KV_SubMode::~KV_SubMode() { KV_EscapeManager::instance().removeObserver(this); }

void KV_SubMode::gatherKeyBindings(std::vector<KV_KeyBinding>& bindings) const {
    for (const auto& [id, item] : const_cast<KV_SubMode*>(this)->accessItems()) {
        KV_KeyBinding binding;
        if (item->getKeyBinding(binding)) bindings.push_back(binding);
    }
}

void KV_SubMode::enter() {
    buildAccelerators();
    KV_MouseTracker::instance().reset(true);
    KV_ModeMgr::instance().setMouseHandler(this);
    show();
    KV_EscapeManager::instance().addObserver(this);

    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    POSITION position = document ? document->GetFirstViewPosition() : nullptr;
    const CView* const view = position ? document->GetNextView(position) : nullptr;
    // Cleared before the early return, so that leave never restores a rectangle that was not
    // saved.
    m_clipped = false;
    if (!view || !view->GetSafeHwnd()) return;
    GetClipCursor(&m_clipBefore);
    CRect inside;
    view->GetWindowRect(&inside);
    // An edge from 100 to 500 becomes 102 to 498.
    inside.DeflateRect(2, 2);
    m_clipped = ClipCursor(&inside);
}

void KV_SubMode::leave() {
    if (std::exchange(m_clipped, false)) ClipCursor(&m_clipBefore);
    restore();
    clearSaved();
    KV_ModeMgr::instance().setMouseHandler(nullptr);
    KV_EscapeManager::instance().removeObserver(this);
}

void KV_SubMode::onEscape() {
    if (KV_ModeMgr::instance().getCurrentMode() == this) KV_ModeMgr::instance().exitSubMode();
}

KV_CommandResult KV_SubMode::enterOrLeaveOnEvent(const KV_CommandParams* params) {
    KV_ModeMgr& modes = KV_ModeMgr::instance();
    if (params->flags & KV_CommandParams::KeyReleased) {
        // The tool may have ended already, for example by Escape; the release must not end another
        // one.
        if (modes.getCurrentMode() == this) modes.exitSubMode();
    } else if (modes.getCurrentMode() != this && (mayInterruptSubModes() || !modes.isSubModeActive())) {
        modes.enterSubMode(this);
    }
    return KV_NOT_EXECUTED;
}
