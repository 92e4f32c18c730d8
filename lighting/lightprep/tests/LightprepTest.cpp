/*
 * Takes a sample level with two rooms from level to scene and back, and checks what arrives. The
 * fixture loads the level anew for each test; a test changes it, exports it through memory streams
 * and, for the import, hands the scene back together with the level bytes kept from the last
 * export. The light itself is not calculated: images painted with world positions take its place,
 * so that a misplaced texel shows as a wrong position. The last tests leave the fixture aside and
 * cover the measure of triangles, the command line and the program as a process.
 */
#include "bedrock/MemoryFile.h"
#include "gi/stream/FileBinStream.h"
#include "gi/stream/MemBinStream.h"
#include "lighting/bouncehub/CellQueue.h"
#include "lighting/bouncehub/CoverageMapGenerator.h"
#include "lighting/lightprep/Arguments.h"
#include "lighting/lightprep/Export.h"
#include "lighting/lightprep/Import.h"
#include "lighting/lightprep/TriangleQuality.h"
#include "platform/services/Process.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "testkit/Errors.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/Streams.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <numbers>

using testing::IsEmpty;
using testkit::Reading;

namespace {

using Vector = M_Vector3d;

// The sample level, to be changed and then converted.
class Lightprep : public testing::Test {
protected:
    Lightprep() {
        // The path has to be known before the database is created, and the database is there
        // before the level is loaded.
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
            // Static, because the callback hands out a reference that outlives the call.
            static CString path = testkit::source("samples/shareddb");
            return path;
        });
        KV_SharedDB::createInstance();
        R_MemoryFile file(testkit::source("samples/tworooms.lv2"), R_MemoryFile::FileMethod);
        level.load(file);
        hall = mesh(nullptr, "Hall");
        store = mesh(nullptr, "Store");
        // Both rooms are selected, so that taking one away leaves a real choice and not an empty
        // selection, which would mean all.
        for (KV_LevelEntityMesh* room : {hall, store}) level.accessSelection()->add(room);
    }
    ~Lightprep() override { KV_SharedDB::deleteInstance(); }

    // Without a parent it searches below the level's root. The cast is not checked, so the name
    // has to be that of a mesh.
    KV_LevelEntityMesh* mesh(KV_LevelEntity* parent, const char* name) {
        return static_cast<KV_LevelEntityMesh*>((parent ? parent : level.accessLevel())->hasChildNamed(name));
    }
    static KV_LevelEntityPortal* portal(KV_LevelEntityMesh* room) {
        return static_cast<KV_LevelEntityPortal*>(room->hasChildNamed("Exit0"));
    }
    std::string saved() {
        return testkit::written([&](R_MemoryFile& file) { level.save(file); });
    }
    // Saves the level and exports from the saved bytes, so changes made to the level before the
    // call count. The bytes are kept for imported: ids in the scene only fit the level that they
    // were numbered in. The scene is read back from the stream, so the tests see what was really
    // written.
    GI::Scene exported() {
        Reading file(saved_ = saved());
        GI::OutMemBinStream out;
        CV_Export(file).exportScene(out);
        GI::Scene scene;
        GI::InMemBinStream(out.getData(), out.getSize(), true) >> scene;
        return scene;
    }
    // Puts the light of a scene into the level that was exported last, which becomes the level.
    std::unique_ptr<KV_Document> imported(const GI::Scene& scene) {
        // The fixture's own level stays as it is. The result is loaded into a new document, so the
        // tests look at what was saved, not at the state of the importer.
        GI::OutMemBinStream out;
        out << scene;
        GI::InMemBinStream in(out.getData(), out.getSize(), true);
        Reading source(saved_);
        const std::string result =
            testkit::written([&](R_MemoryFile& file) { CV_Import(in, source).importLightmaps(file); });
        Reading file(result);
        auto lit = std::make_unique<KV_Document>();
        lit->load(file);
        return lit;
    }

    testkit::Messages messages;
    KV_Document level;
    KV_LevelEntityMesh *hall, *store;

