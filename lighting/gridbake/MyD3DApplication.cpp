/*
 * Lights a level in a window, a batch of cells in each frame, so that the window can show
 * progress. The document is loaded first, the scene and its voxel cells are built from it, and the
 * room and cell cursors then carry the work from frame to frame. After the last room the light
 * goes into the meshes, the level is saved, a preview is drawn and the window closes. The exit
 * code tells whether the level was saved.
 */
#include "lighting/gridbake/MyD3DApplication.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "lighting/gridbake/Failure.h"
#include "lighting/lightprep/Arguments.h"
#include "lighting/lightprep/LevelIndex.h"
#include "platform/direct3d/Direct3D9.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "platform/windows/DC.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Wnd.h"
#include "render/dxshim/Device.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

using namespace gridbake;

CMyD3DApplication::CMyD3DApplication() : CD3DApplication("gridbake", 800, 600) {}

CMyD3DApplication::~CMyD3DApplication() {
    // The scene's rooms refer to meshes of the document, so they go before it.
    destroyDeviceResources();
    m_document.reset();
    KV_SharedDB::deleteInstance();
}

bool CMyD3DApplication::readCommandLine(int argc, char** argv) {
    if (argc != 5) {
        constexpr const char* usage = "Usage: gridbake shareddbpath resolution input.lv2 output.lv2";
        Sys->verbose("%s\n", usage);
        std::fprintf(stderr, "%s\n", usage);
        return false;
    }
    m_sharedDBPath = CV_fullName(argv[1]);
    // The order of the arguments matters: a NaN passes through min, and max then returns its first
    // argument, 0.1. An input of 10 becomes 4.
    m_resolution = std::max(0.1f, std::min(float(std::atof(argv[2])), 4.0f)); // what is no number becomes 0.1
    m_inputPath = CV_fullName(argv[3]);
    m_outputPath = CV_fullName(argv[4]);
    return true;
}

// Float textures hold the mask and the lightmaps, float targets take the pictures and their sums,
// and the shaders are written for version 2.0.
void CMyD3DApplication::checkDevice(const IDirect3D9& adapter) {
    const auto require = [](bool has, const char* what) {
        if (!has) R_throw<GridbakeException>("Required functionality is missing: %s", what);
    };
    const auto supports = [&](DWORD usage) {
        return SUCCEEDED(adapter.CheckDeviceFormat(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, usage,
                                                   D3DRTYPE_TEXTURE, D3DFMT_A32B32G32R32F));
    };
    // Zeroed, so that a failed query reads as a device without shaders.
    D3DCAPS9 caps{};
    adapter.GetDeviceCaps(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, &caps);
    require(supports(0), "128-bit FP texture format (D3DFMT_A32B32G32R32F) not supported");
    require(supports(D3DUSAGE_RENDERTARGET),
            "128-bit FP render target format (D3DFMT_A32B32G32R32F) not supported");
    require(caps.VertexShaderVersion >= D3DVS_VERSION(2, 0), "Vertex Shader 2.0 not supported");
    require(caps.PixelShaderVersion >= D3DPS_VERSION(2, 0), "Pixel Shader 2.0 not supported");
}

void CMyD3DApplication::initApplication() {
    // Not after hours of measuring, which would be lost.
    if (!platform::ReplacingFile(m_outputPath).isOpen())
        R_throw<GridbakeException>("'%s' cannot be written: %s", platform::shownName(m_outputPath).c_str(),
                                   platform::lastError().c_str());
    if (!CV_openSharedDB(m_sharedDBPath))
        R_throw<GridbakeException>("The shared database '%s' cannot be opened.",
                                   platform::shownName(m_sharedDBPath).c_str());
    // Loading holds up the message loop, so the notice is painted at once. The flag is set only
    // for this moment, and later paint messages are left alone.
    m_isLoading = true;
    window().RedrawWindow();
    m_isLoading = false;
    loadLevel(m_inputPath);
}

