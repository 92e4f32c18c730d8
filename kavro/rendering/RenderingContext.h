#pragma once

#include "bedrock/String.h"
#include "kavro/rendering/MaterialState.h"
#include "kavro/rendering/RoomTracker.h"
#include "outside/mathgfx/Color.h"
#include "platform/windows/Rect.h"
#include "render/drawkit/Camera.h"
#include "render/frameview/FrameView.h"
#include "scenedoc/document/HostInterfaces.h"

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class CDC;
class CWnd;
class G_Image;
class KV_LevelEntityRadiosityLight;
class KV_LevelEntityTriMesh;
class KV_MarkerMesh;
class KV_Material;
class KV_Polygon;
class KV_PrimitiveMesh;
class KV_RenderTexture;
class KV_SpriteBatch;
class MFC_KavroDoc;
class MFC_SceneView;
namespace D {
class Direct3D;
class VBuffer;
} // namespace D
namespace R {
class Font;
class LineRenderer;
class TextRenderer;
} // namespace R

// What a mode draws over the scene.
class KV_ModeRenderHook {
public:
    virtual ~KV_ModeRenderHook() = default;
    virtual void drawOutline(class KV_RenderingContext& context) = 0;
};

// For the length of a scope scene views keep their last picture: the level may be half read or half changed.
class KV_RenderingPause {
public:
    KV_RenderingPause() { ++s_count; }
    ~KV_RenderingPause() { --s_count; }
    KV_RenderingPause(const KV_RenderingPause&) = delete;
    KV_RenderingPause& operator=(const KV_RenderingPause&) = delete;

    static bool isActive() { return s_count > 0; }

private:
    static inline int s_count = 0;
};

// Draws the level in one scene view: device, camera, textures and materials, and what waits to be drawn in
// the frame.
//
// A frame has two halves. First the renderers of the entities and the passes over the level say what they
// want drawn (FramePasses.cpp); then all of it is drawn in a fixed order (FrameRender.cpp).
// RenderResources.cpp makes what both need, MaterialSetup.cpp puts materials on, EntityDrawing.cpp outlines
// entities and polygons.
class KV_RenderingContext {
public:
    static constexpr int Width = 2560, Height = 1600; // of the picture that a view shows at most

    explicit KV_RenderingContext(MFC_SceneView* view);
    ~KV_RenderingContext();
    KV_RenderingContext(const KV_RenderingContext&) = delete;
    KV_RenderingContext& operator=(const KV_RenderingContext&) = delete;

    static KV_RenderingContext* getCurrent() { return sm_current; } // null without a view

    // --- frames
    void render();                                       // one frame, at once
    bool takeNewPicture() { return m_frames.takeNew(); } // one that was drawn outside of a paint
    void paint(CDC& dc);                                 // shows the last one in the view, black around it
    bool isEnabled() const { return m_enabled; }         // until it fails
    void resize(int width, int height);                  // of the view
    void requestFrame() { m_redrawWanted = true; }
    bool isRedrawWanted() const { return m_redrawWanted; } // a frame soon, without any input
    // Why nothing is drawn any more, once; else empty. The user is told outside of the paint that failed.
    std::string takeFailure() { return std::exchange(m_failure, {}); }
    // Only what the game shows: for pictures that become textures.
    void setPlainRender(bool plain) { m_plainRender = plain; }
    bool isPlainRender() const { return m_plainRender; }
    void setModeRenderHook(KV_ModeRenderHook* hook) { m_modeHook = hook; }
    int getWidth() const { return m_width; } // the drawn part of the picture
    int getHeight() const { return m_height; }
    // The part of the view that shows the picture, in the pixels in which the mouse is measured.
    CSize getArea() const { return {m_areaWidth, m_areaHeight}; }
    void setSquare(bool square); // a cube map's faces are
    void grabFrame(G_Image* image) const;

    R::Camera* getCamera() { return &m_camera; }
    const R::ConvexVolume* getViewVolume() const { return m_viewVolume; }
    KV_RoomTracker& accessRooms() { return m_rooms; }