private:
    std::string saved_;
};

TEST_F(Lightprep, MakesACellOfEachSelectedRoom) {
    const GI::Scene scene = exported();
    ASSERT_EQ(scene.cells.size(), 2u);
    EXPECT_EQ(scene.textures.size(), 5u);
    ASSERT_EQ(scene.portals.size(), 2u);
    for (const auto& [id, cell] : scene.cells) {
        EXPECT_FLOAT_EQ(GI::cellEnergy(cell), 0.8f * 0.8f * 10200);
        // Nothing is missing and everything looks into the room: the areas of a closed surface cancel out.
        ASSERT_EQ(cell.portalIDs.size(), 1u);
        const GI::Portal& portal = scene.portals.at(cell.portalIDs[0]);
        EXPECT_EQ(scene.portals.at(portal.destinationID).destinationID, portal.id);
        // The opening is no polygon of the cell, so it enters the sum with its own area of 4;
        // without it, the surface would not be closed.
        M_Vector3 sum = portal.normal * (2.0f * 2.0f), centre;
        for (const GI::Polygon& polygon : cell.polygons) {
            const M_Vector3& corner = cell.vertices[polygon.vertexIndices[0]];
            sum += ((cell.vertices[polygon.vertexIndices[1]] - corner) ^
                    (cell.vertices[polygon.vertexIndices[2]] - corner)) *
                   0.5f;
            EXPECT_NEAR(polygon.cornerVectors[0].length(), 1, 1e-5f);
        }
        EXPECT_LT(sum.length(), 1e-3f);
        for (const M_Vector3& vertex : cell.vertices) centre += vertex / float(cell.vertices.size());
        // The middle of the room lies more than one unit in front of the portal, so the portal's
        // normal points into its own cell.
        EXPECT_GT((centre - portal.vertices[0]).dot(portal.normal), 1);
        // Six indices, three for each of the two triangles of a rectangle.
        EXPECT_EQ(portal.triangulation.size(), 6u);
        // Six sides for each box: three boxes in the store, two in the hall. The store is cell 0,
        // because the index meets the last child of the level first.
        EXPECT_EQ(cell.strips.size(), id == 0 ? 18u : 12u); // the sides of room, lamp and, in the store, door
    }

    // With one room left, nothing lies behind the opening that could be lit, so its portal goes
    // too.
    level.accessSelection()->remove(store);
    EXPECT_EQ(exported().cells.size(), 1u);
    EXPECT_THAT(exported().portals, IsEmpty());
    level.accessSelection()->clear(); // as in a level that has come back lit
    EXPECT_EQ(exported().cells.size(), 2u);
}

TEST_F(Lightprep, JoinsRoomsWhosePortalIsIgnored) {
    portal(hall)->setIgnoreInBNC(true);
    const GI::Scene scene = exported();
    ASSERT_EQ(scene.cells.size(), 1u);
    EXPECT_THAT(scene.portals, IsEmpty());
    const GI::Cell& cell = scene.cells.begin()->second;
    // Joining loses no light: one cell now holds the energy of both.
    EXPECT_FLOAT_EQ(GI::cellEnergy(cell), 2 * 0.8f * 0.8f * 10200);
    // Floors, ceilings and side walls of both rooms lie in one plane, with the wall between them.
    EXPECT_EQ(cell.strips.size(), 18u + 12u);

    // An opening that has lost its portal or its far side is no reason to fail.
    portal(hall)->setPortalPolygon(nullptr);
    // An exit without a portal does not count as ignored, so the rooms are two cells again.
    EXPECT_EQ(exported().cells.size(), 2u);
    for (KV_Polygon& polygon : hall->m_polygons)
        if (polygon.isExitPolygon()) polygon.m_pExitDestination = nullptr;
    EXPECT_THAT(exported().portals, IsEmpty());
}

