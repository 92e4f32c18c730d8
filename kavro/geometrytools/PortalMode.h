#pragma once

#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/MainModes.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <memory>
#include <vector>

class KV_LevelEntityMesh;
class KV_SelectionUndo;
class MFC_KavroDoc;

// Cuts exits between rooms. The designer puts the grid where the exit is to lie and clicks where edges of the
// room cross it; a click with the right button closes the outline and makes the exit, in one step.
class KV_PortalMode : public KV_MainMode,
                      public KV_MouseHandler,
                      public KV_EscapeObserver,
                      public KV_DeleteHandler,
                      public KV_ModeRenderHook {
public:
    KV_PortalMode();
    ~KV_PortalMode() override;

    void enter() override;
    void leave() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;
    void onEscape() override;
    bool hasCorners() const override;
    void onDelete() override;
    void drawOutline(KV_RenderingContext& context) override;
    CString getNextStep() const override; // or why a click is refused

private:
    void reset();
    void takeView();
    void endDrawing();
    KV_LevelEntityMesh* mesh() const; // null when there is none, or it has left the level
    void lookForCorner();
    const char* findCandidate();
    bool addPoint();
    void createPortal();

    std::vector<M_Vector3d> m_points;    // of the outline, in the mesh's space
    M_Vector3d m_gridPoint, m_candidate; // in the world; a click adds the candidate
    const char* m_obstacle = nullptr;    // why it does not, or null
    bool m_drawing = false;
    bool m_cameraSide = false;           // whether the eye was behind the grid at the first click
    KV_Reference<KV_LevelEntity> m_mesh; // of the outline
    MFC_KavroDoc* m_document = nullptr;
    std::uint64_t m_newestStep = 0;              // when the last corner was clicked
    KV_SelectionUndo* m_selectionUndo = nullptr; // what was selected before the first click
};
