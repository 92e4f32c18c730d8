/*
 * Carries out the calls of the device on the state and the pictures that Core holds. Setters check
 * their arguments, store them in the state and mark what changed; a draw or a clear then hands
 * that state to the renderer. Start builds the back and front pictures, and Present swaps them and
 * passes the shown part to the window. Presence moves from Here to Lost to Returned, and a
 * successful Reset leads back to Here.
 */
#include "platform/direct3d/Device.h"

#include "platform/direct3d/Core.h"
#include "platform/direct3d/Failure.h"

#include <algorithm>
#include <cstring>
#include <thread>

using direct3d::fail;
using direct3d::Group;
using direct3d::Pointer;
using direct3d::refuse;
using direct3d::State;
using direct3d::Storage;

namespace direct3d {

// Serves every Reset. It lets go of the old state and pictures first, so after a failure there may
// be no back buffer; callers have to treat the device as not reset until a later start succeeds.
HRESULT Core::start(const D3DPRESENT_PARAMETERS& wanted) {
    context->use();
    isInScene = false;
    state.reset(); // gives back what was bound
    back = front = nullptr;
    // Counted only after the state was reset, so that a resource which nothing but the device
    // still bound does not stand in the way.
    if (int held = context->defaultPoolCount) {
        return refuse(std::to_string(held) + " resources of the default pool are not released");
    }
    Storage::Description picture;
    picture.width = wanted.BackBufferWidth;
    picture.height = wanted.BackBufferHeight;
    picture.format = wanted.BackBufferFormat;
    picture.usage = D3DUSAGE_RENDERTARGET;
    picture.belongsToDevice = true;
    // Both pictures come from one description, so that Present can swap them.
    for (std::shared_ptr<Storage>* storage : {&back, &front}) {
        if (HRESULT result = Storage::create(context, picture, storage); FAILED(result)) return result;
    }
    state.viewport = {0, 0, picture.width, picture.height, 0, 1};
    presented = {0, 0, static_cast<LONG>(picture.width), static_cast<LONG>(picture.height)};
    if (wanted.EnableAutoDepthStencil) {
        // Only format and usage change; the depth surface keeps the size of the back buffer.
        picture.format = wanted.AutoDepthStencilFormat;
        picture.usage = D3DUSAGE_DEPTHSTENCIL;
        std::shared_ptr<Storage> depth;
        if (HRESULT result = Storage::create(context, picture, &depth); FAILED(result)) return result;
        // The new surface starts with one reference, which adopt takes over without adding
        // another.
        state.depth = Pointer<IDirect3DSurface9>::adopt(new IDirect3DSurface9(std::move(depth), 0, 0));
    }
    state.render[D3DRS_ZENABLE] = wanted.EnableAutoDepthStencil ? D3DZB_TRUE : D3DZB_FALSE;
    // Nothing has been shown yet: both pictures are black and infinitely far.
    const DWORD buffers = D3DCLEAR_TARGET | (state.depth ? D3DCLEAR_ZBUFFER : 0);
    // The back picture comes last because the last target set here stays bound: drawing after a
    // start goes to the back buffer.
    for (const std::shared_ptr<Storage>& storage : {front, back}) {
        state.target = Pointer<IDirect3DSurface9>::adopt(new IDirect3DSurface9(storage, 0, 0));
        state.targetChanged = true;
        const D3DRECT whole{0, 0, presented.right, presented.bottom};
        if (HRESULT result = renderer.clear(state, {whole}, buffers, 0, 1, 0); FAILED(result)) return result;
    }
    // Stored only when everything has worked. After a failed start the old parameters remain, and
    // Reset can still take the window from them.
    parameters = wanted;
    presence = Presence::Here;
    return D3D_OK;
}

// Counts in 64 bits, since three times a large UINT would wrap. Five triangles take 15 vertices as
// a list but 7 as a strip or a fan.
std::uint64_t vertexCount(D3DPRIMITIVETYPE type, UINT primitiveCount) {
    const std::uint64_t count = primitiveCount;
    switch (type) {
    case D3DPT_POINTLIST:
        return count;
    case D3DPT_LINELIST:
        return count * 2;
    case D3DPT_LINESTRIP:
        return count + 1;
    case D3DPT_TRIANGLELIST:
        return count * 3;
    case D3DPT_TRIANGLESTRIP:
    case D3DPT_TRIANGLEFAN:
        return count + 2;
    default:
        return 0;
    }
}

// The way of both draw calls to the renderer. Callers leave the vertex count of the description at
// 0, and it is filled in here from the primitives. Drawing nothing succeeds before the type is
// even looked at.
HRESULT Core::draw(D3DPRIMITIVETYPE type, UINT primitiveCount, Renderer::Draw draw) {
    if (primitiveCount == 0) return D3D_OK;
    const std::uint64_t count = vertexCount(type, primitiveCount);
    if (count == 0) return refuse("there is no primitive of type " + std::to_string(type));
    // OpenGL takes counts and first vertices as signed 32-bit numbers, so larger ones must not get
    // through.
    if (count > 0x7FFFFFFF || draw.first > 0x7FFFFFFF) return refuse("too many primitives at once");
    // BeginScene has already made the context current, so draws within a scene can take the cheap
    // way.
    isInScene ? context->useAgain() : context->use();
    draw.type = type;
    draw.count = static_cast<UINT>(count);
    HRESULT result = renderer.draw(state, draw);
    if (SUCCEEDED(result)) renderer.counters.primitives += primitiveCount;
    return result;
}

// Keeps a timetable instead of sleeping for a fixed time, so the work between two pictures does
// not add to the interval. Callers who did not ask for D3DPRESENT_INTERVAL_ONE return at once.
void Core::waitForDisplay() {
    if (parameters.PresentationInterval != D3DPRESENT_INTERVAL_ONE) return;
    using Clock = std::chrono::steady_clock;
    constexpr auto interval = Clock::duration(std::chrono::seconds(1)) / refreshRate;
    std::this_thread::sleep_until(nextRefresh);
    // A wake-up that is a little late delays none of the next pictures; a pause is not made up for.
    if (const Clock::time_point now = Clock::now(); now - nextRefresh >= interval) nextRefresh = now;
    nextRefresh += interval;
}

} // namespace direct3d