TEST_F(Lightprep, GivesNeighboursInOnePlaneOneLightMap) {
    // Exports anew at each call, so that it sees the latest change to the hall, which is cell 1.
    const auto hallStrips = [&] { return exported().cells.at(1).strips; };
    // Replaces a polygon by its two parts. The original is deleted and must not be used
    // afterwards; at(0) throws if the plane leaves one side empty.
    const auto split = [&](KV_Polygon* polygon, const Vector& normal, const Vector& point) {
        std::vector<KV_Polygon*> front, back;
        polygon->split({normal, point}, hall, &front, &back, true);
        hall->deletePolygon(polygon);
        return std::pair(front.at(0), back.at(0));
    };
    // The floor in three parts that meet in the middle of a side.
    const auto [left, right] = split(&*hall->m_polygons.begin(), {1, 0, 0}, {0.125, 0, 0});
    // Cuts only one of the halves, which is gone afterwards: left, front and back are what remains
    // of the floor.
    const auto [front, back] = split(right, {0, 0, 1}, {0, 0, -3});
    // Three parts, but still one strip for the floor, as before the cuts.
    EXPECT_EQ(hallStrips().size(), 12u);
    // The number of strips would be the same if parts had been lost. One list with three polygons
    // shows that all of them share the light map.
    const auto lists = exported().cells.at(1).indexLists;
    EXPECT_EQ(std::count_if(lists.begin(), lists.end(), [](const auto& list) { return list.size() == 3; }),
              1);

    // A part with a resolution of its own cannot share: the floor now takes two strips, the other
    // two parts still being neighbours.
    front->m_lightmapMapping.setResolution(8);
    EXPECT_EQ(hallStrips().size(), 13u);
    // As fine as this, the parts fill a light map each.
    for (KV_Polygon* part : {left, front, back}) part->m_lightmapMapping.setResolution(60);
    // At this resolution a light map reaches 253 / 60, about 4.2 units, too little for two parts
    // together. Three strips for the floor and 11 for the rest make 14.
    EXPECT_EQ(hallStrips().size(), 14u);
}

TEST_F(Lightprep, TellsHowSurfacesAreLit) {
    // Finds the strip that emits by the radiosity of its first triangle. It returns a copy,
    // because the scene passed in is a temporary.
    const auto lampOf = [](const GI::Scene& scene) {
        for (const GI::Strip& strip : scene.cells.at(1).strips)
            if (scene.cells.at(1).polygons[strip.polygonIndices[0]].radiosity != GI::ColorF()) return strip;
        return GI::Strip();
    };
    GI::Strip lamp = lampOf(exported());
    EXPECT_TRUE(lamp.neverQueued); // glass casts no shadows
    EXPECT_EQ(lamp.fullConeAngle, 180);

    KV_Polygon& floor = *hall->m_polygons.begin();
    // The hall's first polygon is also the first to be exported, so triangle 0 of the cell belongs
    // to the floor.
    const auto floorPolygon = [&] { return exported().cells.at(1).polygons[0]; };
    EXPECT_EQ(floorPolygon().renderSpec, GI::Polygon::Opaque);
    floor.getMaterial()->setBlendType(BLEND_ALPHA_TEST);
    EXPECT_EQ(floorPolygon().renderSpec, GI::Polygon::Blend);
    floor.getMaterial()->setBlendType(BLEND_ADD);
    EXPECT_EQ(floorPolygon().renderSpec, GI::Polygon::Add);
    // Back to no blending, so that from here on the type of the polygon alone decides.
    floor.getMaterial()->setBlendType(BLEND_NONE);
    floor.m_type = KV_Polygon::PT_MUL;
    EXPECT_EQ(floorPolygon().renderSpec, GI::Polygon::Mul);
    floor.m_type = KV_Polygon::PT_ENVMAP;
    EXPECT_EQ(testkit::errorOf([&] { exported(); }), "CV_Export::exportCell: unsupported blend mode 6");
    // Has to be undone, or each later export would fail in the same way.
    floor.m_type = KV_Polygon::PT_SOLID;

    // What is left out leaves no surface behind.
    const std::size_t all = exported().cells.at(0).polygons.size();
    KV_MeshProperties unlit = mesh(store, "Door")->getMeshProperties();
    unlit.useLightmaps = false;
    mesh(store, "Door")->setMeshProperties(unlit);
    // A box has six sides of two triangles each, so the door takes 12 with it, and the lamp below
    // another 12.
    EXPECT_EQ(exported().cells.at(0).polygons.size(), all - 12);
    mesh(store, "Lamp")->accessGeneralProperties()->excludedFromLighting = true;
    EXPECT_EQ(exported().cells.at(0).polygons.size(), all - 24);
    // Leaving out a room drops its whole cell, although the room is still selected.
    hall->accessGeneralProperties()->excludedFromLighting = true;
    EXPECT_EQ(exported().cells.size(), 1u);
    store->accessGeneralProperties()->excludedFromLighting = true;
    // With both rooms excluded the scene is empty; being left out is stronger than being selected.
    EXPECT_THAT(exported().cells, IsEmpty());
}