    // --- materials
    static KV_SurfaceKind determineMaterialType(const KV_Material* material, bool exit, bool trigger);
    KV_MaterialState* getMaterialState(KV_SurfaceKind kind) { return &m_materialStates[std::size_t(kind)]; }
    void applyMaterial(const KV_MaterialState& state);
    void invalidateMaterialCache() { m_appliedKind = KV_SurfaceKind::Unset; }
    // Draws what follows nearer by that share of the depth; 0 ends it.
    void setDepthOffset(float offset);
    // The textures of the stages, as a polygon or triangle with that material shows them.
    void assignTextures(KV_RenderTexture* (&textures)[KV_MaterialState::Stages], KV_SurfaceKind kind,
                        const KV_Material* material, KV_RenderTexture* lightmap);
    KV_RenderTexture* getSpectrumTexture() const { return m_spectrum.get(); }
    KV_RenderTexture* getCheckerTexture() const { return m_checker.get(); }

    // --- triangles of one material, of an entity that places them in the world
    struct Batch {
        KV_MaterialState state;
        const KV_Material* material; // may be null
        const KV_LevelEntity* entity;
        D::VBuffer* buffer;
        int firstVertex, triangleCount;
    };
    void draw(const Batch& batch);
    // Opaque ones wait until all are known. Those of one material are then drawn in a row: changing textures
    // costs more than a few triangles.
    void drawLater(const Batch& batch);

    // --- what renderers and passes ask to be drawn
    void queueRenderer(KV_EntityRendererInterface* renderer, float distance);
    // What the mouse can reach: what was drawn last, with the spheres around it, in a row so that a large
    // level is searched in no time.
    struct Drawn {
        KV_Reference<KV_LevelEntity> entity;
        M_Vector3d centre;
        double radius;
    };
    void addDrawn(KV_LevelEntity* entity);
    const std::vector<Drawn>& getDrawn() const { return m_drawn; }
    void forgetDrawn() { m_drawn.clear(); } // after a change of the level
    void queueBounds(const KV_LevelEntity* entity, const G_Color& colour);
    // The size is that on the screen of R::Camera::getScreenSize.
    void queueSprite(const M_Vector3& position, float size, const G_Color& colour, KV_RenderTexture* texture);
    KV_PrimitiveMesh* getCube() const { return m_cube.get(); }
    KV_PrimitiveMesh* getCone() const { return m_cone.get(); }
    KV_PrimitiveMesh* getSphere() const { return m_sphere.get(); }

    // --- outlines
    static void markSubtree(KV_LevelEntity* entity, bool marked);
    static void getBounds(const KV_LevelEntity* entity, M_Vector3d& min, M_Vector3d& max); // in the world
    void drawBoundingBox(const KV_LevelEntity* entity, const G_Color& colour);
    void drawBoundingBoxHull(const KV_LevelEntity* entity, const M_Vector3d& min, const M_Vector3d& max,
                             const G_Color& colour);
    void drawPolygonOutline(const KV_Polygon* polygon);
    void drawHighlightedEdges(bool first); // of the picked polygon, or of the one inside of a closed prefab
    void drawPendingPoint();
    void drawVertexHandles(KV_LevelEntityTriMesh* mesh);
    void drawFilledPolygon(const KV_Polygon* polygon, const G_Color& colour);
    void drawRadiosityLight(const KV_LevelEntityRadiosityLight* light, const G_Color& colour);
    static std::string getLabel(const KV_LevelEntity* entity);

