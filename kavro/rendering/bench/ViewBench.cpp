/*
 * Measures how long the editor takes to draw a level, to pick in it and to open it. Editor runs
 * the whole application once in the process and opens generated levels in it, while PlainScene
 * copies the meshes and the camera of the open document into an OpenGL context of its own. Each
 * benchmark opens its level itself, because the one editor carries its state from one to the next.
 * A PlainScene has to be made after the camera is placed, since it reads the matrices just once.
 */
#include "bedrock/MemoryFile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/mathgfx/Image.h"
#include "platform/direct3d/Context.h"
#include "platform/direct3d/bench/PlainOpenGL.h"
#include "samples/levels/Levels.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Triangle.h"
#include "scenedoc/materials/Material.h"
#include "scenedoc/materials/Texture.h"
#include "testkit/Messages.h"
#include "testkit/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <QApplication>
#include <QImage>
#include <QPainter>
#include <QWidget>
#include <algorithm>
#include <chrono>
#include <map>
#include <optional>

// The scene view of the editor beside plain OpenGL that draws the same triangles with everything prepared: a
// draw for each mesh and texture, the picture read back and painted. Both draw 1600 by 1200 in turns, so that
// whatever else the machine does meets both; "ratio" is that of the median frames.

namespace {

constexpr int width = 1600, height = 1200;
constexpr int sampleLevel = 0, largeLevel = 4600; // rooms; the second has about 100,000 polygons

double milliseconds(const std::function<void()>& act) {
    const auto start = std::chrono::steady_clock::now();
    act();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Reorders the times and needs at least one. An even number gives the upper of the two middle
// values: of 30 times the one at index 15, the sixteenth smallest.
double median(std::vector<double>& times) {
    std::ranges::nth_element(times, times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2));
    return times[times.size() / 2];
}

// Handling one event may post others, hence several rounds instead of one.
void settle() {
    for (int i = 0; i < 10; ++i) QCoreApplication::processEvents();
}

// The editor without a display, with one level open.
class Editor {
public:
    static Editor& instance() {
        static Editor& editor = *new Editor; // it ends with the process
        return editor;
    }

    // Opens it anew. Returns what that takes until the first picture, and what reading the file takes.
    std::pair<double, double> open(int rooms) {
        // A document marked as modified could raise the question whether to save it, which nobody
        // is there to answer.
        if (MFC_KavroDoc::getActive()) {
            MFC_KavroDoc::getActive()->SetModifiedFlag(FALSE);
            MFC_KavroDoc::getActive()->OnCloseDocument();
            settle();
        }
        // The file is named after the number of rooms, as in 4600.lv2, and stays for the whole
        // process. A level is thus built and written once, and outside of both measured times.
        const std::string file = m_folder / std::to_string(rooms) + ".lv2";
        if (!std::filesystem::exists(file)) {
            KV_Document level;
            level.createKavroLevelEntities();
            if (rooms == sampleLevel)
                buildTwoRooms(level);
            else
                buildRooms(level, rooms);
            R_MemoryFile stream(0x80000, file.c_str());
            level.save(stream);
            stream.destruct();
        }
        // Loads into a document apart from the editor's. Its destruction at the end of the block
        // is part of the time too.
        const double reading = milliseconds([&] {
            R_MemoryFile stream(file.c_str(), R_MemoryFile::FileMethod);
            KV_Document level;
            level.load(stream);
        });
        // The frame is forced after the waiting events are handled, so the time runs until there
        // is a picture.
        const double opening = milliseconds([&] {
            m_app->OpenDocumentFile(file.c_str());
            settle();
            frame();
        });
        // Comes after the measurement, so the change of size is not part of the opening time. From
        // here on the view has as many pixels as the plain scene.
        view().MoveWindow(0, 0, width, height);
        settle();
        return {opening, reading};
    }

    // Needs an open document, as do view(), frame() and lookFromAbove(): the pointer is not
    // checked.
    static MFC_KavroDoc& document() { return *MFC_KavroDoc::getActive(); }
    // Expects the scene view to be the first view of the document; a view of another type makes
    // the cast throw std::bad_cast.
    static MFC_SceneView& view() {
        POSITION position = document().GetFirstViewPosition();
        return dynamic_cast<MFC_SceneView&>(*document().GetNextView(position));
    }
    static void frame() {
        // UpdateWindow() paints at once, but only if some part is marked as invalid, so the whole
        // view is marked first.
        view().InvalidateRect(nullptr, FALSE);
        view().UpdateWindow();
    }