// A light map in which each texel holds its own place in the world, as a colour: what comes back has to lie
// where it was.
void paintPositions(GI::Scene& scene) {
    // Has to come first: an exported scene has no images yet, and this gives the light maps the
    // size that is painted below.
    GI::CoverageMapGenerator(scene).fitLightmaps();
    for (auto& [id, cell] : scene.cells)
        for (const GI::Strip& strip : cell.strips) {
            GI::ImageF& light = scene.lightMaps.at(strip.lightmapID).imagesF[0];
            // One triangle is enough for the whole strip: the others lie in the same plane and are
            // mapped in the same way.
            const GI::Polygon& triangle = cell.polygons[strip.polygonIndices[0]];
            Vector p[3];
            M_Vector2d uv[3];
            for (int i = 0; i < 3; ++i) {
                p[i] = Vector(cell.vertices[triangle.vertexIndices[i]]);
                uv[i] = M_Vector2d(triangle.lightmapLayer.coordinates[i]);
            }
            const M_Vector2d s = uv[1] - uv[0], t = uv[2] - uv[0];
            for (int y = 0; y < light.height(); ++y)
                for (int x = 0; x < light.width(); ++x) {
                    // Taken at the middle of the texel: in a width of 16, the first one lies at
                    // 0.5 / 16 = 0.03125.
                    const M_Vector2d at =
                        M_Vector2d((x + 0.5) / light.width(), (y + 0.5) / light.height()) - uv[0];
                    const double whole = s.x * t.y - s.y * t.x;
                    // Solves at = a * s + b * t. For s = (0.5, 0), t = (0, 0.25) and at = (0.25,
                    // 0.125), whole is 0.125 and both a and b are 0.5. Texels outside the triangle
                    // get values below 0 or above 1, which continue the plane, so blending across
                    // an edge stays exact.
                    const double a = (at.x * t.y - at.y * t.x) / whole, b = (s.x * at.y - s.y * at.x) / whole;
                    const M_Vector3 place(p[0] + (p[1] - p[0]) * a + (p[2] - p[0]) * b);
                    light.pixel(x, y) = {place.x, place.y, place.z};
                }
        }
}

// Blends the four nearest texels. Since the painted colours change evenly across the image, the
// result is the exact position and not an approximation. The point has to lie at least half a
// texel inside the border, so that all four exist.
Vector sample(const KV_Lightmap& light, const M_Vector2d& uv) {
    // The half shifts from borders to texel centres: 0.25 in a width of 32 gives 7.5, so texels 7
    // and 8 count half each.
    const double x = uv.x * light.width() - 0.5, y = uv.y * light.height() - 0.5;
    const int left = int(std::floor(x)), top = int(std::floor(y));
    Vector sum;
    for (int j = 0; j < 2; ++j)
        for (int i = 0; i < 2; ++i) {
            const GI::ColorF& c = light.pixel(left + i, top + j);
            sum += Vector(c.r, c.g, c.b) * ((i ? x - left : left + 1 - x) * (j ? y - top : top + 1 - y));
        }
    return sum;
}