IDirect3DDevice9::IDirect3DDevice9(std::unique_ptr<direct3d::Core> core) : m_core(std::move(core)) {}
IDirect3DDevice9::~IDirect3DDevice9() = default;

const direct3d::Counters& IDirect3DDevice9::counters() const { return m_core->renderer.counters; }

HRESULT IDirect3DDevice9::GetDeviceCaps(D3DCAPS9* caps) const {
    if (!caps) return refuse("GetDeviceCaps without a place for the answer");
    *caps = direct3d::describeDevice(*m_core->context);
    return D3D_OK;
}

// The size follows the back buffer, but the format is fixed, whatever format the back buffer has.
HRESULT IDirect3DDevice9::GetDisplayMode(D3DDISPLAYMODE* mode) const {
    if (!mode) return refuse("GetDisplayMode without a place for the answer");
    *mode = {m_core->parameters.BackBufferWidth, m_core->parameters.BackBufferHeight, direct3d::refreshRate,
             D3DFMT_X8R8G8B8};
    return D3D_OK;
}

void IDirect3DDevice9::lose() { m_core->presence = direct3d::Core::Presence::Lost; }

// Only a lost device moves on; one that was never lost stays as it is and needs no reset.
void IDirect3DDevice9::giveBack() {
    if (m_core->presence == direct3d::Core::Presence::Lost)
        m_core->presence = direct3d::Core::Presence::Returned;
}

HRESULT IDirect3DDevice9::TestCooperativeLevel() const {
    switch (m_core->presence) {
    case direct3d::Core::Presence::Lost:
        return D3DERR_DEVICELOST;
    case direct3d::Core::Presence::Returned:
        return D3DERR_DEVICENOTRESET;
    default:
        return D3D_OK;
    }
}

// A device that is still lost is turned away before start, so it keeps its state and pictures. One
// that is present may be reset too, for example to change its size.
HRESULT IDirect3DDevice9::Reset(const D3DPRESENT_PARAMETERS* parameters) {
    if (!parameters) return refuse("Reset without parameters");
    if (m_core->presence == direct3d::Core::Presence::Lost) return D3DERR_DEVICELOST;
    D3DPRESENT_PARAMETERS wanted = *parameters;
    // Without a window of their own, the new parameters keep the one in use.
    if (!wanted.hDeviceWindow) wanted.hDeviceWindow = m_core->parameters.hDeviceWindow;
    HRESULT result = m_core->start(wanted);
    if (FAILED(result)) m_core->presence = direct3d::Core::Presence::Returned; // it can be tried again
    return result;
}

