#include "platform/direct3d/Window.h"

#include "platform/direct3d/Core.h"

#include <map>

namespace direct3d {

// Never destroyed: windows may go as late as the last static objects.
static std::map<HWND, Presenter>& presenters() {
    static auto& all = *new std::map<HWND, Presenter>;
    return all;
}

void setPresenter(HWND window, Presenter presenter) {
    if (presenter)
        presenters()[window] = std::move(presenter);
    else
        presenters().erase(window);
}

bool hasPresenter(HWND window) { return presenters().contains(window); }

void present(HWND window, const Picture& picture) {
    const Presenter presenter = presenters()[window]; // a copy: it may take itself away while it runs
    presenter(picture);
}

} // namespace direct3d
