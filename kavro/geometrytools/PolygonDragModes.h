#pragma once

#include "kavro/framework/SubMode.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>

class KV_Polygon;

// The plane of a polygon follows the mouse up and down, in steps, while a button is held. One drag is one
// step to undo.
class KV_PolygonDragMode : public KV_SubMode {
public:
    KV_CommandResult execute(KV_CommandParams* params) override;
    void enter() override;
    void leave() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;
    bool isInterruptible() const override { return false; }

protected:
    KV_PolygonDragMode(HCURSOR cursor, const char* name) : KV_SubMode(cursor, name) {}

    virtual double getStep() const = 0;
    virtual double getPixelsPerStep() const = 0;
    // By how much more than before; false when the mesh refuses.
    virtual bool change(KV_Polygon& polygon, double amount) const = 0;
    virtual CString describe(const KV_Polygon& polygon, double amount) const = 0;

private:
    KV_Polygon* polygon() const; // null when it is gone, or an undo has taken the drag back
    bool changeOnce(KV_Polygon& polygon, double amount);

    KV_Reference<KV_Polygon> m_polygon;
    double m_amount = 0, m_refused = 0; // since the press
    std::uint64_t m_undoNumber = 0;     // of the drag's record; 0 until something has changed
};

class KV_PolygonMoveMode : public KV_PolygonDragMode {
public:
    KV_PolygonMoveMode() : KV_PolygonDragMode(IDC_SIZEALL, "Move Polygon") {}
    bool canExecute() override;

private:
    double getStep() const override;
    double getPixelsPerStep() const override { return 20; }
    bool change(KV_Polygon& polygon, double amount) const override;
    CString describe(const KV_Polygon& polygon, double amount) const override;
};

// About the edge that was under the mouse.
class KV_PolygonRotateMode : public KV_PolygonDragMode {
public:
    KV_PolygonRotateMode() : KV_PolygonDragMode(IDC_SIZEALL, "Rotate Polygon") {}
    bool canExecute() override;
    void enter() override;

private:
    double getStep() const override;
    double getPixelsPerStep() const override { return 100; }
    bool change(KV_Polygon& polygon, double amount) const override;
    CString describe(const KV_Polygon& polygon, double amount) const override;

    M_Vector3d m_axis[2];
};
