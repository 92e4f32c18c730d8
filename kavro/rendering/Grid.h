#pragma once

#include "bedrock/String.h"
#include "outside/mathgfx/Color.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "platform/windows/Rect.h"

class CArchive;
class KV_Edge;

// The construction plane of a level: the mouse moves on it, and new things stand on its lines.
class KV_Grid : public M_PlanarSpace3d {
public:
    explicit KV_Grid(const char* name);

    void reset();

    bool isVisible() const { return m_visible; }
    void toggleVisible() { m_visible = !m_visible; }
    const R_String& getName() const { return m_name; }
    double getResolution() const { return m_resolution; }
    void setResolution(double resolution); // the status bar shows it
    double getExtent() const { return m_extent; }
    void doubleExtent();
    void halveExtent();
    // How far lines are pulled towards the camera, out of the surfaces that they lie in.
    void setLinePull(float pull) { m_linePull = pull; }
    void resetLinePull() { m_linePull = DefaultLinePull; }

    // --- the mouse on the plane
    const CPoint& getMousePoint() const { return m_mousePoint; }
    void setMousePoint(const POINT& clientPoint);
    void updateCursor();
    // Where it points now, on the lines of the grid. The last one stays while it points beyond the horizon.
    const M_Vector3d& getCursorPoint();
    const M_Vector3d& getMouseRay() const { return m_mouseRay; }
    // The ray from the eye through a place of the view. False without a view, and when it does not meet the
    // plane before the eye.
    bool intersectMouseRay(const POINT& clientPoint, M_Vector3d& hit, M_Vector3d& direction) const;
    bool pickPoint(const POINT& clientPoint, M_Vector3d& point) const;
    double snapValue(double value) const;
    void snapPoint(M_Vector3d& point) const;

    // --- moving it
    void dragTo(const POINT& clientPoint, M_Vector3d& previous);
    void moveAlongNormal(int steps);
    void moveOriginToCursor();          // within what is drawn of it
    void rotateAroundX(double degrees); // about its own axes
    void rotateAroundY(double degrees);
    void rotateAroundZ(double degrees);
    void alignToPlane(const M_Matrix3d& frame, const M_Vector3d& at, const M_Vector3d* xDirection);
    bool alignXAxisToEdge(const KV_Edge* edge,
                          const M_Vector3d& vertex); // false when the edge stands on the plane
    void alignToFace(const M_Vector3d& faceNormal);

    void draw();
    void dump() const;
    void store(CArchive& archive) const;
    void load(CArchive& archive);

private:
    static constexpr float DefaultLinePull = 0.05f;

    void setBasis(const M_Matrix3d& frame);
    void rotate(int axis, double degrees);

    R_String m_name;
    double m_resolution = 1, m_extent = 32;
    float m_linePull = DefaultLinePull;
    M_Vector3d m_cursorPoint, m_mouseRay;
    bool m_visible = true;
    CPoint m_mousePoint;
};