    // --- marks of commands
    // The handles of three axes at a point, the rows of a frame, of which one stands out; false takes them
    // away.
    void renderSelection(bool show, int axis = -1, const M_Vector3d& position = {},
                         const M_Matrix3d& frame = {});
    void setMeasuredPoint(const KV_LevelEntity* entity, const M_Vector3d& position);
    void drawMeasuredPoint();
    void setHighlightedPolygon(const KV_Polygon* polygon); // null for none
    void markMaterialUsers(KV_Material* material);         // null takes the marks away
    void markPrefabs(const R_StringI& type);               // an empty one takes them away

private:
    struct QueuedRenderer {
        KV_EntityRendererInterface* renderer;
        float distance;
    };
    struct QueuedBounds {
        const KV_LevelEntity* entity;
        G_Color colour;
    };
    struct QueuedSprite {
        M_Vector3 position;
        float size;
        G_Color colour;
        KV_RenderTexture* texture;
    };
    struct Handles {
        bool shown = false;
        int axis = -1;
        M_Vector3d position;
        M_Matrix3d frame;
    };

    void createResources();
    void createDeviceObjects();
    void releaseDeviceObjects();
    void releaseResources();

    void collect(); // the first half
    void highlightActiveEntity();
    void drawHiddenRoomBoxes();
    void drawSelectionBoxes();
    void drawRadiosityMarks();
    void drawUngroupedBoxes();
    void drawLocators();
    void flush(); // the second half
    void drawHandles();
    void fitToWindow();
    void setTextureStages(KV_SurfaceKind kind);
    // Depth writes and depth offset of the material's surface, around its batches.
    void beginMaterial(const KV_MaterialState& state, const KV_Material* material);
    void endMaterial();
    static void drawTriangles(const Batch& batch);
    void drawWaiting();

    static KV_RenderingContext* sm_current;

    KV_RenderTexture* usable(KV_RenderTexture* texture);

    MFC_SceneView* m_view;
    FrameView m_frames;
    KV_ModeRenderHook* m_modeHook = nullptr;
    bool m_enabled = true, m_plainRender = false, m_resourcesCreated = false, m_deviceLost = false;
    bool m_redrawWanted = false, m_square = false;
    bool m_rendering = false;
    std::string m_failure;
    int m_windowWidth = 640, m_windowHeight = 480, m_areaWidth = 640,
        m_areaHeight = 480;            // in the window's pixels
    int m_width = 640, m_height = 480; // in those of the screen, which may have more of them

    std::unique_ptr<D::Direct3D> m_direct3D;
    R::Camera m_camera;
    const R::ConvexVolume* m_viewVolume = nullptr;
    KV_RoomTracker m_rooms;

    std::unique_ptr<KV_RenderTexture> m_checker, m_exit, m_blank, m_grey, m_opaqueGrey, m_tinted, m_spectrum,
        m_crossHair;
    std::array<KV_MaterialState, KV_SurfaceKindCount> m_materialStates;
    KV_SurfaceKind m_appliedKind = KV_SurfaceKind::Unset;
    bool m_depthOffsetSet = false;
    std::unique_ptr<R::Font> m_font;

    // Gone while the device is lost.
    std::unique_ptr<R::LineRenderer> m_lines;
    std::unique_ptr<R::TextRenderer> m_text;
    std::unique_ptr<KV_PrimitiveMesh> m_cube, m_cone, m_sphere;
    std::unique_ptr<KV_SpriteBatch> m_sprites;
    std::unique_ptr<KV_MarkerMesh> m_markers;

    std::vector<std::vector<Batch>> m_waiting; // by material, in the order in which they first came
    std::map<std::pair<KV_SurfaceKind, const KV_Material*>, std::size_t> m_waitingMaterials;
    std::vector<Drawn> m_drawn;
    std::vector<QueuedRenderer> m_rendererQueue;
    std::vector<QueuedBounds> m_boundsQueue;
    std::vector<QueuedSprite> m_spriteQueue;

    double m_smallestBoxExtent = 0;
    Handles m_handles;
    KV_Reference<KV_LevelEntity> m_measuredEntity;
    M_Vector3d m_measuredPoint;
    std::vector<M_Vector3d> m_highlightedOutline;
    KV_Reference<KV_Material> m_markedMaterial;
    R_StringI m_markedPrefabs;
};