void CMyD3DApplication::loadLevel(const std::string& path) {
    m_document = std::make_unique<KV_Document>();
    m_document->setErrorCallback([](int, const CString& text) {
        std::fprintf(stderr, "%s\n", platform::readable(std::string(text)).c_str());
    });
    R_MemoryFile file(path.c_str(), R_MemoryFile::FileMethod);
    m_document->load(file);
    m_document->accessLevel()->handleParenting(true);
    CV_selectRooms(*m_document);
    m_camera = *m_document->getKVCamera();
}

void CMyD3DApplication::handleWindowMessage(CWnd& window, UINT message, WPARAM, LPARAM) {
    if (message != WM_PAINT || !m_isLoading) return;
    CPaintDC dc(&window);
    dc.SetBkMode(TRANSPARENT);
    RECT area;
    window.GetClientRect(&area);
    dc.DrawText("Loading... Please wait", area, DT_CENTER | DT_VCENTER);
}

void CMyD3DApplication::createDeviceResources() {
    m_scene = std::make_unique<Scene>();
    m_scene->prepareScene(*m_document);
    // computeVoxels takes the room at its cursor without asking whether there is one, so an empty
    // selection must end here.
    if (m_scene->selectedRooms.empty())
        R_throw<GridbakeException>("There is no room to light in '%s'.",
                                   platform::shownName(m_inputPath).c_str());
    m_grid.placeVoxels(m_scene->selectedRooms, m_resolution);
    // Also keeps the total above zero, by which showProgress divides. The message depends on the
    // cause: with lit triangles the cells are too coarse, without them there is no light.
    if (m_grid.getTotalCells() == 0)
        R_throw<GridbakeException>(
            std::any_of(m_scene->selectedRooms.begin(), m_scene->selectedRooms.end(),
                        [](const Room* room) { return room->triangleCount > 0; })
                ? "The selected rooms in '%s' are too small for this resolution: no cell lies in them."
                : "The selected rooms in '%s' have no lightmaps: nothing lights them.",
            platform::shownName(m_inputPath).c_str());
    m_lighting = std::make_unique<VoxelLighting>(*m_scene);
}

void CMyD3DApplication::restoreDeviceResources() {
    // A device reset clears these states, so they are set again each time.
    m_scene->setStates();
    m_lighting->restore();
}

void CMyD3DApplication::releaseDeviceResources() {
    // There may be no lighting yet, for instance when its creation failed.
    if (m_lighting) m_lighting->release();
}

void CMyD3DApplication::destroyDeviceResources() {
    // The lighting was built on the scene and must go before it.
    m_lighting.reset();
    m_scene.reset();
}

// A window that was closed before the end leaves no level behind.
int CMyD3DApplication::runLoop() {
    const int result = CD3DApplication::runLoop();
    return m_isSaved ? result : 1;
}

