/*
 * Turns the press and the release of the left button into one change of the selection. Two flags
 * carry a click from the first call to the second: whether the press has selected already, and
 * whether Ctrl was down then. A plain press on an unselected entity selects at once, and the
 * release after it finds m_selectedOnPress set and does nothing. Clicks with Ctrl, and plain ones
 * on a selected entity, change the selection on the release.
 */
#include "kavro/commands/view/SelectEntityCommand.h"

#include "kavro/edits/SelectionRules.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/panes/HierarchyView.h"
#include "platform/windows/Keys.h"

#include <utility>

bool KV_SceneViewSelectEntityCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_SceneViewSelectEntityCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return KV_NOT_EXECUTED;
    KV_Selection& selection = *document->accessSelection();
    const bool pressed = params->flags & MK_LBUTTON;
    bool control = GetKeyState(VK_CONTROL) < 0;
    if (pressed)
        m_pressedWithControl = control;
    else if (std::exchange(m_pressedWithControl, false))
        control = true; // a hand in a hurry lets go of the key first
    KV_LevelEntity* const entity = document->getActiveEntity();
    if (!entity) {
        selection.clear();
        m_selectedOnPress = false;
        return KV_NOT_EXECUTED;
    }

    const bool isSelected = selection.isInSelection(entity);
    if (pressed) {
        m_selectedOnPress = !control && !isSelected; // anew: a drag has taken the last release
        if (!m_selectedOnPress) return KV_DONE;
    } else if (std::exchange(m_selectedOnPress, false) || (!control && !isSelected)) {
        // A plain release over an unselected entity, say after a press elsewhere, changes nothing
        // either.
        return KV_DONE;
    }

    if (!control) selection.clear();
    const bool takenAway = control && isSelected;
    if (takenAway)
        deselectWithRules(entity, &selection);
    else
        selectWithRules(entity, &selection);
    MFC_HierarchyView* const tree = MFC_HierarchyView::getInstance();
    if (!takenAway && tree && (tree->isTrackingSelection() || GetKeyState(VK_SHIFT) < 0))
        tree->revealEntity(entity);
    return KV_DONE;
}
