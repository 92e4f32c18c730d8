#pragma once

#include "kavro/framework/SubMode.h"
#include "kavro/framework/UndoStack.h"
#include "kavro/texturetools/PolygonPositions.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <set>

class KV_LevelEntityPolygonGroup;

// Makes a polygon group in each selected mesh, or a copy of each selected group.
class KV_AddPolygroupCommand : public KV_Command {
public:
    explicit KV_AddPolygroupCommand(bool duplicate)
        : KV_Command(duplicate ? "Duplicate Polygroup" : "Add Polygroup"), m_duplicate(duplicate) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_duplicate;
};

// Which polygons were painted into a group, or out of it.
class KV_ModifyPolygroupUndo : public KV_UndoOperation {
public:
    KV_ModifyPolygroupUndo(KV_Command* command, KV_LevelEntityPolygonGroup* group, bool restoreByAdding)
        : KV_UndoOperation(command), m_group(group), m_restoreByAdding(restoreByAdding) {}
    bool recordPolygon(const KV_Polygon* polygon); // false when it is there already
    void undo() override;

private:
    KV_LevelEntityPolygonGroup* m_group;
    bool m_restoreByAdding;
    KV_PolygonPositions m_known;
    std::set<int> m_positions;
};

// Paints polygons into the selected group while the left button and Shift are held, or out of it when the
// first one was a member.
class KV_ModifyPolygroupMode : public KV_SubMode {
public:
    KV_ModifyPolygroupMode() : KV_SubMode(IDC_CROSS, "Modify Polygroup") {}
    bool canExecute() override { return selectedGroup(); }
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool isInterruptible() const override { return false; }
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    static KV_LevelEntityPolygonGroup* selectedGroup(); // of the polygon's mesh under the mouse, or null
    KV_ModifyPolygroupUndo* getUndo() const;            // null when the step was undone meanwhile
    void toggle(KV_Polygon* polygon);

    KV_Reference<KV_LevelEntity> m_group;
    std::uint64_t m_step = 0; // the undo record
    bool m_adding = false;
};