void CMyD3DApplication::drawFrame() {
    // The clock starts with the first frame, so that loading does not distort the estimate.
    if (m_startTime == 0) m_startTime = Sys->getAppAge();
    device().clearScreen({0, 0, 255, 0}, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
    device().beginScene();
    computeVoxels();
    // The cursor has passed the last room, so all cells have their light. computeVoxels must not
    // run again after this, as it would reach beyond the list.
    if (m_roomCursor == m_scene->selectedRooms.size()) {
        storeResults();
        drawPreview();
        close();
    }
    device().endScene();
}

// Lights the next cells of one room. A batch does not run on into the next room: with two and a
// half batches of cells a room takes three frames, and one without cells takes a frame that only
// moves the cursor.
void CMyD3DApplication::computeVoxels() {
    const Room& room = *m_scene->selectedRooms[m_roomCursor];
    const std::size_t end = std::min(m_cellCursor + VoxelLighting::CellsAtOnce, room.voxels.size());
    std::vector<M_Vector3> positions;
    for (std::size_t i = m_cellCursor; i < end; ++i)
        positions.push_back(m_grid.gridPosition(room.voxels[i].x, room.voxels[i].y, room.voxels[i].z));

    if (!positions.empty()) {
        R_Profile::startFrame();
        std::vector<LightingData> records;
        {
            const R_Profile profile("Voxel");
            records = m_lighting->computeVoxelLighting(room, positions);
        }
        R_Profile::endFrame();
        // Relies on one record for each position, in the same order, because the cursor advances
        // with the records.
        for (const LightingData& record : records) {
            const Room::Voxel& voxel = room.voxels[m_cellCursor++];
            // The room's voxels are cells of this grid, so the result of find is not checked.
            m_grid.find(voxel.x, voxel.y, voxel.z)->light = record;
        }
        // Counted before showProgress, which divides by it.
        m_cellsDone += std::int64_t(records.size());
        showProgress(int(records.size()));
    }
    // Has to follow showProgress, which still reads the room at the cursor. After the last room
    // there would be none.
    if (end == room.voxels.size()) {
        ++m_roomCursor;
        m_cellCursor = 0;
    }
}

void CMyD3DApplication::showProgress(int cells) const {
    const double time = R_Profile::requestTime("Voxel") / cells;
    const double elapsed = Sys->getAppAge() - m_startTime, total = double(m_grid.getTotalCells());
    // Assumes that the rest goes at the same speed: 300 of 1200 cells in 60 seconds make 1200 * 60
    // / 300 - 60 = 180 seconds to go.
    const int remaining = int(total * elapsed / double(m_cellsDone) - elapsed);
    // A measured time of 0 is replaced by 1 to avoid dividing by it.
    window().SetWindowText(R_STR("%.7f voxels/s (%d.) %d tris, %.1f%%, ETA %dm%ds", 1 / (time > 0 ? time : 1),
                                 int(m_cellsDone), m_scene->selectedRooms[m_roomCursor]->triangleCount,
                                 double(m_cellsDone) * 100 / total, remaining / 60, remaining % 60));
}

void CMyD3DApplication::storeResults() {
    // Can start only when all rooms are lit, since a room's grid also takes light through its
    // doorways.
    for (Room* const room : m_scene->selectedRooms) storeVolumeLighting(*room, m_grid, m_resolution);
    saveOutputLevel();
    // Comes last: if saving throws, the flag stays false and runLoop does not report success.
    m_isSaved = true;
}

void CMyD3DApplication::saveOutputLevel() const {
    m_document->accessSelection()->clear(); // which only said what to light
    R_MemoryFile file(0x4000, m_outputPath.c_str());
    m_document->save(file);
    file.waitForDisk();
    file.destruct(); // throws when not all of it could be written
}

void CMyD3DApplication::advanceFrame(float seconds) {
    // GetAsyncKeyState sees keys typed into other windows too, so the camera only moves while this
    // one is active.
    if (!isActive()) return;
    const auto held = [](int key) { return GetAsyncKeyState(key) < 0 ? 1.0f : 0.0f; };
    // Everything scales with the frame's time: 5 units a second, or 20 with Shift. Opposite keys
    // cancel out.
    const float faster = held(VK_SHIFT) != 0 ? 4 : 1, turn = 1.5f * seconds, way = 5 * faster * seconds;
    m_camera.rotateCamera(turn * (held(VK_DOWN) - held(VK_UP)), turn * (held(VK_RIGHT) - held(VK_LEFT)), 0);
    m_camera.moveLocal(way * (held('D') - held('A')), 0, way * (held('W') - held('S')));
}

// The level as something is lit that stands where the camera is.
void CMyD3DApplication::drawPreview() const {
    const M_Vector3d eye = m_camera.readPosition();
    M_Vector3 ambient, directional, direction;
    for (const auto& room : m_scene->rooms) {
        const KV_VolumeLighting* const lighting = room->mesh.getVolumeLighting();
        // The first room that has lighting and contains the eye decides; rooms without lighting
        // are passed over.
        if (!lighting || !room->mesh.getBoundingBSP()->inside(eye)) continue;
        lighting->sample(M_Vector3(eye), ambient, directional, direction);
        break;
    }

    // The aspect matches the window of 800 by 600.
    m_scene->beginDrawing(worldToClip(M_Vector3(eye), M_Matrix3(m_camera.getMatrix()), 4.0f / 3));
    // The directional light is added in full, as if each surface faced it, and its direction is
    // not used.
    m_scene->useEvenLight(ambient + directional);
    for (const auto& room : m_scene->rooms) m_scene->draw(*room);
}
