#pragma once

#include "lighting/gridbake/VoxelLighting.h"
#include "render/d3dapplication/D3DApplication.h"
#include "scenedoc/document/Camera.h"

#include <memory>
#include <string>

class KV_Document;

// Lights a level's selected rooms for what moves in them: measures the light at the voxels of a grid, ten in
// each frame, and saves the level with it.
class CMyD3DApplication : public CD3DApplication {
public:
    CMyD3DApplication();
    ~CMyD3DApplication() override;

    bool readCommandLine(int argc, char** argv); // false, and logged, when it has another number of words

    int runLoop() override;
    void handleWindowMessage(CWnd& window, UINT message, WPARAM wParam, LPARAM lParam) override;

protected:
    void checkDevice(const IDirect3D9& adapter) override;
    void initApplication() override;
    void createDeviceResources() override;
    void restoreDeviceResources() override;
    void advanceFrame(float seconds) override;
    void drawFrame() override;
    void releaseDeviceResources() override;
    void destroyDeviceResources() override;

private:
    void loadLevel(const std::string& path);
    void computeVoxels();
    void showProgress(int cells) const;
    void storeResults();
    void saveOutputLevel() const;
    void drawPreview() const;

    float m_resolution = 1;
    std::string m_sharedDBPath, m_inputPath, m_outputPath;
    bool m_isLoading = false, m_isSaved = false;
    std::unique_ptr<KV_Document> m_document;

    std::unique_ptr<gridbake::Scene> m_scene;
    std::unique_ptr<gridbake::VoxelLighting> m_lighting;
    gridbake::VoxelGrid m_grid;
    std::size_t m_roomCursor = 0, m_cellCursor = 0;
    std::int64_t m_cellsDone = 0;
    double m_startTime = 0; // in seconds
    KV_Camera m_camera;     // of the preview
};