TEST_F(Lightprep, PutsTheLightWhereItWasCalculated) {
    // The door is lit where it stands open, and mapped there while it is closed.
    KV_LevelEntityMesh* const door = mesh(store, "Door");
    ASSERT_TRUE(door && door->getMeshProperties().useLightmaps);
    door->setLightingKeyframe("Keyframe_Open");
    // One wall keeps the light that it has.
    auto* const group = static_cast<KV_LevelEntityPolygonGroup*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_POLYGON_GROUP, &level));
    hall->add(group, false);
    group->addPolygon(&*hall->m_polygons.begin());
    group->setFreezeLightmaps(true);
    // Noted before the export, to be compared with what comes back.
    const std::uint32_t frozen = hall->m_polygons.begin()->m_lightmapMapping.getLightmapID();
    // A tent of three triangles stands in the hall.
    auto* const tent = static_cast<KV_LevelEntityTriMesh*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_TRI_MESH, &level));
    tent->setName("Tent", true);
    hall->add(tent, false);
    // Away from the hall's origin, so that a mix-up of the tent's own space and the world would
    // show.
    tent->setPosition({1, 0, -3});
    tent->accessVertices().resize(4);
    const Vector corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0.3, 1, 0.3}};
    const int sides[][3] = {{0, 3, 1}, {1, 3, 2}, {2, 3, 0}, {0, 0, 1}}; // the last one is none
    // There are four corners and four triangles, so one loop fills both.
    for (std::size_t i = 0; i < 4; ++i) {
        tent->accessVertices()[i].m_position = corners[i];
        KV_TMTriangle& triangle = tent->accessTriangles().emplace_back();
        triangle.setParent(tent);
        std::copy(std::begin(sides[i]), std::end(sides[i]), triangle.m_vertices);
    }

    GI::Scene scene = exported();
    paintPositions(scene);
    const std::unique_ptr<KV_Document> lit = imported(scene);
    EXPECT_EQ(lit->getSelection()->getCount(), 0) << "nobody looks for what was selected to be lit";
    EXPECT_EQ(lit->getPreferences()->getRenderingMode(), RM_DIFFUSE_LIGHTMAP);
    EXPECT_THAT(messages.texts, IsEmpty());

    int polygons = 0, triangles = 0;
    // How many polygons use each light map, to be compared with the reference counts at the end.
    std::map<std::uint32_t, int> uses;
    for (KV_PreIterator i = lit->accessLevel()->createIterator(); !i.end(); ++i) {
        const M_Matrix4x3d placement = CV_litPlacement(*i);
        // Triggers, and moving meshes that use no light maps, are not lit and have nothing to
        // compare.
        if (auto* const lit_mesh = dynamic_cast<KV_LevelEntityMesh*>(*i);
            lit_mesh && !lit_mesh->isTrigger() &&
            (!lit_mesh->isDynamic() || lit_mesh->getMeshProperties().useLightmaps))
            for (const KV_Polygon& polygon : lit_mesh->m_polygons) {
                const KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
                if (polygon.isExitPolygon()) continue;
                // Counted before the frozen ones are left, because they hold a reference to their
                // light map too.
                ++uses[mapping.getLightmapID()];
                if (polygon.isFrozenLightmap()) {
                    EXPECT_EQ(mapping.getLightmapID(), frozen);
                    continue;
                }
                const KV_Lightmap* const light = lit->getLightmaps()->getLightmap(mapping.getLightmapID());
                ASSERT_TRUE(light);
                for (const KV_Edge& edge : polygon.m_edges) {
                    const Vector corner = edge.getLocal(0);
                    // The mapping lies in the mesh's own space, while the texel holds a place in
                    // the world: the corner goes into the one as it is and is compared with the
                    // other after its placement at the lighting keyframe.
                    EXPECT_LT(
                        (sample(*light, mapping.getPhysicalSpace().project(corner)) - corner * placement)
                            .length(),
                        1e-4);
                }
                ++polygons;
            }
        if (auto* const triMesh = dynamic_cast<KV_LevelEntityTriMesh*>(*i)) {
            const KV_Lightmap* const light = lit->getLightmaps()->getLightmap(triMesh->getLightmapID());
            ASSERT_TRUE(light);
            // The mesh holds a single reference, however many triangles it has.
            EXPECT_EQ(light->getRefCount(), 1);
            // The packing tries 32 by 16 before this size, so the images did not fit there.
            EXPECT_EQ(std::pair(light->width(), light->height()), std::pair(32, 32));
            // The fourth triangle has two equal corners and thus no surface to look at.
            for (int t = 0; t < 3; ++t)
                for (int k = 0; k < 3; ++k) {
                    const M_Vector2d uv(triMesh->getTriangles()[std::size_t(t)].m_texture[k]);
                    EXPECT_LT((sample(*light, uv) - corners[sides[t][k]] * placement).length(), 1e-4);
                    ++triangles;
                }
        }
    }
    // Guards against a loop that compared nothing. The hall gives five, and its lamp, the store,
    // the store's lamp and the door give six each, 29 in all.
    EXPECT_EQ(polygons, 5 + 6 + 6 + 6 + 6); // a side of the hall is frozen
    // Three triangles with three corners each.
    EXPECT_EQ(triangles, 9);
    // What nothing refers to any more is gone.
    EXPECT_EQ(std::size_t(lit->accessLightmapPool()->getCount()), uses.size() + 1);
    // Each polygon holds exactly one reference. The tent's light map is not in this list, which is
    // why the pool holds one more.
    for (const auto& [id, count] : uses)
        EXPECT_EQ(lit->getLightmaps()->getLightmap(id)->getRefCount(), count);
}

