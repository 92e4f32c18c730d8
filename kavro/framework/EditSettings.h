/*
 * Holds five independent switches in one shared object; all start off and live only in memory. A
 * toggle tells nobody of the change, so its caller must pass the new state on.
 */
#pragma once

// The switches of the toolbar. The main frame flips them, so that its buttons follow.
class KV_EditSettings {
public:
    static KV_EditSettings& instance() {
        static KV_EditSettings settings;
        return settings;
    }

    bool getRotateAroundVertex() const { return m_rotateAroundVertex; }
    bool getGridCoordinateSpace() const { return m_gridCoordinateSpace; }
    bool getEditPivotOnly() const { return m_editPivotOnly; }
    bool getSelectCulledPolygons() const { return m_selectCulledPolygons; }
    bool getAnimate() const { return m_animate; }
    // Each toggle returns the state after the flip, so the first call gives true and the second
    // false.
    bool toggleRotateAroundVertex() { return m_rotateAroundVertex = !m_rotateAroundVertex; }
    bool toggleGridCoordinateSpace() { return m_gridCoordinateSpace = !m_gridCoordinateSpace; }
    bool toggleEditPivotOnly() { return m_editPivotOnly = !m_editPivotOnly; }
    bool toggleSelectCulledPolygons() { return m_selectCulledPolygons = !m_selectCulledPolygons; }
    bool toggleAnimate() { return m_animate = !m_animate; }

private:
    bool m_rotateAroundVertex = false, m_gridCoordinateSpace = false, m_editPivotOnly = false;
    bool m_selectCulledPolygons = false, m_animate = false;
};
