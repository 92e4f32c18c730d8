/*
 * Holds an object's settings for one primitive and makes its output on demand. The output points
 * back to its instance and m_driver records which driver made it. freeDeviceParts uses both to
 * find and drop a driver's outputs, after which getOutputPrimitive makes a new one.
 */
#include "outside/enginecore/geometry/PrimitiveInstance.h"

#include "outside/enginecore/driver/Driver.h"

#include <algorithm>

P_PrimitiveInstance::~P_PrimitiveInstance() = default;

// The output and m_driver are left alone too, so the target keeps its own output.
void P_PrimitiveInstance::duplicate(const P_PrimitiveInstance& other) {
    m_material = other.m_material;
    m_name = other.m_name;
    m_textureMatrices = other.m_textureMatrices;
    m_vertexConstants = other.m_vertexConstants;
    m_pixelConstants = other.m_pixelConstants;
    m_visible = other.m_visible;
    m_sorting = other.m_sorting;
}

static void setConstants(std::vector<M_Vector4>& constants, int first, const M_Vector4* values, int count) {
    // Values past the end are dropped: with 8 constants, first 6 and count 4, room is 2 and two
    // are copied.
    const int room = int(constants.size()) - first;
    if (first >= 0 && room > 0) std::copy_n(values, std::min(count, room), constants.begin() + first);
}

void P_PrimitiveInstance::setVertexShaderConstants(int first, const M_Vector4* values, int count) {
    setConstants(m_vertexConstants, first, values, count);
}
void P_PrimitiveInstance::setPixelShaderConstants(int first, const M_Vector4* values, int count) {
    setConstants(m_pixelConstants, first, values, count);
}

P_OutputPrimitive* P_PrimitiveInstance::getOutputPrimitive() {
    P_Driver* const driver = P_Driver::m_initializedDriver;
    if (m_driver != driver) {
        m_output = driver->createOutputPrimitive();
        m_output->m_instance = this;
        m_driver = driver;
    }
    return m_output.get();
}

void P_PrimitiveInstance::freeDeviceParts(const P_Driver* driver) {
    for (P_OutputPrimitive* output = P_OutputPrimitive::getFirstOutputPrimitive(); output;) {
        P_PrimitiveInstance* const instance = output->getPrimitiveInstance();
        // Must step on before the reset, which destroys the output that holds the link.
        output = output->getNextOutputPrimitive();
        if (!instance || instance->m_driver != driver) continue;
        instance->m_output.reset();
        instance->m_driver = nullptr;
    }
}
