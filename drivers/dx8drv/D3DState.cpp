/*
 * Passes states and shaders to the device only when they change. The setters go through change(),
 * which compares the wanted value with a slot in m_states; transforms have no slot and are passed
 * on each time. resetD3DStateInfo() clears the slots, for when they no longer tell what the device
 * has.
 */
#include "drivers/dx8drv/Conversion.h"
#include "drivers/dx8drv/D3D.h"
#include "outside/enginecore/driver/Statistics.h"

using Slot = P_D3DStateCache::Slot;

// Without a device there is nothing to tell, and so nothing to remember.
template <class CALL>
static bool change(IDirect3DDevice8* device, Slot& slot, unsigned value, const CALL& call) {
    ++P_Statistics::m_stateRequests;
    if (slot.valid && slot.value == value) return true;
    if (!device) return true;
    ++P_Statistics::m_stateCalls;
    // A failed call leaves the slot invalid, so the same value is tried again next time instead of
    // being taken as set.
    slot = {value, SUCCEEDED(call())};
    return slot.valid;
}

bool P_D3D::setRenderState(unsigned state, unsigned value) {
    if (state >= m_states.render.size()) return false;
    return change(m_device, m_states.render[state], value, [&] {
        // Shaders are made for either kind of processing.
        if (state == D3DRS_SOFTWAREVERTEXPROCESSING) m_states.vertexShader.valid = false;
        return m_device->SetRenderState(D3DRENDERSTATETYPE(state), value);
    });
}

bool P_D3D::setTextureStageState(int stage, unsigned state, unsigned value) {
    // The conversion to unsigned turns a negative stage into a large number, so one comparison
    // covers both ends.
    if (unsigned(stage) >= m_states.stages.size() || state >= m_states.stages[0].size()) return false;
    return change(m_device, m_states.stages[stage][state], value, [&] {
        return m_device->SetTextureStageState(stage, D3DTEXTURESTAGESTATETYPE(state), value);
    });
}

bool P_D3D::setVertexShader(unsigned shaderOrFormat) {
    return change(m_device, m_states.vertexShader, shaderOrFormat,
                  [&] { return m_device->SetVertexShader(shaderOrFormat); });
}

bool P_D3D::setPixelShader(unsigned shader) {
    return change(m_device, m_states.pixelShader, shader, [&] { return m_device->SetPixelShader(shader); });
}

bool P_D3D::setTransform(unsigned transform, const D3DMATRIX& matrix) {
    return !m_device || SUCCEEDED(m_device->SetTransform(D3DTRANSFORMSTATETYPE(transform), &matrix));
}

void P_D3D::resetD3DStateInfo() { m_states = {}; }

bool P_D3D::validateDevice(unsigned& passes) {
    passes = 1;
    if (!m_device) return true;
    // ValidateDevice() judges the states that the device has now, so this has to come first. If it
    // fails, passes stays 1.
    applyD3DStateInfo();
    DWORD needed = 0;
    if (FAILED(m_device->ValidateDevice(&needed))) return false;
    passes = needed;
    return true;
}

D3DMATRIX P_D3D::convertMatrix(const M_Matrix4x3& matrix) { return P_toD3DMatrix(M_Matrix4(matrix)); }

void P_D3D::fail(const char* context, HRESULT result) {
    char description[1024];
    // Throws in either case, so control does not return to the caller.
    if (FAILED(D3DXGetErrorString(result, description, sizeof description)))
        R_throw<P_DriverException_DirectDrawError>(
            (context + std::string(" : (D3DXGetErrorString failed to return description)")).c_str());
    R_throw<P_DriverException_DirectDrawError>((context + std::string(" : ") + description).c_str());
}