    // All of the level from above, and nothing but the level.
    static void lookFromAbove() {
        M_Vector3d min, max;
        KV_LevelEntity::clearBoundingBox(min, max);
        for (const KV_LevelEntity* entity : document().getLevel()->getTopLevelChildren()) {
            if (entity->getEntityId() != KV_TYPE_MESH) continue;
            KV_LevelEntity::checkBoundingBox(entity->getBBoxMin(), min, max);
            KV_LevelEntity::checkBoundingBox(entity->getBBoxMax(), min, max);
        }
        const M_Vector3d centre = (min + max) / 2, size = max - min;
        // A level of 200 by 100 gives a distance of 150. The camera then stands 150 above the
        // highest point, and the back plane at 300 reaches as far below that point.
        const double distance = std::max(size.x, size.z) * 0.75;
        document().accessCamera()->setPosition(centre.x, max.y + distance, centre.z);
        // A quarter turn in radians, which points the camera straight down.
        document().accessCamera()->setAngles(1.5707964f, 0, 0);
        document().accessPreferences()->backplane = distance * 2;
        MFC_KavroApp::accessPreferences().distanceHidingOffset = distance * 3;
        // The filter belongs to a dialog that is not closed with the document, so what is set here
        // can still hold in a benchmark that runs later.
        KV_DisplayFilter& filter = MFC_DisplayFilterDlg::instance().accessFilter();
        filter.IsRooms = filter.Exits = filter.Grid = filter.KeyPoints = filter.Triggers = false;
        filter.DynamicLights = filter.RadiosityLights = false;
        document().clearActive(true);
        // Lets the first frames do what is done once, such as filling vertex buffers, before
        // anything is timed.
        for (int i = 0; i < 3; ++i) frame();
    }

private:
    // The environment has to be set before the session begins, because Qt picks its platform when
    // the application object is made.
    Editor() {
        ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
        ::setenv("XDG_CONFIG_HOME", m_folder.path().c_str(), 1);
        // Static, because Qt refers to the count and the arguments for as long as the application
        // object lives.
        static int count = 1;
        static char name[] = "bench";
        static char* arguments[] = {name, nullptr};
        m_session.emplace(count, arguments);
        m_messages.emplace();
        m_app = std::make_unique<MFC_KavroApp>();
        m_app->InitInstance();
        // That of the sample serves all levels here: nobody is there to be asked for another.
        KV_DirectoryPreference& database = m_app->accessPreferences().sharedDBPath;
        database.set(CString(database.current));
        // Leaves room around the view, which open() sets to the full 1600 by 1200 inside this
        // window.
        m_app->m_pMainWnd->MoveWindow(0, 0, width + 400, height + 600);
        settle();
    }
    static inline const testkit::TemporaryFolder m_folder; // which goes with the process, unlike the editor
    // Optional, so that the constructor can set the environment first and then make these in the
    // order it needs.
    std::optional<WindowSession> m_session;
    std::optional<testkit::Messages> m_messages;
    std::unique_ptr<MFC_KavroApp> m_app;
};

// Holds what it copied when it was made: later changes to the level or the camera do not reach it.
// It draws with its own context, which has to be made current before each use, because the editor
// draws in between with another.
class PlainScene {
public:
    explicit PlainScene(MFC_KavroDoc& document) : m_context(direct3d::Context::create()) {
        m_context->use();
        plain::makeTarget(width, height);
        makeProgram();
        document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity)) upload(*mesh);
        });
        glViewport(0, 0, width, height);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LEQUAL);
        glEnable(GL_CULL_FACE);
        // The shader mirrors the picture vertically, and that reverses the winding on the screen.
        // This setting and the minus sign there belong together: changing one alone would cull the
        // faces that should be seen.
        glFrontFace(GL_CCW);
        glClearColor(0, 0, 0, 1);
        const R::Camera& camera = *document.getRenderingContext()->getCamera();
        const M_Matrix4 view(const_cast<R::Camera&>(camera).getWorldToLocalMatrix());
        // Vectors are rows here, so the factors stand in the order in which they apply: first the
        // view, then the projection.
        m_toClip = view * const_cast<R::Camera&>(camera).getProjectionMatrix();
    }
    ~PlainScene() {
        m_context->use();
        for (const Batch& batch : m_batches) {
            glDeleteVertexArrays(1, &batch.array);
            glDeleteBuffers(1, &batch.buffer);
        }
    }

    const QImage& picture() const { return m_picture; }

    void frame() {
        m_context->use();
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (const Batch& batch : m_batches) {
            // The matrix is uploaded without transposing. OpenGL takes its rows for columns, which
            // is why the shader can multiply with the vector on the right.
            const M_Matrix4 matrix = batch.toWorld * m_toClip;
            glUniformMatrix4fv(m_matrix, 1, GL_FALSE, &matrix[0].x);
            glBindTexture(GL_TEXTURE_2D, batch.texture);
            glBindVertexArray(batch.array);
            glDrawArrays(GL_TRIANGLES, 0, batch.count);
        }
        // Waits until the drawing is finished, so the time of a frame includes the work of the
        // graphics card. The format matches the 32 bit pixels of the QImage, and rows of 6400
        // bytes need no padding. OpenGL delivers the lowest row first, which the mirroring in the
        // shader makes up for.
        glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, m_picture.bits());
        QPainter painter(&m_window);
        painter.drawImage(0, 0, m_picture);
    }

