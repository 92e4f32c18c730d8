#pragma once

#include "kavro/framework/SubMode.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/maths/Vector3.h"

#include <memory>

class KV_PolygonDrawing;

// Draws a new mesh on the grid. Each click adds a corner; the right button closes the outline and makes a
// solid of it, or with Shift the polygon alone.
class KV_CreatePolygonMode : public KV_SubMode, public KV_DeleteHandler, public KV_ModeRenderHook {
public:
    KV_CreatePolygonMode();
    ~KV_CreatePolygonMode() override;

    KV_CommandResult execute(KV_CommandParams* params) override;
    void enter() override;
    void leave() override;
    bool marksPickedPoint() const override { return true; }
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;
    bool hasCorners() const override { return true; }
    void onDelete() override;
    void drawOutline(KV_RenderingContext& context) override;

private:
    void setRenderHook(KV_ModeRenderHook* hook) const;
    void showDistance(bool push) const;
    void close();

    std::unique_ptr<KV_PolygonDrawing> m_drawing;
    M_Vector3d m_cursor; // a click adds it
};
