/*
 * Clears the record of the last material that all output primitives share, with -1 for no pass.
 */
#include "outside/enginecore/geometry/OutputPrimitive.h"

void P_OutputPrimitive::forgetCurrentMaterial() {
    m_currentMaterial = nullptr;
    m_currentMaterialInfo = nullptr;
    m_currentPass = -1;
}
