/*
 * Tests three decisions of the driver by their results rather than by pictures. The fixture puts a
 * pane 10 in front of the camera; one test draws it and reads the chosen lights back, another
 * edits the capabilities of the running level and asks anew how vertices are to be processed.
 * Those edits are made in place, so they have to be undone between questions. The particle test
 * needs no device and turns the computed corners into the camera's view.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/ParticleQuads.h"
#include "drivers/dx8drv/VirtualObject.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"
#include "testkit/Errors.h"

#include <numbers>

// Which lights an object gets, which steps its vertices take, and where particles lie.

namespace {

struct Selection : Screen {
    Selection() {
        object.setPosition(0, 0, 10);
        object.addTo(&scene);
        camera.addTo(&scene);
    }

    P_Scene scene;
    P_Camera camera;
    P_Material material;
    Pane object{&material};
};

} // namespace

TEST_F(Selection, TheStrongestLightsComeFirst) {
    start();
    P_PointLight dim, bright, near;
    P_SpotLight past, towards;
    P_DirectionalLight sun;
    // They are stored in this order, from the first slot for lights on.
    P_VirtualLight* const lights[] = {&past, &dim, &sun, &near, &bright, &towards};
    for (P_PointLight* const light :
         {&dim, &bright, &near, static_cast<P_PointLight*>(&past), static_cast<P_PointLight*>(&towards)}) {
        light->setFalloffRange(50);
        light->setFalloffCurve({1, 25, 0}); // at a distance of 10 a sixth is left, at 2 a half
    }
    for (P_VirtualLight* const light : lights) light->addTo(&scene);
    dim.setColor({100, 0, 0});
    bright.setColor({200, 0, 0});
    near.setPosition(0, 0, 8);
    near.setColor({255, 0, 0});
    sun.setColor({180, 0, 0});
    towards.setColor({150, 0, 0});
    // Two radians about the vertical axis turn its cone away from the object, which leaves it with
    // no weight.
    past.setObjectMatrix(M_Matrix4x3().makeRotation({0, 1, 0}, 2));
    draw(scene, camera);

    const auto& chosen = static_cast<P_D3DVirtualObject&>(*object.getDeviceDependent());
    std::vector<const P_VirtualLight*> order;
    for (const auto& [weight, slot, point] : chosen.getLights()) {
        order.push_back(lights[slot - P_Scene::FIRST_LIGHT_SLOT]);
        EXPECT_EQ(point != nullptr, order.back() == &dim || order.back() == &bright || order.back() == &near);
    }
    // By strength: sun 180, near 255 / 2 = 127.5, bright 200 / 6 = 33.3, towards 150 / 6 = 25, dim
    // 100 / 6 = 16.7, and past 0.
    EXPECT_THAT(order, testing::ElementsAre(&sun, &near, &bright, &towards, &dim, &past));
    EXPECT_EQ(chosen.getLights().back().weight, 0);
    EXPECT_TRUE(chosen.hasDirectionalLight() && chosen.hasPositionalLight());
}

TEST_F(Selection, TheProcessorTakesOverWhatTheDeviceCannotDo) {
    start("D3D HAL HW T&L");
    material.enableLighting(true);
    material.enableSpecular(true);
    // Asks afresh on each call, so a change to the material or the capabilities counts at once.
    // The last argument is the 3 that comes back as skinningMatrices when the level has no
    // hardware T&L.
    const auto choose = [&] {
        return P_D3DProcessing::choose(
            static_cast<P_D3DOutputPrimitive&>(*object.getPrimitiveInstance(0)->getOutputPrimitive()), object,
            3);
    };
    EXPECT_TRUE(choose().lighting && !choose().software && !choose().skinningMatrices);
    P_D3DDriverCaps& caps = accessCaps();
    const D3DCAPS8 before = caps.d3d;
    caps.d3d.VertexProcessingCaps &= ~D3DVTXPCAPS_LOCALVIEWER;
    EXPECT_TRUE(choose().software);
    // A pure device has no software vertex processing to fall back on, so the same lack is now an
    // error.
    caps.pureDevice = true;
    EXPECT_EQ(testkit::errorOf(choose), "PureDevice: not all required hardware features supported");
    caps.pureDevice = false;
    caps.d3d = before;

    material.enableLighting(false);
    material.setFogSource(P_Material::FOG_EXP);
    EXPECT_TRUE(choose().fogging && !choose().software);
    caps.d3d.RasterCaps &= ~D3DPRASTERCAPS_FOGVERTEX;
    EXPECT_TRUE(choose().software);
    caps.d3d = before;

    start("D3D HAL");
    EXPECT_EQ(choose().skinningMatrices, 3u);
}

TEST(ParticleQuads, FaceTheCameraWhereverTheirObjectTurns) {
    P_ParticleBuffer::ParticleData particle;
    particle.width = 2;
    particle.height = 1;
    particle.position = {5, 0, 0};
    P_ParticleVertex corners[4];
    const auto make = [&](const M_Matrix4x3& particles, const M_Matrix4x3& object,
                          const M_Matrix4x3& camera) {
        P_makeParticleQuads(&particle, 1, P_ParticleView(particles, object, camera), corners);
        // Where the camera sees the corners, with the particle in the middle.
        const M_Vector3 middle = particle.position * particles;
        std::vector<M_Vector3> seen;
        // From the object's space through the world to the camera's. Differences of positions need
        // the rotations only, which also carry the scale.
        for (const P_ParticleVertex& corner : corners)
            seen.push_back((corner.position - middle) * object.rotation *
                           M_Matrix4x3(camera).invert().rotation);
        return seen;
    };
    const auto expect = [](const std::vector<M_Vector3>& seen, const std::vector<M_Vector3>& expected) {
        for (int i = 0; i < 4; ++i) EXPECT_LT((seen[i] - expected[i]).maxNorm(), 1e-5f) << i;
    };
    const std::vector<M_Vector3> flat = {{-1, 0.5f, 0}, {1, 0.5f, 0}, {1, -0.5f, 0}, {-1, -0.5f, 0}};
    M_Matrix4x3 turned, tilted, large;
    turned.makeRotation(M_Vector3(1, 2, 3).normalize(), 1);
    tilted.makeRotation({1, 0, 0}, 0.7f);
    large.rotation = large.rotation * 3;
    expect(make({}, {}, {}), flat);
    expect(make(tilted, turned, turned * tilted), flat);
    std::vector<M_Vector3> larger = flat;
    for (M_Vector3& corner : larger) corner *= 3;
    expect(make(tilted * large, turned, tilted), larger);
    expect(make(tilted, turned * large, tilted), larger);

    particle.rotation = std::numbers::pi_v<float> / 2; // top left comes to the top right
    // A quarter turn takes (x, y) to (-y, x), so the first corner goes from (-1, 0.5) to (-0.5,
    // -1).
    expect(make({}, {}, {}), {{-0.5f, -1, 0}, {-0.5f, 1, 0}, {0.5f, 1, 0}, {0.5f, -1, 0}});

    // Along a vector that the camera sees, and as long as it.
    particle.mode = P_ParticleBuffer::STRETCHED;
    particle.direction = {4, 0, 0};
    // The 4 gives 2 to each side along x and the width of 2 gives 1 across; the quarter turn that
    // is still set has no effect.
    expect(make({}, {}, {}), {{2, 1, 0}, {2, -1, 0}, {-2, -1, 0}, {-2, 1, 0}});
    particle.mode = P_ParticleBuffer::TRAIL;
    particle.direction = {5, -9, 0}; // below
    particle.length = 3;
    // Here direction is a point, 9 below the particle. Only the way to it counts, as length makes
    // the quad 3 long.
    expect(make({}, {}, {}), {{-1, 0, 0}, {1, 0, 0}, {1, -3, 0}, {-1, -3, 0}});
    particle.direction = particle.position; // it has not moved yet
    // With no way to go, the particle faces the camera like an ordinary one, where a turn would
    // show.
    particle.rotation = 0;
    expect(make({}, {}, {}), flat);
}
