#include "kavro/commands/view/CameraCommands.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "scenedoc/entities/LevelEntity.h"

#include <cmath>

KV_AlterCameraSpeedCommand::KV_AlterCameraSpeedCommand(bool increase)
    : KV_Command(increase ? "Increase Camera Speed" : "Decrease Camera Speed",
                 increase ? "Let the camera fly faster" : "Let the camera fly slower"),
      m_increase(increase) {}

bool KV_AlterCameraSpeedCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_AlterCameraSpeedCommand::execute(KV_CommandParams*) {
    KV_Camera& camera = *MFC_KavroDoc::getActive()->accessCamera();
    if (m_increase)
        camera.increaseSpeed();
    else
        camera.decreaseSpeed();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showCameraSpeed(camera.getSpeed());
    return KV_DONE;
}

bool KV_ResetCameraCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_ResetCameraCommand::execute(KV_CommandParams*) {
    KV_Camera& camera = *MFC_KavroDoc::getActive()->accessCamera();
    camera.reset();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showCameraSpeed(camera.getSpeed());
    return KV_DONE;
}

bool KV_GotoNodeCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0;
}

KV_CommandResult KV_GotoNodeCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_LevelEntity* const entity = document->accessSelection()->getEntities().front();
    KV_Camera& camera = *document->accessCamera();
    const double slope = std::tan(camera.getFOV() / 2);
    camera.setPosition(entity->getWorldPosition()); // the middle of the sphere around it
    camera.setAngles(0, 0, 0);
    camera.moveLocal(0, 0, slope == 0 ? 0 : entity->getBoundingRadius() * -4 / slope);
    return KV_DONE;
}