// Checks the part first, so that a bad rectangle costs neither a wait nor the picture. Then it
// waits, swaps, and reads pixels back only when somebody answers for the window.
HRESULT IDirect3DDevice9::Present(const RECT* source) {
    // This also covers a failed reset, after which there may be no back picture to look at.
    if (m_core->presence != direct3d::Core::Presence::Here) return D3DERR_DEVICELOST;
    RECT part;
    if (HRESULT result = m_core->back->checkPart(0, source, &part); FAILED(result)) return result;
    m_core->waitForDisplay();
    m_core->context->use();
    // The pictures change places inside the two storages while the storages stay where they are.
    // Surfaces that callers got from GetBackBuffer therefore still mean the back buffer.
    m_core->back->swapPictures(*m_core->front);
    // The target surface is the same object as before, but another picture now stands behind it.
    // Without these two lines the next draw could still go into the picture just shown.
    m_core->renderer.forgetTarget();
    m_core->state.targetChanged = true;
    m_core->presented = part;
    const HWND window = m_core->parameters.hDeviceWindow;
    if (!direct3d::hasPresenter(window)) return D3D_OK;
    const auto width = static_cast<UINT>(part.right - part.left),
               height = static_cast<UINT>(part.bottom - part.top);
    std::vector<DWORD> pixels(std::size_t(width) * height);
    HRESULT result =
        m_core->front->read(0, 0, part, reinterpret_cast<BYTE*>(pixels.data()), std::size_t(width) * 4);
    if (FAILED(result)) return result;
    // Sets the alpha byte, since whatever drawing left there must not make the window translucent:
    // 0x00336699 becomes 0xFF336699.
    for (DWORD& pixel : pixels) pixel |= 0xFF000000;
    // Has to be the last step: the arguments are read from the device before the call, and nothing
    // of it may be touched afterwards.
    direct3d::present(window, {pixels.data(), static_cast<int>(width), static_cast<int>(height),
                               !m_core->parameters.Windowed});
    return D3D_OK; // whoever answers for the window may have closed this device meanwhile
}

// Each call makes a new surface object on the same storage, so two calls give different pointers
// to one picture. The caller owns the reference.
HRESULT IDirect3DDevice9::GetBackBuffer(IDirect3DSurface9** surface) {
    if (!surface) return refuse("GetBackBuffer without a place for the surface");
    if (!m_core->back) return D3DERR_DEVICENOTRESET; // the last reset has failed
    *surface = new IDirect3DSurface9(m_core->back, 0, 0);
    return D3D_OK;
}

namespace {

// Formats of the same layout; the target's part is as large as the source's.
HRESULT copyInto(IDirect3DSurface9& target, Storage& from, UINT face, UINT level, const RECT& part) {
    const RECT targetPart{0, 0, part.right - part.left, part.bottom - part.top};
    D3DLOCKED_RECT locked;
    if (HRESULT result = target.LockRect(&locked, &targetPart, D3DLOCK_DISCARD); FAILED(result))
        return result;
    HRESULT result =
        from.read(face, level, part, static_cast<BYTE*>(locked.pBits), static_cast<UINT>(locked.Pitch));
    // Unlocks even when reading failed, or the surface would stay locked. The error of the reading
    // goes before that of the unlocking.
    HRESULT unlocked = target.UnlockRect();
    return FAILED(result) ? result : unlocked;
}

} // namespace

HRESULT IDirect3DDevice9::GetFrontBufferData(IDirect3DSurface9* target) {
    if (m_core->presence != direct3d::Core::Presence::Here) return D3DERR_DEVICELOST;
    if (!target || target->storage().description().format != D3DFMT_A8R8G8B8) {
        return refuse("the front buffer is copied into an A8R8G8B8 surface");
    }
    // The presented part is cut to the size of the target: {100, 50, 740, 530} for a surface of
    // 320 x 200 becomes {100, 50, 420, 250}.
    RECT part = m_core->presented;
    part.right =
        std::min(part.right, part.left + static_cast<LONG>(target->storage().width(target->level())));
    part.bottom =
        std::min(part.bottom, part.top + static_cast<LONG>(target->storage().height(target->level())));
    return copyInto(*target, *m_core->front, 0, 0, part);
}

// A target can be replaced but not taken away, since null is refused; only a reset lets go of it.
HRESULT IDirect3DDevice9::SetRenderTarget(DWORD index, IDirect3DSurface9* surface) {
    if (index != 0 || !surface || !(surface->storage().description().usage & D3DUSAGE_RENDERTARGET) ||
        !m_core->owns(surface->storage())) {
        return refuse("this cannot be a render target");
    }
    State& state = m_core->state;
    // Must come before SetViewport, which measures the viewport against the target now in the
    // state.
    state.target = Pointer<IDirect3DSurface9>(surface);
    // Marked here because SetViewport returns early when the new target has the size that the
    // viewport already covers.
    state.targetChanged = true;
    const D3DVIEWPORT9 whole{
        0, 0, surface->storage().width(surface->level()), surface->storage().height(surface->level()), 0, 1};
    return SetViewport(&whole);
}

