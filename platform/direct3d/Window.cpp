#include "platform/direct3d/Window.h"

#include "platform/direct3d/Core.h"

#include <map>

namespace direct3d {

// Never destroyed: windows may go as late as the last static objects.
template <class Function> static std::map<HWND, Function>& functions() {
    static auto& all = *new std::map<HWND, Function>;
    return all;
}

template <class Function> static void set(HWND window, Function function) {
    if (function)
        functions<Function>()[window] = std::move(function);
    else
        functions<Function>().erase(window);
}

void setPresenter(HWND window, Presenter presenter) { set(window, std::move(presenter)); }
void setEventHandler(HWND window, EventHandler handler) { set(window, std::move(handler)); }

bool hasPresenter(HWND window) { return functions<Presenter>().contains(window); }

// They work with copies: a function may take itself away while it runs.
void present(HWND window, const Picture& picture) {
    const Presenter presenter = functions<Presenter>()[window];
    presenter(picture);
}

UINT handleEvent(HWND window) {
    const auto found = functions<EventHandler>().find(window);
    if (found == functions<EventHandler>().end()) return 0;
    const EventHandler handler = found->second;
    return handler();
}

} // namespace direct3d
