#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/materials/MaterialDefinitions.h"

#include <vector>

class P_Material;
class P_MaterialInfo;
class P_PrimitiveInstance;

// What a driver draws of one primitive instance: the primitive fills it, then the scene has it rendered.
// Drivers derive theirs from it.
class P_OutputPrimitive : public P_MaterialDefinitions, private P_Registered<P_OutputPrimitive> {
public:
    enum Kind { NOTHING = 0, LINES = 1, TRIANGLES = 3 };

    P_OutputPrimitive() = default;
    P_OutputPrimitive(const P_OutputPrimitive&) = delete;
    P_OutputPrimitive& operator=(const P_OutputPrimitive&) = delete;
    virtual ~P_OutputPrimitive() = default;

    // Everything, or only the triangles with these numbers, in this order.
    virtual void render(const std::vector<unsigned>* /*triangles*/) {}
    virtual void recycle() {} // gives back what it borrowed from the device
    virtual bool containsData() const { return false; }

    P_PrimitiveInstance* getPrimitiveInstance() const { return m_instance; }
    void setKind(Kind kind) { m_kind = kind; }
    Kind getKind() const { return m_kind; }
    void setCullingMode(CULLING_MODE mode) { m_cullingMode = mode; }
    CULLING_MODE getCullingMode() const { return m_cullingMode; }

    // What was drawn with last, so that a driver need not tell the device again. Null after it was forgotten.
    static inline P_Material* m_currentMaterial = nullptr;
    static inline P_MaterialInfo* m_currentMaterialInfo = nullptr;
    static inline int m_currentPass = -1;
    static void forgetCurrentMaterial();

    static P_OutputPrimitive* getFirstOutputPrimitive() { return getFirst(); }
    P_OutputPrimitive* getNextOutputPrimitive() const { return getNext(); }

private:
    friend P_PrimitiveInstance;
    friend P_Registered<P_OutputPrimitive>;

    P_PrimitiveInstance* m_instance = nullptr;
    Kind m_kind = NOTHING;
    CULLING_MODE m_cullingMode = CULL_NONE;
};
