#pragma once

#include "kavro/framework/SubMode.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <optional>

class KV_Polygon;

// The texture of the polygon under the mouse follows the mouse, with the right button held. In planar mapping
// mode the selected groups follow as well. Each use of a tool is one step to undo.
class KV_TextureDragMode : public KV_SubMode {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override { return enterOrLeaveOnEvent(params); }
    void enter() override;
    bool isInterruptible() const override { return false; }
    void onMouseMove(unsigned flags, int x, int y) final;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

protected:
    using KV_SubMode::KV_SubMode;
    virtual bool isHeld(unsigned flags) const = 0; // the key or button for which the tool stays
    virtual void begin(const M_Vector3d&) {}       // the button has gone down there
    virtual void drag(const M_Vector3d& point, unsigned flags) = 0;

    const M_PlanarSpace3d& getMapping() const;
    void setMapping(const M_PlanarSpace3d& space);
    KV_Polygon& getPolygon() const { return *m_polygon; }

private:
    bool isPolygonThere() const;                       // an undo may have taken it out of the level
    std::optional<M_Vector3d> pointUnderMouse() const; // in the polygon's plane, in the space of its mesh

    KV_Reference<KV_Polygon> m_polygon;
    std::uint64_t m_step = 0; // the undo record
    bool m_dragging = false;
};

// Slides it; with 1 held only along its v axis, with 2 only along u.
class KV_TextureMoveMode : public KV_TextureDragMode {
public:
    KV_TextureMoveMode() : KV_TextureDragMode(IDC_SIZEALL, "Move Texture") {}

private:
    bool isHeld(unsigned flags) const override;
    void begin(const M_Vector3d& point) override;
    void drag(const M_Vector3d& point, unsigned flags) override;

    M_Vector3d m_last;
};

// Turns it about the point where the mouse was when Z went down; with Shift in steps.
class KV_TextureRotateMode : public KV_TextureDragMode {
public:
    KV_TextureRotateMode() : KV_TextureDragMode(IDC_SIZENWSE, "Rotate texture") {}
    void enter() override;
    void leave() override;

private:
    bool isHeld(unsigned flags) const override;
    void begin(const M_Vector3d& point) override { m_last = point; }
    void drag(const M_Vector3d& point, unsigned flags) override;

    M_Vector3d m_pivot, m_last;
    double m_angle = 0;
};

// Stretches it about the point where the mouse was when Tab went down; with 1 held only along v, with 2 only
// along u, with Shift or Alt both by as much.
class KV_TextureScaleMode : public KV_TextureDragMode {
public:
    KV_TextureScaleMode() : KV_TextureDragMode(IDC_SIZENWSE, "Scale Texture") {}
    void enter() override;

private:
    bool isHeld(unsigned flags) const override;
    void begin(const M_Vector3d& point) override;
    void drag(const M_Vector3d& point, unsigned flags) override;

    M_Vector3d m_pivot;
    M_Vector2d m_start;
    M_PlanarSpace3d m_saved;
};