TEST_F(Lightprep, RefusesScenesOfOtherLevels) {
    GI::Scene scene = exported();
    // An export leaves the light maps without images, so the import stops at the first one that it
    // asks for.
    EXPECT_EQ(testkit::errorOf([&] { imported(scene); }), "The scene has not been lit!");
    paintPositions(scene);
    // Beyond all polygons and triangles of the sample, so that the strip belongs to no surface.
    scene.cells.begin()->second.strips[0].id = 100'000;
    EXPECT_EQ(testkit::errorOf([&] { imported(scene); }), "Triangle index not found!");
    // A fresh scene, because the strip changed above would fail first.
    scene = exported();
    paintPositions(scene);
    // The id of the strip is still good here, so it gets past the sorting and fails only when its
    // polygons are looked up.
    scene.cells.begin()->second.indexLists[0][0] = 100'000;
    EXPECT_EQ(testkit::errorOf([&] { imported(scene); }), "The scene was made from another level!");
}

TEST(TriangleQuality, MeasuresShape) {
    const double height = std::sqrt(3.0) / 2;
    // With sides of length 1, the two columns are perpendicular and of length 1: the stretch is 2,
    // the determinant 1, and 2 * 2 / 1 is 4. The triangle stands away from the origin, since its
    // place must not matter.
    EXPECT_NEAR(CV_TriangleQuality({5, 0, 0}, {6, 0, 0}, {5.5, 0, height}).quality, 4, 1e-9);
    EXPECT_NEAR(CV_TriangleQuality({0, 0, 0}, {2, 0, 0}, {0, 3, 0}).area, 3, 1e-9);
    // The second column is only about 0.000115 long, which makes the determinant 1.3e-8 and the
    // quality about 7.5e7.
    EXPECT_GT(CV_TriangleQuality({0, 0, 0}, {1, 0, 0}, {0.5, 1e-4, 0}).quality, 1e7);
    // Corners on one line give a determinant of zero; the largest double stands in for the
    // division.
    EXPECT_EQ(CV_TriangleQuality({0, 0, 0}, {1, 0, 0}, {2, 0, 0}).quality,
              std::numeric_limits<double>::max());
}

