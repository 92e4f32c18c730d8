#pragma once

#include "outside/enginecore/geometry/OutputPrimitive.h"

class P_D3D;
class P_D3DDDIndexBuffer;
class P_D3DDDVertexBuffer;
class P_D3DOutputPrimitive;
class P_D3DVertexShader;
class P_D3DVirtualObject;
class P_VertexFormat;
class P_VirtualObject;

// Which steps of the device's fixed pipeline vertices go through.
struct P_D3DProcessing {
    bool software = false; // on the processor
    bool lighting = false;
    bool fogging = false;
    bool texturePipeline = false; // texture coordinates are made or moved
    bool clipping = false;
    bool tesselation = false;
    unsigned skinningMatrices = 0; // of each vertex; 0 when the device does not move it with bones

    bool operator==(const P_D3DProcessing&) const = default;

    // What the material that it is shown with needs for this object, whose vertices follow so many bones;
    // skinningMatrices tells whether the device moves them. Throws P_DriverException_Failed when the device
    // cannot do it.
    static P_D3DProcessing choose(const P_D3DOutputPrimitive& output, P_VirtualObject& object,
                                  unsigned bones = 0);
};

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

    P_D3D& getDriver() const { return m_driver; }
    void render(const std::vector<unsigned>* triangles) override;
    void recycle() override;
    bool containsData() const override;

    // --- buffers. Those that are set belong to somebody else; those that are requested are borrowed from the
    // driver. Requests keep what they find when it will do, and answer null without a device.
    void setVertices(P_D3DDDVertexBuffer* buffer);
    void setIndices(P_D3DDDIndexBuffer* buffer);
    P_D3DDDVertexBuffer* requestVertices(unsigned count, const P_VertexFormat& format);
    P_D3DDDIndexBuffer* requestIndices(unsigned count, bool readAccess, bool software);
    // Vertices on the screen, with what the material needs of them. Triangles of the second kind have
    // vertices of their own, three each: what is left of others that were cut.
    P_D3DDDVertexBuffer* requestVertices(unsigned count, const P_Material& material, bool readAccess);
    P_D3DDDVertexBuffer* requestClipperVertices(unsigned count, const P_Material& material);
    P_D3DDDVertexBuffer* getVertexBuffer() const { return m_vertices; }
    P_D3DDDVertexBuffer* getClipperVertexBuffer() const { return m_clipperVertices; }
    P_D3DDDIndexBuffer* getIndexBuffer() const { return m_indices; }
    void recycleVertices();
    void recycleClipperVertices();
    void recycleIndices();

    // Before the driver gives up its device: everything that output primitives hold in it.
    static void deleteVertexBuffers(P_D3D& driver);
    static void deleteIndexBuffers(P_D3D& driver);

    // --- the pipeline, for the vertices that were set last. Without it they are drawn as they stand on the
    // screen.
    void setD3DProcessing(bool pipeline, const P_D3DProcessing& processing);
    bool usesD3DPipeline() const { return m_pipeline; }
    bool usesD3DLighting() const { return m_processing.lighting; }
    bool usesD3DFogging() const { return m_processing.fogging; }
    bool usesD3DTexturePipeline() const { return m_processing.texturePipeline; }
    bool usesD3DClipping() const { return m_processing.clipping; }
    bool usesD3DTesselation() const { return m_processing.tesselation; }
    bool usesD3DSoftwareProcessing() const { return m_processing.software; }
    unsigned getD3DSkinningMatrices() const { return m_processing.skinningMatrices; }

private:
    // What is drawn first, of which the states are set up. Only where containsData().
    const P_D3DDDVertexBuffer& getAnyVertices() const {
        return m_vertices ? *m_vertices : *m_clipperVertices;
    }

    // Pipeline.cpp. False when the device does not take the vertices.
    bool setupPipeline();
    bool setupScreenVertices();
    void setupClipping(P_VirtualObject& object, bool inClipSpace);
    void setupSkinning(P_VirtualObject& object);
    void setupLighting(P_VirtualObject& object, P_D3DVirtualObject& lights);
    void setupFog(P_VirtualObject& object);
    bool setupVertexShader(P_VirtualObject& object, P_D3DVertexShader& shader);
    void restorePipeline();
    int getEnabledLightCount(const P_D3DVirtualObject& lights, int reserved) const;

    // Passes.cpp
    void applyMaterialPass(P_Material& material, int pass);
    void applyMaterialColors(P_Material& material);
    void applyUnlitColors(const P_Material& material);
    void applyPass(P_Material& material, int pass); // what copies of a material have of their own
    template <class DRAW> void renderPasses(P_Material& material, DRAW draw);
    void renderAll(P_Material& material);
    void renderRanges(P_Material& material, const std::vector<unsigned>& triangles);
    void draw(P_D3DDDVertexBuffer& vertices, P_D3DDDIndexBuffer* indices, unsigned corners,
              unsigned first = 0);

    P_D3D& m_driver;
    P_D3DDDVertexBuffer* m_vertices = nullptr;
    P_D3DDDVertexBuffer* m_clipperVertices = nullptr;
    P_D3DDDIndexBuffer* m_indices = nullptr;
    bool m_verticesLent = false, m_indicesLent = false;
    bool m_pipeline = false;
    P_D3DProcessing m_processing;
};
