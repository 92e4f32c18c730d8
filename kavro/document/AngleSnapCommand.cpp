/*
 * Moves the document's angle snap to the neighbouring entry in its list of steps and shows the
 * result in the main frame, if there is one. The searches need that list in ascending order. At
 * either end the value stays as it is, and the command still reports KV_DONE.
 */
#include "kavro/document/AngleSnapCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"

#include <algorithm>

bool KV_AlterAngleSnapCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_AlterAngleSnapCommand::execute(KV_CommandParams*) {
    KV_DocumentPreferences& preferences = *MFC_KavroDoc::getActive()->accessPreferences();
    const std::vector<double>& steps = preferences.getAngleSnapSteps();
    const double current = preferences.getAngleSnap();
    // With steps 1, 5 and 10, a current 5 goes up to 10 or down to 1. A 7 between the steps goes
    // to 10 or 5.
    if (m_increase) {
        const auto next = std::ranges::upper_bound(steps, current);
        if (next != steps.end()) preferences.setAngleSnap(*next);
    } else {
        const auto next = std::ranges::lower_bound(steps, current);
        if (next != steps.begin()) preferences.setAngleSnap(*std::prev(next));
    }
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance())
        frame->setAngleSnapDisplay(static_cast<float>(preferences.getAngleSnap()));
    return KV_DONE;
}