private:
    struct Vertex {
        float x, y, z, u, v;
    };
    struct Batch {
        GLuint array, buffer, texture;
        GLsizei count;
        M_Matrix4 toWorld;
    };

    void makeProgram() {
        // The projection yields depths from 0 to w, while OpenGL clips from -w to w. 2z - w turns
        // 0 into -w and w into w.
        const GLuint program = plain::makeProgram(R"(#version 330 core
            uniform mat4 toClip;
            layout(location = 0) in vec3 position;
            layout(location = 1) in vec2 coordinates;
            out vec2 uv;
            void main() {
                vec4 place = toClip * vec4(position, 1.0);
                gl_Position = vec4(place.x, -place.y, 2.0 * place.z - place.w, place.w);
                uv = coordinates;
            })",
                                                  plain::PixelText);
        m_matrix = glGetUniformLocation(program, "toClip");
    }

    GLuint textureOf(const KV_Material* material) {
        // One lookup both finds and adds. The 0 of a new entry is replaced by glGenTextures()
        // through the reference, so a material that several meshes share is uploaded once.
        const auto [entry, isNew] = m_textures.try_emplace(material, 0);
        if (!isNew) return entry->second;
        const G_Image image(*material->getTexture()->getImage(), true);
        glGenTextures(1, &entry->second);
        glBindTexture(GL_TEXTURE_2D, entry->second);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, image.getWidth(), image.getHeight(), 0, GL_BGRA,
                     GL_UNSIGNED_BYTE, image.getPixels());
        // The filter set below reads smaller levels of the picture; without them the texture would
        // be incomplete.
        glGenerateMipmap(GL_TEXTURE_2D);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
        return entry->second;
    }

    void upload(const KV_LevelEntityMesh& mesh) {
        std::map<const KV_Material*, std::vector<Vertex>> groups;
        for (const KV_Polygon& polygon : mesh.m_polygons) {
            // textureOf() follows the material to its texture without a check, so polygons without
            // one must be left out here.
            if (polygon.isExitPolygon() || !polygon.getMaterial()) continue;
            std::vector<Vertex>& vertices = groups[polygon.getMaterial()];
            // Splits a piece into a fan around its first corner. Four corners 0 to 3 give the
            // triangles 0, 1, 2 and 0, 2, 3; fewer than three give none.
            for (const KV_Triangle& piece : polygon.m_triangles)
                for (int last = 2; last < piece.size(); ++last)
                    for (const int corner : {0, last - 1, last}) {
                        const KV_Triangle::Corner& at = piece.m_corners[std::size_t(corner)];
                        const M_Vector3 point(mesh.m_vertices[std::size_t(at.vertex)].m_local);
                        vertices.push_back({point.x, point.y, point.z, at.texture.x, at.texture.y});
                    }
        }
        for (const auto& [material, vertices] : groups) {
            Batch& batch = m_batches.emplace_back();
            batch.texture = textureOf(material);
            batch.count = static_cast<GLsizei>(vertices.size());
            // The vertices stay in the mesh's own coordinates, and its place in the world goes
            // into this matrix.
            batch.toWorld = M_Matrix4(
                M_Matrix4x3(M_Matrix3(mesh.getWorldRotation()), M_Vector3(mesh.getWorldPosition())));
            glGenVertexArrays(1, &batch.array);
            glBindVertexArray(batch.array);
            glGenBuffers(1, &batch.buffer);
            glBindBuffer(GL_ARRAY_BUFFER, batch.buffer);
            glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(Vertex)),
                         vertices.data(), GL_STATIC_DRAW);
            glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
            // The texture coordinates follow three floats of 4 bytes each, hence 12. This has to
            // change along with Vertex.
            glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(12));
            glEnableVertexAttribArray(0);
            glEnableVertexAttribArray(1);
        }
    }

    std::shared_ptr<direct3d::Context> m_context;
    GLint m_matrix = -1;
    M_Matrix4 m_toClip;
    std::map<const KV_Material*, GLuint> m_textures;
    std::vector<Batch> m_batches;
    // The second image takes the place of a window, so that painting the picture counts in the
    // plain frame as well.
    QImage m_picture{width, height, QImage::Format_RGB32}, m_window{width, height, QImage::Format_RGB32};
};

