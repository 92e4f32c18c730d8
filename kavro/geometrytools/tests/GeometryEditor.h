/*
 * Drives the editor's window with simulated keys and mouse, so that tests use the geometry tools
 * as a person would. The commands and tools are registered once through a static member, before a
 * test body runs. A test usually places the camera with lookAt() before it points or clicks,
 * because places in the level are turned into view coordinates for the pointer.
 */
#pragma once

#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/edits/Edits.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/geometrytools/GeometryTools.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

// The editor with these tools, and hands that use them.
class GeometryEditorTest : public EditorTest {
protected:
    ~GeometryEditorTest() override { gui::key(view(), Qt::Key_F3); }

    static void activate() { // without a display nobody else does after a dialog
        frame().SetActiveWindow();
        view().SetFocus();
        gui::settle();
    }
    static std::vector<KV_LevelEntityMesh*> meshes() {
        std::vector<KV_LevelEntityMesh*> found;
        for (KV_LevelEntity* entity : document()->accessLevel()->getTopLevelChildren())
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity)) found.push_back(mesh);
        return found;
    }
    static int rooms() { return static_cast<int>(meshes().size()); }

    static void lookAt(const M_Vector3d& target, const M_Vector3d& from) {
        document()->accessCamera()->setPosition(from);
        document()->accessCamera()->setTarget(target);
        (void)picture();
    }
    // The pointer goes to a corner of the view first, so that arriving at the place is a movement
    // even if it was there already.
    static void pointAt(const M_Vector3d& place) {
        gui::move(view(), {10, 10});
        gui::move(view(), placeOf(place));
    }

    // Clicks where the edges of a room cross the grid, around the room.
    static void outlineExit(KV_LevelEntity& room) {
        // Collects the crossings, sorts them around their middle and clicks them in that order.
        // The grid has to pass through the room, since the middle is divided by the number of
        // places found.
        KV_Grid& grid = *document()->getGrid();
        M_Vector3d middle;
        std::vector<M_Vector3d> places;
        for (const KV_Polygon& polygon : dynamic_cast<KV_LevelEntityMesh&>(room).m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const M_Vector3d a = edge.getWorld(0), b = edge.getWorld(1);
                const double from = grid.normal.dot(a - grid.origin), to = grid.normal.dot(b - grid.origin);
                // Neighbouring polygons run along a shared edge in opposite directions, so just
                // one of them passes from behind the grid to its front.
                if (from >= 0 || to <= 0) continue; // each edge once
                // With distances of -1 and 3 the factor is -1 / -4, a quarter of the way from a to
                // b.
                places.push_back(a + (b - a) * (from / (from - to)));
                middle += places.back();
            }
        middle /= static_cast<double>(places.size());
        const auto angle = [&](const M_Vector3d& at) {
            return std::atan2((at - middle).dot(grid.basis[1]), (at - middle).dot(grid.basis[0]));
        };
        std::sort(places.begin(), places.end(),
                  [&](const M_Vector3d& a, const M_Vector3d& b) { return angle(a) < angle(b); });
        for (const M_Vector3d& place : places) {
            // The camera stands near the middle but beside it, since from within the grid's plane
            // the grid would be seen edge on.
            lookAt(place, middle + M_Vector3d(0.1, 0.2, 0.3));
            // Three pixels off the corner, so the tool has to catch it from nearby.
            const CPoint beside = placeOf(place) + CSize(3, 0);
            gui::move(view(), {10, 10});
            gui::move(view(), beside);
            gui::click(view(), beside);
        }
    }

private:
    // An inline member is initialised once in the program, however many test sources include this
    // header.
    static inline const bool contributed = [] {
        KV_Contributions& contributions = KV_Contributions::instance();
        KV_addEdits(contributions);
        KV_addViewTools(contributions);
        KV_addSelectionTools(contributions);
        KV_addGeometryTools(contributions);
        return true;
    }();
};