HRESULT IDirect3DDevice9::GetRenderTarget(DWORD index, IDirect3DSurface9** surface) {
    if (index != 0 || !surface) return refuse("there is one render target, 0");
    if (!m_core->state.target) return D3DERR_DEVICENOTRESET;
    *surface = Pointer<IDirect3DSurface9>(m_core->state.target).detach();
    return D3D_OK;
}

// Null unbinds the depth surface; Clear then refuses to clear depth or stencil.
HRESULT IDirect3DDevice9::SetDepthStencilSurface(IDirect3DSurface9* surface) {
    if (surface && (!(surface->storage().description().usage & D3DUSAGE_DEPTHSTENCIL) ||
                    !m_core->owns(surface->storage()))) {
        return refuse("this surface does not hold depths of this device");
    }
    m_core->state.depth = Pointer<IDirect3DSurface9>(surface);
    m_core->state.targetChanged = true;
    return D3D_OK;
}

HRESULT IDirect3DDevice9::GetDepthStencilSurface(IDirect3DSurface9** surface) {
    if (!surface) return refuse("GetDepthStencilSurface without a place for the surface");
    if (!m_core->state.depth) return D3DERR_NOTFOUND;
    *surface = Pointer<IDirect3DSurface9>(m_core->state.depth).detach();
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetViewport(const D3DVIEWPORT9* viewport) {
    State& state = m_core->state;
    if (!viewport || !state.target) return refuse("SetViewport without a viewport or a target");
    const Storage& target = state.target->storage();
    const UINT level = state.target->level();
    // Added in 64 bits, because X = 0xFFFFFFFF with a width of 2 would wrap to 1 and seem to fit.
    // An empty viewport is refused as well.
    if (viewport->Width == 0 || viewport->Height == 0 ||
        std::uint64_t(viewport->X) + viewport->Width > target.width(level) ||
        std::uint64_t(viewport->Y) + viewport->Height > target.height(level)) {
        return refuse("the viewport does not lie inside the render target of " +
                      std::to_string(target.width(level)) + " x " + std::to_string(target.height(level)));
    }
    // Setting the same viewport again marks nothing as changed, so the next draw has nothing to
    // update for it.
    if (std::memcmp(&state.viewport, viewport, sizeof *viewport) == 0) return D3D_OK;
    state.viewport = *viewport;
    state.outputChanged = true;
    state.change(Group::View);
    state.change(Group::World);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::GetViewport(D3DVIEWPORT9* viewport) const {
    if (!viewport) return refuse("GetViewport without a place for the answer");
    *viewport = m_core->state.viewport;
    return D3D_OK;
}

// Makes the context current once for the whole scene. Core::draw relies on this flag to skip that
// step, so it may be set only after use has been called.
HRESULT IDirect3DDevice9::BeginScene() {
    if (m_core->isInScene) return refuse("the last scene has not ended");
    m_core->context->use();
    m_core->isInScene = true;
    return D3D_OK;
}

// Draws nothing by itself. Draws outside a scene still work, but each of them makes the context
// current again.
HRESULT IDirect3DDevice9::EndScene() {
    if (!m_core->isInScene) return refuse("no scene has begun");
    m_core->isInScene = false;
    return D3D_OK;
}

// Checks everything before OpenGL is touched. A count of 0 means the whole viewport, even when a
// pointer to rectangles is given.
HRESULT IDirect3DDevice9::Clear(DWORD count, const D3DRECT* rectangles, DWORD flags, D3DCOLOR colour, float z,
                                DWORD stencil) {
    const State& state = m_core->state;
    if (flags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL) && !state.depth)
        return refuse("there is no depth surface");
    if (count && !rectangles) return refuse("Clear without its rectangles");
    const D3DVIEWPORT9& port = state.viewport;
    const D3DRECT whole{static_cast<LONG>(port.X), static_cast<LONG>(port.Y),
                        static_cast<LONG>(port.X + port.Width), static_cast<LONG>(port.Y + port.Height)};
    std::vector<D3DRECT> parts;
    if (count == 0) parts.push_back(whole);
    for (DWORD i = 0; i < count; ++i) {
        // Clearing never reaches beyond the viewport. In one of 640 x 480, {600, 400, 700, 500}
        // becomes {600, 400, 640, 480}, and a rectangle entirely outside drops out because its
        // edges cross.
        const D3DRECT part{std::max(whole.x1, rectangles[i].x1), std::max(whole.y1, rectangles[i].y1),
                           std::min(whole.x2, rectangles[i].x2), std::min(whole.y2, rectangles[i].y2)};
        if (part.x1 < part.x2 && part.y1 < part.y2) parts.push_back(part);
    }
    m_core->context->use();
    return m_core->renderer.clear(m_core->state, parts, flags, colour, z, stencil);
}

HRESULT IDirect3DDevice9::SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) {
    State& state = m_core->state;
    Pointer<IDirect3DVertexDeclaration9>& kept = state.declaration;
    if (kept.get() == declaration) return D3D_OK;
    // Callers make a declaration for each buffer; most of them say the same.
    const bool isSame = kept && declaration && kept->elements().size() == declaration->elements().size() &&
                        std::memcmp(kept->elements().data(), declaration->elements().data(),
                                    kept->elements().size() * sizeof(D3DVERTEXELEMENT9)) == 0;
    kept = Pointer<IDirect3DVertexDeclaration9>(declaration);
    // A declaration with equal elements replaces the old one without marking a change, which
    // spares the next draw from looking for a program and setting up the vertices again.
    if (!isSame) state.programChanged = state.verticesChanged = true;
    return D3D_OK;
}