TEST(LightprepProgram, ChecksItsCommandLine) {
    const testkit::Messages messages;
    const std::string db = testkit::source("samples/shareddb"),
                      levelFile = testkit::source("samples/tworooms.lv2");
    // The first entry stands for the name of the program. The arguments are taken by value,
    // because argv needs text that may be written to.
    const auto errorOf = [](std::vector<std::string> arguments) {
        std::vector<char*> argv = {nullptr};
        for (std::string& argument : arguments) argv.push_back(argument.data());
        return testkit::errorOf([&] { CV_Arguments().parseArguments(int(argv.size()), argv.data()); });
    };
    const auto isUsage = testing::StartsWith("Arguments: Convert shareddbpath /option infile outfile");
    // The three that get the usage text: no output file, an unknown option, and one file too many
    // for an export.
    EXPECT_THAT(errorOf({db, "/e", levelFile}), isUsage);
    EXPECT_THAT(errorOf({db, "/x", levelFile, "out"}), isUsage);
    EXPECT_THAT(errorOf({db, "/E", levelFile, "out", levelFile}), isUsage);
    EXPECT_EQ(errorOf({db, "/i", levelFile, "out"}), "Must have sourceLVL specified!");
    // The option is wrong as well, but the path of the database is checked before it.
    EXPECT_EQ(errorOf({"/none", "/x", levelFile, "out"}), "SharedDB path '/none' is invalid!");
    EXPECT_EQ(errorOf({db, "/e", "/none.lv2", "out"}), "Input file /none.lv2 doesn't exist!\n");
    // Options count in capitals too.
    EXPECT_EQ(errorOf({db, "/I", levelFile, "out", "/none"}), "Source LVL file /none doesn't exist!\n");
    // No output may take the place of a file that is read, in either direction.
    EXPECT_EQ(errorOf({db, "/e", levelFile, levelFile}), "A scene would replace the level " + levelFile);
    EXPECT_EQ(errorOf({db, "/i", levelFile, levelFile, levelFile}),
              "A level would replace the scene " + levelFile);
    // A good command line gives no error. It is only parsed here and not run, so no file appears.
    EXPECT_EQ(errorOf({db, "/E", levelFile, "out"}), "");
}

TEST(LightprepProgram, CountsNamesFromWhereItWasStarted) {
    const testkit::TemporaryFolder folder;
    // The space in the name shows that it arrives as one argument.
    std::filesystem::copy(testkit::source("samples/lighting/tworooms.lv2"), folder / "my level.lv2");
    // Starts the real program in the temporary folder, so that plain file names count from there,
    // and gives its exit code.
    const auto run = [&](const std::vector<std::string>& arguments) {
        platform::Process program;
        EXPECT_TRUE(program.start(PROGRAM, arguments, folder.path().string()));
        EXPECT_TRUE(program.wait(std::chrono::minutes(1)));
        return program.exitCode();
    };
    const std::string db = testkit::source("samples/shareddb");
    EXPECT_EQ(run({db, "/e", "my level.lv2", "a.scene"}), 0);
    GI::Scene scene;
    GI::InFileBinStream(folder / "a.scene", true) >> scene;
    // The same number of textures as in the export without the program.
    EXPECT_EQ(scene.textures.size(), 5u);

    // Four ways to fail, the first being a folder that does not exist; each ends with exit code 1.
    EXPECT_EQ(run({db, "/e", "my level.lv2", "missing/a.scene"}), 1);
    EXPECT_EQ(run({db, "/i", "my level.lv2", "b.lv2", "my level.lv2"}), 1);
    EXPECT_EQ(run({db, "/e", folder.write("broken.lv2", "level"), "b.scene"}), 1);
    // A run that fails leaves no output behind, not even an empty file.
    EXPECT_FALSE(std::filesystem::exists(folder / "b.lv2") || std::filesystem::exists(folder / "b.scene"));
}

} // namespace
