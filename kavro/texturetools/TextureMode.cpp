#include "kavro/texturetools/TextureMode.h"

#include "kavro/framework/Contributions.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Grid.h"

void KV_PlanarMappingMode::setPlanarMapping(bool on) {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance(); frame && on != m_on) {
        if (on)
            frame->pushStatusText("Planar Map", true);
        else
            frame->popStatusText();
    }
    m_on = on;
}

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
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
        frame && m_wasAnimated && !KV_EditSettings::instance().getAnimate())
        frame->toggleAnimate();
    setPlanarMapping(false);
    KV_MainMode::leave();
}

bool KV_SetPlanarMappingModeCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_SetPlanarMappingModeCommand::execute(KV_CommandParams*) {
    auto* const mode = dynamic_cast<KV_TextureMode*>(KV_ModeMgr::instance().getMainMode());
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

void KV_addTextureTools(KV_Contributions& to) {
    to.addMode<KV_TextureMode>();
    to.addCommand<KV_SetPlanarMappingModeCommand>();
    to.addCommand<KV_SetTextureModeCommand, e_RenderingMode>();
}
