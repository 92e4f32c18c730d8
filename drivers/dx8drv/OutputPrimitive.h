#pragma once

#include "outside/enginecore/geometry/OutputPrimitive.h"

class P_D3D;
class P_D3DDDIndexBuffer;
class P_D3DDDVertexBuffer;
class P_VertexFormat;

// What is drawn of one primitive instance: buffers, lent by a mesh or borrowed from the driver's managers,
// and which steps of the device's fixed pipeline they go through.
//
//     OutputPrimitive.cpp    the buffers
//     Processing.cpp         which steps a material and an object need, and whether the device can do them
//     Pipeline.cpp           has the device take these steps
//     Passes.cpp             applies the passes of a material, and draws
class P_D3DOutputPrimitive : public P_OutputPrimitive {
public:
    explicit P_D3DOutputPrimitive(P_D3D& driver);
    ~P_D3DOutputPrimitive() override;

    void render(const std::vector<unsigned>* triangles) override;
    void recycle() override;
    bool containsData() const override;

    // Before the driver gives up its device: everything that output primitives hold in it.
    static void deleteVertexBuffers(P_D3D& driver);
    static void deleteIndexBuffers(P_D3D& driver);
};
