#pragma once

#include "kavro/framework/SubMode.h"
#include "scenedoc/entities/Reference.h"

class KV_LevelEntity;
class KV_Polygon;

// Joins the mesh under the mouse with the one that the next click names.
class KV_JoinObjectsMode : public KV_SubMode {
public:
    KV_JoinObjectsMode() : KV_SubMode(210, "Join Objects") {}
    CString getNextStep() const override { return "Click the object to join with this one. Escape leaves."; }
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    KV_Reference<KV_LevelEntity> m_first;
};

// Joins the polygon under the mouse with those that are clicked, until Escape.
class KV_JoinPolygonsMode : public KV_SubMode {
public:
    KV_JoinPolygonsMode() : KV_SubMode(IDC_ARROW, "Join Polygons") {}
    CString getNextStep() const override { return "Click the faces to join with this one. Escape leaves."; }
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    KV_Reference<KV_Polygon> m_first;
};
