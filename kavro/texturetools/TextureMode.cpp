/*
 * Prepares the view for texture work and puts it back afterwards, and runs the commands that
 * switch planar mapping and the rendering mode. Entering pulls the grid back, stops a running
 * animation and turns planar mapping off; leaving reverses the first two and turns planar mapping
 * off again. The hints depend on what is under the mouse and on whether a material is selected.
 */
#include "kavro/texturetools/TextureMode.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/rendering/Grid.h"

void KV_TextureMode::enter() {
    KV_MainMode::enter();
    // Textures are seen as they lie: the grid behind them, and nothing moves.
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->getGrid()->setLinePull(-0.1f);
    m_wasAnimated = KV_EditSettings::instance().getAnimate();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance(); frame && m_wasAnimated)
        frame->toggleAnimate();
    setPlanarMapping(false);
}

void KV_TextureMode::leave() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->getGrid()->resetLinePull();
    // toggleAnimate just flips the state, so it is called if animation was on before and is off
    // now; switched on again meanwhile, it stays on.
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
        frame && m_wasAnimated && !KV_EditSettings::instance().getAnimate())
        frame->toggleAnimate();
    // Also takes the planar mapping text off the status line if it was on.
    setPlanarMapping(false);
    KV_MainMode::leave();
}

CString KV_TextureMode::getNextStep() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && document->getActiveTriMeshTriangle())
        return "Imported meshes are painted in the materials: \"Memorize\" the new one, then "
               "\"Replace with\" on the old one.";
    KV_MaterialController* const materials = document ? document->getMaterialController() : nullptr;
    if (materials && !materials->getFirstSelectedMaterial())
        return "Select a material, then click a face to paint it.";
    return KV_MainMode::getNextStep();
}

bool KV_SetPlanarMappingModeCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_SetPlanarMappingModeCommand::execute(KV_CommandParams*) {
    KV_PlanarMappingMode* const mode = KV_PlanarMappingMode::getCurrent();
    // canExecute asks for a document alone, so a main mode without planar mapping is met here.
    if (!mode) return KV_NOT_EXECUTED;
    mode->setPlanarMapping(!mode->isPlanarMapping());
    return KV_DONE;
}

bool KV_SetTextureModeCommand::canExecute() {
    return MFC_KavroDoc::getActive() && m_mode != RM_LIGHT_LAYER_ONLY;
}

KV_CommandResult KV_SetTextureModeCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc::getActive()->setRenderingMode(m_mode);
    return KV_DONE;
}
