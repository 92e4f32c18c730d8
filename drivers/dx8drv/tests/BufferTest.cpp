/*
 * Checks the buffers that the driver keeps in the device: their layout, their contents, the pools
 * that lend them, and how they are freed or rewritten. Most tests use a fixture that starts a
 * driver and draws a small scene. What happened inside is read from pool counts and from the
 * statistics. Since other work adds to the statistics too, tests compare them before and after a
 * step or know what is left alive.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/ParticleBuffer.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "testkit/Errors.h"

// Buffers in the device: what lies in them, who has them, and what becomes of them when memory runs out.

namespace {

P_VertexFormat makeFormat(int code) { return P_VertexFormat::constructFromOldVertexFormat(code); }

// Starts the driver before a test's body runs. A test that needs another kind of device calls
// start again with its name. Scene and camera are members here, so they go before the base that
// holds the driver.
struct Buffers : Screen {
    Buffers() { start(); }

    void drawFrame() {
        driver.beginScene();
        scene.render(&camera);
        driver.endScene();
    }

    P_Scene scene;
    P_Camera camera;
};

} // namespace

TEST(VertexLayout, FollowsTheDevicesOrder) {
    const P_D3DVertexLayout skinned(makeFormat(0x271)); // two bones, normal, colour, a texture
    // Position takes 12 bytes, one weight 4, the indices 4, the normal 12, the colour 4 and the
    // texture coordinates 8. Two bones store a single weight, as the second is what remains to 1.
    EXPECT_EQ(skinned.size, 44);
    EXPECT_EQ(skinned.weights, 12);
    EXPECT_EQ(skinned.matrixIndices, 16);
    EXPECT_EQ(skinned.normal, 20);
    EXPECT_EQ(skinned.diffuse, 32);
    EXPECT_EQ(skinned.specular, P_D3DVertexLayout::ABSENT);
    EXPECT_EQ(skinned.textureCoordinates[0], 36);
    // Direct3D counts the packed indices as the last beta, hence XYZB2 for one weight and one set
    // of indices.
    EXPECT_EQ(skinned.fvf, D3DFVF_XYZB2 | D3DFVF_LASTBETA_UBYTE4 | D3DFVF_NORMAL | D3DFVF_DIFFUSE |
                               1 << D3DFVF_TEXCOUNT_SHIFT);

    P_VertexFormat format = makeFormat(0x12);
    // The second set now has three coordinates, so the vertex grows to 12 + 8 + 12 = 32 bytes.
    format.setTextureCoordinateDimension(1, 3);
    EXPECT_EQ(P_D3DVertexLayout(format).fvf,
              D3DFVF_XYZ | 2 << D3DFVF_TEXCOUNT_SHIFT | D3DFVF_TEXCOORDSIZE3(1));
    // Two vectors of three floats add 24 bytes behind those 32. No FVF code describes such a
    // vertex, so the code is 0.
    format.setVSVectors(2, 3);
    const P_D3DVertexLayout forShaders(format);
    EXPECT_EQ(forShaders.fvf, 0u);
    EXPECT_EQ(forShaders.vsVectors, 32);
    EXPECT_EQ(forShaders.size, 56);
    // A transformed position has a fourth float, which moves the first texture coordinates from 12
    // to 16.
    format.setTransformed();
    EXPECT_EQ(P_D3DVertexLayout(format).textureCoordinates[0], 16);
}

// Writes each element, enlarges the buffer and reads back. The colour's alpha and the fog share
// words with other values, so writing one part must leave the other alone.
TEST_F(Buffers, VerticesKeepWhatIsWrittenOnTheirOwn) {
    P_VertexFormat format = makeFormat(0x371);
    format.setHasSpecularAndFog();
    format.setUsageReadAccess();
    P_D3DDDVertexBuffer buffer;
    buffer.construct(4, format);
    buffer.lock();
    for (unsigned i = 0; i < 4; ++i) {
        buffer.setPosition(i, {float(i), 2, 3});
        buffer.setNormal(i, {0, float(i), 0});
        // Sets alpha to 0, then to 0.2, then writes the colour without alpha. Only if the last
        // write spares alpha does (0, 1, 0, 0.2) come back.
        buffer.setDiffuseRGBA(i, {1, 0.5f, 0, 0});
        buffer.setAlpha(i, 0.2f);
        buffer.setDiffuseRGB(i, {0, 1, 0});
        buffer.setSpecularRGBA(i, {0, 0, 1, 1});
        buffer.setFog(i, 0.4f);
        buffer.setTextureCoordinate(0, i, M_Vector2(0.5f, float(i)));
        for (int k = 0; k < 3; ++k) {
            // Offers 0.25, 0.5 and 0.75. The third is not kept: reading it gives 1 - 0.25 - 0.5 =
            // 0.25.
            buffer.setWeight(i, k, 0.25f * float(k + 1));
            buffer.setMatrixIndex(i, k, 10 * k + int(i));
        }
    }
    buffer.unlock();
    // Growing from 4 to 9 must carry the old vertices over.
    buffer.resize(9, format);
    ASSERT_EQ(buffer.getMaximumCount(), 9u);
    buffer.lock();
    EXPECT_EQ(buffer.getPosition(3), M_Vector3(3, 2, 3));
    EXPECT_EQ(buffer.getNormal(2), M_Vector3(0, 2, 0));
    EXPECT_EQ(buffer.getDiffuseRGBA(1), G_FColor(0, 1, 0, 0.2f));
    // Read as bytes: 0.2 * 255 = 51, and the fog's 0.4 * 255 = 102.
    EXPECT_EQ(buffer.getAlpha(1), 51);
    EXPECT_EQ(buffer.getFog(1), 102);
    EXPECT_EQ(buffer.getSpecularRGB(0).b, 1);
    EXPECT_EQ(buffer.getWeight(3, 1), 0.5f);
    EXPECT_EQ(buffer.getWeight(3, 2), 0.25f); // what the others leave
    EXPECT_EQ(buffer.getMatrixIndex(3, 2), 23);
    buffer.unlock();

    // From here on a buffer cannot be created; constructing and locking one must leave it empty
    // without throwing.
    driver.restoreDisplayMode();
    P_D3DDDVertexBuffer without;
    without.construct(4, format);
    without.lock();
    EXPECT_FALSE(without.isConstructed() || without.getVertexAddress());
}

TEST_F(Buffers, AreLentAgainInTheirFormatAndSize) {
    P_D3DVertexBufferManager& manager = driver.getVertexBufferManager();
    const P_VertexFormat format = makeFormat(0x10);
    P_D3DDDVertexBuffer* buffers[3];
    // Sizes 64, 128 and 256.
    for (int i = 0; i < 3; ++i) buffers[i] = manager.request(64u << i, format);
    for (P_D3DDDVertexBuffer* const buffer : buffers) manager.recycle(buffer);
    EXPECT_EQ(manager.getFreeCount(), 3u);
    // 64 is too small for 100, so the buffer of 128 comes back rather than the larger one. The
    // next two requests find nothing, one for its size and one for its format, and get new buffers
    // of just the size asked for.
    EXPECT_EQ(manager.request(100, format), buffers[1]);
    EXPECT_EQ(manager.request(300, format)->getMaximumCount(), 300u);
    EXPECT_EQ(manager.request(10, makeFormat(0x30))->getMaximumCount(), 10u);
    EXPECT_EQ(manager.getUsedCount(), 3u);
    EXPECT_EQ(manager.getFreeCount(), 2u);

    // Those that a mesh lends never come into the pool.
    P_PrimitiveInstance instance(nullptr);
    auto& output = static_cast<P_D3DOutputPrimitive&>(*instance.getOutputPrimitive());
    P_D3DDDVertexBuffer* const own = output.requestVertices(50, format);
    // A smaller request in the same format keeps the buffer it has; another format does not.
    EXPECT_EQ(output.requestVertices(20, format), own);
    EXPECT_NE(output.requestVertices(50, makeFormat(0x50)), own);
    // More bytes than 32 bits count: refused, and what was there has been given back.
    const auto tooMany = unsigned((std::uint64_t(1) << 32) / P_D3DVertexLayout(format).size + 1);
    EXPECT_THAT(testkit::errorOf([&] { output.requestVertices(tooMany, format); }),
                testing::StartsWith("P_D3DVertexBufferManager: CreateVertexBuffer "));
    EXPECT_EQ(output.getVertexBuffer(), nullptr);
    P_D3DDDVertexBuffer lent;
    // Given from outside, not requested from the manager, so recycling must not add it to the free
    // ones.
    output.setVertices(&lent);
    const unsigned before = manager.getFreeCount();
    output.recycle();
    EXPECT_EQ(manager.getFreeCount(), before);
    // Takes those still in use as well, so pointers from the requests above must not be used after
    // it.
    manager.deleteAll();
    EXPECT_EQ(manager.getFreeCount() + manager.getUsedCount(), 0u);
}

// Creation that fails for want of memory should free idle buffers and try again; other failures
// should be reported at once.
TEST_F(Buffers, GiveWayWhenTheDeviceRunsOutOfMemory) {
    P_Material material;
    Pane drawn(&material), other(&material);
    drawn.setPosition(0, 0, 2);
    drawn.addTo(&scene);
    // One frame puts the pane's vertices into the device. Once removed, the pane leaves a copy
    // that no scene needs and that may be given up.
    drawFrame();
    drawn.remove();
    const int copies = P_Statistics::m_databaseVertexBufferCount;
    ASSERT_GE(copies, 1);

    const P_D3DCreationTexts texts{"making ", "no video memory", "no memory"};
    int calls = 0;
    P_createInDevice(texts, [&] {
        ++calls;
        // Plays a device that is full until at least one vertex buffer has gone.
        return P_Statistics::m_databaseVertexBufferCount == copies ? D3DERR_OUTOFVIDEOMEMORY : D3D_OK;
    });
    EXPECT_GE(calls, 2);
    const auto errorOf = [&](HRESULT result) {
        calls = 0;
        // The comma counts the call and returns the wanted result, so this creation fails however
        // often it is tried.
        return testkit::errorOf([&] { P_createInDevice(texts, [&] { return ++calls, result; }); });
    };
    EXPECT_EQ(errorOf(D3DERR_OUTOFVIDEOMEMORY), "no video memory");
    EXPECT_EQ(errorOf(E_OUTOFMEMORY), "no memory");
    EXPECT_EQ(calls, 2); // nothing was left but the textures, which go once
    EXPECT_THAT(errorOf(D3DERR_INVALIDCALL), testing::StartsWith("making  : "));
    // Freeing memory would not help against an invalid call, so there is no second try.
    EXPECT_EQ(calls, 1);
}

// Two systems of different size draw from one index buffer, which must last as long as either of
// them and no longer.
TEST_F(Buffers, ParticlesShareIndicesAndNeverOutliveThem) {
    P_Material material;
    P_VirtualObject systems[2];
    for (int i = 0; i < 2; ++i) {
        systems[i].setPrimitiveCount(1);
        // With these tests off, neither can keep a system from being drawn and upset the counts.
        for (const auto flag : {P_BaseObject::SPHERE_TEST, P_BaseObject::BOX_TEST})
            systems[i].setFlag(flag, false);
        P_ParticlePrimitive& particles = *systems[i].createParticlePrimitive(0, &material);
        particles.allocate(i ? 20000 : 100);
        particles.getParticleBuffer().setUsedCount(i ? 20000 : 100);
        systems[i].addTo(&scene);
    }
    // The counter runs on from frame to frame, so the difference is taken. Each particle is two
    // triangles, and of 20,000 only 16,384 are drawn, as four corners each then use up 65,536
    // indices.
    const auto countPolygons = [&] {
        const std::int64_t before = P_Statistics::m_polygonsRendered;
        drawFrame();
        return P_Statistics::m_polygonsRendered - before;
    };
    // Indices of 16 bits reach no further.
    EXPECT_EQ(countPolygons(), 2 * (100 + 16384));
    auto& small = static_cast<P_D3DParticleBuffer&>(
        static_cast<P_ParticlePrimitive&>(*systems[0].getPrimitive(0)).getParticleBuffer());
    // 100 particles need 400 vertices; 448 is the next multiple of 64.
    EXPECT_EQ(small.getDeviceBuffer().getMaximumCount(), 448u);
    EXPECT_EQ(P_Statistics::m_databaseTriangleBufferCount, 1);
    // The larger system goes first, and the smaller must still find its indices.
    systems[1].setPrimitiveCount(0);
    EXPECT_EQ(countPolygons(), 200);
    systems[0].setPrimitiveCount(0);
    EXPECT_EQ(P_Statistics::m_databaseTriangleBufferCount, 0);
}

// An effect that grows a little from frame to frame, its particles sorted.
TEST_F(Buffers, FewAreBorrowedForCountsThatGrow) {
    P_Material material;
    P_VirtualObject object(1);
    P_ParticlePrimitive& particles = *object.createParticlePrimitive(0, &material);
    particles.allocate(200);
    for (unsigned i = 0; i < 200; ++i) {
        P_ParticleBuffer::ParticleData data;
        // Gives depths of 0, 7, 1, 8 and so on, so the sorting has something to reorder.
        data.position.z = float(i * 7 % 13);
        particles.getParticleBuffer().setParticleData(i, data);
    }
    object.getPrimitiveInstance(0)->setSorting(true);
    for (const auto flag : {P_BaseObject::SPHERE_TEST, P_BaseObject::BOX_TEST}) object.setFlag(flag, false);
    object.addTo(&scene);
    // Draws 199 frames, each with one particle more. A buffer kept for each count would leave far
    // more free ones than the limit below.
    for (unsigned count = 2; count <= 200; ++count) {
        particles.getParticleBuffer().setUsedCount(count);
        drawFrame();
    }
    // Shows that buffers were borrowed and returned at all; without this the upper limit would
    // hold for an unused pool too.
    EXPECT_GT(driver.getIndexBufferManager().getFreeCount(), 0u);
    EXPECT_LE(driver.getIndexBufferManager().getFreeCount(), 10u);
}

TEST_F(Buffers, AreGivenBackWhenAFrameFails) {
    start("D3D HAL PURE HW T&L");
    // Takes vertex fog from the device's abilities, so that the foggy material cannot be drawn by
    // it.
    accessCaps().d3d.RasterCaps &= ~DWORD(D3DPRASTERCAPS_FOGVERTEX);
    P_Material material, foggy;
    foggy.setFogSource(P_Material::FOG_LINEAR); // which this device would leave to the processor
    Pane glass(&material), other(&foggy);
    for (Pane* const pane : {&glass, &other}) {
        pane->setPosition(0, 0, 2);
        pane->getPrimitiveInstance(0)->setSorting(true);
        pane->addTo(&scene);
    }
    EXPECT_THAT(testkit::errorOf([&] { drawFrame(); }), testing::HasSubstr("PureDevice"));
    // The error left drawFrame before its own endScene, so the scene is closed here.
    driver.endScene();

    foggy.setFogSource(P_Material::FOG_NONE);
    glass.createTriangleMesh(0, &material, makeFormat(0x30)); // with nothing to draw, in place of the other
    // The failed frame must have left nothing behind that could be drawn with the new, empty mesh.
    EXPECT_FALSE(glass.getPrimitiveInstance(0)->getOutputPrimitive()->containsData());
    drawFrame();
}

// Counts updates of vertex buffers in a frame after each single change to a skinned object.
TEST_F(Buffers, AreWrittenOnlyWhenSomethingChanged) {
    start("D3D HAL PURE HW T&L"); // where the processor moves skins
    P_Material material;
    P_VirtualObject object(1);
    P_SkinMesh& mesh = *object.createSkinMesh(0, &material, makeFormat(0x231));
    mesh.allocate(1, 3, false);
    for (unsigned i = 0; i < 3; ++i) {
        // The corners (0, 0), (1, 0) and (0, 1).
        mesh.getVertexBuffer().setPosition(i, {float(i & 1), float(i >> 1), 0});
        mesh.getVertexBuffer().setWeight(i, 0, 1);
    }
    mesh.getTriangleBuffer().setVertexIndices(0, 0, 2, 1);
    M_Matrix4x3 bone;
    // The object is given the matrix's address, so the changes to bone below reach it without
    // another call.
    object.setBoneMatrices({&bone});
    object.setSkinQuality(0);
    object.setPosition(0, 0, 5);
    object.addTo(&scene);
    // The first frame fills the buffer and so stays out of the counts.
    drawFrame();
    const auto countWrites = [&] {
        const int before = P_Statistics::m_databaseVertexBufferUpdates;
        drawFrame();
        return P_Statistics::m_databaseVertexBufferUpdates - before;
    };
    EXPECT_EQ(countWrites(), 0);
    // A move this small is not worth a new skin; one of 0.1 is.
    bone.translation.x = 0.0005f;
    EXPECT_EQ(countWrites(), 0);
    bone.translation.x = 0.1f;
    EXPECT_EQ(countWrites(), 1);
    object.setSkinQuality(1);
    EXPECT_EQ(countWrites(), 1);
    mesh.getVertexBuffer().setPosition(0, {0, 0, 1});
    EXPECT_EQ(countWrites(), 1);
    // With it off, the vertices are written though nothing else has changed.
    object.enableSkinOptimization(false);
    EXPECT_EQ(countWrites(), 1);
}
