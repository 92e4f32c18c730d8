#pragma once

#include "kavro/edits/ChildrenAside.h"
#include "kavro/edits/SavedTransform.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/document/Selection.h"

#include <cmath>
#include <memory>
#include <optional>

// Moves and turns what is selected, always from the places in the undo record of the operation:
//
//     KV_ObjectMoveUndo* undo = KV_ObjectMoveUndo::create(this);
//     transformer.prepare(undo->getSaved());
//     transformer.selectChildren();
//     transformer.move(offset); // as often as the mouse moves, each time the whole way
//     transformer.deselectChildren();
//
// Selected entities below selected ones go along with them; children that are not selected stay where they
// are in the world.
class KV_SelectionTransformer {
public:
    static KV_SelectionTransformer& instance();
    virtual ~KV_SelectionTransformer() = default;

    // Fills `saved`, unless it continues an operation that has filled it.
    void prepare(const std::shared_ptr<KV_SavedTransforms>& saved);

    void setAxis(const M_Vector3d& axis) { m_axis = axis; }
    void setPivot(const M_Vector3d& worldPoint) { m_pivot = worldPoint; }
    void setPivot() { m_pivot = choosePivot(); }
    void addAngle(double radians) {
        m_angle += radians;
        if (std::abs(m_angle) < 1e-9) m_angle = 0; // steps there and back leave a little
    }
    double getAngle() const { return m_angle; }
    // The corner under the mouse, or where the entity there stands, as the toolbar says.
    static M_Vector3d choosePivot();

    // For the time of the operation, children that are not selected hang outside of the selected entities.
    void selectChildren() {
        deselectChildren();
        m_children.emplace(m_selection, false);
    }
    void deselectChildren() { m_children.reset(); }

    void move(const M_Vector3d& worldOffset) const;
    void rotate() const; // the sum of the angles
    // One of the selected entities alone, to a place in its parent's space.
    void place(const KV_LevelEntity* entity, const M_Matrix4x3d& placement) const;

private:
    KV_SelectionTransformer() = default;
    // `changeFor` tells how a selected entity that hangs below no selected one moves in its parent's space.
    template <class Function> void transform(Function&& changeFor) const;

    std::shared_ptr<KV_SavedTransforms> m_saved;
    KV_Selection m_selection;
    M_Vector3d m_axis, m_pivot;
    double m_angle = 0;
    std::optional<KV_ChildrenAside> m_children;
};

// Moving a room tears it off from a neighbour that stays. The user's preferences can forbid that.
bool mayMoveRooms(const KV_Selection& moved);
bool mayMoveSelectedRooms();
bool mayMoveWithAllBelow(KV_LevelEntity* entity);
inline constexpr char whyRoomsStay[] =
    "A room that this one is joined to would stay behind, which \"Never Break Portals\" in the preferences "
    "forbids. Select it, too, or delete the portal and join them anew.";
const char* whySelectedRoomsStay(); // empty when they may move
// Whether what is selected can turn: that goes about what is under the mouse.
bool canTransformSelection();
const char* whySelectionDoesNotTurn();
