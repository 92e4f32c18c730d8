/*
 * Opens the windows of an effect and finds those that are open already. The document's list of
 * views is the only record: findView walks it and asks each view of the right class whether it
 * shows the wanted object, and only when none does is a new window opened through CEditorApp. The
 * callback given to openWindow ties the new view to its object, which is what later searches go
 * by.
 */
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/pages/BaseFormView.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/pages/GraphView.h"
#include "platform/windows/FrameWnd.h"

#include <algorithm>

// The first view of this class for which `isIt` holds, or null.
template <class View, class IsIt> static View* findView(const CEditorDoc& document, IsIt isIt) {
    POSITION position = document.GetFirstViewPosition();
    while (position)
        if (auto* view = dynamic_cast<View*>(document.GetNextView(position)); view && isIt(*view))
            return view;
    return nullptr;
}

CConfigurationFormView* CEditorDoc::getMainPage() const {
    return findView<CConfigurationFormView>(*this, [](const auto&) { return true; });
}

void CEditorDoc::openPage(PSE_Base& object) {
    // Objects are compared by address, so two particles with the same name still have a page each.
    const auto* const open = findView<CBaseFormView>(
        *this, [&](const CBaseFormView& page) { return page.getObject() == &object; });
    if (open) return open->GetParentFrame()->ActivateFrame();
    CBaseFormView* page = nullptr;
    CEditorApp::getInstance().openWindow(dynamic_cast<PSE_Emitter*>(&object) ? CEditorApp::EMITTER_PAGE
                                                                             : CEditorApp::PARTICLE_PAGE,
                                         *this, [&](CView& view) {
                                             page = &dynamic_cast<CBaseFormView&>(view);
                                             page->setObject(object);
                                         });
    // The callback has set the page by now, as it runs within openWindow.
    if (object.isNew) page->enterName();
}

void CEditorDoc::openGraph(PSE_Base& object, std::size_t index) {
    // A curve is known by object and index together: curves 0 and 2 of one particle are two
    // windows.
    const auto* const open = findView<CGraphView>(*this, [&](const CGraphView& view) {
        return view.getObject() == &object && view.getIndex() == index;
    });
    if (open) return open->GetParentFrame()->ActivateFrame();
    CEditorApp::getInstance().openWindow(CEditorApp::GRAPH, *this, [&](CView& view) {
        dynamic_cast<CGraphView&>(view).showGraph(object, index);
        constexpr int width = 560, height = 380; // beside the page that it belongs to
        view.GetParentFrame()->SetWindowPos(nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER);
    });
}

void CEditorDoc::showObject(const PSE_Base* object) {
    // Null must not reach getWindowsOf here, where it would mean all windows; for the lists it
    // means that no object is given.
    if (object)
        for (CFrameWnd* window : getWindowsOf(object)) window->OnUpdateFrameTitle(TRUE);
    CConfigurationFormView* const page = getMainPage();
    if (!page) return;
    page->showLists();
    page->select(object);
}

std::vector<CFrameWnd*> CEditorDoc::getWindowsOf(const PSE_Base* object) const {
    std::vector<CFrameWnd*> windows;
    POSITION position = GetFirstViewPosition();
    while (position) {
        const CView* const view = GetNextView(position);
        // Views that belong to no object give null here and are listed only when all windows are
        // asked for.
        const auto* const window = dynamic_cast<const PSE_ObjectWindow*>(view);
        if (!object || (window && window->getObject() == object)) windows.push_back(view->GetParentFrame());
    }
    return windows;
}