void viewBesidePlainOpenGl(benchmark::State& state) {
    Editor& editor = Editor::instance();
    editor.open(static_cast<int>(state.range(0)));
    editor.lookFromAbove();
    // Made after lookFromAbove(), whose frames have drawn with the new camera, since the
    // constructor reads the camera of the rendering context.
    PlainScene plain(editor.document());
    std::vector<double> viewTimes, plainTimes;
    for (auto _ : state) {
        viewTimes.push_back(milliseconds([&] { editor.frame(); }));
        plainTimes.push_back(milliseconds([&] { plain.frame(); }));
    }
    state.counters["view_ms"] = median(viewTimes);
    state.counters["plain_ms"] = median(plainTimes);
    state.counters["ratio"] = median(viewTimes) / median(plainTimes);
    // Saved after the loop, so writing the files is not part of any measured frame.
    if (const char* const folder = std::getenv("GUI_PICTURES")) {
        editor.view().widget()->grab().save(QString(folder) + "/view.png");
        plain.picture().save(QString(folder) + "/plain.png");
    }
}
BENCHMARK(viewBesidePlainOpenGl)
    ->Arg(sampleLevel)
    ->Arg(largeLevel)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(30);

// What lies under the mouse, from inside of a room.
void picking(benchmark::State& state) {
    Editor& editor = Editor::instance();
    editor.open(largeLevel);
    editor.document().accessCamera()->setPosition(201, 2, 201);
    editor.document().accessCamera()->setAngles(0.2f, 0.4f, 0);
    // Draws from the new camera position before the first pick, outside of the measured loop.
    for (int i = 0; i < 3; ++i) editor.frame();
    int place = 0, hits = 0;
    for (auto _ : state) {
        // 7919 is prime and does not divide the 1,920,000 pixels, so the steps reach each pixel
        // once before one comes again. The first place, 7919, is column 1519 in row 4.
        place = (place + 7919) % (width * height);
        editor.document().getGrid()->setMousePoint({place % width, place / width});
        editor.document().pickActiveElement();
        hits += editor.document().getActiveEntity() != nullptr;
    }
    // Divided by the number of iterations, which makes it the share of picks that found an entity,
    // from 0 to 1.
    state.counters["hits"] = benchmark::Counter(hits, benchmark::Counter::kAvgIterations);
    state.counters["drawn"] = static_cast<double>(editor.document().getRenderingContext()->getDrawn().size());
}
BENCHMARK(picking)->Unit(benchmark::kMicrosecond);

// From the click to the first picture; "more_ms" is what that takes beyond reading the file.
void opening(benchmark::State& state) {
    std::vector<double> more;
    for (auto _ : state) {
        const auto [opened, read] = Editor::instance().open(largeLevel);
        more.push_back(opened - read);
        // Manual time is given in seconds. It leaves out closing the previous level, writing the
        // file and starting the editor, which the first iteration may have to do.
        state.SetIterationTime(opened / 1000);
    }
    state.counters["more_ms"] = median(more);
}
// Three openings make the median in "more_ms" the middle one of three values.
BENCHMARK(opening)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

} // namespace
