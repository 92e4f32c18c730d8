/*
 * Draws small scenes through the driver and checks single pixels against colours worked out by
 * hand, or whole pictures against each other. A test opens a device with startLarge(), adds
 * objects and lights to the fixture's scene and calls draw(), which renders it through the
 * fixture's camera. That camera looks along positive z, and 1.2 units at depth 5 come to about 55
 * pixels, so a slope of 1 is about 229 pixels; the sampled positions follow from this. Helpers
 * build meshes and compare colours with some room for rounding. One test goes past the scene and
 * fills the driver's vertex and index buffers itself.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/LinePrimitive.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"

#include <cmath>
#include <numbers>

// What primitives look like on the screen: 320 x 240, the camera at the origin.

namespace {

constexpr const char* SOFTWARE = "D3D HAL"; // the processor processes vertices
constexpr const char* PURE = "D3D HAL PURE HW T&L";

// Scene, camera and a lit white material that the tests share. The members are built before a
// device is started, and the skin test keeps them while it starts one level after another.
struct GeometryPicture : Screen {
    GeometryPicture() {
        camera.addTo(&scene);
        camera.setRange(0.5f, 100);
        white.init(0, 0);
        white.addShadingLayer(P_Material::SHADING_GOURAUD, false);
        white.enableLighting(true);
    }

    void startLarge(const char* level = PURE) { start(level, 320, 240); }
    // This hides the draw() of Screen, so the qualified name is needed to reach it.
    G_Image draw(const G_Color& background = {0, 0, 0}) { return Screen::draw(scene, camera, background); }

    // Members are destroyed in reverse order, so the scene outlives the camera that was added to
    // it.
    P_Scene scene;
    P_Camera camera;
    P_Material white; // shows the light alone
};

// Squares that face the camera, in the object's middle.
void buildWall(P_TriangleMeshBase& mesh, int squares, float size) {
    // Neighbouring squares share their corners: one square takes 4 vertices and 2 triangles, 40 by
    // 40 squares take 41 * 41 = 1681 vertices and 3200 triangles.
    const int side = squares + 1;
    mesh.allocate(unsigned(squares * squares * 2), unsigned(side * side), false);
    P_VertexBuffer& vertices = mesh.getVertexBuffer();
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const unsigned vertex = unsigned(y * side + x);
            const float u = float(x) / float(squares), v = float(y) / float(squares);
            // Row 0 is the top edge: v grows downwards while y grows upwards, so an image appears
            // upright.
            vertices.setPosition(vertex, {(u - 0.5f) * size, (0.5f - v) * size, 0});
            // Attributes are written only where the format has room for them, which lets one
            // helper serve all the formats used here. The normal points back to the camera.
            if (mesh.getVertexFormat().hasNormal()) vertices.setNormal(vertex, {0, 0, -1});
            if (mesh.getVertexFormat().hasDiffuseAndAlpha()) vertices.setDiffuse(vertex, {255, 255, 255});
            if (mesh.getVertexFormat().getTextureCoordinateCount())
                vertices.setTextureCoordinate(0, vertex, M_Vector2(u, v));
        }
    for (int y = 0; y < squares; ++y)
        for (int x = 0; x < squares; ++x) {
            const int corner = y * side + x;
            const unsigned triangle = unsigned(2 * (y * squares + x));
            // With one square the triangles are 0, 1, 3 and 0, 3, 2, both clockwise as the camera
            // sees them. Direct3D takes that for the front by default; the other way round the
            // wall would be culled.
            mesh.getTriangleBuffer().setVertexIndices(triangle, corner, corner + 1, corner + side + 1);
            mesh.getTriangleBuffer().setVertexIndices(triangle + 1, corner, corner + side + 1, corner + side);
        }
}

P_VertexFormat makeFormat(int code) { return P_VertexFormat::constructFromOldVertexFormat(code); }

// Alike but for rounding.
testing::Matcher<const G_Color&> is(int r, int g, int b) {
    // Each channel may be off by up to 3 and alpha is ignored: is(255, 128, 0) accepts (252, 131,
    // 3) but not (251, 128, 0). The numbers are captured by value, since the matcher is used after
    // this call has returned.
    return testing::Truly([=](const G_Color& c) {
        return std::max({std::abs(c.r - r), std::abs(c.g - g), std::abs(c.b - b)}) <= 3;
    });
}

} // namespace

// Googletest finds this by argument-dependent lookup, so it stands outside the unnamed namespace.
// The casts make a byte appear as a number instead of a character.
void PrintTo(const G_Color& color, std::ostream* stream) {
    *stream << "(" << int(color.r) << ", " << int(color.g) << ", " << int(color.b) << ")";
}

TEST_F(GeometryPicture, SpotLightShowsItsConeOnAWall) {
    startLarge();
    P_VirtualObject wall(1);
    // The pipeline lights vertices and blends between them, so the wall needs many: squares of 0.3
    // units follow the cone's edge, while a single large one would have nothing but its unlit
    // corners.
    buildWall(*wall.createTriangleMesh(0, &white, makeFormat(0x30)), 40, 12);
    wall.setPosition(0, 0, 10);
    wall.addTo(&scene);
    P_SpotLight lamp;
    lamp.setFalloffRange(50);
    lamp.setFalloffAngle(0.5f, 0.2f);
    lamp.setColor({255, 128, 0});
    lamp.addTo(&scene);

    const G_Image picture = draw();
    // The angles count across the whole cone. The centre has the full colour; 80 pixels up is
    // about 0.34 radians off the axis, beyond half of 0.5, and so black. The pixel 40 to the right
    // is at about 0.17, between half of 0.2 and half of 0.5, and so dimmed.
    EXPECT_THAT(picture.getPixel(160, 120), is(255, 128, 0));
    EXPECT_THAT(picture.getPixel(160, 40), is(0, 0, 0));
    const int edge = picture.getPixel(200, 120).r; // between the cone's two angles
    EXPECT_TRUE(edge > 40 && edge < 215) << edge;
}

TEST_F(GeometryPicture, VolumeLightingReplacesTheScenes) {
    startLarge();
    scene.setAmbientColor({60, 60, 60});
    P_DirectionalLight sun;
    sun.setDirection({0, -1, 0});
    sun.addTo(&scene);
    // Three pillars of eight sides; the one in the middle has volume lighting.
    P_VirtualObject pillars[3];
    for (int i = 0; i < 3; ++i) {
        // The comma makes room for the primitive first. The array's objects are
        // default-constructed, and a reference has to be bound within one expression.
        P_TriangleMesh& mesh =
            (pillars[i].setPrimitiveCount(1), *pillars[i].createTriangleMesh(0, &white, makeFormat(0x30)));
        mesh.allocate(64, 66, false);
        // 33 columns make 32 strips: the last column lies where the first one does and closes the
        // round, so no index has to wrap. Even vertices are at the bottom and odd ones at the top,
        // and angle 0 faces the camera.
        for (int k = 0; k < 33; ++k) {
            const float angle = float(k) / 16 * std::numbers::pi_v<float>;
            for (int top = 0; top < 2; ++top) {
                mesh.getVertexBuffer().setPosition(unsigned(2 * k + top),
                                                   {std::sin(angle), top ? 1.5f : -1.5f, -std::cos(angle)});
                // The upper normals lean up by 0.3, which is about 0.29 once normalized. The sun
                // shines straight down and would otherwise add nothing to the upright sides.
                mesh.getVertexBuffer().setNormal(
                    unsigned(2 * k + top),
                    M_Vector3(std::sin(angle), top ? 0.3f : 0, -std::cos(angle)).normalize());
            }
        }
        // Strip 0 gives the triangles 0, 1, 3 and 0, 3, 2; strip 31 ends at vertex 65, the last of
        // the 66.
        for (int k = 0; k < 32; ++k) {
            mesh.getTriangleBuffer().setVertexIndices(unsigned(2 * k), 2 * k, 2 * k + 1, 2 * k + 3);
            mesh.getTriangleBuffer().setVertexIndices(unsigned(2 * k + 1), 2 * k, 2 * k + 3, 2 * k + 2);
        }
        pillars[i].setPosition(2.5f * float(i - 1), 0, 6);
        pillars[i].addTo(&scene);
    }
    P_VolumeLighting& volume = pillars[1].accessVolumeLighting();
    volume.enabled = true;
    volume.ambient = {0, 0, 80};
    // The first vector is the way the light travels, so red going towards positive x falls on the
    // pillar's left side.
    volume.lights[0] = {{1, 0, 0}, {255, 0, 0}};
    volume.lights[1] = {{-1, 0, 0}, {0, 255, 0}};

    const G_Image picture = draw();
    // The one in the middle is lit red from its left and green from its right, besides the sun above.
    const G_Color left = picture.getPixel(124, 150), right = picture.getPixel(197, 150);
    // The scene's ambient light of 60 must be gone here: it would lift green above 40. The sun
    // alone adds about 20 at this height.
    EXPECT_TRUE(left.r > 200 && left.g < 40 && left.b >= 80) << testing::PrintToString(left);
    EXPECT_TRUE(right.g > 200 && right.r < 40 && right.b >= 80) << testing::PrintToString(right);
    // The outer pillars keep the scene's light. Ambient light alone would be 60, so a value above
    // 70 shows that the sun reaches them.
    for (const int x : {50, 270}) {
        const G_Color grey = picture.getPixel(x, 70);
        EXPECT_TRUE(grey.r > 70 && grey.r == grey.g && grey.g == grey.b) << testing::PrintToString(grey);
    }
    // Yellow has no blue, so the blue volume ambient of 80 is multiplied by 0.
    white.setDiffuseColor({255, 255, 0}); // which the light from all sides shows, too
    EXPECT_EQ(draw().getPixel(124, 150).b, 0);
}

TEST_F(GeometryPicture, GlassIsSortedAcrossObjects) {
    startLarge();
    G_Image pixel(1, 1);
    P_Material glass[3];
    P_Map maps[3];
    P_VirtualObject panes[3];
    for (int i = 0; i < 3; ++i) {
        // One pixel serves all three maps in turn, so each map is constructed and validated before
        // the next colour overwrites it.
        pixel.getPixel(0, 0) = G_Color(i == 0 ? 255 : 0, i == 1 ? 255 : 0, i == 2 ? 255 : 0, 128);
        maps[i].construct(&pixel, nullptr);
        maps[i].validate();
        ASSERT_TRUE(P_MaterialHelpers::makeTextureTransparent(&glass[i], P_Material::FILTER_BILINEAR, true,
                                                              false, false));
        glass[i].setTexture(0, &maps[i]);
        panes[i].setPrimitiveCount(1);
        buildWall(*panes[i].createTriangleMesh(0, &glass[i], makeFormat(0x31)), 1, 2);
        // Sorting is asked for per instance. The panes are added nearest first, while blending
        // needs the farthest one first.
        panes[i].getPrimitiveInstance(0)->setSorting(true);
        panes[i].setPosition(0.5f * float(i - 1), 0.5f * float(i - 1), 4 + float(i));
        panes[i].addTo(&scene);
    }

    // Red over green over blue, though they are drawn in another order.
    const G_Image picture = draw({200, 200, 200});
    // Alpha 128 is about 0.502. From the back, grey 200 under blue becomes (100, 100, 228), under
    // green (50, 178, 113) and under red (153, 89, 57).
    EXPECT_THAT(picture.getPixel(150, 120), is(153, 89, 57));
    // Adding an object that the scene already holds must change nothing. A second coat of red, for
    // example, would raise the red value from 153 to about 204.
    for (P_VirtualObject& pane : panes) pane.addTo(&scene);
    panes[0].addTo(&scene);
    EXPECT_EQ(getDifference(picture, draw({200, 200, 200})), 0);
}

TEST_F(GeometryPicture, GlassIsSortedWithinAMesh) {
    startLarge();
    P_Material glass;
    glass.init(0, 0);
    glass.addTextureLayer(0, 0, P_Material::BLENDING_VERTEX_ALPHA, P_Material::FILTER_NONE,
                          P_Material::ADDRESS_WRAP);
    glass.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    glass.setDiffuseSource(P_Material::SOURCE_VERTEX);
    glass.setAlphaSource(P_Material::SOURCE_VERTEX);
    G_Image pixel = makePicture(1, 1, [](int, int) { return G_Color(255, 255, 255); });
    P_Map map(&pixel, nullptr);
    map.validate();
    glass.setTexture(0, &map);
    P_VirtualObject object(1);
    P_TriangleMesh& mesh = *object.createTriangleMesh(0, &glass, makeFormat(0x51));
    mesh.allocate(4, 8, false);
    // Bit 0 of the index chooses left or right and bit 1 bottom or top. Vertices 0 to 3 are the
    // red pane, 4 to 7 the green one 0.02 units behind it.
    for (unsigned i = 0; i < 8; ++i) { // the nearer pane, which is red, comes first
        mesh.getVertexBuffer().setPosition(
            i, {i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i < 4 ? 0.0f : 0.02f});
        mesh.getVertexBuffer().setDiffuse(i, i < 4 ? G_Color(255, 0, 0, 128) : G_Color(0, 255, 0, 128));
    }
    for (int i = 0; i < 8; i += 4) {
        // The loop variable is a pane's first vertex: 0 fills triangles 0 and 1, and 4 fills
        // triangles 2 and 3.
        mesh.getTriangleBuffer().setVertexIndices(unsigned(i / 2), i, i + 2, i + 1);
        mesh.getTriangleBuffer().setVertexIndices(unsigned(i / 2 + 1), i + 1, i + 2, i + 3);
    }
    object.getPrimitiveInstance(0)->setSorting(true);
    object.setPosition(0, 0, 4);
    object.addTo(&scene);
    // Green over black gives (0, 128, 0), and red over that gives (128, 64, 0). Blended in the
    // order of the buffer, the two would give (64, 128, 0).
    EXPECT_THAT(draw().getPixel(160, 120), is(128, 64, 0));
    EXPECT_EQ(driver.getIndexBufferManager().getFreeCount(), 1u); // what it borrowed is back
}

TEST_F(GeometryPicture, ParticlesOfAllModesFade) {
    startLarge();
    // A white triangle with its tip at the top, which grows by half a texel per row on either
    // side. The texels outside are white as well and differ in alpha alone, so bilinear filtering
    // does not darken the rim.
    G_Image arrow = makePicture(32, 32, [](int x, int y) {
        return std::abs(x - 15.5) < y / 2.0 ? G_Color(255, 255, 255) : G_Color(255, 255, 255, 0);
    });
    P_Map map(&arrow, nullptr);
    map.validate();
    P_Material* const material =
        P_MaterialHelpers::makeParticleTextureTransparent(P_Material::FILTER_BILINEAR, true, false, true);
    material->setTexture(0, &map);
    {
        // The block ends the object before the material that it uses is freed below.
        P_VirtualObject object(1);
        P_ParticlePrimitive& primitive = *object.createParticlePrimitive(0, material);
        primitive.allocate(12);
        for (int i = 0; i < 12; ++i) {
            // Twelve particles in three rows of four: the row chooses both the mode and the
            // colour, the column the strength.
            const int row = i / 4, column = i % 4;
            P_ParticleBuffer::ParticleData particle;
            particle.position = {1.2f * (float(column) - 1.5f), 1.0f * float(1 - row), 5};
            particle.width = 0.8f;
            particle.height = 0.8f;
            particle.u1 = particle.v1 = 1;
            // Half of the range stands for the texture's own colour and alpha.
            particle.color = G_Color(row == 0 ? 128 : 0, row == 1 ? 128 : 0, row == 2 ? 128 : 0,
                                     std::uint8_t((255 - column * 85) / 2));
            // Row 0 turns by a further 0.4 radians per column. It is sampled close to the middle,
            // which stays covered.
            particle.rotation = row == 0 ? float(column) * 0.4f : 0;
            particle.mode = P_ParticleBuffer::Mode(row);
            // What `direction` means depends on the mode: row 1 takes a vector, row 2 a point in
            // space, here one unit to the right of the particle.
            if (row == 1) particle.direction = {0.5f, 0.8f, 0};
            if (row == 2) particle.direction = particle.position + M_Vector3(1, 0, 0);
            particle.length = 0.9f;
            primitive.getParticleBuffer().setParticleData(unsigned(i), particle);
        }
        primitive.getParticleBuffer().setUsedCount(12);
        object.setFlag(P_BaseObject::SPHERE_TEST, false);
        object.setFlag(P_BaseObject::BOX_TEST, false);
        object.addTo(&scene);

        const G_Image picture = draw();
        // Row by row, each a third fainter than the one to its left.
        const int x = 79, step = 55, y[] = {83, 125, 166};
        // The columns lie at x = 79, 134, 189 and 244. The alpha values 127, 85, 42 and 0 are
        // doubled when drawn, which gives 254, 170, 84 and 0 and matches the strengths 255, 170,
        // 85 and 0 within the tolerance. The last column is thus invisible.
        for (int column = 0; column < 4; ++column) {
            const int strength = 255 - column * 85;
            EXPECT_THAT(picture.getPixel(x + column * step, y[0]), is(strength, 0, 0)) << column;
            EXPECT_THAT(picture.getPixel(x + column * step, y[1]), is(0, strength, 0)) << column;
            EXPECT_THAT(picture.getPixel(x + column * step + 20, y[2]), is(0, 0, strength)) << column;
            // One trails off to the right of its place, and none lies to the left.
            EXPECT_THAT(picture.getPixel(x + column * step - 5, y[2]), is(0, 0, 0)) << column;
        }
    }
    P_MaterialHelpers::freeMaterial(material);
}

TEST_F(GeometryPicture, FogAndLines) {
    startLarge();
    // Linear fog runs from depth 4 to 12; the exponential kinds use the density 0.2.
    scene.setFog(4, 12, 0.2f);
    P_Material lines;
    lines.init(0, 0);
    lines.addShadingLayer(P_Material::SHADING_GOURAUD, false);
    lines.setDiffuseSource(P_Material::SOURCE_VERTEX);
    // The fog source belongs to the material, so each kind of fog needs a copy of its own.
    P_Material foggy[3] = {lines, lines, lines};
    const P_Material::FOG_SOURCE sources[] = {P_Material::FOG_LINEAR, P_Material::FOG_EXP,
                                              P_Material::FOG_EXP2};
    P_VirtualObject walls[15];
    for (int i = 0; i < 15; ++i) {
        P_Material& material = foggy[i % 3];
        material.setFogSource(sources[i % 3]);
        material.setFogColor({0, 128, 255});
        walls[i].setPrimitiveCount(1);
        // Five columns at the depths 2, 4.5, 7, 9.5 and 12, with one row per kind of fog. Size and
        // offset grow with z, so the walls look equally large and form an even grid on the screen.
        const float z = 2 + 2.5f * float(i / 3);
        buildWall(*walls[i].createTriangleMesh(0, &material, makeFormat(0x50)), 1, z * 0.2f);
        walls[i].setPosition(z * (0.25f * float(i / 3) - 0.5f), z * 0.25f * float(1 - i % 3), z);
        walls[i].addTo(&scene);
    }
    P_VirtualObject object(1);
    P_LinePrimitive& primitive = *object.createLinePrimitive(0, &lines);
    primitive.allocate(20);
    for (unsigned i = 0; i < 12; ++i) {
        const float angle = float(i) / 6 * std::numbers::pi_v<float>;
        primitive.getLineBuffer().setEndPosition(i, {std::cos(angle), std::sin(angle), 0});
        primitive.getLineBuffer().setStartDiffuseRGBA(i, {1, 1, 1, 1});
        primitive.getLineBuffer().setEndDiffuseRGBA(i, {1, 0, 0, 1});
    }
    primitive.getLineBuffer().setUsedCount(12);
    object.setPosition(0, 0, 1.8f);
    object.addTo(&scene);

    const G_Image picture = draw();
    EXPECT_THAT(picture.getPixel(30, 50), is(255, 255, 255));  // before the fog begins
    // The wall is at depth 7, and (7 - 4) / 8 = 3/8. Red is 255 * 5/8 = 159, and green is 159 +
    // 128 * 3/8 = 207.
    EXPECT_THAT(picture.getPixel(145, 50), is(159, 207, 255)); // three eighths into it
    EXPECT_THAT(picture.getPixel(290, 45), is(0, 128, 255));
    // At depth 2 the exponent is 2 * 0.2 = 0.4, so 0.67 of the white remains. The squared kind
    // below uses 0.4 * 0.4 = 0.16 and keeps 0.85.
    EXPECT_THAT(picture.getPixel(30, 110), is(171, 213, 255)); // e to the power of -0.4
    EXPECT_THAT(picture.getPixel(30, 170), is(217, 236, 255)); // e to the power of -0.16
    EXPECT_THAT(picture.getPixel(160, 5), is(255, 24, 24));    // a line, near its red end
}

// A sleeve along x, whose vertices follow up to four bones each.
TEST_F(GeometryPicture, SkinLooksAlikeWhoeverMovesIt) {
    P_DirectionalLight sun;
    sun.setDirection({0.3f, -0.5f, 1});
    sun.addTo(&scene);
    G_Image pictures[3];
    int index = 0;
    // The same mesh is built afresh for each level. The picture from the software level is the one
    // that the two hardware levels are measured against.
    for (const char* const level : {SOFTWARE, "D3D HAL HW T&L", PURE}) {
        startLarge(level);
        P_VirtualObject object(1);
        P_SkinMesh& mesh = *object.createSkinMesh(0, &white, makeFormat(0x430));
        buildWall(mesh, 16, 6);
        P_VertexBuffer& vertices = mesh.getVertexBuffer();
        for (unsigned i = 0; i < mesh.getVertexCount(); ++i) {
            // Reads back the position that buildWall() wrote, so the mesh must be filled first.
            const float place = (vertices.getPosition(i).x / 6 + 0.5f) * 3; // 0 to 3
            float sum = 0, weights[4];
            // A bone's weight falls off with its distance along the sleeve. At place 1 the raw
            // weights are 0.5, 1.5, 0.5 and 0, which become 0.2, 0.6, 0.2 and 0 after division by
            // their sum. The nearest bone is at most 0.5 away and weighs at least 1, so the sum is
            // never 0.
            for (int k = 0; k < 4; ++k) sum += weights[k] = std::max(0.0f, 1.5f - std::abs(place - float(k)));
            for (int k = 0; k < 4; ++k) {
                vertices.setWeight(i, k, weights[k] / sum);
                vertices.setMatrixIndex(i, k, k);
            }
        }
        M_Matrix4x3 bones[4];
        std::vector<const M_Matrix4x3*> pointers;
        for (int k = 0; k < 4; ++k) {
            // Each bone turns 0.5 radians further about the sleeve's axis and sits 0.2 units
            // higher, so the wall twists by 1.5 radians from end to end.
            bones[k].makeRotation({1, 0, 0}, 0.5f * float(k));
            bones[k].translation = {0, 0.2f * float(k), 0};
            pointers.push_back(&bones[k]);
        }
        // The object is given pointers, so the matrices have to stay in place until the picture is
        // drawn.
        object.setBoneMatrices(pointers);
        object.setPosition(0, 0, 8);
        object.addTo(&scene);
        pictures[index++] = draw();
    }
    // Processor and hardware round differently, so a small difference is allowed.
    EXPECT_LE(getDifference(pictures[0], pictures[1]), 4);
    EXPECT_LE(getDifference(pictures[0], pictures[2]), 4);
}

// A wall that a plane of the camera's cuts off right of its middle, in the light of a place.
TEST_F(GeometryPicture, ShadersSeeTheSamePlanesAndLightAsThePipeline) {
    startLarge();
    // A copy of the fixed pipeline's material, so that the shader is the sole difference between
    // the two pictures.
    P_Material shaded = white;
    // Repeats the pipeline's lighting by hand: the normal in v3 times the light's way in c5, held
    // above c20, times the light's colour in c7, plus the ambient light in c4. The driver has to
    // fill these registers from the volume lighting that is set below.
    shaded.setVertexShader("lit",
                           "vs.1.1\n"
                           "m4x4 oPos, v0, c0\n"
                           "dp3 r0, v3, c5\n" // the first light's way
                           "max r0, r0, c20\n"
                           "mul r0, r0, c7\n"
                           "add oD0, r0, c4\n",
                           makeFormat(0x30));
    G_Image pictures[2];
    for (int i = 0; i < 2; ++i) {
        P_VirtualObject wall(1);
        buildWall(*wall.createTriangleMesh(0, i ? &shaded : &white, makeFormat(0x30)), 1, 4);
        // Constants count from c0, so c20 needs a count of 21.
        wall.getPrimitiveInstance(0)->setVertexShaderConstantCount(21); // of which the shader needs the last
        // The wall is turned so that the light's way has to be brought into the space of the
        // normals: 200 * cos(0.6) is about 165, well above the 100 asked for below. A 4x3 matrix
        // has a translation of its own, so the position is set after it.
        wall.setObjectMatrix(M_Matrix4x3().makeRotation({0, 1, 0}, 0.6f));
        wall.setPosition(0, 0, 6);
        wall.addTo(&scene);
        P_VolumeLighting& volume = wall.accessVolumeLighting();
        volume.enabled = true;
        volume.ambient = {50, 0, 0};
        volume.lights[0] = {{0, 0, 1}, {0, 200, 0}};
        // The camera serves both passes. Without this, the second one would have two planes.
        camera.clearClipPlanes();
        camera.addClipPlane(M_Plane3({1, 0, 0}, {0.5f, 0, 0}));
        camera.enableClipPlanes(true);
        pictures[i] = draw();
        // What lies beyond x = 0.5 is cut off. At this depth that is about 20 pixels right of the
        // middle, so 150 is lit and 190 shows the background.
        EXPECT_GT(pictures[i].getPixel(150, 120).g, 100);
        EXPECT_THAT(pictures[i].getPixel(190, 120), is(0, 0, 0));
    }
    EXPECT_LE(getDifference(pictures[0], pictures[1]), 3);
}

TEST_F(GeometryPicture, AMirroredCameraSeesTheSameSides) {
    startLarge();
    P_VirtualObject wall(1);
    P_VertexFormat format;
    format.setHasPosition();
    format.setHasNormal();
    buildWall(*wall.createTriangleMesh(0, &white, format), 1, 2);
    wall.setPosition(1, 0, 4);
    wall.addTo(&scene);
    // Full ambient light makes the brightness independent of where the wall faces. A dark pixel
    // can then only mean that the wall was culled.
    scene.setAmbientColor({255, 255, 255});
    EXPECT_GT(draw().getPixel(200, 120).g, 200);
    // Mirroring x turns clockwise triangles into counterclockwise ones, so the driver must cull
    // the other side while such a camera is in use. The wall moves from the right half to the
    // left: 200 is 40 pixels right of the middle, and 119 is about as far left of it.
    camera.setObjectMatrix({M_Matrix3(-1, 0, 0, 0, 1, 0, 0, 0, 1), {}});
    EXPECT_GT(draw().getPixel(119, 120).g, 200);
}

// What a program puts on the screen itself, and what is left of triangles that it cut.
TEST_F(GeometryPicture, VerticesOnTheScreenAreDrawnWhereTheyLie) {
    startLarge();
    P_Material colored;
    colored.init(0, 0);
    colored.addShadingLayer(P_Material::SHADING_GOURAUD, false);
    P_VirtualObject object(1);
    // The object has no mesh. Its instance gets a material directly, and the buffers are filled by
    // hand below.
    object.getPrimitiveInstance(0)->setMaterial(&colored);
    object.addTo(&scene);
    draw(); // the scene has a camera now
    // The cast holds because this driver made the output primitive; it gives access to requests
    // that the base class is not used for here.
    auto& output = static_cast<P_D3DOutputPrimitive&>(*object.getPrimitiveInstance(0)->getOutputPrimitive());
    const auto fill = [](P_D3DDDVertexBuffer& buffer, float left, const G_FColor& color) {
        buffer.lock();
        // Positions are pixels on the screen, with a depth of 0.5 and 1 as the reciprocal of w.
        // The right angle is at the top left, and 100 pixels lead from it to the right and down.
        const M_Vector4 corners[] = {{left, 50, 0.5f, 1}, {left + 100, 50, 0.5f, 1}, {left, 150, 0.5f, 1}};
        for (unsigned i = 0; i < 3; ++i) {
            buffer.setTransformedPosition(i, corners[i]);
            buffer.setDiffuseRGBA(i, color);
        }
        buffer.unlock();
        buffer.setUsedCount(3);
    };
    // Two separate sets: the program's own vertices in red, drawn through the indices below, and
    // the clipper's remains in green.
    fill(*output.requestVertices(3, colored, false), 20, {1, 0, 0, 1});
    fill(*output.requestClipperVertices(3, colored), 180, {0, 1, 0, 1});
    P_D3DDDIndexBuffer& indices = *output.requestIndices(3, false, false);
    indices.lock();
    for (unsigned i = 0; i < 3; ++i) indices.setIndex(i, int(i));
    indices.unlock();
    indices.setUsedCount(3);
    output.setKind(P_OutputPrimitive::TRIANGLES);

    // An empty vector stands for no list, that is, a null pointer, which draws everything. The
    // single word hides the red triangle, while the same word followed by 0 lets it show. The
    // clipper's green triangle is drawn in all three cases.
    for (const std::vector<unsigned>& triangles :
         {std::vector<unsigned>{}, {0x80000000u, 0u}, {0x80000000u}}) {
        driver.clear({0, 0, 0}, P_Driver::CLEAR_ALL);
        driver.beginScene();
        output.render(triangles.empty() ? nullptr : &triangles);
        driver.endScene();
        G_Image picture;
        driver.getBackBuffer(picture);
        EXPECT_THAT(picture.getPixel(40, 70), triangles.size() == 1 ? is(0, 0, 0) : is(255, 0, 0));
        EXPECT_THAT(picture.getPixel(200, 70), is(0, 255, 0));
        // Inside the red triangle's square but past its slanted side: 90 to the right and 90 down
        // add up to more than 100.
        EXPECT_THAT(picture.getPixel(110, 140), is(0, 0, 0));
    }
    output.recycle();
}

// Two objects share a material, and each moves the texture in its own way.
TEST_F(GeometryPicture, TextureMatricesBelongToTheInstance) {
    startLarge();
    G_Image halves =
        makePicture(2, 1, [](int x, int) { return x ? G_Color(0, 255, 0) : G_Color(255, 0, 0); });
    P_Map map(&halves, nullptr);
    map.validate();
    P_Material material;
    material.init(1, 1);
    material.addTextureLayer(0, 0, P_Material::BLENDING_OPAQUE, P_Material::FILTER_NONE,
                             P_Material::ADDRESS_WRAP);
    material.enableTextureTransformation(0, true);
    material.setTexture(0, &map);
    P_VirtualObject walls[2];
    for (int i = 0; i < 2; ++i) {
        walls[i].setPrimitiveCount(1);
        buildWall(*walls[i].createTriangleMesh(0, &material, makeFormat(0x11)), 1, 2);
        walls[i].setPosition(3 * float(i) - 1.5f, 0, 5);
        walls[i].addTo(&scene);
    }
    M_Matrix4 moved;
    moved[2].x = 0.5f; // textures of two dimensions take their way from the third row
    // The matrix goes to the second instance, not to the shared material. The first wall must stay
    // unmoved although both are drawn with the same material.
    walls[1].getPrimitiveInstance(0)->setTextureMatrix(0, moved);
    const G_Image picture = draw();
    // The first wall shows red where u is about 0.32 and green at about 0.70. On the second, 0.30
    // moves to 0.80, which is green, and 0.68 moves to 1.18, which wraps round to 0.18 and is red.
    EXPECT_THAT(picture.getPixel(75, 120), is(255, 0, 0));
    EXPECT_THAT(picture.getPixel(110, 120), is(0, 255, 0));
    EXPECT_THAT(picture.getPixel(210, 120), is(0, 255, 0));
    EXPECT_THAT(picture.getPixel(245, 120), is(255, 0, 0));
}

// Nothing else is drawn in between that would have the device told of the material anew.
TEST_F(GeometryPicture, ATextureThatComesLateIsShown) {
    startLarge();
    const G_Image pixel = makePicture(1, 1, [](int, int) { return G_Color(200, 100, 50); });
    const G_Image another = makePicture(1, 1, [](int, int) { return G_Color(0, 0, 150); });
    P_Map map(&pixel, nullptr), next(&another, nullptr);
    P_Material material;
    ASSERT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
    material.setTexture(0, &map);
    Pane pane(&material);
    pane.setPosition(0, 0, 3);
    pane.addTo(&scene);
    // Draws while the map has not been validated yet. The next draw uses the same material again,
    // so the driver must notice the new texture by itself and not skip a material that it believes
    // to be set.
    draw();
    map.validate();
    EXPECT_THAT(draw().getPixel(160, 120), is(200, 100, 50));

    // One that was drawn before takes its place.
    next.validate();
    P_Material copy = material;
    copy.setTexture(0, &next);
    Pane behind(&copy);
    behind.setPosition(0, 0, 4);
    // The pane is taken out and added again so that it comes after `behind` in the scene.
    pane.remove();
    behind.addTo(&scene);
    pane.addTo(&scene);
    draw();
    behind.remove();
    // The material keeps its address and gets another texture, one that the device already knows.
    // Recognizing a material by its address alone would leave the old picture on the screen.
    material = copy;
    EXPECT_THAT(draw().getPixel(160, 120), is(0, 0, 150));
}

// What one changes in the device's state ends with its own material, also when the next one is new.
TEST_F(GeometryPicture, SwitchObjectsSurroundWhatIsDrawn) {
    // Writes its sign and the material's sort priority to a log shared by both objects, which
    // therefore has to outlive them. The priority becomes one digit, so it must stay below 10.
    struct Switch : P_MaterialSwitchObject {
        Switch(std::string& log, char sign) : log(log), sign(sign) {}
        void operator()(P_Material* material) override {
            log += {sign, char('0' + material->getSortPriority())};
        }
        std::string& log;
        char sign;
    };
    startLarge();
    std::string log;
    Switch before(log, '+'), after(log, '-');
    P_Material materials[2];
    std::unique_ptr<Pane> panes[2];
    for (unsigned i = 0; i < 2; ++i) {
        materials[i].init(0, 0);
        materials[i].addShadingLayer(P_Material::SHADING_GOURAUD, false);
        // The panes lie at the same place, so the priority decides that material 0 comes first.
        materials[i].setSortPriority(i);
        materials[i].setMaterialSwitchObjectBefore(&before);
        materials[i].setMaterialSwitchObjectAfter(&after);
        panes[i] = std::make_unique<Pane>(&materials[i]);
        panes[i]->setPosition(0, 0, 3);
        panes[i]->addTo(&scene);
    }
    draw();
    // Each pair closes before the next one opens. Had the driver switched to the second material
    // first, the log would read "+0+1-0-1", and changes made for one material would reach the
    // other.
    EXPECT_EQ(log, "+0-0+1-1");
}
