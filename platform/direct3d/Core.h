#pragma once

#include "platform/direct3d/Context.h"
#include "platform/direct3d/Renderer.h"
#include "platform/direct3d/State.h"
#include "platform/direct3d/Window.h"

#include <chrono>
#include <map>
#include <memory>

namespace direct3d {

inline constexpr UINT refreshRate = 60; // of every display

// What stands behind an IDirect3DDevice9.
class Core {
public:
    explicit Core(std::shared_ptr<Context> context) : context(std::move(context)) {}
    ~Core() { context->use(); } // what it holds goes after this

    // Makes the back buffer and its companions; all states return to their defaults.
    HRESULT start(const D3DPRESENT_PARAMETERS& wanted);

    HRESULT draw(D3DPRIMITIVETYPE type, UINT primitiveCount, Renderer::Draw draw);

    // Until the display takes the next picture, for callers who want one for each of its refreshes.
    void waitForDisplay();

    // Whether a storage or a buffer was made by this device. To another one, its OpenGL name means something
    // else.
    template <class Resource> bool owns(const Resource& resource) const {
        return resource.context() == context.get();
    }

    enum class Presence { Here, Lost, Returned }; // returned, but not reset yet

    const std::shared_ptr<Context> context;
    D3DPRESENT_PARAMETERS parameters{};
    Renderer renderer;
    State state;
    Presence presence = Presence::Here;
    bool isInScene = false;
    std::shared_ptr<Storage> back, front;
    RECT presented{}; // the part of the front picture that was shown
    std::chrono::steady_clock::time_point nextRefresh;
    std::map<DWORD, Pointer<IDirect3DVertexDeclaration9>> declarations; // by FVF
};

D3DCAPS9 describeDevice(const Context& context);

// How many vertices the primitives take; 0 for a type that does not exist.
std::uint64_t vertexCount(D3DPRIMITIVETYPE type, UINT primitiveCount);

// The elements of a vertex that one number describes, without gaps.
std::vector<D3DVERTEXELEMENT9> elementsOf(DWORD fvf);

// Hands a picture to the window, if anybody answers for it.
bool hasPresenter(HWND window);
void present(HWND window, const Picture& picture);

} // namespace direct3d