// Each format is unpacked once and its declaration kept for the life of the core. Setting the same
// format again therefore yields the same pointer, and SetVertexDeclaration returns at its first
// comparison.
HRESULT IDirect3DDevice9::SetFVF(DWORD fvf) {
    Pointer<IDirect3DVertexDeclaration9>& declaration = m_core->declarations[fvf];
    if (!declaration) {
        std::vector<D3DVERTEXELEMENT9> elements = direct3d::elementsOf(fvf);
        if (elements.empty()) return refuse("a vertex format without elements");
        declaration =
            Pointer<IDirect3DVertexDeclaration9>::adopt(new IDirect3DVertexDeclaration9(std::move(elements)));
    }
    return SetVertexDeclaration(declaration.get());
}

// Null unbinds the buffer. The comparison with the current source comes before the question of
// ownership, as a buffer that is already bound has passed it.
HRESULT IDirect3DDevice9::SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset,
                                          UINT stride) {
    if (stream != 0) return refuse("there is one vertex stream, 0");
    constexpr UINT largestVertex = 2048; // that every OpenGL takes
    if (stride > largestVertex) return refuse("vertices of " + std::to_string(stride) + " bytes");
    State& state = m_core->state;
    if (state.vertices.get() == buffer && state.vertexOffset == offset && state.vertexStride == stride)
        return D3D_OK;
    if (buffer && !m_core->owns(*buffer)) return refuse("the vertices are those of another device");
    state.vertices = Pointer<IDirect3DVertexBuffer9>(buffer);
    state.vertexOffset = offset;
    state.vertexStride = stride;
    state.verticesChanged = true;
    return D3D_OK;
}

// Null is allowed and unbinds the indices; DrawIndexedPrimitive then refuses to draw.
HRESULT IDirect3DDevice9::SetIndices(IDirect3DIndexBuffer9* buffer) {
    State& state = m_core->state;
    if (state.indices.get() == buffer) return D3D_OK;
    if (buffer && !m_core->owns(*buffer)) return refuse("the indices are those of another device");
    state.indices = Pointer<IDirect3DIndexBuffer9>(buffer);
    state.indicesChanged = true;
    return D3D_OK;
}

// The 0 after the type is the vertex count, which Core::draw fills in.
HRESULT IDirect3DDevice9::DrawPrimitive(D3DPRIMITIVETYPE type, UINT startVertex, UINT primitiveCount) {
    return m_core->draw(type, primitiveCount, {type, 0, startVertex, false, 0, 0});
}

// Here the first element is an index, not a vertex, and baseVertexIndex is added to what the
// indices say. The unnamed argument, the number of vertices, is not needed.
HRESULT IDirect3DDevice9::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT baseVertexIndex, UINT minIndex,
                                               UINT, UINT startIndex, UINT primitiveCount) {
    if (!m_core->state.indices) return refuse("there are no indices");
    return m_core->draw(type, primitiveCount, {type, 0, startIndex, true, baseVertexIndex, minIndex});
}
